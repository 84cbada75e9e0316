// Where a drawing shows its blocks.
#pragma once

#include "platform/host/db/entity.h"

/// Shows a block at a place. The block may lie in a drawing of its own, see attached_drawing.h.
class BlockReference : public CxDbEntity {
public:
    explicit BlockReference(CxDbObjectId block = {}, const CxGeMatrix3d& placement = {})
        : block(block),
          placement(placement) {}
    CxDbObjectId block;
    CxGeMatrix3d placement; // from the coordinates of the block

    bool subWorldDraw(CxGiWorldDraw& out) override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;

private:
    /// Calls the work with all that it shows, until it answers false. A block that shows itself, over others too, is
    /// empty where it comes again.
    template <class Work> void forEachEntity(Work work) const;
};
