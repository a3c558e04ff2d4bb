// What the info display hears, what it shows, and its records.
#include "AM_View/Controls/instrument/AM_View_InfoDisplay.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_DisplayInfo.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"

namespace {

// Turns messages and timer ticks into a status panel that shows one thing at a time.
// receiveMessage() stores a help text, a task, the index of an info line or a preset name and asks
// for a repaint; timer() counts the ticks down and polls what sends no message here, namely the
// task's progress and the MIDI learn state. draw() only reads that state and picks by priority, so
// what is covered keeps ageing unseen. The port and colour tables must keep the order of the
// header's PortSlot and ColourSlot, which index them.
constexpr AM_PortDescriptor infoPorts[] = {{"integer", PortKind::integer},
                                           {"MIDILearnMode", PortKind::integer},
                                           {"MIDILearnType", PortKind::integer},
                                           {"Display PAGES", PortKind::integer}};
constexpr std::string_view infoColours[] = {"Background", "Border", "Text", "Progress",
                                            "Progress Track"};
constexpr std::string_view infoGraphics[] = {"Background"};

// Counted in calls of timer(), not in time; showInfoLine() starts the count again with each line
// it accepts.
constexpr int infoLineTicks = 100;
constexpr int64_t finishedTaskNanoseconds = 6'000'000'000;
constexpr float channelHitExtension = 12.0f;
// Bounds the loop in connectParameterPort(), so a parameter with a huge range cannot fill the
// memory with names.
constexpr std::size_t maximumModes = 256;

// Exact matches only: drawPreset() writes the product key in place of any of these.
constexpr std::string_view namesOfNoPreset[] = {"", "...", "initialize", "-- INIT --"};
// Compared with std::string::size(), so it counts bytes: a character that takes two bytes in UTF-8
// counts twice.
constexpr std::size_t longestBigValue = 13;

// In the order of the lines.
constexpr std::string_view infoLineEntries[] = {"parameter info", "edit info"};
constexpr std::string_view channelEntry = "channel info";
constexpr std::string_view anyIsChannel[] = {"", "YES"};

// With index 3, total 8 and the message "Loading" this gives "3/8:Loading". A total below 2 makes
// the count pointless, and an empty message stays empty, so that no bare "3/8:" appears.
std::string describeTask(const AM_DisplayInfo::Progress& progress) {
    const std::string message = progress.getMessage();
    if (message.empty() || progress.getTotal() < 2)
        return message;
    return AM_STD::toText("%u/%u:%s", progress.getIndex(), progress.getTotal(), message);
}

}  // namespace

const AM_ControlType AM_View_InfoDisplay::type =
    AM_ControlType::of<AM_View_InfoDisplay>("InfoDisplay", {200, 24});

AM_View_InfoDisplay::AM_View_InfoDisplay(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type),
      View_AbstractButtonActionProvider(static_cast<const AM_ViewControl&>(*this)) {
    setupPortsAndResources({.ports = infoPorts,
                            .colours = infoColours,
                            .graphics = infoGraphics,
                            .flags = ControlFlag::timer | ControlFlag::display});
    // The header starts the scale, the offsets and the line mask at zero, which would draw nothing
    // useful; this fills them from the defaults in the property table. The call names its class
    // because virtual dispatch in a constructor stops at this class anyway.
    AM_View_InfoDisplay::getPropertyDescriptions().reset();
    offerButtonAction("init plugin state", View_ButtonAction::Scope::type,
                      [this] { initPluginState(); });
    offerButtonAction("init plugin state confirm", View_ButtonAction::Scope::type,
                      [this] { confirmInit(); });
}

// ---- Ports ----

void AM_View_InfoDisplay::connectParameterPort(int port, const ParamInfo* parameter) {
    // The base goes first, since getParamInfo() below has to see the new connection. The old names
    // are cleared before the null check, so a version port that loses its parameter also loses its
    // names.
    AM_FontControl::connectParameterPort(port, parameter);
    if (port != versionPort)
        return;
    modeNames_.clear();
    const ParamInfo* version = getParamInfo(versionPort);
    if (!version)
        return;
    // Name i belongs to the value minimum + i: a range of 1 to 3 gives three names, at the indices
    // 0 to 2. drawMode() and the context menu both count on this.
    for (int value = AM_PixelRect::truncate(version->minValue);
         static_cast<float>(value) <= version->maxValue && modeNames_.size() < maximumModes;
         ++value) {
        const std::string text =
            formatValueString(viewInterface().getValueString(version->ParamID, value));
        modeNames_.push_back(text + " mode");
    }
    // The highest value is the current version. drawMode() likewise treats the last name as the
    // one that needs no mark.
    if (!modeNames_.empty())
        modeNames_.back() += " (native)";
}

// Ports the skin has left without a parameter are connected by name when the panel is shown. A
// port that has one is left alone, and a name that isn't found is looked up again the next time
// the panel is shown.
void AM_View_InfoDisplay::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    AM_FontControl::setVisibleForLayer(visible, layers, asked);
    if (!visible)
        return;
    for (const auto& [port, name] :
         {std::pair{learnModePort, "MidiL"}, {learnTypePort, "MidiT"}, {pagesPort, "PagesOn"}}) {
        if (!getParamInfo(port))
            connectParameterPort(port, findCoreParameter(name));
    }
}

const ParamInfo* AM_View_InfoDisplay::findCoreParameter(std::string_view name) const {
    return viewInterface().findParameterByName("PCore", name);
}

// ---- Messages and ticks ----

void AM_View_InfoDisplay::receiveMessage(AM_Object* sender, AM_Message message) {
    // Help texts and tasks end here: they reach neither the base class nor the next display. A
    // hover without help clears the text, and a progress message without a task takes the task
    // away.
    if (const auto* hover = message.as<AM_Message_InfoHover>()) {
        helpText_ = hover->help ? hover->help->getString() : "";
        return invalidate();
    }
    if (const auto* progress = message.as<AM_Message_InfoProgress>()) {
        task_.reset();
        if (progress->task)
            task_ = {progress->task};
        return invalidate();
    }

    if (const auto* info = message.as<AM_Message_InfoLine>()) {
        showInfoLine(info->index);
    } else if (const auto* preset = message.as<AM_Message_PresetName>()) {
        showPresetName(preset->name);
    } else {
        // A preset change is followed by many parameter changes. The hold-off keeps their info
        // lines from covering the panel, and the base class still gets the message.
        if (message.is<AM_Message_PresetChanged>())
            holdOffTicks_ = settlingTicks;
        return AM_FontControl::receiveMessage(sender, message);
    }
    // Info lines and preset names travel on from display to display until there is no next one.
    // This happens even if this panel's mask has rejected the line, as another panel may allow it.
    if (AM_ViewControl* next = getNextDisplay())
        next->receiveMessage(sender, message);
}

// The hold-off stops only the parameter line; an edit line gets through during it. Just the index
// is kept, and draw() fetches the text, so a repaint shows the line's content at that moment.
void AM_View_InfoDisplay::showInfoLine(int line) {
    if (!showsLine(line) || (line == AM_ViewInfoLine::parameterLine && holdOffTicks_ > 0))
        return;
    shownLine_ = line;
    infoTicks_ = infoLineTicks;
    invalidate();
}

// Ends a running info line, which would otherwise hide the new name for up to 100 ticks, and
// starts the hold-off so that the load's own parameter changes don't bring one back.
void AM_View_InfoDisplay::showPresetName(std::string_view name) {
    presetName_ = name;
    infoTicks_ = 0;
    holdOffTicks_ = settlingTicks;
    invalidate();
}

void AM_View_InfoDisplay::timer() {
    if (holdOffTicks_ > 0)
        --holdOffTicks_;
    // The second test runs only while a line is showing, so the count stops at 0 and the repaint
    // comes once, on the tick that ends the line.
    if (infoTicks_ > 0 && --infoTicks_ == 0)
        invalidate();
    if (task_)
        followTask();
    // std::exchange stores the new state and returns the old one, so the panel repaints only when
    // learning starts, stops or moves to another parameter.
    const std::optional<uint32_t> learning = viewMan().midiLearn().getLearnController();
    if (std::exchange(learningParameter_, learning) != learning)
        invalidate();
}

// Copies the progress into caption and percent, which the drawing methods use, so that a tick
// without a visible change costs no repaint. It needs a task_, which timer() checks.
void AM_View_InfoDisplay::followTask() {
    Task& task = *task_;
    std::string caption = describeTask(*task.progress);
    // Anything that rounds below zero becomes -1, which the drawing methods take as "no
    // percentage": 99.6 gives 100, -0.4 gives 0 and -5 gives -1.
    const int percent =
        std::clamp(AM_PixelRect::truncate(std::round(task.progress->getProgress())), -1, 100);
    if (caption != task.caption || percent != task.percent)
        invalidate();
    task.caption = std::move(caption);
    task.percent = percent;

    // The end time is set once, on the first tick that finds the task done, and the task stays on
    // show for six seconds from then. After the reset below, the reference task is dangling and
    // must not be used.
    if (!task.endTime && task.progress->isDone())
        task.endTime = viewMan().clock().getTime();
    if (task.endTime && viewMan().clock().getTime() - *task.endTime >= finishedTaskNanoseconds) {
        task_.reset();
        invalidate();
    }
}

// ---- The pointer ----

bool AM_View_InfoDisplay::handleMouseMove(vec2, vec2) {
    // Moving the pointer ends an info line at once instead of letting its ticks run out; the
    // repaint is needed only if one was showing.
    if (std::exchange(infoTicks_, 0) != 0)
        invalidate();
    return true;
}

// With the channel menu on offer, the panel also answers for a strip 12 units high below its
// bounds: at a height of 24 it takes points down to 36. In edit mode or while hidden the plain
// bounds count.
AM_ViewControl* AM_View_InfoDisplay::getControlInPoint(vec2 point) {
    AM_Rect extended = getBounds();
    extended.height += channelHitExtension;
    if (offersChannels_ && !isEditMode() && isVisible() && extended.contains(point))
        return this;
    return AM_FontControl::getControlInPoint(point);
}

// ---- Drawing ----

AM_Rect AM_View_InfoDisplay::getLineRect(float offset) const {
    // The offset is a share of the height, so 0.5 at a height of 24 moves the line down by 12. The
    // rectangle keeps its full height and may reach past the bounds, where the clip in draw() cuts
    // it.
    return getBounds().translated({0.0f, offset * getBounds().height});
}

void AM_View_InfoDisplay::useTextColour(AM_Context& context, float opacity) const {
    context.setColourObject(getColour(textColour), opacity);
}

void AM_View_InfoDisplay::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    drawPlainFace(context, *this);
    useFont(context);
    useTextColour(context);
    // A skin with a progress colour gets the slim meter, any other the framed bar. The hint for
    // MIDI learning comes after a task but before a help text.
    if (task_ && getColour(progressColour)) {
        drawTaskMeter(context, *task_);
    } else if (task_) {
        drawTask(context, *task_);
    } else if (learningParameter_) {
        drawLearningHint(context, *learningParameter_);
    } else if (!helpText_.empty()) {
        context.drawText(helpText_, getBounds(), AM_TextAlignment::centre, true);
    } else if (infoTicks_ > 0) {
        drawInfoLine(context, viewMan().infoLines().getInfoLine(shownLine_));
    } else {
        drawMode(context);
        drawPreset(context);
    }
}

void AM_View_InfoDisplay::drawTask(AM_Context& context, const Task& task) const {
    constexpr float barPadding = 3.0f;
    context.drawText(task.caption, getLineRect(topOffset_), AM_TextAlignment::left);
    if (task.percent < 0)
        return;

    const AM_Rect line = getLineRect(bottomOffset_);
    AM_Rect bar{line.x, line.y, line.width, getFontSize() + barPadding};
    const AM_RGBA full = context.getColour();
    // Halfway to black at the same alpha, so the percentage written over the bar in the full text
    // colour stays readable. That colour has to be set again after the bar.
    context.setColour(full.towards({0.0f, 0.0f, 0.0f, full.alpha}, 0.5f));
    context.frameRect(bar, 1.0f);
    bar.width *= static_cast<float>(task.percent) / 100.0f;
    context.fillRect(bar);

    useTextColour(context);
    context.drawText(std::to_string(task.percent) + '%', line, AM_TextAlignment::centre);
}

// For skins that give the progress a colour: a slim bar with round ends, its number above it.
void AM_View_InfoDisplay::drawTaskMeter(AM_Context& context, const Task& task) const {
    constexpr float thickness = 6.0f;
    const AM_Rect line = getLineRect(topOffset_);
    if (task.percent < 0)
        return context.drawText(task.caption, getBounds(), AM_TextAlignment::centre, true);
    // Room for the widest number and a gap is reserved at all times, so the caption's space
    // doesn't change as the number grows from one digit to three.
    const float numberWidth = context.measureString("  100%");
    context.drawText(task.caption, {line.x, line.y, line.width - numberWidth, line.height},
                     AM_TextAlignment::left);
    context.drawText(std::to_string(task.percent) + '%', line, AM_TextAlignment::right);

    const float middle = getLineRect(bottomOffset_).y + getFontSize() * 0.5f;
    // A bar is never narrower than it is thick, or its round ends would have no room: on a line of
    // 200, 45% gives 90, while 2% gives 4 and is widened to 6. A colour the skin lacks leaves its
    // bar out.
    const auto drawBar = [&](int slot, float width) {
        AM_Path& outline = context.getPointBuffer();
        makeRoundRectPolygon(
            outline,
            {line.x, std::round(middle) - thickness * 0.5f, std::max(width, thickness), thickness},
            thickness * 0.5f);
        if (useColour(context, slot))
            context.fillPolygon(outline);
    };
    drawBar(trackColour, line.width);
    drawBar(progressColour, line.width * static_cast<float>(task.percent) / 100.0f);
}

// The first word of an older version's name, faintly.
void AM_View_InfoDisplay::drawMode(AM_Context& context) const {
    constexpr float faint = 0.1f;
    // With three names, the indices 0 and 1 are drawn; 2 is the native version and stays unmarked.
    // Without names this returns for every index.
    const int mode = AM_PixelRect::truncate(getValue(versionPort) - getMinValue(versionPort));
    if (mode < 0 || mode + 1 >= std::ssize(modeNames_))
        return;
    const std::string_view name = modeNames_[static_cast<std::size_t>(mode)];
    useTextColour(context, faint);
    context.setFontSize(bigFontSize());
    // The search for a space starts at the second character, so a leading space doesn't yield an
    // empty word: "V2 mode" gives "V2".
    context.drawText(name.substr(0, name.find(' ', 1)),
                     getBounds().inset(2.0f, 0.0f).translated({0.0f, 1.0f}),
                     AM_TextAlignment::right);
    // drawPreset() follows in the same context and sets no colour, so without this the preset's
    // name would come out faint as well.
    context.setFontSize(getFontSize());
    useTextColour(context);
}

// In the largest of three sizes that fits; the smaller ones keep the middle of the largest.
void AM_View_InfoDisplay::drawPreset(AM_Context& context) const {
    constexpr float smallScale = 1.15f;
    const bool hasPreset = std::ranges::count(namesOfNoPreset, presetName_) == 0;
    const std::string name = hasPreset ? presetName_ : std::string(viewMan().getProductKey());
    // At a font size of 10 and a scale of 2.4 these are 24, 16 and 11.5. The sort matters for
    // small scales: 1.5 gives 15, 10 and 11.5, and the loop must try 11.5 before 10. If none fits,
    // the smallest stays set.
    std::array sizes{bigFontSize(), bigFontSize() * 2.0f / 3.0f, smallScale * getFontSize()};
    std::ranges::sort(sizes, std::greater());
    for (const float size : sizes) {
        context.setFontSize(size);
        if (context.measureString(name) < getBounds().width)
            break;
    }
    AM_Rect line = getLineRect(bigOffset_);
    line.height = bigFontSize();
    context.drawText(name, line, AM_TextAlignment::centre, true);
}

void AM_View_InfoDisplay::drawInfoLine(AM_Context& context, const AM_ViewInfoLine& line) const {
    using enum AM_TextAlignment;
    const std::string& value = line.getValueText();
    const AM_Rect bottomLine = getLineRect(bottomOffset_);
    // A line with nothing but a label is a plain notice and gets the whole panel.
    if (line.getSource().empty() && value.empty() && !line.getSecondText()) {
        context.drawText(line.getLabel(), getBounds(), centre, true);
        return;
    }
    context.drawText(line.getSource(), getLineRect(topOffset_), left);
    context.drawText(line.getLabel(), bottomLine, left);
    if (line.getSecondText()) {
        context.drawText(value, getBounds(), right);
        context.drawText(*line.getSecondText(), bottomLine, right);
    } else if (value.size() <= longestBigValue) {
        context.setFontSize(bigFontSize());
        context.drawText(value, getLineRect(bigOffset_), right);
    } else {
        context.drawText(value, bottomLine, right);
    }
}

void AM_View_InfoDisplay::drawLearningHint(AM_Context& context, uint32_t parameterId) const {
    using enum AM_TextAlignment;
    const ParamInfo* parameter = viewInterface().getParamInfo(static_cast<int>(parameterId));
    AM_Locale& locale = viewMan().prompts().getLocale();
    context.drawText(parameter ? parameter->getDisplayName() : "", getLineRect(topOffset_), centre);
    context.drawText(locale.getString("Move a controller, or press Esc"),
                     getLineRect(bottomOffset_), centre);
}

// ---- Records and the GUI editor ----

AM_Properties AM_View_InfoDisplay::getPropertyDescriptions() {
    // Each row is bound to its member, so resetting or loading the properties writes straight into
    // the panel. The mask's default 0xFFFF sets the bits 0 to 15, which allows both lines.
    const AM_Properties own{
        {"bigFontScale", bigFontScale_, 1, 5, 2.4f, 0.1f},
        {"topOffset", topOffset_, -1, 1, 0.05f, 0.01f},
        {"bottomOffset", bottomOffset_, -1, 1, 0.5f, 0.01f},
        {"bigOffset", bigOffset_, -1, 1, -0.1f, 0.01f},
        {"infodisplaytype", infoMask_, AM_HexCode{0xFFFF}, {.written = true}},
        {"channel", offersChannels_, anyIsChannel, false, {.menu = channelEntry}},
    };
    return AM_FontControl::getPropertyDescriptions() + own;
}

void AM_View_InfoDisplay::addContextMenuItems(AM_Menu::Menu& menu) {
    menu.addSeparator();
    // infoLineEntries needs a text for each line up to count. A toggle affects the next message
    // only: a line already on show stays until its ticks run out.
    for (int line = 0; line < AM_ViewInfoLine::count; ++line) {
        menu.addAction(infoLineEntries[line], AM_Menu::verbatim, [this, line] { toggleLine(line); })
            .setChecked(showsLine(line));
    }
    menu.addSeparator();
    menu.addAction(channelEntry, AM_Menu::verbatim, [this] { offersChannels_ = !offersChannels_; })
        .setChecked(offersChannels_);
}

void AM_View_InfoDisplay::buildEditMenu() {
    AM_FontControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    for (int line = 0; line < AM_ViewInfoLine::count; ++line)
        addMenuAction(
            *this, infoLineEntries[line], [this, line] { toggleLine(line); },
            AM_Menu::checkMark(showsLine(line)));
}
