#include "platform/host/db/block_reference.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/gi/draw_context.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr size_t deepest = 100; // blocks in each other

/// What is gone through for one block reference of the drawing and for those inside it. Damaged drawings have blocks
/// that show themselves, over others too. Of blocks that show others many times each is measured once; how much of them
/// is drawn the picture limits, see Recording::mostInBlocks.
struct Showing {
    CxDbObjectIdArray spaces; // from the outermost inwards: blocks, and the model spaces of attached drawings
    std::unordered_map<CxDbObjectId, CxDbExtents> extents; // of nested references, in the coordinates around them
};
Showing showing;

} // namespace

template <class Work> void BlockReference::forEachEntity(Work work) const {
    const auto shown = open<CxDbBlockTableRecord>(block, Access::read);
    const CxDbDatabase* attached = shown ? shown->xrefDatabase() : nullptr;
    const CxDbObjectId space = attached ? attached->modelSpace() : block;
    if (!shown || showing.spaces.size() >= deepest || std::ranges::count(showing.spaces, space)) return;
    struct Scope {
        explicit Scope(CxDbObjectId space) { showing.spaces.push_back(space); }
        ~Scope() {
            showing.spaces.pop_back();
            if (showing.spaces.empty()) showing = {};
        }
    } const scope(space);
    for (const CxDbObjectId id : shown->drawOrder())
        if (const auto entity = open<CxDbEntity>(id, Access::read); entity && !work(*entity)) return;
}

bool BlockReference::subWorldDraw(CxGiWorldDraw& out) {
    const TransformScope placed(out, placement);
    forEachEntity([&](CxDbEntity& entity) { return out.drawInBlock(entity); });
    return true;
}

Crvx::ErrorStatus BlockReference::subGetGeomExtents(CxDbExtents& extents) const {
    const bool isNested = !showing.spaces.empty();
    if (const auto known = showing.extents.find(objectId()); isNested && known != showing.extents.end())
        extents = known->second;
    else
        forEachEntity([&](const CxDbEntity& entity) {
            if (const auto own = entity.getGeomExtents()) extents.addExt(own->transformed(placement));
            return true;
        });
    if (isNested) showing.extents.emplace(objectId(), extents);
    return extents.isEmpty() ? Crvx::eNoExtents : Crvx::eOk;
}

Crvx::ErrorStatus BlockReference::subTransformBy(const CxGeMatrix3d& transform) {
    assertWriteEnabled();
    placement = transform * placement;
    return Crvx::eOk;
}

void BlockReference::fields(FieldList& file) {
    CxDbEntity::fields(file);
    file.hardPointer(block);
    file.value(placement);
}
