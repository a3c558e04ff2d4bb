// Runs the records of setup scripts: builds controls, colours, graphics and cursors.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "AudioModulesFrame/formats/AM_ScriptLine.h"

#include <optional>
#include <string_view>

class AM_Colour;
class AM_ViewMan;

// One for each run; a script that it includes gets its own. Whatever is wrong with a record costs
// that record only.
class AM_SetupReader {
public:
    // What the runs of one editor share.
    struct Progress {
        int depth = 0;              // of the running scripts, one inside the other
        int numRuns = 0;            // since the outermost began
        std::int64_t deadline = 0;  // of the outermost and all that it includes, in nanoseconds
        bool tookTooLong = false;   // since the skin began
        // Of the editable scripts since the skin began: what its author would lose by saving it.
        int numLostRecords = 0;
        // Where the search for a name begins; an included script leaves them to its includer.
        AM_ControlRef<> control;
        AM_ControlRef<> container;
    };

    // What an editable script makes is shown to the GUI editor and saved again.
    AM_SetupReader(AM_ViewMan& viewMan, Progress& progress, bool editable)
        : viewMan_(viewMan), progress_(progress), isEditable_(editable) {}

    void run(std::string_view text);
    // Only its colours, graphics and cursors.
    void runResources(std::string_view text);

private:
    void runLine();
    void readControl();
    void readProperty();
    void readParameter();
    void readListener();
    void readGraphic();
    void readGraphicProperty();
    void readColour();
    void readColourElement();
    void readCursor();
    void readDefault();
    void readViewProperty();
    void readInclude();
    void readAlternative();
    void readTheme();

    AM_ViewControl* findNamedControl(std::string_view name, bool looksInContainer);
    AM_ViewControl* findParent(std::string_view controlName);
    bool findsResource(std::string_view property, std::string_view name) const;
    void loseRecord();
    AM_Colour* defineColour(AM_Colour* gradient);

    // Empty, and 0, for an attribute that the line lacks.
    std::string_view text(ScriptAttribute attribute);
    int integer(ScriptAttribute attribute);
    std::optional<uint32_t> hexadecimal(ScriptAttribute attribute);
    // How many the line gives; they stand in line_.floats().
    int countFloats(ScriptAttribute attribute);

    AM_ViewMan& viewMan_;
    Progress& progress_;
    const bool isEditable_;
    bool onlyResources_ = false;
    AM_ScriptLine line_;
};
