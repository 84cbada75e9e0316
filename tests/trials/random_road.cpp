#include "tests/trials/random_road.h"

#include "platform/common/text.h"
#include "platform/profiles/profile.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "sample/assembly_builder.h"

#include <array>

namespace {

/// The path of a road: tangents, and bends that are never tighter than the road is wide.
AlignmentPath pathOf(Choices& choices, double& length) {
    constexpr std::array curvatures{0.0, 1.0 / 300, -1.0 / 300, 1.0 / 120, -1.0 / 120, -1.0 / 60};
    AlignmentPath path;
    std::string told;
    for (size_t count = 1 + choices.below(4); count > 0; --count) {
        const double part = choices.between(50, 200), curvature = choices.oneOf(curvatures);
        path.elements.push_back({part, curvature, curvature});
        length += part;
        told += formatText(curvature == 0 ? "; %g straight on" : "; %g with a radius of %g", part, 1 / curvature);
    }
    choices.tell("A road" + told);
    return path;
}

CxDbObjectId assemblyOf(CxDbDatabase& drawing, Choices& choices, int number) {
    const double width = choices.between(3.5, 5.5, 4), slope = choices.between(-0.025, 0.025, 4);
    const AssemblyBuilder::Part whole[]{{"Lane", 0, {{"Width", width}, {"DefaultSlope", slope}}},
                                        {"ShoulderWidening", 1},
                                        {"DaylightSlope", RvcAssemblyReferencePair::lastPoint}};
    const std::span<const AssemblyBuilder::Part> parts = std::span(whole).first(1 + choices.below(3));
    AssemblyBuilder street(drawing, formatText("Street %d", number), {0, -1000.0 - 50 * number, 0});
    street.addSide(AssemblyBuilder::right, parts);
    const bool isTwoSided = choices.oneIn(2);
    if (isTwoSided) street.addSide(AssemblyBuilder::left, parts);
    choices.tell(formatText("Street %d: a lane of %g falling by %g, and %zu parts beside it, %s", number, width, slope,
                            parts.size() - 1, isTwoSided ? "on both sides" : "on the right"));
    return street.finish();
}

CxDbObjectId addGround(CxDbDatabase& drawing, Choices& choices) {
    const double level = choices.between(8, 14, 6), rise = choices.between(0, 0.02, 4);
    constexpr double far = 3000;
    const CxDbObjectId ground = RvcDbSurfaceTin::create(drawing, "Ground");
    const CxGePoint3dArray corners{{-far, -far, level - rise * far},
                                   {far, -far, level + rise * far},
                                   {far, far, level + rise * far},
                                   {-far, far, level - rise * far}};
    open<RvcDbSurfaceTin>(ground, Access::write)->editSurface().addPointArray(corners);
    choices.tell(formatText("The ground lies at %g and rises by %g to the east", level, rise));
    return ground;
}

} // namespace

RandomRoad::RandomRoad(CxDbDatabase& drawing, Choices& choices) {
    road.alignment = drawing.add(std::make_unique<RvcDbAlignment>(pathOf(choices, length)))->objectId();
    const std::vector<ProfilePoint> levels{{0, 10}, {length, choices.between(10, 10 + length / 25)}};
    road.profile = drawing.add(std::make_unique<RvcDbVAlignment>(road.alignment, levels))->objectId();
    road.ground = addGround(drawing, choices);

    auto made = drawing.add(std::make_unique<RvcDbCorridor>());
    corridor = made->objectId();
    made->addBaseline(road.alignment);
    made->setBaselineProfile(0, road.profile);
    RvcRegionFrequency frequency;
    frequency.tangentFrequency = choices.between(25, 5, 4);
    const size_t regions = 1 + choices.below(3);
    for (size_t i = 0; i < regions; ++i) {
        assemblies.push_back(assemblyOf(drawing, choices, static_cast<int>(i + 1)));
        const StationSpan span{length * double(i) / double(regions), length * double(i + 1) / double(regions)};
        made->insertRegionWithRange(0, assemblies.back(), frequency, span);
        CorridorRegion& region = *made->imp().editRegion(0, static_cast<uint32_t>(i));
        for (const CxDbObjectId part : region.assemblyData.getSubassemblyIds())
            region.subassemblyParams.write()[part].addParam("Ground", ParamKind::surface)->set(road.ground);
    }
    made->rebuildAll(true);
    made.close();

    sampleLines_ = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();
    open<RvcDbSampleLineGroup>(sampleLines_, Access::write)->addSource({{corridor}, RvcSampledObjectInfo::corridor});
}

void RandomRoad::moveTo(const CxDbDatabase& copy) {
    for (CxDbObjectId* id : {&road.alignment, &road.profile, &road.ground, &corridor, &sampleLines_})
        *id = copy.getCxDbObjectId(id->handle());
    for (CxDbObjectId& id : assemblies)
        id = copy.getCxDbObjectId(id.handle());
}

CxDbObjectId RandomRoad::cut(double station, double turn) const {
    CxDbDatabase& drawing = *corridor.database();
    const CxDbObjectId line = drawing.add(std::make_unique<RvcDbSampleLine>(sampleLines_, station, 45, 45))->objectId();
    if (turn != 0) open<RvcDbSampleLine>(line, Access::write)->setSkew(turn);
    return open<RvcDbSampleLine>(line, Access::read)->sections().at(0);
}
