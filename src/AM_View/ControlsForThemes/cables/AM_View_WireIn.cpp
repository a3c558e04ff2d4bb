// The destination plug's parameter, its place among the others, and the picture of its cable.
#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/cables/AM_WireEdit.h"
#include "AM_View/ControlsForThemes/cables/AM_WireRegistry.h"
#include "AM_View/ControlsForThemes/cables/WireCacheUpdater.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

// In the order of the enum Port.
constexpr AM_PortDescriptor wireInPorts[] = {{"Wire Param", PortKind::integer},
                                             {"WireSeqText", PortKind::text},
                                             {"WireColourText", PortKind::text}};
constexpr std::string_view wireInColours[] = {"Ring", "Inner", "Outer", "Wire"};

// The long names of the parameters that a boss binds by itself.
constexpr std::pair<AM_View_WireIn::Port, std::string_view> wireTextParameters[] = {
    {AM_View_WireIn::sequencePort, "WireSequence"}, {AM_View_WireIn::colourPort, "WireColorMap"}};

using WireInList = std::vector<AM_View_WireIn*>;

}  // namespace

const AM_ControlType AM_View_WireIn::type = AM_ControlType::of<AM_View_WireIn>("Wire In", plugSize);

AM_View_WireIn::AM_View_WireIn(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_WirePlug(viewMan, bounds, type) {
    // The timer matters here: timer() reads the chains again and swaps in the finished picture of
    // the cable.
    setupPortsAndResources({.ports = wireInPorts,
                            .colours = wireInColours,
                            .graphics = plugGraphics,
                            .flags = ControlFlag::timer});
}

AM_View_WireIn::~AM_View_WireIn() = default;

// ---- The connection ----

void AM_View_WireIn::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_View_WirePlug::connectParameterPort(port, parameter);
    if (port != wirePort)
        return;
    // Without a parameter the list is empty, so that findSource() ends up with no source.
    sourceNames_ = getParamInfo() ? viewInterface().buildValueNameList(*getParamInfo(),
                                                                       AM_ValueToString::OwnNames)
                                  : std::vector<ValueName>();
    findSource();
}

// Only marks the boss; its next timer() does the reading, once for however many values came in
// between.
void AM_View_WireIn::setParameterValue(int port, const AM_PortValue& value) {
    AM_View_WirePlug::setParameterValue(port, value);
    if (port == wirePort)
        findSource();
    // Values and texts come in any order, so the chains are read when all have arrived.
    if (boss_)
        boss_->isResequencePending_ = true;
}

// Turns the value into a place in sourceNames_, which starts at the minimum: with a minimum of -2,
// the value 1 is the name at index 3. Zero means unplugged, even where the list has a name for it.
// A value outside the list counts as unplugged too.
void AM_View_WireIn::findSource() {
    const int value = roundToInt(getValue());
    const int index = value - roundToInt(getMinValue());
    const bool isPlugged = value != 0 && index >= 0 && index < std::ssize(sourceNames_);
    source_ = isPlugged ? viewMan().tree().findControl<AM_View_WireOut>(
                              nameOfSourcePlug(sourceNames_[index].text))
                        : nullptr;
    // A cable that is plugged in again later must not fall back into its old chain. After a change
    // straight to another source proxy_ stays set, and getProxy() hides it while the two plugs
    // differ in source.
    if (!source_)
        proxy_.reset();
    updateWire();
}

// The way back from findSource(): with a minimum of -2, a match at index 3 gives 1. The first
// match counts.
std::optional<float> AM_View_WireIn::findValueOfSource(std::string_view plugName) const {
    const auto found = std::ranges::find_if(sourceNames_, [&](const ValueName& name) {
        return nameOfSourcePlug(name.text) == plugName;
    });
    if (found == sourceNames_.end())
        return std::nullopt;
    return getMinValue() + static_cast<float>(found - sourceNames_.begin());
}

// A null list sends buildSourceMenu() to the plain names. A maximum of 10 still gives null, 11
// gives the grouped list.
const ValueNameList* AM_View_WireIn::getValueNameList(int port) const {
    constexpr float fewSources = 10.0f;
    const ParamInfo* parameter = port == wirePort ? getParamInfo() : nullptr;
    return parameter && parameter->hasFlag(ParamFlag::sourceSelector) &&
                   parameter->maxValue > fewSources
               ? viewMan().registry().findNameList("ModulationMenu")
               : nullptr;
}

AM_View_WireIn* AM_View_WireIn::getProxy() const {
    return source_ && proxy_ && proxy_->getSource() == getSource() ? proxy_.get() : nullptr;
}

void AM_View_WireIn::setProxy(AM_View_WireIn* proxy) {
    // Follows the raw links, not getProxy(), so that links hidden for now count as well. If B
    // hangs from A, then A.setProxy(B) gets from B to A and leaves A as it was. The walk ends
    // because no circle is ever let in. Null skips it and clears the link.
    for (const AM_View_WireIn* link = proxy; link; link = link->proxy_) {
        if (link == this)
            return;
    }
    proxy_ = proxy;
}

// ---- Properties and preferences ----

AM_Properties AM_View_WireIn::getPropertyDescriptions() {
    // These values are shared by all cables, so one plug's change reaches the others when their
    // updateWire() compares the lighting with that of their job.
    constexpr AM_WireLighting usual;
    return {
        {"AmbientLightOffset", lighting_.ambient, 0, 1, usual.ambient, 0.01f},
        {"Roundness", lighting_.roundness, 0, 1, usual.roundness, 0.01f},
        {"LightNShadow", lighting_.lightAndShadow, 0, 1, usual.lightAndShadow, 0.01f},
        {"HighLight", lighting_.highlight, 0, 1, usual.highlight, 0.01f},
    };
}

// The cable's colour is dealt anew whenever a skin opens, so it is no part of the skin.
void AM_View_WireIn::outputControl(std::ostream& script) {
    // Taken out while the base class writes the script, then put back. storeColour() does it,
    // since applyColour() ignores this slot on a plug without a source.
    AM_Colour* const dealt = getColour(wireColourSlot());
    storeColour(nullptr, wireColourSlot());
    AM_View_WirePlug::outputControl(script);
    storeColour(dealt, wireColourSlot());
}

// Both wire properties edit the connection and close an undo step here. Other names return early
// and leave that to their own handling.
void AM_View_WireIn::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == "WireUp!") {
        AM_WireEdit(*this).connect(*this, value);
    } else if (name == "WireColor") {
        // Starts from the present index, which remains if the text holds no number.
        int32_t index = getColourIndex();
        AM_STD::SScanf(std::string(value), "%d", &index);
        AM_WireEdit(*this).recolour(*this, index);
    } else {
        return AM_View_WirePlug::setProperty(name, id, value);
    }
    viewMan().history().commitUndoStep();
}

// Each new cable is dealt a colour, so without one there is nothing to choose for.
void AM_View_WireIn::applyColour(AM_Colour* colour, int slot) {
    if (source_ || slot != wireColourSlot())
        AM_View_WirePlug::applyColour(colour, slot);
}

void AM_View_WireIn::collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) {
    descriptors.insert(descriptors.end(), {&weightPreference, &transparencyPreference});
}

// Looks at neither argument, which is why receiveMessage() can pass empty ones.
void AM_View_WireIn::preferenceChanged(std::string_view, std::string_view) {
    readStylePreferences();
    updateWire();
}

// ---- Among the other plugs ----

std::vector<AM_View_WireIn*> AM_View_WireIn::collectPlugs(AM_ViewControl& asker) {
    // Each plug adds itself to this local list in receiveMessage(), so the message has to be
    // delivered before sendMessage() returns.
    WireInList plugs;
    asker.viewMan().sendMessage(AM_TYPE_ViewControl, AM_Message_RegisterWire{plugs});
    return plugs;
}

void AM_View_WireIn::receiveMessage(AM_Object* sender, AM_Message message) {
    AM_View_WirePlug::receiveMessage(sender, message);
    if (message.is<AM_Message_ViewInitialized>())
        viewInitialized();
    else if (const auto* list = message.as<AM_Message_RegisterWire>(); list && !isDisposed())
        list->plugs.push_back(this);
    else if (message.is<AM_Message_WireStyleChanged>())
        preferenceChanged({}, {});
    else if (message.is<AM_Message_StopWirePainter>())
        stopCacheUpdater();
}

void AM_View_WireIn::viewInitialized() {
    setColourIndex(takeNextColourIndex());
    // An earlier search may have come before the source plug was there.
    findSource();
    if (!source_ && getValue() != 0.0f)
        AM_STD::trace("oopsie, still no Wiresource: %s - %s", getName(),
                      formatValueString(viewInterface().getValueStringWithUnit(
                          static_cast<int>(getParamInfo()->ParamID))));

    // Only the first plug binds the texts, and only if no plug has them yet. The boss is looked up
    // again afterwards, since binding may just have made this plug the boss. A plug that gets here
    // before the first one has bound them finds no boss.
    const WireInList plugs = collectPlugs(*this);
    const auto numBosses = std::ranges::count_if(plugs, &AM_View_WireIn::isBoss);
    if (!plugs.empty() && plugs.front() == this && numBosses == 0)
        bindWireTexts();
    const auto boss = std::ranges::find_if(plugs, &AM_View_WireIn::isBoss);
    boss_ = boss != plugs.end() ? *boss : nullptr;
    if (boss_ == this && numBosses > 1)
        AM_STD::trace("ALERT: Multiple Wirebosses!");
    if (boss_)
        boss_->isResequencePending_ = true;
}

// In an engine without them, chains and colours last as long as the editor.
void AM_View_WireIn::bindWireTexts() {
    for (int index = 0; index < viewInterface().getNumInternalParameters(); ++index) {
        const ParamInfo* parameter = viewInterface().getParamInfo(index);
        for (const auto& [port, name] : wireTextParameters) {
            if (name == parameter->longName)
                connectParameterPort(port, parameter);
        }
    }
}

// Plugs move, appear and vanish with their panes; comparing on every tick finds it all.
void AM_View_WireIn::timer() {
    // The flag is cleared before the call, so a request made during it holds for the next tick.
    if (std::exchange(isResequencePending_, false))
        AM_WireRegistry(*this).reSequenceWires();
    updateWire();
    // The updater finishes the job in its own time. Until this tick sees it done, drawOverlay()
    // shows the plain cable.
    if (job_ && !isImageShown_ && job_->isDone) {
        isImageShown_ = true;
        invalidateWire();
    }
}

// ---- The cable ----

void AM_View_WireIn::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    // The base class goes first, as describeCable() asks isVisible().
    AM_View_WirePlug::setVisibleForLayer(visible, layers, asked);
    updateWire();
}

// Gives the two ends of the cable, or nothing if none is to be seen. A chained cable starts at its
// proxy, but at the source while the proxy is hidden. During a clone drag this cable stays in
// place, since the source plug handles the new one.
std::optional<AM_View_WirePlug::Cable> AM_View_WireIn::describeCable() const {
    if (!isVisible())
        return std::nullopt;
    // Comes before the test for a source, which a loose cable does not have yet.
    if (drag_ == Drag::looseEnd)
        return makeCable(getCentre(), pointer_);
    if (!source_ || !source_->isVisible())
        return std::nullopt;
    const AM_ViewControl* start = getProxy();
    if (!start || !start->isVisible())
        start = source_;
    return makeCable(start->getBounds().centre(),
                     drag_ == Drag::pluggedEnd ? pointer_ : getCentre());
}

// Cheap enough for every tick: a new picture is ordered only if the cable, the lighting or the
// scale has changed, or there is no job. Shading is left out during a drag and for weights other
// than natural, and the updater is then let go.
void AM_View_WireIn::updateWire() {
    const bool hasChanged = showCable(describeCable());
    const bool isShaded =
        getCable() && getStyle().weight == AM_WireStyle::Weight::natural && drag_ == Drag::none;
    if (!isShaded)
        stopCacheUpdater();
    else if (hasChanged || !job_ || job_->lighting != lighting_ ||
             job_->scale != viewMan().getScale())
        startCacheUpdater();
}

void AM_View_WireIn::startCacheUpdater() {
    if (!cacheUpdater_)
        cacheUpdater_ = WireCacheUpdater::acquire();
    // The flag must fall before job_ is replaced: drawOverlay() takes the image from job_ whenever
    // it is set, and the new job has none yet.
    if (std::exchange(isImageShown_, false))
        invalidateWire();
    // A new job each time, as the updater may still be at work on the last one, which it was
    // handed as a shared pointer.
    job_ = std::make_shared<WirePaintJob>();
    job_->points.assign(getWirePoints().begin(), getWirePoints().end());
    job_->colour = getCable()->colour;
    job_->style = getStyle();
    job_->lighting = lighting_;
    job_->scale = viewMan().getScale();
    // Cut to the root control first, while both are in logical units, and only then scaled to
    // pixels.
    job_->area =
        AM_PixelRect::enclosing(copyBounds()
                                    .intersected(viewMan().tree().getRootControl()->getBounds())
                                    .scaled(job_->scale));
    cacheUpdater_->queue(job_);
}

// Safe to call with nothing running. With job_ empty, the next updateWire() starts over if the
// cable is still to be shaded.
void AM_View_WireIn::stopCacheUpdater() {
    if (std::exchange(isImageShown_, false))
        invalidateWire();
    job_.reset();
    cacheUpdater_.reset();
}

void AM_View_WireIn::drawOverlay(AM_Context& context, const AM_Rect& clip) {
    if (isImageShown_)
        job_->image.drawInto(context, job_->getCorner());
    else
        AM_View_WirePlug::drawOverlay(context, clip);
}

// With more than its ends.
bool AM_View_WireIn::passesNear(vec2 point) const {
    constexpr float reach = 20.0f;
    const AM_PathView points = getWirePoints();
    // Leaves out the first and the last segment: of six points, those from 1 to 2, 2 to 3 and 3 to
    // 4 are tested. Fewer than four points give false. Adding to the index avoids size() - 2,
    // which would wrap around on an empty path.
    for (std::size_t index = 1; index + 2 < points.size(); ++index) {
        if (pointToSegmentOffset(point, points[index], points[index + 1]).length() < reach)
            return true;
    }
    return false;
}

// A cable that hangs across a plug lies over the end that is pushed into it.
void AM_View_WireIn::wiresChanged(std::vector<AM_ViewControl*>& overlays,
                                  std::vector<AM_ControlRef<>>&, bool added, bool passOn) {
    const AM_PathView own = getWirePoints();
    // An empty path has no front() or back() to test.
    if (!added || passOn || own.empty())
        return;
    for (AM_ViewControl* overlay : overlays) {
        auto* other = dynamic_cast<AM_View_WireIn*>(overlay);
        if (other && other != this &&
            (other->passesNear(own.front()) || other->passesNear(own.back()))) {
            other->invalidateWire();
            // Raises the first such cable in the list and leaves the loop, so overlays is not
            // walked any further after setOverlay().
            return viewMan().painter().setOverlay(*other, true, true);
        }
    }
}
