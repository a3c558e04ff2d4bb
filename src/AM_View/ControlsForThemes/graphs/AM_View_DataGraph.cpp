// The data graph's ports and properties, and the frames of its picture.
#include "AM_View/ControlsForThemes/graphs/AM_View_DataGraph.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_PixelMath.h"
#include "AM_View/manager/AM_ViewMan.h"

namespace {

// The place of an entry is its port number, so the order has to match the Port enum.
constexpr AM_PortDescriptor dataGraphPorts[] = {
    {"DataGraph Value", PortKind::bytes}, {"Oscilloscope", PortKind::bytes},
    {"DoUpdate", PortKind::meter},        {"Plain Spectrum", PortKind::complex},
    {"Blur", PortKind::continuous},       {"Meter Value (On)", PortKind::meter},
    {"Points", PortKind::points},         {"Meter Value (Off)", PortKind::meter},
    {"ScopeSource1", PortKind::integer},  {"ScopeSource2", PortKind::integer},
    {"ScopeSource3", PortKind::integer},  {"ScopeSource4", PortKind::integer},
    {"Wheel", PortKind::continuous},      {"Grid Y Level", PortKind::integer},
    {"Sample Path", PortKind::text},
};
// In the order of the ColourSlot enum, which serves as the index.
constexpr std::string_view dataGraphColours[] = {"Background", "Border", "Value",  "Value2",
                                                 "Marks",      "Grid",   "Value3", "Value4"};
constexpr std::string_view labelPositionNames[] = {"left", "center", "right"};

// The order also ranks them: when the shown port loses its parameter, the first one here that is
// still connected takes over.
constexpr AM_View_DataGraph::Port shownPorts[] = {
    AM_View_DataGraph::curvesPort, AM_View_DataGraph::scopePort, AM_View_DataGraph::spectrumPort,
    AM_View_DataGraph::pointsPort};
constexpr int keepAliveTicks = 3;

// Unlike the context's blend mode, it also shows where the picture is transparent.
void screenGraphLayer(const AM_PixelView& layer, const AM_PixelView& picture) {
    // Brightens without overflowing: 0 changes nothing, 255 stays 255, and 128 over 128 gives 192.
    const auto screen = [](int first, int second) { return first + second - first * second / 255; };
    const AM_Pixel* source = layer.pixels;
    for (AM_Pixel& pixel : std::span(picture.pixels, picture.row(picture.height))) {
        // The source moves on even for pixels that are skipped, so layer and picture must have the
        // same size and row layout.
        if (const AM_PixelMath::Channels top = AM_PixelMath::unpack(*source++); top.alpha > 0) {
            const AM_PixelMath::Channels old = AM_PixelMath::unpack(pixel);
            pixel = AM_PixelMath::pack(screen(old.blue, top.blue), screen(old.green, top.green),
                                       screen(old.red, top.red), screen(old.alpha, top.alpha));
        }
    }
}

}  // namespace

const AM_ControlType AM_View_DataGraph::type =
    AM_ControlType::of<AM_View_DataGraph>("DataGraph", {200, 100});

AM_View_DataGraph::AM_View_DataGraph(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_GraphControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = dataGraphPorts,
                            .colours = dataGraphColours,
                            .graphics = graphGraphics,
                            .flags = ControlFlag::timer});
    // style_ starts out zeroed; this gives its members the defaults of the table below, before
    // anything is drawn with them.
    styleProperties().reset();
}

// Each entry is tied to a member of style_ and carries its limits and default. The constructor and
// getPropertyDescriptions share the table, so a new style member needs its entry only here.
AM_Properties AM_View_DataGraph::styleProperties() {
    AM_GraphPathStyle& path = style_.path;
    return {
        {"min dB", style_.lowestLevel, -100, 10, -24, 1},
        {"range dB", style_.levelRange, 6, 120, 48, 1},
        {"Line Width Graph", path.lineWidth, 0.5f, 5, 1, 0.1f},
        {"Line Width Normal", path.penSize, 0.5f, 5, 1, 0.1f},
        {"Line Width Thick", style_.thickLineWidth, 0.5f, 5, 1, 0.1f},
        {"Redraws before Standby", style_.redrawsBeforeStandby, 1, 100, 5},
        {"PolygonLine", path.form, 0, 5, 0},
        {"OffsetFunction", path.offsetFunction, 0, 5, 0},
        {"OffsetFunctionDepth", path.offsetDepth, 0, 100, 0, 1},
        {"Poly Xoff", path.edgeOffset.x, -10, 10, 0, 0.05f},
        {"Poly Yoff", path.edgeOffset.y, 0.5f, 10, 1.2f, 0.05f},
        {"AverageFactor", path.averageFactor, 1, 20, 7, 0.1f},
        {"xResolution", path.columnWidth, 0.1f, 1, 0.1f, 0.1f},
        {"Label Position", style_.labelPosition, labelPositionNames, AM_TextAlignment::left},
        {"hexagonClip", style_.hexagonClip, 0, 50, 0, 0.1f},
        {"Glow Function", style_.glowFunction, 0, 1, 0},
        {"Screen", style_.screens, 0, 1, 0},
        {"Point Threshold", path.pointThreshold, 1, 50, 5, 0.1f},
        {"Point Radius", style_.pointRadius, 1, 10, 2.5f, 0.1f},
    };
}

AM_Properties AM_View_DataGraph::getPropertyDescriptions() {
    return AM_GraphControl::getPropertyDescriptions() + styleProperties();
}

bool AM_View_DataGraph::isProductOneOf(std::initializer_list<std::string_view> names) const {
    return std::ranges::count(names, viewMan().getProcessDescription().productName) > 0;
}

// The product picks the default mode, and whether an oscilloscope is connected picks the entry
// within that set. The sets are static, so the returned reference outlives the call.
const PreferenceDescriptor& AM_View_DataGraph::getModePreference() const {
    static constexpr ModePreferences glowing = makeModePreferences("DataGraph", "glow");
    static constexpr ModePreferences fast = makeModePreferences("DataGraph", "fast");
    const ModePreferences& own = isProductOneOf({"Stellin3", "Stellinette3"}) ? fast : glowing;
    return own[getParamInfo(scopePort) != nullptr];
}

void AM_View_DataGraph::connectParameterPort(int port, const ParamInfo* parameter) {
    // For a spectrum the parameter's maximum has to equal the size of the record. A mismatch
    // returns before the base class hears of it, which leaves the earlier connection and the shown
    // port untouched.
    if (port == spectrumPort && parameter && parameter->maxValue != sizeof(SpectrumRecord)) {
        AM_STD::trace("AM_View_DataGraph::connectParameterPort %s Param 3 / %s is wrong type",
                      getName(), parameter->longName);
        return;
    }
    AM_GraphControl::connectParameterPort(port, parameter);
    if (std::ranges::count(shownPorts, port) == 0)
        return;

    const auto bound =
        std::ranges::find_if(shownPorts, [&](Port any) { return getParamInfo(any); });
    // Asks the base class what is really connected now, rather than relying on the argument. A new
    // connection is shown at once; otherwise the shown port changes only if it has lost its own
    // parameter. With curves and a scope connected, disconnecting a shown scope brings the curves
    // back.
    if (parameter && getParamInfo(port) == parameter)
        shownPort_ = static_cast<Port>(port);
    else if (shownPort_ && !getParamInfo(*shownPort_))
        shownPort_ = bound != std::end(shownPorts) ? std::optional(*bound) : std::nullopt;
    invalidate();
}

// ---- When a frame is due ----

bool AM_View_DataGraph::followMeter(int port, float& position) {
    constexpr float smallestChange = 0.00001f;
    const ParamInfo* meter = getParamInfo(port);
    const float now =
        meter ? unitRange.clamp(AM_ValueRange::of(*meter).shareOf(getValue(port))) : 0.0f;
    if (std::abs(now - position) <= smallestChange)
        return false;
    position = now;
    invalidate();
    return true;
}

// With "DoUpdate", each of its changes allows a few frames.
bool AM_View_DataGraph::isFrameDue() {
    const bool isEco = getMode() == AM_GraphMode::eco;
    if (getParamInfo(updatePort)) {
        const float value = getValue(updatePort);
        // The exchange stands first so that the new value is stored on every tick.
        // lastUpdateValue_ is empty at the start and differs from any number, so the first reading
        // counts as a change.
        if (std::exchange(lastUpdateValue_, value) != value || isStale())
            framesToStandby_ = isEco ? 1 : style_.redrawsBeforeStandby;
        if (framesToStandby_ > 0) {
            --framesToStandby_;
            // Stays set until a frame is let through. In eco mode the budget is a single frame but
            // the countdown below may need two ticks; without this flag that frame would be lost.
            isArmed_ = true;
        }
        if (!isArmed_)
            return false;
    }
    // Reached only while a frame is wanted, so the countdown rests during standby. It lets every
    // tick through, or every second one in eco mode.
    if (--ticksToFrame_ > 0)
        return false;
    isArmed_ = false;
    ticksToFrame_ = isEco ? 2 : 1;
    return true;
}

void AM_View_DataGraph::timer() {
    if (!isVisible())
        return;
    // Forces an attempt on the third tick after the last one, even if neither the meters nor
    // isFrameDue ask for it.
    bool isDue = --ticksToKeepAlive_ <= 0;
    // The compound assignments call all three functions on each tick. A short-circuiting || would
    // skip some, and their stored positions and countdowns would fall behind.
    isDue |= followMeter(meterOnPort, meterOn_);
    isDue |= followMeter(meterOffPort, meterOff_);
    isDue |= isFrameDue();
    if (isDue) {
        ticksToKeepAlive_ = keepAliveTicks;
        renderIfChanged();
    }
}

// ---- A frame ----

bool AM_View_DataGraph::followRecords() {
    return shownPort_ && record_.follow(*this, *shownPort_);
}

void AM_View_DataGraph::calculatePath() {
    // Starts from empty paths, so a port without a usable record leaves nothing to draw and
    // prepareFrame reports that.
    paths_.reset(getBounds().size());
    // Read whichever port is shown, with no bytes unless it is the curves' port, because the name
    // labels consult this record in every case.
    curves_.read(shownPort_ == curvesPort ? record_.bytes() : AM_GraphBytes());
    if (shownPort_ == curvesPort) {
        paths_.calculateHorizontalPath(curves_, style_.path);
    } else if (shownPort_ == spectrumPort) {
        spectrum_.read(record_.bytes());
        spectrum_.calculateSpectrumPath(getBounds().size(), style_.levelRange, paths_.paths[0]);
    } else if (shownPort_ == pointsPort) {
        paths_.calculatePointCloud(record_.bytes());
    } else if (const auto scope = readScopeRecord(record_.bytes()); scope && shownPort_) {
        paths_.calculateScopePath(*scope);
    }
}

// Without a new record the paths of the last frame are painted again. The pins follow
// calculatePath because analysis_ works on the curves and paths it has just filled. Returns false
// if there isn't a single point to paint.
bool AM_View_DataGraph::prepareFrame(bool isNew) {
    if (isNew) {
        calculatePath();
        analysis_.updatePins();
    }
    return !std::ranges::all_of(paths_.paths, &AM_Path::empty);
}

void AM_View_DataGraph::fadeTrail(AM_Context& picture) {
    using namespace AM_GraphTrails;
    constexpr float wholePersistence = 100.0f;
    // The property counts in glow mode only; fire and wind keep their own trails whatever it says.
    const int glowFunction = getMode() == AM_GraphMode::glow ? style_.glowFunction : 0;
    const bool hasPhosphor = isProductOneOf({"Corvatt", "Pulsivor", "CorvattCM"});
    // This comes before the question of a scope, so persistence applies to every kind of graph.
    // Without a "Blur" parameter it is 100 percent, and earlier curves stay in full.
    if (glowFunction == 1)
        fadeByPersistence(picture, getParamInfo(blurPort) ? getValue(blurPort) : wholePersistence);
    else if (!getParamInfo(scopePort))
        fadeEvenly(picture);
    else if (glowFunction != 0)
        fadeScopeSmouldering(picture);
    else
        fadeScope(picture, getMode(), hasPhosphor ? Palette::phosphor : Palette::embers);
}

void AM_View_DataGraph::paintFrame(AM_Context& picture) {
    // Stands in when the skin sets no value colour, since useColour may find none to apply.
    picture.setColour(AM_RGBA{});
    useColour(picture, valueColour);
    if (paths_.form == AM_GraphPaths::Form::pixels)
        plotPixels(picture);
    else if (paths_.form == AM_GraphPaths::Form::polygons)
        fillPolygons(picture);
    else if (getColour(value2Colour) && getParamInfo(meterOnPort))
        strokeMeterHighlight(picture);
    else
        strokePolylines(picture);
}

void AM_View_DataGraph::plotPixels(AM_Context& picture) const {
    // Fixed, so a point cloud ignores the skin's value colour.
    constexpr AM_Pixel paleGreen = 0xFF64FF64;
    const AM_PixelView pixels = picture.getPixels();
    for (const vec2 point : paths_.paths[0]) {
        const vec2 device = picture.toDevice(point);
        const int x = AM_PixelRect::truncate(device.x);
        const int y = AM_PixelRect::truncate(device.y);
        // The pixels are written directly, past any clipping of the context, so points outside the
        // picture have to be dropped here.
        if (x >= 0 && x < pixels.width && y >= 0 && y < pixels.height)
            pixels.at(x, y) = paleGreen;
    }
}

void AM_View_DataGraph::strokePolylines(AM_Context& picture) const {
    // From the last curve to the first, which leaves the first one on top where they cross.
    for (int curve = numCurves - 1; curve >= 0; --curve) {
        if (hasCurve(curve)) {
            useColour(picture, curveColours[curve]);
            picture.drawPolyline(paths_.paths[curve], style_.path.lineWidth, false);
        }
    }
}

// Between the two meters the first curve has its own colour; elsewhere it is thin, in the second.
void AM_View_DataGraph::strokeMeterHighlight(AM_Context& picture) const {
    const AM_PathView points = paths_.paths[0];
    // Has to come before indexOf is used: with no points, size() - 1 would wrap around to a huge
    // index.
    if (!hasCurve(0))
        return;
    // Turns a share into a point: with 100 values, 0.25 gives 25, while 1 gives 100 and is held to
    // the last point.
    const auto indexOf = [&](float position) {
        const auto count = static_cast<float>(curves_.record().numValues);
        return std::min(static_cast<std::size_t>(count * position), points.size() - 1);
    };
    const auto stroke = [&](AM_PathView part, int slot, float width) {
        useColour(picture, slot);
        picture.drawPolyline(part, width, false);
    };
    const std::size_t off = indexOf(meterOff_);
    const std::size_t on = indexOf(meterOn_);
    // No stretch lies between the meters, so the whole curve goes in the second colour, at the
    // normal width.
    if (off >= on)
        return stroke(points, value2Colour, style_.path.lineWidth);
    // Neighbouring parts share a point, or gaps would show at the joints. With 100 points, off at
    // 25 and on at 75, they run from 0 to 25, 25 to 74 and 74 to 99.
    if (off > 0)
        stroke(points.first(off + 1), value2Colour, 1.0f);
    stroke(points.subspan(off, on - off), valueColour, style_.path.lineWidth);
    if (on + 2 < points.size())
        stroke(points.subspan(on - 1), value2Colour, 1.0f);
}

void AM_View_DataGraph::fillCurve(AM_Context& picture, int curve) const {
    useColour(picture, curveColours[curve]);
    picture.fillPolygon(paths_.paths[curve]);
    const AM_Path& line = paths_.lines[curve];
    // Marks the single points only while they are far enough apart: at a width of 400 and a
    // threshold of 5, fewer than 80 of them get circles.
    if (getBounds().width > style_.path.pointThreshold * static_cast<float>(line.size())) {
        for (const vec2 point : line)
            picture.fillCircle(point, style_.pointRadius);
    }
}

void AM_View_DataGraph::fillPolygons(AM_Context& picture) {
    // The layer is asked for only when the "Screen" property is on. If coverWith returns false,
    // the curves are painted straight onto the picture instead.
    const bool screens = style_.screens != 0 && coverWith(screenLayer_);
    for (int curve = numCurves - 1; curve >= 0; --curve) {
        // A line of a single point has no area to fill but can still get its circle, so either
        // path is enough.
        if (!hasCurve(curve) && paths_.lines[curve].empty())
            continue;
        if (screens) {
            // Begun anew for each curve, so that each is mixed with the ones already in the
            // picture and not just covers them. The colour is handed on for a curve whose own slot
            // is empty.
            AM_Context& layer = screenLayer_.begin(picture, false);
            layer.setColour(picture.getColour());
            fillCurve(layer, curve);
            screenGraphLayer(layer.getPixels(), picture.getPixels());
        } else {
            fillCurve(picture, curve);
        }
    }
}
