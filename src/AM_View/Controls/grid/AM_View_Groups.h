// A bar of four buttons, each of which selects a named group of modules in the grid.
#pragma once

#include "AM_View/Controls/common/AM_View_Delegates.h"
#include "AM_View/Controls/containers/AM_Layout_LineFlow.h"
#include "AM_View/core/AM_FontControl.h"

#include <array>

namespace AM_StateButton {
class Control;
}

namespace AM_View_Groups {

inline constexpr int numGroups = 4;

struct Group {
    std::string name;
    std::vector<std::string> elements = {};  // short names of modules

    bool operator==(const Group&) const = default;
};
// A group's position is its id.
using Groups = std::array<Group, numGroups>;

// The stored form: CBOR, zeros, and the CBOR's length in the last four bytes. Nothing, with a trace
// line, when the groups don't fit or can't be read; nothing also for a block that was never
// written.
std::optional<std::vector<std::byte>> writeGroups(const Groups& groups, std::size_t blockSize);
std::optional<Groups> readGroups(std::span<const std::byte> block);

class Delegate : public AM_View_Delegate {
public:
    virtual void groupsChanged() = 0;
    virtual std::vector<std::string> getSelectedModules() const = 0;
    virtual void selectGroup(int id) = 0;
    virtual void deselectGroup() = 0;
    virtual std::optional<int> getSelectedGroup() const = 0;
};

class Control : public AM_FontControl, public AM_View_MenuDelegate, public AM_View_MouseDelegate {
public:
    static const AM_ControlType type;
    // Then the same three for each group.
    enum ColourSlot { backgroundColour, frameColour, textColour, coloursPerGroup };

    Control(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_DelegateRef<Delegate> delegate;

    const Groups& getGroups() const { return groups_; }
    void removeFromGroups(const std::string& module);

    void setParameterValue(int port, const AM_PortValue& value) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void draw(AM_Context& context) override;
    void boundsChanged() override { fitFlow(); }
    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view) override { fitFlow(); }

    // From its buttons.
    std::optional<bool> contextMenu(AM_ViewControl& sender, vec2 point,
                                    unsigned modifiers) override;
    bool mouseDown(AM_ViewControl& sender, vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(AM_ViewControl& sender, vec2 point, unsigned modifiers) override;
    using AM_FontControl::mouseDoubleClick;
    using AM_FontControl::mouseDown;

private:
    Group& group(int id) { return groups_[static_cast<std::size_t>(id)]; }
    std::optional<int> findGroupOf(const AM_ViewControl& button) const;
    void groupsToAudioMan();
    void renameGroup(int id);

    void buildButtons();
    AM_StateButton::Control& addButton(int id);
    void fitFlow();
    void syncButtons();

    Groups groups_;
    AM_ControlRef<AM_Layout::LineFlow> flow_;
    std::array<AM_ControlRef<AM_StateButton::Control>, numGroups> buttons_;

    vec2 textMargin_;
    vec2 margin_;
    float spacing_ = 0.0f;
    float lineHeight_ = 0.0f;
    AM_Layout::Align alignH_{};
    AM_Layout::Align alignV_{};
};

}  // namespace AM_View_Groups
