// What drawing leaves behind: primitives in drawing order. Tests ask it what was drawn; a painter makes an image of it.
#pragma once

#include "platform/geometry/curves.h"
#include "platform/host/db/entity.h"
#include "platform/host/gi/view.h"

#include <cstdint>
#include <string>
#include <vector>

class CxDbDatabase;

/// How things look that are drawn from now on. Set and read directly; nothing comes back by itself (`TraitsScope`).
struct Traits {
    CxCmColor trueColor;
    CxDbObjectId layer, linetype, material;
    double linetypeScale = 1;
    int32_t lineweight = -1; // as of an entity
    int fillType = 2;        // closed lines and circles: 1 filled, 2 not
    int64_t marker = 0;      // above 0: the piece can be picked, and is named by this
    bool mapsMaterial = false;
};

struct Primitive {
    enum class Kind {
        polyline, // a closed one repeats its first point
        arc,      // points: centre, start, one between, end; see `arcOf`
        points,
        shell, // triangles: `faces` holds 3, then three indices, for each
        text,  // points: lower left, lower right and upper left corner of its box
        fill,  // an area: `faces` holds the number of points of each of its loops, the outer one first
    };
    Kind kind = Kind::polyline;
    CxGePoint3dArray points; // world coordinates
    std::vector<int32_t> faces;
    std::vector<CxGeVector3d> normals; // of the faces of a shell, when they were given
    std::string words;                 // lines are separated by line feeds
    double width = 0;                  // of a polyline or arc, in drawing units; 0: by the lineweight
    bool hides = false;                // a fill in the colour of the background
    Traits traits;
    CxDbObjectId entity;
    bool inViewportOnly = false; // the entity draws itself anew for each viewport
};
using Picture = std::vector<Primitive>;

/// The box around the points of all primitives.
CxDbExtents extentsOf(const Picture& picture);

/// The arc that a primitive of that kind holds; a full circle ends where it starts.
CxGeCircArc3d arcOf(const Primitive& arc);

/// Draws the visible entities on layers that are neither off nor frozen, in draw order, then the transient drawables.
/// Pieces that an entity puts on a layer of their own are left out with that. Tells first that what the view showed
/// before is dropped; afterwards nothing needs to be drawn again.
Picture drawDrawing(CxDbDatabase& database, const View& view);
Picture drawOne(CxGiDrawable& drawable, const View& view = {});

/// Whether the layer is neither off nor frozen; a missing layer hides nothing.
bool isLayerShown(CxDbObjectId layer);

/// Marks each entity to be drawn again, as `recordGraphicsModified` does; changes no data.
void cxdbQueueForRegen(const CxDbObjectIdArray& entities);

/// The drawables that are drawn last, never stored, and owned by their makers.
std::vector<CxGiDrawable*>& transientDrawables();
