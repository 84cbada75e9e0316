// Questions to all subassemblies of an assembly, and settings for all of them.
#include "platform/framework/texts.h"
#include "platform/host/db/open.h"
#include "roadway/assembly/assembly.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

/// Those that do not open are passed over.
template <class Work> void forEachSubassembly(const CxDbObjectIdArray& ids, Access access, Work work) {
    for (const CxDbObjectId id : ids) {
        if (const auto subassembly = open<RvcDbSubassembly>(id, access)) work(*subassembly);
    }
}

RvcDbAssembly::Elements uncoded(const RvcDbAssembly& assembly,
                                std::vector<uint32_t> (RvcSubassemblyData::*elements)() const) {
    RvcDbAssembly::Elements found;
    forEachSubassembly(assembly.getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        std::vector<uint32_t> indices = (subassembly.subassemblyData().*elements)();
        if (!indices.empty()) found.emplace(subassembly.objectId(), std::move(indices));
    });
    return found;
}

std::vector<std::string> codesOf(const RvcAssemblyData& structure,
                                 std::vector<std::string> (RvcSubassemblyData::*codesOfOne)() const) {
    std::vector<std::string> codes;
    forEachSubassembly(structure.getSubassemblyIds(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        for (std::string& code : (subassembly.subassemblyData().*codesOfOne)())
            addOnce(codes, std::move(code));
    });
    return codes;
}

} // namespace

// ---- Elements and codes

RvcDbAssembly::Elements RvcDbAssembly::getUncodedPoints() const {
    return uncoded(*this, &RvcSubassemblyData::getPointsWithoutCodes);
}
RvcDbAssembly::Elements RvcDbAssembly::getUncodedLinks() const {
    return uncoded(*this, &RvcSubassemblyData::getLinksWithoutCodes);
}
RvcDbAssembly::Elements RvcDbAssembly::getUncodedShapes() const {
    return uncoded(*this, &RvcSubassemblyData::getShapesWithoutCodes);
}

std::vector<std::string> RvcAssemblyData::getPointCodes() const {
    return codesOf(*this, &RvcSubassemblyData::getAllPointCodes);
}
std::vector<std::string> RvcAssemblyData::getLinkCodes() const {
    return codesOf(*this, &RvcSubassemblyData::getAllLinkCodes);
}
std::vector<std::string> RvcAssemblyData::getShapeCodes() const {
    return codesOf(*this, &RvcSubassemblyData::getAllShapeCodes);
}

// ---- Sides

AssemblySide RvcDbAssembly::getSide(const CxDbObjectIdArray& subassemblies) {
    bool isRight = false, isLeft = false;
    forEachSubassembly(subassemblies, Access::read, [&](const RvcDbSubassembly& subassembly) {
        const SubassemblySide side = subassembly.side(true);
        isRight = isRight || side == SubassemblySide::right;
        isLeft = isLeft || side == SubassemblySide::left;
    });
    using enum AssemblySide;
    return isRight && isLeft ? mixed : isRight ? right : isLeft ? left : none;
}

AssemblySide RvcDbAssembly::getGroupSide(std::string_view group, std::string_view baseline) const {
    return getSide(getGroupSubassemblyIds(group, baseline));
}

// ---- Settings of single labels

void RvcDbAssembly::clearElementLabelSettings(ElementKind kind) {
    assertWriteEnabled();
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::write, [&](RvcDbSubassembly& subassembly) {
        if (!subassembly.hasElementLabelSettings(kind)) return;
        subassembly.clearElementLabelSettings(kind);
        subassembly.recordGraphicsModified();
    });
}

void RvcDbAssembly::clearAllElementLabelSettings() {
    for (const ElementKind kind : {ElementKind::point, ElementKind::link, ElementKind::shape})
        clearElementLabelSettings(kind);
}

bool RvcDbAssembly::hasElementLabelSettings(ElementKind kind) const {
    bool found = false;
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        found = found || subassembly.hasElementLabelSettings(kind);
    });
    return found;
}

bool RvcDbAssembly::hasAnyElementLabelSettings() const {
    bool found = false;
    for (const ElementKind kind : {ElementKind::point, ElementKind::link, ElementKind::shape})
        found = found || hasElementLabelSettings(kind);
    return found;
}

// ---- What they aim at, and their size

bool RvcDbAssembly::refersToObject(CxDbObjectId object) const {
    bool refers = false;
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        const RvcVantrelRoadwayParams& params = subassembly.subassemblyData().params();
        using enum ParamKind;
        for (const ParamKind kind : {alignment, profile, surface, offsetTargets, elevationTargets})
            refers = refers || params.map(kind).refersTo(object);
    });
    return refers;
}

Crvx::ErrorStatus RvcDbAssembly::subGetGeomExtents(CxDbExtents& extents) const {
    extents = {location(), location()};
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        if (const auto placement = getSubassemblyPlacement(subassembly.objectId(), true))
            extents.addExt(subassembly.subassemblyData().getExtents(*placement));
    });
    return Crvx::eOk;
}
