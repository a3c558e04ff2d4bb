// The one trace print of the whole system, the framework assertion and the float check.
#pragma once

#include "AM_STD/AM_Format.h"
#include "AM_STD/AM_SourceLocation.h"

#include <filesystem>
#include <optional>
#include <string_view>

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
    struct AudioThreadPlace* place_ = nullptr;  // none in an inner scope
};
bool isOnAudioThread();

// Writes out what the audio threads traced. Called by every instance's 50 ms tick.
void flushAudioTrace();

// Tells the trace where a log file may lie. The function is asked once, before the first line is
// written; a log file is used when it already lies in that folder, or when the folder holds an
// entry "Tolvane-log". Without one, only a debugger shows the lines: hosts stay quiet.
using LogFolderFinder = std::optional<std::filesystem::path> (*)();
void setLogFolderFinder(LogFolderFinder finder);

// For tests: the reader gets what would be written, and the lines count anew. Null ends that.
using TraceReader = void (*)(std::string_view piece);
void setTraceReader(TraceReader reader);

// Traces a failed condition and throws the same text as a const char*. Callers that can recover
// catch it at their own border.
[[noreturn]] void failAssertion(const char* condition, const char* file, unsigned line);
inline void require(bool condition, const char* text,
                    SourceLocation where = SourceLocation::current()) {
    if (!condition)
        failAssertion(text, where.file_name(), where.line());
}

}  // namespace AM_STD

// Classifies a value and traces what is odd about it: 0 ordinary, 1 infinite, 2 NaN, 3 above
// 100000.
int test_Float(float value, const char* tag = nullptr);
