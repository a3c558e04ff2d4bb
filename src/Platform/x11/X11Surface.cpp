// MIT-SHM, and PutImage in its place.
#include "Platform/x11/X11Surface.h"

#include <sys/mman.h>
#include <sys/socket.h>
#include <unistd.h>
#include <xcb/shm.h>

namespace {

std::size_t bytesOfPixels(int width, int height) {
    return static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * sizeof(AM_Pixel);
}

// Where the window has alpha, the desktop would show through.
AM_Pixel toOpaque(AM_Pixel pixel) {
    return pixel | 0xFF000000;
}

}  // namespace

X11Surface::X11Surface(X11Server& server, xcb_window_t window, uint8_t depth)
    : server_(server), window_(window), context_(server.newId()), depth_(depth) {
    if (!server_.sharesMemory)
        server_.sharesMemory = canShareMemory();
    isSharing_ = *server_.sharesMemory;
    xcb_create_gc(server_.xcb(), context_, window_, 0, nullptr);
}

X11Surface::~X11Surface() {
    unshare();
    xcb_free_gc(server_.xcb(), context_);
}

// The memory travels as a descriptor, which only a local socket carries.
bool X11Surface::canShareMemory() const {
    int domain = 0;
    socklen_t size = sizeof(domain);
    ::getsockopt(xcb_get_file_descriptor(server_.xcb()), SOL_SOCKET, SO_DOMAIN, &domain, &size);
    if (domain != AF_UNIX || !server_.hasExtension(xcb_shm_id))
        return false;
    const auto version = server_.ask(xcb_shm_query_version, xcb_shm_query_version_reply);
    return version &&
           std::pair<int, int>(version->major_version, version->minor_version) >= std::pair(1, 2);
}

bool X11Surface::share(int width, int height) {
    unshare();
    const std::size_t size = bytesOfPixels(width, height);
    const int file = ::memfd_create("editor pixels", MFD_CLOEXEC);
    if (file < 0)
        return false;
    void* memory = ::ftruncate(file, static_cast<off_t>(size)) == 0
                       ? ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                       : MAP_FAILED;
    if (memory == MAP_FAILED) {
        ::close(file);
        return false;
    }
    shared_ = {static_cast<AM_Pixel*>(memory), width, height, width};
    segment_ = server_.newId();
    // Sending the descriptor closes it.
    if (server_.succeeded(xcb_shm_attach_fd_checked(server_.xcb(), segment_, file, true)))
        return true;
    unshare();
    return false;
}

void X11Surface::unshare() {
    if (shared_.isEmpty())
        return;
    xcb_shm_detach(server_.xcb(), segment_);
    ::munmap(shared_.pixels, bytesOfPixels(shared_.width, shared_.height));
    shared_ = {};
}

void X11Surface::present(const AM_PixelView& pixels, const AM_PixelRect& area) {
    const AM_PixelRect shown = area.intersected(pixels.bounds());
    if (pixels.isEmpty() || shown.isEmpty() || !server_.isConnected())
        return;
    if (isSharing_ && shared_.bounds() != pixels.bounds())
        isSharing_ = share(pixels.width, pixels.height);
    if (isSharing_)
        presentShared(pixels, shown);
    else
        presentBySocket(pixels, shown);
    server_.flush();
}

void X11Surface::presentShared(const AM_PixelView& pixels, const AM_PixelRect& area) {
    for (int y = area.y; y < area.bottom(); ++y)
        std::transform(&pixels.at(area.x, y), &pixels.at(area.x, y) + area.width,
                       &shared_.at(area.x, y), toOpaque);
    xcb_shm_put_image(server_.xcb(), window_, context_, static_cast<uint16_t>(shared_.width),
                      static_cast<uint16_t>(shared_.height), static_cast<uint16_t>(area.x),
                      static_cast<uint16_t>(area.y), static_cast<uint16_t>(area.width),
                      static_cast<uint16_t>(area.height), static_cast<int16_t>(area.x),
                      static_cast<int16_t>(area.y), depth_, XCB_IMAGE_FORMAT_Z_PIXMAP, false,
                      segment_, 0);
}

// In bands that fit into a request of the core protocol.
void X11Surface::presentBySocket(const AM_PixelView& pixels, const AM_PixelRect& area) const {
    constexpr int pixelsPerRequest = 60'000;
    const int bandHeight = std::max(pixelsPerRequest / area.width, 1);
    std::vector<AM_Pixel> band;
    for (int top = area.y; top < area.bottom(); top += bandHeight) {
        const int rows = std::min(bandHeight, area.bottom() - top);
        band.clear();
        for (int y = top; y < top + rows; ++y)
            std::transform(pixels.row(y) + area.x, pixels.row(y) + area.right(),
                           std::back_inserter(band), toOpaque);
        xcb_put_image(server_.xcb(), XCB_IMAGE_FORMAT_Z_PIXMAP, window_, context_,
                      static_cast<uint16_t>(area.width), static_cast<uint16_t>(rows),
                      static_cast<int16_t>(area.x), static_cast<int16_t>(top), 0, depth_,
                      static_cast<uint32_t>(bytesOfPixels(area.width, rows)),
                      reinterpret_cast<const uint8_t*>(band.data()));
    }
}
