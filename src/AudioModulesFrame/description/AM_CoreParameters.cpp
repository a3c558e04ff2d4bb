// The descriptors of the core module, and the stores behind some of them.
#include "AudioModulesFrame/description/AM_CoreParameters.h"

#include "AM_Files/AM_String.h"
#include "AudioModulesFrame/description/AM_BuildInfo.h"

#include <algorithm>

namespace {

// The order is that of `swingRates` in AM_Transport.cpp, which is indexed by the same value: 4 is
// "1/4" here and 1.0 period per quarter there. A change to one list needs the same change to the
// other.
constexpr ValueName swingBaseNames[] = {
    "1/64",     "1/32",    "1/16",    "1/8",     "1/4",       "1/2",      "1/1",      "1/32 dot",
    "1/16 dot", "1/8 dot", "1/4 dot", "1/2 dot", "1/16 trip", "1/8 trip", "1/4 trip", "1/2 trip",
    "1/1 trip", "2/1",     "3/1",     "4/1",     "5/1",       "6/1",      "7/1",      "8/1"};
constexpr ValueName presetFormatNames[] = {"native", "qpf", "qpf extended", "nksf"};
constexpr ValueName compressionNames[] = {"all modules", "active only"};
constexpr ValueName channelLayoutNames[] = {"auto/surround", "multichannel",    "stereo 1+2",
                                            "stereo 3+4",    "stereo 5+6",      "stereo 7+8",
                                            "mono",          "stereo-surround", "mono-surround"};
constexpr ValueName surroundNames[] = {"all channels", "no lfe", "dry c + lfe"};
// A name's place is the parameter's value, here 0 to 7 as in the row "MidiL", whose default of 1
// is "normal". The other name lists work the same way, so a new name goes with a new maximum in
// the row.
constexpr ValueName learnModeNames[] = {"none",    "normal",   "integer",  "fine",
                                        "octaves", "semitone", "selected", "fineSelected"};
constexpr ValueName architectureNames[] = {"Linux x64"};
constexpr ValueName branchNames[] = {"HEAD"};
#ifndef VANTOR_COMMIT
// Stands in when the build passes no commit. The branch hangs on the same test, so a build that
// defines VANTOR_COMMIT has to define VANTOR_BRANCH as well.
#define VANTOR_COMMIT "0000000000"
#define VANTOR_BRANCH "HEAD"
#endif
constexpr AM_BuildInfo buildInfo{VANTOR_BRANCH, VANTOR_COMMIT};
// A view of the first ten characters of the literal, without a copy; a shorter hash would appear
// whole.
constexpr ValueName commitNames[] = {buildInfo.shortHash()};

using enum ParamKind;
using enum ComplexType;
using namespace ParamFlag;

constexpr uint32_t editorSetting = noMidiLearn | noWheel;
// The preset's file and the library hold them, so undoing the sound's copy would hide the truth.
constexpr uint32_t tags = hidden | noWheel;
constexpr uint32_t presetWords = ParamHostFlag::grows | ParamHostFlag::describesPreset;

// Gives back a changed copy of the row and is constexpr, so that it can be used inside the
// constexpr table.
constexpr ParamInfo ofView(const ParamInfo& row) {
    return row.withHostFlags(ParamHostFlag::remembersView);
}

// A row's place is its CoreParameter value, so rows and enumerators must keep the same order; two
// swapped rows would still compile. Integer rows give minimum, maximum and default: "SBase" runs
// from 0 to 23 and starts at 4, which is "1/4". "Rev" has the build's revision for all three and
// so can't take another value.
constexpr ParamInfo parameters[] = {
    {"SBase", "SwingBase", integer, 0, 23, 4, 0, swingBaseNames},
    {"Swing", "Swing", continuous, 0, 100, 0, fractional | smoothed},
    {"SLite", "Swing Light", meter, 0, 1, 0},
    {"STrig", "SwingTrigger", integer, 0, 1, 1, noMidiLearn},
    {"SelMod", "SelectModule", integer, 0, 1000, 0, noMidiLearn | hidden},
    {"PForm", "PatchFormat", integer, 0, 3, 1, editorSetting | hidden, presetFormatNames},
    {"PComp", "PatchCompression", integer, 0, 1, 0, editorSetting | hidden, compressionNames},
    {"PName", "PatchNamed", integer, 0, 1, 1, noMidiLearn | hidden},
    {"PFold", "PatchFolder", text, 256, 0, byteData},
    {"PFile", "PatchFileName", text, 64, 0, byteData | notifiesModule},
    ofView({"GFile", "GUI FileName", text, 64, 0, byteData | noWheel | instanceSetting}),
    ofView({"GScale", "GUI Scale", integer, -5, 10, 0, editorSetting | instanceSetting}),
    ParamInfo{"MetaA", "MetaA", text, 128, 0, hidden}.withHostFlags(presetWords),
    ParamInfo{"MetaD", "MetaD", text, 512, 0, hidden}.withHostFlags(presetWords),
    ParamInfo{"MetaH", "MetaH", text, 512, 0, hidden}.withHostFlags(presetWords),
    {"ChLay", "Channel Layout", integer, 0, 8, 0, noMidiLearn | instanceSetting,
     channelLayoutNames},
    {"SurrO", "Surround Options", integer, 0, 2, 1, noMidiLearn | instanceSetting, surroundNames},
    {"Levels", "Levels", bytes, 16, 1, readOnly},
    {"MidiLed", "Midi Activity", meter, 0, 1, 0},
    ParamInfo{"ChanMet", "ChanMet", meter, 0, 10, 0}.withHostFlags(ParamHostFlag::outlastsSound),
    {"Rev", "Revision", integer, AM_buildRevision, AM_buildRevision, AM_buildRevision},
    {"LED", "LED Colour", continuous, 0, 1, 0, noMidiLearn | fractional},
    ofView({"PAGE", "PAGE", integer, 0, 128, 0, noMidiLearn | instanceSetting | notifiesModule}),
    {"MidiL", "MIDI Learn", integer, 0, 7, 1, noMidiLearn | hidden, learnModeNames},
    {"MidiT", "MIDI Type", integer, 0, 3, 2, noMidiLearn | hidden},
    {"MidiC", "MIDI Learn Cmd", none, 8, 1, noMidiLearn | hidden | notifiesModule},
    ofView({"PagesOn", "Display PAGES", integer, 0, 1, 0, noMidiLearn | instanceSetting}),
    // Read-only, or a preset would set the audio thread's clock back.
    {"Slice", "Slice", none, 4, 0, byteData | instanceSetting | readOnly},
    ofView({"UI_op", "GUI opens", integer, 0, 100, 0, noMidiLearn | instanceSetting}),
    {"inVU", "input VU", meter, -100, 6, 0},
    {"inPeak", "input Peak", meter, -100, 6, 0},
    {"outVU", "output VU", meter, -100, 6, 0},
    {"outPeak", "output Peak", meter, -100, 6, 0},
    {"MidiA", "Midi A param", text, 256, 0},
    {"MidiP", "Midi P param", text, 128, 0},
    {"updCplx", "update complex", none, 4, 0, hidden},
    {"CPU", "CPU Load", meter, 0, 100, 0},
    ParamInfo{"MetaCat", "MetaCatebories", text, 512, 0, tags}.withHostFlags(presetWords),
    ParamInfo{"MetaF", "MetaFeatures", text, 512, 0, tags}.withHostFlags(presetWords),
    ParamInfo{"MetaCha", "MetaCharacter", text, 512, 0, tags}.withHostFlags(presetWords),
    {"0Instnc", "Do Not Save Instance", integer, 0, 1, 0, noMidiLearn | hidden},
    ParamInfo{"outDtd", "outDated", meter, 0, 1, 0}.withHostFlags(ParamHostFlag::outlastsSound),
    ofView({"DFold", "Display Folder", text, 256, 0, byteData | instanceSetting}),
    {"API", "Plugin API", integer, 0, 0, 0, hidden},
    {"Arch", "Architecture", integer, 0, 0, 0, hidden, architectureNames},
    {"CtrlA", "Control A", integer, 0, 128, 2, noMidiLearn | instanceSetting | notifiesModule},
    {"CtrlB", "Control B", integer, 0, 128, 11, noMidiLearn | instanceSetting | notifiesModule},
    ParamInfo{"MetaB", "MetaBank", text, 128, 0, hidden}.withHostFlags(
        ParamHostFlag::describesPreset),
    {"BranchN", "Commit Branch Name", integer, 0, 0, 0, hidden, branchNames},
    {"HashSh", "Commit SHA1 Short", integer, 0, 0, 0, hidden, commitNames},
    ofView({"GScSet", "GUI Scale Set", integer, 0, 1, 0, editorSetting | instanceSetting}),
    {"ModGrps", "Module Display Groups", text, 512, 0, hidden},
    {"EditorW", "Editor Width", integer, 0, 99999, 2048, hidden},
    {"EditorH", "Editor Height", integer, 0, 99999, 1024, hidden},
    {"ChOC", "Channel Out Count", integer, 0, 8, 2, noMidiLearn | instanceSetting},
    {"LFE", "LFE Channel Available", integer, 0, 1, 0, noMidiLearn | instanceSetting},
    {"Cen", "Center Channel Available", integer, 0, 1, 0, noMidiLearn | instanceSetting},
    {"MonoIn", "Mono Input Possibly With Fake Stereo Pointers", integer, 0, 1, 0,
     noMidiLearn | instanceSetting},
    {"POwn", "PatchOwnFile", text, 1024, 0, byteData},
};

}  // namespace

// The span has a fixed size, so a table with more or fewer rows than CoreParameter has enumerators
// doesn't compile. A new parameter takes a row, an enumerator at the same place and a new number
// in the static_assert.
std::span<const ParamInfo, numCoreParameters> getCoreParameters() {
    return parameters;
}

// Grows but doesn't shrink: a capacity up to the present one changes nothing. The old text isn't
// carried over, so a caller that grows the buffer has to call `set` afterwards.
void AM_GrowingText::setCapacity(size_t capacity) {
    if (capacity <= capacity_)
        return;
    // make_unique fills the array with zeros, so a reader that gets the new buffer before `set`
    // has run finds an empty text. When the vector grows it moves the owning pointers and not the
    // arrays, so addresses handed out by `get` stay valid.
    buffers_.push_back(std::make_unique<char[]>(capacity));
    capacity_ = capacity;
    // Published last: the release pairs with the acquire in `get`, so whoever sees the new pointer
    // also sees the zeros behind it.
    text_.store(buffers_.back().get(), std::memory_order_release);
}

// Doesn't grow the buffer; a text that is to fit whole needs setCapacity first, with one byte more
// than its length. The capacity must be at least 1, as one byte is kept for the zero: 64 bytes
// hold at most 63 of text.
void AM_GrowingText::set(std::string_view text) {
    text = AM_STD::cutAtCharacter(text, capacity_ - 1);
    char* buffer = get();
    std::copy_n(text.data(), text.size(), buffer);
    // Clears everything behind the text, which ends it and also removes the rest of a longer one
    // that stood there before.
    std::fill(buffer + text.size(), buffer + capacity_, '\0');
}

// Puts a parameter in unless it is already waiting. The search and the entry are two steps, so two
// threads that ask for the same parameter at once may both get a place, and it is then taken
// twice. 0 can't be requested, because it marks a free place.
void AM_ComplexUpdates::request(int32_t parameter) {
    for (auto& place : places_) {
        if (place.load(std::memory_order_relaxed) == parameter)
            return;
    }
    for (auto& place : places_) {
        // Set anew for each place, because a failed exchange writes the value it found into
        // `free`; the next try would otherwise compare with that value and not with 0.
        int32_t free = 0;
        if (place.compare_exchange_strong(free, parameter))
            return;
    }
    // With all 32 places taken, the newest request replaces the one in the first place.
    places_[0].store(parameter);
}

// Goes by place and not by age: when place 0 has been emptied and filled again, its new request
// comes out before an older one in place 1.
int32_t AM_ComplexUpdates::take() {
    for (auto& place : places_) {
        if (place.load(std::memory_order_relaxed) == 0)
            continue;
        // The exchange empties the place and fetches its value in one step, so two callers can't
        // get the same entry. One that comes too late reads 0 here and looks further.
        if (const int32_t parameter = place.exchange(0))
            return parameter;
    }
    return 0;
}

// Holds the whole hash, whereas the parameter "HashSh" shows ten characters. The views point at
// string literals, which last as long as the library is loaded.
AM_BuildInfo getBuildInfo() {
    return buildInfo;
}
