// States that hosts have put into files of an older format, or behind bytes of their own.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/formats/Vst2File.h"
#include "AudioModulesFrame/hosts/HostState.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr size_t shortestState = 100;

// A host's own header around a VST 2 file: its mark, the size of what follows, and that.
std::string_view withoutHostHeader(std::string_view block) {
    constexpr size_t firstFields = 8;
    if (block.size() < firstFields || !(block.starts_with("VstW") || block.starts_with("WtsV")))
        return block;
    // The size is small: whichever byte order the host uses, one end of the word holds it.
    const size_t size = static_cast<uint8_t>(block[4]) | static_cast<uint8_t>(block[7]);
    return block.substr(std::min(firstFields + size, block.size()));
}

bool isText(std::string_view state) {
    return std::min(state.find('\0'), state.size()) >= shortestState;
}

}  // namespace

std::optional<std::string_view> HostState::unwrap(std::string_view block) {
    const std::string_view inner = withoutHostHeader(block);
    const std::optional<Vst2File> file = readVst2File(inner);
    if (file) {
        AM_STD::trace(file->isBank ? "FXB Bank Offset measured %d, strlen %d"
                                   : "FXP Preset Offset measured %d, strlen %d",
                      file->state.data() - block.data(), file->state.size());
        if (!file->isComplete)
            return {};
    }
    const std::string_view state = file ? file->state : inner;
    if (isText(state) || inner.size() < shortestState)
        return state;
    AM_STD::trace("somehow still not a valid Tolvane state after %d offset - trying alternatives",
                  state.data() - block.data());
    // The first one counts: a user may have written the others behind it.
    constexpr std::string_view marks[] = {"#pgm=", "/*@Meta", "/*@meta", "#AM="};
    const auto find = [=](std::string_view mark) { return inner.find(mark); };
    const std::string_view mark = *std::ranges::min_element(marks, {}, find);
    if (find(mark) == inner.npos)
        return state;
    AM_STD::trace("alternative successful: found '%s' after %d bytes", mark, find(mark));
    return inner.substr(find(mark));
}
