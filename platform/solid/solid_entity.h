// Bodies as entities of a drawing.
#pragma once

#include "platform/host/db/entity.h"
#include "platform/solid/body.h"

/// Shows a body, and files it with the drawing. Shaded views show its faces, others its edges.
class BodyEntity : public CxDbEntity {
public:
    /// The body that is shown; empty until one is set.
    const Kgm::Body& body() const {
        assertReadEnabled();
        return body_;
    }
    /// Shows another body. eInvalidInput and unchanged: an entity of this class shows no such body.
    Crvx::ErrorStatus setBody(const Kgm::Body& body);

    bool subWorldDraw(CxGiWorldDraw& out) override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;

protected:
    virtual bool takes(const Kgm::Body& body) const = 0;

private:
    Kgm::Body body_;
};

/// An entity that shows a solid.
class CxDb3dSolid : public BodyEntity {
protected:
    bool takes(const Kgm::Body& body) const override { return body.isSolid(); }
};

/// An entity that shows a solid, a sheet or wires.
class CxDbBody : public BodyEntity {
protected:
    bool takes(const Kgm::Body& body) const override { return static_cast<bool>(body); }
};
