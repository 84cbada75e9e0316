// The layout geometry of a subassembly, and its parameters.
#include "platform/entities/land_entity.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/subassembly/side_hook.h"
#include "roadway/subassembly/subassembly.h"

namespace {

// Doubles and points compare within a tolerance; other values use the template and must be equal
// exactly.
bool isSame(double a, double b) { return RvcGeUtils::fuzzyEqual(a, b, CxGeContext::gTol.equalPoint); }
bool isSame(const CxGePoint3d& a, const CxGePoint3d& b) { return a.isEqualTo(b); }
template <class V> bool isSame(const V& a, const V& b) { return a == b; }

/// An element of a layout; null: there is no such element.
template <class Layout> auto* elementOf(Layout& layout, ElementKind kind, uint32_t index) {
    using Element =
        std::conditional_t<std::is_const_v<Layout>, const RvcSubassemblyElementData, RvcSubassemblyElementData>;
    // The casts give the branches one return type, which auto* needs. A const layout gives const
    // elements.
    switch (kind) {
    case ElementKind::point: return static_cast<Element*>(layout.point(index));
    case ElementKind::link: return static_cast<Element*>(layout.link(index));
    case ElementKind::shape: return static_cast<Element*>(layout.shape(index));
    }
    return static_cast<Element*>(nullptr);
}

} // namespace

// ---- Elements

const RvcSubassemblyData& RvcDbSubassembly::subassemblyData() const {
    assertReadEnabled();
    return imp().layoutData;
}

std::optional<double> RvcDbSubassembly::getPointOffset(uint32_t index) const {
    const Point* found = point(index);
    // In a layout point y is the offset and z the elevation; in the flat drawing they run along x
    // and y.
    return found ? std::optional(found->y) : std::nullopt;
}

std::optional<double> RvcDbSubassembly::getPointElevation(uint32_t index) const {
    const Point* found = point(index);
    return found ? std::optional(found->z) : std::nullopt;
}

std::optional<bool> RvcDbSubassembly::getLinkOption(uint32_t index) const {
    const Link* found = link(index);
    return found ? std::optional(found->isLinkOption()) : std::nullopt;
}

// False if there is no such point. An equal value succeeds without calling changeLayout();
// updateLink() and updateShape() work the same way.
bool RvcDbSubassembly::updatePoint(uint32_t index, const Point& value) {
    const Point* stored = point(index);
    return stored && (*stored == value || changeLayout().setPoint(index, value));
}

bool RvcDbSubassembly::updateLink(uint32_t index, const Link& value) {
    const Link* stored = link(index);
    return stored && (*stored == value || changeLayout().setLink(index, value));
}

bool RvcDbSubassembly::updateShape(uint32_t index, const Shape& value) {
    const Shape* stored = shape(index);
    return stored && (*stored == value || changeLayout().setShape(index, value));
}

bool RvcDbSubassembly::setLinkOption(uint32_t index, bool on) {
    const Link* stored = link(index);
    // Stored is a const view for comparing, so the link is fetched again from changeLayout() to be
    // altered. The result tells whether the link exists, not whether it changed.
    if (stored && stored->isLinkOption() != on) changeLayout().link(index)->setLinkOption(on);
    return stored;
}

bool RvcDbSubassembly::setPointOffset(uint32_t index, double offset) {
    const Point* stored = point(index);
    // Unlike updatePoint(), this returns false for a value that is already there within the
    // tolerance, so false does not prove that the point is missing.
    if (!stored || isSame(stored->y, offset)) return false;
    changeLayout().point(index)->y = offset;
    return true;
}

bool RvcDbSubassembly::setPointElevation(uint32_t index, double elevation) {
    const Point* stored = point(index);
    if (!stored || isSame(stored->z, elevation)) return false;
    changeLayout().point(index)->z = elevation;
    return true;
}

bool RvcDbSubassembly::addCode(ElementKind kind, uint32_t index, std::string_view code) {
    const RvcSubassemblyElementData* stored = elementOf(subassemblyData(), kind, index);
    // An empty code or one that the element already has is refused before changeLayout() is
    // called.
    if (!stored || code.empty() || stored->codes.contains(code)) return false;
    return elementOf(changeLayout(), kind, index)->addCode(code);
}

bool RvcDbSubassembly::removeCode(ElementKind kind, uint32_t index, std::string_view code) {
    const RvcSubassemblyElementData* stored = elementOf(subassemblyData(), kind, index);
    return stored && stored->codes.contains(code) && elementOf(changeLayout(), kind, index)->removeCode(code);
}

CodeList RvcDbSubassembly::takeCodes(ElementKind kind, uint32_t index) {
    if (!elementOf(subassemblyData(), kind, index)) return {};
    // Moves the codes out to the caller and leaves the element with none.
    return std::exchange(elementOf(changeLayout(), kind, index)->codes, {});
}

// ---- The layout as a whole

bool RvcDbSubassembly::setAttachPoint(bool isSet, uint32_t index) {
    // The point must exist even when the attachment is being taken away.
    return point(index) && changeLayout().setAttachPoint(isSet, index);
}

void RvcDbSubassembly::setLayoutKind(uint32_t kind) {
    if (kind != layoutKind()) changeLayout().setLayoutKind(kind);
}

// Moves the location but leaves the drawn points where they are. From (10, 5) to (12, 6), moved is
// (-2, -1): a point with y = 3 and z = 1 stood at (13, 6), becomes y = 1 and z = 0, and still
// stands there. Refused for a subassembly with code.
bool RvcDbSubassembly::moveLayoutOrigin(const CxGePoint3d& origin) {
    if (!hasNoCode()) return false;
    RvcSubassemblyData& layout = changeLayout();
    // Has to be worked out before moveBy(), which changes location().
    const CxGeVector3d moved = location() - origin;
    imp().moveBy(origin - location(), false);
    for (uint32_t i = 0; i < layout.pointCount(); ++i) {
        layout.point(i)->y += moved.x;
        layout.point(i)->z += moved.y;
    }
    return true;
}

void RvcDbSubassembly::resetRunData(const RvcSubassemblyData& run, RvcSubassemblyData::TakeOver take, bool pruneCodes) {
    assertWriteEnabled();
    imp().resetRunData(run, take, pruneCodes);
}

void RvcImpSubassembly::resetRunData(const RvcSubassemblyData& run, RvcSubassemblyData::TakeOver take,
                                     bool pruneCodes) {
    // The old layout is copied before the run replaces it, because keepLabelSettings() needs both
    // to follow elements by their codes.
    const RvcSubassemblyData before = layoutData;
    layoutData.resetRunData(run, take);
    keepLabelSettings(before);
    // Set again after the takeover, so that the layout refers to this subassembly and not to the
    // source of the run data.
    if (subassembly()) layoutData.setSubassemblyId(subassembly()->objectId());
    if (pruneCodes) pruneCodeSets();
}

// Forgets switched-off codes that no element of the present layout has. It must run after the new
// layout is in place; a code that comes back later is then no longer in the list.
void RvcImpSubassembly::pruneCodeSets() {
    const auto prune = [](CodeSwitches::Codes& off, const std::vector<std::string>& present) {
        std::erase_if(off, [&](const std::string& code) { return !std::ranges::count(present, code); });
    };
    prune(codeSwitches.pointsOff, layoutData.getAllPointCodes());
    prune(codeSwitches.linksOff, layoutData.getAllLinkCodes());
    prune(codeSwitches.shapesOff, layoutData.getAllShapeCodes());
}

void RvcDbSubassembly::clearLayoutParams() {
    // The parameters are kept in two sets, and each call clears one.
    changeLayout().clearParams(false);
    changeLayout().clearParams(true);
}

std::optional<double> getCrownElevation(const RvcSubassemblyData& section) {
    std::optional<double> highest;
    for (const uint32_t index : section.getPointsWithCode("Crown")) {
        const double elevation = section.point(index)->z;
        // Starts from the first elevation and not from 0, so crowns below the origin work: -0.5
        // and -0.2 give -0.2. Without a point of this code the result is empty.
        highest = std::max(highest.value_or(elevation), elevation);
    }
    return highest;
}

// ---- Parameters

namespace {

template <class V>
std::optional<V> paramOf(const RvcDbSubassembly& subassembly, std::string_view name, ParamKind kind) {
    // Empty if the parameter is missing or its value cannot be had as this type.
    const auto found = subassembly.subassemblyData().findParam(name, kind);
    return found ? found.value->get<V>() : std::nullopt;
}

} // namespace

std::optional<bool> RvcDbSubassembly::getBoolParam(std::string_view name) const {
    return paramOf<bool>(*this, name, ParamKind::boolean);
}
std::optional<int32_t> RvcDbSubassembly::getIntParam(std::string_view name) const {
    return paramOf<int32_t>(*this, name, ParamKind::integer);
}
std::optional<double> RvcDbSubassembly::getDoubleParam(std::string_view name) const {
    return paramOf<double>(*this, name, ParamKind::real);
}
std::optional<std::string> RvcDbSubassembly::getStringParam(std::string_view name) const {
    return paramOf<std::string>(*this, name, ParamKind::text);
}
std::optional<CxGePoint3d> RvcDbSubassembly::getPointParam(std::string_view name) const {
    return paramOf<CxGePoint3d>(*this, name, ParamKind::point);
}

template <class V> bool RvcDbSubassembly::setParam(std::string_view name, ParamKind kind, const V& value) {
    // Changes existing parameters only; a missing one gives false. A value equal to the stored
    // one, for doubles and points within the tolerance, counts as success and leaves the old value
    // in place. The pointer from changeParam() is used unchecked because the parameter has just
    // been found.
    const std::optional<V> stored = paramOf<V>(*this, name, kind);
    return stored && (isSame(*stored, value) || changeLayout().changeParam(name, kind)->set(value));
}

bool RvcDbSubassembly::setBoolParam(std::string_view name, bool value) {
    return setParam(name, ParamKind::boolean, value);
}
bool RvcDbSubassembly::setIntParam(std::string_view name, int32_t value) {
    // If there is no such parameter, value_or() returns the new value itself, so nothing counts as
    // changed and the hook is not asked.
    const bool changesSide = name == "Side" && getIntParam(name).value_or(value) != value;
    // The hook is asked while the old side is still stored, and the function it returns runs after
    // the new one has been set. Swapping these steps would show the hook the wrong side.
    const std::function<void()> follow = changesSide ? sideHook()(objectId()) : nullptr;
    const bool isSet = setParam(name, ParamKind::integer, value);
    if (follow) follow();
    return isSet;
}
bool RvcDbSubassembly::setDoubleParam(std::string_view name, double value) {
    return setParam(name, ParamKind::real, value);
}
bool RvcDbSubassembly::setStringParam(std::string_view name, const std::string& value) {
    return setParam(name, ParamKind::text, value);
}
bool RvcDbSubassembly::setPointParam(std::string_view name, const CxGePoint3d& value) {
    return setParam(name, ParamKind::point, value);
}

bool RvcDbSubassembly::queryParamMaps(CxDbObjectId object) const { return subassemblyData().params().refersTo(object); }

const RvcVantrelParamValue* RvcImpSubassembly::findParam(std::string_view name, ParamKind kind, bool secondSet) const {
    const auto found = layoutData.findParam(name, kind);
    // The second set holds the run parameters. Without secondSet, a parameter from either set is
    // returned.
    return secondSet && !found.isRunParam ? nullptr : found.value;
}

RvcVantrelParamValue* RvcImpSubassembly::changeParam(std::string_view name, ParamKind kind, bool secondSet) {
    // Looked up first, so a missing parameter gives null without the entity having to be open for
    // writing.
    if (!findParam(name, kind, secondSet)) return nullptr;
    if (entity()) entity()->assertWriteEnabled();
    return layoutData.changeParam(name, kind);
}

RvcVantrelParamValue* RvcImpSubassembly::addParam(std::string_view name, ParamKind kind, bool secondSet) {
    if (entity()) entity()->assertWriteEnabled();
    return layoutData.setRunParam(name, kind, secondSet);
}

bool RvcImpSubassembly::getParams(RvcVantrelScriptParamMap& target, ParamKind kind, bool secondSet) const {
    // A map of another type is refused before it is cleared. Otherwise the old contents go, and
    // the result is true even if no parameter is found.
    if (typeOf(kind) != target.paramType()) return false;
    target.clear();
    layoutData.getParams(target, kind,
                         secondSet ? RvcSubassemblyData::ParamSource::run : RvcSubassemblyData::ParamSource::own);
    return true;
}
