#include "platform/base/references.h"

SourceState sourceState(const CxDbObject&) { return SourceState::none; }

bool isReference(const CxDbObject& object) { return sourceState(object) != SourceState::none; }

bool refreshFromSource(CxDbObject&) { return false; }

CxDbObjectId counterpart(CxDbObjectId, CxDbDatabase&) { return {}; }

void noteSignature(CxDbObject&, uint64_t) {}

std::vector<RelatedDrawing> relatedDrawings(CxDbDatabase& drawing) { return {{&drawing, {}}}; }
