// One line of a setup script, theme or preferences file: a keyword, then name=value pairs.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// The attributes by the keyword that carries them. They are found by name, so attributes of one
// name behave alike under every keyword.
enum class ScriptAttribute : int {
    controlType,
    controlName,
    controlBounds,
    controlInset,
    controlParent,
    controlLayerMask,
    controlPrototype,
    graphicName,
    graphicPath,
    graphicType,
    graphicFilename,
    propertyControl,
    propertyName,
    propertyId,
    propertyValue,
    graphicPropertyGraphic,
    graphicPropertyName,
    graphicPropertyId,
    graphicPropertyValue,
    viewPropertyName,
    viewPropertyId,
    viewPropertyValue,
    colourName,
    colourRgba,
    colourLocation,
    colourElementName,
    colourElementParent,
    colourElementRgba,
    colourElementLocation,
    listenerControl,
    listenerPort,
    listenerSource,
    listenerSourcePort,
    parameterControl,
    parameterPort,
    parameterModule,
    parameterName,
    parameterValueString,
    includeFilename,
    alternativeFilename,
    alternativeName,
    themeName,
    defaultType,
    defaultProperty,
    defaultId,
    defaultValue,
    cursorName,
    cursorGraphic,
    cursorHotspot,
    cursorSize,
};

// A reader keeps one and reuses it for every line, so that it seldom needs new memory.
class AM_ScriptLine {
public:
    static constexpr int maximumWords = 32;
    static constexpr int maximumNumbers = 16;

    void reset();

    // Reads one line from the position on and moves the position past it. Blanks, tabs and '='
    // separate words; single quotes hold a value with blanks together, in which a tab or '='
    // becomes a blank and "&#39;" the character of that number. Comments end at the line's end or
    // at "*/". What doesn't fit is dropped.
    void tokenize(std::int32_t& position, std::string_view text);
    // False if something was dropped, or if a quoted value ends where its writer can't have meant
    // it to: at an apostrophe, a comment or the line's end.
    bool isWhole() const { return isWhole_; }

    int wordCount() const { return wordCount_; }
    // Empty beyond the last word. The keyword is word 0.
    const char* word(int index) const {
        return index >= 0 && index < wordCount_ ? text_.data() + wordStarts_[index] : "";
    }

    // The attribute's value, or null when the line lacks it. The count is 1 for a text; a numeric
    // value is split at blanks, and the count says how many numbers were read.
    const char* getAttribute(ScriptAttribute attribute, int& count);
    const char* getAttribute(ScriptAttribute attribute) {
        int count = 0;
        return getAttribute(attribute, count);
    }

    // The numbers of the last numeric attribute of their type.
    const std::array<float, maximumNumbers>& floats() const { return floats_; }
    const std::array<std::int32_t, maximumNumbers>& integers() const { return integers_; }
    const std::array<std::uint32_t, maximumNumbers>& hexadecimals() const { return hexadecimals_; }

private:
    static constexpr std::size_t longestText = 1 << 16;

    // Of the first of the words `first`, `first + step` and so on that has the name.
    const char* findValue(std::string_view name, int first, int step) const;

    std::string text_;  // the words, each with a null behind it
    std::array<std::size_t, maximumWords> wordStarts_{};
    int wordCount_ = 0;
    bool isWhole_ = true;
    std::array<float, maximumNumbers> floats_{};
    std::array<std::int32_t, maximumNumbers> integers_{};
    std::array<std::uint32_t, maximumNumbers> hexadecimals_{};
};
