// The editor as a CLAP host opens it, and the way of its edits to that host.
#pragma once

#include "AM_View/editor/AM_Hosted_View_Interface.h"
#include "PluginABI/clap_abi.h"

class AM_CLAP_Dispatcher;
class AM_CLAP_Host;
class AM_CLAP_ParameterChanges;

// Main thread.
class AM_CLAP_View_Interface final : public AM_Hosted_View_Interface {
public:
    AM_CLAP_View_Interface(AM_AudioMan& engine, AM_CLAP_Host& host,
                           AM_CLAP_ParameterChanges& changes, AM_CLAP_Dispatcher& dispatcher);

    // The extension "clap.gui"; `close` is its destroy. The editor is embedded, and its size is
    // its own choice.
    bool isApiSupported(const char* api, bool isFloating) const;
    bool getPreferredApi(const char**, bool*) const { return false; }
    bool create(const char* api, bool isFloating);
    bool setScale(double scale);
    bool tellSize(uint32_t* width, uint32_t* height) const;
    bool canResize() const { return false; }
    bool getResizeHints(Clap::ResizeHints*) const { return false; }
    bool setSize(uint32_t width, uint32_t height);
    bool setParent(const Clap::Window* window);
    bool setTransient(const Clap::Window*) { return false; }
    void suggestTitle(const char*) {}
    // The host shows and hides its own window.
    bool showOrHide() { return true; }

    void requestResize(float width, float height) override;

private:
    void askHostForSize(AM_EditorSize size) override;

    AM_CLAP_Host& host_;
    AM_CLAP_Dispatcher& dispatcher_;
};
