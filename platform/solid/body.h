// Solids and sheets in space, made by sweeping cross-sections.
//
// Bodies and wires are values: they copy, nothing has to be freed, and an empty body says why it is empty. All their
// edges are straight. Between two sections the faces are ruled: from edge to edge, curved where the edges are not
// parallel. Volumes are exact for these faces, not for triangles in their place.
//
// Tags are numbers that a caller hangs on edges and vertices of a section, such as places in a list of codes. They go
// on through everything that is made of the section, and are compared as lists.
#pragma once

#include "platform/geometry/extents.h"
#include "platform/geometry/matrix.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Kgm {

/// Ends that are closer than this are one place.
constexpr double leastLength = 1e-7;

using Tags = std::vector<int32_t>;

struct Vertex {
    CxGePoint3d position;
    Tags tags;
    bool dividesEdge = false; // the edges on both sides are parts of one, which other sections may have undivided
};
struct Edge {
    Vertex start, end;
    Tags tags;
};

/// A chain of edges: each starts where the one before it ends. It may touch and cross itself. An edge without length
/// stands for one that has some in the next section.
struct Wire {
    std::vector<Edge> edges;

    bool isClosed() const;
    void transform(const CxGeMatrix3d& transform);
};

struct Face {
    std::vector<Wire> loops; // the outer one first
    Tags tags;
};

/// The straight edge between two ends; none when they are one place.
std::optional<Edge> straightEdge(const CxGePoint3d& start, const CxGePoint3d& end);
/// Joins edges: where two meet, the vertex gets the tags of both. None without edges, and when there is a gap between.
std::optional<Wire> makeWire(std::vector<Edge> edges);
/// Makes a wire of edges between neighbouring points; points at the place of the one before are left out.
std::optional<Wire> makeWire(std::span<const CxGePoint3d> points);

/// Why a body is empty. Who shows it to users puts it into words.
enum class Fault {
    none,
    tooFewSections,
    emptySection,
    openSection,
    noVolume,
    nothingTaken, // by a hole
    noKernel,     // the library that cuts holes out is not installed
    notCut,       // that library has failed
    damaged,
};

/// Triangles for drawing: `faces` holds 3, then three places in `points`, for each.
struct Mesh {
    CxGePoint3dArray points;
    std::vector<int32_t> faces;
};

struct Skin;

/// A solid, a sheet or wires. It never changes; copies share the content.
class Body {
public:
    Body() = default;
    Body(Fault fault) : fault_(fault) {}
    explicit Body(Skin skin);

    explicit operator bool() const { return content_ != nullptr; }
    /// Whether both are the same to the last bit. Costs next to nothing where they share their content.
    bool operator==(const Body& other) const;
    Fault fault() const { return fault_; }

    bool isSolid() const;
    bool isSheet() const;
    CxDbExtents extents() const;
    /// The volume of a solid; 0 for what is none.
    double volume() const;

    /// All edges, each once and always in the same order.
    std::vector<Edge> edges() const;
    std::vector<Face> faces() const;
    Mesh mesh() const;
    /// The edges as places in the points of the mesh.
    std::vector<std::pair<uint32_t, uint32_t>> lines() const;

    /// The body moved, turned, scaled or mirrored.
    Body transformed(const CxGeMatrix3d& transform) const;

    /// The body as bytes for drawing files, with the tags.
    std::string bytes() const;
    static Body fromBytes(std::string_view bytes);

    /// What the body is made of; for the kernel's own sources. Not for an empty body.
    const Skin& skin() const { return *skin_; }

private:
    struct Content;
    std::shared_ptr<const Content> content_;
    const Skin* skin_ = nullptr; // in the content
    Fault fault_ = Fault::none;
};

enum class Loft { solid, sheet };
/// Sweeps from section to section: a solid has closed ones and gets a cap at both ends.
///
/// Edge follows edge, from the first on; the parts of a divided one follow those that the other section has of it.
/// Where two neighbouring sections differ in number, edges of the smaller one are halved, first to last and round after
/// round, until they agree; so what lies between two sections depends on these two alone. Nothing checks whether the
/// result crosses itself. The cost grows with the number of edges.
///
/// Vertices and edges of the sections keep their tags. An edge between two sections has those that both of its ends
/// have, a face those of all its edges in the sections that have any.
Body ruledLoft(const std::vector<Wire>& sections, Loft kind);

/// Cuts a hole out. One that lies inside, as a duct does, costs next to nothing, also where it begins or ends in a cap;
/// one that breaks through the skin takes the general kernel and its time. Fails when nothing is taken away.
Body subtract(const Body& from, const Body& hole);

/// Where the body meets the upright rectangle over a line in plan, between two elevations; empty when it doesn't.
///
/// A solid gives closed outlines, counter-clockwise for who sees the line run to the right, its holes clockwise. Where
/// it goes on beyond the rectangle they run along the border. A sheet gives open wires, from the side of its sections'
/// first vertex to that of the last.
///
/// An edge has the tags of the face that it crosses, a vertex those of the vertex or of the edge between two sections
/// that it lies on. What lies on the border has none, nor has a vertex on an edge of a section; none is made there when
/// the outline goes straight on.
///
/// A section that lies in the rectangle is cut once, be it the first or the last one. Without the start the first one
/// is not: where one body goes on behind another, that other one has been cut there.
std::vector<Wire> slice(const Body& body, const CxGePoint2d& from, const CxGePoint2d& to, double low, double high,
                        bool withStart = true);

/// Puts wires into a drawing.
Body wireBody(const std::vector<Wire>& wires);

} // namespace Kgm
