// The one enumeration for everything that answers a status.
#pragma once

#include <cstdint>

namespace Crvx {

/// The answer of an operation. Numbers below 2000 are stored, shown and compared by other modules: they never change.
enum ErrorStatus : int32_t {
    eOk = 0,             // done
    eNotImplemented = 1, // not supported here; refused
    eNotApplicable = 2,  // nothing to do, no answer
    eInvalidInput = 3,   // bad index or argument; a search that found nothing
    eOutOfMemory = 6,
    eNullObject = 8,     // no object handed in
    eUnknownHandle = 13, // the drawing has no object with that handle
    eNotOpen = 15,
    eNullId = 16,
    eNullEntity = 20,    // the other entity of an intersection is missing
    eNoLabelObject = 21, // the object of a label is missing
    eNotFound = 22,      // no entry, key or record of that name
    eNothingThere = 24,  // a station edit found nothing; an index without point
    eNoExtents = 30,     // nothing that has a size
    eNoRecord = 33,      // no record for the subassembly
    eOtherClass = 34,    // an object of another class, for callers that open first and test then
    eWrongClass = 46,    // an object of another class
    eNullIdInEvaluation = 44,
    eBadDxf = 52,          // wrong DXF sequence, or a DXF file
    eCodeFailed = 53,      // subassembly code failed
    eAlreadyWritable = 83, // write access was there before; a success
    eCreationFailed = 93,  // object refused at creation
    eEraseRefused = 105,
    eAuditFixed = 120, // errors found, some of them fixed
    eAuditLeft = 122,  // errors found, none fixed
    eNoDatabase = 124,
    eNotUniform = 136, // the transform is no uniformly scaled orthogonal one
    eTooFar = 151,     // still delivers its result
    eNoIntersection = 155,
    eExplodeRefused = 159,
    eSectionExists = 260,
    eNoStyleAtMarker = 283,
    eUnreadableVersion = 301, // object version older than any that can be read, or newer than the current one
    eProxy = 303,             // a proxy stands in place of the object
    eMissingRecord = 335,     // no such record; a required service is missing
    eLostReference = 374,
    eHatchFailed = 420,
    eClassIdRefused = 528,
    eNoState = 600, // no roadway state; no corridor
    eOtherAttributeType = 1000002,

    eErased = 2000,
    eNoDrawing, // the drawing of the object is closed, or has no such object
    eReadOnly,
    eBeingRead, // the object is just being read and has named itself through others
    eEndOfData,
    eDamaged,
    eCannotRead,
    eCannotWrite,
    eChangedByOthers, // the file is no longer the one that was opened
    eUnsavable,       // the drawing is damaged: nobody could read its file again
};

/// The name of a status for logs and messages, like "eWrongClass"; "status 77" for a number without one.
const char* errorStatusText(ErrorStatus status);

} // namespace Crvx
