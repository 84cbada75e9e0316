// The cross-section of a corridor at a sample line, as an object of a drawing.
//
// It belongs to its line, is seen in the section views of that, and follows line and corridor: at the end of the
// command that has changed one of them, or at once when none runs. While the corridor is out of date it keeps what it
// has.
#pragma once

#include "platform/framework/marker_tables.h"
#include "platform/sections/section.h"
#include "roadway/roadwaystate/roadway_state_data.h"
#include "roadway/sectioncorridor/region_intersections.h"
#include "roadway/sectioncorridor/section_label.h"

class RvcDbCorridor;
class RvcDbRoadwayStyleSet;
class RvcDbSectionCorridor;
class RvcDbSectionView;

class RvcImpSectionCorridor : public RvcImpSection {
public:
    RvcImpSectionCorridor();

    // ---- The data
    /// The cross-sections of each piece, with all points in place: (along, offset, elevation) as the line sees them. A
    /// piece has one, or several where the line meets it more than once.
    using DataMap = std::map<RvcSectionCorridorDataKey, std::vector<RvcRoadwayStateData>>;
    DataMap dataMap;
    /// Forgets the cross-sections, so that the next update cuts anew.
    void clearData() {
        dataMap.clear();
        basis_.reset();
        cutFrom_ = 0;
    }
    // What the line had at the last update
    bool isLineLocked = false;
    double upperOffsetLimit = 0, lowerOffsetLimit = 0;
    RvcLabel labelSettings; // of all labels that have none of their own
    ByElementKind<LabelOverrides> labelOverrides;
    MarkerTables<SectionLabel> drawnLabels{3}; // not filed

    // ---- Labels, see section_labels.cpp
    /// The settings that a label has of its own; null when those of all labels hold.
    const RvcLabel* ownSettingsOf(const SectionLabel& label) const;
    /// The style that the user has chosen for a label; null when that of its code holds.
    CxDbObjectId labelStyleOf(const SectionLabel& label) const;
    /// Gives a label its own settings. It loses them when they are those of all labels.
    void setSettingsOf(const SectionLabel& label, RvcLabel settings);
    void dropMarkers(int64_t viewKey) override { drawnLabels.drop(viewKey); }
    bool hasLabelItem(int64_t marker) const override { return drawnLabels.find(marker); }

    /// The entity of the section; null without one.
    RvcDbSectionCorridor* section() const;

    /// Cuts the corridor anew, unless the line still meets the same pieces and these have the same results: then the
    /// entity is not even recorded for undo. Needs write access.
    ///
    /// A section that was computed between two results stays when nobody can compute it any more, as long as these
    /// results are the same.
    Crvx::ErrorStatus update(RvcDbSampleLine* line) override;

    /// Completes old data, see old_sections.cpp: before version 912 it lacks what stands on offset baselines.
    void afterLoad(uint16_t version);

    void collectReferences(ReferenceCollector& references) const override;
    const StyleClass& styleClass() const override;
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
    void list() const override;
    void fields(FieldList& file) override;

private:
    /// What a cut was made from: while that is the same, another cut would give the same again.
    struct Basis {
        CxDbObjectId corridor;
        RvcSectionCutLine line;
        bool isLineLocked = false;
        bool isOld = false; // the corridor was out of date: its results did not fit its inputs
        /// The pieces, each with a number for its present results.
        std::vector<std::pair<RvcSectionHitRecord, uint64_t>> hits;
        bool operator==(const Basis&) const = default;
    };
    Basis basisOf(const RvcDbCorridor& corridor, const RvcDbSampleLine& line) const;
    /// Lets the sections of a drawing that was opened stay while their corridor is out of date, as they did before.
    void keepUntilRebuild(const RvcDbCorridor& corridor, const RvcDbSampleLine& line);
    void convertOldSectionData(const RvcDbSampleLine& line);

    std::optional<Basis> basis_; // of the last cut; not filed
    uint64_t lastBuild_ = 0;     // of the corridor at the last update; not filed
    /// Stands for the results and the place that the sections were cut from, also in copies and after years. 0: nobody
    /// knows.
    uint64_t cutFrom_ = 0;
};

class RvcDbSectionCorridor : public RvcDbBridgeImpl<RvcDbSection, RvcImpSectionCorridor>, public RvcIDbLabelProperties {
public:
    /// The corridor that is cut.
    CxDbObjectId sourceId() const;
    /// Whether the corridor stands for one of another drawing.
    bool isOfReference() const;
    const RvcImpSectionCorridor::DataMap& dataMap() const;
    void clearSectionData();
    /// Calls with every cross-section, in the order of the map.
    template <class Visit> void forEachSection(Visit&& visit) const {
        for (const auto& [key, sections] : dataMap())
            for (const RvcRoadwayStateData& section : sections)
                visit(key, section);
    }
    /// The codes of all elements of a kind, each once and in the order in which they are met.
    std::vector<std::string> codes(ElementKind kind) const;

    // The limits that the sample line had at the last update; none while they are frozen
    std::optional<double> upperOffsetLimit() const;
    std::optional<double> lowerOffsetLimit() const;
    /// The offsets between which all points lie, whether they are seen or not; none when there are no points.
    std::optional<ValueRange> offsetRange() const;
    std::optional<ValueRange> elevationRange() const override;
    /// The part of a view's frame that the section fills at most; none when it shows nothing there.
    std::optional<GraphFrame> frameIn(const RvcDbSectionView& view) const;
    /// Opens the code set in which a view draws the section: its own where the view has no other one for it. None: the
    /// view does not draw it.
    Opened<RvcDbRoadwayStyleSet> codeSetIn(const RvcDbSectionView& view) const;
    /// Calls with each piece of a link that is seen in the frame, where it is drawn.
    void forEachSeenLink(const GraphFrame& frame, const std::function<void(const CxGePoint3dArray&)>& visit) const;

    // Changed labels
    bool hasLabelOverrides(ElementKind kind) const;
    void clearLabelOverrides(ElementKind kind);

    // ---- Single labels, see RvcIDbLabelProperties
    bool isLabelMarker(int64_t marker) const override;
    bool hasLabelOverride(int64_t marker) const override;
    /// The settings of a label; for a marker without a label those of all labels.
    Crvx::ErrorStatus getLabelData(int64_t marker, RvcLabel& label) const override;
    Crvx::ErrorStatus setLabelData(int64_t marker, const RvcLabel& label) override;
    bool resetLabel(int64_t marker) override;

    /// The corridor lets its sections follow when it has been built or is up to date again.
    bool isBuiltFrom(CxDbObjectId id) const override { return id != sourceId(); }
    void onRelated(const RelatedChange& change) override;

    /// Answers for a label when the context names one by its marker or, for labels in groups, as the asking anchor.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    /// The place of a point that an anchor names, see section_points.h.
    std::optional<AnchorPlacement> getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const override;
    /// Sets the code set style. eInvalidInput: it is any other style.
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    std::optional<double> elevationAt(double) const override { return {}; }
    std::optional<CxGeVector3d> directionAt(double) const override { return {}; }
    bool describeCorridor(SectionContext& context) const override;

    /// The box around what is seen of the section's links in the section views.
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    /// Moves nothing: the section stands where its views show it. eNotUniform: the transform distorts.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    Crvx::ErrorStatus subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const override;
    /// The grips of picked labels.
    Crvx::ErrorStatus subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const override;
    Crvx::ErrorStatus subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;

    // ---- What only other modules call
    void removeLabelGroupsOfView(CxDbObjectId sectionView);
    void setSourceId(CxDbObjectId corridor);
    /// The number of points with codes; a point counts once for each of its codes.
    uint32_t codedPointCount() const;
    /// Whether the sample line was locked at the last update; none while the limits are frozen.
    std::optional<bool> isSampleLineLocked() const;
    bool hasLabelOverrides() const;
    void clearAllLabelOverrides();

protected:
    CxDbObjectId labelledId() const override { return objectId(); }
    std::optional<CxGePoint3d> labelPlaceAt(int64_t marker) const override;

private:
    bool getAttributeOfLabel(const SectionLabel& label, RvcAttribute& attribute) const;
};
