// The one trace print of the whole system, the framework assertion and the float check.
#pragma once

#include "AM_STD/AM_Format.h"

#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <ostream>
#include <source_location>
#include <string>
#include <system_error>
#include <utility>

namespace AM_STD {

// Writes formatted text that may span several lines; a missing last line end is added. Any thread
// may call it: lines of the audio thread wait in a ring until flushAudioTrace() writes them out.
// After 100,001 lines the process's trace is silent, so that a runaway loop fills no disk. The
// first word carries the weight ("Warning", "Error", "ALERT"); there are no levels.
void writeLogLine(std::string_view pattern, Arguments arguments);

// trace("found %d presets in %s", count, path); AM_Format.h lists the conversions.
template <typename... Args>
void trace(std::string_view pattern, const Args&... args) {
    if constexpr (sizeof...(Args) == 0) {
        writeLogLine(pattern, {});
    } else {
        const Argument list[] = {Argument(args)...};
        writeLogLine(pattern, list);
    }
}

// Writes the text as it stands: a percent sign in it is no conversion.
void traceText(std::string_view text);

// What the {fmt} patterns print for the program's own types: paths and error codes as plain text.
template <typename T>
decltype(auto) loggable(const T& value) {
    if constexpr (std::is_same_v<T, std::filesystem::path>)
        return std::string(value.native());
    else if constexpr (std::is_same_v<T, std::error_code>)
        return value.message();
    else
        return (value);
}
template <typename T>
using Loggable = std::remove_cvref_t<decltype(loggable(std::declval<const T&>()))>;
template <typename... Args>
using LogPattern = fmt::format_string<Loggable<std::type_identity_t<Args>>...>;

template <typename... Args>
std::string formatLogText(LogPattern<Args...> pattern, const Args&... args) {
    return fmt::vformat(pattern, fmt::make_format_args(loggable(args)...));
}

// traceFormat("ERROR: could not open {} - {}", path, errorCode); the pattern is checked by the
// compiler. Not for the audio thread.
template <typename... Args>
void traceFormat(LogPattern<Args...> pattern, const Args&... args) {
    traceText(formatLogText<Args...>(pattern, args...));
}

// The same line, written to the stream and ended with a line feed when there is one.
template <typename... Args>
void printFormat(std::ostream* stream, LogPattern<Args...> pattern, const Args&... args) {
    if (stream)
        *stream << formatLogText<Args...>(pattern, args...) << '\n';
    else
        traceFormat<Args...>(pattern, args...);
}

// Writes the calling thread's stack, one line per call.
void printStackTrace();

// While one lives, the thread counts as an audio thread: its trace lines go through the ring. Held
// by the render call and by each voice worker.
class AudioThreadScope {
public:
    AudioThreadScope();
    ~AudioThreadScope();
    AudioThreadScope(const AudioThreadScope&) = delete;
    AudioThreadScope& operator=(const AudioThreadScope&) = delete;

private:
    bool outer_;
};

// Writes out what the audio threads traced. Called by every instance's 50 ms tick.
void flushAudioTrace();

// Tells the trace where a log file may lie. The function is asked once, before the first line is
// written; a log file is used when it already lies in that folder, or when the folder holds an
// entry "Tolvane-log". Without one, only a debugger shows the lines: hosts stay quiet.
using LogFolderFinder = std::optional<std::filesystem::path> (*)();
void setLogFolderFinder(LogFolderFinder finder);

// Hands every piece of a line to the reader instead of writing it; null ends that. For tests.
using TraceReader = void (*)(std::string_view piece);
void setTraceReader(TraceReader reader);

// Traces a failed condition and throws the same text as a const char*. Callers that can recover
// catch it at their own border.
[[noreturn]] void failAssertion(const char* condition, const char* file, unsigned line);
inline void require(bool condition, const char* text,
                    std::source_location where = std::source_location::current()) {
    if (!condition)
        failAssertion(text, where.file_name(), where.line());
}

}  // namespace AM_STD

// Classifies a value and traces what is odd about it: 0 ordinary, 1 infinite, 2 NaN, 3 above
// 100000.
int test_Float(float value, const char* tag = nullptr);
