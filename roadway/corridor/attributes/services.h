// What a corridor gives to other modules: a line, an area of a surface; and its name.
#pragma once

#include "platform/common/status.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/object_id.h"

#include <memory>

class RvcDbCorridor;
class RvcSurfaceTin;
struct FeatureLineAddress;
struct Guid;

struct MadeFeatureLine {
    Crvx::ErrorStatus status = Crvx::eOk;
    std::unique_ptr<RvcDbFeatureLine> line; // in no drawing
};
/// Makes an object of its own from a feature line of the corridor; it follows nothing. eInvalidInput: there is no such
/// baseline. eNotApplicable: there is no such line. Any other failure is that of opening the alignment of the baseline.
MadeFeatureLine createFeatureLineEntity(const RvcDbCorridor& corridor, const FeatureLineAddress& address);

/// Leaves of a surface of others what lies in the areas that masks of a corridor surface only mark. False: the corridor
/// has no such surface.
bool applySurfaceMasks(const RvcDbCorridor& corridor, const Guid& definition, RvcSurfaceTin& surface);

/// Names the corridor after the template of the settings, by default those of its drawing. A name that another
/// corridor has gets a number.
void nameCorridorByTemplate(CxDbObjectId corridor, CxDbObjectId settings = {});
