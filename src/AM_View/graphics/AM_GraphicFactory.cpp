// The kinds of graphics that scripts and files can make. A new kind is a row in the table.
#include "AM_View/graphics/AM_GraphicFactory.h"

#include "AM_View/graphics/AM_AGG_Graphic.h"
#include "AM_View/graphics/AM_FrameShapes.h"
#include "AM_View/graphics/AM_LabShapes.h"
#include "AM_View/graphics/AM_ValueShapes.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/graphics/AM_View_StackGraphic.h"

namespace {

struct GraphicType {
    std::string_view name;
    std::unique_ptr<AM_Graphic> (*create)(iView_Owner* owner, int themeIndex);
};

// For a class with a `typeName` and a constructor that takes the owner and the theme's index.
template <typename Graphic>
constexpr GraphicType graphicTypeOf{
    Graphic::typeName, [](iView_Owner* owner, int themeIndex) -> std::unique_ptr<AM_Graphic> {
        return std::make_unique<Graphic>(owner, themeIndex);
    }};

constexpr GraphicType graphicTypes[] = {
    graphicTypeOf<AM_ShapeCirc>,         graphicTypeOf<AM_ShapeRotateTri>,
    graphicTypeOf<AM_RoundRect>,         graphicTypeOf<AM_CaptionRect>,
    graphicTypeOf<AM_ShapeStar>,         graphicTypeOf<AM_ShapeTickRing>,
    graphicTypeOf<AM_ShapeHexaRect>,     graphicTypeOf<AM_CellShape>,
    graphicTypeOf<AM_MiterTest>,         graphicTypeOf<AM_RingTest>,
    graphicTypeOf<AM_View_StackGraphic>, graphicTypeOf<AM_View_StackBlur>,
    graphicTypeOf<AM_View_StackHSV>,
};

}  // namespace

std::unique_ptr<AM_Graphic> createGraphicByType(std::string_view type, iView_Owner* owner,
                                                int themeIndex) {
    const auto row = std::ranges::find(graphicTypes, type, &GraphicType::name);
    return row == std::end(graphicTypes) ? nullptr : row->create(owner, themeIndex);
}

bool isPictureFile(const std::filesystem::path& file) {
    const std::filesystem::path extension = file.extension();
    return extension == ".png" || extension == ".PNG" || extension == ".svg" || extension == ".SVG";
}

std::unique_ptr<AM_Graphic> createGraphicFromFile(const std::filesystem::path& file,
                                                  iView_Owner* owner, int themeIndex) {
    const std::filesystem::path extension = file.extension();
    if (extension == ".png" || extension == ".PNG") {
        return std::make_unique<AM_AGG_Graphic>(owner, file, themeIndex);
    }
    if (extension == ".svg" || extension == ".SVG") {
        return std::make_unique<AM_View_SVG>(owner, file, themeIndex);
    }
    return nullptr;
}
