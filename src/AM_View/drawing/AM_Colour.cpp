// Named colours and gradients: their names, stops, texts and records.
#include "AM_View/drawing/AM_Colour.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_GuiMessages.h"
#include "AM_View/drawing/AM_ScriptOutput.h"

#include <atomic>
#include <charconv>
#include <fmt/format.h>

namespace {

std::atomic<int> namedColourCount = 0;

// Each of four hexadecimal digits d becomes the byte d * 16 + 15.
uint32_t widenDigits(uint32_t digits) {
    uint32_t bytes = 0x0F0F0F0F;
    for (int i = 0; i < 4; ++i) {
        bytes |= (digits >> (4 * i) & 0xF) << (8 * i + 4);
    }
    return bytes;
}

}  // namespace

AM_Colour::AM_Colour(const AM_RGBA& rgba) : rgba_(rgba) {
    setName("plain colour");
}

AM_Colour::AM_Colour(iView_Owner* owner, std::string_view name) : AM_GuiObject(owner) {
    addTypeFlags(AM_TYPE_ViewColour);
    const int number = namedColourCount++;
    if (name.empty() || name == "GRADIENT") {
        makeUniqueName(name.empty() ? "Colour" : "Gradient", number);
    } else {
        setName(name);
    }
}

AM_Colour::AM_Colour(iView_Owner* owner, std::string_view name, uint32_t rgba)
    : AM_Colour(owner, name) {
    setPackedRGBA(rgba);
    if (!name.empty()) {
        setName(name);
    }
}

AM_Colour::AM_Colour(const AM_Colour& source, iView_Owner* owner)
    : AM_GuiObject(owner),
      rgba_(source.rgba_),
      location_(source.location_),
      isElement_(source.isElement_) {
    addTypeFlags(AM_TYPE_ViewColour);
    setName(AM_STD::toText("Copy of %s", source.getName()));
    for (const AM_Colour& stop : source.children<AM_Colour>()) {
        adopt(std::make_unique<AM_Colour>(stop, owner));
    }
}

void AM_Colour::makeUniqueName(std::string_view base, int number) {
    std::string name = AM_STD::toText("%s %d", base, number);
    for (int next = 1; getOwner() && getOwner()->findColour(name); ++next) {
        AM_STD::trace("Colour '%s' already exists!", name);
        name = AM_STD::toText("%s %d", base, next);
    }
    setName(name);
}

void AM_Colour::setFromHexString(std::string_view text) {
    uint32_t value = 0;
    const char* end = std::from_chars(text.data(), text.data() + text.size(), value, 16).ptr;
    switch (end - text.data()) {
        case 8:
            return setPackedRGBA(value);
        case 6:
            return setPackedRGBA(value << 8 | 0xFF);
        case 4:
            return setPackedRGBA(widenDigits(value));
        case 3:
            return setPackedRGBA(widenDigits(value << 4 | 0xF));
    }
}

std::string AM_Colour::toHexString() const {
    const AM_Pixel pixel = getPremultipliedARGB();
    return fmt::format("{:02X}{:02X}{:02X}{:02X}", pixel & 0xFF, pixel >> 8 & 0xFF,
                       pixel >> 16 & 0xFF, pixel >> 24);
}

void AM_Colour::unpremultiply() {
    const float factor = rgba_.alpha > 0.0f ? 1.0f / rgba_.alpha : 0.0f;
    rgba_ = {rgba_.red * factor, rgba_.green * factor, rgba_.blue * factor, rgba_.alpha};
}

AM_Colour* AM_Colour::getElement(int index) {
    return index == 0 ? this : children<AM_Colour>().at(index - 1);
}

const AM_Colour* AM_Colour::getElement(int index) const {
    return index == 0 ? this : children<AM_Colour>().at(index - 1);
}

AM_Colour& AM_Colour::addStop(std::unique_ptr<AM_Colour> stop) {
    stop->isElement_ = true;
    return adopt(std::move(stop));
}

void AM_Colour::getStops(std::vector<AM_GradientStop>& stops) const {
    stops.assign(1, {rgba_, location_});
    for (const AM_Colour& stop : children<AM_Colour>()) {
        stops.push_back({stop.rgba_, stop.location_});
    }
}

AM_RGBA AM_Colour::getColourAtLocation(float location, float opacity) const {
    if (!isGradient()) {
        return rgba_.faded(opacity);
    }
    std::vector<AM_GradientStop> stops;
    getStops(stops);
    return interpolateStops(stops, location).faded(opacity);
}

void AM_Colour::assign(const AM_Colour& source, bool withElements) {
    rgba_ = source.rgba_;
    if (!withElements) {
        return;
    }
    const int count = source.getNumElements();
    while (getNumElements() > count) {
        const std::unique_ptr<AM_Tree> surplus(getFirstChild());
        surplus->unlink();
    }
    while (getNumElements() < count) {
        addStop(std::make_unique<AM_Colour>());
    }
    for (int i = 1; i < count; ++i) {
        getElement(i)->assign(*source.getElement(i), false);
    }
}

void AM_Colour::multiplyAlpha(float factor) {
    rgba_.alpha *= factor;
    for (AM_Colour& stop : children<AM_Colour>()) {
        stop.multiplyAlpha(factor);
    }
}

void AM_Colour::applyAdjustments(const AM_Adjustments& adjustments) {
    rgba_ = rgba_.adjusted(adjustments);
    for (AM_Colour& stop : children<AM_Colour>()) {
        stop.applyAdjustments(adjustments);
    }
}

bool AM_Colour::hasTransparency(bool withSiblings) const {
    for (const AM_Colour& stop : children<AM_Colour>()) {
        if (stop.hasTransparency()) {
            return true;
        }
    }
    const auto* sibling = static_cast<const AM_Colour*>(getNextSibling());
    return rgba_.alpha < 1.0f || (withSiblings && sibling && sibling->hasTransparency());
}

void AM_Colour::writeRecord(std::ostream& script) const {
    const std::string rgba = fmt::format("{:x}", rgba_.toPacked());
    if (isStop()) {
        printRecord(script, "\n\nCOL_ELEMENT name='%s' parent='%s' rgba='%s'", getName(),
                    getParent()->getName(), rgba);
    } else {
        printRecord(script, "\n\nCOLOUR name='%s' rgba='%s'", getName(), rgba);
    }
    if (isStop() || location_ != 0.0f) {
        printRecord(script, " location='%.6f'", location_);
    }
}

// A reader needs a gradient's record before those of its stops, whatever the broadcast's order.
void AM_Colour::writeShownRecords(std::ostream& script) const {
    if (isShown()) {
        writeRecord(script);
    }
    for (const AM_Colour& child : children<AM_Colour>()) {
        if (child.isStop()) {
            child.writeShownRecords(script);
        }
    }
}

void AM_Colour::receiveMessage(AM_Object* sender, AM_Message message) {
    const auto* record = message.as<AM_Message_OutputRecord>();
    if (!record) {
        AM_GuiObject::receiveMessage(sender, message);
    } else if (!isStop()) {
        writeShownRecords(record->script);
    }
}
