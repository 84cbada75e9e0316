// What a body is made of. For the kernel's own sources.
#pragma once

#include "platform/host/db/field_list.h"
#include "platform/solid/body.h"

#include <array>
#include <map>

namespace Kgm {

/// Faces that share edges that share points. In a solid every edge has two faces, which run along it in opposite
/// directions; seen from outside, the outer loop of a face runs counter-clockwise.
struct Skin {
    enum class Kind : uint32_t { solid, sheet, wires };

    /// A straight edge between two points. Tags are places in `tagLists`; 0: none.
    struct Line {
        uint32_t start = 0, end = 0, tags = 0;
        uint32_t joinsSections = 0; // 1: it runs from one section to the next
    };
    /// How a loop uses a line.
    struct Use {
        uint32_t code = 0;

        Use() = default;
        Use(uint32_t line, bool isReversed) : code(line << 1 | uint32_t(isReversed)) {}
        uint32_t line() const { return code >> 1; }
        bool isReversed() const { return code & 1; }
        Use reversed() const { return Use(line(), !isReversed()); }
    };
    /// A face: flat, or ruled between two section edges; then the corners are the ends of the one and, in the same
    /// order along the loop, those of the other. Further points on the section edges do not bend it.
    struct Patch {
        uint32_t loops = 1; // so many of `loopSizes`
        uint32_t tags = 0;
        uint32_t isRuled = 0;
        std::array<uint32_t, 4> corners{};
    };

    Kind kind = Kind::solid;
    CxGePoint3dArray points;
    std::vector<uint32_t> pointTags;
    std::vector<Line> lines;
    std::vector<Use> uses;           // of all loops, one after the other
    std::vector<uint32_t> loopSizes; // those that belong to no patch are wires
    std::vector<Patch> patches;
    std::vector<Tags> tagLists{{}};

    uint32_t addPoint(const CxGePoint3d& point, uint32_t tags = 0);
    uint32_t addLine(uint32_t start, uint32_t end, uint32_t tags = 0, bool joinsSections = false);
    /// Adds a loop. It belongs to the next patch, after those added before it.
    void addLoop(std::span<const Use> loop);
    void addPatch(uint32_t loops, uint32_t tags);
    void addRuledPatch(std::span<const Use> loop, const std::array<uint32_t, 4>& corners, uint32_t tags);

    uint32_t startOf(Use use) const { return use.isReversed() ? lines[use.line()].end : lines[use.line()].start; }
    uint32_t endOf(Use use) const { return startOf(use.reversed()); }
    CxGePoint3dArray pointsOf(std::span<const Use> loop) const;

    /// Turns the skin inside out.
    void reverse();
    double volume() const;
    /// Whether every line has two faces that run along it in opposite directions.
    bool isClosed() const;

    void fields(FieldList& file);
    /// Whether everything that it names is there: what files hold may be damaged.
    bool isSound() const;
};

/// Calls `visit` with each patch and its loops.
template <class Visit> void forEachPatch(const Skin& skin, Visit&& visit) {
    size_t loop = 0, first = 0;
    std::vector<std::span<const Skin::Use>> loops;
    for (const Skin::Patch& patch : skin.patches) {
        loops.clear();
        for (uint32_t i = 0; i < patch.loops; ++i, ++loop) {
            loops.emplace_back(skin.uses.data() + first, skin.loopSizes[loop]);
            first += skin.loopSizes[loop];
        }
        visit(patch, std::span<const std::span<const Skin::Use>>(loops));
    }
}

/// Gives equal lists of tags one place.
class TagTable {
public:
    explicit TagTable(std::vector<Tags>& lists);
    uint32_t place(const Tags& tags);

private:
    std::vector<Tags>& lists_;
    std::map<Tags, uint32_t> places_;
};

/// Six times the volume between the origin and a triangle.
inline double tripleProduct(const CxGeVector3d& a, const CxGeVector3d& b, const CxGeVector3d& c) {
    return a.dot(b.cross(c));
}

} // namespace Kgm

template <> inline constexpr bool isFiledRaw<Kgm::Skin::Line> = sizeof(Kgm::Skin::Line) == 16;
template <> inline constexpr bool isFiledRaw<Kgm::Skin::Use> = sizeof(Kgm::Skin::Use) == 4;
template <> inline constexpr bool isFiledRaw<Kgm::Skin::Patch> = sizeof(Kgm::Skin::Patch) == 28;
