// Telling what the clipboard holds, and putting it into a curve.
#include "AM_View/ControlsForThemes/curves/AM_CurveText.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"
#include "AM_View/geometry/UnoSpline_Text.h"
#include "AM_View/svg/AM_SvgCurves.h"
#include "AM_View/transfer/AM_Clipboard.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "wavetables/script/AM_WavLoader.h"

namespace {

constexpr std::string_view curveReadMessage = "SUCCESS";

struct CurvePaste {
    CurveClipboard kind = CurveClipboard::nothing;
    std::string text = {};  // of a recording, its path
};

bool holdsBoth(std::string_view text, std::string_view first, std::string_view second) {
    return text.find(first) != text.npos && text.find(second) != text.npos;
}

bool looksLikeSvg(std::string_view text) {
    return holdsBoth(text, "xml version", "svg version");
}

bool looksLikeNumber(std::string_view text) {
    constexpr std::size_t shortestOtherText = 20;
    return text.size() < shortestOtherText && text.find_first_not_of(" \t") != text.npos;
}

CurvePaste findCurvePaste(const AM_Clipboard::Clipboard& clipboard, bool takesOnlyCurves = false) {
    using AM_Clipboard::Type;
    const std::string plain = clipboard.getText(Type::text).value_or("");
    if (!takesOnlyCurves && looksLikeNumber(plain))
        return {CurveClipboard::number, plain};
    if (const auto file = clipboard.getPath(Type::wavAudio); file && !takesOnlyCurves)
        return {CurveClipboard::wavFile, file->string()};
    if (const auto script = clipboard.getText(Type::zrmScript))
        return {CurveClipboard::curveText, *script};
    if (const auto svg = clipboard.getText(Type::svgImage); svg && looksLikeSvg(*svg))
        return {CurveClipboard::svg, *svg};
    if (looksLikeSvg(plain))
        return {CurveClipboard::svg, plain};
    if (holdsBoth(plain, UnoSpline::curveTextTitle, UnoSpline::curveTextVersion) ||
        holdsBoth(plain, "FitCurve ", "MaxPoints"))
        return {CurveClipboard::curveText, plain};
    return {};
}

bool pasteLevel(UnoSpline::Array& curve, std::string_view text) {
    float percent = 0.0f;
    AM_STD::SScanf(text, "%f", &percent);
    for (UnoSpline::Point& point : pointsInRange(curve)) {
        if (point.has(UnoSpline::Point::selected))
            point.position.y = unitRange.clamp(percent / 100.0f);
    }
    return true;
}

bool pasteReadCurve(UnoSpline::Array& curve, const UnoSpline::Array& pasted) {
    if (!isEditable(pasted)) {
        AM_STD::trace("too few points");
        return false;
    }
    pasteCurveIntoSelection(curve, pasted);
    return true;
}

bool applyCurvePaste(const CurvePaste& paste, UnoSpline::Array& curve,
                     UNO_Edit_ZRM_Handler* handler, const std::filesystem::path& folder) {
    switch (paste.kind) {
        case CurveClipboard::number:
            return pasteLevel(curve, paste.text);
        case CurveClipboard::wavFile:
            return handler->pasteWavFile(paste.text, curve);
        case CurveClipboard::curveText:
            return pasteZRM(curve, paste.text, handler, folder);
        case CurveClipboard::svg:
            return pasteReadCurve(curve, loadCurveFromSvgText(paste.text));
        case CurveClipboard::nothing:
            break;
    }
    AM_STD::trace("Pasted Text looks like neither .svg nor .zrm");
    return false;
}

}  // namespace

std::filesystem::path findWavetableExportFolder(const ProcessDescription& product) {
    const auto folder = getDataFolderPath(FolderKind::wavetables, FolderDomain::user, &product);
    return folder ? *folder / "Export" : std::filesystem::path();
}

std::vector<UnoSpline::Array> runCurveScript(std::string_view text, std::string& message,
                                             const std::filesystem::path& folder) {
    const auto loader = std::make_unique<AM_WavLoader>();
    loader->fallbackFolder = folder;
    if (loader->runScript(1, text) != AM_WavLoader::Result::ok) {
        message = loader->info;
        return {};
    }
    std::vector<UnoSpline::Array> curves;
    for (const AM_WavLoader::Curve& made : loader->curves) {
        const auto curve = UnoSpline::Array::fromBytes(std::as_bytes(std::span(&made.spline, 1)));
        if (!curve) {
            message = "Curve has numbers that aren't finite";
            return {};
        }
        curves.push_back(*curve);
    }
    message = curves.empty() ? "No Curve to deZrmify" : curveReadMessage;
    return curves;
}

UnoSpline::Array deZrmify(std::string_view text, std::string& message,
                          const std::filesystem::path& folder) {
    const std::vector<UnoSpline::Array> curves = runCurveScript(text, message, folder);
    return curves.empty() ? UnoSpline::Array() : curves.back();
}

CurveClipboard classifyCurveClipboard(const AM_Clipboard::Clipboard& clipboard) {
    return findCurvePaste(clipboard).kind;
}

int countPasteItemsOnClipboard(const AM_Clipboard::Clipboard& clipboard) {
    using enum AM_Clipboard::Type;
    return static_cast<int>(clipboard.countItems({.types = {zrmScript, svgImage, text, wavAudio}}));
}

bool pasteZRM(UnoSpline::Array& curve, std::string_view text, UNO_Edit_ZRM_Handler* handler,
              const std::filesystem::path& folder) {
    if (handler)
        return handler->pasteScriptText(text, curve);
    std::string message;
    const UnoSpline::Array pasted = deZrmify(text, message, folder);
    if (message == curveReadMessage)
        return pasteReadCurve(curve, pasted);
    AM_STD::trace("pasteZRM not successful...\n%s", message);
    return false;
}

bool pasteFromClipboard(const AM_Clipboard::Clipboard& clipboard, UnoSpline::Array& curve,
                        UNO_Edit_ZRM_Handler& handler) {
    return applyCurvePaste(findCurvePaste(clipboard), curve, &handler, {});
}

bool pasteCurveFromClipboard(const AM_Clipboard::Clipboard& clipboard, UnoSpline::Array& curve,
                             const std::filesystem::path& folder) {
    return applyCurvePaste(findCurvePaste(clipboard, true), curve, nullptr, folder);
}
