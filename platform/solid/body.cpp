/*
 * Builds bodies out of a Skin and reads them back as edges, faces, lines and bytes. The
 * constructor works out extents and volume once and puts them with the skin into content that
 * copies share and nothing changes afterwards. So transformed() alters a copy of the skin and
 * passes it through the constructor again, as fromBytes() and wireBody() do with skins that they
 * fill. Methods that read the content first ask whether there is any, and give an empty result if
 * not.
 */
#include "platform/solid/skin.h"

#include <algorithm>

namespace Kgm {

struct Body::Content {
    Skin skin;
    CxDbExtents extents;
    double volume;
};

// The order matters: extents and volume are read from the parameter before it is moved away, and
// skin_ is taken while the local pointer still holds the content. The content stays at its place
// on the heap, so skin_ remains right in copies of the body.
Body::Body(Skin skin) {
    auto content = std::make_shared<Content>();
    for (const CxGePoint3d& point : skin.points)
        content->extents.addPoint(point);
    content->volume = skin.volume();
    content->skin = std::move(skin);
    skin_ = &content->skin;
    content_ = std::move(content);
}

bool Body::isSolid() const { return content_ && skin_->kind == Skin::Kind::solid; }
bool Body::isSheet() const { return content_ && skin_->kind == Skin::Kind::sheet; }
CxDbExtents Body::extents() const { return content_ ? content_->extents : CxDbExtents(); }
double Body::volume() const { return content_ ? content_->volume : 0; }

namespace {

// Points and lines hold places in tagLists, which are resolved into copies here. The direction of
// the use decides which end is the start. dividesEdge stays false.
Edge edgeOf(const Skin& skin, Skin::Use use) {
    const auto vertex = [&](uint32_t point) {
        return Vertex{skin.points[point], skin.tagLists[skin.pointTags[point]]};
    };
    return {vertex(skin.startOf(use)), vertex(skin.endOf(use)), skin.tagLists[skin.lines[use.line()].tags]};
}

} // namespace

std::vector<Edge> Body::edges() const {
    std::vector<Edge> edges;
    if (!content_) return edges;
    for (uint32_t i = 0; i < skin_->lines.size(); ++i)
        edges.push_back(edgeOf(*skin_, Skin::Use(i, false)));
    return edges;
}

std::vector<Face> Body::faces() const {
    std::vector<Face> faces;
    if (!content_) return faces;
    forEachPatch(*skin_, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
        Face& face = faces.emplace_back();
        face.tags = skin_->tagLists[patch.tags];
        for (const auto loop : loops) {
            Wire& wire = face.loops.emplace_back();
            // Uses keep their direction, so a line that two faces share can run one way in the one
            // and the other way in the other.
            for (const Skin::Use use : loop)
                wire.edges.push_back(edgeOf(*skin_, use));
        }
    });
    return faces;
}

std::vector<std::pair<uint32_t, uint32_t>> Body::lines() const {
    std::vector<std::pair<uint32_t, uint32_t>> lines;
    if (content_)
        for (const Skin::Line& line : skin_->lines)
            lines.emplace_back(line.start, line.end);
    return lines;
}

Body Body::transformed(const CxGeMatrix3d& transform) const {
    if (!content_) return *this;
    Skin skin = *skin_;
    for (CxGePoint3d& point : skin.points)
        point.transformBy(transform);
    // A mirrored skin is inside out: a solid of volume 1 would measure -1. Reversing it makes the
    // volume positive again.
    if (skin.volume() < 0) skin.reverse(); // it was mirrored
    return Body(std::move(skin));
}

// Two empty bodies are equal whatever their faults, since both pointers are null. Bodies with
// separate content are written out in full and compared, tags included.
bool Body::operator==(const Body& other) const {
    return content_ == other.content_ || (content_ && other.content_ && bytes() == other.bytes());
}

std::string Body::bytes() const {
    std::string bytes;
    if (!content_) return bytes;
    // The same fields() writes here and reads in fromBytes(), so both agree on the order of the
    // fields; it gets a copy because the shared content is const.
    Skin skin = *skin_;
    FieldList file(bytes, false);
    skin.fields(file);
    return bytes;
}

Body Body::fromBytes(std::string_view bytes) {
    Skin skin;
    FieldList file(bytes, FilerKind::file);
    skin.fields(file);
    // Bytes left over count as damage just as a failed read does. The skin is checked before a
    // body is made of it, because edgeOf() and others use its places as indices without looking.
    if (!file || file.bytesLeft() || !skin.isSound()) return Fault::damaged;
    return Body(std::move(skin));
}

Body wireBody(const std::vector<Wire>& wires) {
    Skin skin;
    skin.kind = Skin::Kind::wires;
    TagTable tags(skin.tagLists);
    for (const Wire& wire : wires) {
        if (wire.edges.empty()) continue;
        std::vector<Skin::Use> loop;
        // The first start makes a point, and after that each edge adds its end alone; the starts
        // of later edges are taken to be the ends before them.
        uint32_t last = skin.addPoint(wire.edges.front().start.position, tags.place(wire.edges.front().start.tags));
        for (const Edge& edge : wire.edges) {
            const uint32_t next = skin.addPoint(edge.end.position, tags.place(edge.end.tags));
            loop.emplace_back(skin.addLine(last, next, tags.place(edge.tags)), false);
            last = next;
        }
        skin.addLoop(loop);
    }
    if (skin.lines.empty()) return Fault::emptySection;
    return Body(std::move(skin));
}

} // namespace Kgm
