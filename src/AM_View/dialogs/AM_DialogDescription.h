// A dialog as its JSON file describes it: a tree of controls in stacks.
#pragma once

#include "AM_View/dialogs/AM_DialogValues.h"
#include "Platform/AM_Geometry.h"

#include <optional>
#include <string_view>
#include <vector>

namespace AM_Dialog {

enum class Type { Unknown, Alert, Dialog };

enum class ElementType {
    Unknown,
    Label,
    Button,
    CheckBox,
    TextInput,
    MultilineTextInput,
    ScrollableText,
    VStack,
    HStack,
    Spacer,
    Fixed,
};

enum class Alignment { None, Center, Leading, Trailing };

struct Padding {
    float leading = 0.0f;
    float trailing = 0.0f;
    float top = 0.0f;
    float bottom = 0.0f;

    vec2 total() const { return {leading + trailing, top + bottom}; }
    AM_Rect inside(const AM_Rect& rect) const {
        return {rect.x + leading, rect.y + top, rect.width - total().x, rect.height - total().y};
    }
};

struct Element {
    ElementType type = ElementType::Unknown;
    std::optional<std::string> tag = {};
    std::optional<std::string> text = {};
    std::optional<int> maxTextSize = {};  // in bytes, with a terminating zero
    std::optional<std::string> value = {};
    std::optional<std::string> action = {};
    std::optional<int> posX = {}, posY = {}, width = {}, height = {};
    std::optional<Padding> padding = {};
    std::optional<Alignment> hAlign = {}, vAlign = {};
    std::optional<int> hWeight = {}, vWeight = {}, tabIndex = {};
    bool isDefault = false;
    std::vector<Element> children = {};

    // From the layout. A stack's margins lie around its children, a control's around itself.
    AM_Rect rect = {};
    Padding margins = {};

    AM_Rect getFrame() const { return margins.inside(rect); }
    bool isInput() const {
        return type == ElementType::TextInput || type == ElementType::MultilineTextInput;
    }
};

struct Description {
    Type type = Type::Unknown;
    std::string title = {};
    std::optional<int> width = {}, height = {};
    std::optional<Element> root = {};
    AM_Rect rect = {};  // from the layout
};

using Translator = std::function<std::string(const std::string& key)>;

// Every mistake in the text is a trace line; what can't be shown at all has no root.
Description parseDescription(std::string_view json, const std::string& dialogName,
                             const Translator& translate, const Values& inputs);

// Such as Button:'OK' [ok], for trace lines.
std::string describeElement(const Element& element);

// The element and all below it, each before its children.
std::vector<const Element*> listElements(const Element& root);

}  // namespace AM_Dialog
