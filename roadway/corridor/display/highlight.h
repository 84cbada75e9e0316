// What editors of corridors show on top of the drawing for a while, so that users see which region, target or line is
// meant. Other modules have these editors.
//
// An editor makes a highlight, puts it into `transientDrawables()` and keeps owning it. It shows the corridor as it is
// at each draw, and leaves out what cannot be read. Where the drawing does not show lineweights the lines are as wide
// as their lineweight says.
#pragma once

#include "platform/framework/object_reference.h"
#include "platform/services/glyph.h"
#include "roadway/common/station_range.h"

#include <optional>
#include <set>
#include <string>

class CxDbEntity;
class CxDbPolyline;
class RvcDbAlignment;
class RvcDbCorridor;
class RvcSubassemblyData;
struct PlacedSection;
struct RvcCorridorFeatureLine;
struct RvcSubassemblyLinkData;

/// How one part of a highlight looks.
struct RvcHighlightGraphics {
    bool enabled = true;
    CxCmColor color;
    int32_t lineweight = 50; // hundredths of a millimetre
};

class RvcCorridorHighlightDrawable : public RvcGlyph {
public:
    enum HighlightKind : uint32_t {
        kBaseline = 0, // its alignment, or a stretch of it
        kRegion = 1,   // outlines, cross-sections, and what its subassemblies aim at
        // These three have the traits of the picture
        kFeatureLine = 2,
        kObject = 3,
        kPointList = 4,
        kTargetMapping = 5, // a region with one of its subassemblies and what that aims at
    };

    RvcCorridorHighlightDrawable(HighlightKind kind, CxDbObjectId corridor, uint32_t baseline, uint32_t region = 0,
                                 CxDbObjectId subassembly = {});
    /// Shows a list of points (kPointList), in any case with the width of its lineweight if `forceWidth` is set.
    RvcCorridorHighlightDrawable(CxDbObjectId corridor, CxGePoint3dArray points, bool forceWidth);
    /// Shows a feature line (kFeatureLine) as it is at this moment: a rebuild makes others.
    RvcCorridorHighlightDrawable(CxDbObjectId corridor, const RvcCorridorFeatureLine& line, bool forceWidth);
    /// Shows an object (kObject): whatever a subassembly can aim at.
    RvcCorridorHighlightDrawable(CxDbObjectId object, bool forceWidth);

    CxDbObjectId corridorId() const { return corridor_; }
    /// The drawing of the corridor; null without one.
    CxDbDatabase* database() const { return corridor_.database(); }

    // How each part looks, at first as the settings of the corridor commands say
    RvcHighlightGraphics baseline, boundary, horTargets, codeLinks, assembly, subassembly;
    bool showsSurfaceTargets = false, showsProfileTargets = false; // of a target mapping

    /// Links with these codes are shown once more as `codeLinks` says, in all highlights.
    static std::set<std::string>& highlightLinkCodes();

    /// Shows only this stretch of the baseline. False and unchanged: this is no highlight of a baseline, or the
    /// alignment does not reach there.
    bool setStationRange(double start, double end);
    /// Shows only the stretch of the baseline between the places that are closest to these points in plan.
    bool setStationRange(const CxGePoint3d& start, const CxGePoint3d& end);

    void draw(CxGiWorldDraw& out) override;
    /// Draws an object once more for one window, in the look of targets. It stays as it is.
    void drawEntityCopy(const CxDbEntity& entity, CxGiViewportDraw& out) const;

protected:
    /// Makes a highlight of something else, which draws itself. Reads no settings.
    explicit RvcCorridorHighlightDrawable(CxDbObjectId corridor) : kind_(kRegion), corridor_(corridor) {}

    void drawBaseline(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const;
    /// Draws the outlines of the region along its baseline and along each offset baseline.
    void drawRegionBoundaries(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const;
    /// Draws the cross-sections of the region; while `subassembly` is enabled only those of the one subassembly.
    void drawRegionAssemblies(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const;
    void drawTargets(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const;
    /// Draws a subassembly where it stands in the drawing.
    void drawSubassembly(CxGiWorldDraw& out, CxDbObjectId subassembly) const;
    void drawObject(CxGiWorldDraw& out, CxDbObjectId object) const;
    void drawLine(CxGiWorldDraw& out, std::span<const CxGePoint3d> points, bool closed = false) const;

    struct Place {
        uint32_t baseline = 0, region = 0;
        CxDbObjectId subassembly;
    };
    Place place_;

private:
    void readSettings();
    /// The alignment of a highlighted baseline; closed for all other highlights.
    Opened<RvcDbAlignment> highlightedAlignment() const;
    bool drawsWide() const { return forceWidth_ || !showsLineweights(database()); }
    void drawAlignment(CxGiWorldDraw& out, CxDbObjectId alignment) const;
    /// Draws a polyline with its widths, or `wide`: as wide as the lineweight in force says.
    static void drawPolyline(CxGiWorldDraw& out, CxDbPolyline& line, bool wide);
    /// Draws the lines and arcs that an entity draws itself.
    void drawEntityGraphics(CxGiWorldDraw& out, const CxDbEntity& entity) const;
    void drawPoints(CxGiWorldDraw& out, const RvcDbCorridor& corridor, const PlacedSection& section) const;
    void drawLinks(CxGiWorldDraw& out, const RvcDbCorridor& corridor, const PlacedSection& section) const;

    HighlightKind kind_;
    CxDbObjectId corridor_, object_;
    std::optional<StationSpan> range_;
    std::vector<CxGePoint3dArray> lines_;
    bool forceWidth_ = false;
};

class RvcCorridorRegionHighlightDrawable : public RvcCorridorHighlightDrawable {
public:
    RvcCorridorRegionHighlightDrawable(CxDbObjectId corridor, uint32_t baseline, uint32_t region)
        : RvcCorridorHighlightDrawable(kRegion, corridor, baseline, region) {}

    /// Whether this is the highlight of a region: so editors find it again.
    bool isRegion(CxDbObjectId corridor, uint32_t baseline, uint32_t region) const {
        return corridor == corridorId() && baseline == place_.baseline && region == place_.region;
    }
};

/// Shows a region with the targets of a subassembly; at first only the cross-sections of the region.
class RvcCorridorTargetMappingHighlightDrawable : public RvcCorridorHighlightDrawable {
public:
    RvcCorridorTargetMappingHighlightDrawable(CxDbObjectId corridor, uint32_t baseline, uint32_t region,
                                              CxDbObjectId subassembly)
        : RvcCorridorHighlightDrawable(kTargetMapping, corridor, baseline, region, subassembly) {
        applyTargetMappingDefaults();
    }
    void applyTargetMappingDefaults();
};
