// File lists as programs exchange them, and the other names of text and files.
#include "Platform/AM_DataTransfer.h"

#include "Platform/FileUri.h"

#include <algorithm>

namespace {

std::string joinUris(const std::vector<std::filesystem::path>& files, std::string_view before,
                     std::string_view after) {
    std::string list;
    for (const std::filesystem::path& file : files)
        list.append(before).append(FileUri::fromPath(file)).append(after);
    return list;
}

}  // namespace

std::vector<AM_FormattedData> AM_DataSource::allFormats() const {
    std::vector<AM_FormattedData> all;
    if (!files.empty()) {
        all.push_back({std::string(AM_DataFormat::fileList), joinUris(files, "", "\r\n")});
        // Several file managers paste nothing else.
        all.push_back({"x-special/gnome-copied-files", "copy" + joinUris(files, "\n", "")});
    }
    for (const AM_FormattedData& entry : data) {
        all.push_back(entry);
        if (entry.format == AM_DataFormat::text)
            all.push_back({std::string(AM_DataFormat::mimeText), entry.bytes});
    }
    return all;
}

std::vector<std::string> AM_DataOffer::formats() const {
    std::vector<std::string> names;
    for (const AM_FormattedData& entry : data_)
        names.push_back(entry.format);
    return names;
}

const std::string* AM_DataOffer::read(std::string_view format) const {
    const auto found = std::ranges::find(data_, format, &AM_FormattedData::format);
    return found == data_.end() ? nullptr : &found->bytes;
}

std::vector<std::filesystem::path> AM_DataOffer::files() const {
    constexpr std::string_view lineEnds("\r\n\0", 3);
    const std::string* list = read(AM_DataFormat::fileList);
    std::vector<std::filesystem::path> found;
    for (std::string_view rest = list ? std::string_view(*list) : ""; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find_first_of(lineEnds));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        if (std::optional<std::filesystem::path> file = FileUri::toPath(line))
            found.push_back(std::move(*file));
    }
    return found;
}
