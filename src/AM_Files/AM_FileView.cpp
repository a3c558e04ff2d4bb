/*
 * Reads regular files, either piece by piece into a sink or whole into a Buffer. Both ways first
 * turn down whatever isn't a regular file. The first reports trouble by its result alone; the
 * second also traces it and returns an empty view.
 */
#include "AM_Files/AM_FileView.h"

#include "AM_STD/AM_TraceFormat.h"

#include <cerrno>
#include <cstdio>
#include <fstream>
#include <memory>

bool AM_FileView::readBlocks(const std::filesystem::path& file,
                             const std::function<bool(std::string_view)>& sink) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error))
        return false;
    std::ifstream stream(file, std::ios::binary);
    char block[32768];
    while (stream.read(block, sizeof(block)).gcount() > 0)
        if (!sink({block, static_cast<std::size_t>(stream.gcount())}))
            return false;
    // The loop ends at a count of 0. An empty file has eof set by then and gives true without a
    // call of the sink; one that couldn't be opened has no eof and gives false.
    return stream.eof() && !stream.bad();
}

namespace AM_FileView::FileMap {

Buffer open(const std::filesystem::path& file, std::uint64_t longest) {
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
        if (!error && expected > longest)
            return fail(EFBIG);
        std::string bytes(error ? 0 : expected, '\0');
        // A file that shrank gives a shorter text, and one that grew is cut at the expected size.
        bytes.resize(std::fread(bytes.data(), 1, bytes.size(), stream.get()));
        return std::ferror(stream.get()) ? fail(EIO) : Buffer(std::move(bytes));
    } catch (const std::exception&) {
        return fail(ENOMEM);
    }
}

}  // namespace AM_FileView::FileMap
