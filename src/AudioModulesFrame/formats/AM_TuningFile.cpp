#include "AudioModulesFrame/formats/AM_TuningFile.h"

#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"

#include <cmath>
#include <cstdint>

namespace {

// One line such as "note 60 = 6050.0", in cents above note 0. Other lines are passed over.
void parseTuningLine(TuningTable& table, std::string_view line) {
    std::int32_t note = -1;
    const std::size_t equals = line.find('=');
    if (!line.starts_with("note") || equals == line.npos)
        return;
    AM_STD::SScanf(line, "note %d", &note);
    if (note < 0 || note >= static_cast<std::int32_t>(table.size()))
        return;
    line.remove_prefix(equals + 1);
    line = AM_STD::skipBlanks(line);
    float cents = 0.0f;
    const int valuesRead = AM_STD::scanFloat(line, cents) > 0 && std::isfinite(cents) ? 1 : 0;
    if (valuesRead == 1)
        table[static_cast<std::size_t>(note)] = cents * 0.01f;
    else
        AM_STD::trace("bad line! found vars: %d", valuesRead);
}

void parseTuningSection(TuningTable& table, std::string_view text) {
    AM_STD::TextCursor cursor{text};
    char buffer[512];
    while (AM_STD::getNextLine(cursor, buffer) != 0) {
        std::string_view line = buffer;
        line = AM_STD::skipBlanks(line);
        if (line.starts_with('['))
            return;
        if (!line.starts_with(';'))
            parseTuningLine(table, line);
    }
}

}  // namespace

TuningTable parseTuningText(std::string_view text) {
    TuningTable table;
    for (std::size_t note = 0; note < table.size(); ++note)
        table[note] = static_cast<float>(note);
    // Exact values replace the rounded ones, whatever the order of the sections.
    for (const std::string_view header : {"[Tuning]", "[Exact Tuning]"}) {
        const std::size_t found = text.find(header);
        if (found != text.npos)
            parseTuningSection(table, text.substr(found + header.size()));
    }
    return table;
}
