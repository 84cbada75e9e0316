/*
 * Turns the subassembly elements of an XML file into results, one for each. Every shape, link and
 * point is read through a small helper that holds the children of its element and throws when a
 * required one is missing. A subassembly is put together apart from the list and joins it only
 * when complete.
 */
#include "platform/common/text_reading.h"
#include "roadway/exchange/station_xml.h"

#include <algorithm>

using RvcWin32Utils::leadingInteger;
using RvcWin32Utils::leadingNumber;

namespace {

/// Reads what stands below the element of one shape, link or point.
class ElementReader {
public:
    // Asks for the index only to make sure that it is there; its value is not used, as elements
    // are numbered by the section they are added to.
    explicit ElementReader(const XmlNode& element) : children_(element.children()) { text("Index"); }

    /// The text of the first child with the name. Throws when there is none.
    std::string text(std::string_view name) const {
        const auto found = std::ranges::find(children_, name, &XmlNode::name);
        return (found == children_.end() ? XmlNode() : *found).text();
    }
    CodeList codes() const { return CodeList(RvcCorridorStationXmlReader::splitCodes(text("Codes"))); }
    // Unlike text, this accepts that no child has the name: the list is then empty. The order of
    // the file is kept.
    IndexList indices(std::string_view name) const {
        IndexList indices;
        for (const XmlNode& child : children_)
            if (child.name() == name) indices.push_back(static_cast<uint32_t>(leadingInteger(child.text())));
        return indices;
    }

private:
    std::vector<XmlNode> children_;
};

// Elements of any other kind are passed over without an error.
void readElement(std::string_view kind, const XmlNode& node, RvcSubassemblyData& section) {
    if (kind == "Shape") {
        const ElementReader element(node);
        RvcSubassemblyShapeData& shape = *section.shape(section.addShape());
        shape.codes = element.codes();
        shape.linkIndices = element.indices("LinkIndex");
    } else if (kind == "Link") {
        const ElementReader element(node);
        RvcSubassemblyLinkData& link = *section.link(section.addLink());
        link.codes = element.codes();
        link.pointIndices = element.indices("PointIndex");
    } else if (kind == "Point") {
        const ElementReader element(node);
        const double offset = leadingNumber(element.text("X")), elevation = leadingNumber(element.text("Y"));
        section.point(section.addPoint(offset, elevation))->codes = element.codes();
    }
}

} // namespace

bool RvcCorridorStationXmlReader::read() {
    XmlDocument document;
    if (!document.load(xmlFileName_)) return false;
    for (const XmlNode& subassembly : document.findAll("//CorridorStationInfo/Baseline/SubAssemblies/SubAssembly")) {
        // Built locally, so that an exception from readElement leaves no half-filled result in the
        // list.
        RvcSubassemblyData section;
        for (const XmlNode& element : subassembly.children())
            readElement(element.name(), element, section);
        stateDataList_.emplace_back().setSubassemblyData({}, std::move(section));
    }
    return true;
}

std::vector<std::string> RvcCorridorStationXmlReader::splitCodes(std::string_view text) {
    // Trimming follows the split, so that "Top, Pave" gives "Top" and "Pave" without the blank.
    std::vector<std::string> codes = RvcWin32Utils::split(text, ',');
    for (std::string& code : codes)
        code = RvcWin32Utils::trimmed(code);
    return codes;
}
