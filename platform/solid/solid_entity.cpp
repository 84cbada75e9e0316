/*
 * Holds a body as a drawing entity: setBody takes it in, the sub-methods draw, measure and move
 * it, and fields files it as bytes. The derived class decides through takes() which bodies are
 * allowed, both when one is set and when one is read back.
 */
#include "platform/solid/solid_entity.h"

#include "platform/host/gi/draw_context.h"

Crvx::ErrorStatus BodyEntity::setBody(const Kgm::Body& body) {
    if (!takes(body)) return Crvx::eInvalidInput;
    // An equal body is taken over without opening the entity for writing or asking for a redraw,
    // since what is shown stays the same.
    if (body_ == body) {
        body_ = body; // now both share their content
        return Crvx::eOk;
    }
    assertWriteEnabled();
    body_ = body;
    recordGraphicsModified();
    return Crvx::eOk;
}

bool BodyEntity::subWorldDraw(CxGiWorldDraw& out) {
    const bool isSurface = body_.isSolid() || body_.isSheet();
    if (isSurface && out.view().visualStyle != View::wireframe2d) {
        const Kgm::Mesh mesh = body_.mesh();
        out.shell(mesh.points, mesh.faces);
    } else
        for (const Kgm::Edge& edge : body_.edges())
            out.line(edge.start.position, edge.end.position);
    return true;
}

Crvx::ErrorStatus BodyEntity::subGetGeomExtents(CxDbExtents& extents) const {
    if (!body_) return Crvx::eNoExtents;
    extents.addExt(body_.extents());
    return Crvx::eOk;
}

Crvx::ErrorStatus BodyEntity::subTransformBy(const CxGeMatrix3d& transform) {
    if (!transform.isUniformOrthogonal()) return Crvx::eNotUniform;
    assertWriteEnabled();
    body_ = body_.transformed(transform);
    return Crvx::eOk;
}

void BodyEntity::fields(FieldList& file) {
    CxDbEntity::fields(file);
    std::string bytes = file.writing() ? body_.bytes() : std::string();
    file.value(bytes);
    if (!file.reading()) return;
    body_ = bytes.empty() ? Kgm::Body() : Kgm::Body::fromBytes(bytes);
    // An empty body passes, since an entity may be filed before one is set; a sheet read into a
    // CxDb3dSolid fails.
    if (body_.fault() != Kgm::Fault::none || (body_ && !takes(body_))) file.fail(Crvx::eDamaged);
}

[[maybe_unused]] static const bool registered = [] {
    // No make function here: takes() is pure, so a BodyEntity cannot be created.
    registerClass({"BodyEntity", "CxDbEntity"});
    registerClass({"CxDb3dSolid", "BodyEntity", "3DSOLID", 25, 0, make<CxDb3dSolid>});
    registerClass({"CxDbBody", "BodyEntity", "BODY", 25, 0, make<CxDbBody>});
    return true;
}();
