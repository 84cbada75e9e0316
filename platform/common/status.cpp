#include "platform/common/status.h"

#include <string>

namespace Crvx {

const char* errorStatusText(ErrorStatus status) {
    switch (status) {
#define NAMED(name)                                                                                                    \
    case name: return #name
        NAMED(eOk);
        NAMED(eNotImplemented);
        NAMED(eNotApplicable);
        NAMED(eInvalidInput);
        NAMED(eOutOfMemory);
        NAMED(eNullObject);
        NAMED(eUnknownHandle);
        NAMED(eNotOpen);
        NAMED(eNullId);
        NAMED(eNullEntity);
        NAMED(eNoLabelObject);
        NAMED(eNotFound);
        NAMED(eNothingThere);
        NAMED(eNoExtents);
        NAMED(eNoRecord);
        NAMED(eOtherClass);
        NAMED(eWrongClass);
        NAMED(eNullIdInEvaluation);
        NAMED(eBadDxf);
        NAMED(eCodeFailed);
        NAMED(eAlreadyWritable);
        NAMED(eCreationFailed);
        NAMED(eEraseRefused);
        NAMED(eAuditFixed);
        NAMED(eAuditLeft);
        NAMED(eNoDatabase);
        NAMED(eNotUniform);
        NAMED(eTooFar);
        NAMED(eNoIntersection);
        NAMED(eExplodeRefused);
        NAMED(eSectionExists);
        NAMED(eNoStyleAtMarker);
        NAMED(eUnreadableVersion);
        NAMED(eProxy);
        NAMED(eMissingRecord);
        NAMED(eLostReference);
        NAMED(eHatchFailed);
        NAMED(eClassIdRefused);
        NAMED(eNoState);
        NAMED(eOtherAttributeType);
        NAMED(eErased);
        NAMED(eNoDrawing);
        NAMED(eReadOnly);
        NAMED(eBeingRead);
        NAMED(eEndOfData);
        NAMED(eDamaged);
        NAMED(eCannotRead);
        NAMED(eCannotWrite);
        NAMED(eChangedByOthers);
        NAMED(eUnsavable);
#undef NAMED
    }
    thread_local std::string unnamed;
    unnamed = "status " + std::to_string(static_cast<int32_t>(status));
    return unnamed.c_str();
}

} // namespace Crvx
