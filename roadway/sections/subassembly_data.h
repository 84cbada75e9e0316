// The cross-section that one run of one subassembly delivers, and the values that it ran with.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/framework/object_reference.h"
#include "platform/geometry/extents.h"
#include "roadway/sections/elements.h"
#include "roadway/sections/point_identity.h"
#include "roadway/sections/roadway_params.h"
#include "roadway/sections/run_status.h"

#include <optional>
#include <string>

class StationEvaluation;

/// The cross-section of one subassembly: points, links through points, and shapes bounded by links. Elements are named
/// by their position in one of three lists; the operations keep these positions right when elements go. Out of range
/// they answer null, false or `noIndex` and change nothing.
///
/// A corridor holds one of these for every subassembly at every station: a copy copies the points and shares the rest,
/// since links and shapes are the same at nearly all of them. Pointers to elements are good until elements of that kind
/// are added or removed; write to a link or a shape before the next copy is made.
class RvcSubassemblyData {
public:
    using Point = RvcSubassemblyPointData;
    using Link = RvcSubassemblyLinkData;
    using Shape = RvcSubassemblyShapeData;

    // ---- Elements
    const std::vector<Point>& points() const { return points_; }
    const std::vector<Link>& links() const { return outline_->links; }
    const std::vector<Shape>& shapes() const { return outline_->shapes; }
    uint32_t pointCount() const { return points_.size(); }
    uint32_t linkCount() const { return links().size(); }
    uint32_t shapeCount() const { return shapes().size(); }
    const Point* point(uint32_t index) const { return at(points_, index); }
    const Link* link(uint32_t index) const { return at(links(), index); }
    const Shape* shape(uint32_t index) const { return at(shapes(), index); }
    Point* point(uint32_t index) { return at(points_, index); }
    Link* link(uint32_t index) { return at(outline_.write().links, index); }
    Shape* shape(uint32_t index) { return at(outline_.write().shapes, index); }
    bool setPoint(uint32_t index, const Point& value) { return replace(points_, index, value); }
    bool setLink(uint32_t index, const Link& value) { return replace(outline_.write().links, index, value); }
    bool setShape(uint32_t index, const Shape& value) { return replace(outline_.write().shapes, index, value); }

    // These add one element each at the end and give its position. An empty code adds none.
    uint32_t addPoint(double x, double y, double z, std::string_view code);
    uint32_t addPoint(double offset, double elevation, std::string_view code = {}) {
        return addPoint(0, offset, elevation, code);
    }
    uint32_t addLink();
    uint32_t addLink(uint32_t from, uint32_t to);
    uint32_t addLink(std::string_view code, uint32_t flags);
    uint32_t addLinkWithCodes(uint32_t from, uint32_t to, std::string_view code);
    uint32_t addShape(std::string_view code = {});
    uint32_t addShape(uint32_t link, std::string_view code = {});

    /// Appends to the link or to the outer boundary of the shape, and gives its new number of points or links.
    uint32_t addPointToLink(uint32_t link, uint32_t point);
    uint32_t addLinkToShape(uint32_t shape, uint32_t link);

    /// Removes a point. With `dropEmpty`, links that are left without points go too, and shapes without outer links.
    bool removePoint(uint32_t index, bool dropEmpty);
    bool removeLink(uint32_t index, bool dropEmpty);
    bool removeShape(uint32_t index);
    /// Removes all points, and resets attach point, normal and elevation offset.
    void clearPoints();
    void clear();

    // ---- Codes
    bool addPointCode(uint32_t index, std::string_view code) { return addCode(point(index), code); }
    bool addLinkCode(uint32_t index, std::string_view code) { return addCode(link(index), code); }
    bool addShapeCode(uint32_t index, std::string_view code) { return addCode(shape(index), code); }
    bool hasPointWithCode(std::string_view code) const { return !getPointsWithCode(code).empty(); }
    bool hasLinkWithCode(std::string_view code) const { return !getLinksWithCode(code).empty(); }
    bool hasShapeWithCode(std::string_view code) const { return !getShapesWithCode(code).empty(); }
    std::vector<uint32_t> getPointsWithCode(std::string_view code) const;
    std::vector<uint32_t> getLinksWithCode(std::string_view code) const;
    std::vector<uint32_t> getShapesWithCode(std::string_view code) const;
    std::vector<uint32_t> getPointsWithoutCodes() const;
    std::vector<uint32_t> getLinksWithoutCodes() const;
    std::vector<uint32_t> getShapesWithoutCodes() const;
    /// Lists each code once, in the order of its first use.
    std::vector<std::string> getAllPointCodes() const;
    std::vector<std::string> getAllLinkCodes() const;
    std::vector<std::string> getAllShapeCodes() const;

    // ---- Place
    /// The subassembly that ran; null when it was never in a drawing.
    CxDbObjectId subassemblyId() const { return subassembly_.id(); }
    void setSubassemblyId(CxDbObjectId id) { subassembly_ = RvcObjectReference(id); }
    CxGeVector3d normal() const { return normal_; }
    /// The height that every transform adds to the elevation of each point.
    double elevationOffset() const { return elevationOffset_; }
    void setElevationOffset(double offset) { elevationOffset_ = offset; }
    /// The kind of annotation that a layout shows.
    uint32_t layoutKind() const { return layoutKind_; }
    void setLayoutKind(uint32_t kind) { layoutKind_ = kind; }
    std::optional<double> firstPointX() const;
    void setAllPointsX(double x);

    /// The point where following subassemblies hang unless they say otherwise. The index has a meaning only while set.
    struct AttachPoint {
        bool isSet;
        uint32_t index;
        bool operator==(const AttachPoint&) const = default;
    };
    AttachPoint getAttachPoint() const { return {isAttachPointSet(), attachPointIndex_}; }
    bool setAttachPoint(bool isSet, uint32_t index);
    bool isAttachPointSet() const { return flags_ & attachPointSet; }
    void setAttachPointSet(bool on) { setFlag(attachPointSet, on); }
    /// The point at which a subassembly hangs whose entry names this point: the attach point where that is set, else
    /// the given one, which may be `firstPoint` or `lastPoint`. Null when there is no such point.
    const Point* attachmentPoint(int32_t pointIndex, const PointIdentity& identity = {}) const;
    /// How a point is found in other cross-sections of this subassembly.
    PointIdentity identityOfPoint(uint32_t index) const;
    /// Finds a point that has this number in another cross-section; null when it is missing here.
    const Point* findPoint(uint32_t index, const PointIdentity& identity) const;
    const Point* findPoint(const PointIdentity::Name& name) const;

    // ---- Flags and marks
    uint32_t flags() const { return flags_; }
    // Bits that drawings and other modules keep there. In old drawings bit 1 is the default loop of a subassembly.
    bool flagBit1() const { return flags_ & 2; }
    bool flagBit2() const { return flags_ & 4; }
    void setFlagBit2(bool on) { setFlag(4, on); }
    /// Marks the section as changed by hand as a whole. `hasMarks` also finds marked points and links.
    void setMarked(bool on) { setFlag(marked, on); }
    bool isMarked() const { return flags_ & marked; }
    bool hasMarks() const;
    void clearMarks();

    // ---- Geometry, see subassembly_geometry.cpp
    /// The points of links that follow each other, each shared point once unless repeats are kept. A link that is
    /// stored the other way round is walked backwards. Nothing for an empty list; missing links and points are passed
    /// over.
    CxGePoint3dArray linkChainToPoints(std::span<const uint32_t> links, bool keepRepeats = false) const;
    /// The links of a ring in their order around it, whatever the order is in which they are given. Links that make no
    /// ring stay as they are.
    IndexList linksAround(IndexList links) const;
    /// Tells for each link of the chain whether it is walked from its last point to its first.
    std::vector<bool> linkChainDirections(std::span<const uint32_t> links) const;
    CxGePoint3dArray linkPointLocations(uint32_t link) const;
    CxGePoint3dArray getOuterOutline(uint32_t shape) const;
    std::vector<CxGePoint3dArray> getInnerLoopOutlines(uint32_t shape) const;
    /// Whether no link of the list touches the outer boundary of the shape.
    bool isInnerLoopClear(uint32_t shape, std::span<const uint32_t> links) const;
    double innerLoopsArea(uint32_t shape) const;
    /// The box around all points, as the transform sees them.
    CxDbExtents getExtents(const CxGeMatrix3d& transform = {}) const;

    /// Tilts each upright segment a little, so that its offset decreases from its first point to its second.
    void avoidVerticalSegments();
    /// The first hit of a sloped ray with links that carry the code, or with any links for an empty code. The ray runs
    /// in the plane of offset and elevation, to the right with rising offsets; its start does not count.
    std::optional<CxGePoint3d> intersectRayWithLinks(const CxGePoint3d& start, bool toTheRight, double slope,
                                                     std::string_view code) const;
    /// Halves the first segment of a link; gives the new point between the halves.
    uint32_t splitLink(uint32_t link, std::string_view code);

    void transformBy(const CxGeMatrix3d& matrix, bool keepNormal);
    /// Moves the section into the drawing: x of the transformed points is the station, y the offset. The normal becomes
    /// the direction of the alignment. With elevationOnly x, y and normal stay, and the elevations become those of the
    /// drawing. False, and nothing moves: the alignment does not reach there.
    bool transformByStationFrame(const CxGeMatrix3d& matrix, const StationEvaluation& frame, bool elevationOnly);

    // ---- Last run
    const RvcSubassemblyRunStatus& getRunStatus() const { return *runStatus_; }
    /// Sets the status of the last run. Code 0 takes the other values back to their defaults.
    void setRunStatus(const RvcSubassemblyRunStatus& status);

    /// What the result of a new run replaces beside the elements, which it always replaces. Of the own parameters only
    /// those are taken that are asked for, inputs, outputs or both; the others stay. A status that is not asked for
    /// gives way to the old one.
    struct TakeOver {
        bool inputs = false, outputs = false, status = false;
    };
    void resetRunData(const RvcSubassemblyData& run, TakeOver take);

    // ---- Parameters: the subassembly's own, and those that overrule them in a run
    enum class ParamSource { own = 1, run = 2, merged = 3 };
    const RvcVantrelRoadwayParams& params() const { return params_; }
    bool hasRunParams() const { return runParams_ && !runParams_->isEmpty(); }
    /// Gives the parameter with a name and kind, made when it is missing: with `forRun` among those that overrule, else
    /// among the subassembly's own. Null for an unknown kind.
    RvcVantrelParamValue* setRunParam(std::string_view name, ParamKind kind, bool forRun);
    struct FoundParam {
        const RvcVantrelParamValue* value = nullptr;
        bool isRunParam = false;
        explicit operator bool() const { return value; }
    };
    /// Looks among the run parameters first, or ignores them, except for those that are driven by transitions.
    FoundParam findParam(std::string_view name, ParamKind kind, bool ignoreRunParams = false) const;
    RvcVantrelParamValue* changeParam(std::string_view name, ParamKind kind);
    bool removeParam(std::string_view name, ParamKind kind, bool forRun);
    void clearParams(bool forRun);
    /// Whether users have overruled parameters. Those that are driven by transitions don't count.
    bool hasEnteredParams() const { return hasRunParams() && runParams_->paramCount() > drivenParams().size(); }
    /// Removes the run parameters that are driven by transitions. What users have entered for them holds again.
    void clearDrivenParams();
    /// Takes driven run parameters for entered by a user: they stay whatever becomes of the transitions.
    void keepDrivenParams();
    /// Clears the parameters that the first selector admits, then takes over the given ones that the second one admits.
    void setParams(const RvcVantrelRoadwayParams& params, uint32_t clearSelector, uint32_t mergeSelector, bool forRun);
    /// Copies parameters. False, and the target stays as it was, when there are no run parameters to copy.
    bool copyParams(RvcVantrelRoadwayParams& target, ParamSource source) const;
    void getParams(RvcVantrelScriptParamMap& target, ParamKind kind, ParamSource source) const;

    /// Shares links, shapes and parameters that equal those of one of the last few records, and holds no more memory
    /// than it needs.
    void shareRepeated();
    void fields(FieldList& file);

    // ---- What only other modules call
    /// Puts a link into the outer boundary of a shape, before a link that stands there. Gives the new link.
    uint32_t insertLinkInShape(uint32_t shape, uint32_t existing, uint32_t link);
    uint32_t linkPointIndex(uint32_t link, uint32_t position) const;
    void clearLinks() { outline_.write().links.clear(); }
    void clearShapes() { outline_.write().shapes.clear(); }
    /// Lists the elements that have any code at all.
    std::vector<uint32_t> getPointsWithCodes() const;
    std::vector<uint32_t> getLinksWithCodes() const;
    std::vector<uint32_t> getShapesWithCodes() const;
    /// Lists the shapes whose outer boundary has the link.
    std::vector<uint32_t> getShapesWithLink(uint32_t link) const;
    void setNormal(const CxGeVector3d& normal) { normal_ = normal; }
    bool flagBit3() const { return flags_ & 8; }
    void setFlagBit1(bool on) { setFlag(2, on); }
    void setFlagBit3(bool on) { setFlag(8, on); }
    CxGePoint3dArray getInnerLoopOutline(uint32_t shape, uint32_t loop) const;
    /// The area of a shape without the holes that stay clear of its boundary; 0 out of range.
    double shapeArea(uint32_t shape) const;

private:
    enum Flag : uint32_t { attachPointSet = 1, marked = 0x10 };
    static constexpr uint32_t initialFlags = 8;

    template <class Element> static Element* at(std::vector<Element>& elements, uint32_t index) {
        return index < elements.size() ? &elements[index] : nullptr;
    }
    template <class Element> static const Element* at(const std::vector<Element>& elements, uint32_t index) {
        return index < elements.size() ? &elements[index] : nullptr;
    }
    template <class Element> static bool replace(std::vector<Element>& elements, uint32_t index, const Element& value) {
        if (index >= elements.size()) return false;
        elements[index] = value;
        return true;
    }
    static bool addCode(RvcSubassemblyElementData* element, std::string_view code) {
        return element && element->addCode(code);
    }
    void setFlag(uint32_t flag, bool on) { flags_ = on ? flags_ | flag : flags_ & ~flag; }
    /// Lists the run parameters that are driven by transitions, and for which no user has entered anything.
    std::vector<std::pair<std::string, ParamKind>> drivenParams() const;
    void fileParams(FieldList& file);
    void fileRunStatus(FieldList& file);

    struct Outline {
        std::vector<Link> links;
        std::vector<Shape> shapes;
        bool operator==(const Outline&) const = default;
        void fields(FieldList& file);
    };
    std::vector<Point> points_;
    CopyOnWrite<Outline> outline_;
    CxGeVector3d normal_{0, 0, 1};
    double elevationOffset_ = 0;
    RvcVantrelRoadwayParams params_;
    std::optional<RvcVantrelRoadwayParams> runParams_;
    CopyOnWrite<RvcSubassemblyRunStatus> runStatus_;
    RvcObjectReference subassembly_;
    uint32_t layoutKind_ = 0;
    uint32_t attachPointIndex_ = 0;
    uint32_t flags_ = initialFlags;
};
