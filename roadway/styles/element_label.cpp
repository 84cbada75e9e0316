/*
 * Settles how labels of cross-section elements read and what they say, in which order they take up
 * room, and which of them keep settings of their own.
 */
#include "roadway/styles/element_label.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"

#include <cmath>

SegmentRun SegmentRun::between(double first, double second) {
    for (double* offset : {&first, &second})
        if (std::abs(*offset) <= CxGeContext::gTol.equalPoint) *offset = 0;
    // Ends near the middle have become 0 and go with either side. Offsets 5 and 2 give side 1,
    // reversed, so the label runs from 2 to 5; -2 and -5 give side -1 and are kept; -3 and 4 give
    // side 0.
    if (first >= 0 && second >= 0 && first + second > 0) return {1, second <= first};
    if (first <= 0 && second <= 0 && first + second < 0) return {-1, second > first};
    return {};
}

double labelledGrade(double run, double rise) {
    constexpr double upright = 1e8;
    // The sign comes from the rise alone: run -2 and rise 1 give 0.5. Run 0.5 and rise 600 give
    // 1200, which is over the limit and becomes 1e8.
    const double grade = std::abs(run) <= CxGeContext::gTol.equalPoint ? upright : rise / std::abs(run);
    return std::abs(grade) > 1000 ? upright : grade;
}

uint32_t labelKindOf(ElementKind kind) {
    switch (kind) {
    case ElementKind::point: return attr::pointLabel;
    case ElementKind::link: return attr::linkLabel;
    case ElementKind::shape: return attr::shapeLabel;
    }
    return 0;
}

ElementLabels<PlacedLabel> placeElementLabels(const TesStreamCxGi& out, ElementLabels<WaitingLabel> labels,
                                              double scale, LabelRoom& room) {
    ElementLabels<PlacedLabel> placed;
    const auto place = [&](ElementKind kind, GiveWay way) {
        // Moves the waiting labels out, so each kind can be placed only once.
        placed.of(kind) = placeLabels(out, std::move(labels.of(kind)), scale, way, &room);
    };
    place(ElementKind::point, GiveWay::sideways); // first, for their lines run through the layers
    place(ElementKind::shape, GiveWay::around);
    place(ElementKind::link, GiveWay::around);
    return placed;
}

void setLabelSettings(OwnLabelSettings& own, const ElementLabelKey& key, RvcLabel settings, const RvcLabel& shared) {
    // The map holds nothing but deviations; a label missing from it follows the shared settings.
    if (settings == shared)
        own.erase(key);
    else
        own.insert_or_assign(key, std::move(settings));
}

void collectLabelStyles(const OwnLabelSettings& own, ReferenceCollector& references) {
    for (const auto& [key, label] : own)
        if (const RvcAttribute* style = label.find(attr::labelStyle))
            references.add(style->get<CxDbObjectId>().value_or(CxDbObjectId()));
}
