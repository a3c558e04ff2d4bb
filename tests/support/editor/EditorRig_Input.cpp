// The rig's user: mouse, keys, clipboard and drops.
#include "AM_View/interface/AM_EditorScope.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "support/editor/EditorRig.h"

namespace {

constexpr int movesPerDrag = 8;
constexpr int millisecondsPerMove = 40;

// Does it under the editor's locks, as the display's entry guard does, and ticks.
template <typename Action>
void act(EditorRig& rig, Action action) {
    {
        const AM_EditorScope scope(rig.viewInterface().getAudioMan());
        action(rig.window());
    }
    rig.tick();
}

}  // namespace

bool EditorRig::press(const RigSpot& spot, unsigned modifiers) {
    time_ += AM_ViewPointer::doubleClickTime + 1;
    pointer_ = toWindow(spot);
    bool isTracked = false;
    act(*this, [&](FakeWindow& window) { isTracked = window.press(pointer_, modifiers); });
    return isTracked;
}

void EditorRig::moveTo(const RigSpot& spot) {
    pointer_ = toWindow(spot);
    act(*this, [&](FakeWindow& window) { window.move(pointer_); });
}

void EditorRig::release() {
    act(*this, [&](FakeWindow& window) { window.release(pointer_); });
    display_.modifiers = 0;
}

void EditorRig::click(const RigSpot& spot, unsigned modifiers) {
    const vec2 point = toView(spot);
    moveTo(point);
    press(point, modifiers);
    release();
}

void EditorRig::rightClick(const RigSpot& spot, unsigned modifiers) {
    click(spot, modifiers | AM_Modifier::secondary);
}

void EditorRig::doubleClick(const RigSpot& spot, unsigned modifiers) {
    click(spot, modifiers);
    act(*this, [&](FakeWindow& window) { window.press(pointer_, modifiers); });
    release();
}

void EditorRig::drag(const RigSpot& from, const RigSpot& to, unsigned modifiers) {
    const vec2 start = toView(from);
    const vec2 end = toView(to);
    moveTo(start);
    press(start, modifiers);
    for (int move = 1; move <= movesPerDrag; ++move) {
        wait(millisecondsPerMove);
        moveTo(start.towards(end, static_cast<float>(move) / movesPerDrag));
    }
    release();
}

void EditorRig::dragBy(const RigSpot& from, vec2 distance, unsigned modifiers) {
    drag(from, toView(from) + distance, modifiers);
}

void EditorRig::wheel(const RigSpot& spot, int steps, unsigned modifiers) {
    if (toWindow(spot) != pointer_)
        moveTo(spot);
    for (int step = 0; step < std::abs(steps); ++step) {
        act(*this, [&](FakeWindow& window) {
            window.client.wheel(pointer_, modifiers, steps > 0 ? 1 : -1);
        });
    }
}

AM_DropAction EditorRig::dropFiles(const RigSpot& spot, std::vector<std::filesystem::path> files) {
    AM_DataSource source;
    source.files = std::move(files);
    AM_DropAction action{};
    act(*this,
        [&](FakeWindow& window) { action = window.dropFromOutside(source, toWindow(spot)); });
    return action;
}

bool EditorRig::key(char32_t code, unsigned modifiers) {
    bool isUsed = false;
    act(*this, [&](FakeWindow& window) { isUsed = window.client.key(code, modifiers); });
    return isUsed;
}

void EditorRig::type(std::string_view text) {
    for (const char character : text)
        key(character == '\n' ? AM_Key::enter : static_cast<char32_t>(character));
}

// Both go through an exchange of their own, as those of another program would.
std::optional<std::string> EditorRig::clipboardText() {
    AM_Clipboard::Exchange other;
    other.setSystemClipboard(&display_.clipboard());
    return other.startPasteSession()->content().getText();
}

void EditorRig::setClipboardText(const std::string& text) {
    AM_Clipboard::Exchange other;
    other.setSystemClipboard(&display_.clipboard());
    AM_Clipboard::copyTextToClipboard(other.startCopySession()->content(), text);
}
