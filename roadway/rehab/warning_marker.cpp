/*
 * Builds the texts of what stands beside the cross-section of a renewed pavement, and decides
 * whether it shows. updateWarningNote measures slopes, gradient and lane break against limits,
 * gathers the sentences in a Note and stores them as text items, which drawPrepared later puts
 * out. Markers and the notes of users both ask filteredObject which object is shown by itself, and
 * decide from that whether they appear.
 */
#include "roadway/rehab/warning_marker.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/subassembly/subassembly.h"

#include <cmath>

namespace {

constexpr uint32_t slopeFormat = 0x0204D204; // carries the format of slopes in the settings of subassemblies

struct WarningText {
    ResourceText title, sentence;
};
constexpr std::string_view ui = "RvcUiRoadway130";
constexpr WarningText groundSlope{{3426, ui}, {3423, ui}}, correctedSlope{{3478, ui}, {3477, ui}},
    gradient{{3474, ui}, {3473, ui}}, laneBreakText{{3476, ui}, {3475, ui}};

class Note {
public:
    explicit Note(CxDbDatabase* drawing) : settings_(RvcDbSubassembly::featureSettingsId(drawing)) {}

    void add(const WarningText& warning, double value, double other, uint32_t format = slopeFormat,
             int32_t number = ValueFormat::byKind) {
        // A copy for this warning, so that the changes below do not leak into the next one.
        ValueFormat written = valueFormat(format, settings_);
        if (number != ValueFormat::byKind) written.number = number;
        // Two more decimals make up for the factor 100: 1.25 % keeps its digits as 0.0125.
        if (number == ValueFormat::plain) written.precision += 2; // as exact as in percent
        if (!text.empty()) text += '\n';
        text += resourceText(warning.title) + '\n' +
                resourceText(warning.sentence, formatValue(value, written), formatValue(other, written));
    }
    // A pair with a missing key adds nothing, so callers may ask for variants that the section
    // does not have.
    void addPair(const WarningText& warning, const RehabValues& values, int32_t first, int32_t second) {
        const auto value = values.find(first), other = values.find(second);
        if (value != values.end() && other != values.end()) add(warning, value->second, other->second);
    }

    std::string text;

private:
    CxDbObjectId settings_;
};

// The sign does not count, and a value at the limit, or past it by no more than the tolerance,
// still passes.
bool exceeds(double value, double limit) { return std::abs(value) - limit > CxGeContext::gTol.equalPoint; }

/// The object that a user interface shows by itself; null when there is none.
CxDbObjectId filteredObject(CxDbDatabase* drawing) {
    const auto filter = drawing && displayFilter() ? displayFilter()(*drawing) : std::nullopt;
    return filter && filter->active ? filter->object : CxDbObjectId();
}

} // namespace

void RvcDbRehabWarningMarker::updateWarningNote(CxDbObjectId id, const RehabValues& slopes, bool isRight,
                                                std::optional<double> relativeGradient,
                                                std::optional<double> laneBreak) {
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    if (!subassembly) return;
    CxDbDatabase* drawing = subassembly->database();
    const auto settings =
        open<RvcDbSettings>(commandSettings(drawing, "RvcCorridor\\RvcCreateRehabCorridor"), Access::read);
    // The default serves when the settings cannot be opened, and is handed on to valueOf
    // otherwise.
    const auto limitOf = [&](uint32_t id, double otherwise) {
        return settings ? valueOf(*settings, id, otherwise) : otherwise;
    };
    Note note(drawing);
    // Side 0 is the plain variant, 1 left, 2 right. Correction and tolerance alternate, hence the
    // factor 2: the right side reads keys 4 and 5, then 8 and 11.
    for (const int32_t side : {0, isRight ? 2 : 1}) {
        note.addPair(groundSlope, slopes, RehabKey::correction + 2 * side, RehabKey::tolerance + 2 * side);
        note.addPair(correctedSlope, slopes, RehabKey::correctedSlope + side, RehabKey::defaultSlope + side);
    }
    // The gradient comes as a ratio but the limit is in percent: 0.004 becomes 0.4, which is over
    // 0.3 but not over 0.5.
    if (const double limit = limitOf(attr::gradientLimit, isMetric(drawing) ? 0.3 : 0.5);
        relativeGradient && exceeds(*relativeGradient * 100, limit))
        note.add(gradient, *relativeGradient * 100, limit, attr::percentFormat, ValueFormat::withPercentSign);
    if (const double limit = limitOf(attr::laneBreakLimit, 0.005); laneBreak && exceeds(*laneBreak, limit))
        note.add(laneBreakText, *laneBreak, limit, slopeFormat, ValueFormat::plain);

    assertWriteEnabled();
    items_.clear();
    // The place is taken over here, so location has to be set before the call; a later change
    // shows at the next update.
    if (!note.text.empty()) items_.push_back({.text = std::move(note.text), .position = location});
    recordGraphicsModified();
}

int RvcDbDispRepRehabWarningMarker::prepare(TesDispRepTData&, RvcDbRehabWarningMarker& marker) {
    // The null test matters: without a filter, a marker whose own id is null would otherwise count
    // as the filtered one and vanish.
    const CxDbObjectId filtered = filteredObject(marker.database());
    return !filtered.isNull() && filtered == marker.objectId() ? notShown : ready;
}

void RvcDbDispRepRehabWarningMarker::drawPrepared(TesDispRepTData& data, RvcDbRehabWarningMarker& marker) {
    const TransformScope scope(*data.stream, marker.transform);
    for (const TesTextItem& item : marker.textItems())
        item.draw(*data.stream);
}

/// The object at which the note stands: the one that it is part of, if there is one.
CxDbObjectId RvcImpRehabNoteLabel::anchorId() const {
    const CxDbObjectId owner = ownerId();
    return owner.isNull() ? RvcImpNoteLabel::anchorId() : owner;
}

bool RvcDbViewRehabNoteLabel::isVisible(const RvcDbLabeling& label) const {
    const auto* note = dynamic_cast<const RvcDbRehabNoteLabel*>(&label);
    const CxDbObjectId filtered = filteredObject(label.database());
    if (!note || filtered.isNull()) return true;
    const CxDbObjectId shown = note->imp().anchorId().isNull() ? note->objectId() : note->imp().anchorId();
    // With the flag set, the note vanishes for the filtered object and shows for others; with it
    // cleared, it is the other way round.
    return (shown == filtered) != note->excludesFilterObject;
}

void RvcDbViewRehabNoteLabel::drawPrepared(TesDispRepTData& data, RvcDbLabeling& label) {
    const auto* note = dynamic_cast<const RvcDbRehabNoteLabel*>(&label);
    const TransformScope scope(*data.stream, note ? note->transform : CxGeMatrix3d());
    RvcDbViewLabeling::drawPrepared(data, label);
}
