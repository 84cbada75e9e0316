// Labels of the cross-sections of a corridor, in the section views of their sample line.
#pragma once

#include "roadway/sectioncorridor/section_corridor.h"

#include <set>

class TesStreamCxGi;

/// Collects the labels of elements and draws them at the end, over everything else: first those of shapes, then of
/// points, then of links. They keep clear of each other and of the lines in their view.
///
/// A view can show several corridors, each drawn by itself. So the labels of all of them are collected here, and find
/// the same places whichever is drawn; only those of the drawn section become visible.
class SectionLabelDrawing {
public:
    SectionLabelDrawing(TesStreamCxGi& out, RvcDbSectionCorridor& drawn);
    ~SectionLabelDrawing();
    SectionLabelDrawing(const SectionLabelDrawing&) = delete;
    SectionLabelDrawing& operator=(const SectionLabelDrawing&) = delete;

    void enterView(const RvcDbSectionView& view, const GraphFrame& frame);
    /// Notes a line of the view, in the drawing.
    void keepClearOf(std::span<const CxGePoint3d> line) { views_.back().room.addLine(line); }
    // Functions that say whose elements come next. The section stays open until the labels are drawn.
    void enterSection(RvcDbSectionCorridor& section, const GraphFrame& frame);
    void enterSubassembly(const RvcSectionCorridorDataKey& key, const TesObjectReference& subassembly,
                          const RvcRoadwayStateData& piece);
    /// Takes the label of an element, as ElementDrawing gives it.
    void add(ElementLabel label, CxDbObjectId styleOfCode);

    void draw();

private:
    struct Waiting {
        RvcDbSectionCorridor* section = nullptr;
        SectionLabel label;
        CxDbObjectId style;
        bool isInterpolated = false; // then the label says so
    };
    struct ViewLabels {
        LabelRoom room;
        ElementLabels<Waiting> labels;
        CxGePoint3dArray interpolated = {}; // places of such points
    };
    /// Opens the styles of labels, and makes their markers.
    std::vector<WaitingLabel> prepare(ViewLabels& view, std::vector<Waiting>& labels);
    void drawCodeLists(const std::vector<Waiting>& labels, double textHeight) const;

    TesStreamCxGi& out_;
    RvcDbSectionCorridor& drawn_;
    const double scale_;
    std::vector<ViewLabels> views_;
    std::set<RvcDbSectionCorridor*> sections_;

    RvcDbSectionCorridor* section_ = nullptr;
    GraphFrame frame_;
    LabelGroupIdentity group_;
    bool labelsPoints_ = true, labelsInterpolated_ = false, isOfReference_ = false, isInterpolated_ = false;
};

// ---- What only other modules call
/// Lets every point and link in section views also say all codes that it has, in letters of these heights, for those
/// who check a code set. Holds for all drawings until it is set again; off at first.
void setCodeListLabelOptions(bool isOn, double pointTextHeight, double linkTextHeight);
