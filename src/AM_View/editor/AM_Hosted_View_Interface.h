// The view interface together with the editor that a host opens and closes through it.
#pragma once

#include "AM_View/editor/AM_Base_View_Interface.h"
#include "AM_View/editor/AM_Editor.h"
#include "AM_View/interface/AM_EditorScope.h"

#include <functional>
#include <memory>
#include <optional>

struct AM_EditorSize {
    int width = 0;  // pixels
    int height = 0;
};

// Each plug-in format derives its own and keeps it as long as the engine. The operations declared
// here are for the host's calls: they take the editor's locks themselves, and do nothing that needs
// an editor while there is none.
class AM_Hosted_View_Interface : public AM_Base_View_Interface {
public:
    // What hosts are told when there is no editor to ask.
    static constexpr AM_EditorSize sizeWhileClosed{1200, 600};

    ~AM_Hosted_View_Interface() override;

    // Builds the editor, in place of an earlier one; it knows its size, but has no window yet.
    void open();
    // For hosts that size their window first. An editor that is built for the answer is the one
    // that `open` gives, unless a state has been loaded meanwhile.
    AM_EditorSize getSizeToOpen();
    // False when there is no display or no such window.
    bool attach(AM_NativeWindow parent);
    void close();

    std::optional<AM_EditorSize> getSize() const;
    // The host has resized its window; it isn't asked back. False without an editor.
    bool followHostSize(AM_EditorSize size);
    // False: the key is the host's.
    bool handleKey(char32_t key, unsigned modifiers);

    // The window follows at once, the host as soon as it may be asked.
    void requestResize(float width, float height) override;

protected:
    using AM_Base_View_Interface::AM_Base_View_Interface;

    // Called without any lock, perhaps when the editor has been closed already.
    virtual void askHostForSize(AM_EditorSize size) = 0;
    // False without an editor.
    bool withEditor(const std::function<void(AM_Editor& editor)>& use) const;

private:
    void build();

    std::unique_ptr<AM_Editor> editor_;
    std::optional<uint32_t> loadsWhenMeasured_;  // of an editor that waits for `open`
};
