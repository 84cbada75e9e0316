// Labels of the cross-sections of a corridor, in the section views of their sample line.
#pragma once

#include "roadway/sectioncorridor/section_corridor.h"

class TesStreamCxGi;

/// Lets every point and link in section views also say all codes that it has, in letters of these heights, for those
/// who check a code set. Holds for all drawings until it is set again; off at first.
void setCodeListLabelOptions(bool isOn, double pointTextHeight, double linkTextHeight);

/// Collects the labels of elements and draws them at the end, over everything else and apart from each other: first
/// those of shapes, then of points, then of links.
class SectionLabelDrawing {
public:
    SectionLabelDrawing(TesStreamCxGi& out, RvcDbSectionCorridor& section);

    // These say whose elements come next
    void enterView(const RvcDbSectionView& view, const GraphFrame& frame);
    void enterSubassembly(uint32_t baseline, const TesObjectReference& subassembly, const RvcRoadwayStateData& piece);
    /// Takes the label of an element, as ElementDrawing gives it.
    void add(ElementLabel label, CxDbObjectId styleOfCode);

    void draw();

private:
    struct Waiting {
        SectionLabel label;
        CxDbObjectId style;
        bool isOutOfDate = false; // then the label says so
    };
    void drawAll(std::vector<Waiting>& labels);
    void drawCodeLists(const std::vector<Waiting>& labels, double textHeight) const;

    TesStreamCxGi& out_;
    RvcDbSectionCorridor& section_;
    const bool isOfReference_;
    std::vector<Waiting> shapes_, points_, links_;

    GraphFrame frame_;
    LabelGroupIdentity group_;
    bool labelsPoints_ = true, labelsOutdated_ = false, isOutOfDate_ = false;
};
