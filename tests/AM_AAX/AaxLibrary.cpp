#include "AM_AAX/AaxLibrary.h"

#include <dlfcn.h>
#include <stdexcept>

AAX_Result AaxComponent::Clear() {
    *this = {};
    return AAX_SUCCESS;
}

AAX_Result AaxComponent::add(const std::string& kind, AAX_CFieldIndex field) {
    fields[kind] = field;
    return AAX_SUCCESS;
}

AAX_Result AaxComponent::AddMeters(AAX_CFieldIndex field, const AAX_CTypeID* ids, uint32_t count) {
    meters.assign(ids, ids + count);
    return add("meters", field);
}

AAX_Result AaxComponent::AddProcessProc_Native(AAX_CProcessProc procedure,
                                               const AAX_IPropertyMap*) {
    process = procedure;
    return AAX_SUCCESS;
}

AAX_Result AaxEffect::AddName(const char* text) {
    name = text;
    return AAX_SUCCESS;
}

AAX_Result AaxEffect::AddCategory(uint32_t bits) {
    categories |= bits;
    return AAX_SUCCESS;
}

AAX_Result AaxEffect::AddComponent(const AAX_IComponentDescriptor& component) {
    const auto& described = static_cast<const AaxComponent&>(component);
    components[described.properties.values.at(AAX_eProperty_OutputStemFormat)] = described;
    return AAX_SUCCESS;
}

AAX_Result AaxEffect::AddProcPtr(AAX_ProcPtr create, AAX_EProcPtrID id) {
    creators[id] = create;
    return AAX_SUCCESS;
}

AAX_Result AaxEffect::AddMeterDescription(AAX_CTypeID id, const char* text,
                                          const AAX_IPropertyMap&) {
    meters[id] = text;
    return AAX_SUCCESS;
}

AaxLibrary::AaxLibrary(const std::string& path) {
    library_ = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library_)
        throw std::runtime_error(dlerror());
    if (entry<decltype(ACFStartup)>("ACFStartup")() != AAX_SUCCESS ||
        entry<decltype(ACFRegisterPlugin)>("ACFRegisterPlugin")(this) != AAX_SUCCESS)
        throw std::runtime_error(path + " is no usable AAX library");
}

AaxLibrary::~AaxLibrary() {
    entry<decltype(ACFShutdown)>("ACFShutdown")();
    dlclose(library_);
}

void* AaxLibrary::findSymbol(const char* name) const {
    void* const symbol = dlsym(library_, name);
    if (!symbol)
        throw std::runtime_error(std::string("the library lacks ") + name);
    return symbol;
}

AAX_Result AaxLibrary::AddEffect(const char* id, const AAX_IEffectDescriptor& effect) {
    effects[id] = static_cast<const AaxEffect&>(effect);
    return AAX_SUCCESS;
}

AAX_Result AaxLibrary::AddPackageName(const char* name) {
    package.append(package.empty() ? "" : " ").append(name);
    return AAX_SUCCESS;
}
