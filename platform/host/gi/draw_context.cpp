/*
 * Turns drawing calls into primitives that are appended to one shared picture. Shapes are broken
 * down until they reach `record`, which stamps them with the traits in force and the current
 * entity and moves them to world coordinates. `draw` gives a drawable a context of its own on the
 * same recording, so its changes of traits do not reach the caller, while entity, transform and
 * block budget are shared and have to be put back or counted. A context without a recording draws
 * nothing.
 */
#include "platform/host/gi/draw_context.h"

#include "platform/host/db/polyline.h"
#include "platform/host/db/text.h"

namespace {

/// Changes the traits in force to what an entity says of its own look.
void apply(const CxDbEntity& entity, Traits& traits) {
    // Values that stand for "not set", such as lineweight -1 or linetype scale 1, leave in force
    // what was handed down. A scale that is set replaces the outer one; the two are not
    // multiplied.
    if (!entity.color().isByLayer()) traits.trueColor = entity.color();
    if (!entity.layerId().isNull()) traits.layer = entity.layerId();
    if (!entity.linetypeId().isNull()) traits.linetype = entity.linetypeId();
    if (entity.lineweight() != -1) traits.lineweight = entity.lineweight();
    if (entity.linetypeScale() != 1) traits.linetypeScale = entity.linetypeScale();
}

} // namespace

DrawContext::DrawContext(const DrawContext* out) : recording_(out ? out->recording_ : nullptr) {
    if (out) traits = out->traits;
}

const View& DrawContext::view() const {
    static const View nowhere;
    return recording_ ? recording_->view : nowhere;
}

// Gives null without a recording. Callers finish the primitive through the pointer before they
// record another.
Primitive* DrawContext::record(Primitive::Kind kind, std::span<const CxGePoint3d> points) {
    if (!recording_) return nullptr;
    Primitive& primitive = recording_->picture.emplace_back();
    primitive.kind = kind;
    primitive.traits = traits;
    primitive.entity = recording_->entity;
    primitive.inViewportOnly = recording_->inViewportOnly;
    primitive.points.reserve(points.size());
    for (const auto& point : points)
        primitive.points.push_back(recording_->toWorld * point);
    return &primitive;
}

// A fifth of a pixel in drawing units: at 10 pixels per unit, curves may be off by 0.02.
double DrawContext::deviation() const { return 0.2 / view().pixelsPerUnit().x; }

void DrawContext::line(const CxGePoint3d& from, const CxGePoint3d& to) {
    record(Primitive::Kind::polyline, std::array{from, to});
}

void DrawContext::polyline(std::span<const CxGePoint3d> points, bool closed) {
    if (points.empty()) return;
    Primitive* drawn = record(Primitive::Kind::polyline, points);
    if (drawn && closed && drawn->points.front() != drawn->points.back())
        drawn->points.push_back(drawn->points.front());
}

void DrawContext::polyline(const CxDbPolyline& polyline) {
    const CurvePath whole = polyline.geometry();
    // Drawn as one outline, without widths and markers of single segments, so that the area stays
    // whole.
    if (traits.fillType == 1 && polyline.closed) {
        this->polyline(pointsAlong(whole, deviation()));
        return;
    }
    const auto widthsOf = [&](size_t segment) {
        const auto& vertex = polyline.vertices[segment];
        const auto orConstant = [&](double width) { return width < 0 ? polyline.constantWidth : width; };
        return std::pair{orConstant(vertex.startWidth), orConstant(vertex.endWidth)};
    };
    const TraitsScope scope(*this);
    // Kept because the loop overwrites the marker, and segments without one of their own fall back
    // to it.
    const int64_t outerMarker = traits.marker;
    for (size_t first = 0, next; first < whole.size(); first = next) {
        const auto [startWidth, endWidth] = widthsOf(first);
        const int64_t marker = polyline.vertices[first].marker;
        traits.marker = marker > 0 ? marker : outerMarker;
        next = first + 1;
        if (startWidth != endWidth) {
            // A segment that grows or shrinks is drawn as the area between its two sides.
            const auto middle = pointsAlong({whole[first]}, deviation());
            CxGePoint3dArray outline;
            for (const double side : {0.5, -0.5})
                for (size_t i = 0; i < middle.size(); ++i) {
                    // Runs forwards along one side and backwards along the other, so the points
                    // form one loop: 0, 1, 2, 2, 1, 0 for three points.
                    const size_t k = side > 0 ? i : middle.size() - 1 - i;
                    const double share = double(k) / double(middle.size() - 1);
                    const CxGeVector3d across = polyline.normal.cross(derivativeAt(whole[first], share)).normalized(0);
                    // Half the width at this share to either side: from width 1 to 3, the middle
                    // is 2 wide and lies 1 away.
                    outline.push_back(middle[k] + across * (side * (startWidth + (endWidth - startWidth) * share)));
                }
            fill(std::array{outline});
            continue;
        }
        // Neighbours with the same even width and marker join one path; widths 0, 0, 2, 2 make two
        // paths.
        while (next < whole.size() && widthsOf(next) == std::pair{startWidth, endWidth} &&
               polyline.vertices[next].marker == marker)
            ++next;
        path(CurvePath(whole.begin() + ptrdiff_t(first), whole.begin() + ptrdiff_t(next)), startWidth);
    }
}

void DrawContext::circle(const CxGePoint3d& centre, double radius, const CxGeVector3d& normal) {
    arc(CxGeCircArc3d::circle(centre, radius, normal));
}

void DrawContext::arc(const CxGeCircArc3d& arc) { path({arc}); }

void DrawContext::path(const CurvePath& path, double width) {
    if (!recording_) return;
    const double scale = (recording_->toWorld * CxGeVector3d{1, 0, 0}).length();
    CxGePoint3dArray run;
    const auto finishRun = [&] {
        // A single point makes no line. The result of `record` needs no check, as the recording
        // was tested above.
        if (run.size() > 1) record(Primitive::Kind::polyline, run)->width = width * scale;
        run.clear();
    };
    for (const auto& piece : path) {
        // Serves just to see whether the piece is still one arc in the world. The points recorded
        // below come from the untransformed piece, since `record` transforms them.
        const CurvePath seen = transformed({piece}, recording_->toWorld);
        if (seen.size() == 1 && std::holds_alternative<CxGeCircArc3d>(seen[0])) {
            // What came before the arc has to precede it in the picture.
            finishRun();
            const bool isClosed = std::get<CxGeCircArc3d>(piece).isClosed();
            // Centre, start, a point between and the end. A full circle uses its quarter point,
            // because the half point lies on one line with start and centre and would leave the
            // plane open; its end equals its start.
            const std::array points{std::get<CxGeCircArc3d>(piece).centre, pointAt(piece, 0),
                                    pointAt(piece, isClosed ? 0.25 : 0.5), pointAt(piece, isClosed ? 0 : 1)};
            Primitive* drawn = record(Primitive::Kind::arc, points);
            drawn->width = width * scale;
            continue;
        }
        const auto points = pointsAlong({piece}, deviation());
        // A later piece starts where the run ends, so its first point is left out.
        run.insert(run.end(), points.begin() + (run.empty() ? 0 : 1), points.end());
    }
    finishRun();
}

void DrawContext::points(std::span<const CxGePoint3d> points) { record(Primitive::Kind::points, points); }

void DrawContext::shell(std::span<const CxGePoint3d> points, std::span<const int32_t> faces,
                        std::span<const CxCmColor> faceColors, std::span<const CxGeVector3d> faceNormals) {
    // One shell for each run of faces of the same colour.
    const size_t count = faces.size() / 4;
    for (size_t first = 0, next; first < count; first = next) {
        next = first + 1;
        while (next < count && (faceColors.empty() || faceColors[next] == faceColors[first]))
            ++next;
        Primitive* drawn = record(Primitive::Kind::shell, points);
        if (!drawn) return;
        // Four indices per face. Each shell carries all points, so the indices stay valid without
        // renumbering.
        drawn->faces.assign(faces.begin() + ptrdiff_t(4 * first), faces.begin() + ptrdiff_t(4 * next));
        if (!faceColors.empty()) drawn->traits.trueColor = faceColors[first];
        for (size_t i = first; i < next && !faceNormals.empty(); ++i)
            drawn->normals.push_back(recording_->toWorld * faceNormals[i]);
    }
}

void DrawContext::fill(std::span<const CxGePoint3dArray> loops, bool hides) {
    CxGePoint3dArray points;
    std::vector<int32_t> sizes;
    for (const auto& loop : loops) {
        points.insert(points.end(), loop.begin(), loop.end());
        sizes.push_back(int32_t(loop.size()));
    }
    if (Primitive* drawn = record(Primitive::Kind::fill, points)) {
        // Here `faces` holds the number of points per loop, not indices as in a shell: loops of 4
        // and 3 points give 7 points and {4, 3}.
        drawn->faces = std::move(sizes);
        drawn->hides = hides;
    }
}

void DrawContext::text(const CxDbMText& text) {
    const auto lines = text.lines();
    if (lines.empty()) return;
    // Recorded before the words so that it precedes them. Scale 1.5 at height 0.2 makes a margin
    // of 0.05.
    if (text.backgroundFill) fill(std::array{text.corners((text.backgroundScale - 1) / 2 * text.textHeight)}, true);
    const auto corners = text.corners();
    // Lower left, lower right and upper left are enough to give place, direction and size.
    Primitive* drawn = record(Primitive::Kind::text, std::array{corners[0], corners[1], corners[3]});
    if (!drawn) return;
    for (const auto& line : lines)
        drawn->words += (&line == &lines.front() ? "" : "\n") + line;
}

void DrawContext::draw(CxGiDrawable& drawable) {
    if (!recording_) return;
    CxGiWorldDraw world(*recording_);
    world.traits = traits;
    const CxDbObjectId outer = recording_->entity;
    if (const auto* entity = dynamic_cast<const CxDbEntity*>(&drawable)) {
        if (!entity->isVisible()) return;
        apply(*entity, world.traits);
        // Entities drawn inside another one are recorded under the outermost, whose id is already
        // set.
        if (outer.isNull()) recording_->entity = entity->objectId();
    }
    // Saved first, because `subWorldDraw` may change the traits before it answers false and leaves
    // the drawing to the viewport pass.
    const Traits own = world.traits;
    if (!drawable.subWorldDraw(world)) {
        CxGiViewportDraw viewport(*recording_);
        viewport.traits = own;
        // The old value is put back, not false, since this call may itself be nested in a viewport
        // pass.
        const bool wasInViewport = std::exchange(recording_->inViewportOnly, true);
        drawable.subViewportDraw(viewport);
        recording_->inViewportOnly = wasInViewport;
    }
    recording_->entity = outer;
}

bool DrawContext::drawInBlock(CxGiDrawable& entity) {
    if (!recording_ || recording_->mostInBlocks == 0) return false;
    // The budget lies in the recording, so nested blocks draw on the same one; it is not given
    // back afterwards.
    --recording_->mostInBlocks;
    draw(entity);
    return true;
}

TransformScope::TransformScope(DrawContext& context, const CxGeMatrix3d& toWorld) : recording_(context.recording_) {
    if (!recording_) return;
    old_ = recording_->toWorld;
    // The new matrix applies first and leads into the coordinates of the enclosing scope. Scopes
    // must therefore end in reverse order, each restoring what it found.
    recording_->toWorld = old_ * toWorld;
}

TransformScope::~TransformScope() {
    if (recording_) recording_->toWorld = old_;
}
