#include "roadway/frame/land_answers.h"

#include "platform/land/hooks.h"
#include "roadway/corridor/model/corridor.h"

namespace {

std::vector<HookEntry>& answers() {
    static std::vector<HookEntry> entries;
    return entries;
}

bool corridorSurfaceSignature(CxDbObjectId id, const Guid& surface, uint64_t& signature) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto found = corridor ? corridor->imp().computeSurfaceSourceSignatureByGuid(surface) : std::nullopt;
    signature = found.value_or(signature);
    return found.has_value();
}

} // namespace

void answerLandLibrary() { answers().push_back(landHooks().corridorSurfaceSignature.set(corridorSurfaceSignature)); }
void stopAnsweringLandLibrary() { answers().clear(); }
