/*
 * Describes every plug-in definition to the AAX host. GetEffectDescriptions asks for a descriptor
 * per definition, lets describeEffect fill it and adds it to the collection only if that
 * succeeded. Each effect gets one algorithm per stem format, all the meters and the functions that
 * create its parameters and its editor. The constant tables drive the loops, and their ids and
 * fields must agree with what the render functions use. Refusals by the host are only traced
 * through expect(), while a missing descriptor or meter property map gives up that effect.
 */
#include "AM_AAX/AM_AAX_Describe.h"

#include "AM_AAX/AM_AAX_EffectGUI.h"
#include "AM_AAX/AM_AAX_Identifiers.h"
#include "AM_AAX/AM_AAX_Parameters.h"
#include "AM_AAX/AM_AAX_Render.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/HostGuard.h"

#include <array>
#include <span>
#include <utility>

namespace AM_AAX {
namespace {

struct Meter {
    AAX_CTypeID id;
    const char* name;
    AAX_EMeterType type;
};
constexpr Meter meters[] = {
    {pluginCode("Min "), "Input", AAX_eMeterType_Input},
    {pluginCode("MinL"), "LeftIn", AAX_eMeterType_Input},
    {pluginCode("MinR"), "RightIn", AAX_eMeterType_Input},
    {pluginCode("MdsO"), "Output", AAX_eMeterType_Output},
    {pluginCode("MdsL"), "LeftOut", AAX_eMeterType_Output},
    {pluginCode("MdsR"), "RightOut", AAX_eMeterType_Output},
};
// Chosen by position, so reordering `meters` changes both lists. Their own order, inputs before
// outputs, is the order of the values in the meter field.
constexpr AAX_CTypeID monoMeters[] = {meters[0].id, meters[3].id};
constexpr AAX_CTypeID stereoMeters[] = {meters[1].id, meters[2].id, meters[4].id, meters[5].id};

// One processing function with the stem format that it serves and the meters that it feeds. The
// span only refers to its ids, so they must be constants that last.
struct Algorithm {
    AAX_EStemFormat format;
    AAX_CProcessProc render;
    std::span<const AAX_CTypeID> meters;
};
constexpr Algorithm algorithms[] = {{AAX_eStemFormat_Mono, renderMono, monoMeters},
                                    {AAX_eStemFormat_Stereo, renderStereo, stereoMeters}};

// The name is a pattern that takes the plug-in's name: "%s MIDI In" for a plug-in called Pads
// gives "Pads MIDI In".
struct MidiNode {
    Field field;
    AAX_EMIDINodeType type;
    const char* name;
};
constexpr MidiNode midiNodes[] = {
    {midiInField, AAX_EMIDINodeType::localInput, "%s MIDI In"},
    {midiOutField, AAX_EMIDINodeType::localOutput, "%s MIDI Out"},
    {transportField, AAX_EMIDINodeType::transport, "%s MIDI Transport"},
};

// By `PluginDefinition::isEffect`.
constexpr uint32_t categories[] = {
    AAX_ePlugInCategory_SWGenerators, AAX_ePlugInCategory_Delay,
    AAX_ePlugInCategory_Modulation,   AAX_ePlugInCategory_Reverb,
    AAX_ePlugInCategory_Harmonic,     AAX_ePlugInCategory_EQ,
    AAX_ePlugInCategory_Dynamics,     AAX_ePlugInCategory_Modulation,
    AAX_ePlugInCategory_Harmonic,
};

// Hosts take plain functions, so each definition has one of its own.
template <size_t definition>
AAX_IEffectParameters* createParameters() {
    AM_STD::trace("Create %d", definition);
    return AM_guardHostCall([] { return new AM_AAX_Parameters(*getPluginDefinition(definition)); });
}

// Expands the indices 0 to 15 into an array of 16 functions, where the position is the
// definition's index. The count must be at least the number of definitions, or later ones have no
// function of their own.
constexpr auto parameterCreators = []<size_t... definition>(std::index_sequence<definition...>) {
    return std::array{&createParameters<definition>...};
}
(std::make_index_sequence<16>());

AAX_IEffectGUI* createGUI() {
    return AM_guardHostCall([] { return new AM_AAX_EffectGUI; });
}

// What a host refuses is traced; the description goes on.
void expect(AAX_Result result, AM_STD::SourceLocation where = AM_STD::SourceLocation::current()) {
    // As a default argument, `where` is evaluated at the call, so the trace names the line whose
    // request was refused and not this one.
    if (result != AAX_SUCCESS)
        AM_STD::trace("Assert failed at %s line %d err == AAX_SUCCESS", where.file_name(),
                      where.line());
}

bool hasSideChain(const PluginDefinition& definition) {
    // The second input bus is the side chain. Field and property both depend on this test, so the
    // host is told of either both or neither.
    return definition.inputBusses == 2;
}

void describeFields(const Algorithm& algorithm, const PluginDefinition& definition,
                    AAX_IComponentDescriptor& component) {
    // Sixteen bits, one for each MIDI channel.
    constexpr uint32_t allChannels = 0xFFFF;
    expect(component.AddAudioIn(inputField));
    expect(component.AddAudioOut(outputField));
    expect(component.AddAudioBufferLength(lengthField));
    if (hasSideChain(definition))
        expect(component.AddSideChainIn(sideChainField));
    expect(component.AddMeters(meterField, algorithm.meters.data(),
                               static_cast<uint32_t>(algorithm.meters.size())));
    expect(component.AddDataInPort(bypassField, sizeof(int32_t), AAX_EDataInPortType::unbuffered));
    for (const MidiNode& node : midiNodes)
        expect(component.AddMIDINode(node.field, node.type,
                                     AM_STD::toText(node.name, definition.name).c_str(),
                                     allChannels));
    // The host keeps room for a pointer to the engine, not for the engine itself.
    expect(component.AddPrivateData(engineField, sizeof(AM_AudioMan*)));
}

void describeProperties(const Algorithm& algorithm, const PluginDefinition& definition,
                        AAX_IPropertyMap& properties) {
    // Mixing in the format gives the mono and the stereo version of a plug-in different ids:
    // formats that differ by 1 would be 8 apart. Saved sessions find plug-ins by these ids, so the
    // formula has to stay as it is.
    const auto nativeId = static_cast<int32_t>(definition.pluginCode + 8 * algorithm.format);
    AM_STD::trace("aax NativeID %d", nativeId);
    expect(properties.AddProperty(AAX_eProperty_ManufacturerID, manufacturerId));
    expect(properties.AddProperty(AAX_eProperty_ProductID, productId));
    expect(properties.AddProperty(AAX_eProperty_PlugInID_Native, nativeId));
    // Input and output have the same format, so no algorithm changes the number of channels.
    expect(properties.AddProperty(AAX_eProperty_InputStemFormat, algorithm.format));
    expect(properties.AddProperty(AAX_eProperty_OutputStemFormat, algorithm.format));
    expect(properties.AddProperty(AAX_eProperty_CanBypass, true));
    if (hasSideChain(definition))
        expect(properties.AddProperty(AAX_eProperty_SupportsSideChainInput, true));
}

void describeAlgorithm(const Algorithm& algorithm, const PluginDefinition& definition,
                       AAX_IComponentDescriptor& component) {
    // describeEffect passes the same component for each algorithm. Without clearing it, the stereo
    // description would be added on top of the mono one.
    expect(component.Clear());
    describeFields(algorithm, definition, component);
    AAX_IPropertyMap* const properties = component.NewPropertyMap();
    if (properties)
        describeProperties(algorithm, definition, *properties);
    else
        expect(AAX_ERROR_NULL_OBJECT);
    // Comes last because it ties the function to the properties collected above.
    expect(component.AddProcessProc_Native(algorithm.render, properties));
}

AAX_Result describeMeters(AAX_IEffectDescriptor& effect) {
    // Every effect gets all six meters, since its mono algorithm uses two of them and its stereo
    // algorithm the other four.
    for (const Meter& meter : meters) {
        AAX_IPropertyMap* const properties = effect.NewPropertyMap();
        // Ends at the first map that the host does not supply, and describeEffect returns the
        // error as its own.
        if (!properties)
            return AAX_ERROR_NULL_OBJECT;
        expect(properties->AddProperty(AAX_eProperty_Meter_Type, meter.type));
        expect(properties->AddProperty(AAX_eProperty_Meter_Orientation,
                                       AAX_eMeterOrientation_Default));
        expect(effect.AddMeterDescription(meter.id, meter.name, *properties));
    }
    return AAX_SUCCESS;
}

AAX_Result describeEffect(AAX_IEffectDescriptor& effect, size_t index) {
    const PluginDefinition& definition = *getPluginDefinition(index);
    AAX_IComponentDescriptor* const component = effect.NewComponentDescriptor();
    if (!component)
        return AAX_ERROR_NULL_OBJECT;
    expect(effect.AddName(definition.name.c_str()));
    AM_STD::trace("AAX processCategory %d", definition.isEffect);
    // `isEffect` serves as an index here, not as a yes or no: 0 is a generator, 3 a reverb, and 9
    // or more has no entry and gets no category.
    expect(effect.AddCategory(definition.isEffect < std::size(categories)
                                  ? categories[definition.isEffect]
                                  : AAX_ePlugInCategory_None));
    for (const Algorithm& algorithm : algorithms) {
        describeAlgorithm(algorithm, definition, *component);
        // Added before the next round clears the component for the other format.
        expect(effect.AddComponent(*component));
    }
    // The index goes along because each definition has its own parameter creator, while the
    // editor's creator is common to all.
    for (const auto id : {AAX_EProcPtrID::createEffectParameters, AAX_EProcPtrID::createEffectGUI})
        expect(effect.AddProcPtr(findCreationFunction(index, id), id));
    return describeMeters(effect);
}

}  // namespace

// Returns the creation function in the host's general pointer type. The host casts it back
// according to the id, so it must be registered under the same id that it was asked for. An id
// other than these two gives null.
AAX_ProcPtr findCreationFunction(size_t definition, AAX_EProcPtrID id) {
    if (id == AAX_EProcPtrID::createEffectGUI)
        return reinterpret_cast<AAX_ProcPtr>(&createGUI);
    if (id != AAX_EProcPtrID::createEffectParameters)
        return nullptr;
    if (definition >= parameterCreators.size()) {
        AM_STD::trace("AAX: Invalid indexInPlugDef %d", definition);
        // An index beyond the table is traced and falls back to the first definition, which keeps
        // the array access in range.
        definition = 0;
    }
    return reinterpret_cast<AAX_ProcPtr>(parameterCreators[definition]);
}

}  // namespace AM_AAX

AAX_Result GetEffectDescriptions(AAX_ICollection& collection) {
    AM_STD::trace("GetEffectDescriptions()");
    AAX_Result result = AAX_SUCCESS;
    for (size_t index = 0; index < countPluginDefinitions(); ++index) {
        AAX_IEffectDescriptor* const effect = collection.NewDescriptor();
        result = effect ? AM_AAX::describeEffect(*effect, index) : AAX_ERROR_NULL_OBJECT;
        // An effect that could not be described is left out, and the loop goes on to offer the
        // others.
        if (result != AAX_SUCCESS)
            continue;
        // The id is made from the definition alone, not from its position in the loop.
        const std::string id = AM_AAX::makeEffectId(*getPluginDefinition(index));
        AM_STD::trace("%d - %s", index, id);
        AM_AAX::expect(collection.AddEffect(id.c_str(), *effect));
    }
    // Maker, package name and version belong to the whole collection, so they are set once, after
    // the effects.
    AM_AAX::expect(collection.SetManufacturerName("Tolvane"));
    AM_AAX::expect(collection.AddPackageName("Vantor1"));
    AM_AAX::expect(collection.SetPackageVersion(1));
    AM_STD::trace("GetEffectDescriptions() Done!");
    return result;
}
