// A read-only run of bytes with one owner, whatever it was read from.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace AM_FileView {

// What we read whole is text: presets, scripts, lists and descriptions of some megabytes at most.
inline constexpr std::uint64_t longestText = 16 << 20;
inline constexpr std::uint64_t anyLength = ~std::uint64_t{0};

// The bytes stay where they are for the view's life, also when the view is moved. An empty view has
// null data and size 0.
class Buffer {
public:
    Buffer() = default;
    explicit Buffer(std::string bytes)
        : bytes_(std::make_unique<const std::string>(std::move(bytes))) {}

    explicit operator bool() const { return bytes_ != nullptr; }
    const char* data() const { return bytes_ ? bytes_->data() : nullptr; }
    std::uint64_t size() const { return bytes_ ? bytes_->size() : 0; }
    std::string_view text() const {
        return bytes_ ? std::string_view(*bytes_) : std::string_view();
    }

private:
    std::unique_ptr<const std::string> bytes_;
};

inline const char* data(const Buffer& view) {
    return view.data();
}
inline std::uint64_t size(const Buffer& view) {
    return view.size();
}
inline std::pair<const char*, std::uint64_t> span(const Buffer& view) {
    return {view.data(), view.size()};
}

// Hands a regular file over piece by piece until the sink says false; true when all has come.
bool readBlocks(const std::filesystem::path& file,
                const std::function<bool(std::string_view)>& sink);

namespace FileMap {

// The whole file, or an empty view after a trace line. It is read, not mapped: a mapped file that
// another process shortens would end the host. A longer file isn't touched.
Buffer open(const std::filesystem::path& file, std::uint64_t longest = longestText);

}  // namespace FileMap

}  // namespace AM_FileView
