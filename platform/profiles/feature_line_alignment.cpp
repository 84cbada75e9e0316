#include "platform/profiles/feature_line_alignment.h"

#include "platform/alignments/alignment.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/settings/layers.h"

std::vector<ProfilePoint> profileOf(const RvcDbFeatureLine& line) {
    constexpr double closest = 1e-6; // vertices above each other are one point
    std::vector<ProfilePoint> points;
    double station = 0;
    const auto add = [&](double at, double elevation) {
        if (points.empty() || at > points.back().station + closest) points.push_back({at, elevation});
    };
    auto between = line.imp().elevationPoints().begin();
    const CurvePath plan = line.planPath();
    for (size_t i = 0; i < plan.size(); ++i) {
        add(station, line.imp().vertices()[i].point.z);
        const double segment = static_cast<double>(i), length = lengthOf(plan[i]);
        for (; between != line.imp().elevationPoints().end() && between->parameter < segment + 1; ++between)
            add(station + length * (between->parameter - segment), between->elevation);
        station += length;
    }
    if (!plan.empty()) add(station, line.imp().vertices().back().point.z);
    return points;
}

AlignmentAndProfile createFromFeatureLine(CxDbObjectId featureLine, CxDbObjectId site, std::string_view name,
                                          std::string_view profileLayer) {
    const auto line = open<RvcDbFeatureLine>(featureLine, Access::read);
    if (!line) return {};
    CxDbDatabase& drawing = *line->database();
    auto path = RvcDbAlignment::fromCurve(*line)->path();
    std::vector<ProfilePoint> points = profileOf(*line);
    if (!path.isValid() || !ProfileCurve::areValid(points)) return {};

    const auto alignment = drawing.add(std::make_unique<RvcDbAlignment>(std::move(path)));
    alignment->setLayer(provideObjectLayer(&drawing, desc<RvcDbAlignment>(), name));
    alignment->setName(name);
    alignment->setContainerId(site);
    alignment->setDatabaseDefaults(&drawing);
    const auto profile = drawing.add(std::make_unique<RvcDbVAlignment>(alignment->objectId(), std::move(points)));
    profile->setLayer(provideLayer(profileLayer, &drawing));
    profile->setName(name);
    profile->setContainerId(site);
    profile->setDatabaseDefaults(&drawing);
    return {alignment->objectId(), profile->objectId()};
}
