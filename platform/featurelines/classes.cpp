// The runtime classes of feature lines and sites, there before any module is loaded.
#include "platform/featurelines/feature_line.h"
#include "platform/featurelines/site.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbSite", "RvcDbEntity", "RVC_SITE", 25, 0, make<RvcDbSite>},
             {"RvcDbFeatureLine", "RvcDbEntity", "RVC_FEATURE_LINE", 25, 0, make<RvcDbFeatureLine>},
             {"RvcImpFeatureLine", "RvcImpEnt"},
             {"RvcDbElevationLine", "RvcDbFeatureLine", "RVC_ELEVATION_LINE", 25, 0, make<RvcDbElevationLine>},
             {"RvcDbBoundaryLine", "RvcDbFeatureLine", "RVC_BOUNDARY_LINE", 25, 0, make<RvcDbBoundaryLine>},
             {"RvcDbSvFigure", "RvcDbFeatureLine", "RVC_SV_FIGURE", 25, 0, make<RvcDbSvFigure>},
         })
        registerClass(record);
    return true;
}();
