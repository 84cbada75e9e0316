#include "platform/host/gi/svg.h"

#include "platform/common/unicode.h"
#include "platform/geometry/box_clip.h"
#include "platform/geometry/plan_box.h"
#include "platform/geometry/whole_number.h"
#include "platform/host/db/tables.h"
#include "platform/host/gi/depth_buffer.h"
#include "platform/xml/document.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <set>
#include <unordered_map>

namespace {

constexpr double pixelsPerMillimetre = 96 / 25.4;
constexpr int32_t standardLineweight = 25;

std::string written(double number, int decimals = 2) {
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed, decimals).ptr;
    std::string text(digits, end);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text == "-0" ? "0" : text;
}

std::string written(const CxGePoint3d& point) { return written(point.x) + " " + written(point.y); }

std::string colourText(uint32_t rgb) {
    std::string text = "#";
    for (int shift = 20; shift >= 0; shift -= 4)
        text += "0123456789abcdef"[rgb >> shift & 15];
    return text;
}

/// What the picture lies on.
class Ground {
public:
    explicit Ground(PictureGround kind) : isPaper_(kind == PictureGround::paper) {}

    uint32_t colour() const { return isPaper_ ? 0xFFFFFF : 0x1E2228; }
    /// The colour, made paler on a screen or darker on paper when it can hardly be told from the ground.
    uint32_t legible(uint32_t colour) const {
        if (isPaper_ && colour == 0xFFFFFF) return 0;
        const double own = brightness(colour), behind = brightness(this->colour());
        if (std::max(own, behind) > (isPaper_ ? 1.3 : 2) * std::min(own, behind)) return colour;
        uint32_t result = 0;
        for (const int shift : {0, 8, 16})
            result |= ((colour >> shift & 255) * 2 + (isPaper_ ? 0 : 255)) / 3 << shift;
        return result;
    }

    /// The least width of lines in pixels: printers draw finer than screens.
    double finestLine() const { return isPaper_ ? 0.3 : 1; }

private:
    static double brightness(uint32_t rgb) {
        const auto part = [rgb](int shift) { return std::pow((rgb >> shift & 255) / 255.0, 2.2); };
        return 0.05 + 0.2126 * part(16) + 0.7152 * part(8) + 0.0722 * part(0);
    }

    bool isPaper_;
};

/// Looks up what traits leave to their layer, linetype and material.
class Looks {
public:
    Looks(double pixelsPerUnit, const Ground& ground) : pixelsPerUnit_(pixelsPerUnit), ground_(ground) {}

    uint32_t colourOf(const Traits& traits) {
        return ground_.legible(traits.trueColor.isByLayer() ? layerOf(traits).colour.rgb() : traits.trueColor.rgb());
    }
    uint32_t faceColourOf(const Traits& traits) {
        const auto material = open<CxDbMaterial>(traits.material, Access::read);
        return material ? material->colour.rgb() : colourOf(traits);
    }
    double widthOf(const Primitive& piece) {
        if (piece.kind == Primitive::Kind::points) return 4;
        const int32_t own = piece.traits.lineweight == -1 ? layerOf(piece.traits).lineweight : piece.traits.lineweight;
        const double weight = (own < 0 ? standardLineweight : own) / 100.0 * pixelsPerMillimetre;
        return std::max(piece.width > 0 ? piece.width * pixelsPerUnit_ : weight, ground_.finestLine());
    }
    /// Lengths of dashes and gaps; empty for a full line and for dashes too fine to be seen.
    std::string dashesOf(const Traits& traits) {
        auto linetype = open<LinetypeRecord>(traits.linetype, Access::read);
        if (!linetype || linetype->name == "ByLayer")
            linetype = open<LinetypeRecord>(layerOf(traits).linetype, Access::read);
        if (!linetype) return {};
        double whole = 0;
        std::string text;
        for (const double dash : linetype->dashes) {
            const double length = std::abs(dash) * traits.linetypeScale * pixelsPerUnit_;
            whole += length;
            text += (text.empty() ? "" : " ") + written(length);
        }
        return whole < 4 ? std::string() : text;
    }

private:
    struct Layer {
        CxCmColor colour = CxCmColor::index(7);
        CxDbObjectId linetype;
        int32_t lineweight = -3;
    };
    const Layer& layerOf(const Traits& traits) {
        const auto [entry, isNew] = layers_.try_emplace(traits.layer);
        if (isNew)
            if (const auto record = open<LayerRecord>(traits.layer, Access::read))
                entry->second = {record->colour, record->linetype, record->lineweight};
        return entry->second;
    }

    double pixelsPerUnit_;
    Ground ground_;
    std::unordered_map<CxDbObjectId, Layer> layers_;
};

/// The transform from the world to the window: pixels to the right and down, drawing units towards the eye.
CxGeMatrix3d toWindow(const View& view) {
    const double across = view.upperRight.x - view.lowerLeft.x, up = view.upperRight.y - view.lowerLeft.y;
    CxGeMatrix3d toPixels;
    toPixels(0, 0) = across > 0 ? view.windowSize.x / across : 1;
    toPixels(0, 3) = -view.lowerLeft.x * toPixels(0, 0);
    toPixels(1, 1) = up > 0 ? -view.windowSize.y / up : -1;
    toPixels(1, 3) = -view.upperRight.y * toPixels(1, 1);
    return toPixels * view.eyeToWorld.inverse().value_or(CxGeMatrix3d());
}

class Painter {
public:
    Painter(const View& view, PictureGround ground)
        : view_(view),
          toWindow_(toWindow(view)),
          ground_(ground),
          looks_(view.pixelsPerUnit().x, ground_),
          depths_(view.windowSize, 2 / view.pixelsPerUnit().x) {}

    std::string paint(const Picture& picture) {
        if (view_.visualStyle != View::wireframe2d) paintFaces(picture);
        for (const auto& piece : picture)
            paint(piece);
        startPath({});
        const std::string width = written(view_.windowSize.x), height = written(view_.windowSize.y);
        return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" + width + "\" height=\"" + height +
               "\" viewBox=\"0 0 " + width + " " + height + "\" stroke-linejoin=\"round\" stroke-linecap=\"round\">\n" +
               "<rect width=\"100%\" height=\"100%\" fill=\"" + colourText(ground_.colour()) + "\"/>\n" + image_ +
               "</svg>\n";
    }

private:
    void paint(const Primitive& piece) {
        const bool isBounded = piece.kind == Primitive::Kind::text || piece.kind == Primitive::Kind::fill;
        if (isBounded && isOutside(piece.points)) return;
        switch (piece.kind) {
        case Primitive::Kind::polyline: paintLine(piece, piece.points); break;
        case Primitive::Kind::arc: paintLine(piece, pointsAlong({arcOf(piece)}, 0.1 / view_.pixelsPerUnit().x)); break;
        case Primitive::Kind::points:
            for (const auto& point : piece.points)
                paintLine(piece, {point, point});
            break;
        case Primitive::Kind::shell:
            if (view_.visualStyle == View::wireframe2d) paintEdges(piece);
            break;
        case Primitive::Kind::text: paintText(piece); break;
        case Primitive::Kind::fill:
            startArea(piece.hides ? ground_.colour() : looks_.colourOf(piece.traits));
            size_t first = 0;
            for (const int32_t count : piece.faces) {
                addArea(std::span(piece.points).subspan(first, size_t(count)));
                first += size_t(count);
            }
            break;
        }
    }

    /// Whether nothing between these points is seen.
    bool isOutside(std::span<const CxGePoint3d> points) const {
        PlanBox box;
        for (const CxGePoint3d& point : points)
            box.add((toWindow_ * point).inPlan());
        return !box.touches({{0, 0}, view_.windowSize});
    }

    /// Begins a path in this style, unless the present one has it: pieces that look the same become one path.
    void startPath(const std::string& style) {
        if (style == style_) return;
        if (!path_.empty()) image_ += "<path " + style_ + " d=\"" + path_ + "\"/>\n";
        path_.clear();
        pen_.reset();
        style_ = style;
    }

    /// Begins an area in a path of its own: where two areas of one path overlap there would be a hole.
    void startArea(uint32_t colour) {
        startPath({});
        startPath("fill=\"" + colourText(colour) + "\" fill-rule=\"evenodd\"");
    }

    void addArea(std::span<const CxGePoint3d> outline) {
        for (size_t i = 0; i < outline.size(); ++i)
            path_ += (i == 0 ? "M" : "L") + written(toWindow_ * outline[i]);
        path_ += "Z";
    }

    void paintLine(const Primitive& piece, const CxGePoint3dArray& points) {
        const bool isClosed = points.size() > 3 && points.front().isEqualTo(points.back(), 1e-9);
        if (isClosed && piece.traits.fillType == 1) {
            startArea(looks_.colourOf(piece.traits));
            addArea(points);
            return;
        }
        std::string style = "fill=\"none\" stroke=\"" + colourText(looks_.colourOf(piece.traits)) +
                            "\" stroke-width=\"" + written(looks_.widthOf(piece)) + "\"";
        const std::string dashes = looks_.dashesOf(piece.traits);
        if (!dashes.empty()) style += " stroke-dasharray=\"" + dashes + "\"";
        if (!dashes.empty() || piece.width > 0) style += " stroke-linecap=\"butt\"";
        startPath(style);
        for (size_t i = 0; i + 1 < points.size(); ++i)
            addLine(toWindow_ * points[i], toWindow_ * points[i + 1]);
    }

    /// Adds the seen parts of a line inside the window.
    void addLine(const CxGePoint3d& from, const CxGePoint3d& to) {
        PlanBox reach{{0, 0}, view_.windowSize};
        reach.expandBy(50); // wide lines reach in from outside
        const auto inside = RvcGeUtils::clipSegment(reach, from, to);
        if (!inside) return;
        const CxGePoint3d start = inside->first;
        const CxGeVector3d along = inside->second - start;
        const auto draw = [&](double first, double last) {
            const CxGePoint3d a = start + along * first, b = start + along * last;
            if (!pen_ || !pen_->isEqualTo(a, 1e-6)) path_ += "M" + written(a);
            path_ += "L" + written(b);
            pen_ = b;
        };
        if (depths_.isEmpty()) return draw(0, 1);
        const int steps = wholeNumber(std::hypot(along.x, along.y), 1, 1000000);
        std::optional<double> seenFrom;
        for (int i = 0; i <= steps; ++i) {
            const double share = double(i) / steps;
            const bool isSeen = depths_.isSeen(start + along * share);
            if (isSeen && !seenFrom) seenFrom = share;
            if (seenFrom && (!isSeen || i == steps)) draw(*seenFrom, share);
            if (!isSeen) seenFrom.reset();
        }
    }

    void paintEdges(const Primitive& shell) {
        std::set<std::pair<int32_t, int32_t>> edges;
        for (size_t i = 0; i + 3 < shell.faces.size(); i += 4)
            for (const auto& [a, b] : {std::pair{1, 2}, {2, 3}, {3, 1}})
                edges.insert(std::minmax(shell.faces[i + size_t(a)], shell.faces[i + size_t(b)]));
        for (const auto& [a, b] : edges)
            paintLine(shell, {shell.points[size_t(a)], shell.points[size_t(b)]});
    }

    /// Paints faces from the farthest to the nearest, lit from the upper left behind the eye.
    void paintFaces(const Picture& picture) {
        struct Face {
            CxGePoint3dArray corners;
            double depth;
            uint32_t colour;
        };
        std::vector<Face> faces;
        const CxGeVector3d light = (view_.eyeToWorld * CxGeVector3d{-0.4, 0.6, 0.7}).normalized(0);
        for (const auto& piece : picture) {
            if (piece.kind != Primitive::Kind::shell) continue;
            const uint32_t colour = looks_.faceColourOf(piece.traits);
            for (size_t i = 0; i + 3 < piece.faces.size(); i += 4) {
                const auto corner = [&](size_t k) { return piece.points[size_t(piece.faces[i + k])]; };
                const CxGePoint3d a = corner(1), b = corner(2), c = corner(3);
                const CxGeVector3d normal = i / 4 < piece.normals.size() ? piece.normals[i / 4] : (b - a).cross(c - a);
                // The shade comes in a few steps, so that neighbouring faces share a path.
                const double shade = std::round(40 * (0.25 + 0.75 * std::abs(normal.normalized(0).dot(light)))) / 40;
                const CxGePoint3d seen[]{toWindow_ * a, toWindow_ * b, toWindow_ * c};
                depths_.add(seen[0], seen[1], seen[2]);
                faces.push_back({{a, b, c}, seen[0].z + seen[1].z + seen[2].z, shaded(colour, shade)});
            }
        }
        // Sorting alone cannot tell which of two long faces lies before the other.
        std::erase_if(faces, [&](const Face& face) {
            return depths_.isHidden(toWindow_ * face.corners[0], toWindow_ * face.corners[1],
                                    toWindow_ * face.corners[2]);
        });
        std::ranges::stable_sort(faces, {}, &Face::depth);
        for (const auto& face : faces) {
            const std::string colour = colourText(face.colour);
            startPath("fill=\"" + colour + "\" stroke=\"" + colour + "\" stroke-width=\"0.5\""); // closes the seams
            addArea(face.corners);
        }
    }

    static uint32_t shaded(uint32_t colour, double shade) {
        uint32_t result = 0;
        for (const int shift : {0, 8, 16})
            result |= uint32_t(std::lround((colour >> shift & 255) * shade)) << shift;
        return result;
    }

    void paintText(const Primitive& text) {
        const CxGePoint3d lowerLeft = toWindow_ * text.points[0], upperLeft = toWindow_ * text.points[2];
        const CxGeVector3d across = toWindow_ * text.points[1] - lowerLeft, up = upperLeft - lowerLeft;
        const auto lines = linesOf(text.words);
        const double height = std::hypot(up.x, up.y) / (1 + 5.0 / 3 * double(lines.size() - 1));
        const double width = std::hypot(across.x, across.y);
        if (height < 1 || width < 1 || !depths_.isSeen(lowerLeft)) return; // too small to be read, or hidden
        startPath({});
        const CxGeVector3d right = across / width, above = up / std::hypot(up.x, up.y);
        size_t longest = 0;
        for (const auto& line : lines)
            longest = std::max(longest, characterCount(line));
        CxGePoint3d start = upperLeft - above * height;
        for (const auto& line : lines) {
            const double length = width * double(characterCount(line)) / double(longest);
            std::string matrix;
            for (const double entry : {right.x, right.y, -above.x, -above.y})
                matrix += written(entry, 5) + " ";
            image_ += "<text transform=\"matrix(" + matrix + written(start) +
                      ")\" font-family=\"Arial, Liberation Sans, DejaVu Sans Condensed, sans-serif\" font-size=\"" +
                      written(height / 0.72) + "\" textLength=\"" + written(length) +
                      "\" lengthAdjust=\"spacingAndGlyphs\" fill=\"" + colourText(looks_.colourOf(text.traits)) +
                      "\">" + xmlEscaped(line) + "</text>\n";
            start = start - above * (height * 5 / 3);
        }
    }

    static std::vector<std::string> linesOf(std::string_view words) {
        std::vector<std::string> lines(1);
        for (const char c : words)
            if (c == '\n')
                lines.emplace_back();
            else
                lines.back().push_back(c);
        return lines;
    }

    const View& view_;
    CxGeMatrix3d toWindow_;
    Ground ground_;
    Looks looks_;
    DepthBuffer depths_;
    std::string image_, style_, path_;
    std::optional<CxGePoint3d> pen_; // where the path ended: what goes on there is joined
};

} // namespace

std::string toSvg(const Picture& picture, const View& view, PictureGround ground) {
    return Painter(view, ground).paint(picture);
}
