// Writes and reads "file:" URIs.
#include "Platform/FileUri.h"

#include <charconv>
#include <climits>
#include <unistd.h>

namespace FileUri {

namespace {

constexpr std::string_view scheme = "file:";

bool isThisMachine(std::string_view host) {
    char name[HOST_NAME_MAX + 1] = {};
    return host.empty() || host == "localhost" ||
           (::gethostname(name, HOST_NAME_MAX) == 0 && host == name);
}

std::optional<std::string> unescape(std::string_view text) {
    std::string bytes;
    for (std::size_t i = 0; i < text.size(); ++i) {
        auto byte = static_cast<unsigned char>(text[i]);
        if (byte == '%') {
            const std::string_view digits = text.substr(i + 1, 2);
            const char* end =
                std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16).ptr;
            if (end - digits.data() != 2 || byte == 0)
                return std::nullopt;
            i += 2;
        }
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

}  // namespace

std::string escape(const std::filesystem::path& file) {
    constexpr std::string_view plain =
        "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789/-_.~";
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string text;
    for (const char character : file.native()) {
        const auto byte = static_cast<unsigned char>(character);
        if (plain.find(character) != plain.npos)
            text += character;
        else
            text += {'%', digits[byte / 16], digits[byte % 16]};
    }
    return text;
}

std::string fromPath(const std::filesystem::path& file) {
    return std::string(scheme) + "//" + escape(file);
}

std::optional<std::filesystem::path> toPath(std::string_view uri) {
    if (!uri.starts_with(scheme))
        return std::nullopt;
    uri.remove_prefix(scheme.size());
    if (uri.starts_with("//")) {
        const std::string_view host = uri.substr(2, uri.find('/', 2) - 2);
        if (!isThisMachine(host))
            return std::nullopt;
        uri.remove_prefix(2 + host.size());
    }
    // A folder's last slash would leave its path without a name.
    if (uri.size() > 1 && uri.ends_with('/'))
        uri.remove_suffix(1);
    if (!uri.starts_with('/'))
        return std::nullopt;
    return unescape(uri);
}

}  // namespace FileUri
