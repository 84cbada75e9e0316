/*
 * Draws the section editor's grid with its labels in one window, and answers picks and snaps on
 * it. A draw stores the window, lays out the frame, makes the labels and then sends out the
 * graphics; this order matters, because each step reads what the earlier ones have stored.
 * Intersecting and snapping use the stored window and frame, so they work on the last layout and
 * not on a fresh one. Geometry stays in the eye frame until it is handed out, when it is
 * transformed to world coordinates.
 */
#include "roadway/sectioneditor/grid/grid.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/registry.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/gi/draw_context.h"
#include "platform/services/application_parts.h"
#include "platform/settings/units.h"
#include "roadway/sectioneditor/grid/settings.h"

#include <algorithm>
#include <cmath>

using Rectangle = RvcCSVRectangle;
using Line = RvcCSVGridFrame::Line;

static RvcProtocolExtensionManagerT<RvcBaseProtocols, RvcBaseProtocolsRvcDbCSVGrid, RvcDbCSVGrid>
    protocolManager("RvcRoadway130");

// Values below 1 are replaced by the usual one, because the adaptive scale needs a positive
// distance to stop refining by pixels. The constructor reads this once, so a changed preference
// does not reach a grid that already exists.
static int leastPixelsBetweenLines() {
    constexpr int usual = 10;
    const RegistryKey user(RegistryKey::Root::user, "Preferences\\RvcUiRoadway130");
    const int pixels = user.number("MinSpaceOfAdptGrid", usual);
    return pixels >= 1 ? pixels : usual;
}

RvcDbCSVGrid::RvcDbCSVGrid() : leastPixels_(leastPixelsBetweenLines()) {}

// Only a grid that lies in the drawing's model space counts, and the first one found is taken. The
// result is null without a drawing, when there is no grid and none is to be made, or when adding
// the new one fails.
CxDbObjectId RvcDbCSVGrid::find(CxDbDatabase* drawing, bool create) {
    if (!drawing) return {};
    for (const CxDbObjectId id : objectsOf<RvcDbCSVGrid>(drawing))
        if (const auto grid = open<RvcDbCSVGrid>(id, Access::read); grid && grid->ownerId() == drawing->modelSpace())
            return id;
    if (!create) return {};
    auto grid = std::make_unique<RvcDbCSVGrid>();
    grid->setDatabaseDefaults(drawing);
    const auto added = drawing->add(std::move(grid), drawing->modelSpace());
    return added ? added->objectId() : CxDbObjectId();
}

// The number is compared with that of each window being drawn, so the grid appears in this window
// alone.
void RvcDbCSVGrid::showIn(int32_t window, CxDbObjectId settings) {
    windowNumber_ = window;
    settings_ = settings;
    recordGraphicsModified();
}

void RvcDbCSVGrid::setVisible(bool visible) {
    isShown_ = visible;
    recordGraphicsModified();
}

// A side that is zero, negative or not a number becomes 1, so that the text height and the label
// sizes derived from it don't collapse. The graphics are not marked as modified here, since
// drawing itself calls this.
void RvcDbCSVGrid::setWindow(const Window& window) {
    window_ = window;
    if (!(window_.rectangle.width > 0)) window_.rectangle.width = 1;
    if (!(window_.rectangle.height > 0)) window_.rectangle.height = 1;
}

// ---- Texts

std::string RvcDbCSVGrid::getOffsetText(double x) const {
    return settings_.isNull() ? "" : formatValue(x, valueFormat(attr::offsetFormat, settings_));
}

// The point is in the eye frame; its elevation is the z it has in the world. Without settings
// there is no format, and the text is empty.
std::string RvcDbCSVGrid::getElevationText(const CxGePoint3d& point) const {
    const double elevation = (window_.eyeToWorld * point).z;
    return settings_.isNull() ? "" : formatValue(elevation, valueFormat(attr::elevationFormat, settings_));
}

// The setting is used as a fraction of the window's height: 0.02 in a window 50 high gives 1.
// Labels therefore keep their size on the screen when the user zooms.
double RvcDbCSVGrid::getTextHeight() const {
    return RvcCSVGridSetting(settings_).getTextHeightPercentage() * window_.rectangle.height;
}

// The points of a label of which one lies at its place
constexpr int topCentre = 2, middleLeft = 4, middleCentre = 5, middleRight = 6, bottomCentre = 8;

// The label is never added to a drawing; it serves for measuring and for drawing. Its place is in
// the eye frame, like the lines.
std::shared_ptr<CxDbMText> RvcDbCSVGrid::makeLabel(std::string words, const CxGePoint3d& place, int attachment,
                                                   double height) const {
    const RvcCSVGridSetting settings(settings_);
    auto label = std::make_shared<CxDbMText>();
    label->contents = std::move(words);
    label->location = place;
    label->attachment = attachment;
    label->textHeight = height;
    label->textStyle = settings.getTextStyleId();
    label->setColor(settings.getGridTextColor());
    return label;
}

// Measures the texts at both edges and takes the greatest width and height separately. This relies
// on the texts in between being no larger than those at the ends.
RvcDbCSVGrid::LabelSize RvcDbCSVGrid::offsetLabelSize(const Rectangle& around, double textHeight) const {
    LabelSize size;
    for (const double x : {around.left(), around.right()}) {
        const auto label = makeLabel(getOffsetText(x), {}, bottomCentre, textHeight);
        size = {std::max(size.width, label->actualWidth()), std::max(size.height, label->actualHeight())};
    }
    return size;
}

// Works like the measuring of offsets, with the elevations at the lower and upper edge. These
// depend on the stored transform, so the window has to be set first.
RvcDbCSVGrid::LabelSize RvcDbCSVGrid::elevationLabelSize(const Rectangle& around, double textHeight) const {
    LabelSize size;
    for (const CxGePoint3d& corner : {around.lowerLeft(), around.upperLeft()}) {
        const auto label = makeLabel(getElevationText(corner), {}, middleRight, textHeight);
        size = {std::max(size.width, label->actualWidth()), std::max(size.height, label->actualHeight())};
    }
    return size;
}

// ---- Its place

Rectangle RvcDbCSVGrid::getGridAreaOf(const Rectangle& view) const {
    // Labels stand on both sides, so each margin is taken off twice: a view of 100 by 50 with
    // elevation labels 6 wide and offset labels 1 high leaves 88 by 48. In a small view the result
    // can be zero or negative, which counts as an empty area.
    const double height = getTextHeight();
    return {view.centre, view.width - 2 * elevationLabelSize(view, height).width,
            view.height - 2 * offsetLabelSize(view, height).height};
}

// Goes the other way, from the area to the view around it. The text height is passed in, because
// it otherwise depends on the window whose size is being sought. Labels are measured at the edges
// of the area here, so the result need not match the way back exactly.
Rectangle RvcDbCSVGrid::getViewRectOf(const Rectangle& area, double textHeight) const {
    return {area.centre, area.width + 2 * elevationLabelSize(area, textHeight).width,
            area.height + 2 * offsetLabelSize(area, textHeight).height};
}

// Falls back to 0 when the transform has no inverse. While drawing, the stored origin is that of
// the eye frame itself, so the axis then lies at 0 apart from rounding.
double RvcDbCSVGrid::getCenterAxisX() const {
    const auto toEye = window_.eyeToWorld.inverse();
    return toEye ? (*toEye * window_.origin).x : 0;
}

// Mixes two frames: left and right are x in the eye frame, bottom and top are elevations in the
// world. There are none while the area is empty.
std::optional<RvcDbCSVGrid::Ranges> RvcDbCSVGrid::getVisibleRanges() const {
    if (frame_.area.isEmpty()) return {};
    const auto elevation = [&](const CxGePoint3d& corner) { return (window_.eyeToWorld * corner).z; };
    return Ranges{frame_.area.left(), frame_.area.right(), elevation(frame_.area.lowerLeft()),
                  elevation(frame_.area.upperLeft())};
}

std::optional<std::pair<CxGePoint3d, CxGePoint3d>> RvcDbCSVGrid::getGridCorners() const {
    const auto ranges = getVisibleRanges();
    if (!ranges) return {};
    // Taking off the origin's elevation turns the ranges back into y of the eye frame. This holds
    // as long as that y runs along the world's z and the stored origin is the frame's own.
    const double base = window_.origin.z;
    return std::pair{window_.eyeToWorld * CxGePoint3d{ranges->left, ranges->bottom - base, 0},
                     window_.eyeToWorld * CxGePoint3d{ranges->right, ranges->top - base, 0}};
}

/// The horizontal line at the smallest multiple of the interval that lies in the area, or above it.
static Line lowestHorizontal(const Rectangle& area, double interval, const CxGeMatrix3d& eyeToWorld) {
    constexpr double rounding = 1e-9; // a line on the lower edge is one
    const auto toEye = eyeToWorld.inverse();
    if (!toEye || !(interval > 0)) return {};
    CxGePoint3d lowest = eyeToWorld * area.lowerLeft();
    // With a lower edge at 101.3 and an interval of 5 the quotient is 20.26, so the line is number
    // 21 at 105. Numbers count from elevation 0 and so don't change when the view moves.
    const double number = std::ceil(lowest.z / interval - rounding);
    lowest.z = number * interval;
    return {(*toEye * lowest).y, static_cast<int64_t>(number)};
}

/// The finest distance that labels of this kind can tell.
static double finestStep(uint32_t format, CxDbObjectId settings) {
    // The scale leads from drawing units to shown ones, so it is divided out: two decimals give
    // 0.01 at scale 1, but 0.0001 at scale 100.
    const ValueFormat shown = valueFormat(format, settings);
    return std::pow(10.0, -shown.precision) / shown.scale;
}

void RvcDbCSVGrid::layOut(const RvcCSVGridSetting& settings, const CxGePoint2d& pixelsPerUnit) {
    // The horizontal interval is the distance between vertical lines, and the vertical interval
    // that between horizontal ones.
    GridSpacing across{settings.getHorizontalGridInterval(), pixelsPerUnit.x},
        up{settings.getVerticalGridInterval(), pixelsPerUnit.y};
    if (settings && settings.isAdaptiveGridEnabled()) {
        // At least 1, because the colour of a line is chosen by a remainder of this number. With 1
        // the adaptive scale stays at 1.
        majorEvery_ = std::max(1, settings.getMajorLineEvery());
        across.finest = finestStep(attr::offsetFormat, settings_);
        up.finest = finestStep(attr::elevationFormat, settings_);
        // One scale serves both directions, so the proportion between the two intervals is kept.
        const double scale = adaptiveGridScale(across, up, majorEvery_, leastPixels_);
        across.interval *= scale;
        up.interval *= scale;
    }
    // Lines that are nearer than a pixel would only fill the window.
    const auto shown = [](const GridSpacing& lines) {
        return lines.interval * lines.pixelsPerUnit >= 1 ? lines.interval : 0;
    };
    frame_ = {.area = getGridArea(), .axis = getCenterAxisX(), .across = shown(across), .up = shown(up)};
    // Comes after the frame is filled, because it needs the area and the interval that is really
    // shown. An interval of 0 gives a default line, which is harmless as no horizontal lines are
    // listed then.
    frame_.lowestHorizontal = lowestHorizontal(frame_.area, frame_.up, window_.eyeToWorld);
}

// ---- Drawing

/// How many lines share one label, so that labels don't lie on each other. The size includes what keeps them apart.
static int64_t labelEvery(double size, double interval) {
    return std::max<int64_t>(1, static_cast<int64_t>(std::ceil(size / interval)));
}

void RvcDbCSVGrid::labelLines() {
    // The lists are filled anew at each draw; without clearing, the labels of earlier views would
    // pile up.
    for (Labels* labels : {&left_, &right_, &axis_, &top_, &bottom_})
        labels->clear();
    const Rectangle& area = frame_.area;
    const double height = getTextHeight(), z = area.centre.z;
    // Counts from the first line listed: of the numbers 21 to 27 with every third labelled, 21, 24
    // and 27 stay. Vertical lines begin with the axis when it is inside, so the axis keeps its
    // label and the others lie evenly on both sides of it.
    const auto labelled = [](std::vector<Line> lines, int64_t every) {
        if (!lines.empty())
            std::erase_if(lines, [&, first = lines.front().number](const Line& line) {
                return (line.number - first) % every != 0;
            });
        return lines;
    };
    // Each labelled line gets the same words three times: outside the left edge, outside the right
    // edge and on the axis. Those on the axis are made in any case, and drawing decides whether
    // they appear.
    if (frame_.up > 0)
        for (const Line& line :
             labelled(frame_.horizontalLines(),
                      labelEvery(elevationLabelSize(area, height).height + 0.15 * height, frame_.up))) {
            const std::string words = getElevationText({area.left(), line.at, z});
            left_.push_back(makeLabel(words, {area.left(), line.at, z}, middleRight, height));
            right_.push_back(makeLabel(words, {area.right(), line.at, z}, middleLeft, height));
            axis_.push_back(makeLabel(words, {frame_.axis, line.at, z}, middleCentre, height));
        }
    if (frame_.across > 0)
        for (const Line& line :
             labelled(frame_.verticalLines(),
                      labelEvery(offsetLabelSize(area, height).width + 0.5 * height, frame_.across))) {
            const std::string words = getOffsetText(line.at);
            top_.push_back(makeLabel(words, {line.at, area.top(), z}, bottomCentre, height));
            bottom_.push_back(makeLabel(words, {line.at, area.bottom(), z}, topCentre, height));
        }
}

// Markers: a kind, and for lines their places among those of the frame above it
constexpr int64_t border = 1, centreAxis = 2, horizontalLine = 3, verticalLine = 4;
// Three bits leave room for kinds up to 7. The third horizontal line has index 2 and so the marker
// 2 * 8 + 3 = 19.
constexpr int kindBits = 3;
static int64_t markerOf(int64_t kind, size_t index) { return (static_cast<int64_t>(index) << kindBits) + kind; }

// The corners run around the area without repeating the first one, so whoever uses them has to
// close the outline.
static CxGePoint3dArray outlineOf(const Rectangle& area) {
    return {area.lowerLeft(), area.upperLeft(), area.upperRight(), area.lowerRight()};
}

void RvcDbCSVGrid::subViewportDraw(CxGiViewportDraw& out) {
    constexpr double widest = 1e10; // in a larger window nobody sees a road, and numbers lose their decimals
    const View& view = out.view();
    // Returning here leaves window, frame and labels untouched, so drawing another window does not
    // disturb picking in this one.
    if (!isShown_ || view.window != windowNumber_) return;
    const Rectangle rectangle =
        Rectangle::between({view.lowerLeft.x, view.lowerLeft.y, 0}, {view.upperRight.x, view.upperRight.y, 0});
    // Written as a negation so that sizes that are not numbers are turned away too.
    if (!(rectangle.width <= widest && rectangle.height <= widest)) return;
    setWindow({rectangle, view.eyeToWorld, view.eyeToWorld.getCoordSystem().origin});
    const RvcCSVGridSetting settings(settings_);
    layOut(settings, view.pixelsPerUnit());
    labelLines();
    if (frame_.area.isEmpty()) return;

    // The lines and labels below are given in the eye frame; this transform brings them into the
    // world.
    const TransformScope fromEye(out, window_.eyeToWorld);
    const TraitsScope traits(out);
    const auto draw = [&](const RvcCSVGridFrame::Segment& line, int64_t marker, const CxCmColor& colour) {
        out.traits.marker = marker;
        out.traits.trueColor = colour;
        out.line(line.first, line.second);
    };
    const auto drawLabels = [&](const Labels& labels) {
        // Marker 0 stands for no piece of the grid, so a pick on a label finds no line.
        out.traits.marker = 0;
        for (const auto& label : labels)
            out.draw(*label);
    };
    const auto colourOf = [&](const Line& line) {
        // The remainder is 0 for negative multiples too: with 5, the lines -5, 0 and 5 are major.
        // As the numbers hold still while the view moves, so do the colours.
        return line.number % majorEvery_ == 0 ? settings.getMajorGridColor() : settings.getGridColor();
    };

    out.traits.marker = border;
    out.traits.trueColor = settings.getGridColor();
    out.polyline(outlineOf(frame_.area), true);
    if (settings.isHorizontalGridOn()) {
        // The index is the line's place in this list. Picking lists the lines again and looks them
        // up by it, so both must use the same list in the same order.
        for (size_t i = 0; const Line& line : frame_.horizontalLines())
            draw(frame_.horizontal(line.at), markerOf(horizontalLine, i++), colourOf(line));
        drawLabels(left_);
        drawLabels(right_);
    }
    if (settings.isVerticalGridOn()) {
        for (size_t i = 0; const Line& line : frame_.verticalLines())
            draw(frame_.vertical(line.at), markerOf(verticalLine, i++), colourOf(line));
        drawLabels(top_);
        drawLabels(bottom_);
    }
    if (settings.isCenterAxisOn()) {
        draw(frame_.vertical(frame_.axis), centreAxis, settings.getCenterAxisColor());
        if (settings && settings.isCenterAxisAnnotated()) drawLabels(axis_);
    }
}

// ---- Picking

std::vector<CxGePoint3d> RvcDbCSVGrid::pieceAt(int64_t marker) const {
    const auto segment = [](const RvcCSVGridFrame::Segment& line) { return CxGePoint3dArray{line.first, line.second}; };
    // Undoes the packing of a marker: 19 gives index 2 and kind 3.
    const auto index = static_cast<size_t>(marker >> kindBits);
    switch (marker & ((1 << kindBits) - 1)) {
    case border: return outlineOf(frame_.area);
    case centreAxis: return segment(frame_.vertical(frame_.axis));
    case horizontalLine:
        // The frame may have been laid out again with fewer lines since the marker was given, so
        // the index is checked.
        if (const auto lines = frame_.horizontalLines(); index < lines.size())
            return segment(frame_.horizontal(lines[index].at));
        break;
    case verticalLine:
        if (const auto lines = frame_.verticalLines(); index < lines.size())
            return segment(frame_.vertical(lines[index].at));
        break;
    }
    return {};
}

CxDbEntity::Crossings RvcDbCSVGrid::subIntersectWith(const CxDbEntity& other, Extend extend,
                                                     const std::optional<Plane>& projection, int64_t thisMarker,
                                                     int64_t otherMarker) const {
    // An empty area or a marker without a piece, such as that of a label, gives no crossings.
    CxGePoint3dArray points = frame_.area.isEmpty() ? CxGePoint3dArray() : pieceAt(thisMarker);
    if (points.empty()) return {};
    for (CxGePoint3d& point : points)
        point = window_.eyeToWorld * point;
    // A line has two points and the border four, so the count tells which one has to be closed.
    const bool isClosed = points.size() > 2;
    return CxDb3dPolyline(std::move(points), isClosed).intersectWith(other, extend, projection, 0, otherMarker);
}

// Finding nothing is no error: a transform without inverse, a pick outside the area or a mode that
// is not handled adds no points and still gives success.
Crvx::ErrorStatus RvcDbCSVGrid::subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const {
    const auto toEye = window_.eyeToWorld.inverse();
    if (!toEye) return Crvx::eOk;
    const CxGePoint3d pick = *toEye * request.pick;
    if (!frame_.area.contains(pick)) return Crvx::eOk;
    const auto [from, to] = frame_.nearestSegment(pick);
    const auto add = [&](const CxGePoint3d& point) { points.push_back(window_.eyeToWorld * point); };
    switch (request.mode) {
    case SnapRequest::end:
        add(from);
        add(to);
        break;
    case SnapRequest::middle: add({(from.x + to.x) / 2, (from.y + to.y) / 2, (from.z + to.z) / 2}); break;
    case SnapRequest::node:
        if (const auto node = frame_.nearestNode(pick)) add(*node);
        break;
    case SnapRequest::nearest:
        // Exact comparison works, because a vertical segment is built with the same x at both
        // ends. The pick lies inside the area, so the point lies on the segment and not beyond its
        // ends.
        add(from.x == to.x ? CxGePoint3d{from.x, pick.y, from.z} : CxGePoint3d{pick.x, from.y, from.z});
        break;
    default: break;
    }
    return Crvx::eOk;
}

// ---- In the drawing

Crvx::ErrorStatus RvcDbCSVGrid::subErase(bool erasing) {
    // With its drawing the grid comes and goes
    const bool isDrawingMade =
        database() && (TesAppDbx::isInitialising(*database()) || TesAppDbx::isClosing(*database()));
    // Bringing the grid back is accepted in every case. Erasing needs the grid's own permission,
    // or a drawing that is just being set up or closed; otherwise it is refused. A grid without a
    // database depends on the permission alone.
    return !erasing || isErasable_ || isDrawingMade ? Crvx::eOk : Crvx::eNotApplicable;
}
