/*
 * Shows a text over a picture that is chosen by file name from a graphic of several frames, and
 * can be dragged about within its parent. Text, file name and position are parameter values: they
 * are taken over in setParameterValue(), while the dialog, wheel, menu and drag only send new
 * ones. Positions are relative to the parent pane, so getOrigin() is added on the way in and
 * subtracted on the way out. A movable sticker stays hidden when it is shown with its siblings,
 * until timer() has applied its position.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_Sticker.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/captions/AM_CaptionControl.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_AGG_Graphic.h"
#include "AM_View/graphics/AM_MultiFrameGraphic.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor stickerPorts[] = {{"Text", PortKind::text},
                                              {"Sticker Image Name", PortKind::text},
                                              {"Sticker Position X", editedPortKinds},
                                              {"Sticker Position Y", editedPortKinds}};
constexpr std::string_view stickerColours[] = {"Text"};
constexpr std::string_view stickerGraphics[] = {"Sticker Background Ani",
                                                "Custom Image Missing FB"};
// In the order of AM_TextAlignment, since buildEditMenu() casts the position of an entry to that
// type.
constexpr std::string_view stickerAlignmentEntries[] = {"align left", "align center",
                                                        "align right"};
// The older names of properties, and the present ones.
constexpr std::pair<std::string_view, std::string_view> stickerAliases[] = {
    {"textOffsetX", "Text Offset X"},
    {"textOffsetY", "Text Offset Y"},
    {"movable", "Movable"},
    {"textEditable", "Text Editable"},
    {"imageCustomizable", "Image Customizable"}};

constexpr std::size_t oneLineCapacity = 32;  // a longer parameter is wrapped
// Limits both the menu and the wheel, so the wheel can't reach a picture that the menu doesn't
// list.
constexpr int mostOfferedImages = 32;
// A position parameter with this value leaves the sticker where it is.
constexpr float unsetPosition = -1.0f;

// "Paper" of "01_Paper.png".
std::string labelOfImageFile(std::string_view name) {
    name = name.substr(0, name.rfind('.'));
    // A prefix is dropped only if an underscore follows the digits and something follows the
    // underscore: "01_Paper" becomes "Paper", while "01_" and "3D_Paper" stay whole.
    const std::size_t joint = name.find_first_not_of("0123456789");
    const bool isNumbered = joint != name.npos && name[joint] == '_' && joint + 1 < name.size();
    return std::string(isNumbered ? name.substr(joint + 1) : name);
}

}  // namespace

const AM_ControlType AM_View_Sticker::type =
    AM_ControlType::of<AM_View_Sticker>("Sticker", {96, 48});

AM_View_Sticker::AM_View_Sticker(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type), text_(getName()) {
    setupPortsAndResources({.ports = stickerPorts,
                            .colours = stickerColours,
                            .graphics = stickerGraphics,
                            .flags = ControlFlag::timer});
    // A colour that is already set is kept; black is only the fallback.
    if (!getColour(textColour))
        storeColour(viewMan.resources().findColour("black"), textColour);
    stickerProperties().reset();
    setWantsWheelGestures(true);
}

void AM_View_Sticker::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_TextEdited, AM_Message_PresetChanged>())
        invalidate();
    AM_FontControl::receiveMessage(sender, message);
}

void AM_View_Sticker::setParameterValue(int port, const AM_PortValue& value) {
    AM_FontControl::setParameterValue(port, value);
    // Every port other than text and image is treated as a position, and every one but xPort as
    // the vertical one.
    if (port == textPort) {
        text_ = value.text();
    } else if (port == imagePort) {
        imageName_ = value.text();
    } else if (value.number() != unsetPosition) {
        // Starts from the present place, because each port carries one coordinate and the other
        // must stay. In a pane at x = 100, a value of 20 puts the sticker at 120.
        vec2 position = getBounds().position();
        (port == xPort ? position.x : position.y) =
            value.number() + (port == xPort ? getOrigin().x : getOrigin().y);
        moveTo(keepInside(position));
    }
}

// ---- The text ----

std::size_t AM_View_Sticker::getCapacity() const {
    // The maximum of the text parameter serves as the capacity. The result is at least 1, so
    // takeText() can subtract 1 without wrapping round.
    const float size = getParamInfo(textPort) ? getMaxValue(textPort) : oneLineCapacity;
    return static_cast<std::size_t>(std::max(size, 1.0f));
}

void AM_View_Sticker::mouseDoubleClick(vec2, unsigned modifiers) {
    // In edit mode the dialog opens regardless of these conditions.
    const bool mayEdit =
        getParamInfo(textPort) && isTextEditable_ && !(modifiers & AM_Modifier::secondary);
    if (!isEditMode() && !mayEdit)
        return;
    viewMan().prompts().showDialog(
        getCapacity() > oneLineCapacity ? "AM_View_Sticker.editLong" : "AM_View_Sticker.edit",
        {AM_Dialog::makeTextProperty("Title", dialogTitle_.empty() ? "Sticker Name" : dialogTitle_),
         AM_Dialog::makeTextProperty("Name", text_),
         AM_Dialog::makeSizeProperty("Name", getCapacity())},
        [self = AM_ControlRef(this)](const AM_Dialog::Result& result) {
            // The dialog answers later, when the sticker may be gone; the reference is therefore
            // tested before use.
            if (self && result.action == "Edit")
                self->takeText(result.text("Name"));
        });
}

void AM_View_Sticker::takeText(std::string_view text) {
    // Recorded before the value is sent, so that undo brings back the old text.
    pushParameterUndo(textPort);
    // One less than the capacity: with 32, at most 31 are kept.
    sendParameterValue(textPort,
                       AM_PortValue::text(AM_STD::cutAtCharacter(text, getCapacity() - 1)));
}

bool AM_View_Sticker::handleKeyEvent(char32_t key, unsigned) {
    return resizeFontByKey(*this, key);
}

// ---- The place ----

vec2 AM_View_Sticker::getOrigin() const {
    // Only a pane gives its contents an origin of their own; under any other parent the positions
    // count from zero.
    const AM_ViewControl* parent = getParentControl();
    return parent && parent->isPane() ? parent->getBounds().position() : vec2{};
}

// One that is larger than its parent ends with it.
vec2 AM_View_Sticker::keepInside(vec2 position) const {
    if (!getParentControl())
        return position;
    const AM_Rect& room = getParentControl()->getBounds();
    // The minimum is applied last, so the right and bottom edges win when the sticker doesn't fit:
    // 120 wide in a room from 0 to 100, it is placed at -20. std::clamp() would be undefined
    // there, its bounds being reversed.
    return {std::min(std::max(room.x, position.x), room.right() - getBounds().width),
            std::min(std::max(room.y, position.y), room.bottom() - getBounds().height)};
}

void AM_View_Sticker::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    // Showing it before its position is known would make it appear in one place and jump to
    // another. Edit mode shows it at once.
    const bool waits =
        !isEditMode() && isMovable_ && !isPositioned_ && asked == Asked::withSiblings;
    // Only a call that concerns the sticker's own layers changes the note for timer(). Hiding them
    // in the meantime clears it, so the sticker doesn't appear afterwards.
    if (getLayerMask() & layers)
        waitsToAppear_ = waits && visible;
    AM_FontControl::setVisibleForLayer(visible && !waits, layers, asked);
}

// Its pane may have been moved or resized since the ports were bound.
void AM_View_Sticker::timer() {
    for (const int port : {xPort, yPort}) {
        // A port that is bound to no parameter leaves its coordinate alone.
        if (getParamInfo(port))
            setParameterValue(port, getParameterValuePointer(port));
    }
    // Must be set before the call below, because setVisibleForLayer() holds back a sticker that
    // isn't positioned yet. The timer is needed just once.
    isPositioned_ = true;
    setTimerEnabled(false);
    if (waitsToAppear_)
        setVisibleForLayer(true);
}

bool AM_View_Sticker::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        showImageMenu(point, modifiers);
        return false;
    }
    // The drag is measured from this place and not from the last step, so rounding errors don't
    // add up and the sticker follows the pointer again after it has been stopped by an edge.
    positionAtPress_ = getBounds().position();
    return true;
}

// By whole units, also in a scaled editor.
void AM_View_Sticker::mouseDrag(vec2 point) {
    if (!isMovable_)
        return;
    const vec2 way = point - getMouseDownPoint();
    // A way of (10.4, -3.6) moves the sticker by (10, -4).
    const vec2 wholeWay{std::round(way.x), std::round(way.y)};
    // Limited in absolute coordinates first, then made relative to the pane, which is the form
    // that setParameterValue() expects.
    const vec2 place = keepInside(positionAtPress_ + wholeWay) - getOrigin();
    sendParameterValue(xPort, place.x);
    sendParameterValue(yPort, place.y);
}

// ---- The picture ----

AM_MultiFrameGraphic* AM_View_Sticker::getImages() const {
    // Null if there is no graphic or if it is of another kind; countImages() then returns 0.
    return dynamic_cast<AM_MultiFrameGraphic*>(getGraphic(imagesGraphic));
}

// Null for a frame that is no bitmap.
AM_AGG_Graphic* AM_View_Sticker::getImage(int index) const {
    return getImages() ? dynamic_cast<AM_AGG_Graphic*>(getImages()->getFrame(index)) : nullptr;
}

int AM_View_Sticker::countImages() const {
    return getImages() ? getImages()->getFrameCount() : 0;
}

int AM_View_Sticker::findImage() const {
    for (int index = 0, count = countImages(); index < count; ++index) {
        AM_AGG_Graphic* image = getImage(index);
        // Without a name the first usable picture counts as chosen. A picture without a pixel map
        // is passed over even if its name matches, and -1 means that none was found.
        if (image && (imageName_.empty() || imageName_ == image->getFileName()) &&
            image->getPixelMap())
            return index;
    }
    return -1;
}

bool AM_View_Sticker::chooseImage(int index) {
    AM_AGG_Graphic* image = getImage(index);
    if (!image || !image->getPixelMap())
        return false;
    // The file's name is sent, not the frame's number, so the choice doesn't depend on the order
    // of the pictures.
    sendParameterValue(imagePort, AM_PortValue::text(image->getFileName()));
    return true;
}

void AM_View_Sticker::mouseWheel(int step, unsigned) {
    const int direction = step > 0 ? 1 : -1;
    // Without a bound image parameter the count is 0, and the wheel does nothing.
    const int count = getParamInfo(imagePort) ? std::min(countImages(), mostOfferedImages) : 0;
    // Only the direction of the step counts. If no picture is found the index is -1, so a step up
    // starts at frame 0 and a step down ends at once.
    int index = findImage() + direction;
    // Goes on past frames that can't be used: from 2, with 3 unreadable, it chooses 4. It stops at
    // either end without wrapping.
    while (index >= 0 && index < count && !chooseImage(index))
        index += direction;
}

void AM_View_Sticker::showImageMenu(vec2 point, unsigned modifiers) {
    if (!getGraphic(imagesGraphic))
        return;
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    const int present = findImage();
    for (int index = 0; index < std::min(countImages(), mostOfferedImages); ++index) {
        AM_AGG_Graphic* image = getImage(index);
        if (!image) {
            AM_STD::trace("not a png? how did %s get here?", getImages()->getFrameName(index));
            continue;
        }
        // A picture without a pixel map is still listed, marked as faulty, but choosing it has no
        // effect, as chooseImage() declines it.
        const std::string label = labelOfImageFile(image->getFileName()) +
                                  (image->getPixelMap() ? "" : " (Format Error)");
        // The menu may outlast the sticker, so the action is tied to its lifetime; it keeps the
        // index, not the pointer to the image.
        menu.addAction(label, AM_Menu::verbatim,
                       whileAlive(*this, [this, index] { chooseImage(index); }))
            .setChecked(index == present);
    }
    if (hasCustomImages_) {
        menu.addSeparator();
        menu.addAction("Open custom folder.. ", whileAlive(*this, [this] { openImageFolder(); }));
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_Sticker::openImageFolder() {
    const AM_Graphic* images = getGraphic(imagesGraphic);
    const auto folder = viewMan().paths().getPath(AM_PathKind::images);
    // The graphic's name becomes the last part of the path, so it must be a single name; one that
    // contains directories would lead to some other folder.
    if (!images || !folder || !AM_STD::isPlainFileName(images->getName()))
        return;
    const std::string_view group =
        AM_ViewResources::getGraphicPathName(static_cast<int>(images->getPath()));
    viewMan().commands().executeCommand(AM_Command::openFolder,
                                        (*folder / group / images->getName()).string());
}

AM_Rect AM_View_Sticker::getTextRect() const {
    // For wrapped text only; the single line in draw() is given its box without the font's
    // vertical offset.
    return getBounds().translated(textOffset_ + vec2{0.0f, getFontVOffset()});
}

void AM_View_Sticker::draw(AM_Context& context) {
    constexpr float lineSpacing = 1.5f;
    AM_Graphic* image = getImage(findImage());
    // The replacement is drawn when no usable picture matches the name.
    drawGraphicSlot(context, image ? image : getGraphic(missingImageGraphic), getBounds());
    // With a picture graphic that yields no frames, the replacement stands alone and the text is
    // left out.
    if (getGraphic(imagesGraphic) && countImages() == 0)
        return;

    const AM_ClipScope inside(context, getPaintBounds());
    context.setColourObject(getColour(textColour));
    // The capacity decides, not the length of the present text, so the layout doesn't change while
    // a text grows.
    if (getCapacity() <= oneLineCapacity) {
        drawText(context, text_, getBounds().translated(textOffset_));
        return;
    }
    useFont(context);
    // The line height is cut to a whole number: a font size of 13 gives 19.5 and thus 19.
    context.drawWrappedText(text_, getTextRect(), getFontAlignment(),
                            std::trunc(getFontSize() * lineSpacing));
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_Sticker::stickerProperties() {
    // The constructor resets these rows, and getPropertyDescriptions() adds them to those of the
    // base class. The names are also the targets of stickerAliases, so renaming one means changing
    // both.
    return {
        {"Text Offset X", textOffset_.x, -100, 100, 0, 1},
        {"Text Offset Y", textOffset_.y, -100, 100, 0, 1},
        {"Text Editable", isTextEditable_, false, propertyInMenu("text editable")},
        {"Movable", isMovable_, false, propertyInMenu("movable")},
        {"Image Customizable", hasCustomImages_, false, propertyInMenu("show open folder")},
        {"edit dialog name", dialogTitle_, 63},
    };
}

AM_Properties AM_View_Sticker::getPropertyDescriptions() {
    return AM_FontControl::getPropertyDescriptions() + stickerProperties();
}

void AM_View_Sticker::setProperty(std::string_view name, int id, std::string_view value) {
    // Scripts with an older name reach the base class under the present one, "movable" as
    // "Movable"; other names pass unchanged.
    const auto alias =
        std::ranges::find(stickerAliases, name, [](const auto& row) { return row.first; });
    AM_FontControl::setProperty(alias == std::end(stickerAliases) ? name : alias->second, id,
                                value);
    // Gets the name as it was written, not the alias.
    readOldFontRecord(*this, "stickerText", name, value);
}

void AM_View_Sticker::buildEditMenu() {
    AM_FontControl::buildEditMenu();
    for (int number = 0; const std::string_view entry : stickerAlignmentEntries) {
        const auto alignment = static_cast<AM_TextAlignment>(number++);
        // Captures the alignment by value, since the action runs after the loop has ended.
        const auto align = [this, alignment] {
            setFontAlignment(alignment);
            invalidate();
        };
        addMenuAction(*this, entry, align, AM_Menu::checkMark(alignment == getFontAlignment()));
    }
}
