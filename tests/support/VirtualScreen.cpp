// Starts Xvfb, and plays the host's part on it.
#include "support/VirtualScreen.h"

#include "Platform/AM_EventLoop.h"
#include "Platform/x11/X11Server.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

xcb_visualid_t firstVisualOfDepth(const xcb_screen_t& screen, int depth) {
    for (auto each = xcb_screen_allowed_depths_iterator(&screen); each.rem > 0;
         xcb_depth_next(&each))
        if (each.data->depth == depth && each.data->visuals_len > 0)
            return xcb_depth_visuals(each.data)->visual_id;
    throw std::runtime_error("the screen has no such depth");
}

}  // namespace

VirtualScreen::VirtualScreen(const std::string& furtherOptions) {
    const std::string command =
        "exec Xvfb -displayfd 1 -screen 0 1280x800x24 -noreset -nolisten tcp " + furtherOptions +
        " 2>/dev/null";
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0 || (process_ = ::fork()) < 0)
        throw std::runtime_error("no process for Xvfb");
    if (process_ == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGTERM);  // a test that crashes leaves no server behind
        ::dup2(ends[1], STDOUT_FILENO);
        ::execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
        ::_exit(1);
    }
    ::close(ends[1]);
    std::string display = ":";
    for (char digit = 0; ::read(ends[0], &digit, 1) == 1 && digit != '\n';)
        display += digit;
    ::close(ends[0]);
    if (display == ":") {
        stop();
        throw std::runtime_error("Xvfb didn't start");
    }
    ::setenv("DISPLAY", display.c_str(), 1);
}

VirtualScreen::~VirtualScreen() {
    stop();
    ::unsetenv("DISPLAY");
}

void VirtualScreen::stop() {
    if (process_ <= 0)
        return;
    ::kill(process_, SIGTERM);
    ::waitpid(process_, nullptr, 0);
    process_ = 0;
    ::setenv("DISPLAY", ":9999", 1);  // another test's server may take the number at once
}

void VirtualScreen::setFrozen(bool freezes) {
    ::kill(process_, freezes ? SIGSTOP : SIGCONT);
}

void VirtualScreen::user(const std::string& commands) {
    run("LC_ALL=C.UTF-8 xdotool " + commands);
}

std::string VirtualScreen::run(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(::popen(command.c_str(), "re"), ::pclose);
    std::string output;
    char piece[4096];
    while (const std::size_t size = pipe ? std::fread(piece, 1, sizeof(piece), pipe.get()) : 0)
        output.append(piece, size);
    return output;
}

bool runLoopUntil(AM_EventLoop& loop, const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        loop.wait(5);
        loop.dispatch();
    }
    return true;
}

HostWindow::HostWindow(const AM_PixelRect& bounds, int depth)
    : server_(std::make_unique<X11Server>()), id_(server_->newId()) {
    if (!server_->isConnected())
        throw std::runtime_error("there is no X display");
    const xcb_visualid_t visual = firstVisualOfDepth(server_->screen(), depth);
    xcb_create_window_value_list_t values{};
    values.event_mask = XCB_EVENT_MASK_KEY_PRESS;
    values.colormap = server_->newId();
    xcb_create_colormap(server_->xcb(), XCB_COLORMAP_ALLOC_NONE, values.colormap, server_->root(),
                        visual);
    xcb_create_window_aux(
        server_->xcb(), static_cast<uint8_t>(depth), id_, server_->root(),
        static_cast<int16_t>(bounds.x), static_cast<int16_t>(bounds.y),
        static_cast<uint16_t>(bounds.width), static_cast<uint16_t>(bounds.height), 0,
        XCB_WINDOW_CLASS_INPUT_OUTPUT, visual,
        XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_EVENT_MASK | XCB_CW_COLORMAP, &values);
    xcb_map_window(server_->xcb(), id_);
    server_->synchronize();
}

HostWindow::~HostWindow() = default;

void HostWindow::takeFocus() {
    xcb_set_input_focus(server_->xcb(), XCB_INPUT_FOCUS_PARENT, id_, XCB_CURRENT_TIME);
    server_->synchronize();
}

bool HostWindow::hasFocus() const {
    return server_->focus() == id_;
}

void HostWindow::destroy() {
    xcb_destroy_window(server_->xcb(), id_);
    server_->synchronize();
}

void HostWindow::readEvents() {
    server_->synchronize();
    while (const X11Event event{xcb_poll_for_event(server_->xcb())}) {
        if (x11EventType(*event) == XCB_KEY_PRESS)
            keys_.push_back(x11EventAs<xcb_key_press_event_t>(*event).detail);
        else if (x11EventType(*event) == XCB_CLIENT_MESSAGE)
            messages_.push_back(
                server_->atomNames({x11EventAs<xcb_client_message_event_t>(*event).type}).at(0));
    }
}

const std::vector<int>& HostWindow::keys() {
    readEvents();
    return keys_;
}

const std::vector<std::string>& HostWindow::messages() {
    readEvents();
    return messages_;
}

int HostWindow::countTopWindows() const {
    return countChildrenOf(server_->root());
}

int HostWindow::countChildrenOf(std::uint32_t window) const {
    const auto tree = server_->ask(xcb_query_tree, xcb_query_tree_reply, window);
    return tree ? tree->children_len : 0;
}

std::uint32_t HostWindow::pixel(int x, int y) const {
    const auto image = server_->ask(xcb_get_image, xcb_get_image_reply, XCB_IMAGE_FORMAT_Z_PIXMAP,
                                    server_->root(), static_cast<int16_t>(x),
                                    static_cast<int16_t>(y), uint16_t{1}, uint16_t{1}, ~0u);
    std::uint32_t value = 0;
    if (image)
        std::memcpy(&value, xcb_get_image_data(image.get()), sizeof(value));
    return value & 0xFFFFFF;
}
