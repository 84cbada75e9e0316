#include "platform/base/references.h"

SourceState sourceState(const CxDbObject&) { return SourceState::none; }

bool isReference(const CxDbObject& object) { return sourceState(object) != SourceState::none; }

bool refreshFromSource(CxDbObject&) { return false; }
