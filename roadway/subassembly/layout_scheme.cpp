// The annotations of subassemblies whose layout shows only where they begin.
#include "platform/common/text.h"
#include "platform/host/db/text.h"
#include "roadway/common/texts.h"
#include "roadway/subassembly/subassembly_drawing.h"

#include <cmath>
#include <numbers>

namespace {

/// What the layout of a subassembly asks for. Its code says so by a `CrossSection::Scheme`, which has the same numbers;
/// all others ask for nothing.
enum LayoutKind : uint32_t { arrowIn = 0, arrowOut = 2, slopeArrows = 3, slopeText = 4, branches = 5 };
constexpr ResourceText up{1459}, down{1460}, in{1461}, out{1462};

/// Draws to the side on which the subassembly lies.
class Scheme {
public:
    // The side becomes a sign that mirrors all that is drawn: -1 for left, 1 for anything else.
    // The data's subassembly and stream must outlive this object.
    explicit Scheme(const RvcDispRepTDataSubassembly& data)
        : subassembly_(*data.subassembly),
          stream_(*data.stream),
          side_(subassembly_.side(true) == SubassemblySide::left ? -1 : 1) {}

    // Draws line, text, line and circle in a row. To the right from x = 0, with a text of width w,
    // the first line runs from 0 to 2, the text starts at 2.5, and the second line runs from 3 + w
    // to 5 + w.
    void drawArrow(const CxGePoint3d& start, const ResourceText& text) const {
        const CxGeVector3d shaft = outwards(2);
        stream_.line(start, start + shaft);
        const CxGePoint3d end = write(start + outwards(2.5), resourceText(text));
        stream_.line(end, end + shaft);
        drawSchemeCircle(stream_, end + shaft);
    }

    void drawSlopeArrow(const CxGePoint3d& start, double rise, const ResourceText& text) const {
        const CxGeVector3d shaft = outwards(2, rise);
        stream_.line(start, start + shaft);
        const CxGePoint3d end = write(start + shaft + shaft.normalized() * 0.5, resourceText(text),
                                      side_ * std::copysign(std::numbers::pi / 4, rise));
        stream_.line(end, end + shaft);
        drawSchemeCircle(stream_, end + shaft);
    }

    /// Writes the slope along the first link, which ends at this point.
    void drawSlopeText(CxGePoint3d end) const {
        const auto *first = subassembly_.point(0), *second = subassembly_.point(1);
        // Goes half the link back, from its end to its middle. The y and z of the section are x
        // and y here: with points at (0, 0) and (4, 2) the text moves by (-2, -1).
        if (first && second) end = end + CxGeVector3d{first->y - second->y, first->z - second->z, 0} / 2;
        // Any value but 0 counts as fill; without the parameter it is a cut.
        const bool isFill = subassembly_.getIntParam("Type").value_or(0) != 0;
        // Only the steepness is taken from the parameter, as an angle; without it the grade is 1,
        // which gives 45 degrees. The direction follows from cut or fill below.
        const double slope = std::atan(std::abs(subassembly_.getDoubleParam("LayoutGrade").value_or(1)));
        const double nearest = subassembly_.getDoubleParam("MinimumDistance").value_or(0);
        const double farthest = subassembly_.getDoubleParam("MaximumDistance").value_or(0);
        // A fill falls outwards and a cut rises outwards; the side's sign keeps this true on the
        // left, where the angle turns round.
        write(end, formatText("%s  %.2lf : %.2lf", typeText(isFill), nearest, farthest),
              side_ * (isFill ? -slope : slope), true);
    }

    void drawBranches(const CxGePoint3d& start) const {
        // The branches are almost mirror images. To the right of the origin the upper one passes
        // (6, 3), (7.5, 3.03) and (10.5, 4.53), the lower one (6, -3), (7.5, -2.97) and (10.5,
        // -4.47), because the short middle step rises by 0.03 in both.
        for (const double rise : {1, -1}) {
            CxGePoint3dArray branch{start};
            for (const CxGeVector3d& step : {outwards(6, 3 * rise), outwards(1.5, 0.03), outwards(3, 1.5 * rise)})
                branch.push_back(branch.back() + step);
            stream_.polyline(branch);
            drawSchemeCircle(stream_, branch.back());
        }
        // Both texts fit between the branches, which are 2 above and 2 below the start at this
        // distance.
        write(start + outwards(4, -0.5), resourceText(in));
        write(start + outwards(4, 0.5), subassembly_.getLocalName());
    }

private:
    // Only the distance is mirrored; a rise means up on both sides.
    CxGeVector3d outwards(double distance, double rise = 0) const { return {side_ * distance, rise, 0}; }

    /// What the code calls this choice of its parameter "Type".
    std::string typeText(bool isFill) const {
        std::string text;
        if (const auto type = subassembly_.subassemblyData().findParam("Type", ParamKind::integer))
            for (const ParamChoice& choice : type.value->description().choices)
                if (choice.value == int32_t(isFill))
                    text = localisedText(choice.text, RvcFilename(subassembly_.getResourceModule()).title());
        // Reached with an empty text when the parameter or the choice is missing or its text is
        // empty.
        return !text.empty() ? text : isFill ? "Fill" : "Cut";
    }

    /// Writes a text and gives the place behind it. Centred, it hides what is below.
    CxGePoint3d write(const CxGePoint3d& place, const std::string& words, double angle = 0,
                      bool isCentred = false) const {
        enum Attachment { middleLeft = 4, middleCentre = 5, middleRight = 6 };
        CxDbMText text;
        text.contents = words;
        text.location = place;
        text.textHeight = 0.5;
        text.rotation = angle;
        // On the left the text hangs by its right edge, so that it runs outwards there too and can
        // still be read from left to right.
        text.attachment = isCentred ? middleCentre : side_ < 0 ? middleRight : middleLeft;
        text.backgroundFill = isCentred;
        text.backgroundScale = 1;
        stream_.text(text);
        // Goes along the tilted text, outwards, and leaves a gap of 0.5: a level text of width 3
        // on the left ends 3.5 to the left of its place. For a centred text this is not its edge,
        // and the one caller that centres ignores the result.
        return place + CxGeVector3d{std::cos(angle), std::sin(angle), 0} * (side_ * (text.actualWidth() + 0.5));
    }

    const RvcDbSubassembly& subassembly_;
    TesStreamCxGi& stream_;
    double side_;
};

} // namespace

void drawLayoutScheme(const RvcDispRepTDataSubassembly& data, const CxGePoint3d& at) {
    const uint32_t kind = data.subassembly->layoutKind();
    // The value 1 is none of the kinds, so nothing is drawn for it, nor for values above 5.
    const bool isKnown = kind == arrowIn || (kind >= arrowOut && kind <= branches);
    if (!isKnown) return;
    const TraitsScope ofScheme(*data.stream);
    data.stream->traits.trueColor = CxCmColor::index(1);
    // The slope text stands on a link and gets neither the default loop nor the circle at the
    // start.
    if (kind != slopeText) drawDefaultLoop(data, at);
    // Set only after the default loop, so that the circle and the scheme carry the marker of the
    // whole subassembly and the loop does not.
    data.stream->traits.marker = data.addMarker(SubassemblyMarker::whole);
    if (kind != slopeText) drawSchemeCircle(*data.stream, at);
    const Scheme scheme(data);
    switch (kind) {
    case arrowIn: return scheme.drawArrow(at, in);
    case arrowOut: return scheme.drawArrow(at, out);
    case slopeArrows: scheme.drawSlopeArrow(at, 2, up); return scheme.drawSlopeArrow(at, -2, down);
    case slopeText: return scheme.drawSlopeText(at);
    case branches: return scheme.drawBranches(at);
    }
}
