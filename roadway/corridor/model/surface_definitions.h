// The surfaces of a corridor: what they are made from, and what cuts them.
#pragma once

#include "platform/common/findings.h"
#include "platform/geometry/outlines.h"
#include "platform/surfaces/tin.h"
#include "roadway/corridor/model/feature_lines.h"

/// Codes of cross-sections that give a surface its points and lines. The surface in the drawing is an object of its own
/// that asks the corridor for its triangles.
struct CorridorSurface {
    Guid guid = Guid::create(); // stays through everything
    std::string name;           // no two of a corridor have the same
    std::string description;    // that of the surface in the drawing, while there is one
    bool keepsSurface = true;   // it stands in the drawing; otherwise it is only made for those who ask
    bool secondFlag = false;    // kept for others
    CxDbObjectId styleId, secondId, renderMaterialId;
    CxDbObjectId surfaceEntityId; // the surface in the drawing, or null

    RvcImpCorridor::LinkMerge linkMergeMode = RvcImpCorridor::LinkMerge::none;
    /// Codes with an option: links with it are breaklines, else only their points count. Others only keep it.
    using Codes = std::map<std::string, bool, std::less<>>;
    Codes linkCodes, pointCodes, featureLineCodes;

    void fields(FieldList& file);
};

/// A polygon that bounds a surface. Surfaces have their masks by name. A mask that stands in a corridor is not changed
/// but replaced.
struct SurfaceMask {
    enum Flag : uint32_t {
        outside = 0x2,                // what lies outside goes; otherwise what lies inside
        notApplied = 0x4,             // the surface does not heed it
        isPolygon = 0x40000000,       // it has points of its own
        isCorridorExtents = 1u << 31, // it is as wide as the corridor; without either flag it follows feature lines
    };
    std::string name, description;
    CxDbObjectId renderMaterialId;
    uint32_t flags = notApplied;
    std::vector<RvcFeatureLineReference> references;
    std::vector<CxGePoint3d> polygon;
    Findings findings = {};

    /// What the mask is made of. The compiler asks what a new kind encloses and how people call it; files know it by a
    /// flag, and `fields` files what it has of its own.
    enum class Kind { featureLines, polygon, corridorExtents };
    Kind kind() const {
        return flags & isCorridorExtents ? Kind::corridorExtents
               : flags & isPolygon       ? Kind::polygon
                                         : Kind::featureLines;
    }
    bool followsLines() const { return kind() == Kind::featureLines; }
    bool operator==(const SurfaceMask&) const = default;
    void fields(FieldList& file);
};

/// A signature of the codes of a surface. Point codes count although the same points may come from links: they come
/// first then, and that decides where several triangulations are as good as each other.
RvcSignature signatureOfCodes(const CorridorSurface& surface);

/// What a mask encloses: either an outline or the ground of the corridor.
struct MaskArea {
    RvcSurface::CheckedPolygon outline;      // null: it crosses itself, or there is none
    std::vector<RvcGeUtils::Outline> ground; // polygons that may cross themselves and each other: they count together
};

/// Lines down a slope, from one feature line to another.
struct SlopePattern {
    RvcFeatureLineReference upper, lower;
    CxDbObjectId styleId;
    StationSpan span;
    bool fromStart = true, toEnd = true; // an end that is set lies where the lines begin or end, whatever the span says

    void moveStations(const StationMove& move) {
        move(span.start, span.end);
        move.exchange(fromStart, toEnd);
    }
    bool operator==(const SlopePattern&) const = default;
    void fields(FieldList& file);
};
