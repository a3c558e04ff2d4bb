// A stack's tree of layers: edited, painted, written and read.
#include "AM_View/graphics/AM_View_StackGraphic.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_GuiMessages.h"

namespace {

constexpr int deepestLayer = 16;  // each folder holds a picture, so scripts get no more
constexpr int mostLayers = 300;   // all together, since stacks may show the same stack twice

// The root has depth 0, its children 1.
int depthOf(const AM_ViewNode& node) {
    return node.getParent() ? 1 + depthOf(*node.getParentNode()) : 0;
}

// Asks the ancestors only, so a folder's own name never counts against it.
bool liesInFolderCalled(const AM_ViewNode& node, std::string_view name) {
    const AM_ViewNode* parent = node.getParentNode();
    return parent && (parent->getName() == name || liesInFolderCalled(*parent, name));
}

// Records name a layer's parent, so a folder mustn't be called like one around it.
void tellFromOuterFolders(AM_ViewNode& folder) {
    // A copy, because getName points into the string that rename replaces.
    const std::string name = folder.getName();
    // In three nested folders called Drums the second becomes "2 Drums" and the third, finding
    // both names taken, "3 Drums". The number stands in front, where cutting a long name in rename
    // can't remove it.
    for (int number = 2; liesInFolderCalled(folder, folder.getName()); ++number)
        folder.rename(AM_STD::toText("%d %s", number, name));
}

// Null for a folder and an empty layer.
const AM_Graphic* graphicOf(const AM_View_StackElement& element) {
    const auto* image = dynamic_cast<const AM_View_StackImage*>(&element);
    return image ? image->getGraphic() : nullptr;
}

}  // namespace

AM_View_StackGraphic::AM_View_StackGraphic(iView_Owner* owner, int themeIndex)
    : AM_Graphic(owner, themeIndex) {
    setPath(AM_GraphicPath::stacks);
    // With Stack 1 and Stack 3 in use the new one becomes Stack 2. Without an owner there is
    // nothing to ask and it is Stack 1.
    int number = 1;
    while (owner && owner->findGraphic(AM_STD::toText("Stack %d", number)))
        ++number;
    setName(AM_STD::toText("Stack %d", number));
}

void AM_View_StackGraphic::setRootElement(std::unique_ptr<AM_View_StackElement> root) {
    root_ = std::move(root);
    // The root mustn't be null. From here on nodeChanged of any layer in the tree ends in
    // StackHasChanged.
    root_->setController(this);
}

void AM_View_StackGraphic::setWorkbenchRect(const AM_Rect& rect) {
    if (!root_)
        return;
    // Images keep their bounds, and the rectangle's position is dropped because layers are placed
    // relative to the stack.
    root_->forEachElement([&](AM_View_StackElement& element) {
        if (element.isFolder())
            element.setNodeBounds({0, 0, rect.width, rect.height});
    });
}

std::vector<AM_View_StackElement*> AM_View_StackGraphic::getSelectedElements() const {
    std::vector<AM_View_StackElement*> selected;
    if (root_) {
        root_->forEachElement([&](AM_View_StackElement& element) {
            if (element.isSelected())
                selected.push_back(&element);
        });
    }
    return selected;
}

AM_View_StackElement* AM_View_StackGraphic::getSelectedElement() const {
    const std::vector<AM_View_StackElement*> selected = getSelectedElements();
    return selected.size() == 1 ? selected.front() : nullptr;
}

// Without a root the element is destroyed and nothing is added.
void AM_View_StackGraphic::addElement(std::unique_ptr<AM_View_StackElement> element) {
    if (!root_)
        return;
    // The neighbour is chosen before the element is added, since in an empty root the first child
    // would then be the new element itself. A selected root counts as no selection, as nothing can
    // lie beside it.
    AM_Tree* next = getSelectedElement();
    if (!next || next == root_.get())
        next = root_->getFirstChild();
    AM_View_StackElement& added = *element;
    root_->add(element.release());
    if (next)
        moveBefore(&added, next);
    // Only now, because the old selection decided the place.
    root_->deselectTree();
    added.setSelected(true);
}

int AM_View_StackGraphic::countLayers(int limit) const {
    int count = 0;
    if (root_)
        root_->forEachElement([&count, limit](AM_View_StackElement& element) {
            // This leaves one visit, not the walk; the remaining elements are still passed but no
            // longer counted.
            if (count > limit)
                return;
            ++count;
            // The shown stack gets what is left of the limit. With 250 of 300 counted, a stack of
            // 80 layers stops at 51 and the sum is 301, one more than the limit and never higher.
            // Each level counts at least its root, so even stacks that show each other come to an
            // end.
            if (const auto* stack = dynamic_cast<const AM_View_StackGraphic*>(graphicOf(element)))
                count += stack->countLayers(limit - count);
        });
    return count;
}

bool AM_View_StackGraphic::isTooLarge() {
    const bool isTooLarge = countLayers(mostLayers) > mostLayers;
    // Traced when the state changes, not at each paint.
    if (isTooLarge && !wasTooLarge_)
        AM_STD::trace("ALERT! Stack %s has too many layers to be shown", getName());
    wasTooLarge_ = isTooLarge;
    return isTooLarge;
}

// The 1 is the layer that would show the graphic: 250 layers, that one and a stack of 49 make 300
// and pass, a stack of 50 doesn't. The sum is tested first, so that isPartOf runs only on a
// graphic whose layers are known to be few.
bool AM_View_StackGraphic::mayHold(const AM_Graphic& graphic) const {
    const auto* stack = dynamic_cast<const AM_View_StackGraphic*>(&graphic);
    const int count = countLayers(mostLayers) + 1 + (stack ? stack->countLayers(mostLayers) : 0);
    return count <= mostLayers && !isPartOf(graphic);
}

// Follows every layer of the graphic, so countLayers has to limit them first.
bool AM_View_StackGraphic::isPartOf(const AM_Graphic& graphic) const {
    bool isFound = &graphic == this;
    const auto* other = dynamic_cast<const AM_View_StackGraphic*>(&graphic);
    if (!isFound && other && other->root_) {
        other->root_->forEachElement([&](AM_View_StackElement& element) {
            const AM_Graphic* layer = graphicOf(element);
            isFound = isFound || (layer && isPartOf(*layer));
        });
    }
    return isFound;
}

void AM_View_StackGraphic::paint(AM_Context& context, const AM_Rect& rect,
                                 const AM_PaintOptions& options) {
    auto* folder = dynamic_cast<AM_View_StackFolder*>(root_.get());
    // Only a folder can be composed, so a stack whose root is an image paints nothing.
    if (!folder || folder->isHidden() || rect.isEmpty() || isTooLarge())
        return;
    AM_Context& picture = folder->compose(rect.size(), context.getScale(), options.value);
    // Changing the picture in place is fine, as compose starts from a cleared one each time.
    if (options.opacity < 1.0f)
        picture.applyOpacity(options.opacity);
    picture.drawInto(context, rect);
}

void AM_View_StackGraphic::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* changed = message.as<AM_Message_GraphicChanged>(); changed && root_) {
        // Collected over the whole walk, so a graphic that several layers show is announced once.
        bool isConcerned = false;
        root_->forEachElement([&](AM_View_StackElement& element) {
            isConcerned |= graphicOf(element) == &changed->graphic;
        });
        if (isConcerned && !isTooLarge())
            announceChange();
    }
    AM_Graphic::receiveMessage(sender, message);
}

// ---- Records ----

void AM_View_StackGraphic::writeRecordPass2(std::ostream& script) {
    if (!root_)
        return;
    // Layers count from 1, since setProperty passes id 0 on to the graphic itself.
    int id = 0;
    root_->forEachElement([&](AM_View_StackElement& element) {
        const auto* image = dynamic_cast<AM_View_StackImage*>(&element);
        const AM_Graphic* graphic = image ? image->getGraphic() : nullptr;
        // Has to come before the name is written and before the children name this folder as their
        // parent. Saving can therefore rename folders.
        if (element.isFolder())
            tellFromOuterFolders(element);
        // An image is recorded by its graphic's name, by which beginElement finds the graphic
        // again.
        writeProperty(script, image ? "Image" : "Folder", ++id,
                      graphic ? graphic->getName() : element.getName());
        if (element.getParent())
            writeProperty(script, "Parent", id, element.getParent()->getName());
        const auto [x, y, width, height] = element.getNodeBounds();
        writeProperty(script, "Bounds", id,
                      AM_STD::toText("%.2f %.2f %.2f %.2f", x, y, width, height));
        if (element.isHidden())
            writeProperty(script, "Hidden", id, "YES");
        element.getPropertyDescriptions().forEachChanged(
            [&](std::string_view name, std::string_view text) {
                writeProperty(script, name, id, text);
            });
    });
}

// Lines of a layer must follow the one that begins it. Folder and Image begin a layer only with a
// new id; under the current id they are read like any other property.
void AM_View_StackGraphic::setProperty(std::string_view name, int id, std::string_view value) {
    if (id == 0) {
        AM_Graphic::setProperty(name, id, value);
    } else if (id != lastId_ && (name == "Folder" || name == "Image")) {
        beginElement(name, id, value);
    } else if (!current_) {
        AM_STD::trace("ALERT, starting properties without object created");
    } else if (id != lastId_) {
        // Also met by the lines of a refused layer: lastId_ still belongs to the one before, so
        // they are skipped instead of changing that one.
        AM_STD::trace("creating->createID %d != inID %d", lastId_, id);
    } else if (name == "Parent") {
        readParent(value);
    } else if (name == "Hidden") {
        current_->setHidden(value == "YES");
    } else if (AM_Rect bounds; name == "Bounds") {
        AM_STD::SScanf(value, "%f %f %f %f", &bounds.x, &bounds.y, &bounds.width, &bounds.height);
        // Otherwise the layer keeps the bounds that it had.
        if (bounds.position().isFinite() && bounds.size().isFinite())
            current_->setNodeBounds(bounds);
    } else {
        current_->getPropertyDescriptions().read(name, value);
    }
}

void AM_View_StackGraphic::beginElement(std::string_view kind, int id, std::string_view name) {
    // A layer still waiting for its parent blocks all that follow.
    if (unplaced_) {
        AM_STD::trace("ALERT! Stack Element %s has no Parent", unplaced_->getName());
        return;
    }
    // The new layer would be number 301 at the latest here, counting those of shown stacks.
    if (countLayers(mostLayers) >= mostLayers) {
        AM_STD::trace("ALERT! Stack %s has too many layers", getName());
        return;
    }
    if (kind == "Folder") {
        unplaced_ = std::make_unique<AM_View_StackFolder>();
    } else {
        auto image = std::make_unique<AM_View_StackImage>();
        AM_Graphic* graphic = getOwner() ? getOwner()->findGraphic(name) : nullptr;
        // A graphic that is missing or refused leaves an empty image, so the layer still keeps its
        // place, name and settings.
        if (graphic && !mayHold(*graphic))
            AM_STD::trace("ALERT! Stack %s can't hold %s", getName(), name);
        else
            image->setGraphic(graphic);
        unplaced_ = std::move(image);
    }
    // After setGraphic, which gives the layer the graphic's name.
    unplaced_->rename(name);
    lastId_ = id;
    current_ = unplaced_.get();
    // The first layer becomes the root and needs no Parent. A waiting layer thus implies that
    // there is a root, which readParent relies on.
    if (!root_) {
        setRootElement(std::move(unplaced_));
        lastPlaced_ = current_;
    }
}

// Layers may bear equal names. They are written depth first, so the parent is looked for among the
// ancestors of the layer before.
void AM_View_StackGraphic::readParent(std::string_view name) {
    // The root and a layer that has its parent already ignore a further Parent line.
    if (!unplaced_)
        return;
    // After Stack, Drums and Kick, with Kick inside Drums, a layer with the parent Stack climbs
    // from Kick past Drums to Stack. Of two folders called Drums the one around the last layer is
    // taken.
    AM_ViewNode* parent = lastPlaced_;
    while (parent && !(parent->isFolder() && parent->getName() == name))
        parent = parent->getParentNode();
    if (!parent)
        parent = static_cast<AM_ViewNode*>(root_->findChild(name));
    // A parent at depth 15 is the deepest accepted, which puts the new layer at 16. A refused
    // layer stays unplaced.
    if (!parent || depthOf(*parent) >= deepestLayer) {
        AM_STD::trace("ALERT! Stack Element %s Parent %s without Stack", current_->getName(), name);
        return;
    }
    // The tree owns the layer from here on; current_ still points to it for the lines to come.
    parent->add(unplaced_.release());
    lastPlaced_ = current_;
}

// ---- Adjustments ----

AM_View_StackAdjustment::AM_View_StackAdjustment(iView_Owner* owner, int themeIndex,
                                                 std::string_view displayName)
    : AM_Graphic(owner, themeIndex) {
    setName(AM_STD::toText("%s %d", displayName, getObjectId()));
}

// While a folder is composed, the context holds the layers painted so far, so the blur reaches
// those beneath in the same folder, not those above or outside. Rectangle and options have no
// influence.
void AM_View_StackBlur::paint(AM_Context& context, const AM_Rect&, const AM_PaintOptions&) {
    // A blur of 50 gives 0.5 in all four directions.
    const float strength = std::clamp(blur_ * 0.01f, 0.0f, 1.0f);
    context.directionalBlur({strength, strength, strength, strength});
}

AM_Properties AM_View_StackBlur::getPropertyDescriptions() {
    return AM_Graphic::getPropertyDescriptions() + AM_Properties{{"Blur", blur_, 0, 100, 0, 1}};
}

void AM_View_StackHSV::paint(AM_Context& context, const AM_Rect&, const AM_PaintOptions&) {
    // Hue is passed in degrees, the others as fractions: a saturation of -50 becomes -0.5.
    context.adjustHueSaturationValue(shift_.hue, shift_.saturation * 0.01f, shift_.value * 0.01f);
}

AM_Properties AM_View_StackHSV::getPropertyDescriptions() {
    return {
        {"Hue", shift_.hue, -180, 180, 0, 1},
        {"Saturation", shift_.saturation, -100, 100, 0, 1},
        {"Value", shift_.value, -100, 100, 0, 1},
    };
}
