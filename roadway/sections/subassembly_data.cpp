/*
 * Holds a cross-section together while it is built, edited, run again and filed. Links name
 * points, and shapes name links, by position, so removing one renumbers the lists that refer to
 * those behind it. Links and shapes lie in `outline_`, which copies can share: a change goes
 * through `write()`. Parameters come in two sets: `params_` are the subassembly's own,
 * `runParams_` overrule them in a run. While a transition drives a run value, the entered one
 * waits in `params_` as a point named by `nameOfWaiting`, until `removeParam`, `clearParams` or
 * `clearDrivenParams` ends the wait.
 */
#include "roadway/sections/subassembly_data.h"

#include "platform/host/db/field_list.h"
#include "roadway/sections/hand_edits.h"

#include <algorithm>
#include <set>

namespace {

template <class Elements, class Test> std::vector<uint32_t> indicesWhere(const Elements& elements, Test test) {
    std::vector<uint32_t> indices;
    for (uint32_t i = 0; i < elements.size(); ++i) {
        if (test(elements[i])) indices.push_back(i);
    }
    return indices;
}

auto hasCode(std::string_view code) {
    return [code](const RvcSubassemblyElementData& element) { return element.codes.contains(code); };
}
bool hasCodes(const RvcSubassemblyElementData& element) { return !element.codes.empty(); }
bool hasNoCodes(const RvcSubassemblyElementData& element) { return element.codes.empty(); }

template <class Elements> std::vector<std::string> codesOf(const Elements& elements) {
    std::vector<std::string> codes;
    // Codes come out in the order in which they first appear. The views in `seen` refer to the
    // elements, not to `codes`, whose strings move as it grows.
    std::set<std::string_view> seen;
    for (const RvcSubassemblyElementData& element : elements) {
        for (const std::string& code : element.codes) {
            if (seen.insert(code).second) codes.push_back(code);
        }
    }
    return codes;
}

/// Appends an element. Sections have a handful of them: they get their place at once. What is kept gives the rest back.
template <class Element> Element& append(std::vector<Element>& elements) {
    if (elements.capacity() == 0) elements.reserve(16);
    return elements.emplace_back();
}

/// Takes a removed element out of a list of positions, and moves up those behind it.
void renumber(IndexList& indices, uint32_t removed) {
    // The removed one has to go first: with 3 removed, 2, 3, 5 becomes 2, 5 and then 2, 4. Were
    // the numbers lowered first, a 4 would become 3 and go as well.
    indices.resize(std::ranges::remove(indices, removed).begin() - indices.begin());
    for (uint32_t& index : indices) {
        if (index > removed) --index;
    }
}

} // namespace

// ---- Elements

uint32_t RvcSubassemblyData::addPoint(double x, double y, double z, std::string_view code) {
    Point& point = append(points_);
    point.setLocation({x, y, z});
    point.addCode(code);
    return pointCount() - 1;
}

uint32_t RvcSubassemblyData::addLink() {
    append(outline_.write().links);
    return linkCount() - 1;
}

uint32_t RvcSubassemblyData::addLink(uint32_t from, uint32_t to) {
    // Checked before anything is added, so that a failing call leaves no link without points.
    if (from >= pointCount() || to >= pointCount()) return noIndex;
    IndexList& ends = append(outline_.write().links).pointIndices;
    ends.push_back(from);
    ends.push_back(to);
    return linkCount() - 1;
}

uint32_t RvcSubassemblyData::addLink(std::string_view code, uint32_t flags) {
    Link& link = append(outline_.write().links);
    link.addCode(code);
    link.flags = flags;
    return linkCount() - 1;
}

uint32_t RvcSubassemblyData::addLinkWithCodes(uint32_t from, uint32_t to, std::string_view code) {
    const uint32_t index = addLink(from, to);
    addLinkCode(index, code);
    return index;
}

uint32_t RvcSubassemblyData::addShape(std::string_view code) {
    append(outline_.write().shapes).addCode(code);
    return shapeCount() - 1;
}

uint32_t RvcSubassemblyData::addShape(uint32_t link, std::string_view code) {
    if (link >= linkCount()) return noIndex;
    const uint32_t index = addShape(code);
    this->shape(index)->linkIndices.push_back(link);
    return index;
}

uint32_t RvcSubassemblyData::addPointToLink(uint32_t link, uint32_t point) {
    if (link >= linkCount() || point >= pointCount()) return noIndex;
    IndexList& points = this->link(link)->pointIndices;
    points.push_back(point);
    return points.size();
}

uint32_t RvcSubassemblyData::addLinkToShape(uint32_t shape, uint32_t link) {
    if (shape >= shapeCount() || link >= linkCount()) return noIndex;
    IndexList& boundary = this->shape(shape)->linkIndices;
    boundary.push_back(link);
    return boundary.size();
}

// Puts the link right before the first place of `existing`: with 9 before 7, the boundary 4, 7
// becomes 4, 9, 7.
uint32_t RvcSubassemblyData::insertLinkInShape(uint32_t shape, uint32_t existing, uint32_t link) {
    if (shape >= shapeCount()) return noIndex;
    IndexList& boundary = this->shape(shape)->linkIndices;
    const auto place = std::ranges::find(boundary, existing);
    if (place == boundary.end()) return noIndex;
    boundary.insert(place - boundary.begin(), link);
    return link;
}

uint32_t RvcSubassemblyData::linkPointIndex(uint32_t link, uint32_t position) const {
    const Link* found = this->link(link);
    return found && position < found->pointIndices.size() ? found->pointIndices[position] : noIndex;
}

bool RvcSubassemblyData::removePoint(uint32_t index, bool dropEmpty) {
    if (index >= pointCount()) return false;
    points_.erase(points_.begin() + index);
    // The attachment follows its point: removing point 2 turns attachment 5 into 4. Where the
    // point itself goes, so does the attachment. `noIndex` stands for none and is not counted
    // down.
    if (attachPointIndex_ == index) {
        setAttachPointSet(false);
        attachPointIndex_ = noIndex;
    } else if (attachPointIndex_ != noIndex && attachPointIndex_ > index) {
        --attachPointIndex_;
    }
    for (Link& link : outline_.write().links)
        renumber(link.pointIndices, index);
    // Backwards, because `removeLink` moves up the links behind the removed one. Links that had no
    // points before go as well, and so do shapes without links once a link is removed.
    for (uint32_t i = linkCount(); dropEmpty && i-- > 0;) {
        if (links()[i].pointIndices.empty()) removeLink(i, true);
    }
    return true;
}

bool RvcSubassemblyData::removeLink(uint32_t index, bool dropEmpty) {
    if (index >= linkCount()) return false;
    auto& [links, shapes] = outline_.write();
    links.erase(links.begin() + index);
    for (Shape& shape : shapes) {
        renumber(shape.linkIndices, index);
        for (IndexList& hole : shape.innerLinkLists)
            renumber(hole, index);
        // Holes without links go in any case, the shape itself only if `dropEmpty` asks for it.
        std::erase_if(shape.innerLinkLists, [](const IndexList& hole) { return hole.empty(); });
    }
    if (dropEmpty) std::erase_if(shapes, [](const Shape& shape) { return shape.linkIndices.empty(); });
    return true;
}

bool RvcSubassemblyData::removeShape(uint32_t index) {
    if (index >= shapeCount()) return false;
    auto& shapes = outline_.write().shapes;
    shapes.erase(shapes.begin() + index);
    return true;
}

void RvcSubassemblyData::clearPoints() {
    points_.clear();
    setAttachPointSet(false);
    attachPointIndex_ = noIndex;
    normal_ = {0, 0, 1};
    elevationOffset_ = 0;
}

void RvcSubassemblyData::clear() {
    clearPoints();
    outline_.reset();
}

// ---- Codes

std::vector<uint32_t> RvcSubassemblyData::getPointsWithCode(std::string_view code) const {
    return indicesWhere(points_, hasCode(code));
}
std::vector<uint32_t> RvcSubassemblyData::getLinksWithCode(std::string_view code) const {
    return indicesWhere(links(), hasCode(code));
}
std::vector<uint32_t> RvcSubassemblyData::getShapesWithCode(std::string_view code) const {
    return indicesWhere(shapes(), hasCode(code));
}
std::vector<uint32_t> RvcSubassemblyData::getPointsWithCodes() const { return indicesWhere(points_, hasCodes); }
std::vector<uint32_t> RvcSubassemblyData::getLinksWithCodes() const { return indicesWhere(links(), hasCodes); }
std::vector<uint32_t> RvcSubassemblyData::getShapesWithCodes() const { return indicesWhere(shapes(), hasCodes); }
std::vector<uint32_t> RvcSubassemblyData::getPointsWithoutCodes() const { return indicesWhere(points_, hasNoCodes); }
std::vector<uint32_t> RvcSubassemblyData::getLinksWithoutCodes() const { return indicesWhere(links(), hasNoCodes); }
std::vector<uint32_t> RvcSubassemblyData::getShapesWithoutCodes() const { return indicesWhere(shapes(), hasNoCodes); }

// Looks along the outer boundary; a link that only bounds a hole is not found.
std::vector<uint32_t> RvcSubassemblyData::getShapesWithLink(uint32_t link) const {
    return indicesWhere(shapes(), [link](const Shape& shape) {
        return std::ranges::find(shape.linkIndices, link) != shape.linkIndices.end();
    });
}

std::vector<std::string> RvcSubassemblyData::getAllPointCodes() const { return codesOf(points_); }
std::vector<std::string> RvcSubassemblyData::getAllLinkCodes() const { return codesOf(links()); }
std::vector<std::string> RvcSubassemblyData::getAllShapeCodes() const { return codesOf(shapes()); }

// ---- Place

std::optional<double> RvcSubassemblyData::firstPointX() const {
    return points_.empty() ? std::nullopt : std::optional(points_.front().x);
}

void RvcSubassemblyData::setAllPointsX(double x) {
    for (Point& point : points_)
        point.x = x;
}

// Keeps the index even where `isSet` is false; `attachmentPoint` uses it only while the flag is
// set.
bool RvcSubassemblyData::setAttachPoint(bool isSet, uint32_t index) {
    if (index >= pointCount()) return false;
    setAttachPointSet(isSet);
    attachPointIndex_ = index;
    return true;
}

// ---- Marks

bool RvcSubassemblyData::hasMarks() const {
    return flags_ & marked || std::ranges::any_of(links(), &Link::isMarked) ||
           std::ranges::any_of(points_, &Point::isMarked);
}

void RvcSubassemblyData::clearMarks() {
    for (Link& link : outline_.write().links)
        link.setMarked(false);
    for (Point& point : points_)
        point.setMarked(false);
    setMarked(false);
}

// ---- Last run and parameters

void RvcSubassemblyData::setRunStatus(const RvcSubassemblyRunStatus& status) {
    if (status.code) {
        runStatus_.write() = status;
    } else {
        runStatus_.reset();
    }
}

// Takes over the whole section of a run, then puts back what `take` leaves out. The old values are
// saved first because the assignment overwrites them. If inputs are not taken, an old width of 3
// replaces a 4 from the run, while inputs that only the run has stay, as long as outputs are
// taken.
void RvcSubassemblyData::resetRunData(const RvcSubassemblyData& run, TakeOver take) {
    const RvcVantrelRoadwayParams oldParams = params_;
    const RvcSubassemblyRunStatus oldStatus = *runStatus_;
    *this = run;
    if (!take.inputs && !take.outputs) {
        params_ = oldParams;
    } else if (!take.inputs) {
        params_.mergeParams(oldParams, Usage::input);
    } else if (!take.outputs) {
        params_.mergeParams(oldParams, Usage::output);
    }
    // An old status comes back only where the run has left a code; after a run without one the
    // code stays 0.
    if (!take.status && runStatus_->code) setRunStatus(oldStatus);
}

RvcVantrelParamValue* RvcSubassemblyData::setRunParam(std::string_view name, ParamKind kind, bool forRun) {
    if (!forRun) return params_.addParam(name, kind);
    if (!runParams_) runParams_.emplace();
    return runParams_->addParam(name, kind);
}

// Tells also which set the value comes from. With 3.5 in `params_` and 4 in `runParams_`, the
// result is 4; with `ignoreRunParams` it is 3.5, unless the 4 is driven: a driven value counts in
// any case.
RvcSubassemblyData::FoundParam RvcSubassemblyData::findParam(std::string_view name, ParamKind kind,
                                                             bool ignoreRunParams) const {
    const RvcVantrelParamValue* value = runParams_ ? runParams_->findParam(name, kind) : nullptr;
    if (value && (value->isDriven || !ignoreRunParams)) return {value, true};
    return {params_.findParam(name, kind), false};
}

RvcVantrelParamValue* RvcSubassemblyData::changeParam(std::string_view name, ParamKind kind) {
    return findParam(name, kind).isRunParam ? runParams_->getParam(name, kind) : params_.getParam(name, kind);
}

// The waiting value lies in `params_` although it belongs to a run value, so it is deleted there.
// The result speaks of the parameter itself alone.
bool RvcSubassemblyData::removeParam(std::string_view name, ParamKind kind, bool forRun) {
    if (forRun) params_.deleteParam(nameOfWaiting(name), ParamKind::point);
    return forRun ? runParams_ && runParams_->deleteParam(name, kind) : params_.deleteParam(name, kind);
}

// Gives copies of the names, since `clearDrivenParams` deletes values from these maps while it
// goes through the list. Looks at integers and reals alone.
static std::vector<std::pair<std::string, ParamKind>> drivenIn(const std::optional<RvcVantrelRoadwayParams>& params) {
    std::vector<std::pair<std::string, ParamKind>> driven;
    if (!params) return driven;
    for (const ParamKind kind : {ParamKind::integer, ParamKind::real})
        for (const auto& [name, value] : params->map(kind).values())
            if (value.isDriven) driven.emplace_back(name, kind);
    return driven;
}

void RvcSubassemblyData::clearParams(bool forRun) {
    if (!forRun) {
        params_.clear();
    } else if (runParams_) {
        // Before the run set is cleared: after that nothing tells which waiting values belonged to
        // it.
        for (const auto& [name, kind] : drivenIn(runParams_))
            params_.deleteParam(nameOfWaiting(name), ParamKind::point);
        runParams_->clear();
    }
}

std::vector<std::pair<std::string, ParamKind>> RvcSubassemblyData::drivenParams() const {
    auto driven = drivenIn(runParams_);
    std::erase_if(driven,
                  [&](const auto& each) { return params_.findParam(nameOfWaiting(each.first), ParamKind::point); });
    return driven;
}

// Ends the driving of all run values. Where an entered value waits, it takes the place of the
// driven one and becomes a plain run value; otherwise the run value goes, and the one in `params_`
// counts again. With 4.2 driven and 3 waiting, 3 stays in the run set.
void RvcSubassemblyData::clearDrivenParams() {
    for (const auto& [name, kind] : drivenIn(runParams_)) {
        const auto waiting = findParam(nameOfWaiting(name), ParamKind::point, true);
        if (!waiting) {
            runParams_->deleteParam(name, kind);
            continue;
        }
        RvcVantrelParamValue& value = *runParams_->getParam(name, kind);
        const double entered = waiting.value->get<CxGePoint3d>()->x;
        // The waiting x is a real number; the cast cuts off decimals, 2.9 to 2.
        if (kind == ParamKind::integer)
            value.set(static_cast<int32_t>(entered));
        else
            value.set(entered);
        value.isDriven = false;
        value.clearReference(); // which the parameter of the subassembly has
        params_.deleteParam(nameOfWaiting(name), ParamKind::point);
    }
}

// Keeps the last driven values as plain run values, which `clearDrivenParams` then passes over.
void RvcSubassemblyData::keepDrivenParams() {
    for (const auto& [name, kind] : drivenIn(runParams_))
        runParams_->getParam(name, kind)->isDriven = false;
}

// Clears before it merges, so values that the first selector does not admit stay unless the new
// ones replace them. A `clearSelector` of 0 admits all, and empties the set.
void RvcSubassemblyData::setParams(const RvcVantrelRoadwayParams& params, uint32_t clearSelector,
                                   uint32_t mergeSelector, bool forRun) {
    if (forRun && !runParams_) runParams_.emplace();
    RvcVantrelRoadwayParams& target = forRun ? *runParams_ : params_;
    target.clear(clearSelector);
    target.mergeParams(params, mergeSelector);
}

// For the run set alone, false means that there is none, and the target stays as it was. Merged,
// run values replace those of the same name.
bool RvcSubassemblyData::copyParams(RvcVantrelRoadwayParams& target, ParamSource source) const {
    if (source == ParamSource::run) {
        if (runParams_) target = *runParams_;
        return runParams_.has_value();
    }
    target = params_;
    if (source == ParamSource::merged && runParams_) target.mergeParams(*runParams_);
    return true;
}

void RvcSubassemblyData::getParams(RvcVantrelScriptParamMap& target, ParamKind kind, ParamSource source) const {
    const bool hasRunValues = runParams_ && !runParams_->map(kind).isEmpty();
    if (source != ParamSource::run) target = params_.map(kind);
    if (source == ParamSource::run && hasRunValues) target = runParams_->map(kind);
    if (source == ParamSource::merged && hasRunValues) target.merge(runParams_->map(kind), Usage::both);
}

void RvcSubassemblyData::shareRepeated() {
    points_.shrink_to_fit();
    outline_.shareRepeated();
    params_.shareRepeated();
    if (runParams_) runParams_->shareRepeated();
}

// ---- Filing

void RvcSubassemblyData::Outline::fields(FieldList& file) {
    file.list(links);
    file.list(shapes);
}

// Reads and writes by the same calls, so their order is the file format, and a new field needs a
// test of the version to keep older files readable.
void RvcSubassemblyData::fields(FieldList& file) {
    const uint16_t version = file.version();
    if (file.reading()) {
        // Reading appends points, so it starts from none. Files before version 437 do not hold
        // `flags_`, which then start from `initialFlags`.
        clear();
        flags_ = initialFlags;
    }
    if (version >= 437) file.value(flags_);
    if (version >= 538) {
        subassembly_.fields(file);
    } else {
        CxDbObjectId id = subassemblyId();
        file.softPointer(id);
        setSubassemblyId(id);
    }

    CxGeVector3d normal = normal_;
    uint32_t count = file.count(points_.size());
    // The filer is tested at each step, so a wrong count does not go on adding points once reading
    // has failed.
    for (uint32_t i = 0; i < count && file; ++i) {
        if (file.reading()) points_.emplace_back();
        points_[i].fields(file, normal);
    }
    file.value(outline_);
    if (version >= 811) file.value(normal);
    normal_ = normal;
    if (version >= 923) file.value(elevationOffset_);

    fileParams(file);
    // Versions 312 to 436 file this flag alone; from 437 on `flags_` is filed as a whole.
    if (version >= 312 && version < 437) {
        bool flag = flagBit2();
        file.value(flag);
        setFlagBit2(flag);
    }
    fileRunStatus(file);
    file.value(layoutKind_);
    // Versions 166 to 225 hold two values here that nothing uses; they are read to get to the next
    // field.
    if (version >= 166 && version < 226) {
        double unused = 0;
        bool alsoUnused = true;
        file.value(unused);
        file.value(alsoUnused);
    }
    if (version >= 199) {
        if (version < 437) {
            bool isSet = isAttachPointSet();
            file.value(isSet);
            setAttachPointSet(isSet);
        }
        file.value(attachPointIndex_);
    }
}

/// Files the status of the last run: drawings keep the code alone, copies and undo records all of it.
void RvcSubassemblyData::fileRunStatus(FieldList& file) {
    // The code is filed first, since it decides, in reading as in writing, whether the rest
    // follows.
    RvcSubassemblyRunStatus status{.code = runStatus_->code};
    file.value(status.code);
    if (file.kind() != FilerKind::file && status.code != 0) {
        if (!file.reading()) status = *runStatus_;
        file.value(status.severity);
        file.value(status.message);
        file.value(status.detail);
        file.value(status.reported);
    }
    if (file.reading()) setRunStatus(status);
}

void RvcSubassemblyData::fileParams(FieldList& file) {
    if (file.reading()) runParams_.reset();
    params_.fields(file);
    if (file.version() < 302) return;
    // Without a run set an empty one is written, so that from version 302 on the field is there to
    // be read.
    RvcVantrelRoadwayParams runParams = runParams_.value_or(RvcVantrelRoadwayParams());
    runParams.fields(file);
    // In reading, a set without inputs counts as none. In writing, the section gets back the copy
    // that it has filed.
    if (file.reading() ? !runParams.isEmpty(Usage::input) : runParams_.has_value()) runParams_ = std::move(runParams);
}
