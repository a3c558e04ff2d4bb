// Everything that the GUI manager finds by name: controls, their types, colours and graphics.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

namespace {

// What skins may name, for all editors of the process. Guarded by the lock of AM_EditorScope.
struct AM_View_ControlsRegistrar {
    // The list is built on the first call and lives until the process ends; forgetTypes() empties
    // it by assigning a fresh object, so the reference returned here stays valid.
    static AM_View_ControlsRegistrar& getInstance() {
        static AM_View_ControlsRegistrar registrar;
        return registrar;
    }

    // Rows point at their types without owning them, in the order of registration.
    // registerControlType() keeps the names unique.
    std::vector<AM_ControlTableRow> controlTypes;
    // Not owned either. registerValueToString() lets each key in once.
    std::vector<const AM_ValueToString::Converter*> converters;
};

// The caller keeps the earlier entry and drops the new one; "what" names the kind of entry, not
// the entry itself.
void warnOfSecondRegistration(const char* what) {
    AM_STD::trace(
        "warning: %s already registered (call will be ignored. This might be ok, if multiple ui "
        "instances are initialized)",
        what);
}

// Makes the node the first of a chain, or its last.
template <typename Node>
Node& appendToChain(std::unique_ptr<Node>& first, std::unique_ptr<Node> node) {
    // Taken before the pointer is given away: after release() or the move, node is null, while the
    // object itself stays where it is.
    Node& appended = *node;
    if (first)
        first->appendSibling(node.release());
    else
        first = std::move(node);
    return appended;
}

}  // namespace

// Defined in this source because destroying the unique_ptr members needs the complete types
// AM_Colour and AM_Graphic, whose headers are included above.
AM_ViewMan::Registry::Registry() = default;
AM_ViewMan::Registry::~Registry() = default;

// Only the lists are emptied. The types and converters they point at are not deleted, and their
// names can be registered again afterwards.
void AM_ViewMan::Registry::forgetTypes() {
    AM_View_ControlsRegistrar::getInstance() = {};
}

AM_RootView* AM_ViewMan::getRootView() const {
    return registry_->rootView;
}

// There is no early return, because a later root lies above an earlier one: if the first and the
// third of three roots are hit, the third one's control is the answer.
AM_ViewControl* AM_ViewMan::findControlAt(vec2 point) const {
    AM_ViewControl* topmost = nullptr;
    for (AM_ViewControl& root : AM_Siblings<AM_ViewControl>(rootControl_)) {
        if (AM_ViewControl* hit = root.getControlInPoint(point))
            topmost = hit;
    }
    return topmost;
}

// The cast is unchecked, so whatever findByName() can reach from the first root has to be an
// AM_ViewControl. Null without roots or without a match.
AM_ViewControl* AM_ViewMan::findControl(std::string_view name) const {
    return rootControl_ ? static_cast<AM_ViewControl*>(rootControl_->findByName(name)) : nullptr;
}

// The parent only decides whether the control is a root; linking it below that parent is not done
// here.
void AM_ViewMan::registerControl(AM_ViewControl& control, AM_ViewControl* parent) {
    if (control.getHost() != getHost())
        control.setHost(getHost());
    // The first control without a parent becomes rootControl_, and later ones join its sibling
    // chain, which findControlAt() walks.
    if (!parent && rootControl_)
        rootControl_->appendSibling(&control);
    else if (!parent)
        rootControl_ = &control;
    // A later control with this flag takes the grabber's place from an earlier one.
    if (control.queryExtraFlag())
        keys_->grabber = &control;
    // Also for a plain control, whose parts may want ticks or info lines.
    invalidateTimerChain();
    displays_->isChainStale = true;
}

// Most of the manager's references empty themselves.
void AM_ViewMan::forgetControl(AM_ViewControl& control) {
    // Any other control, be it a later root or one deeper in the tree, leaves rootControl_ as it
    // is.
    if (rootControl_ == &control)
        rootControl_ = nullptr;
    if (pointer_->active == &control) {  // one that is kept for undo gets no more keys
        pointer_->active.reset();
        pointer_->isTracking = false;
    }
    // The overlays are kept as plain pointers, which do not empty themselves, so the control has
    // to be taken out before it goes.
    removeOverlay(control);
    // Or-ed in, so that forgetting a plain control cannot clear a mark that an earlier change has
    // set.
    displays_->isChainStale |= control.hasTypeFlag(ControlFlag::display);
}

// Types are told apart by name alone, and the first one wins. Its address is kept, so the type has
// to live until forgetTypes().
void AM_ViewMan::registerControlType(const AM_ControlType& type, AM_ControlCategory category) {
    if (findControlType(type.name))
        warnOfSecondRegistration("control type");
    else
        AM_View_ControlsRegistrar::getInstance().controlTypes.push_back({&type, category});
}

// A copy, so the caller's list does not change when more types are registered; the types it points
// at are the shared ones.
std::vector<AM_ControlTableRow> AM_ViewMan::getControlTypeList() {
    return AM_View_ControlsRegistrar::getInstance().controlTypes;
}

// A linear search for the exact name. Null means unknown, which registerControlType() also uses as
// its test for duplicates.
const AM_ControlType* AM_ViewMan::findControlType(std::string_view typeName) {
    for (const AM_ControlTableRow& row : AM_View_ControlsRegistrar::getInstance().controlTypes) {
        if (row.type->name == typeName)
            return row.type;
    }
    return nullptr;
}

// Null for an unknown type. Without bounds the control starts at 0, 0 in the type's default size:
// 40 by 20 gives {0, 0, 40, 20}.
std::unique_ptr<AM_ViewControl> AM_ViewMan::createControlOfType(std::string_view typeName,
                                                                std::optional<AM_Rect> bounds) {
    const AM_ControlType* type = findControlType(typeName);
    if (!type) {
        AM_STD::trace("WARNING:  NO SUCH CONTROL TYPE INFO KNOWN: %s", typeName);
        return nullptr;
    }
    return type->create(*this,
                        bounds.value_or(AM_Rect{0, 0, type->defaultSize.x, type->defaultSize.y}));
}

// The host is set before the colour joins the chain, which then owns it. Names are not checked for
// duplicates here, unlike those of control types.
AM_Colour& AM_ViewMan::registerColour(std::unique_ptr<AM_Colour> colour) {
    colour->setHost(getHost());
    return appendToChain(registry_->colours, std::move(colour));
}

// Null both when no colour is registered yet and when none has the name.
AM_Colour* AM_ViewMan::findColour(std::string_view name) {
    AM_Colour* root = getColourRoot();
    return root ? static_cast<AM_Colour*>(root->findByName(name)) : nullptr;
}

AM_Colour* AM_ViewMan::getColourRoot() const {
    return registry_->colours.get();
}

AM_Graphic& AM_ViewMan::registerGraphic(std::unique_ptr<AM_Graphic> graphic) {
    graphic->setHost(getHost());
    return appendToChain(registry_->graphics, std::move(graphic));
}

AM_Graphic* AM_ViewMan::findGraphic(std::string_view name) const {
    AM_Graphic* graphic = findGraphicInTheme(name, skinState_);
    // Theme 0 is the fallback: with skinState_ 2, a name missing from theme 2 is looked up in
    // theme 0. With skinState_ 0 a second search would only repeat the first.
    return graphic || skinState_ == 0 ? graphic : findGraphicInTheme(name, 0);
}

AM_Graphic* AM_ViewMan::findGraphicInTheme(std::string_view name, uint32_t theme) const {
    AM_Graphic* root = getGraphicsRoot();
    return root ? root->findChild(name, static_cast<int>(theme)) : nullptr;
}

AM_Graphic* AM_ViewMan::getGraphicsRoot() const {
    return registry_->graphics.get();
}

// Only the first graphic of the chain is called; without graphics nothing happens.
void AM_ViewMan::setLedValue(float value) {
    if (AM_Graphic* root = getGraphicsRoot())
        root->setLevel(value);
}

// The key decides what is a duplicate. The converter is kept by address and has to outlive its
// entry.
void AM_ViewMan::registerValueToString(const AM_ValueToString::Converter& converter) {
    if (findValueToString(converter.key()))
        warnOfSecondRegistration("ValueToStringObject");
    else
        AM_View_ControlsRegistrar::getInstance().converters.push_back(&converter);
}

// Searches the list of the whole process, so a converter registered through one manager is found
// through the others too.
const AM_ValueToString::Converter* AM_ViewMan::findValueToString(std::string_view name) const {
    for (const auto* converter : AM_View_ControlsRegistrar::getInstance().converters) {
        if (converter->key() == name)
            return converter;
    }
    return nullptr;
}

std::vector<const AM_ValueToString::Converter*> AM_ViewMan::getValueToStrings() const {
    return AM_View_ControlsRegistrar::getInstance().converters;
}

const AM_MenuRegistry::Entry* AM_ViewMan::findNameList(std::string_view listKey) const {
    return AM_MenuRegistry::findMenu(listKey, getProductKey());
}

void AM_ViewMan::setActiveLayerName(std::string_view name) {
    if (!rootControl_)
        return;
    // The layer comes by value because the message takes a writable pointer, so each announcement
    // passes a buffer of its own.
    const auto announce = [this](std::string layer, bool isEntered) {
        rootControl_->sendMessage(AM_TYPE_ViewControl, AM_Message_ShowLayerByName, isEntered,
                                  layer.data());
    };
    // Cut before the comparison below, so that an overlong name given twice equals its stored,
    // shortened form.
    const std::string entered(AM_STD::cutAtCharacter(name, AM_GuiObject::maximumNameLength));
    // Going from "A" to "B" announces that A is left, stores B, then announces that B is entered.
    // Setting "B" again announces only the entering.
    if (const std::string left = registry_->activeLayerName; !left.empty() && left != entered)
        announce(left, false);
    registry_->activeLayerName = entered;
    announce(entered, true);
}

void AM_ViewMan::setMissingResourcesPane(AM_ViewControl* pane) {
    registry_->missingResourcesPane = pane;
}

bool AM_ViewMan::isShowingMissingResources() const {
    return registry_->missingResourcesPane != nullptr;
}

// A missing preset list counts as a scan still running, so callers wait until the module exists
// and its database is ready.
bool AM_ViewMan::isPresetScanRunning() const {
    const iPresetList* list = viewInterface_.findModule(mainPresetListName);
    return !list || !list->isDatabaseReady();
}

const AM_Tags::Description* AM_ViewMan::getPresetsModuleData() const {
    const iPresetList* list = viewInterface_.findModule(mainPresetListName);
    return list ? list->getTagDescription() : nullptr;
}
