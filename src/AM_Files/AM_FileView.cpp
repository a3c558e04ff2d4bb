#include "AM_Files/AM_FileView.h"

#include "AM_STD/AM_TraceFormat.h"

#include <cerrno>
#include <cstdio>
#include <memory>

namespace AM_FileView::FileMap {

Buffer open(const std::filesystem::path& file) {
    const auto fail = [&file](int error) {
        AM_STD::traceFormat("ERROR: FileMap::Impl::load {} failed - {}.", file,
                            std::error_code(error, std::generic_category()));
        return Buffer();
    };
    std::error_code error;
    const std::filesystem::file_status status = std::filesystem::status(file, error);
    if (!std::filesystem::is_regular_file(status))
        return fail(error ? error.value() : EISDIR);  // a pipe would never end
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(std::fopen(file.c_str(), "rbe"),
                                                                 &std::fclose);
    if (!stream)
        return fail(errno);
    try {
        // The size is only a hint: the file may grow or shrink meanwhile.
        const std::uintmax_t expected = std::filesystem::file_size(file, error);
        std::string bytes(error ? 0 : expected, '\0');
        bytes.resize(std::fread(bytes.data(), 1, bytes.size(), stream.get()));
        return std::ferror(stream.get()) ? fail(EIO) : Buffer(std::move(bytes));
    } catch (const std::exception&) {
        return fail(ENOMEM);
    }
}

}  // namespace AM_FileView::FileMap
