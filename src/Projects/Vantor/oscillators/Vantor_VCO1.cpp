#include "Projects/Vantor/oscillators/Vantor_VCO1.h"

#include "Projects/Vantor/oscillators/Vantor_VCO1_Voice.h"

using VCO1::Parameters;

namespace {

using enum ParamKind;
using namespace OscillatorRows;

constexpr auto ownRows = makeRows({
    {{"KeySrc", "Key Source", integer, 0, 0, 0, keySource}, offsetof(Parameters, keySource)},
    {{"OscACh", "Osc A Channel", integer, 0, 20, 0, hidden}, offsetof(Parameters, channelA)},
    {{"OscBCh", "Osc B Channel", integer, 0, 20, 1, hidden}, offsetof(Parameters, channelB)},
    {{"ModDCh", "Mod Dir Channel", integer, -1, 20, -1, hidden},
     offsetof(Parameters, directChannel)},
    {{"ModWCh", "Mod Wheel Channel", integer, -1, 20, -1, hidden},
     offsetof(Parameters, wheelChannel)},
    {{"ExtCh", "Extern Mod Channel", integer, -1, 20, -1, hidden},
     offsetof(Parameters, externalChannel)},
    {{"FltEnv", "Filter Envelope", integer, 0, 0, 0, source}, offsetof(Parameters, filterEnvelope)},
    {{"LFOCh", "LFO Channel", integer, -1, 20, -1, hidden}, offsetof(Parameters, lfoChannel)},
    {{"MWSrc", "ModWheel Source", integer, 0, 0, 0, source}, offsetof(Parameters, modWheel)},
    {{"Qual", "Quality Level", integer, 0, 2, 0, hidden}, offsetof(Parameters, quality)},
});

constexpr ValueName routeNames[] = {"Direct", "Wheel"};
constexpr ValueName inputNames[] = {"Direct", "Off", "Wheel"};

constexpr auto modulationRows = makeRows({
    {{"LfoAmt", "LFO Amount", continuous, 0, 100, 0, ParamFlag::knob},
     offsetof(Parameters, lfo.amount)},
    {{"OscBAmt", "Osc B Amount", continuous, 0, 100, 0, ParamFlag::knob},
     offsetof(Parameters, oscB.amount)},
    {{"EnvAmt", "Filter Env Amount", continuous, 0, 100, 0, ParamFlag::knob},
     offsetof(Parameters, envelope.amount)},
    {{"ExtAmt", "Extern Mod Amount", continuous, 0, 100, 0, ParamFlag::knob},
     offsetof(Parameters, external.amount)},
    {{"LfoAdj", "LFO Adjust", continuous, -5, 5, 0, adjustment}, offsetof(Parameters, lfo.adjust)},
    {{"OscBAdj", "Osc B Adjust", continuous, -5, 5, 0, adjustment},
     offsetof(Parameters, oscB.adjust)},
    {{"EnvAdj", "Filter Env Adjust", continuous, -5, 5, 0, adjustment},
     offsetof(Parameters, envelope.adjust)},
    {{"ExtAdj", "Extern Mod Adjust", continuous, -5, 5, 0, adjustment},
     offsetof(Parameters, external.adjust)},
    {{"LfoDW", "LFO Route", integer, 0, 1, 0, stepped, routeNames},
     offsetof(Parameters, lfo.viaWheel)},
    {{"OscBDW", "Osc B Route", integer, 0, 1, 0, stepped, routeNames},
     offsetof(Parameters, oscB.viaWheel)},
    {{"EnvDW", "Filter Env Route", integer, 0, 1, 0, stepped, routeNames},
     offsetof(Parameters, envelope.viaWheel)},
    {{"ExtDW", "Extern Mod Route", integer, 0, 1, 0, stepped, routeNames},
     offsetof(Parameters, external.viaWheel)},
});

constexpr auto inputs = makeRows({
    {{"FM", "Freq Mod", integer, 0, 2, 1, stepped, inputNames}, offsetof(OscParamBlock, fm)},
    {{"PWM", "PW Mod", integer, 0, 2, 1, stepped, inputNames}, offsetof(OscParamBlock, pwm)},
});

constexpr auto rowsA = joinRows(makeTuning(-20), pulse, slave, inputs, mixerA, output, syncOffset);
constexpr auto rowsB =
    joinRows(makeTuning(0), triangleSwitch, pulse, master, inputs, mixerB, output);

}  // namespace

Vantor_VCO1::Vantor_VCO1(AM_AudioMan* owner, std::string_view name, std::string_view nameOfA,
                         std::string_view nameOfB)
    : Vantor_VCO(owner, name,
                 {.targetRates = {2 * 68100.0f, 4 * 68100.0f, 8 * 68100.0f}, .taps = VCO1::taps},
                 ownRows),
      feedbackTable_(BLEPFloat::shared(VCO1::shortTaps, 256, 0.0002f)) {
    addContainer(nameOfA, rowsA, offsetof(Parameters, a));
    addContainer(nameOfB, rowsB, offsetof(Parameters, b));
    addContainer("Mod: Modulation", modulationRows);
    addTypeFlags(AM_TYPE_AudioModulator);
    setStateType<VCO1::Voice>();
}

void Vantor_VCO1::receiveMessage(AM_Object* sender, AM_Message message) {
    sleep_.receiveMessage(message);
    Vantor_VCO::receiveMessage(sender, message);
}

uint32_t Vantor_VCO1::getParameterMemorySize() const {
    return sizeof(Parameters);
}

void Vantor_VCO1::initialize() {
    constexpr double startPhaseOfB = 0.23101530;
    uint32_t number = 0;
    forEachState<VCO1::Voice>([&](VCO1::Voice& voice) {
        start(startPhase, number++, voice.a.core, voice.a.drift);
        start(startPhaseOfB, number++, voice.b.core, voice.b.drift);
    });
}

void Vantor_VCO1::reset() {
    Vantor_VCO::reset();
    const VCO1::Knobs knobs(readParameters<Parameters>(getParameterMemory()));
    forEachState<VCO1::Voice>([&](VCO1::Voice& voice) { voice.last = knobs; });
}

ProcessFunction Vantor_VCO1::getProcessFunction(globalData&) {
    return processorHasAVX2() ? VCO1::processAVX2 : VCO1::process;
}
