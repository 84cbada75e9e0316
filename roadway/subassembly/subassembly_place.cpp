// Where a subassembly stands: alone or in its assembly, and on which side of the road.
#include "platform/entities/land_entity.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/subassembly/side_hook.h"
#include "roadway/subassembly/subassembly.h"

CxDbObjectId RvcDbSubassembly::assemblyId() const {
    assertReadEnabled();
    return imp().assemblyId;
}

void RvcDbSubassembly::detachFromAssembly() { storeField(*this, imp().assemblyId, CxDbObjectId()); }

std::optional<CxGeMatrix3d> RvcDbSubassembly::getPlacement(bool projecting) const {
    assertReadEnabled();
    return imp().getPlacement(projecting);
}

CxGePoint3d RvcDbSubassembly::location() const {
    assertReadEnabled();
    return imp().location();
}

CxGeMatrix3d sectionPlacement(const CxGePoint3d& origin, bool projecting) {
    CxGeMatrix3d placement = CxGeMatrix3d::translation(origin - CxGePoint3d());
    if (projecting) {
        // (along, offset, elevation) becomes (offset, elevation, 0)
        for (int i = 0; i < 3; ++i)
            placement(i, i) = 0;
        placement(0, 1) = placement(1, 2) = 1;
    }
    return placement;
}

CxGePoint3d RvcImpSubassembly::location() const {
    const std::optional<CxGeMatrix3d> placement = getPlacement(true);
    return placement ? *placement * CxGePoint3d() : storedLocation;
}

SubassemblySide RvcDbSubassembly::side(bool onlyParameter) const {
    using enum SubassemblySide;
    if (const std::optional<int32_t> given = getIntParam("Side"))
        return *given == 0 ? right : *given == 1 ? left : undetermined;
    if (onlyParameter) return undetermined;
    const double tolerance = CxGeContext::gTol.equalPoint;
    bool isRight = false, isLeft = false;
    for (const Point& point : subassemblyData().points()) {
        isRight = isRight || RvcGeUtils::fuzzyGreaterThan(point.y, 0, tolerance);
        isLeft = isLeft || RvcGeUtils::fuzzyLessThan(point.y, 0, tolerance);
    }
    if (isRight == isLeft) return undetermined;
    return isRight ? right : left;
}

bool RvcDbSubassembly::setSide(SubassemblySide side) { return setIntParam("Side", static_cast<int32_t>(side)); }

Hook<std::function<void()>(CxDbObjectId subassembly)>& sideHook() {
    static Hook<std::function<void()>(CxDbObjectId subassembly)> hook;
    return hook;
}

std::string RvcDbSubassembly::sideName(SubassemblySide side) {
    constexpr ResourceText right{1801}, none{1802}, left{1803};
    switch (side) {
    case SubassemblySide::right: return resourceText(right);
    case SubassemblySide::left: return resourceText(left);
    case SubassemblySide::undetermined: return resourceText(none);
    }
    return {};
}

SubassemblyDefaultLoop RvcDbSubassembly::getDefaultLoop() const {
    assertReadEnabled();
    SubassemblyDefaultLoop loop = imp().defaultLoop;
    if (side(true) == SubassemblySide::left) loop.offset = -loop.offset;
    return loop;
}

void RvcDbSubassembly::setDefaultLoop(const SubassemblyDefaultLoop& loop) {
    const SubassemblyDefaultLoop old = getDefaultLoop();
    if (loop.isOn == old.isOn && RvcGeUtils::fuzzyEqual(loop.offset, old.offset, CxGeContext::gTol.equalPoint)) return;
    assertWriteEnabled();
    imp().defaultLoop = {side(true) == SubassemblySide::left ? -loop.offset : loop.offset, loop.isOn};
}

Crvx::ErrorStatus RvcDbSubassembly::subGetGeomExtents(CxDbExtents& extents) const {
    extents = subassemblyData().getExtents(sectionPlacement(location(), true));
    extents.addPoint(location());
    return Crvx::eOk;
}
