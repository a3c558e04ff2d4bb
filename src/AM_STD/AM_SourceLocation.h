// Where a call stands in the source, also for compilers without the standard's own type.
#pragma once

#include <source_location>

namespace AM_STD {

#ifdef __cpp_lib_source_location
using SourceLocation = std::source_location;
#else
class SourceLocation {
public:
    static constexpr SourceLocation current(const char* file = __builtin_FILE(),
                                            unsigned line = __builtin_LINE()) {
        SourceLocation location;
        location.file_ = file;
        location.line_ = line;
        return location;
    }
    constexpr const char* file_name() const { return file_; }
    constexpr unsigned line() const { return line_; }

private:
    const char* file_ = "";
    unsigned line_ = 0;
};
#endif

}  // namespace AM_STD
