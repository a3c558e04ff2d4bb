#include "AM_View/Controls/captions/AM_View_Label.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

constexpr AM_PortDescriptor labelPorts[] = {{"Text", PortKind::text}, {"Menu", PortKind::integer}};
constexpr std::string_view labelColours[] = {"LabelBackground", "Text"};
constexpr std::string_view labelGraphics[] = {"LabelBackground"};

constexpr std::size_t longestLabelText = 2000;
constexpr std::size_t shortLabelCapacity = 32;  // a parameter that holds more is shown wrapped
constexpr std::size_t longestDialogName = 63;
constexpr std::size_t metaLabelCapacity = 4096;
constexpr float wrappedLabelMargin = 10.0f;
constexpr float labelGrowthPerTick = 16.0f;

// Clones start without it.
constexpr AM_SettingUse ownSwitch(std::string_view title) {
    return {.menu = title, .early = true, .cloned = false};
}

struct MetaNote {
    const char* parameter;
    const char* title;
    std::size_t longest;
};
constexpr MetaNote metaNotes[] = {
    {"MetaD", "Description", 510}, {"MetaH", "Usage", 510},    {"MetaA", "Author", 126},
    {"MetaCat", "Category", 510},  {"MetaF", "Features", 510}, {"MetaCha", "Character", 510},
};

std::string joinMetaNotes(const AM_View_Interface& engine) {
    std::string joined;
    for (const MetaNote& note : metaNotes) {
        const ParamInfo* parameter = engine.findParameterByName("PCore", note.parameter);
        if (!parameter) {
            AM_STD::trace("%s Param is not available", note.title);
            continue;
        }
        const std::string text = engine.getStringParameter(parameter->ParamID);
        if (text.empty())
            continue;
        joined += joined.empty() ? "" : "\n\n";
        joined += AM_STD::unescapeString(AM_STD::cutAtCharacter(text, note.longest));
    }
    return joined.empty() ? "- no information available -" : joined;
}

// Behind a punctuation mark, or at a blank, which is dropped. A long word keeps its line.
void breakParagraph(AM_Context& context, std::string_view paragraph, float width,
                    std::vector<std::string>& lines) {
    std::size_t start = 0;
    std::string_view line;
    for (std::size_t next = 0; next < paragraph.size();) {
        const std::size_t mark =
            std::min(paragraph.find_first_of(" ,-.:;", next), paragraph.size());
        const std::size_t end = mark < paragraph.size() && paragraph[mark] != ' ' ? mark + 1 : mark;
        if (!line.empty() && context.measureString(paragraph.substr(start, end - start)) > width) {
            lines.emplace_back(line);
            start = next;
        }
        line = paragraph.substr(start, end - start);
        if (line.empty())
            start = mark + 1;
        next = mark + 1;
    }
    if (!line.empty())
        lines.emplace_back(line);
}

}  // namespace

const AM_ControlType AM_View_Label::type = AM_ControlType::of<AM_View_Label>("Label", {64, 12});

AM_View_Label::AM_View_Label(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_CaptionControl(viewMan, bounds, type, Truncation::none) {
    setupPortsAndResources(
        {.ports = labelPorts, .colours = labelColours, .graphics = labelGraphics});
    fallBackToBlack(textColour);
    setText(getName());
}

// ---- The text ----

void AM_View_Label::setLabelText(std::string_view text) {
    linesFit_.reset();
    setText(AM_STD::cutAtCharacter(text, longestLabelText));
}

void AM_View_Label::setLongText(std::string_view text) {
    linesFit_.reset();
    longText_ = text;
    invalidate();
}

void AM_View_Label::setMultiLine(float lineHeight) {
    lineHeight_ = lineHeight;
    invalidate();
}

bool AM_View_Label::showsLongText() const {
    return capacity_ > shortLabelCapacity;
}

void AM_View_Label::updateMetaDisplay() {
    capacity_ = metaLabelCapacity;
    setLongText(joinMetaNotes(viewInterface()));
}

const std::vector<std::string>& AM_View_Label::layoutTextLines(AM_Context& context) {
    const std::tuple fit{getFont(), getFontSize(), getBounds().width};
    if (std::exchange(linesFit_, fit) == fit)
        return lines_;
    lines_.clear();
    useFont(context);
    for (std::string_view rest = longText_.empty() ? getText() : longText_; !rest.empty();)
        breakParagraph(context, AM_STD::takePart(rest, "\n\r"), getBounds().width, lines_);
    return lines_;
}

// ---- The parameter ----

void AM_View_Label::connectParameterPort(int port, const ParamInfo* parameter) {
    if (port == textPort && !isMetaDisplay_) {
        const bool holdsText = parameter && labelPorts[textPort].accepts(*parameter);
        capacity_ = holdsText ? static_cast<std::size_t>(parameter->maxValue) : 0;
    }
    AM_CaptionControl::connectParameterPort(port, parameter);
}

void AM_View_Label::setParameterValue(int port, const AM_PortValue& value) {
    if (port != textPort)
        return;
    AM_CaptionControl::setParameterValue(port, value);
    if (!value || value.isNumber())
        return;
    if (showsLongText())
        setLongText(AM_STD::cutAtCharacter(value.text(), capacity_ - 1));
    else
        setLabelText(value.text());
}

void AM_View_Label::sendText(const std::string& text) {
    pushParameterUndo(textPort);
    sendParameterValue(textPort, AM_PortValue::text(text));
    viewMan().history().commitUndoStep();
}

void AM_View_Label::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_TextEdited>()) {
        invalidate();
        if (!isEditMode() && isBound())
            sendText(std::string(showsLongText() ? longText_ : getText()));
        return;
    }
    if (message.is<AM_Message_PresetChanged>() && isMetaDisplay_)
        updateMetaDisplay();
    AM_CaptionControl::receiveMessage(sender, message);
}

// ---- The mouse ----

AM_ViewControl* AM_View_Label::getControlInPoint(vec2 point) {
    AM_ViewControl* hit = AM_CaptionControl::getControlInPoint(point);
    return hit == this && clicksThrough_ && !isEditMode() ? nullptr : hit;
}

// As a press of the parent's own, with its gesture and its undo step.
bool AM_View_Label::mouseDown(vec2 point, unsigned modifiers) {
    const AM_ControlRef<> self(this);
    AM_ViewControl* parent = getParentControl();
    if (!parent || parent->isEditMode() || !parent->trackMouseDown(point, modifiers) || !self)
        return false;
    pressedParent_ = parent;
    return true;
}

void AM_View_Label::mouseDrag(vec2 point) {
    if (pressedParent_)
        pressedParent_->trackMouseDrag(point);
}

void AM_View_Label::mouseUp(vec2 point) {
    if (AM_ViewControl* parent = std::exchange(pressedParent_, {}))
        parent->trackMouseUp(point);
}

void AM_View_Label::cancelTracking() {
    if (AM_ViewControl* parent = std::exchange(pressedParent_, {}))
        parent->abandonPress();
}

// The parent keeps the further steps, as if the first had come to it.
void AM_View_Label::mouseWheel(int step, unsigned modifiers) {
    AM_ViewControl* parent = getParentControl();
    if (parent && parent->wantsWheelGestures()) {
        parent->beginWheelGesture();
        viewMan().pointer().setWheelCapture(parent);
    }
    AM_CaptionControl::mouseWheel(step, modifiers);
}

void AM_View_Label::mouseDoubleClick(vec2 point, unsigned modifiers) {
    AM_ViewControl* parent = getParentControl();
    if (isEditMode() || (isBound() && allowsUserEdit_))
        showEditDialog();
    else if (parent && !parent->isEditMode())
        parent->trackDoubleClick(point, modifiers);
}

void AM_View_Label::showEditDialog() {
    const bool isLong = !isEditMode() && showsLongText();
    const bool hasTitle = !isEditMode() && !editDialogName_.empty();
    const std::size_t capacity = isEditMode() ? longestLabelText + 1 : capacity_;
    viewMan().prompts().showDialog(
        isLong ? "AM_View_Label.editLong" : "AM_View_Label.edit",
        {AM_Dialog::makeTextProperty("Title", hasTitle ? editDialogName_ : "Label Name"),
         AM_Dialog::makeTextProperty("Name", isLong ? longText_ : getText()),
         AM_Dialog::makeSizeProperty("Name", capacity)},
        [self = AM_ControlRef(this), capacity](const AM_Dialog::Result& result) {
            if (!self || result.action != "Edit" || !result.values.contains("NameText"))
                return;
            const std::string text(AM_STD::cutAtCharacter(result.text("Name"), capacity - 1));
            if (self->isEditMode())
                editSettings(*self, [&] { self->sendText(text); });
            else
                self->sendText(text);
        });
}

// ---- Painting ----

void AM_View_Label::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(0), getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    context.setColourObject(getColour(textColour));
    if (lineHeight_) {
        drawLines(context);
    } else if (showsLongText()) {
        neededHeight_ = drawWrapped(context, longText_) + wrappedLabelMargin;
        setTimerEnabled(isMetaDisplay_ && neededHeight_ != getBounds().height);
    } else if (fitsTextToRect_) {
        drawWrapped(context, getText());
    } else {
        drawLine(context, fitText(context, getBounds().width, isBound()), getBounds());
    }
}

void AM_View_Label::drawLines(AM_Context& context) {
    const AM_ClipScope clip(context, getPaintBounds());
    AM_Rect row = getBounds();
    row.height = *lineHeight_;
    for (const std::string& line : layoutTextLines(context)) {
        drawText(context, line, row);
        row.y += row.height;
    }
}

// The label and its parent grow, or shrink, to the height of the notes.
void AM_View_Label::timer() {
    const float difference = neededHeight_.value_or(getBounds().height) - getBounds().height;
    const float step = std::clamp(difference, -labelGrowthPerTick, labelGrowthPerTick);
    setTimerEnabled(step != difference);
    for (AM_ViewControl* control : {getParentControl(), static_cast<AM_ViewControl*>(this)}) {
        if (!control || step == 0.0f)
            continue;
        control->invalidate();
        control->setSize(control->getBounds().size() + vec2{0.0f, step});
        control->invalidate();
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_Label::getPropertyDescriptions() {
    constexpr AM_SettingUse early{.early = true};
    return describeCaption({
        {"parentLabel", isParentLabel_, switchWords, false, early},
        {"metaDisplay", isMetaDisplay_, switchWords, false, ownSwitch("metaDisplay")},
        {"hasShadow", hasShadow_, switchWords, false, ownSwitch("hasShadow")},
        {"clickThrough", clicksThrough_, switchWords, false, early},
        {"fitTextToRect", fitsTextToRect_, switchWords, false, early},
        {"clickThrough", clicksThrough_, false},
        {"user edit", allowsUserEdit_, true},
        {"edit dialog name", editDialogName_, longestDialogName},
    });
}

void AM_View_Label::setProperty(std::string_view name, int id, std::string_view value) {
    if (name != "labeltext")
        AM_CaptionControl::setProperty(name, id, value);
    else if (!isTextLocked_)
        setLabelText(value);
    if (name == "metaDisplay" && isMetaDisplay_)
        updateMetaDisplay();
}

void AM_View_Label::outputOwnRecords(std::ostream& script) {
    if (!isBound())
        writeProperty(script, "labeltext", 0, getText());
}
