// A link to a point that another subassembly has marked: across a median, or between two roads.
#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/framework/resource_texts.h"
#include "subassemblies/stock.h"

namespace {

constexpr Input<std::string_view> pointName{"MarkedPointName", "Mark", {12105, 12106}},
    surfaceCodes{"SurfaceCodes", "Top,Datum", {12107, 12108}};
// Here index 1 is "True", so a value other than 0 omits the link.
constexpr Choice omitLink{"OmitLink", {{{"False", 12112}, {"True", 12111}}}, 0, {12109, 12110}};
constexpr Output<std::string_view> beginOffset{"Begin Offset", {12180}}, beginElevation{"Begin Elevation", {12181}},
    endOffset{"End Offset", {12182}}, endElevation{"End Elevation", {12183}};
constexpr ResourceText isNotMarked{12190, stockModule};

/// Reads the codes of a list like "Top, Datum".
Codes codesOf(std::string_view list) {
    const std::vector<std::string> parts = RvcWin32Utils::split(list, ',');
    // Holds views, so the strings in parts must stay in place until Codes is built.
    std::vector<std::string_view> codes;
    for (const std::string& part : parts)
        codes.push_back(RvcWin32Utils::trimmed(part));
    return Codes(codes);
}

// Finds its end by name: pointName has to equal the name that a MarkPoint gave to section.mark.
struct LinkToMarkedPoint : Code {
    void inputs(Declaration& declare) const override { declare(pointName, surfaceCodes, omitLink); }
    void outputs(Declaration& declare) const override { declare(beginOffset, beginElevation, endOffset, endElevation); }

    /// Draws the link. In a layout it shows its direction.
    void draw(CrossSection& section) const override {
        const auto begin = section.point(0, 0);
        // On the road the mark may be missing, which ends the drawing with an error that names it.
        // A layout looks up no mark and takes a point 1 to the side at the same height.
        const auto mark = section.isOnRoad() ? section.marked(section[pointName]) : CrossSection::Point{1, 0};
        if (!mark) throw std::runtime_error(resourceText(isNotMarked, section[pointName]));
        const auto end = section.point(mark->offset, mark->elevation);
        // The outputs are texts with three decimals: an offset of 3.5 becomes "3.500".
        for (const auto& [output, value] : {std::pair(beginOffset, begin.offset),
                                            {beginElevation, begin.elevation},
                                            {endOffset, end.offset},
                                            {endElevation, end.elevation}})
            section.set<std::string_view>(output, formatText("%.3f", value));
        // Tested last, so that an omitted link still leaves both points and all four outputs.
        if (section[omitLink]) return;
        section.link({begin, end}, codesOf(section[surfaceCodes]));
    }
};

} // namespace

const SubassemblyClass linkToMarkedPoint{"Subassembly.LinkToMarkedPoint2", makeCode<LinkToMarkedPoint>};
