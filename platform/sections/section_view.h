// A cross-section on paper: what the sections of a sample line show, over a grid of offsets and elevations.
//
// The view draws frame, grid and title. The sections of its line are entities of their own and draw themselves into
// every view of it (see RvcDbSection).
#pragma once

#include "platform/sections/sample_line.h"
#include "platform/views/graph_view.h"

/// How a view shows one section.
struct SectionDisplay {
    CxDbObjectId section;
    bool draw = true, overrideStyle = false;
    CxDbObjectId style; // counts when it overrides that of the section

    /// Gives the style in which the view draws a section that has this one of its own.
    CxDbObjectId styleInsteadOf(CxDbObjectId own) const { return overrideStyle ? style : own; }

    bool operator==(const SectionDisplay&) const = default;
    void fields(FieldList& file);
};

class RvcDbSectionView : public GraphView {
public:
    /// Makes a view whose lower left corner is at the place.
    explicit RvcDbSectionView(CxDbObjectId sampleLine = {}, const CxGePoint2d& place = {})
        : GraphView(sampleLine, place) {}

    CxDbObjectId sampleLineId() const { return subject(); }

    /// The frame, as wide as the line and as high as what its sections show, unless somebody has set a range. Looks at
    /// all sections of the line.
    std::optional<GraphFrame> frame() const override;
    std::optional<ValueRange> offsetRange() const;
    std::optional<ValueRange> elevationRange() const;
    /// Sets the offsets that the view shows. None: the range follows the sections again.
    void setOffsetRange(std::optional<ValueRange> range);
    void setElevationRange(std::optional<ValueRange> range);

    /// How sections are shown. The first entry of a section decides; without one it is drawn in its own style.
    const std::vector<SectionDisplay>& sections() const;
    void setSections(std::vector<SectionDisplay> sections);
    SectionDisplay displayOf(CxDbObjectId section) const;

    /// The name of the view, else the station of its line.
    std::string title() const;
    void drawPaper(TesStreamCxGi& out) const;
    /// Draws a marker where a line crosses the sample line.
    void drawLine(TesStreamCxGi& out, const CurvePath& line, CxDbObjectId markerStyle) const override;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

protected:
    const StyleClass* styleClass() const override { return &styles::sectionView; }
    /// Lists all sections of the line.
    CxDbObjectIdArray content() const override;

private:
    std::optional<ValueRange> elevationsOfSections() const;

    std::optional<ValueRange> offsets_, elevations_;
    std::vector<SectionDisplay> sections_;
};

/// What a section view shows of a corridor. The corridor module tells it through its class of sections.
struct SectionContext {
    double station = 0; // of the sample line
    CxDbObjectId alignment;
    CxDbObjectId corridor;
    uint32_t baselineIndex = 0;
    std::string offsetName; // of an offset of the assembly; "": the baseline itself
    CxDbObjectId offsetAlignment;
    CxDbObjectId codeSetStyle;
};
/// What the view shows of a corridor. None: the object is no section view, or its line does not cut a corridor.
std::optional<SectionContext> sectionContext(CxDbObjectId sectionView);

/// Makes a view for each line of a group, in columns from bottom to top. Lines that have one already are left out.
CxDbObjectIdArray addSectionViews(CxDbObjectId group, const CxGePoint2d& place, size_t viewsPerColumn);
/// Moves views into columns from bottom to top, by station, with just enough room for titles between what they show
/// now. Gives the place beside them where others can begin.
CxGePoint2d arrangeSectionViews(CxDbObjectIdArray views, const CxGePoint2d& place, size_t viewsPerColumn);
