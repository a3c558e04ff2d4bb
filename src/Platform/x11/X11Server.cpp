// Atoms, properties and the window tree.
#include "Platform/x11/X11Server.h"

namespace {

X11Server::Property toProperty(const X11Owned<xcb_get_property_reply_t>& reply) {
    if (!reply || reply->bytes_after > 0)
        return {};
    const auto size = static_cast<std::size_t>(xcb_get_property_value_length(reply.get()));
    return {reply->type, {static_cast<const char*>(xcb_get_property_value(reply.get())), size}};
}

}  // namespace

X11Server::X11Server() {
    int screenNumber = 0;
    xcb_ = xcb_connect(nullptr, &screenNumber);
    if (xcb_connection_has_error(xcb_))
        return;
    xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(xcb_));
    for (; screens.rem > 1 && screenNumber > 0; --screenNumber)
        xcb_screen_next(&screens);
    screen_ = screens.data;
}

X11Server::~X11Server() {
    // The server drops what it hasn't read yet when a client hangs up.
    synchronize();
    xcb_disconnect(xcb_);
}

void X11Server::flush() const {
    xcb_flush(xcb_);
    afterTraffic_();
}

bool X11Server::succeeded(xcb_void_cookie_t checkedRequest) const {
    flush();
    return !X11Owned<xcb_generic_error_t>(xcb_request_check(xcb_, checkedRequest)) && isConnected();
}

bool X11Server::hasExtension(xcb_extension_t& extension) const {
    const xcb_query_extension_reply_t* data = xcb_get_extension_data(xcb_, &extension);
    return data && data->present;
}

xcb_atom_t X11Server::atom(std::string_view name) {
    if (const auto known = atoms_.find(name); known != atoms_.end())
        return known->second;
    const auto reply = ask(xcb_intern_atom, xcb_intern_atom_reply, false,
                           static_cast<uint16_t>(name.size()), name.data());
    return atoms_[std::string(name)] = reply ? reply->atom : xcb_atom_t{XCB_NONE};
}

void X11Server::learnAtoms(const std::vector<std::string>& names) {
    std::vector<std::function<X11Owned<xcb_intern_atom_reply_t>()>> answers;
    for (const std::string& name : names)
        answers.push_back(post(xcb_intern_atom, xcb_intern_atom_reply, false,
                               static_cast<uint16_t>(name.size()), name.data()));
    for (std::size_t i = 0; i < names.size(); ++i)
        if (const auto reply = answers[i]())
            atoms_[names[i]] = reply->atom;
}

std::vector<std::string> X11Server::atomNames(const Words& atoms) const {
    constexpr std::size_t mostNames = 256;
    std::vector<xcb_get_atom_name_cookie_t> requests;
    for (const xcb_atom_t atom : atoms)
        if (atom != XCB_NONE && requests.size() < mostNames)
            requests.push_back(xcb_get_atom_name(xcb_, atom));

    std::vector<std::string> names;
    for (const xcb_get_atom_name_cookie_t request : requests) {
        const X11Owned<xcb_get_atom_name_reply_t> reply(
            xcb_get_atom_name_reply(xcb_, request, nullptr));
        if (reply)
            names.emplace_back(xcb_get_atom_name_name(reply.get()), reply->name_len);
    }
    return names;
}

X11Server::Property X11Server::property(xcb_window_t window, xcb_atom_t name, bool removeIt) const {
    return toProperty(postProperty(window, name, removeIt)());
}

std::function<X11Server::Words()> X11Server::postWords(xcb_window_t window, std::string_view name) {
    return [answer = postProperty(window, atom(name), false)] {
        return toWords(toProperty(answer()).bytes);
    };
}

X11Server::Words X11Server::toWords(std::string_view bytes) {
    Words words(bytes.size() / sizeof(uint32_t));
    bytes.copy(reinterpret_cast<char*>(words.data()), words.size() * sizeof(uint32_t));
    return words;
}

void X11Server::setWords(xcb_window_t window, xcb_atom_t name, xcb_atom_t type,
                         const Words& words) const {
    xcb_change_property(xcb_, XCB_PROP_MODE_REPLACE, window, name, type, 32,
                        static_cast<uint32_t>(words.size()), words.data());
}

void X11Server::setBytes(xcb_window_t window, xcb_atom_t name, xcb_atom_t type,
                         std::string_view bytes) const {
    xcb_change_property(xcb_, XCB_PROP_MODE_REPLACE, window, name, type, 8,
                        static_cast<uint32_t>(bytes.size()), bytes.data());
}

void X11Server::sendMessage(xcb_window_t destination, xcb_window_t about, xcb_atom_t type,
                            const Message& words) const {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = about;
    message.type = type;
    std::ranges::copy(words, message.data.data32);
    send(destination, message);
}

void X11Server::selectEvents(xcb_window_t window, uint32_t eventMask) const {
    xcb_change_window_attributes(xcb_, window, XCB_CW_EVENT_MASK, &eventMask);
}

xcb_window_t X11Server::createHiddenWindow(xcb_window_t parent, uint32_t eventMask) const {
    const xcb_window_t window = newId();
    xcb_create_window(xcb_, 0, window, parent, -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &eventMask);
    return window;
}

xcb_window_t X11Server::focus() const {
    const auto reply = ask(xcb_get_input_focus, xcb_get_input_focus_reply);
    return reply ? reply->focus : xcb_window_t{XCB_NONE};
}

std::optional<AM_PixelRect> X11Server::screenBounds(xcb_window_t window) const {
    const auto geometry = post(xcb_get_geometry, xcb_get_geometry_reply, window);
    const auto corner = ask(xcb_translate_coordinates, xcb_translate_coordinates_reply, window,
                            root(), int16_t{0}, int16_t{0});
    const auto size = geometry();
    if (!size || !corner)
        return std::nullopt;
    return AM_PixelRect{corner->dst_x, corner->dst_y, size->width, size->height};
}

std::vector<xcb_window_t> X11Server::pathToTop(xcb_window_t window) {
    std::vector<xcb_window_t> path{window};
    for (;;) {
        const auto state = postWords(path.back(), "WM_STATE");
        const auto tree = ask(xcb_query_tree, xcb_query_tree_reply, path.back());
        // A window manager marks the windows that it has framed.
        const bool isFramed = !state().empty();
        if (isFramed || !tree || tree->parent == tree->root || tree->parent == XCB_NONE)
            break;
        path.push_back(tree->parent);
    }
    return path;
}

xcb_window_t X11Server::topWindow(xcb_window_t window) {
    return pathToTop(window).back();
}
