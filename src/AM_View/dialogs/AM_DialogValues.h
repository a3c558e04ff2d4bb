// What goes into a described dialog and what comes back from it.
#pragma once

#include <functional>
#include <map>
#include <string>

//     viewMan.prompts().showDialog("AM_View_Groups.rename",
//         {makeTextProperty("Name", name), makeSizeProperty("Name", 20)},
//         [this](const AM_Dialog::Result& result) {
//             if (result.action == "Rename")
//                 rename(result.text("Name"));
//         });
namespace AM_Dialog {

// Keyed by a control's tag followed by "Text", "Size", "Value" or "TranslateText".
using Values = std::map<std::string, std::string>;

inline Values::value_type makeTextProperty(const std::string& tag, std::string text) {
    return {tag + "Text", std::move(text)};
}

// The size counts the bytes of the text and a terminating zero.
inline Values::value_type makeSizeProperty(const std::string& tag, std::size_t size) {
    return {tag + "Size", std::to_string(size)};
}

inline constexpr const char* cancelAction = "Cancel";

struct Result {
    std::string action = cancelAction;  // of the button that ended the dialog
    Values values;                      // of its inputs and check boxes

    // Empty when the dialog has no such input.
    std::string text(const std::string& tag) const {
        const auto found = values.find(tag + "Text");
        return found == values.end() ? std::string() : found->second;
    }
};

using ResultCallback = std::function<void(const Result&)>;

}  // namespace AM_Dialog
