#include "AM_View/Controls/workshop/AM_ColourEdits.h"

#include "AM_View/Controls/workshop/AM_Colour_ChangeUndo.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_GuiMessages.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"

#include <fmt/format.h>

void pushColourUndo(AM_Colour& colour, std::string_view stepName) {
    if (AM_ViewMan* viewMan = colour.getViewMan())
        viewMan->history().addUndoObject(std::make_unique<AM_Colour_ChangeUndo>(stepName, colour));
}

void announceColourChange(AM_Colour& colour) {
    AM_ViewMan* viewMan = colour.getViewMan();
    if (!viewMan)
        return;
    viewMan->sendMessage(0, AM_Message_ColourChanged{colour});
    if (auto* gradient = static_cast<AM_Colour*>(colour.getParent()))
        viewMan->sendMessage(0, AM_Message_ColourChanged{*gradient});
}

std::string toColourText(const AM_RGBA& colour) {
    return fmt::format("{:08X}", colour.toPacked());
}

void copyColourText(AM_ViewMan& viewMan, const AM_RGBA& colour) {
    AM_Clipboard::copyTextToClipboard(viewMan.transfers().startCopySession()->content(),
                                      toColourText(colour));
}

std::optional<AM_RGBA> readColourText(AM_ViewMan& viewMan) {
    constexpr AM_RGBA untouched{-1.0f};
    AM_Colour colour(untouched);
    const std::string text{
        viewMan.transfers().startPasteSession()->content().getText().value_or("")};
    colour.setFromHexString(std::string_view(text).substr(text.starts_with('#') ? 1 : 0));
    return colour.getRGBA() == untouched ? std::nullopt : std::optional(colour.getRGBA());
}

void pasteColourText(AM_Colour& colour) {
    const std::optional<AM_RGBA> pasted = readColourText(*colour.getViewMan());
    if (!pasted)
        return;
    pushColourUndo(colour, "Paste Hex Colour");
    colour.setRGBA(*pasted);
    colour.rgbToHsv();
    announceColourChange(colour);
}

void drawCheckerboard(AM_Context& context, const AM_Rect& rect) {
    const AM_Rect quarter{rect.x, rect.y, rect.width * 0.5f, rect.height * 0.5f};
    context.setColour(0.0f, 0.0f, 0.0f, 1.0f);
    context.fillRect(rect);
    context.setColour(1.0f, 1.0f, 1.0f, 1.0f);
    context.fillRect(quarter);
    context.fillRect(quarter.translated(quarter.size()));
}
