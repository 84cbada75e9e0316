// What a corridor answers about itself, and what can be changed that way.
//
// One table has a row for each attribute. Whatever has no row is kept for others, as with every entity.

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/styles/style.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/attributes/picked_labels.h"
#include "roadway/corridor/attributes/queries.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"
#include "roadway/transitions/transition_json.h"

#include <algorithm>

namespace {

/// The answer of the corridor; nothing: it does not know.
using Value = RvcAttribute::Value;

/// The corridor and what the request is about.
struct Request {
    // All three are references, so a request must not outlive the getAttribute call that builds
    // it.
    const RvcDbCorridor& corridor;
    const RvcImpCorridor& model;
    const RvcAttributeContext& about;

    // Turns an optional signed index into a place. A missing, negative or too large one becomes
    // noIndex, so the lookups below need one kind of check: 3 stays 3, while -1 and an absent
    // index both give noIndex.
    static uint32_t place(std::optional<int64_t> index) {
        return index && std::in_range<uint32_t>(*index) ? static_cast<uint32_t>(*index) : RvcDbCorridor::noIndex;
    }
    const CorridorBaseline* baseline() const { return model.baselineAt(place(about.first)); }
    // Needs both indexes: the first names the baseline, the second the region within it.
    const CorridorRegion* region() const { return model.regionAt(place(about.first), place(about.second)); }
    // Null without a Guid in the request or when no surface has it. The pointer leads into the
    // corridor's own list, so use it before that list changes.
    const CorridorSurface* surface() const {
        const auto index = about.guid ? corridor.surfaceIndexFromGuid(*about.guid) : std::nullopt;
        return index ? &corridor.surfaces()[*index] : nullptr;
    }
    const CorridorSurface* surfaceByName() const {
        const auto index = about.text ? corridor.surfaceIndexFromName(*about.text) : std::nullopt;
        return index ? &corridor.surfaces()[*index] : nullptr;
    }
};

// ---- Names

Value nameOrNothing(CxDbObjectId object) {
    // An object without a name counts as no answer, which lets getAttribute go on to the base
    // class instead of returning an empty text.
    std::string name = nameOf(object);
    return name.empty() ? Value() : Value(std::move(name));
}

/// The name of an object that a record refers to.
template <class Record> Value nameIn(const Record* record, CxDbObjectId Record::*object) {
    // The member pointer picks which reference of the record is meant, so baselines, regions and
    // offset baselines share this one null check.
    return record ? nameOrNothing(record->*object) : Value();
}

// The counter group is a template argument so that each instance is a plain function that fits
// Row::read. Without a text in the request there is no answer.
template <int group> Value nextNumber(const Request& ask) {
    if (!ask.about.text) return {};
    return std::to_string(nextCounter(ask.corridor.database(), group, *ask.about.text));
}

// The selector packs two things into one number: half of it is the place in the region's list of
// offset baseline names, and its lowest bit chooses the alignment (even) or the profile (odd).
// Selector 4 asks for the alignment of the third name, selector 5 for its profile.
Value offsetBaselineLine(const Request& ask) {
    const CorridorRegion* region = ask.region();
    const std::vector<std::string> names = region ? region->offsetBaselineNames() : std::vector<std::string>();
    const uint32_t index = Request::place(ask.about.selector / 2);
    // A missing region leaves the list of names empty, so the range check also keeps the null
    // region from being used here.
    const OffsetBaseline* offset = index < names.size() ? region->findOffsetBaseline(names[index]) : nullptr;
    return nameIn(offset,
                  ask.about.selector % 2 ? &OffsetBaseline::offsetProfileId : &OffsetBaseline::offsetAlignmentId);
}

// ---- Regions

/// Where an end of a region really lies, as people read the station: one that follows the alignment has moved with
/// that.
Value regionEnd(const Request& ask, double StationSpan::*end) {
    // A region is found only through its baseline and the second index, so this one check also
    // covers the uses of both below.
    if (!ask.region()) return {};
    // The span is asked of the baseline, not read from the region, because only the baseline can
    // tell where the end has moved to.
    const double raw = ask.baseline()->regionSpan(*ask.about.second).*end;
    const auto alignment = open<RvcDbAlignment>(ask.baseline()->alignmentId, Access::read);
    // When the alignment does not open, the raw station is still an answer; it just lacks the
    // conversion for display.
    return alignment ? alignment->displayStation(raw) : raw;
}

// ---- Surfaces

Value trianglesOf(const CorridorSurface* surface) {
    // A missing surface is turned into a null id, so the one test of the opened entity covers both
    // a surface that is not there and triangles that cannot be opened.
    const auto shown = open<RvcDbSurfaceTin>(surface ? surface->surfaceEntityId : CxDbObjectId(), Access::read);
    return shown ? Value(&shown->surface()) : Value();
}

// A surface of the corridor may have no entity in the drawing yet; that is no answer rather than
// an invalid id.
Value entityOf(const CorridorSurface* surface) {
    return surface && surface->surfaceEntityId.isValid() ? Value(surface->surfaceEntityId) : Value();
}

// ---- Feature lines

constexpr const char* unknownLine = "???";

// Two cases differ here: without a marker there is no answer and others are asked, while a marker
// that belongs to no feature line is answered with the placeholder, which ends the search.
Value lineCode(const Request& ask) {
    if (!ask.about.marker) return {};
    const auto line = ask.corridor.featureLineAtMarker(*ask.about.marker);
    return line ? line->code : std::string(unknownLine);
}

Value lineAlignment(const Request& ask) {
    if (!ask.about.marker) return {};
    const auto line = ask.corridor.featureLineAtMarker(*ask.about.marker);
    // The alignment depends on who owns the line as well as on its baseline. No line and an
    // alignment without a name both end in the placeholder.
    const std::string name = line ? nameOf(ask.model.alignmentOfLines(line->baseline, line->owner)) : "";
    return name.empty() ? std::string(unknownLine) : name;
}

// ---- Changes. False: refused, and nothing has changed

bool setLockMode(RvcDbCorridor& corridor, const RvcAttribute& value) {
    // The setters read the value without a check of their own; setAttribute calls them only for an
    // attribute that has one.
    const int32_t mode = *value.get<int32_t>();
    // Tested before the cast, so that a number such as 0 or 3 is refused and does not end up in
    // the corridor as a kind.
    if (mode != 1 && mode != 2) return false;
    corridor.setStationReferenceKind(static_cast<StationReferenceKind>(mode));
    return true;
}

bool setSurfaceSetting(RvcDbCorridor& corridor, const RvcAttribute& value) {
    corridor.setSurfaceSettingValue(*value.get<double>());
    return true;
}

bool setRebuild(RvcDbCorridor& corridor, const RvcAttribute& value) {
    corridor.setRebuildAutomatic(*value.get<bool>());
    return true;
}

bool setStyle(RvcDbCorridor& corridor, const RvcAttribute& value) {
    return corridor.setStyleId(*value.get<CxDbObjectId>()) == Crvx::eOk;
}

bool setCodeSet(RvcDbCorridor& corridor, const RvcAttribute& value) {
    return corridor.setCodeSetStyleId(*value.get<CxDbObjectId>(), true) == Crvx::eOk;
}

bool setCodeSetByName(RvcDbCorridor& corridor, const RvcAttribute& value) {
    // The name is looked up in the corridor's own drawing. Whether the style found is acceptable
    // is left to setCodeSetStyleId, whose status decides the answer.
    const CxDbObjectId style = findStyle(styles::codeSet, *value.get<std::string>(), corridor.database());
    return corridor.setCodeSetStyleId(style, true) == Crvx::eOk;
}

bool setStatic(RvcDbCorridor& corridor, const RvcAttribute& value) {
    corridor.setCorridorStatic(*value.get<bool>());
    return true;
}

// Replaces the transitions of the whole corridor, not just of the baselines that the text
// mentions. With baselines A, B and C and a text with two groups for A and one for B, A gets two,
// B gets one and C is left with none. Groups for a baseline that the corridor lacks are dropped.
bool setTransitions(RvcDbCorridor& corridor, const RvcAttribute& value) {
    RvcCorridorTransitionDataCodecJson codec(corridor.database());
    const std::string text = *value.get<std::string>(); // empty: no transitions
    // The whole text is decoded before the first baseline is touched, so a text that fails changes
    // nothing. An empty one skips decoding and leaves the list of groups empty, which clears each
    // baseline.
    if (!text.empty() && !codec.decode(text)) return false;
    for (const CorridorBaseline& baseline : corridor.imp().baselines) {
        // Copied anew for each baseline, because the filter below removes the groups that later
        // baselines still need.
        RvcCorridorTransitionGroupVector groups = codec.groups;
        groups.eraseIf([&](const auto& group) { return group.baseline != baseline.guid; });
        corridor.setTransitionGroups(baseline.guid, std::move(groups));
    }
    return true;
}

// ---- The table

struct Row {
    uint32_t id;
    // A plain function pointer, so the lambdas in the table cannot capture; whatever they need has
    // to come through the request. An empty value means that the row has no answer this time.
    Value (*read)(const Request&);
    bool (*write)(RvcDbCorridor&, const RvcAttribute&) = nullptr; // null: people only read it
};

// Searched from the top by id, so of two rows with the same id only the first would count. A row
// without a setter makes its attribute read-only, and setAttribute does not pass it on to the base
// class.
const Row rows[] = {
    // The corridor
    {attr::corridorName, [](const Request& ask) -> Value { return ask.corridor.name(); }},
    {attr::isCorridor, [](const Request&) -> Value { return true; }},
    {attr::isStatic, [](const Request& ask) -> Value { return ask.model.isCorridorStatic(); }, setStatic},
    {attr::corridorIsOutOfDate, [](const Request& ask) -> Value { return ask.corridor.isOutOfDate(); }},
    {attr::rebuildsAutomatically, [](const Request& ask) -> Value { return ask.model.rebuildAutomatic; }, setRebuild},
    {attr::regionLockMode,
     [](const Request& ask) -> Value { return static_cast<int32_t>(ask.model.stationReferenceKind); }, setLockMode},
    {attr::corridorSurfaceSetting, [](const Request& ask) -> Value { return ask.model.surfaceSettingValue; },
     setSurfaceSetting},
    {attr::corridorStyle, [](const Request& ask) -> Value { return ask.model.styleId; }, setStyle},
    {attr::codeSetStyle,
     [](const Request& ask) -> Value {
         // A drawing in the request changes the question: the answer is then that drawing's
         // default code set style, not the one this corridor uses.
         return ask.about.database ? defaultStyle(styles::codeSet, ask.about.database, true) : ask.model.codeSetStyleId;
     },
     setCodeSet},
    {attr::codeSetStyleName, [](const Request& ask) -> Value { return nameOf(ask.model.codeSetStyleId); },
     setCodeSetByName},

    {attr::transitionGroups,
     [](const Request& ask) {
         // No transitions is no answer when read, although setTransitions accepts an empty text to
         // remove them.
         std::string text = ask.model.transitionText();
         return text.empty() ? Value() : Value(std::move(text));
     },
     setTransitions},

    // Fields of names
    {attr::firstBaselineName,
     [](const Request& ask) { return nameIn(ask.model.baselineAt(0), &CorridorBaseline::alignmentId); }},
    {attr::firstProfileName,
     [](const Request& ask) { return nameIn(ask.model.baselineAt(0), &CorridorBaseline::profileId); }},
    {attr::firstAssemblyName,
     [](const Request& ask) { return nameIn(ask.model.regionAt(0, 0), &CorridorRegion::assemblyId); }},
    {attr::nextSurfaceNumber, nextNumber<CounterGroup::corridorSurfaces>},
    {attr::nextBaselineNumber, nextNumber<CounterGroup::baselines>},
    {attr::nextRegionNumber, nextNumber<CounterGroup::regions>},

    // Baselines, regions and offset baselines
    {attr::nameOfBaselineAlignment,
     [](const Request& ask) { return nameIn(ask.baseline(), &CorridorBaseline::alignmentId); }},
    {attr::baselineAlignmentName,
     [](const Request& ask) { return nameIn(ask.baseline(), &CorridorBaseline::alignmentId); }},
    {attr::regionAlignmentName,
     [](const Request& ask) { return nameIn(ask.baseline(), &CorridorBaseline::alignmentId); }},
    {attr::regionProfileName, [](const Request& ask) { return nameIn(ask.baseline(), &CorridorBaseline::profileId); }},
    {attr::regionAssemblyName, [](const Request& ask) { return nameIn(ask.region(), &CorridorRegion::assemblyId); }},
    {attr::nameOfRegionAssembly,
     [](const Request& ask) { return ask.region() ? Value(nameOf(ask.region()->assemblyId)) : Value(); }},
    {attr::regionStart, [](const Request& ask) { return regionEnd(ask, &StationSpan::start); }},
    {attr::regionEnd, [](const Request& ask) { return regionEnd(ask, &StationSpan::end); }},
    {attr::offsetBaselineLine, offsetBaselineLine},

    // Whether the corridor has to do with something else
    {attr::runsAlongAlignment,
     [](const Request& ask) -> Value { return !baselinesWithAlignment(ask.corridor, ask.about.object).empty(); }},
    {attr::usesAlignment, [](const Request& ask) -> Value { return usesAlignment(ask.corridor, ask.about.object); }},
    {attr::hasSurface, [](const Request& ask) -> Value { return ask.surface() != nullptr; }},
    {attr::usesShapeCode,
     [](const Request& ask) -> Value { return ask.about.text && ask.corridor.usesShapeCode(*ask.about.text); }},

    // Surfaces
    {attr::corridorSurfaceName,
     [](const Request& ask) { return ask.surface() ? Value(ask.surface()->name) : Value(); }},
    {attr::corridorSurfaceGuid,
     [](const Request& ask) { return ask.surfaceByName() ? Value(ask.surfaceByName()->guid) : Value(); }},
    {attr::surfaceByGuid, [](const Request& ask) { return entityOf(ask.surface()); }},
    {attr::surfaceByName, [](const Request& ask) { return entityOf(ask.surfaceByName()); }},
    {attr::surfaceTriangles, [](const Request& ask) { return trianglesOf(ask.surface()); }},

    // Places and picked feature lines
    {attr::codesAtPlace,
     [](const Request& ask) {
         // Without a location there is no answer. A location at which no codes lie still gets one,
         // made from an empty list.
         if (!ask.about.location) return Value();
         return Value(join(getPointCodesAtLocation(ask.corridor, *ask.about.location), resourceText(comma)));
     }},
    {attr::lineCode, lineCode},
    {attr::lineOffsetAlignment, lineAlignment},
};

// Null means that the corridor leaves the attribute to its base class.
const Row* rowOf(uint32_t id) {
    const auto found = std::ranges::find(rows, id, &Row::id);
    return found == std::end(rows) ? nullptr : found;
}

} // namespace

// Asks up to four sources in a fixed order: the table, the picked label, the base class, and the
// subassembly of the label. The label itself is asked only for ids without a row; a row that has
// no answer goes straight on to the base class.
bool RvcDbCorridor::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    const RvcImpCorridor& model = readable(*this);
    const CorridorMarker::Label* label = context.marker ? labelAtMarker(*context.marker) : nullptr;
    if (const Row* row = rowOf(attribute.id())) {
        Value value = row->read({*this, model, context});
        // Index 0 is the empty value. With any other, the result of set is final: if the attribute
        // does not take the value, no other source is tried.
        if (value.index() != 0) return attribute.set(std::move(value)) == Crvx::eOk;
    } else if (label && getAttributeOfLabel(*this, *label, attribute)) {
        return true;
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context) ||
           (label && askSubassemblyOfLabel(*this, *label, attribute, context));
}

bool RvcDbCorridor::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    // The name has no row in the table. It is only checked here, and the base class then stores
    // it.
    if (attribute.id() == attr::name) {
        const std::string wanted = nameText(attribute.get<NameHandle>().value_or(NameHandle{}));
        // Keeping the present name is allowed even if it would not pass as a new one.
        if (wanted != name() && !isValidName(wanted)) return false;
    }
    const Row* row = rowOf(attribute.id());
    if (!row) return RvcDbBridgeImpl::setAttribute(attribute, context);
    // A missing setter or an empty value is a refusal. The test of hasValue has to come before the
    // call, since the setters rely on it.
    return row->write && attribute.hasValue() && row->write(*this, attribute);
}

// False for an id without a row, so here only the table can make an attribute read-only.
bool RvcDbCorridor::isReadOnly(uint32_t id, const RvcAttributeContext&) const {
    const Row* row = rowOf(id);
    return row && !row->write;
}

int RvcDbCorridor::counterGroup() const { return CounterGroup::corridors; }
