// Texts between the engine (UTF-8) and VST 3 hosts (UTF-16).
#pragma once

#include <algorithm>
#include <pluginterfaces/vst/vsttypes.h>
#include <string>
#include <string_view>
#include <utf8.h>

// Cut to the field, without half a character at its end.
inline void AM_VST3_copyText(std::string_view text, Steinberg::Vst::TChar* field, size_t size) {
    const std::u16string wide = utf8::utf8to16(utf8::replace_invalid(std::string(text)));
    size_t length = std::min(wide.size(), size - 1);
    if (length < wide.size() && utf8::internal::is_lead_surrogate(wide[length - 1]))
        --length;
    std::copy_n(wide.data(), length, field);
    field[length] = 0;
}

template <size_t size>
void AM_VST3_copyText(std::string_view text, Steinberg::Vst::TChar (&field)[size]) {
    AM_VST3_copyText(text, field, size);
}

// Empty for a text that is none: hosts pass on what users and file systems have given them.
inline std::string AM_VST3_toText(const Steinberg::Vst::TChar* text) {
    try {
        return utf8::utf16to8(std::u16string(text));
    } catch (const utf8::exception&) {
        return {};
    }
}
