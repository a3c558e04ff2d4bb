// Reading curves from text, and what the clipboard may bring for a curve.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

#include <filesystem>
#include <string>

struct ProcessDescription;
namespace AM_Clipboard {
class Clipboard;
}

// "Wavetables/Export" of the data folder; empty when there is none.
std::filesystem::path findWavetableExportFolder(const ProcessDescription& product);

// The curves that a script makes; none and a message when it fails or one of them is damaged.
// The folder is the one from which it may import, and to which it may export.
std::vector<UnoSpline::Array> runCurveScript(std::string_view text, std::string& message,
                                             const std::filesystem::path& folder = {});
// The last of them, with the message "SUCCESS"; otherwise an empty curve.
UnoSpline::Array deZrmify(std::string_view text, std::string& message,
                          const std::filesystem::path& folder);

// Takes scripts and recordings in place of the plain reader.
class UNO_Edit_ZRM_Handler {
public:
    virtual bool pasteScriptText(std::string_view text, UnoSpline::Array& target) = 0;
    virtual bool pasteWavFile(const std::filesystem::path& file, UnoSpline::Array& target) = 0;

protected:
    ~UNO_Edit_ZRM_Handler() = default;
};

enum class CurveClipboard { nothing, curveText, number, wavFile, svg };

CurveClipboard classifyCurveClipboard(const AM_Clipboard::Clipboard& clipboard);
int countPasteItemsOnClipboard(const AM_Clipboard::Clipboard& clipboard);

// Each is true when it has changed the curve. A curve goes into the selection; a number is the
// level of the selected points, in percent; scripts and recordings are the handler's.
bool pasteZRM(UnoSpline::Array& curve, std::string_view text, UNO_Edit_ZRM_Handler* handler,
              const std::filesystem::path& folder);
bool pasteFromClipboard(const AM_Clipboard::Clipboard& clipboard, UnoSpline::Array& curve,
                        UNO_Edit_ZRM_Handler& handler);
// Neither numbers nor recordings.
bool pasteCurveFromClipboard(const AM_Clipboard::Clipboard& clipboard, UnoSpline::Array& curve,
                             const std::filesystem::path& folder);
