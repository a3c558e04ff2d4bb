#include "AM_View/Controls/workshop/AM_View_Hotspot.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr std::string_view hotspotGraphics[] = {"HotSpotBackground"};
constexpr std::string_view hotspotImageBase = "images/";

using PageLines = std::vector<std::string>;

void addHotspotStyles(PageLines& page, const AM_ViewControl& panel, const char* image,
                      std::span<AM_ViewControl* const> spots) {
    constexpr auto whole = AM_PixelRect::truncate;
    page.push_back("<style type=\"text/css\">");
    page.push_back(AM_STD::toText(
        "DIV.image_map {display:block; width:%dpx; height:%dpx; background:url(%s%s.jpg); "
        "position:relative; margin:2px auto 2px auto;}",
        whole(panel.getBounds().width), whole(panel.getBounds().height), hotspotImageBase, image));
    page.push_back(AM_STD::toText(
        "a.HotSpot { display:block;width: 24px; height: 24px; background:url(%sHotSpot.png); "
        "padding-top:2px; overflow:visible; }",
        hotspotImageBase));
    for (const AM_ViewControl* spot : spots)
        page.push_back(AM_STD::toText(
            "#hotspot_%s { display:block; left: %dpx; top: %dpx; width: %dpx; height: %dpx; "
            "padding-top:2px; overflow:hidden; position:absolute;}",
            spot->getName(), whole(spot->getRelativeX()), whole(spot->getRelativeY()),
            whole(spot->getBounds().width), whole(spot->getBounds().height)));
    page.push_back("</style>");
}

void addHotspotBlocks(PageLines& page, std::span<AM_ViewControl* const> spots) {
    page.push_back("<DIV class=\"image_map\">");
    for (const AM_ViewControl* spot : spots)
        page.push_back(
            AM_STD::toText("\t<DIV id=\"hotspot_%s\"><a class=\"HotSpot\" "
                           "rel=\"{content:'tipContainer_%s',position:-1}\"></a></DIV>",
                           spot->getName(), spot->getName()));
    page.push_back("</DIV>");
    for (const AM_ViewControl* spot : spots) {
        for (const char* line : {"\t<DIV id=\"tipContainer_%s\" class=\"tipContainer\">",
                                 "\t\t<H3>%s</H3>", "\t\tsome text about %s", "\t</DIV>"})
            page.push_back(AM_STD::toText(line, spot->getName()));
    }
}

}  // namespace

const AM_ControlType AM_View_Hotspot::type =
    AM_ControlType::of<AM_View_Hotspot>("Hotspot", {24, 24});

AM_View_Hotspot::AM_View_Hotspot(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.graphics = hotspotGraphics});
}

std::vector<std::string> AM_View_Hotspot::composePage() {
    std::vector<AM_ViewControl*> spots;
    viewMan().tree().getRootControl()->collectControlsOfType(type.name, spots);
    const AM_ViewControl& panel = getParentControl() ? *getParentControl() : *this;
    const AM_Graphic* picture = panel.getGraphic(0);

    PageLines page{"<HTML><HEAD></HEAD><BODY>"};
    addHotspotStyles(page, panel, picture ? picture->getName() : getName(), spots);
    addHotspotBlocks(page, spots);
    return page;
}

bool AM_View_Hotspot::mouseDown(vec2, unsigned) {
    for (const std::string& line : composePage())
        AM_STD::trace("%s", line);
    return true;
}

void AM_View_Hotspot::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(0), getBounds());
}
