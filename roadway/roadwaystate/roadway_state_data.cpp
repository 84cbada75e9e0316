#include "roadway/roadwaystate/roadway_state_data.h"

#include "platform/host/db/field_list.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace {

using Records = RvcRoadwayStateData::Records;

/// Collects what each record answers, each text once.
template <class Codes> std::vector<std::string> distinct(const Records& records, Codes codesOf) {
    std::vector<std::string> codes;
    std::set<std::string> seen;
    for (const auto& [subassembly, record] : records) {
        for (std::string& code : (record.*codesOf)()) {
            if (seen.insert(code).second) codes.push_back(std::move(code));
        }
    }
    return codes;
}

template <class Indices>
RvcRoadwayStateData::ElementsBySubassembly collected(const Records& records, Indices indicesOf) {
    RvcRoadwayStateData::ElementsBySubassembly elements;
    for (const auto& [subassembly, record] : records) {
        std::vector<uint32_t> indices = indicesOf(record);
        if (!indices.empty()) elements.emplace(subassembly.id(), std::move(indices));
    }
    return elements;
}

} // namespace

// ---- Records

RvcRoadwayStateData::Shift RvcRoadwayStateData::getOffsetBaselineOffset(std::string_view baseline) const {
    const RvcAssemblyBaseline* found = assembly_.findOffsetBaseline(baseline);
    return found ? Shift{found->offset, found->elevation} : Shift();
}

CxDbObjectIdArray RvcRoadwayStateData::getKeyedSubassemblyIds() const {
    CxDbObjectIdArray ids;
    for (const auto& [subassembly, record] : records_)
        ids.push_back(subassembly.id());
    return ids;
}

const RvcSubassemblyData* RvcRoadwayStateData::getSubassemblyData(CxDbObjectId id) const {
    return const_cast<RvcRoadwayStateData&>(*this).getSubassemblyData(id);
}

RvcSubassemblyData* RvcRoadwayStateData::getSubassemblyData(CxDbObjectId id) {
    const auto place = placeOf(id);
    return place != records_.end() && place->first.id() == id ? &place->second : nullptr;
}

/// Finds the record of a subassembly, or where that belongs.
Records::iterator RvcRoadwayStateData::placeOf(CxDbObjectId id) {
    return std::ranges::lower_bound(records_, id, {}, [](const auto& entry) { return entry.first.id(); });
}

RvcSubassemblyData& RvcRoadwayStateData::setSubassemblyData(CxDbObjectId id, RvcSubassemblyData data) {
    RvcSubassemblyData& record = provideSubassemblyData(id);
    record = std::move(data);
    record.setSubassemblyId(id);
    return record;
}

RvcSubassemblyData& RvcRoadwayStateData::provideSubassemblyData(CxDbObjectId id) {
    if (RvcSubassemblyData* record = getSubassemblyData(id)) return *record;
    if (records_.empty()) records_.reserve(assembly_.getSubassemblyIds().size());
    RvcSubassemblyData& record = records_.emplace(placeOf(id), RvcObjectReference(id), RvcSubassemblyData())->second;
    record.setSubassemblyId(id);
    return record;
}

bool RvcRoadwayStateData::removeSubassemblyData(CxDbObjectId id) {
    const bool wasInStructure = assembly_.removeSubassembly(id, getSubassemblyData(id));
    const bool hadRecord = getSubassemblyData(id);
    if (hadRecord) records_.erase(placeOf(id));
    return hadRecord || wasInStructure;
}

void RvcRoadwayStateData::resetAllRecords() {
    for (auto& [subassembly, record] : records_) {
        record.clear();
        record.clearDrivenParams(); // what users have entered waits among the own parameters
        record.clearParams(false);
    }
}

/// Gives an empty structure that is made only once: every new one gets an identity of its own, which takes time.
const RvcAssemblyData& RvcRoadwayStateData::noStructure() {
    static const RvcAssemblyData none;
    return none;
}

void RvcRoadwayStateData::clear() {
    records_.clear();
    sideTransforms_.reset();
}

void RvcRoadwayStateData::setSectionPlacement(const RvcSectionSideTransforms* transforms) {
    sideTransforms_ = transforms ? std::make_shared<const RvcSectionSideTransforms>(*transforms) : nullptr;
}

void RvcRoadwayStateData::setSubassemblyAlong(CxDbObjectId id, double x) {
    if (RvcSubassemblyData* record = getSubassemblyData(id)) record->setAllPointsX(x);
}

void RvcRoadwayStateData::setSubassemblyElevationOffset(CxDbObjectId id, double offset) {
    if (RvcSubassemblyData* record = getSubassemblyData(id)) record->setElevationOffset(offset);
}

std::optional<double> RvcRoadwayStateData::elevationOffsetOfGroup(std::string_view group) const {
    std::optional<double> ofOthers; // they lean about the same axis, unless the road is divided
    for (const auto& [subassembly, record] : records_) {
        const auto place = getAssemblyData().findSubassembly(subassembly.id());
        if (record.pointCount() == 0 || !place.group) continue;
        if (place.group->name == group) return record.elevationOffset();
        ofOthers = record.elevationOffset();
    }
    return ofOthers;
}

// ---- Parameters

const RvcVantrelParamValue* RvcRoadwayStateData::findSubassemblyParam(CxDbObjectId id, std::string_view name,
                                                                      ParamKind kind) const {
    return of(id, null<RvcVantrelParamValue>, [&](auto& record) { return record.findParam(name, kind).value; });
}

const RvcVantrelParamValue* RvcRoadwayStateData::findParamOfAny(std::string_view name, ParamKind kind) const {
    for (const auto& [subassembly, record] : std::views::reverse(records_))
        if (const auto found = record.findParam(name, kind, !has(usesRunParams))) return found.value;
    return nullptr;
}

/// The run parameters that transitions give. They count also where those of users are switched off.
static RvcVantrelRoadwayParams drivenOf(const RvcSubassemblyData& record) {
    RvcVantrelRoadwayParams all, driven;
    record.copyParams(all, RvcSubassemblyData::ParamSource::run);
    for (const ParamKind kind : {ParamKind::integer, ParamKind::real})
        for (const auto& [name, value] : all.map(kind).values())
            if (value.isDriven) *driven.addParam(name, kind) = value;
    return driven;
}

bool RvcRoadwayStateData::getParams(CxDbObjectId id, RvcVantrelScriptParamMap& target, ParamKind kind,
                                    ParamSource source) const {
    const RvcSubassemblyData* record = getSubassemblyData(id);
    if (!record) return false;
    record->getParams(target, kind, has(usesRunParams) ? source : ParamSource::own);
    if (!has(usesRunParams)) target.merge(drivenOf(*record).map(kind), Usage::both);
    return true;
}

bool RvcRoadwayStateData::copyParams(CxDbObjectId id, RvcVantrelRoadwayParams& target, ParamSource source) const {
    const RvcSubassemblyData* record = getSubassemblyData(id);
    if (!record) return false;
    target.clear();
    record->copyParams(target, has(usesRunParams) ? source : ParamSource::own);
    if (!has(usesRunParams)) target.mergeParams(drivenOf(*record));
    return true;
}

// ---- Queries over all records

std::vector<std::string> RvcRoadwayStateData::getAllPointCodes() const {
    return distinct(records_, &RvcSubassemblyData::getAllPointCodes);
}
std::vector<std::string> RvcRoadwayStateData::getAllLinkCodes() const {
    return distinct(records_, &RvcSubassemblyData::getAllLinkCodes);
}
std::vector<std::string> RvcRoadwayStateData::getAllShapeCodes() const {
    return distinct(records_, &RvcSubassemblyData::getAllShapeCodes);
}

bool RvcRoadwayStateData::anyPointHasCode(std::string_view code) const {
    return std::ranges::any_of(records_, [&](auto& entry) { return entry.second.hasPointWithCode(code); });
}

RvcRoadwayStateData::ElementsBySubassembly RvcRoadwayStateData::collectPointsWithCode(std::string_view code) const {
    return collected(records_, [&](auto& record) { return record.getPointsWithCode(code); });
}
RvcRoadwayStateData::ElementsBySubassembly RvcRoadwayStateData::collectLinksWithCode(std::string_view code) const {
    return collected(records_, [&](auto& record) { return record.getLinksWithCode(code); });
}
RvcRoadwayStateData::ElementsBySubassembly RvcRoadwayStateData::collectUncodedPoints() const {
    return collected(records_, [](auto& record) { return record.getPointsWithoutCodes(); });
}
RvcRoadwayStateData::ElementsBySubassembly RvcRoadwayStateData::collectUncodedLinks() const {
    return collected(records_, [](auto& record) { return record.getLinksWithoutCodes(); });
}
RvcRoadwayStateData::ElementsBySubassembly RvcRoadwayStateData::collectUncodedShapes() const {
    return collected(records_, [](auto& record) { return record.getShapesWithoutCodes(); });
}

CxDbExtents RvcRoadwayStateData::getExtents(std::string_view baseline) const {
    CxDbExtents extents;
    for (const CxDbObjectId id : baseline.empty() ? getSubassemblyIds() : getBaselineSubassemblyIds(baseline)) {
        if (const RvcSubassemblyData* record = getSubassemblyData(id)) extents.addExt(record->getExtents());
    }
    return extents;
}

RvcRoadwayStateData::ExtremePoints RvcRoadwayStateData::getExtremePoints() const {
    std::optional<ExtremePoints> extremes;
    for (const auto& [subassembly, record] : records_) {
        for (const Point& each : record.points()) {
            const CxGePoint2d point{each.y, each.z};
            if (!extremes) extremes = {point, point, point, point};
            if (point.x > extremes->right.x) extremes->right = point;
            if (point.x < extremes->left.x) extremes->left = point;
            if (point.y < extremes->low.y) extremes->low = point;
            if (point.y > extremes->high.y) extremes->high = point;
        }
    }
    return extremes.value_or(ExtremePoints());
}

void RvcRoadwayStateData::adjustVerticalLinks() {
    for (auto& [subassembly, record] : records_)
        record.avoidVerticalSegments();
}

bool RvcRoadwayStateData::hasMarkedElements() const {
    return std::ranges::any_of(records_, [](auto& entry) { return entry.second.hasMarks(); });
}

bool RvcRoadwayStateData::hasRunParameters() const {
    return std::ranges::any_of(records_, [](auto& entry) { return entry.second.hasRunParams(); });
}

bool RvcRoadwayStateData::hasEnteredParameters() const {
    return std::ranges::any_of(records_, [](auto& entry) { return entry.second.hasEnteredParams(); });
}

// ---- Filing

void RvcRoadwayStateData::fields(FieldList& file) {
    const uint16_t version = file.version();
    assembly_.fields(file);
    fileRecords(file);

    if (version >= 400) {
        file.value(flags_);
    } else {
        bool countsRunParams = has(usesRunParams);
        if (version >= 326) file.value(countsRunParams);
        if (file.reading()) {
            flags_ = keepsMarked;
            set(usesRunParams, version < 326 || countsRunParams);
        }
    }

    if (version < 1102) return;
    std::optional<RvcSectionSideTransforms> transforms;
    if (version >= 1210) {
        if (sideTransforms_ && !file.reading()) transforms = *sideTransforms_;
        file.optional(transforms);
    } else {
        // Older drawings have one transform for the whole section
        std::optional<RvcSectionTransform> both;
        file.optional(both);
        if (both) transforms = {.left = both, .right = both};
    }
    if (file.reading()) setSectionPlacement(transforms ? &*transforms : nullptr);
}

void RvcRoadwayStateData::fileRecords(FieldList& file) {
    const uint32_t count = file.count(records_.size());
    if (file.reading()) records_.clear();
    for (uint32_t i = 0; i < count && file; ++i) {
        if (file.reading()) records_.emplace_back();
        auto& [subassembly, record] = records_[i];
        if (file.version() >= 538) {
            subassembly.fields(file);
        } else {
            CxDbObjectId id = subassembly.id();
            file.hardPointer(id);
            subassembly = id;
        }
        record.fields(file);
        if (!file.writing()) record.setSubassemblyId(subassembly.id());
    }
    if (file.writing()) return;
    // Exchanged ids may have another order. Of two records of one subassembly the first counts.
    std::ranges::stable_sort(records_, {}, &Records::value_type::first);
    const auto repeated = std::ranges::unique(records_, {}, &Records::value_type::first);
    records_.erase(repeated.begin(), repeated.end());
    records_.shrink_to_fit();
}
