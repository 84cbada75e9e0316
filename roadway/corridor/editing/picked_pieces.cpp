// What users pick in a drawn corridor, and edits of it.

#include "platform/framework/subentity_services.h"
#include "platform/host/rx/services.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/styles/code_set_style.h"

#include <algorithm>

using Marker = CorridorMarker;
using Picked = RvcDbCorridor::PickedElement;

void RvcImpCorridor::dropMarkers(int64_t viewKey) { markers.drop(viewKey); }

// Follows the address from region to station to subassembly to element. Each step can come up
// empty, and the result is then null. The list is not copied: the pointer leads into the data of
// the section.
static const CodeList* codesOf(const RvcImpCorridor& corridor, const Marker::Element& drawn) {
    const auto* region = corridor.regionAt(drawn.baseline, drawn.region);
    const auto* result = region ? region->dataAtStation(drawn.station) : nullptr;
    const RvcSubassemblyData* section = result ? result->getSubassemblyData(drawn.subassembly) : nullptr;
    const auto of = [](const auto* element) { return element ? &element->codes : nullptr; };
    if (!section) return nullptr;
    switch (drawn.kind) {
    case ElementKind::point: return of(section->point(drawn.index));
    case ElementKind::link: return of(section->link(drawn.index));
    case ElementKind::shape: return of(section->shape(drawn.index));
    }
    return nullptr;
}

Crvx::ErrorStatus RvcImpCorridor::objectsAt(int64_t marker, const CxRxClass* ofClass, CxDbObjectIdArray& styles) const {
    Crvx::ErrorStatus status = RvcImpEnt::objectsAt(marker, ofClass, styles);
    // eNoStyleAtMarker is not final at this point, since the codes of the element may still supply
    // a style. Other errors end the search.
    if (status && status != Crvx::eNoStyleAtMarker) return status;
    const Marker* drawn = markers.find(marker);
    const auto* element = drawn ? drawn->as<Marker::Element>() : nullptr;
    const CodeList* codes = element ? codesOf(*this, *element) : nullptr;
    const auto codeSet = open<RvcDbRoadwayStyleSet>(codeSetStyleId, Access::read);
    // Markers without codes, such as those of feature lines, keep the status of the base class,
    // and so does a corridor whose code set style cannot be opened.
    if (!codes || !codeSet) return status;
    for (const CxDbObjectId style : codeSet->styles().of(element->kind).styleIdsOf(*codes))
        if (addStyle(style, ofClass, styles)) status = Crvx::eOk;
    return status;
}

int64_t RvcDbCorridor::addMarker(int64_t viewKey, bool suppress, Marker drawn) {
    // Outside the working model space nothing is stored and the result is 0, the value that
    // subGetOsnapPoints takes as no marker.
    return imp().inWorkingModelSpace(viewKey, suppress) ? imp().markers.add(viewKey, std::move(drawn)) : 0;
}

// Null if the marker is unknown and also if it stands for another kind of piece, so the callers
// below handle both cases with one test. The pointer leads into the marker's entry and does not
// own it.
template <class Piece> const Piece* RvcDbCorridor::pieceAt(int64_t marker) const {
    const Marker* drawn = imp().markers.find(marker);
    return drawn ? drawn->as<Piece>() : nullptr;
}

std::optional<int64_t> RvcDbCorridor::findFeatureLineMarker(int64_t viewKey, const FeatureLineAddress& address) const {
    const auto* table = imp().markers.table(viewKey);
    if (!table) return {};
    // Markers are the keys of the table, so finding one by its line means walking through the
    // entries. The first match wins.
    for (const auto& [marker, drawn] : *table) {
        const auto* line = drawn.as<Marker::Line>();
        if (line && line->address->isSameLine(address)) return marker;
    }
    return {};
}

std::optional<Picked> RvcDbCorridor::elementAtMarker(int64_t marker) const {
    const auto* element = pieceAt<Marker::Element>(marker);
    if (!element) return {};
    // The address is filled by position, with the region last, so the order here has to follow the
    // declaration of the type.
    return Picked{
        element->kind,
        {element->baseline, element->station, element->subassembly, element->index, element->region},
    };
}

std::optional<FeatureLineAddress> RvcDbCorridor::featureLineAtMarker(int64_t marker) const {
    const auto* line = pieceAt<Marker::Line>(marker);
    return line ? std::optional(*line->address) : std::nullopt;
}

std::optional<uint32_t> RvcDbCorridor::surfaceAtMarker(int64_t marker) const {
    return of(pieceAt<Marker::Surface>(marker), &Marker::Surface::index);
}

const Marker::Label* RvcDbCorridor::labelAtMarker(int64_t marker) const {
    const auto* label = pieceAt<CopyOnWrite<Marker::Label>>(marker);
    // pieceAt gives a pointer to the copy-on-write wrapper. The first dereference reaches the
    // wrapper, the second the label in it.
    return label ? &**label : nullptr;
}

std::optional<RvcDbCorridor::PickedRegion> RvcDbCorridor::regionAtMarker(int64_t marker) const {
    PickedRegion picked;
    // A feature line is not tied to one station, so 0 is filled in for it; a region piece brings
    // its own.
    if (const auto* line = pieceAt<Marker::Line>(marker))
        picked = {line->address->baseline, line->region, 0};
    else if (const auto* piece = pieceAt<Marker::RegionPiece>(marker))
        picked = {piece->baseline, piece->region, piece->station};
    else
        return {};
    // A marker can name a region that the corridor does not have, for instance after an edit. It
    // is then treated like a marker that hit nothing.
    return readable(*this).regionAt(picked.baseline, picked.region) ? std::optional(picked) : std::nullopt;
}

std::vector<int64_t> RvcDbCorridor::subassemblyMarkers(CxDbObjectId subassembly) const {
    std::vector<int64_t> markers;
    // Only the markers of the current view are searched.
    if (const auto* table = imp().markers.table(imp().viewKey()))
        for (const auto& [marker, drawn] : *table)
            if (const auto* element = drawn.as<Marker::Element>(); element && element->subassembly == subassembly)
                markers.push_back(marker);
    return markers;
}

RvcDbCorridor::SortedMarkers RvcDbCorridor::classifyMarkers(const std::set<int64_t>& markers) const {
    SortedMarkers sorted;
    for (const int64_t marker : markers) {
        const auto* element = pieceAt<Marker::Element>(marker);
        // Each marker lands in exactly one set. Unknown markers go to `others` along with feature
        // lines, surfaces and labels, and an element that is neither point nor link counts as a
        // shape.
        auto& kind = !element                              ? sorted.others
                     : element->kind == ElementKind::point ? sorted.points
                     : element->kind == ElementKind::link  ? sorted.links
                                                           : sorted.shapes;
        kind.insert(marker);
    }
    return sorted;
}

RvcDbCorridor::SortedMarkers RvcDbCorridor::classifyEntityMarkers() const {
    auto* services = service<RvcSubEntServices>();
    const auto* selected = services ? services->selection(objectId(), false) : nullptr;
    // Without the service, or without a selection for this corridor, all the sets are empty.
    return selected ? classifyMarkers(*selected) : SortedMarkers();
}

// ---- Edits

Crvx::ErrorStatus RvcDbCorridor::addCodeAtMarker(int64_t marker, std::string_view code) {
    const auto picked = elementAtMarker(marker);
    // The marker is first translated into an address, and the edit itself goes by that address.
    // eNothingThere covers unknown markers as well as those that stand for something other than an
    // element.
    return picked ? addCodeAtStation(picked->kind, picked->at, code) : Crvx::eNothingThere;
}

Crvx::ErrorStatus RvcDbCorridor::clearCodesAtMarker(int64_t marker) {
    const auto picked = elementAtMarker(marker);
    return picked ? clearCodesAtStation(picked->kind, picked->at) : Crvx::eNothingThere;
}

std::optional<uint32_t> RvcDbCorridor::splitPickedLink(int64_t marker, std::string_view code) {
    const auto picked = elementAtMarker(marker);
    if (!picked || picked->kind != ElementKind::link) return {};
    return splitLinkAtStation(picked->at, code);
}

Crvx::ErrorStatus RvcDbCorridor::removePickedElement(int64_t marker) {
    const auto picked = elementAtMarker(marker);
    // Shapes are refused here, which leaves only points and links for the choice below.
    if (!picked || picked->kind == ElementKind::shape) return Crvx::eNothingThere;
    return picked->kind == ElementKind::point ? removePointAtStation(picked->at) : removeLinkAtStation(picked->at);
}

std::optional<uint32_t> RvcDbCorridor::addLinkBetweenPickedPoints(int64_t from, int64_t to, std::string_view code) {
    const auto *first = pieceAt<Marker::Element>(from), *second = pieceAt<Marker::Element>(to);
    if (!first || !second || first->kind != ElementKind::point || second->kind != ElementKind::point) return {};
    const auto sectionOf = [](const Marker::Element& point) {
        return std::tuple(point.baseline, point.region, point.station, point.subassembly);
    };
    // The new link gets one address for both of its ends, so the points must share baseline,
    // region, station and subassembly. Points at stations 100 and 125 give no link.
    if (sectionOf(*first) != sectionOf(*second)) return {};
    // The address comes from the first point, and the second adds only its index: points 2 and 5
    // pass the address of 2 together with the index 5. elementAtMarker cannot be empty here,
    // because `first` was found through the same marker.
    return addLinkAtStation(elementAtMarker(from)->at, second->index, code);
}
