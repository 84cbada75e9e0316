// An exact Delaunay triangulation with edges that must stand.
//
// Points lie on a whole-numbered grid, so every test of side and circle is exact: no case depends on rounding, and the
// same points always give the same triangles, in whatever order they come. Elevations are the caller's business.
#pragma once

#include "platform/geometry/plan_grid.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

class Triangulation {
public:
    __extension__ using Wide = __int128;

    /// No triangle; as a vertex, the one at infinity. Every edge of the hull has a triangle with that vertex, so every
    /// triangle has three neighbours.
    static constexpr uint32_t none = UINT32_MAX;

    /// A triangle, counter-clockwise; the neighbour with the same number lies opposite the vertex. What is cut out of a
    /// triangle has its tag. Edges that must stand have marks on both sides.
    struct Triangle {
        std::array<uint32_t, 3> vertices, neighbours;
        std::array<uint8_t, 3> marks{}; // of the edges to the neighbours
        uint8_t tag = 0;

        bool isReal() const { return vertices[0] != none && vertices[1] != none && vertices[2] != none; }
    };
    using Edge = std::pair<uint32_t, uint32_t>;
    /// A vertex that was made where two edges that must stand cross: it lies on the earlier one.
    struct Crossing {
        uint32_t vertex;
        Edge earlier;
    };

    /// Triangulates points, which all differ. Without three that span a triangle there is none.
    explicit Triangulation(std::vector<GridPoint> points);

    const std::vector<GridPoint>& points() const { return points_; }
    const std::vector<Triangle>& triangles() const { return triangles_; }
    void setTag(uint32_t triangle, uint8_t tag) { triangles_[triangle].tag = tag; }
    /// The place of a vertex in an order that keeps neighbours in plan together. Vertices made later come last.
    uint32_t orderOf(uint32_t vertex) const { return vertex < order_.size() ? order_[vertex] : vertex; }

    /// The triangle that a point lies in or on. Outside the hull one with the vertex at infinity.
    uint32_t locate(GridPoint point) const;
    /// Makes a vertex where triangles are, and gives its number; an old one at this place serves.
    uint32_t insert(GridPoint point);

    /// Makes the edges from one vertex to another stand, and marks them with the bits, which are not 0. The way runs
    /// through vertices that only rounding has moved away from it. Where it crosses another such edge, both run through
    /// a vertex that lies less than `closest` steps of the grid beside them, or else through a new one.
    void connect(uint32_t from, uint32_t to, uint8_t marks, double closest = 0);
    /// Folds four points on one circle, as in every even bend, the same way wherever rounding has moved them to.
    void foldCirclesAlike();
    /// Takes free edges away that pass a vertex by no more than the rounding of the grid, in favour of edges to it:
    /// what lies on a line in the data has its triangles along this line, however the line runs over the grid.
    void straighten();
    /// Makes the edge opposite a corner of a triangle stand, and marks it with the bits beside those that it has.
    void mark(uint32_t triangle, size_t corner, uint8_t marks);
    /// The marks of an edge; 0: a free one, or none at all.
    uint8_t marksOf(uint32_t a, uint32_t b) const;
    /// The crossings in the order in which they were made. Their own edges may have been made by earlier ones.
    const std::vector<Crossing>& crossings() const { return crossings_; }

private:
    /// A piece of an edge that must stand. What it meets is measured by the whole edge, from its first to its last
    /// vertex: by the pieces, which rounding bends, it would creep along others that all but touch it, and away.
    struct Way {
        Edge ends;
        uint8_t marks;
        Edge whole;
    };
    /// What is in the way of an edge.
    struct Trace {
        uint32_t via = none;        // it runs through this vertex
        Edge obstacle{none, none};  // it crosses this edge, which must stand
        std::vector<Edge> crossing; // it crosses these free edges before
    };

    Wide side(uint32_t a, uint32_t b, uint32_t c) const;
    Wide side(uint32_t a, uint32_t b, GridPoint c) const;
    bool isInCircle(const std::array<uint32_t, 3>& triangle, size_t corner, uint32_t point) const;
    bool isFoldedAt(uint32_t one, uint32_t other) const;
    bool isInWayOf(uint32_t from, uint32_t to, const std::array<uint32_t, 3>& triangle, uint32_t opposite) const;
    double flatness(uint32_t a, uint32_t b, uint32_t c) const;
    GridPoint crossingOf(const Edge& a, const Edge& b) const;

    void start(uint32_t a, uint32_t b, uint32_t c);
    uint32_t addTriangle(const std::array<uint32_t, 3>& vertices, uint8_t tag);
    void setNeighbour(uint32_t triangle, uint32_t oldOne, uint32_t newOne);
    uint32_t place(uint32_t vertex);
    void flip(uint32_t triangle, size_t corner);
    bool mustFlip(uint32_t triangle, size_t corner) const;
    /// Whether the edge opposite a corner lies between two real triangles and need not stand.
    bool isFree(uint32_t triangle, size_t corner) const;
    template <class Corner> void flipWhere(const Corner& corner);
    /// The triangle to the left of the edge a-b and the number of its third corner.
    std::pair<uint32_t, size_t> triangleAt(uint32_t a, uint32_t b) const;
    /// The vertex on the other side of the edge opposite a corner.
    uint32_t across(uint32_t triangle, size_t corner) const;

    bool isBetween(const Edge& edge, GridPoint point) const;
    bool isBeside(const Way& way, uint32_t vertex, double closest = 0) const;
    Trace trace(const Way& way) const;
    void setMarks(uint32_t triangle, size_t corner, uint8_t marks);
    /// Marks an edge that is there.
    void fix(const Way& way);
    /// Takes the marks of an edge away; false: it had none, or is not there.
    bool release(const Edge& edge);
    /// An edge with its marks, and the one that it is a piece of.
    Way wayOf(const Edge& edge) const;
    uint32_t meetingOf(const Way& earlier, const Way& later, double closest);
    std::vector<uint32_t> neighboursOf(uint32_t vertex) const;
    /// Makes a way an edge, and marks it.
    void make(const Way& way, const std::vector<Edge>& crossing);
    void restore(std::vector<Edge> edges);

    std::vector<GridPoint> points_;
    std::vector<Triangle> triangles_;
    std::vector<uint32_t> triangleOf_;          // one of each vertex
    std::vector<uint32_t> order_;               // places of the vertices that were there at first
    std::unordered_map<uint64_t, Edge> wholes_; // of marked edges that are only pieces
    std::vector<Crossing> crossings_;
    // Work lists, kept for their memory: they are empty between two calls
    std::vector<uint32_t> changed_; // triangles that place() has yet to look at
    std::vector<Way> ways_;         // ways that connect() has yet to make
    mutable uint32_t last_ = 0;     // where the next search starts
    mutable uint32_t random_ = 1;
};
