// What the cross-sections of a region sweep along the road: each shape a solid, each link that bounds no shape a sheet.
//
// Shapes of one subassembly with the same codes belong together from station to station, in their order. Where their
// number changes they are paired so that they move least, and only what is left over begins or ends there. So the
// solids between two stations depend on these two alone, however the road is cut into regions.
//
// A shape that crosses itself encloses all of its parts, as it does for quantities. Where it begins or ceases to do so,
// one solid ends and the next one begins.
#pragma once

#include "platform/solid/body.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/solids/problems.h"

#include <memory>

/// One body that was swept, and the element that swept it.
struct SweptBody {
    FeatureLineOwner owner; // the assembly baseline
    CxDbObjectId subassembly;
    ElementKind kind = ElementKind::shape;
    CodeList codes;
    uint32_t index = 0; // of a shape or a point the first one's, of a link its place among the free ones
    /// Counts the bodies of the same kind and codes on the same assembly baseline, from 0; failed ones have a number
    /// too.
    uint32_t occurrence = 0;
    uint32_t rank = 0; // among those of the same subassembly, kind and codes that lie beside it
    StationSpan span;
    Kgm::Body body; // in the drawing
};

/// The bodies of a region. The main assembly baseline comes first; along each, bodies are ordered by subassembly.
struct RegionSolids {
    std::vector<SweptBody> bodies;
    std::vector<SweptBody> failed; // what should be there too; the empty body says why it is not
    SolidProblems problems;
};

/// Gives codes numbers, so that they can be found again on what is cut out of a solid.
class CodeNumbers {
public:
    Kgm::Tags of(const CodeList& codes);
    /// The codes behind numbers that this object has given.
    CodeList codesOf(const Kgm::Tags& numbers) const;

private:
    std::vector<std::string> names_;
};

struct SweepOptions {
    StationSpan span = everywhere;
    /// Leaves out what hangs from other baselines of the assembly. Null: nothing is left out.
    const RvcAssemblyBaseline* only = nullptr;
    SectionWalk::Results further; // at stations where the region has no results
    /// The numbers with which edges and vertices are tagged: the codes of their links and points. Null: no tags. With
    /// them the bodies are there to be cut: what a subassembly draws at one of two stations only grows up to that out
    /// of what it touches, and a shape that is open leaves its links.
    CodeNumbers* codes = nullptr;
    /// Whether points on no link sweep a strip that hangs one unit down.
    bool withPoints = false;
    bool withoutHoles = false;
};
RegionSolids sweepRegion(const CorridorBaseline& baseline, uint32_t region, const SweepOptions& options);

/// All solids of a region, kept until its results or its place change.
std::shared_ptr<const RegionSolids> solidsOfRegion(const CorridorBaseline& baseline, uint32_t region);

/// Lists the links that bound no shape, neither its outside nor a hole. Shapes that are open may count as none.
std::vector<uint32_t> collectFreeLinkIndices(const RvcSubassemblyData& section,
                                             const std::vector<uint32_t>& openShapes = {});
/// Lists the points that lie on no link.
std::vector<uint32_t> collectFreePointIndices(const RvcSubassemblyData& section);
