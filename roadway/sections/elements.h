// The points, links and shapes of a cross-section.
//
// Plain values, made and copied for every subassembly at every station of a corridor. They name each other by their
// position in the lists of one RvcSubassemblyData, which keeps these positions right; a record by itself checks none.
#pragma once

#include "platform/geometry/matrix.h"
#include "platform/geometry/point.h"
#include "roadway/sections/code_list.h"
#include "roadway/sections/index_list.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

class FieldList;

/// No such element: the answer of operations that give an index or a count.
constexpr uint32_t noIndex = 0xFFFFFFFF;

enum class ElementKind : uint32_t { point = 1, link = 2, shape = 3 };
inline constexpr std::array elementKinds{ElementKind::point, ElementKind::link, ElementKind::shape};

/// One value for each kind of elements, in the order of the kinds.
template <class T> struct ByElementKind : std::array<T, elementKinds.size()> {
    T& of(ElementKind kind) { return (*this)[static_cast<uint32_t>(kind) - 1]; }
    const T& of(ElementKind kind) const { return (*this)[static_cast<uint32_t>(kind) - 1]; }
};

/// What all elements have in common.
struct RvcSubassemblyElementData {
    enum Flag : uint32_t {
        dashed = 0x1,        // links: drawn with the linetype "DASHED"
        direction = 0x2,     // links: an arrowhead at the end of each segment
        linkOption = 0x4,    // links: an option that their subassembly hands on
        marked = 0x40000000, // changed by hand
        hidden = 0x80000000, // left out of drawings, snaps, intersections and labels
    };

    CodeList codes;
    uint32_t flags = 0; // all 32 bits are kept and filed, also those without a meaning here

    bool addCode(std::string_view code) { return codes.add(code); }
    bool removeCode(std::string_view code) { return codes.remove(code); }

    bool has(Flag flag) const { return flags & flag; }
    void set(Flag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }
    bool isHidden() const { return has(hidden); }
    void setHidden(bool on) { set(hidden, on); }
    bool isMarked() const { return has(marked); }
    void setMarked(bool on) { set(marked, on); }
    bool isLinkOption() const { return has(linkOption); }
    void setLinkOption(bool on) { set(linkOption, on); }

    bool operator==(const RvcSubassemblyElementData&) const = default;
    void fields(FieldList& file);
};

/// A point: x runs along the baseline, y is the offset and z the elevation, from the origin of the subassembly. What
/// subassembly code reports has x = 0.
struct RvcSubassemblyPointData : RvcSubassemblyElementData {
    double x = 0, y = 0, z = 0;

    RvcSubassemblyPointData() = default;
    RvcSubassemblyPointData(double x, double y, double z) : x(x), y(y), z(z) {}

    CxGePoint3d position() const { return {x, y, z}; }
    void setLocation(const CxGePoint3d& location) {
        x = location.x;
        y = location.y;
        z = location.z;
    }
    /// Transforms the point, then adds the elevation offset.
    void transformBy(const CxGeMatrix3d& matrix, double elevationOffset = 0);

    /// Compares coordinates within the point tolerance in force, codes and flags exactly.
    bool operator==(const RvcSubassemblyPointData& other) const;
    /// Files the point. Drawings from before version 811 hold the normal of the section with each of its points.
    void fields(FieldList& file, CxGeVector3d& normal);
};

/// A line through points, normally through two.
struct RvcSubassemblyLinkData : RvcSubassemblyElementData {
    IndexList pointIndices;

    bool operator==(const RvcSubassemblyLinkData&) const = default;
    void fields(FieldList& file);
};

/// Calls `visit(from, to, index)` with both ends of each segment of a link, and the index of the second one. Points for
/// which `placeOf(index)` gives no place are passed over.
template <class PlaceOf, class Visit>
void forEachSegment(const RvcSubassemblyLinkData& link, const PlaceOf& placeOf, const Visit& visit) {
    std::optional<CxGePoint3d> previous;
    for (const uint32_t index : link.pointIndices) {
        const std::optional<CxGePoint3d> place = placeOf(index);
        if (!place) continue;
        if (previous) visit(*previous, *place, index);
        previous = place;
    }
}

/// An area bounded by links, with holes.
struct RvcSubassemblyShapeData : RvcSubassemblyElementData {
    IndexList linkIndices;                 // the outer boundary, in its order
    std::vector<IndexList> innerLinkLists; // the boundary of each hole

    /// Adds a hole and gives its length; `noIndex` without links.
    uint32_t addInnerList(std::span<const uint32_t> links);

    bool operator==(const RvcSubassemblyShapeData&) const = default;
    void fields(FieldList& file);

    // ---- What only other modules call
    /// Appends a link to the hole at the position, or begins the next hole. Gives the hole's new length; `noIndex` for
    /// a position further on.
    uint32_t addLinkToInnerList(uint32_t position, uint32_t link);
};
