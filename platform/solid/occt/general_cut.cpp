/*
 * Builds a shape of the Open CASCADE kernel from each of two skins, cuts the second out of the
 * first and turns what is left into a skin. ShapeOf makes the operands and remembers which edge
 * and face came from which line and patch; SkinOf uses that and the history of the cut to carry
 * the tags over before it reads the faces back. Both work with coordinates relative to one origin,
 * the first point of the body that is cut. The result has flat patches only, and its points carry
 * no tags.
 */
#include "platform/solid/occt/general_cut.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Builder.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

namespace Kgm {

namespace {

/// A skin as a shape of the kernel, moved so that the coordinates are small.
class ShapeOf {
public:
    ShapeOf(const Skin& skin, const CxGePoint3d& origin) : skin_(skin) {
        for (const CxGePoint3d& point : skin.points)
            vertices_.push_back(vertexAt(point - origin));
        // An edge is built once per line and on shared vertices, so that neighbouring faces meet
        // in the same edge. edges_[i] stands for line i, which oriented() and SkinOf::keepTags()
        // rely on.
        for (const Skin::Line& line : skin.lines)
            edges_.push_back(edgeBetween(vertices_[line.start], vertices_[line.end]));
        TopoDS_Builder builder;
        TopoDS_Shell shell;
        builder.MakeShell(shell);
        forEachPatch(skin, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
            if (!patch.isRuled) return addFlat(builder, shell, patch, loops, origin);
            const auto at = [&](size_t corner) { return skin.points[patch.corners[corner]] - origin; };
            // With heights 0, 0, 1, 0 over the corners of a unit square the middle lies at 1/4,
            // and the volume under the fan is 1/4: the mean of 1/3 and 1/6 under the two folds
            // that Skin::volume() averages.
            const CxGeVector3d middle = (at(0) + at(1) + at(2) + at(3)) / 4;
            addFan(builder, shell, patch, loops.front(), middle, origin);
        });
        shell.Closed(true);
        builder.MakeSolid(solid_);
        builder.Add(solid_, shell);
    }

    const TopoDS_Solid& solid() const { return solid_; }
    const std::vector<TopoDS_Edge>& edges() const { return edges_; }
    /// The faces, each with the tags of the patch that it belongs to.
    const std::vector<std::pair<TopoDS_Face, uint32_t>>& faces() const { return faces_; }

private:
    static TopoDS_Vertex vertexAt(const CxGeVector3d& place) {
        return BRepBuilderAPI_MakeVertex(gp_Pnt(place.x, place.y, place.z)).Vertex();
    }
    static TopoDS_Edge edgeBetween(const TopoDS_Vertex& start, const TopoDS_Vertex& end) {
        return BRepBuilderAPI_MakeEdge(start, end).Edge();
    }
    TopoDS_Edge oriented(Skin::Use use) const {
        const TopoDS_Edge& edge = edges_[use.line()];
        return use.isReversed() ? TopoDS::Edge(edge.Reversed()) : edge;
    }
    static gp_Pln planeThrough(const CxGeVector3d& place, const CxGeVector3d& normal) {
        return {gp_Pnt(place.x, place.y, place.z), gp_Dir(normal.x, normal.y, normal.z)};
    }

    void addFlat(TopoDS_Builder& builder, TopoDS_Shell& shell, const Skin::Patch& patch,
                 std::span<const std::span<const Skin::Use>> loops, const CxGePoint3d& origin) {
        CxGeVector3d normal;
        const CxGeVector3d place = skin_.points[skin_.startOf(loops.front().front())] - origin;
        // The first loop alone gives the normal. It runs counter-clockwise seen from outside, so
        // the sum points outwards; holes would only shorten it.
        for (const Skin::Use use : loops.front())
            normal = normal + (skin_.points[skin_.startOf(use)] - origin - place)
                                  .cross(skin_.points[skin_.endOf(use)] - origin - place);
        std::vector<TopoDS_Wire> wires;
        for (const auto loop : loops) {
            BRepBuilderAPI_MakeWire wire;
            for (const Skin::Use use : loop)
                wire.Add(oriented(use));
            wires.push_back(wire.Wire());
        }
        BRepBuilderAPI_MakeFace face(planeThrough(place, normal), wires.front());
        for (size_t i = 1; i < wires.size(); ++i)
            face.Add(wires[i]);
        add(builder, shell, face.Face(), patch.tags);
    }

    void addFan(TopoDS_Builder& builder, TopoDS_Shell& shell, const Skin::Patch& patch, std::span<const Skin::Use> loop,
                const CxGeVector3d& middle, const CxGePoint3d& origin) {
        const TopoDS_Vertex centre = vertexAt(middle);
        std::vector<TopoDS_Edge> spokes;
        // Spoke i runs from the centre to the start of use i. Triangle i goes out along it, then
        // along the use, and back along the next spoke, so two neighbouring triangles use the
        // spoke between them in opposite directions, as a closed shell needs.
        for (const Skin::Use use : loop)
            spokes.push_back(edgeBetween(centre, vertices_[skin_.startOf(use)]));
        for (size_t i = 0; i < loop.size(); ++i) {
            const CxGeVector3d start = skin_.points[skin_.startOf(loop[i])] - origin - middle;
            const CxGeVector3d end = skin_.points[skin_.endOf(loop[i])] - origin - middle;
            const TopoDS_Edge back = TopoDS::Edge(spokes[(i + 1) % loop.size()].Reversed());
            const TopoDS_Wire wire = BRepBuilderAPI_MakeWire(spokes[i], oriented(loop[i]), back).Wire();
            add(builder, shell, BRepBuilderAPI_MakeFace(planeThrough(middle, start.cross(end)), wire).Face(),
                patch.tags);
        }
    }

    void add(TopoDS_Builder& builder, TopoDS_Shell& shell, const TopoDS_Face& face, uint32_t tags) {
        builder.Add(shell, face);
        faces_.emplace_back(face, tags);
    }

    const Skin& skin_;
    std::vector<TopoDS_Vertex> vertices_;
    std::vector<TopoDS_Edge> edges_;
    std::vector<std::pair<TopoDS_Face, uint32_t>> faces_;
    TopoDS_Solid solid_;
};

/// What the kernel left, as a skin again.
class SkinOf {
public:
    SkinOf(BRepAlgoAPI_Cut& cut, const CxGePoint3d& origin) : cut_(cut), origin_(origin) {}

    /// Gives their tags to what became of the edges and faces of an operand.
    void keepTags(const Skin& operand, const ShapeOf& shape) {
        // The table starts from the lists already in the skin, so on the second call equal lists
        // of both operands share one place.
        TagTable tags(skin_.tagLists);
        for (size_t i = 0; i < operand.lines.size(); ++i)
            keep(shape.edges()[i], tags.place(operand.tagLists[operand.lines[i].tags]));
        for (const auto& [face, tag] : shape.faces())
            keep(face, tags.place(operand.tagLists[tag]));
    }

    Skin read() {
        // The explorer passes the orientation of a face on to its wires and edges, so the loops of
        // a reversed face turn with it. The loops go in before their patch, which claims them by
        // count.
        for (TopExp_Explorer face(cut_.Shape(), TopAbs_FACE); face.More(); face.Next()) {
            uint32_t loops = 0;
            for (TopExp_Explorer wire(face.Current(), TopAbs_WIRE); wire.More(); wire.Next(), ++loops)
                skin_.addLoop(loopOf(wire.Current()));
            skin_.addPatch(loops, tagsOf(face.Current()));
        }
        // The skin is moved out, so read() can serve only once.
        return std::move(skin_);
    }

private:
    void keep(const TopoDS_Shape& shape, uint32_t tags) {
        // Tags 0 need no entry, since tagsOf() gives 0 for what it does not find. The kernel lists
        // no modified parts for a shape that came through unchanged, so below that shape itself is
        // bound.
        if (tags == 0 || cut_.IsDeleted(shape)) return;
        const TopTools_ListOfShape& parts = cut_.Modified(shape);
        if (parts.IsEmpty()) tags_.Bind(shape, int(tags));
        for (const TopoDS_Shape& part : parts)
            tags_.Bind(part, int(tags));
    }
    uint32_t tagsOf(const TopoDS_Shape& shape) const {
        // The map compares shapes without regard to orientation, so either use of an edge finds
        // its tags. The spokes of a fan are not passed to keep() and bring no tags.
        const int* tags = tags_.Seek(shape);
        return tags ? uint32_t(*tags) : 0;
    }

    uint32_t pointOf(const TopoDS_Vertex& vertex, const TopoDS_Edge& edge, bool isFirst) {
        // The kernel's indexed maps count from 1 and give 0 for what they lack. A vertex and its
        // point are added together, so the point's number is one less than the vertex's.
        const int known = vertices_.FindIndex(vertex);
        if (known) return uint32_t(known - 1);
        vertices_.Add(vertex);
        const BRepAdaptor_Curve curve(edge);
        // The curve's parameters follow the forward edge: the first vertex of a reversed edge lies
        // at its last parameter.
        const bool isStart = isFirst == (edge.Orientation() == TopAbs_FORWARD);
        const gp_Pnt place = curve.Value(isStart ? curve.FirstParameter() : curve.LastParameter());
        return skin_.addPoint(origin_ + CxGeVector3d{place.X(), place.Y(), place.Z()});
    }

    Skin::Use useOf(const TopoDS_Edge& edge) {
        const uint32_t start = pointOf(TopExp::FirstVertex(edge, true), edge, true);
        const uint32_t end = pointOf(TopExp::LastVertex(edge, true), edge, false);
        const bool isReversed = edge.Orientation() == TopAbs_REVERSED;
        const int known = edges_.FindIndex(edge);
        if (known) return Skin::Use(uint32_t(known - 1), isReversed);
        edges_.Add(edge);
        // The line is stored in the edge's forward direction. A reversed edge from point 4 to
        // point 7 becomes a line from 7 to 4, whose reversed use starts at 4 again.
        return Skin::Use(skin_.addLine(isReversed ? end : start, isReversed ? start : end, tagsOf(edge)), isReversed);
    }

    /// The edges of a wire in their order; the kernel gives them in any.
    std::vector<Skin::Use> loopOf(const TopoDS_Shape& wire) {
        std::multimap<uint32_t, Skin::Use> byStart;
        for (TopExp_Explorer edge(wire, TopAbs_EDGE); edge.More(); edge.Next()) {
            const Skin::Use use = useOf(TopoDS::Edge(edge.Current()));
            byStart.emplace(skin_.startOf(use), use);
        }
        std::vector<Skin::Use> loop;
        // Begins at the lowest point number and goes on where the last use ended: 5-2, 2-9 and 9-5
        // come out as 2-9, 9-5, 5-2. A use is erased once taken, so the walk ends even if it
        // passes a point twice.
        for (auto next = byStart.begin(); next != byStart.end(); next = byStart.find(skin_.endOf(loop.back()))) {
            loop.push_back(next->second);
            byStart.erase(next);
        }
        return loop;
    }

    BRepAlgoAPI_Cut& cut_;
    CxGePoint3d origin_;
    Skin skin_;
    TopTools_DataMapOfShapeInteger tags_;
    TopTools_IndexedMapOfShape vertices_, edges_;
};

// Needs at least one point in from. The tags must be kept before read() looks them up, and result
// is written only after everything else has succeeded. The kernel's builders throw a
// Standard_Failure when asked for a shape that they could not make, such as an edge without
// length; that also ends in false.
bool cut(const Skin& from, const Skin& hole, Skin& result) try {
    const CxGePoint3d origin = from.points.front();
    const ShapeOf body(from, origin), tool(hole, origin);
    BRepAlgoAPI_Cut cut(body.solid(), tool.solid());
    if (!cut.IsDone() || cut.HasErrors()) return false;
    SkinOf skin(cut, origin);
    skin.keepTags(from, body);
    skin.keepTags(hole, tool);
    result = skin.read();
    return true;
} catch (const Standard_Failure&) {
    return false;
}

} // namespace

} // namespace Kgm

// C linkage leaves the name unmangled, so it must stay equal to generalCutName, and the signature
// must stay that of GeneralCut.
extern "C" __attribute__((visibility("default"))) bool rvcGeneralCut(const Kgm::Skin& from, const Kgm::Skin& hole,
                                                                     Kgm::Skin& result) {
    return Kgm::cut(from, hole, result);
}
