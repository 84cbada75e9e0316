/*
 * Merges cross-sections into one and keeps a stock of placeholder subassemblies in a block of the
 * drawing. Merging goes from points to links to shapes, because each step translates its indices
 * by the places that the step before has recorded. Points in the same place become one and share
 * their codes, while links and shapes are added even if equal ones exist.
 */
#include "roadway/subassembly/merged_sections.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

// Applies to each axis by itself: points 0.00008 apart in x, y and z are one, though their
// distance is about 0.00014.
constexpr double samePlace = 0.0001;

/// The places that the elements of one section have in the merged one.
using Places = std::vector<uint32_t>;

IndexList moved(const IndexList& indices, const Places& places) {
    IndexList result;
    // Indices that the section does not have are dropped: with places {0, 3}, the indices {0, 1,
    // 5} become {0, 3}.
    for (const uint32_t index : indices)
        if (index < places.size()) result.push_back(places[index]);
    return result;
}

uint32_t addPoint(RvcSubassemblyData& merged, const RvcSubassemblyPointData& point) {
    const auto& points = merged.points();
    const auto same = std::ranges::find_if(points, [&](const RvcSubassemblyPointData& each) {
        return std::abs(each.x - point.x) <= samePlace && std::abs(each.y - point.y) <= samePlace &&
               std::abs(each.z - point.z) <= samePlace;
    });
    if (same == points.end()) {
        const uint32_t added = merged.addPoint(0, 0);
        merged.setPoint(added, point);
        return added;
    }
    const auto index = static_cast<uint32_t>(same - points.begin());
    // Only the codes are carried over; all else stays as the first point at this place had it.
    for (const std::string& code : point.codes)
        merged.addPointCode(index, code);
    return index;
}

} // namespace

// The pointers must not be null. No sections give an empty result.
RvcSubassemblyData mergeCrossSections(std::span<const RvcSubassemblyData* const> sections) {
    RvcSubassemblyData merged;
    for (const RvcSubassemblyData* section : sections) {
        Places points, links;
        for (const RvcSubassemblyPointData& point : section->points())
            points.push_back(addPoint(merged, point));
        // Works on a copy, as the section is const and the indices are rewritten.
        for (RvcSubassemblyLinkData link : section->links()) {
            link.pointIndices = moved(link.pointIndices, points);
            links.push_back(merged.addLink());
            merged.setLink(links.back(), link);
        }
        for (RvcSubassemblyShapeData shape : section->shapes()) {
            shape.linkIndices = moved(shape.linkIndices, links);
            for (IndexList& inner : shape.innerLinkLists)
                inner = moved(inner, links);
            merged.setShape(merged.addShape(), shape);
        }
    }
    return merged;
}

CxDbObjectIdArray getPlaceholderSubassemblies(CxDbDatabase& drawing, size_t count) {
    constexpr std::string_view name = "*RVCDBSUBASSEMBLY_FAKEOBJECT_BLOCK_";
    if (count == 0) return {};
    const auto blocks = open<ObjectDictionary>(drawing.blocks(), Access::write);
    if (!blocks) return {};
    // The block is made once; later calls reuse the subassemblies in it.
    if (blocks->find(name).isNull()) blocks->set(name, std::make_unique<CxDbBlockTableRecord>());
    const CxDbObjectId block = blocks->find(name);
    auto known = open<CxDbBlockTableRecord>(block, Access::read);
    if (!known) return {};
    CxDbObjectIdArray ids = known->entities();
    // Closed before the loop adds entities to this same block.
    known.close();
    while (ids.size() < count) {
        const auto added = drawing.add(std::make_unique<RvcDbSubassembly>(), block);
        // The caller gets the full count or nothing.
        if (!added) return {};
        ids.push_back(added->objectId());
    }
    // Shortens only the list; surplus subassemblies stay in the block for later calls.
    ids.resize(count);
    return ids;
}
