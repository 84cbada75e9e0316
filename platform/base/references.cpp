#include "platform/base/references.h"

#include "platform/host/db/attached_drawing.h"

SourceState sourceState(const CxDbObject&) { return SourceState::none; }

bool isReference(const CxDbObject& object) { return sourceState(object) != SourceState::none; }

bool refreshFromSource(CxDbObject&) { return false; }

CxDbObjectId counterpart(CxDbObjectId, CxDbDatabase&) { return {}; }

void noteSignature(CxDbObject&, uint64_t) {}

std::vector<RelatedDrawing> relatedDrawings(CxDbDatabase& drawing) {
    std::vector<RelatedDrawing> related{{&drawing, {}}};
    for (const CxDbObjectId block : attachedDrawings(drawing))
        related.push_back({open<AttachedDrawing>(block, Access::read)->xrefDatabase(), block});
    return related;
}
