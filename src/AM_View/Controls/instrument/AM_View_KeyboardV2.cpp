#include "AM_View/Controls/instrument/AM_View_KeyboardV2.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::string_view noteOffLabel = "NoteOffOnMouseUp";

// H is a semitone, W two; a digit multiplies the step behind it.
struct KeyboardScale {
    std::string_view name;
    std::string_view pattern;
};
constexpr KeyboardScale keyboardScales[] = {
    {"Chromatic", "H-H-H-H-H-H-H-H-H-H-H-H"},
    {"Minor", "W-H-W-W-H-W-W"},
    {"Melodic Minor", "W-H-W-W-W-W-H"},
    {"Harmonic Minor", "W-H-W-W-H-3H-H"},
    {"Minor Pentatonic", "3H-W-W-3H-W"},
    {"Blues", "3H-W-H-H-3H-W"},
    {"Major", "W-W-H-W-W-W-H"},
    {"Major Pentatonic", "W-W-3H-W-3H"},
    {"Phrygian Dominant", "H-3H-H-W-H-W-W"},
    {"Diminished", "H-W-H-W-H-W-H-W"},
    {"Dorian", "W-H-W-W-W-H-W"},
    {"Locrian", "H-W-W-H-W-W-W"},
    {"Lydian", "W-W-W-H-W-W-H"},
    {"Lydian Augmented", "W-W-W-W-H-W-H"},
    {"Mixolydian", "W-W-H-W-W-H-W"},
};

// Bit n: the scale has the note n semitones above its root.
constexpr unsigned degreesOfPattern(std::string_view pattern) {
    unsigned degrees = 1;
    int position = 0;
    int multiplier = 1;
    for (const char sign : pattern) {
        if (sign >= '2' && sign <= '9') {
            multiplier = sign - '0';
        } else if (sign == 'W' || sign == 'H') {
            position += std::exchange(multiplier, 1) * (sign == 'W' ? 2 : 1);
            degrees |= 1u << position;
        }
    }
    return degrees;
}
static_assert(std::ranges::all_of(keyboardScales,
                                  [](const KeyboardScale& scale) {
                                      return degreesOfPattern(scale.pattern) >>
                                                 AM_KeyLayout::numSemitones ==
                                             1;
                                  }),
              "every scale ends on its octave");

unsigned scaleOnRoot(std::string_view pattern, int root) {
    constexpr unsigned octave = (1u << AM_KeyLayout::numSemitones) - 1;
    const unsigned raised = degreesOfPattern(pattern) << root;
    return (raised | raised >> AM_KeyLayout::numSemitones) & octave;
}

}  // namespace

const AM_ControlType AM_View_KeyboardV2::type =
    AM_ControlType::of<AM_View_KeyboardV2>("KeyboardV2", {720, 108});

AM_View_KeyboardV2::AM_View_KeyboardV2(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_KeyboardBase(viewMan, bounds, type, Scales::offered) {
    AM_View_KeyboardV2::getPropertyDescriptions().reset();
}

AM_Properties AM_View_KeyboardV2::getPropertyDescriptions() {
    return {
        {"cs_pos_norm", blackCentres_[0], 0, 1, 0.13f, 0.001f},
        {"ds_pos_norm", blackCentres_[1], 0, 1, 0.30f, 0.001f},
        {"fs_pos_norm", blackCentres_[2], 0, 1, 0.55f, 0.001f},
        {"gs_pos_norm", blackCentres_[3], 0, 1, 0.71f, 0.001f},
        {"as_pos_norm", blackCentres_[4], 0, 1, 0.87f, 0.001f},
        {"velocityEffectOnAlpha", velocityEffectOnAlpha_, 0, 1, 0, 0.01f},
        {"controlMode", controlMode_, 0, 1, 1},
        {"RelHeightSeparation", relativeBlackHeight_, 0, 1, 0, 0.001f},
    };
}

void AM_View_KeyboardV2::setParameterValue(int port, const AM_PortValue& value) {
    if (port == quantizePort)
        quantizeBits_ = static_cast<unsigned>(AM_PixelRect::truncate(value.number() + 0.5f));
    AM_View_KeyboardBase::setParameterValue(port, value);
}

// ---- Geometry ----

std::optional<AM_KeyLayout> AM_View_KeyboardV2::getLayout() const {
    AM_Graphic* board = getGraphic(backgroundGraphic);
    AM_Graphic* white = getGraphic(topKeyGraphic);
    if (!board || !white || !(white->getWidth() > 0.0f && white->getHeight() > 0.0f))
        return std::nullopt;
    const float scale = getBounds().height / white->getHeight();
    const int numWhiteKeys = AM_PixelRect::truncate(board->getWidth() / white->getWidth());
    const bool hasOwnHeight = relativeBlackHeight_ > 0.0f && relativeBlackHeight_ < 1.0f;
    AM_Graphic* black = getGraphic(keyGraphics + AM_KeyLayout::blackSemitones.front());

    AM_KeyLayout layout{.numOctaves = std::clamp(numWhiteKeys / AM_KeyLayout::whiteKeysPerOctave, 0,
                                                 AM_KeyLayout::maximumOctaves),
                        .whiteWidth = white->getWidth() * scale,
                        .whiteHeight = getBounds().height,
                        .blackWidth = black ? black->getWidth() * scale : 0.0f,
                        .blackHeight = std::trunc(getBounds().height *
                                                  (hasOwnHeight ? relativeBlackHeight_
                                                                : AM_KeyLayout::usualBlackHeight))};
    std::ranges::transform(blackCentres_, layout.blackLefts.begin(), [&](float centre) {
        return centre * layout.octaveWidth() - layout.blackWidth * 0.5f;
    });
    return layout;
}

std::optional<AM_Rect> AM_View_KeyboardV2::getPictureRect(int note,
                                                          const AM_KeyLayout& layout) const {
    AM_Graphic* picture = getKeyGraphic(note, layout);
    if (!picture)
        return std::nullopt;
    AM_Rect rect = layout.getKeyRect(note).translated(getBounds().position());
    rect.height =
        layout.whiteHeight * picture->getHeight() / getGraphic(topKeyGraphic)->getHeight();
    return rect;
}

// ---- Playing ----

bool AM_View_KeyboardV2::mouseDown(vec2 point, unsigned modifiers) {
    const std::optional<AM_KeyLayout> layout = getLayout();
    if (!layout)
        return false;
    if (const std::optional<int> root = findScaleButton(point, *layout)) {
        if (modifiers & AM_Modifier::secondary)
            showScaleMenu(*root, point, modifiers);
        else
            sendScale(quantizeBits_ ^ 1u << *root);
        return false;
    }
    const std::optional<int> note = layout->getNoteAtPoint(point - getBounds().position());
    if (!note || !getParamInfo(keyPort) || !getParamInfo(velocityPort))
        return false;
    followEngine();
    if (!isSounding(*note))
        playNote(*note, point, *layout);
    else if (*note == getOwnNote())
        sendNote(*note, 0.0f);
    return true;
}

void AM_View_KeyboardV2::mouseDrag(vec2 point) {
    const std::optional<AM_KeyLayout> layout = getLayout();
    if (!layout || point.x <= getBounds().x || point.x >= getBounds().right())
        return;
    const std::optional<int> note = layout->getNoteAtPoint(point - getBounds().position());
    if (note && *note != getOwnNote() && !isSounding(*note))
        playNote(*note, point, *layout);
}

void AM_View_KeyboardV2::mouseUp(vec2 point) {
    mouseDrag(point);
    cancelTracking();
}

void AM_View_KeyboardV2::cancelTracking() {
    if (releasesOnMouseUp())
        releaseOwnNote();
}

// The nearer the player, the louder.
void AM_View_KeyboardV2::playNote(int note, vec2 point, const AM_KeyLayout& layout) {
    if (!isParameterMode())
        releaseOwnNote();
    const float depth = (point.y - getBounds().y) * topVelocity / layout.getKeyRect(note).height;
    sendNote(note,
             std::clamp(static_cast<float>(AM_PixelRect::truncate(depth)), 0.0f, topVelocity));
}

// ---- Scales ----

std::optional<AM_Rect> AM_View_KeyboardV2::getScaleButton(int semitone,
                                                          const AM_KeyLayout& layout) const {
    if (!getParamInfo(quantizePort) || layout.numOctaves == 0)
        return std::nullopt;
    const std::optional<AM_Rect> key = getPictureRect(AM_KeyLayout::lowestNote + semitone, layout);
    if (!key)
        return std::nullopt;
    return AM_Rect{key->x, key->bottom() - key->width, key->width, key->width};
}

std::optional<int> AM_View_KeyboardV2::findScaleButton(vec2 point,
                                                       const AM_KeyLayout& layout) const {
    for (int semitone = 0; semitone < AM_KeyLayout::numSemitones; ++semitone) {
        if (const std::optional<AM_Rect> button = getScaleButton(semitone, layout);
            button && button->contains(point))
            return semitone;
    }
    return std::nullopt;
}

void AM_View_KeyboardV2::sendScale(unsigned bits) {
    sendParameterValue(quantizePort, static_cast<float>(bits));
}

void AM_View_KeyboardV2::showScaleMenu(int root, vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    for (const KeyboardScale& scale : keyboardScales) {
        menu.addAction(scale.name, [this, root, &scale] {
            AM_STD::trace("Setting key %d to %s - %s", root, scale.name, scale.pattern);
            sendScale(scaleOnRoot(scale.pattern, root));
        });
    }
    menu.addSeparator();
    menu.addAction("Clear", [this] { sendScale(0); });
    menu.addSeparator();
    buildMidiLearnActions(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}

// ---- Drawing ----

void AM_View_KeyboardV2::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    const std::optional<AM_KeyLayout> layout = getLayout();
    if (!layout)
        return;
    for (int note = AM_KeyLayout::lowestNote; note <= layout->topNote(); ++note) {
        if (!isSounding(note) && !isEditMode())
            continue;
        const float opacity = 1.0f - velocityEffectOnAlpha_ * (1.0f - getNoteVelocity(note));
        if (const std::optional<AM_Rect> rect = getPictureRect(note, *layout))
            getKeyGraphic(note, *layout)->paint(context, *rect, {.opacity = opacity});
    }
    for (int semitone = 0; semitone < AM_KeyLayout::numSemitones; ++semitone)
        drawScaleButton(context, semitone, *layout);
}

void AM_View_KeyboardV2::drawScaleButton(AM_Context& context, int semitone,
                                         const AM_KeyLayout& layout) const {
    constexpr AM_RGBA red{1.0f, 0.0f, 0.0f, 1.0f};
    constexpr float radius = 5.0f;
    constexpr float ringWidth = 2.0f;
    const std::optional<AM_Rect> button = getScaleButton(semitone, layout);
    if (!button)
        return;
    const AM_RGBA colour = getColour(quantizeColour) ? getColour(quantizeColour)->getRGBA() : red;
    if (quantizeBits_ >> semitone & 1) {
        context.setColour(colour);
        context.fillCircle(button->centre(), radius);
    } else {
        context.setColour(colour.faded(0.5f));
        context.strokeCircle(button->centre(), radius - ringWidth * 0.5f, ringWidth);
    }
}

// Between the buttons of the black keys and those of the white ones.
void AM_View_KeyboardV2::drawLockBadge(AM_Context& context, const AM_Rect&) {
    const std::optional<AM_KeyLayout> layout = getLayout();
    if (!layout)
        return;
    const auto first = getScaleButton(AM_KeyLayout::whiteSemitones.front(), *layout);
    const auto black = getScaleButton(AM_KeyLayout::blackSemitones.front(), *layout);
    const auto last = getScaleButton(AM_KeyLayout::whiteSemitones.back(), *layout);
    if (first && black && last)
        AM_ViewControl::drawLockBadge(
            context, AM_Rect::fromEdges(first->x, black->bottom(), last->right(), last->y));
}

// ---- Menus ----

void AM_View_KeyboardV2::toggleControlMode() {
    controlMode_ = releasesOnMouseUp() ? 0 : 1;
    AM_STD::trace("controlMode = %d", controlMode_);
}

void AM_View_KeyboardV2::addContextMenuItems(AM_Menu::Menu& menu) {
    menu.addSeparator();
    menu.addAction(noteOffLabel, [this] { toggleControlMode(); }).setChecked(releasesOnMouseUp());
}

void AM_View_KeyboardV2::buildEditMenu() {
    AM_View_KeyboardBase::buildEditMenu();
    addMenuAction(
        *this, noteOffLabel, [this] { toggleControlMode(); },
        AM_Menu::checkMark(releasesOnMouseUp()));
}
