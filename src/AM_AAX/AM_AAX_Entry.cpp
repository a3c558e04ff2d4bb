// Where AAX hosts enter the library.
#include "AM_AAX/AM_AAX_Describe.h"
#include "AM_AAX/AM_AAX_Identifiers.h"
#include "AM_AAX/AM_AAX_Object.h"
#include "AM_Files/AM_String.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "Projects/Vantor/common/ProductRecords.h"

namespace {

// Registers the product before running the function, because a host may come in through more than
// one entry point and the definitions are needed in each. The failure code is passed to the guard
// along with the call.
template <class Function>
AAX_Result enterLibrary(Function function) {
    return AM_guardHostCall(AAX_Result{AAX_ERROR_FAILED}, [&]() -> AAX_Result {
        registerProduct();
        return function();
    });
}

}  // namespace

AAX_Result ACFGetSDKVersion(uint64_t* version) {
    if (!version)
        return AAX_ERROR_NULL_OBJECT;
    *version = AAX_layerVersion;
    return AAX_SUCCESS;
}

AAX_Result ACFStartup() {
    return enterLibrary([] { return AAX_SUCCESS; });
}

AAX_Result ACFRegisterPlugin(AAX_ICollection* collection) {
    if (!collection)
        return AAX_ERROR_NULL_OBJECT;
    return enterLibrary([=] { return GetEffectDescriptions(*collection); });
}

AAX_Result ACFRegisterComponent(uint32_t index, char* effectId, uint32_t capacity) {
    return enterLibrary([=] {
        const PluginDefinition* const definition = getPluginDefinition(index);
        const std::string id = definition ? AM_AAX::makeEffectId(*definition) : "";
        // The id needs room for its closing zero: one of 30 characters is refused at a capacity of
        // 30 and fits at 31. A position without a definition gives an empty id and is refused here
        // too.
        if (id.empty() || !effectId || id.size() >= capacity)
            return AAX_ERROR_INVALID_ARGUMENT;
        AM_STD::copyText(id, effectId, capacity);
        return AAX_SUCCESS;
    });
}

AAX_Result ACFGetClassFactory(const char* effectId, AAX_EProcPtrID id, AAX_ProcPtr* create) {
    if (!effectId || !create)
        return AAX_ERROR_NULL_OBJECT;
    return enterLibrary([=] {
        *create = nullptr;
        // The search goes on after a match, so if two definitions made the same id, the last would
        // decide. Without a match, or with an unknown procedure id, the result stays null and the
        // call fails.
        for (size_t index = 0; index < countPluginDefinitions(); ++index) {
            if (AM_AAX::makeEffectId(*getPluginDefinition(index)) == effectId)
                *create = AM_AAX::findCreationFunction(index, id);
        }
        return *create ? AAX_SUCCESS : AAX_ERROR_INVALID_ARGUMENT;
    });
}

AAX_Result ACFCanUnloadNow() {
    // An error here means that the host still holds at least one counted object.
    return AM_AAX_Object::areAllReleased() ? AAX_SUCCESS : AAX_ERROR_FAILED;
}

// Everything that the library holds belongs to an object.
AAX_Result ACFShutdown() {
    return ACFCanUnloadNow();
}
