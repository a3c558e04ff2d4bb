// Where trace lines go: the log file when the user asked for one, else an attached debugger; and
// the ring in which the audio threads' lines wait.
#include "AM_STD/AM_Trace.h"

#include "AM_STD/AM_SharedRing.h"
#include "AM_STD/AM_Text.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <boost/stacktrace.hpp>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <sstream>
#include <thread>

namespace AM_STD {

struct alignas(64) AudioThreadPlace {
    std::atomic<std::thread::id> thread;  // nobody while the place is free
};

namespace {

// The threads that render now, in more places than there will be of them. A thread-local mark would
// allocate its thread's copy there, or need a fixed place: a program full of libraries has none
// left and would refuse ours.
std::array<AudioThreadPlace, 64> audioThreads;

constexpr std::int32_t lineLimit = 100'000;
constexpr std::size_t longestPiece = 251;
constexpr const char* logFileName = "Vantor-1.log";
constexpr const char* logFolderName = "Tolvane-log";

std::atomic<std::int32_t> lineCount = 0;
std::atomic<LogFolderFinder> logFolderFinder = nullptr;
std::atomic<TraceReader> traceReader = nullptr;
std::atomic<std::FILE*> logFile = nullptr;  // open until the process ends

thread_local bool isLookingForLogFile = false;

// Every write goes to the end: another copy of the library in this process may have emptied the
// same file and write to it too.
std::FILE* openEmptied(const std::string& path) {
    std::FILE* file = std::fopen(path.c_str(), "we");
    return file ? std::freopen(path.c_str(), "ae", file) : nullptr;
}

// A log file exists only when the user put it, or a folder for it, on the desktop.
std::FILE* findLogFile() {
    const LogFolderFinder finder = logFolderFinder.load();
    const auto desktop = finder ? finder() : std::nullopt;
    if (!desktop)
        return nullptr;
    std::error_code error;
    if (std::filesystem::exists(*desktop / logFileName, error))
        return openEmptied(*desktop / logFileName);
    if (std::filesystem::exists(*desktop / logFolderName, error))
        return openEmptied(*desktop / logFolderName / logFileName);
    return nullptr;
}

void lookForLogFileOnce() {
    static std::once_flag once;
    if (isLookingForLogFile || traceReader.load())  // the search itself may trace
        return;
    isLookingForLogFile = true;
    try {
        std::call_once(once, [] { logFile = findLogFile(); });
    } catch (...) {
    }
    isLookingForLogFile = false;
}

// Writes a piece of a line, or its last one with the line end that it lacks. Each is one write.
void writePiece(std::string_view piece, bool isLast) {
    std::array<char, longestPiece + 1> text;
    std::memcpy(text.data(), piece.data(), piece.size());
    std::size_t length = piece.size();
    const TraceReader reader = traceReader.load();
    std::FILE* file = reader ? nullptr : logFile.load();
    // A text that ended in a line end has an empty last piece; only the debug output shows it.
    if (isLast && !(file && piece.empty()))
        text[length++] = '\n';
    if (length == 0)
        return;
    if (reader) {
        reader({text.data(), length});
    } else if (file) {
        std::fwrite(text.data(), 1, length, file);
        std::fflush(file);  // the file is complete even when the host dies
    } else if (AM_Platform::isDebuggerAttached()) {
        AM_Platform::writeDebugOutput({text.data(), length});
    }
}

// The pieces that audio threads have written, until another thread flushes them.
class AudioTraceRing {
public:
    void push(std::string_view text, bool isLast) {
        Piece piece{static_cast<std::uint8_t>(text.size()), isLast, {}};
        text.copy(piece.text, text.size());
        if (!pieces_.push(piece))
            lost_.fetch_add(1, std::memory_order_relaxed);
    }

    void flush() {
        std::lock_guard lock(flushing_);
        for (Piece piece; pieces_.pop(piece);)
            writePiece({piece.text, piece.length}, piece.isLast);
    }

    std::int32_t takeLost() { return lost_.exchange(0, std::memory_order_relaxed); }
    bool isEmpty() const { return pieces_.isEmpty(); }

private:
    struct Piece {
        std::uint8_t length;
        bool isLast;
        char text[longestPiece];
    };

    AM_SharedRing<Piece, 512> pieces_;
    std::atomic<std::int32_t> lost_ = 0;
    std::mutex flushing_;
};

constinit AudioTraceRing audioTraceRing;

// Cuts the formatted text into pieces: at line ends, and where a line gets too long.
class LineSink final : public FormatSink {
public:
    void write(std::string_view text) override {
        for (const char character : text) {
            piece_[length_++] = character;
            if (character == '\n' || character == '\r' || length_ == longestPiece)
                emit(false);
        }
    }
    void finish() { emit(true); }

private:
    void emit(bool isLast) {
        const std::string_view piece(piece_, length_);
        if (isOnAudioThread())
            audioTraceRing.push(piece, isLast);
        else
            writePiece(piece, isLast);
        length_ = 0;
    }

    char piece_[longestPiece];
    std::size_t length_ = 0;
};

}  // namespace

void writeLogLine(std::string_view pattern, Arguments arguments) {
    if (lineCount.load(std::memory_order_relaxed) > lineLimit ||
        lineCount.fetch_add(1, std::memory_order_relaxed) > lineLimit)
        return;
    if (!isOnAudioThread())
        lookForLogFileOnce();
    LineSink sink;
    format(sink, FormatDialect::trace, pattern, arguments);
    sink.finish();
}

void traceText(std::string_view text) {
    const Argument argument(text);
    writeLogLine("%s", {&argument, 1});
}

void printStackTrace() {
    if (isOnAudioThread())  // walking the stack takes memory
        return;
    std::ostringstream text;
    text << boost::stacktrace::stacktrace();
    traceText(text.str());
}

// Threads begin to look at different places, each on its own cache line, so that they don't hold
// each other up.
AudioThreadScope::AudioThreadScope() {
    const std::thread::id thread = std::this_thread::get_id();
    const std::size_t first = std::hash<std::thread::id>()(thread);
    for (std::size_t i = 0; i < audioThreads.size(); ++i) {
        AudioThreadPlace& place = audioThreads[(first + i) % audioThreads.size()];
        std::thread::id holder;
        if (place.thread.compare_exchange_strong(holder, thread, std::memory_order_relaxed)) {
            place_ = &place;
            return;
        }
        if (holder == thread)  // in an outer scope
            return;
    }
}

AudioThreadScope::~AudioThreadScope() {
    if (place_)
        place_->thread.store({}, std::memory_order_relaxed);
}

bool isOnAudioThread() {
    return std::ranges::any_of(
        audioThreads, [thread = std::this_thread::get_id()](const AudioThreadPlace& place) {
            return place.thread.load(std::memory_order_relaxed) == thread;
        });
}

void flushAudioTrace() {
    if (audioTraceRing.isEmpty())
        return;
    lookForLogFileOnce();
    audioTraceRing.flush();
    if (const std::int32_t lost = audioTraceRing.takeLost())
        trace("Warning: %d trace lines of the audio thread were lost", lost);
}

void setLogFolderFinder(LogFolderFinder finder) {
    logFolderFinder = finder;
}

void setTraceReader(TraceReader reader) {
    lineCount = 0;
    traceReader = reader;
}

void failAssertion(const char* condition, const char* file, unsigned line) {
    // The exception carries a pointer, so the text outlives many later failures. Neither the heap,
    // which may be what failed, nor the threads' own memory, of which a host has little for all
    // its plug-ins together.
    constexpr unsigned textCount = 32;
    static char texts[textCount][512];
    static std::atomic<unsigned> failureCount = 0;
    auto& text = texts[failureCount++ % textCount];
    AM_STD::sprintf(text, "Assert failed at %s line %d: \"%s\"", file, line, condition);
    traceText(text);
    throw static_cast<const char*>(text);
}

}  // namespace AM_STD

int test_Float(float value, const char* tag) {
    constexpr std::uint32_t exponentMask = 0x7F800000;
    constexpr std::uint32_t mantissaMask = 0x007FFFFF;
    const auto bits = std::bit_cast<std::uint32_t>(value);
    if ((bits & exponentMask) == exponentMask) {
        const bool isNaN = (bits & mantissaMask) != 0;
        if (tag)
            AM_STD::trace(isNaN ? "test_Float NaN at check %s" : "test_Float infinity at check %s",
                          tag);
        return isNaN ? 2 : 1;
    }
    if ((bits & exponentMask) == 0 && bits != 0)
        AM_STD::trace("test_Float denormal at check %s", tag);
    constexpr float suspiciouslyLarge = 100000.0f;
    if (std::abs(value) <= suspiciouslyLarge)
        return 0;
    if (tag) {
        char text[128];
        AM_STD::sprintf(text, "%f - %s", value, tag);
        AM_STD::trace("test_Float BIGZAHL at %s", text);
    }
    return 3;
}
