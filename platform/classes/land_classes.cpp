// The runtime classes of the land library, there before any module is loaded.
#include "platform/alignments/alignment.h"
#include "platform/featurelines/feature_line.h"
#include "platform/featurelines/site.h"
#include "platform/labels/label.h"
#include "platform/profiles/profile.h"
#include "platform/profiles/pvi_locking.h"
#include "platform/sections/section.h"
#include "platform/surfaces/region_reactor.h"
#include "platform/surfaces/surface_entity.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbAlignment", "RvcDbEntity", "RVC_ALIGNMENT", 25, 0, make<RvcDbAlignment>},
             {"RvcDbVAlignment", "RvcDbEntity", "RVC_VALIGNMENT", 25, 0, make<RvcDbVAlignment>},
             {"RvcDbAssocPviLocking", "RvcDbAssocActionBody", "RVC_ASSOC_PVI_LOCKING", 25, 0,
              make<RvcDbAssocPviLocking>},
             {"RvcDbSite", "RvcDbEntity", "RVC_SITE", 25, 0, make<RvcDbSite>},
             {"RvcDbFeatureLine", "RvcDbEntity", "RVC_FEATURE_LINE", 25, 0, make<RvcDbFeatureLine>},
             {"RvcImpFeatureLine", "RvcImpEnt"},
             {"RvcDbElevationLine", "RvcDbFeatureLine", "RVC_ELEVATION_LINE", 25, 0, make<RvcDbElevationLine>},
             {"RvcDbBoundaryLine", "RvcDbFeatureLine", "RVC_BOUNDARY_LINE", 25, 0, make<RvcDbBoundaryLine>},
             {"RvcDbSvFigure", "RvcDbFeatureLine", "RVC_SV_FIGURE", 25, 0, make<RvcDbSvFigure>},
             {"RvcDbSampleLineGroup", "RvcDbEntity", "RVC_SAMPLE_LINE_GROUP", 25, 0, make<RvcDbSampleLineGroup>},
             {"RvcDbSampleLine", "RvcDbEntity", "RVC_SAMPLE_LINE", 25, 0, make<RvcDbSampleLine>},
             {"RvcDbSection", "RvcDbGeo", "RVC_SECTION", 25, 0, make<RvcDbSection>},
             {"RvcImpSection", "RvcImpGeo"},
             {"RvcDbLabeling", "RvcDbEntity"},
             {"RvcImpLabeling", "RvcImpEnt"},
             {"RvcDbLabel", "RvcDbLabeling"},
             {"RvcImpLabel", "RvcImpLabeling"},
             {"RvcDbFeatureLabel", "RvcDbLabel"},
             {"RvcImpFeatureLabel", "RvcImpLabel"},
             {"RvcDbNoteLabel", "RvcDbLabel", "RVC_NOTE_LABEL", 25, 0, make<RvcDbNoteLabel>},
             {"RvcImpNoteLabel", "RvcImpLabel"},
             {"RvcDbSectionLabeling", "RvcDbLabeling"},
             {"RvcImpSectionLabeling", "RvcImpLabeling"},
             {"RvcDbViewLabeling", "RvcDbDispRep", "RVC_DISP_REP_LABELING", 25, 0, make<RvcDbViewLabeling>},
             {"RvcDbSurface", "RvcDbEntity"},
             {"RvcDbSurfaceTin", "RvcDbSurface", "RVC_SURFACE_TIN", 25, 0, make<RvcDbSurfaceTin>},
         })
        registerClass(record);
    registerRegionReactors();
    return true;
}();
