/*
 * Takes one solid out of another, by a short way where possible and by the general kernel
 * otherwise. Both skins are first reduced to one convex hull per face, and the hulls tell which
 * faces of the hole lie in a flat face of the body and whether the skins meet elsewhere. If they
 * do not meet, the result is put together from the two skins without computing an intersection. If
 * they may meet, the kernel is loaded and its result is checked before it becomes a body.
 */
#include "platform/files/library_folder.h"
#include "platform/solid/journal.h"
#include "platform/solid/occt/general_cut.h"
#include "platform/solid/skin.h"

#include <algorithm>
#include <dlfcn.h>
#include <numbers>

namespace Kgm {

namespace {

/// The convex hull of a face, which holds all of it.
struct Hull {
    CxGePoint3dArray corners;
    std::vector<CxGeVector3d> edges, normals;
    CxDbExtents box;
    bool isFlat = false;
};

// A ruled patch lies within the hull of its four corners, so these stand for it; a flat face is
// held by its outline, and its inner loops add nothing.
Hull hullOf(const Skin& skin, const Skin::Patch& patch, std::span<const Skin::Use> outline) {
    Hull hull;
    if (patch.isRuled)
        for (const uint32_t corner : patch.corners)
            hull.corners.push_back(skin.points[corner]);
    else
        hull.corners = skin.pointsOf(outline);
    hull.isFlat = !patch.isRuled;
    const auto& corners = hull.corners;
    for (size_t i = 0; i < corners.size(); ++i) {
        hull.box.addPoint(corners[i]);
        hull.edges.push_back(corners[(i + 1) % corners.size()] - corners[i]);
    }
    // Four corners out of one plane span a tetrahedron: the consecutive corner triples give its
    // four face normals, and the two diagonals complete its six edges.
    if (patch.isRuled) {
        for (size_t i = 0; i < 4; ++i)
            hull.normals.push_back(hull.edges[i].cross(hull.edges[(i + 1) % 4]).normalized(0));
        hull.edges.push_back(corners[2] - corners[0]);
        hull.edges.push_back(corners[3] - corners[1]);
    } else {
        // Summing the cross products of a fan weights the triangles by signed area, so a concave
        // corner or three corners in a row do not spoil the direction.
        CxGeVector3d normal;
        for (size_t i = 0; i < corners.size(); ++i)
            normal = normal + (corners[i] - corners[0]).cross(corners[(i + 1) % corners.size()] - corners[0]);
        hull.normals.push_back(normal.normalized(0));
    }
    return hull;
}

bool isSeparatedAlong(const CxGeVector3d& axis, const Hull& a, const Hull& b) {
    const double length = axis.length();
    // Parallel edges give a cross product near zero, which is no direction and can prove nothing.
    if (length < 1e-12) return false;
    const auto range = [&](const Hull& hull) {
        double low = std::numeric_limits<double>::max(), high = -low;
        for (const CxGePoint3d& corner : hull.corners) {
            const double place = axis.dot(corner - a.corners[0]);
            low = std::min(low, place);
            high = std::max(high, place);
        }
        return std::pair(low, high);
    };
    const auto [lowA, highA] = range(a);
    const auto [lowB, highB] = range(b);
    // The axis need not have unit length, so the gap comes out scaled by it: with length 2, a gap
    // of 0.5 measures 1 and is compared with twice leastLength. Hulls that just touch are not
    // separated.
    return std::max(lowB - highA, lowA - highB) > leastLength * length;
}

/// Whether two convex hulls are apart: that is so exactly when they are apart along one of these axes.
bool isApart(const Hull& a, const Hull& b) {
    for (const Hull* hull : {&a, &b})
        for (const CxGeVector3d& normal : hull->normals) {
            if (isSeparatedAlong(normal, a, b)) return true;
            // Axes within the plane of a flat hull. Two hulls in one plane need them, as their
            // normals and the cross products of their edges all point out of that plane.
            for (const CxGeVector3d& edge : hull->edges)
                if (isSeparatedAlong(normal.cross(edge), a, b)) return true;
        }
    for (const CxGeVector3d& edge : a.edges)
        for (const CxGeVector3d& other : b.edges)
            if (isSeparatedAlong(edge.cross(other), a, b)) return true;
    return false;
}

/// Tells how often the skin goes round a point that is not near it: 1 inside, 0 outside.
double timesAround(const Skin& skin, const CxGePoint3d& place) {
    double solidAngle = 0;
    const auto add = [&](uint32_t p, uint32_t q, uint32_t r) {
        const CxGeVector3d a = skin.points[p] - place, b = skin.points[q] - place, c = skin.points[r] - place;
        const double la = a.length(), lb = b.length(), lc = c.length();
        // The signed solid angle of a triangle seen from the place; atan2 yields half of it, hence
        // the factor 2. The sign lets the parts of a fan that lie outside a concave loop cancel
        // out.
        solidAngle +=
            2 * std::atan2(tripleProduct(a, b, c), la * lb * lc + a.dot(b) * lc + b.dot(c) * la + c.dot(a) * lb);
    };
    forEachPatch(skin, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
        if (patch.isRuled) {
            add(patch.corners[0], patch.corners[1], patch.corners[2]);
            add(patch.corners[0], patch.corners[2], patch.corners[3]);
        } else
            for (const auto loop : loops)
                for (const Skin::Use use : loop)
                    add(skin.startOf(loop.front()), skin.startOf(use), skin.endOf(use));
    });
    // A full sphere is 4 pi. From the centre of a cube its six faces cover 4 pi / 6 each, which
    // gives 1.
    return solidAngle / (4 * std::numbers::pi);
}

/// A hole that touches the body only where it opens into one of its flat faces.
class InnerHole {
public:
    // Both skins are kept by reference and must outlive this object. A hull's index is the number
    // of its patch in the order of forEachPatch, which the other methods count on.
    InnerHole(const Skin& body, const Skin& hole) : body_(body), hole_(hole) {
        bodyHulls_ = hullsOf(body);
        holeHulls_ = hullsOf(hole);
        findOpenings();
    }

    bool touchesSkin() const {
        // Along the body's longest side only few faces lie beside each other.
        CxDbExtents box;
        for (const Hull& hull : bodyHulls_)
            box.addExt(hull.box);
        const CxGeVector3d size = box.maxPoint() - box.minPoint();
        // The body's faces are sorted by where they start along x or y, so that a face of the hole
        // is compared with a short run of them instead of all.
        const auto along = [&](const CxGePoint3d& point) { return size.x > size.y ? point.x : point.y; };
        std::vector<uint32_t> order(bodyHulls_.size());
        for (uint32_t i = 0; i < order.size(); ++i)
            order[i] = i;
        const auto start = [&](uint32_t face) { return along(bodyHulls_[face].box.minPoint()); };
        std::ranges::sort(order, {}, start);
        double longest = 0;
        for (const Hull& hull : bodyHulls_)
            longest = std::max(longest, along(hull.box.maxPoint()) - along(hull.box.minPoint()));
        for (uint32_t i = 0; i < holeHulls_.size(); ++i) {
            if (opensInto_[i] != closed) continue;
            const Hull& hull = holeHulls_[i];
            // No face is longer than longest, so one that starts earlier than this ends before the
            // hull begins. With longest 10 and a hull from 50 to 52, the search runs over faces
            // starting between 40 and 52, widened by leastLength.
            auto face = std::ranges::lower_bound(order, along(hull.box.minPoint()) - longest - leastLength, {}, start);
            for (; face != order.end() && start(*face) <= along(hull.box.maxPoint()) + leastLength; ++face)
                if (touches(hull, *face)) return true;
        }
        return false;
    }

    // Requires that touchesSkin() was false: then the hole does not cross the skin, and one point
    // tells for all of it. The point is taken on a ruled patch, as a flat one may lie in the
    // body's own face, where the count is not clear-cut. The mean of the four corners is the
    // middle of the patch.
    bool isInside() const {
        for (const Skin::Patch& patch : hole_.patches) {
            if (!patch.isRuled) continue;
            const auto at = [&](size_t corner) { return hole_.points[patch.corners[corner]]; };
            const CxGePoint3d middle = at(0) + ((at(1) - at(0)) + (at(2) - at(0)) + (at(3) - at(0))) / 4;
            return timesAround(body_, middle) > 0.5;
        }
        return false;
    }

    Skin takenOut() const {
        Skin result = body_, inner = hole_;
        // Turned round, the walls of the hole bound the material from its other side.
        inner.reverse();
        // The hole's tag lists are entered into the result's table, and tagPlaces leads from an
        // old index to the new one.
        TagTable tags(result.tagLists);
        std::vector<uint32_t> tagPlaces;
        for (const Tags& list : inner.tagLists)
            tagPlaces.push_back(tags.place(list));
        const auto firstPoint = uint32_t(result.points.size()), firstLine = uint32_t(result.lines.size());
        for (size_t i = 0; i < inner.points.size(); ++i)
            result.addPoint(inner.points[i], tagPlaces[inner.pointTags[i]]);
        for (const Skin::Line& line : inner.lines)
            result.addLine(firstPoint + line.start, firstPoint + line.end, tagPlaces[line.tags], line.joinsSections);
        for (Skin::Use& use : inner.uses)
            use = Skin::Use(firstLine + use.line(), use.isReversed());

        std::map<uint32_t, std::vector<std::vector<Skin::Use>>> openings; // by the face of the body
        uint32_t number = 0;
        forEachPatch(inner, [&](const Skin::Patch&, std::span<const std::span<const Skin::Use>> loops) {
            if (const uint32_t face = opensInto_[number++]; face != closed)
                for (const auto loop : loops)
                    openings[face].emplace_back(loop.begin(), loop.end());
        });
        // The loops of a patch follow one another, so adding one to a face shifts all later ones;
        // the lists are therefore built anew. The loops read below come from body_ and inner, not
        // from the lists cleared here.
        result.uses.clear();
        result.loopSizes.clear();
        result.patches.clear();
        number = 0;
        forEachPatch(body_, [&](Skin::Patch patch, std::span<const std::span<const Skin::Use>> loops) {
            for (const auto loop : loops)
                result.addLoop(loop);
            // An opening becomes a further loop of the body's face, and the hole's own face there
            // is dropped below. A face with one loop and two simple openings ends up with three.
            // For a face without openings the map yields an empty list.
            for (const auto& loop : openings[number++]) {
                result.addLoop(loop);
                ++patch.loops;
            }
            result.patches.push_back(patch);
        });
        number = 0;
        forEachPatch(inner, [&](Skin::Patch patch, std::span<const std::span<const Skin::Use>> loops) {
            if (opensInto_[number++] != closed) return;
            for (const auto loop : loops)
                result.addLoop(loop);
            patch.tags = tagPlaces[patch.tags];
            for (uint32_t& corner : patch.corners)
                corner += firstPoint;
            result.patches.push_back(patch);
        });
        return result;
    }

private:
    static constexpr uint32_t closed = UINT32_MAX;

    static std::vector<Hull> hullsOf(const Skin& skin) {
        std::vector<Hull> hulls;
        forEachPatch(skin, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
            hulls.push_back(hullOf(skin, patch, loops.front()));
        });
        return hulls;
    }

    // Needs a flat hull, whose single normal is that of its plane; the result is negative on the
    // material side.
    static double heightAbove(const Hull& flat, const CxGePoint3d& point) {
        return flat.normals[0].dot(point - flat.corners[0]);
    }

    /// Finds the flat faces of the hole that open into one of the body, in the same plane and looking the same way.
    void findOpenings() {
        opensInto_.assign(holeHulls_.size(), closed);
        isOpened_.assign(bodyHulls_.size(), false);
        for (size_t i = 0; i < holeHulls_.size(); ++i) {
            if (!holeHulls_[i].isFlat) continue;
            for (uint32_t face = 0; face < bodyHulls_.size(); ++face) {
                const Hull& flat = bodyHulls_[face];
                const auto isInPlane = [&](const CxGePoint3d& corner) {
                    return std::abs(heightAbove(flat, corner)) <= planeTolerance;
                };
                // The normals must agree: the top of a hole drilled down from the body's top looks
                // up as well. A face looking the other way belongs to a solid that rests against
                // the body from outside.
                if (!flat.isFlat || flat.normals[0].dot(holeHulls_[i].normals[0]) <= 0 ||
                    !std::ranges::all_of(holeHulls_[i].corners, isInPlane))
                    continue;
                opensInto_[i] = face;
                isOpened_[face] = true;
            }
        }
    }

    bool touches(const Hull& hull, uint32_t face) const {
        const Hull& other = bodyHulls_[face];
        // A wall of the hole meets the opened face at the rim, and that contact is expected. With
        // corners at heights 0 and -5 it does not count; a corner at height 1 sends the pair on to
        // the full test.
        if (isOpened_[face] && std::ranges::all_of(hull.corners, [&](const CxGePoint3d& corner) {
                return heightAbove(other, corner) <= planeTolerance;
            }))
            return false;
        return !isApart(hull, other);
    }

    static constexpr double planeTolerance = 1e-6;
    const Skin &body_, &hole_;
    std::vector<Hull> bodyHulls_, holeHulls_;
    std::vector<uint32_t> opensInto_; // for each face of the hole
    std::vector<bool> isOpened_;      // for each face of the body
};

/// The function of the general kernel. Its library is large and seldom needed, so it is loaded at the first use.
GeneralCut* generalCut() {
    // Runs once, so a failed load is remembered too and not tried again. RTLD_NOW makes missing
    // symbols show here and not during a cut, and RTLD_LOCAL keeps the library's symbols from
    // other libraries.
    static auto* const function = [] {
        void* library =
            dlopen((libraryFolder() / "librvcsolidkernel.so").c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
        return library ? reinterpret_cast<GeneralCut*>(dlsym(library, generalCutName)) : nullptr;
    }();
    return function;
}

} // namespace

Body subtract(const Body& from, const Body& hole) {
    if (!from.isSolid() || !hole.isSolid()) return Fault::nothingTaken;
    noteInJournal("subtract", std::array{from, hole});
    const InnerHole inner(from.skin(), hole.skin());
    // The hulls can overlap where the faces do not, so a reported touch may merely mean the longer
    // way through the kernel.
    if (!inner.touchesSkin()) return inner.isInside() ? Body(inner.takenOut()) : Fault::nothingTaken;
    GeneralCut* cut = generalCut();
    if (!cut) return Fault::noKernel;
    Skin result;
    if (!cut(from.skin(), hole.skin(), result)) return Fault::notCut;
    const double volume = result.volume();
    if (volume <= 0 || !result.isSound()) return Fault::notCut;
    // A cut must remove more than a billionth of the volume: from 1000, more than 0.000001. Less
    // is taken for rounding.
    if (from.volume() - volume <= 1e-9 * from.volume()) return Fault::nothingTaken;
    return Body(std::move(result));
}

} // namespace Kgm
