#include "AM_View/manager/AM_ViewResources.h"

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_PngGraphic.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewThemes.h"

#include <algorithm>

namespace {

// In the order of AM_GraphicPath.
constexpr std::string_view graphicPathNames[] = {"no path",    "Shapes", "Controls", "Panes",
                                                 "Animations", "Icons",  "Stickers", "Other",
                                                 "Stacks",     "Cursors"};

// Makes the node the first of a chain, or its last.
template <typename Node>
Node& appendToChain(std::unique_ptr<Node>& first, std::unique_ptr<Node> node) {
    Node& appended = *node;
    if (first)
        first->appendSibling(node.release());
    else
        first = std::move(node);
    return appended;
}

void showWithoutSource(AM_ViewMan& viewMan, int index, std::string_view label,
                       std::string_view valueText, bool shown) {
    AM_ViewInfoLine& line = viewMan.infoLines().getInfoLine(index);
    line.setSource({});
    line.setLabel(label);
    line.setValueText(valueText);
    viewMan.infoLines().setInfoLineShown(index, shown);
}

}  // namespace

AM_ViewResources::AM_ViewResources(AM_ViewMan& viewMan) : viewMan_(viewMan) {}
AM_ViewResources::~AM_ViewResources() = default;

AM_Colour& AM_ViewResources::registerColour(std::unique_ptr<AM_Colour> colour) {
    colour->setHost(viewMan_.getHost());
    return appendToChain(colours_, std::move(colour));
}

AM_Colour* AM_ViewResources::findColour(std::string_view name) {
    AM_Colour* root = getColourRoot();
    return root ? static_cast<AM_Colour*>(root->findByName(name)) : nullptr;
}

AM_Graphic& AM_ViewResources::registerGraphic(std::unique_ptr<AM_Graphic> graphic) {
    graphic->setHost(viewMan_.getHost());
    return appendToChain(graphics_, std::move(graphic));
}

AM_Graphic* AM_ViewResources::findGraphic(std::string_view name) const {
    const uint32_t theme = viewMan_.themes().getSkinState();
    AM_Graphic* graphic = findGraphicInTheme(name, theme);
    return graphic || theme == 0 ? graphic : findGraphicInTheme(name, 0);
}

bool AM_ViewResources::isFound(const AM_Graphic& graphic) const {
    return findGraphic(graphic.getName()) == &graphic;
}

AM_Graphic* AM_ViewResources::findGraphicInTheme(std::string_view name, uint32_t theme) const {
    AM_Graphic* root = getGraphicsRoot();
    return root ? root->findChild(name, static_cast<int>(theme)) : nullptr;
}

bool AM_ViewResources::showsBitmaps() const {
    return findInChain<AM_Graphic>(getGraphicsRoot(), [](const AM_Graphic& graphic) {
        return graphic.getUseCount() > 0 && dynamic_cast<const AM_PngGraphic*>(&graphic);
    });
}

void AM_ViewResources::setLedValue(float value) {
    if (AM_Graphic* root = getGraphicsRoot())
        root->setLevel(value);
}

int AM_ViewResources::getNumGraphicPaths() {
    return static_cast<int>(std::size(graphicPathNames));
}

int AM_ViewResources::findGraphicPath(std::string_view name) {
    const auto index = std::ranges::find(graphicPathNames, name) - std::begin(graphicPathNames);
    return index < getNumGraphicPaths() ? static_cast<int>(index) : 0;
}

std::string_view AM_ViewResources::getGraphicPathName(int index) {
    return graphicPathNames[index > 0 && index < getNumGraphicPaths() ? index : 0];
}

// ---- The skin's share ----

void AM_ViewResources::beginSkins() {
    ownColours_.clear();
    for (AM_Colour& colour : AM_Siblings<AM_Colour>(getColourRoot()))
        ownColours_.push_back({&colour, colour.getName(), colour.getRGBA()});
    ownGraphics_.clear();
    for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(getGraphicsRoot()))
        ownGraphics_.push_back(&graphic);
}

void AM_ViewResources::forgetSkin() {
    if (ownColours_.empty())
        return;
    viewMan_.editing().setCurrentColour(nullptr);
    viewMan_.editing().setCurrentGraphic(nullptr);

    retire(static_cast<AM_GuiObject*>(ownColours_.back().colour->getNextSibling()));
    for (const auto& [colour, name, rgba] : ownColours_) {
        retire(static_cast<AM_GuiObject*>(colour->getFirstChild()));
        colour->setName(name);
        colour->setRGBA(rgba);
        colour->setLocation(0.0f);
        colour->setStateFlags(true, true);
    }

    retire(ownGraphics_.empty()
               ? graphics_.release()
               : static_cast<AM_GuiObject*>(ownGraphics_.back()->getNextSibling()));
    for (AM_Graphic* graphic : ownGraphics_)
        graphic->restore();
}

// The object, and the siblings behind it.
void AM_ViewResources::retire(AM_GuiObject* first) {
    while (first) {
        std::unique_ptr<AM_GuiObject> object(first);
        first = static_cast<AM_GuiObject*>(first->getNextSibling());
        object->unlink();
        object->setHost(nullptr);
        retired_.push_back(std::move(object));
    }
}

void AM_ViewResources::deleteAll() {
    retired_.clear();
    graphics_.reset();
    colours_.reset();
}

int AM_ViewResources::getGraphicsGamma() const {
    return viewMan_.options().getGraphicsGamma();
}

void AM_ViewResources::showShapeParameter(std::string_view label, std::string_view valueText) {
    showWithoutSource(viewMan_, AM_ViewInfoLine::parameterLine, label, valueText, true);
}

void AM_ViewResources::showShapeDetail(std::string_view label, std::string_view valueText) {
    showWithoutSource(viewMan_, AM_ViewInfoLine::editLine, label, valueText, false);
}
