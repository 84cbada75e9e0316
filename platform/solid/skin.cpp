/*
 * Builds, turns, measures and checks the flat arrays that make up a skin. Neither loops nor
 * patches hold offsets: the uses of a loop begin where those of the loop before it end, and a
 * patch takes the next loops in turn, so the order of the add calls decides what belongs together.
 * The other methods index the arrays without checks and rely on what isSound() tests. TagTable
 * keeps lists of tags free of new duplicates.
 */
#include "platform/solid/skin.h"

#include <algorithm>

namespace Kgm {

// Points and their tags share one numbering, so both arrays must grow together.
uint32_t Skin::addPoint(const CxGePoint3d& point, uint32_t tags) {
    points.push_back(point);
    pointTags.push_back(tags);
    return uint32_t(points.size() - 1);
}

uint32_t Skin::addLine(uint32_t start, uint32_t end, uint32_t tags, bool joinsSections) {
    lines.push_back({start, end, tags, joinsSections});
    return uint32_t(lines.size() - 1);
}

void Skin::addLoop(std::span<const Use> loop) {
    uses.insert(uses.end(), loop.begin(), loop.end());
    loopSizes.push_back(uint32_t(loop.size()));
}

void Skin::addPatch(uint32_t loops, uint32_t tags) { patches.push_back({loops, tags, false, {}}); }

void Skin::addRuledPatch(std::span<const Use> loop, const std::array<uint32_t, 4>& corners, uint32_t tags) {
    // A loop added earlier that still waits for its patch would be taken instead of this one.
    addLoop(loop);
    patches.push_back({1, tags, true, corners});
}

CxGePoint3dArray Skin::pointsOf(std::span<const Use> loop) const {
    CxGePoint3dArray result;
    for (const Use use : loop)
        result.push_back(points[startOf(use)]);
    return result;
}

void Skin::reverse() {
    // Order and direction both turn: a-b, b-c, c-a becomes a-c, c-b, b-a, which still joins up.
    auto first = uses.begin();
    for (const uint32_t size : loopSizes) {
        std::reverse(first, first + size);
        first += size;
    }
    for (Use& use : uses)
        use = use.reversed();
    for (Patch& patch : patches)
        std::ranges::reverse(patch.corners);
}

double Skin::volume() const {
    if (kind != Kind::solid || points.empty()) return 0;
    const CxGePoint3d origin = points.front(); // near the body, for the sake of precision
    double sixfold = 0;
    forEachPatch(*this, [&](const Patch& patch, std::span<const std::span<const Use>> loops) {
        if (patch.isRuled) {
            // A ruled patch halves the space between the two ways to fold it along a diagonal.
            const auto at = [&](size_t corner) { return points[patch.corners[corner]] - origin; };
            const CxGeVector3d a = at(0), b = at(1), c = at(2), d = at(3);
            sixfold +=
                (tripleProduct(a, b, c) + tripleProduct(a, c, d) + tripleProduct(a, b, d) + tripleProduct(b, c, d)) / 2;
            return;
        }
        for (const auto loop : loops) {
            CxGeVector3d centre, doubleArea;
            for (const Use use : loop) {
                const CxGeVector3d start = points[startOf(use)] - origin;
                centre = centre + start / double(loop.size());
                doubleArea = doubleArea + start.cross(points[endOf(use)] - origin);
            }
            // doubleArea is twice the loop's area vector and centre lies in its plane, so the
            // product is six times the volume of the cone to the origin: a square of side 2 at
            // distance 3 gives 3 * 8 = 24, a volume of 4. Holes run the other way round and
            // subtract.
            sixfold += centre.dot(doubleArea);
        }
    });
    return sixfold / 6;
}

bool Skin::isClosed() const {
    std::vector<uint8_t> seen(lines.size());
    for (const Use use : uses) {
        // A line without uses stays at 0 and one with a single face at 1 or 2; neither passes the
        // test for 3.
        const uint8_t direction = use.isReversed() ? 2 : 1;
        if (seen[use.line()] & direction) return false;
        seen[use.line()] |= direction;
    }
    return std::ranges::all_of(seen, [](uint8_t directions) { return directions == 3; });
}

void Skin::fields(FieldList& file) {
    // The order of these calls is the layout of a stored skin.
    file.valueAs<uint32_t>(kind);
    file.list(points);
    file.list(pointTags);
    file.list(lines);
    file.list(uses);
    file.list(loopSizes);
    file.list(patches);
    file.list(tagLists);
}

bool Skin::isSound() const {
    const auto isTag = [&](uint32_t tags) { return tags < tagLists.size(); };
    const auto isPoint = [&](uint32_t point) { return point < points.size(); };
    if (kind > Kind::wires || pointTags.size() != points.size() || !std::ranges::all_of(pointTags, isTag)) return false;
    for (const Line& line : lines)
        if (!isPoint(line.start) || !isPoint(line.end) || !isTag(line.tags)) return false;
    size_t loopCount = 0, useCount = 0;
    for (const Patch& patch : patches) {
        if (patch.loops == 0 || !isTag(patch.tags) || !std::ranges::all_of(patch.corners, isPoint)) return false;
        loopCount += patch.loops;
    }
    for (const uint32_t size : loopSizes)
        useCount += size;
    // The sizes must cover the uses exactly and, except for wires, the patches must cover the
    // loops, because forEachPatch() walks both by adding up counts.
    if (useCount != uses.size() || (kind == Kind::wires ? !patches.empty() : loopCount != loopSizes.size()))
        return false;
    // This must come before the steps below, since startOf(), endOf() and isClosed() index the
    // lines unchecked.
    if (!std::ranges::all_of(uses, [&](Use use) { return use.line() < lines.size(); })) return false;
    size_t first = 0;
    for (const uint32_t size : loopSizes) {
        if (size == 0) return false;
        for (size_t i = first; i + 1 < first + size; ++i)
            if (endOf(uses[i]) != startOf(uses[i + 1])) return false;
        // Only wires may be open.
        if (kind != Kind::wires && endOf(uses[first + size - 1]) != startOf(uses[first])) return false;
        first += size;
    }
    return kind != Kind::solid || isClosed();
}

TagTable::TagTable(std::vector<Tags>& lists) : lists_(lists) {
    for (uint32_t i = 0; i < lists.size(); ++i)
        places_.emplace(lists[i], i);
}

uint32_t TagTable::place(const Tags& tags) {
    // Place 0 stands for no tags.
    if (tags.empty()) return 0;
    // The place is the size before the list is appended: with two lists there, a new one gets 2,
    // and an equal one later gets 2 again.
    const auto [entry, isNew] = places_.try_emplace(tags, uint32_t(lists_.size()));
    if (isNew) lists_.push_back(tags);
    return entry->second;
}

} // namespace Kgm
