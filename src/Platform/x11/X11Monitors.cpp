// Monitors through RandR, panels through the window manager's work area.
#include "Platform/x11/X11Monitors.h"

#include <span>
#include <xcb/randr.h>

namespace {

// Finds the monitor closest to a point by asking the server anew at each call. nearestTo requests
// the work areas, findNearest measures the distance to each active monitor, and workAreaIn cuts
// the current desktop's area down to the chosen one. Without RandR or monitors the whole screen
// stands in, with a refresh rate of 0; without a usable work area the monitor's full bounds do.
int refreshRateOf(const xcb_randr_get_screen_resources_current_reply_t& resources,
                  xcb_randr_mode_t id) {
    for (const xcb_randr_mode_info_t& mode :
         std::span(xcb_randr_get_screen_resources_current_modes(&resources), resources.num_modes)) {
        // The totals include the blanking: 148,500,000 / (2200 * 1125) gives 60 Hz. The leading
        // double keeps the product from overflowing an int.
        const double pixelsPerFrame = double{1.0} * mode.htotal * mode.vtotal;
        if (mode.id == id && pixelsPerFrame > 0.0)
            return static_cast<int>(std::lround(mode.dot_clock / pixelsPerFrame));
    }
    return 0;
}

std::vector<X11Monitor> listMonitors(X11Server& server) {
    if (!server.hasExtension(xcb_randr_id))
        return {};
    // Goes out before the request for resources, which needs RandR 1.3. Its answer is only
    // collected, not used.
    const auto version =
        server.post(xcb_randr_query_version, xcb_randr_query_version_reply, 1u, 3u);
    const auto resources = server.ask(xcb_randr_get_screen_resources_current,
                                      xcb_randr_get_screen_resources_current_reply, server.root());
    version();
    if (!resources)
        return {};
    // All requests are posted before the first answer is awaited, which saves a round trip for
    // each output.
    std::vector<std::function<X11Owned<xcb_randr_get_crtc_info_reply_t>()>> answers;
    for (const xcb_randr_crtc_t output : std::span(
             xcb_randr_get_screen_resources_current_crtcs(resources.get()), resources->num_crtcs))
        answers.push_back(server.post(xcb_randr_get_crtc_info, xcb_randr_get_crtc_info_reply,
                                      output, resources->config_timestamp));
    std::vector<X11Monitor> monitors;
    for (const auto& answer : answers) {
        const auto info = answer();
        // An output without a mode shows nothing.
        if (info && info->mode != XCB_NONE)
            monitors.push_back({.bounds = {info->x, info->y, info->width, info->height},
                                .refreshRate = refreshRateOf(*resources, info->mode)});
    }
    return monitors;
}

X11Monitor findNearest(X11Server& server, int x, int y) {
    const std::vector<X11Monitor> monitors = listMonitors(server);
    if (monitors.empty())
        return {.bounds = server.screenBounds(server.root()).value_or(AM_PixelRect{})};
    return std::ranges::min(monitors, {}, [x, y](const X11Monitor& monitor) {
        const AM_PixelRect& area = monitor.bounds;
        // Both terms are 0 inside the monitor. With right() at 1920, x = 1919 adds 0 and x = 1925
        // adds 6. Of equally near monitors, such as mirrored ones, the first listed wins.
        return std::max({area.x - x, x - area.right() + 1, 0}) +
               std::max({area.y - y, y - area.bottom() + 1, 0});
    });
}

// The areas are those of all desktops, four numbers each.
AM_PixelRect workAreaIn(const AM_PixelRect& monitor, const X11Server::Words& areas,
                        const X11Server::Words& desktop) {
    // Desktop 2 has the words 8 to 11, so the list must hold at least 12.
    const std::size_t first = desktop.empty() ? 0 : desktop[0] * std::size_t{4};
    if (areas.size() < first + 4)
        return monitor;
    const auto number = [&](std::size_t index) {
        return static_cast<int16_t>(areas[first + index]);
    };
    // A work area spans all monitors: {0, 30, 3840, 1050} leaves {1920, 30, 1920, 1050} of a
    // monitor at {1920, 0, 1920, 1080}.
    const AM_PixelRect free = monitor.intersected({number(0), number(1), number(2), number(3)});
    return free.isEmpty() ? monitor : free;
}

}  // namespace

X11Monitor X11Monitor::nearestTo(X11Server& server, int x, int y) {
    const auto areas = server.postWords(server.root(), "_NET_WORKAREA");
    const auto desktop = server.postWords(server.root(), "_NET_CURRENT_DESKTOP");
    X11Monitor monitor = findNearest(server, x, y);
    monitor.workArea = workAreaIn(monitor.bounds, areas(), desktop());
    return monitor;
}
