// The built library as a small AAX host loads it, with all that it has described.
#pragma once

#include "PluginABI/aax_abi.h"

#include <deque>
#include <map>
#include <string>
#include <vector>

struct AaxProperties final : AAX_IPropertyMap {
    AAX_Result AddProperty(AAX_EProperty property, int32_t value) override {
        values[property] = value;
        return AAX_SUCCESS;
    }

    std::map<AAX_EProperty, int32_t> values;
};

struct AaxComponent final : AAX_IComponentDescriptor {
    AAX_Result Clear() override;
    AAX_Result AddAudioIn(AAX_CFieldIndex field) override { return add("in", field); }
    AAX_Result AddAudioOut(AAX_CFieldIndex field) override { return add("out", field); }
    AAX_Result AddAudioBufferLength(AAX_CFieldIndex field) override { return add("length", field); }
    AAX_Result AddSideChainIn(AAX_CFieldIndex field) override { return add("side chain", field); }
    AAX_Result AddMeters(AAX_CFieldIndex field, const AAX_CTypeID* ids, uint32_t count) override;
    AAX_Result AddDataInPort(AAX_CFieldIndex field, uint32_t, AAX_EDataInPortType) override {
        return add("packet", field);
    }
    AAX_Result AddMIDINode(AAX_CFieldIndex field, AAX_EMIDINodeType type, const char*,
                           uint32_t) override {
        return add("MIDI " + std::to_string(static_cast<int>(type)), field);
    }
    AAX_Result AddPrivateData(AAX_CFieldIndex field, uint32_t) override {
        return add("private", field);
    }
    AAX_IPropertyMap* NewPropertyMap() override { return &properties; }
    AAX_Result AddProcessProc_Native(AAX_CProcessProc procedure, const AAX_IPropertyMap*) override;

    AAX_Result add(const std::string& kind, AAX_CFieldIndex field);

    std::map<std::string, AAX_CFieldIndex> fields;
    std::vector<AAX_CTypeID> meters;
    AaxProperties properties;
    AAX_CProcessProc process = nullptr;
};

struct AaxEffect final : AAX_IEffectDescriptor {
    AAX_IComponentDescriptor* NewComponentDescriptor() override { return &draft; }
    AAX_IPropertyMap* NewPropertyMap() override { return &draftProperties; }
    AAX_Result AddName(const char* text) override;
    AAX_Result AddCategory(uint32_t bits) override;
    AAX_Result AddComponent(const AAX_IComponentDescriptor& component) override;
    AAX_Result AddProcPtr(AAX_ProcPtr create, AAX_EProcPtrID id) override;
    AAX_Result AddMeterDescription(AAX_CTypeID id, const char* text,
                                   const AAX_IPropertyMap&) override;

    std::string name;
    uint32_t categories = 0;
    std::map<int32_t, AaxComponent> components;  // by their stem format
    std::map<AAX_EProcPtrID, AAX_ProcPtr> creators;
    std::map<AAX_CTypeID, std::string> meters;
    AaxComponent draft;
    AaxProperties draftProperties;
};

// Outlives its instances; unloads the library when destroyed.
class AaxLibrary final : private AAX_ICollection {
public:
    // Throws std::runtime_error with the reason when the library can't be used.
    explicit AaxLibrary(const std::string& path);
    ~AaxLibrary();
    AaxLibrary(const AaxLibrary&) = delete;
    AaxLibrary& operator=(const AaxLibrary&) = delete;

    // An entry point, by its name and its declaration: entry<decltype(ACFStartup)>("ACFStartup").
    template <class Function>
    Function* entry(const char* name) const {
        return reinterpret_cast<Function*>(findSymbol(name));
    }

    std::map<std::string, AaxEffect> effects;
    std::string package;  // maker, name and version

private:
    AAX_IEffectDescriptor* NewDescriptor() override { return &drafts_.emplace_back(); }
    AAX_Result AddEffect(const char* id, const AAX_IEffectDescriptor& effect) override;
    AAX_Result SetManufacturerName(const char* name) override { return AddPackageName(name); }
    AAX_Result AddPackageName(const char* name) override;
    AAX_Result SetPackageVersion(uint32_t version) override {
        return AddPackageName(std::to_string(version).c_str());
    }

    void* findSymbol(const char* name) const;

    void* library_ = nullptr;
    std::deque<AaxEffect> drafts_;
};
