// What the owner of buttons, headers and text inputs implements to hear of their events.
#pragma once

#include "Platform/AM_Geometry.h"

#include <memory>
#include <optional>
#include <string>

class AM_ViewControl;
class AM_View_Header;

class AM_View_Delegate {
public:
    // For AM_DelegateRef.
    std::weak_ptr<const void> getDelegateLife() const { return life_; }

protected:
    AM_View_Delegate() = default;
    AM_View_Delegate(const AM_View_Delegate&) = delete;
    ~AM_View_Delegate() = default;

private:
    std::shared_ptr<const void> life_ = std::make_shared<char>();
};

// Reads like a pointer, and empties itself when the delegate is destroyed.
template <typename Delegate>
class AM_DelegateRef {
public:
    AM_DelegateRef(Delegate* delegate = nullptr) : delegate_(delegate) {
        if (delegate)
            life_ = delegate->getDelegateLife();
    }

    operator Delegate*() const { return life_.expired() ? nullptr : delegate_; }
    Delegate* operator->() const { return *this; }

private:
    Delegate* delegate_;
    std::weak_ptr<const void> life_;
};

class AM_View_MenuDelegate : public AM_View_Delegate {
public:
    // Nothing: the sender handles the press itself. Otherwise the answer of its mouseDown.
    virtual std::optional<bool> contextMenu(AM_ViewControl& /*sender*/, vec2 /*point*/,
                                            unsigned /*modifiers*/) {
        return std::nullopt;
    }
};

class AM_View_MouseDelegate : public AM_View_Delegate {
public:
    virtual void mouseDoubleClick(AM_ViewControl& /*sender*/, vec2 /*point*/,
                                  unsigned /*modifiers*/) {}
    // True: the drags and the release follow.
    virtual bool mouseDown(AM_ViewControl& /*sender*/, vec2 /*point*/, unsigned /*modifiers*/) {
        return false;
    }
    virtual void mouseDrag(AM_ViewControl& /*sender*/, vec2 /*point*/) {}
    virtual void mouseUp(AM_ViewControl& /*sender*/, vec2 /*point*/) {}
    // False: the step goes on to the sender's parent.
    virtual bool mouseWheel(AM_ViewControl& /*sender*/, int /*step*/, unsigned /*modifiers*/) {
        return false;
    }
};

class AM_View_KeyDelegate : public AM_View_Delegate {
public:
    // True when the key was used; any other goes on to the editor and the host.
    virtual bool keyPressed(AM_ViewControl& sender, char32_t key, unsigned modifiers) = 0;
};

class AM_View_ProgressDelegate : public AM_View_Delegate {
public:
    // From 0 to 1.
    virtual float getProgress(AM_ViewControl& indicator) = 0;
};

class AM_TextInputDelegate : public AM_View_Delegate {
public:
    // Once, when the input ends. After a cancelled one the text is that of before.
    virtual void textInputChanged(AM_ViewControl& sender, const std::string& text,
                                  bool cancelled) = 0;
    // Enter, Escape or Down in a field that stays open for them.
    virtual void textInputKey(AM_ViewControl& /*sender*/, const std::string& /*text*/,
                              char32_t /*key*/) {}
};

class AM_EnflateListener : public AM_View_Delegate {
public:
    // The header was folded or opened.
    virtual void enflateChanged(AM_View_Header& header) = 0;
};
