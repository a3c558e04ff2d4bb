// Reads a dialog's JSON text and fills the caller's inputs in.
#include "AM_View/dialogs/AM_DialogDescription.h"

#include "AM_STD/AM_TraceFormat.h"

#include <nlohmann/json.hpp>
#include <span>

namespace AM_Dialog {

namespace {

using nlohmann::json;

// In the order of their enumerations.
constexpr std::string_view dialogTypeNames[] = {"Unknown", "Alert", "Dialog"};
// "None" is a value of its own here: it sets the alignment, while a missing or unknown name leaves
// it unset, so that the layout takes its default.
constexpr std::string_view alignmentNames[] = {"None", "Center", "Leading", "Trailing"};
// getNamedMember turns a position into an enumerator and describeElement turns it back, so a new
// type has to go in at the same place here and in ElementType.
constexpr std::string_view elementTypeNames[] = {
    "Unknown",        "Label",  "Button", "CheckBox", "TextInput", "MultilineTextInput",
    "ScrollableText", "VStack", "HStack", "Spacer",   "Fixed"};

// Pairs a JSON key with the field it fills through a member pointer, so a further whole number
// needs just a row in the table below for parseElement to read it.
struct IntegerKey {
    const char* name;
    std::optional<int> Element::*field;
};
constexpr IntegerKey integerKeys[] = {{"MaxTextSize", &Element::maxTextSize},
                                      {"TabIndex", &Element::tabIndex},
                                      {"PosX", &Element::posX},
                                      {"PosY", &Element::posY},
                                      {"Width", &Element::width},
                                      {"Height", &Element::height},
                                      {"HWeight", &Element::hWeight},
                                      {"VWeight", &Element::vWeight}};

// No real dialog comes near; a damaged file mustn't use up the stack.
constexpr int maxNesting = 64;

// A missing key and a value of the wrong kind both give nullopt, without a trace line. Testing
// with isRight first keeps get from throwing a type error, which parseDescription wouldn't catch,
// since its try block holds the parse alone.
template <typename T>
std::optional<T> getMember(const json& object, const char* key, bool (json::*isRight)() const) {
    const auto member = object.find(key);
    if (member == object.end() || !((*member).*isRight)())
        return std::nullopt;
    return member->get<T>();
}

std::optional<std::string> getStringMember(const json& object, const char* key) {
    return getMember<std::string>(object, key, &json::is_string);
}

// Numbers must be written as whole ones: 20 passes, while 20.0 and "20" count as missing.
std::optional<int> getIntegerMember(const json& object, const char* key) {
    return getMember<int>(object, key, &json::is_number_integer);
}

std::optional<bool> getBooleanMember(const json& object, const char* key) {
    return getMember<bool>(object, key, &json::is_boolean);
}

// The position of the name in the table is the enumerator, so "Leading" at index 2 becomes
// Alignment::Leading. A missing key, a value that isn't a string and an unknown name give nullopt
// alike.
template <typename Enumeration>
std::optional<Enumeration> getNamedMember(const json& object, const char* key,
                                          std::span<const std::string_view> names) {
    const auto found = std::ranges::find(names, getStringMember(object, key).value_or(""));
    if (found == names.end())
        return std::nullopt;
    return static_cast<Enumeration>(found - names.begin());
}

// A single number counts for all four sides, so 8 gives 8, 8, 8, 8. An object needs all four as
// whole numbers; if one is missing, the whole padding is dropped. On nullopt the layout takes its
// metrics: rootPadding for the root stack, controlMargins for other elements.
std::optional<Padding> parsePadding(const json& object) {
    const auto member = object.find("Padding");
    if (member == object.end())
        return std::nullopt;
    if (member->is_number_integer()) {
        const float all = member->get<float>();
        return Padding{all, all, all, all};
    }
    if (!member->is_object()) {
        AM_STD::trace("ERROR(dialog): element for key Padding is neither object nor number");
        return std::nullopt;
    }
    const auto side = [&](const char* key) {
        return getMember<float>(*member, key, &json::is_number_integer);
    };
    const auto leading = side("Leading"), trailing = side("Trailing");
    const auto top = side("Top"), bottom = side("Bottom");
    if (leading && trailing && top && bottom)
        return Padding{*leading, *trailing, *top, *bottom};
    AM_STD::trace(
        "ERROR(dialog): object for key Padding requires int member for keys Leading, Trailing, "
        "Top, Bottom.");
    return std::nullopt;
}

// Runs after parseText, so the action taken over from the text is the text as shown, with the
// caller's input and the translation already applied. Buttons with something missing are traced
// but stay in the tree.
void checkButton(Element& button) {
    if (button.action && !button.text) {
        AM_STD::trace("ERROR(dialog): Button requries name.");
    } else if (!button.action && button.text) {
        button.action = button.text;
        AM_STD::traceFormat("NOTE(dialog): Button '{}' has no action. Will use name as action.",
                            *button.text);
    } else if (!button.action) {
        AM_STD::trace("ERROR(dialog): Button '' requires name & action.");
    }
}

// Traces what is missing but drops no element. It needs the finished element: a "Size" input, for
// instance, can set maxTextSize on a Label and so bring up the last message.
void checkElement(Element& element) {
    const std::string text = element.text.value_or("");
    if (element.type == ElementType::Label && !element.text)
        AM_STD::trace("ERROR(dialog): Label requries name.");
    if (element.type == ElementType::Button)
        checkButton(element);
    if (element.type == ElementType::CheckBox && !element.tag)
        AM_STD::traceFormat("ERROR(dialog): CheckBox '{}' requires tag.", text);
    if (element.isInput() && !element.tag)
        AM_STD::traceFormat("ERROR(dialog): TextInput/MultilineTextInput '{}' requires tag.", text);
    if (element.maxTextSize && !element.isInput())
        AM_STD::trace("ERROR(dialog): Only (Multiline)TextInput can have key 'MaxTextSize'.");
}

// Carries the translator and the caller's inputs through the recursion by reference, so both must
// outlive it; parseDescription makes one for the length of a single call.
struct ElementParser {
    const Translator& translate;
    const Values& inputs;

    std::optional<std::string> findInput(const Element& element, const char* property) const {
        // Tag and property are run together, so tag "Name" and "Text" look up "NameText". An
        // element without a tag can't receive inputs; end() stands for that case as well as for a
        // missing entry.
        const auto found = element.tag ? inputs.find(*element.tag + property) : inputs.end();
        return found == inputs.end() ? std::nullopt : std::optional(found->second);
    }

    // The caller's text wins over the file's. For translation it is the other way round: a boolean
    // TranslateText in the file decides, and the input counts if there is none, and then just as
    // the exact word "true". With an empty translator the text stays as it is.
    std::optional<std::string> parseText(const json& object, const Element& element) const {
        auto text = findInput(element, "Text");
        if (!text)
            text = getStringMember(object, "Text");
        const bool isKey = getBooleanMember(object, "TranslateText")
                               .value_or(findInput(element, "TranslateText") == "true");
        return text && isKey && translate ? translate(*text) : text;
    }

    // The caller's input wins here too. A boolean becomes "true" or "false" because the field
    // holds a string for every type of control; a number in the file gives no value.
    std::optional<std::string> parseValue(const json& object, const Element& element) const {
        if (auto input = findInput(element, "Value"))
            return input;
        if (const auto on = getBooleanMember(object, "Value"))
            return *on ? "true" : "false";
        return getStringMember(object, "Value");
    }

    // Must follow the loop over integerKeys, which would overwrite the field; this way a "Size"
    // input beats the file's MaxTextSize. std::stoi throws invalid_argument for "abc" and
    // out_of_range for too large a number, both logic errors, and as it throws before the
    // assignment, the file's value stays.
    void applySizeInput(Element& element) const {
        try {
            if (const auto size = findInput(element, "Size"))
                element.maxTextSize = std::stoi(*size);
        } catch (const std::logic_error& error) {
            AM_STD::traceFormat("ERROR(dialog): MaxTextSize parameter error: {}", error.what());
        }
    }

    Element parseElement(const json& object, ElementType type, int depth) const {
        // The tag has to be there first, since findInput builds its keys from it for the text, the
        // value and the size.
        Element element{.type = type, .tag = getStringMember(object, "Tag")};
        element.text = parseText(object, element);
        element.action = getStringMember(object, "Action");
        element.value = parseValue(object, element);
        for (const IntegerKey& key : integerKeys)
            element.*key.field = getIntegerMember(object, key.name);
        applySizeInput(element);
        element.hAlign = getNamedMember<Alignment>(object, "HAlign", alignmentNames);
        element.vAlign = getNamedMember<Alignment>(object, "VAlign", alignmentNames);
        element.padding = parsePadding(object);
        element.isDefault = getBooleanMember(object, "Default").value_or(false);
        element.children = parseElements(object, depth + 1);
        checkElement(element);
        return element;
    }

    std::vector<Element> parseElements(const json& parent, int depth) const {
        std::vector<Element> elements;
        const auto add = [&](const json& entry) {
            if (!entry.is_object())
                return;
            // An entry with a missing or unknown Type is left out with everything below it, as its
            // own Controls are never reached.
            if (const auto type = getNamedMember<ElementType>(entry, "Type", elementTypeNames))
                elements.push_back(parseElement(entry, *type, depth));
            else
                AM_STD::trace("ERROR(dialog): Dialog contains controls without Type field.");
        };
        // The dialog's own Controls have depth 0, and parseElement adds one for each level below.
        // Controls at depth 64 are still read; at depth 65 the element stays without children.
        const auto controls = parent.find("Controls");
        if (controls == parent.end() || depth > maxNesting)
            return elements;
        // A single control may stand there as an object without an array around it.
        if (controls->is_array())
            std::ranges::for_each(*controls, add);
        else
            add(*controls);
        return elements;
    }
};

Description parseDialog(const json& object, const std::string& name, const ElementParser& parser) {
    // Title and sizes come straight from the file; neither the inputs nor the translator touch
    // them.
    Description description{Type::Dialog, getStringMember(object, "Text").value_or(""),
                            getIntegerMember(object, "Width"), getIntegerMember(object, "Height")};
    std::vector<Element> roots = parser.parseElements(object, 0);
    // With no root or several, description.root stays empty, while type, title and sizes are still
    // returned.
    if (roots.size() == 1)
        description.root = std::move(roots.front());
    else
        AM_STD::traceFormat("ERROR(dialog): dialog '{}' needs exact one root control.", name);
    return description;
}

}  // namespace

// Unreadable text, a missing type and a type other than Dialog all give an empty Description,
// whose type is Unknown. A dialog with the wrong number of roots differs from that: its type is
// Dialog, but it has no root.
Description parseDescription(std::string_view text, const std::string& dialogName,
                             const Translator& translate, const Values& inputs) {
    json object;
    try {
        object = json::parse(text);
    } catch (const json::exception& error) {
        AM_STD::traceFormat("ERROR(dialog): Could not parse dialogs named '{}'. Error: {}",
                            dialogName, error.what());
        return {};
    }
    const auto type = getNamedMember<Type>(object, "Type", dialogTypeNames);
    if (type == Type::Dialog)
        return parseDialog(object, dialogName, {translate, inputs});
    if (type)
        AM_STD::traceFormat("ERROR(dialog): type AM_Dialog::Type::{} not implemented.",
                            dialogTypeNames[static_cast<int>(*type)]);
    else
        AM_STD::traceFormat("ERROR(dialog): dialog description {} has no type.", dialogName);
    return {};
}

std::string describeElement(const Element& element) {
    std::string words(elementTypeNames[static_cast<int>(element.type)]);
    if (element.text)
        words += ":'" + *element.text + "'";
    if (element.tag)
        words += " [" + *element.tag + "]";
    return words;
}

// The pointers lead into root's own tree, so they hold as long as root lives and no children
// vector in it changes. If root holds A and B, and A holds A1, the order is root, A, A1, B.
std::vector<const Element*> listElements(const Element& root) {
    std::vector<const Element*> list{&root};
    for (const Element& child : root.children)
        std::ranges::copy(listElements(child), std::back_inserter(list));
    return list;
}

}  // namespace AM_Dialog
