// Which MIDI controller moves which parameter: the records, their pages and their file.
#pragma once

#include "Platform/AM_Platform.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class AM_IParameterProvider;
struct ProductNames;

// How a controller acts on its parameter; the order is that of the names in the file.
enum class MidiAssignMode : uint8_t {
    none,
    normal,
    integer,
    fine,
    octaves,
    semitone,
    selected,      // acts on the parameter that was touched last
    fineSelected,  // the same, finely
    page,          // this one and the next two are kept for their files; they move nothing
    pageUpDown,
    pageLeftRight,
    pageLeft,
    pageRight,
    pageUp,
    pageDown,
};
inline constexpr std::array<const char*, 15> midiAssignModeNames{
    "none",          "normal",   "integer",      "fine",   "octaves",
    "semitone",      "selected", "fineSelected", "page",   "pageUpDown",
    "pageLeftRight", "pageLeft", "pageRight",    "pageUp", "pageDown"};

// What the controller's data byte means.
enum class MidiAssignType : uint8_t {
    encoder127,       // relative: 1..63 up, 127..64 down
    encoder64,        // relative: value - 64
    continuous7bit,   // absolute
    continuous14bit,  // absolute; controller + 32 carries the low 7 bits
};
inline constexpr std::array<const char*, 4> midiAssignTypeNames{
    "Encoder127", "Encoder64", "Continuous7bit", "Continuous14bit"};

struct MidiAssign {
    uint8_t channel = 0;  // 1..16; 0 is any channel
    uint8_t controller = 0;
    int32_t parameter = -1;  // table index; -1 for none
    MidiAssignMode mode = MidiAssignMode::none;
    uint8_t page = 0;  // controller page that it belongs to; 0 is none
    MidiAssignType type = MidiAssignType::encoder127;
    bool pageBound = false;  // acts only while its page is shown; otherwise shows its page first

    bool operator==(const MidiAssign&) const = default;
};

// A page of a hardware controller and its neighbours; 0 is no neighbour.
struct MidiAssignPage {
    std::string name;  // at most 23 characters
    int32_t number = 0;
    int32_t left = 0;
    int32_t right = 0;
    int32_t up = 0;
    int32_t down = 0;
};

// The assignments of one edition, shared by its instances. Every operation takes the map's lock;
// never used on the audio thread, which reads a copy (`getContent`).
class MidiAssignMap {
public:
    static constexpr size_t maximumAssigns = 1023;
    static constexpr size_t maximumPages = 128;

    struct Content {
        std::vector<MidiAssign> assigns;
        std::vector<MidiAssignPage> pages;
    };

    Content getContent() const;
    // Grows with every change; compare it to learn that a copy is outdated.
    uint32_t getRevision() const;

    // Where a record stands that stood at that position when it was last seen.
    std::optional<int32_t> findAssign(const MidiAssign& assign, int32_t position) const;

    // False when the map is full.
    bool addAssign(const MidiAssign& assign);
    // These two are false when there is no record at that position.
    bool setAssign(int32_t position, const MidiAssign& assign);
    bool removeAssign(int32_t position);
    // Turns every record that equals the given one into the replacement.
    void replaceAssign(const MidiAssign& old, const MidiAssign& replacement);
    void removeAssignsForParameter(int32_t parameter);
    void removeAllAssigns();
    // Drops the last records; more than there are changes nothing.
    void setNumberOfMIDIassigns(size_t count);

    // Replaces the records, and the pages when the text has page lines.
    void parseText(std::string_view text, const AM_IParameterProvider& provider);

    bool readMidiAssignFile(const std::filesystem::path& file,
                            const AM_IParameterProvider& provider);
    // Whole or not at all; success raises the write counter.
    bool writeMidiAssignFile(const std::filesystem::path& file,
                             const AM_IParameterProvider& provider) const;
    // Takes in what other programs have written, edits, and writes the file, while no other program
    // does the same. False when nothing could be written: the map then keeps the edit for the next
    // time, also without a file.
    bool editFile(const std::optional<std::filesystem::path>& file,
                  const AM_IParameterProvider& provider, const std::function<void()>& edit);
    // Takes in what other programs have written; true, and the write counter rises, when they have.
    bool followFile(const std::filesystem::path& file, const AM_IParameterProvider& provider);

    // One line of the file, as editors send it too.
    static std::optional<MidiAssign> parseAssignLine(std::string_view line,
                                                     const AM_IParameterProvider& provider);
    static std::string formatAssignLine(const MidiAssign& assign,
                                        const AM_IParameterProvider& provider);

    // How often this process has written a file or seen it written; editors read it again then.
    static uint32_t getWriteCounter();

private:
    // Runs the edit under the lock; it says whether anything has changed.
    template <typename Edit>
    bool change(Edit edit);
    bool read(const std::filesystem::path& file, const AM_IParameterProvider& provider);
    bool write(const std::filesystem::path& file, const AM_IParameterProvider& provider) const;
    bool takeNews(const std::filesystem::path& file, const AM_IParameterProvider& provider);

    mutable std::mutex lock_;
    Content content_;
    uint32_t revision_ = 0;

    // Under the lock of the files
    AM_Platform::FileStamp knownFile_;
    bool hasUnwrittenEdits_ = false;
};

// "com.<maker>.<edition>.midiassign.txt" in the folder "Support"; nothing without a data folder.
std::optional<std::filesystem::path> getMidiAssignPath(const ProductNames& names);
