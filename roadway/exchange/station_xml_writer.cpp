#include "platform/common/text.h"
#include "platform/sections/sample_line.h"
#include "platform/settings/name_templates.h"
#include "roadway/corridor/attributes/queries.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/exchange/station_xml.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioncorridor/section_queries.h"

namespace {

std::string threeDecimals(double value) { return formatText("%.3lf", value); }

XmlNode addElement(const XmlNode& parent, const char* kind, uint32_t index, const CodeList& codes) {
    const XmlNode element = parent.add(kind);
    element.add("Index", formatText("%d", index));
    element.add("Codes", RvcCorridorStationXmlWriter::joinCodes(codes));
    return element;
}

void addIndices(const XmlNode& element, const char* kind, const IndexList& indices) {
    for (const uint32_t index : indices)
        element.add(kind, formatText("%d", index));
}

void writeGeometry(const RvcSubassemblyData& section, const XmlNode& parent) {
    for (uint32_t i = 0; i < section.shapeCount(); ++i) {
        const RvcSubassemblyShapeData& shape = *section.shape(i);
        addIndices(addElement(parent, "Shape", i, shape.codes), "LinkIndex", shape.linkIndices);
    }
    for (uint32_t i = 0; i < section.linkCount(); ++i) {
        const RvcSubassemblyLinkData& link = *section.link(i);
        addIndices(addElement(parent, "Link", i, link.codes), "PointIndex", link.pointIndices);
    }
    for (uint32_t i = 0; i < section.pointCount(); ++i) {
        const RvcSubassemblyPointData& point = *section.point(i);
        const XmlNode element = addElement(parent, "Point", i, point.codes);
        element.add("X", threeDecimals(point.y));
        element.add("Y", threeDecimals(point.z));
        element.add("Z", threeDecimals(0));
    }
}

/// A document that other programs show by a style sheet, up to its baselines.
struct StationDocument {
    /// `ending` stands behind the station. Where an alignment has station equations, people see another number than the
    /// one that other programs reckon with: then that stands in an attribute.
    StationDocument(const RvcFilename& styleSheet, std::string_view name, double station, CxDbObjectId along,
                    std::string_view ending = "") {
        const std::string& path =
            styleSheet.empty() ? RvcCorridorStationXmlWriter::defaultStyleSheet : styleSheet.text();
        document.addInstruction("xml", "version='1.0' encoding='iso-8859-1'");
        document.addInstruction("xml-stylesheet", "type='text/xsl' href='" + xmlEscaped(path) + "'");
        root = document.addRoot("CorridorStationInfo");
        root.add("CorridorName", name);
        const XmlNode place = root.add("Station", threeDecimals(station).append(ending));
        if (const auto alignment = open<RvcDbAlignment>(along, Access::read);
            alignment && !alignment->stationEquations().empty())
            place.setAttribute("shown", alignment->stationText(station, 0.001));
    }
    void save(const RvcFilename& file, const char* otherwise) const {
        document.save(file.empty() ? RvcFilename(otherwise) : file);
    }

    XmlDocument document;
    XmlNode root;
};

struct FoundResult {
    CxDbObjectId alignment;
    const RvcRoadwayStateData* result;
};

/// The result at a station, from the first baseline along the alignment that has one.
std::optional<FoundResult> findResult(const RvcDbCorridor& corridor, CxDbObjectId alignment, double station) {
    for (const uint32_t place : baselinesWithAlignment(corridor, alignment)) {
        const CorridorBaseline& baseline = corridor.imp().baselines[place];
        const auto region = baseline.regionIndexAt(station);
        if (const auto* result = region ? baseline.regions[*region].dataAtStation(station) : nullptr)
            return FoundResult{baseline.alignmentId, result};
    }
    return {};
}

} // namespace

// ---- One station

bool RvcCorridorStationXmlWriter::write() const {
    const auto corridor = open<RvcDbCorridor>(corridorId, Access::read);
    const auto found = corridor ? findResult(*corridor, alignmentId, station) : std::nullopt;
    if (!found) return false;
    const StationDocument info(xslFileName, corridor->name(), station, found->alignment);
    const XmlNode baseline = info.root.add("Baseline");
    baseline.add("BaselineName", nameOf(found->alignment));
    writeSubAssemblies(*found->result, baseline);
    info.save(xmlFileName, defaultFile);
    return true;
}

XmlNode RvcCorridorStationXmlWriter::writeSubAssemblies(const RvcRoadwayStateData& result, const XmlNode& parent) {
    const XmlNode all = parent.add("SubAssemblies");
    for (const CxDbObjectId id : result.getSubassemblyIds()) {
        const XmlNode element = all.add("SubAssembly");
        element.add("Name", nameOf(id));
        if (const RvcSubassemblyData* section = result.getSubassemblyData(id)) writeGeometry(*section, element);
    }
    return all;
}

std::string RvcCorridorStationXmlWriter::joinCodes(const CodeList& codes) { return join(codes.names()); }

// ---- A section

bool RvcSectionCorridorXmlWriter::write() const {
    const auto section = open<RvcDbSectionCorridor>(sectionCorridorId, Access::read);
    if (!section) return false;
    const auto line = open<RvcDbSampleLine>(section->imp().sampleLineId, Access::read);
    const StationDocument info(xslFileName, section->name() + " (section name)", line ? line->station() : 0,
                               line ? line->alignmentId() : CxDbObjectId(), " (section station)");
    section->forEachSection([&](const RvcSectionCorridorDataKey& key, const RvcRoadwayStateData& cut) {
        const XmlNode baseline = info.root.add("Baseline");
        baseline.add("BaselineName", baselineName(section->sourceId(), key.baselineIndex));
        baseline.add("OffsetBaselineName", offsetBaselineName(section->sourceId(), key));
        RvcCorridorStationXmlWriter::writeSubAssemblies(cut, baseline);
    });
    info.save(xmlFileName, defaultFile);
    return true;
}

std::string RvcSectionCorridorXmlWriter::baselineName(CxDbObjectId corridor, uint32_t baseline) {
    return getSectionBaselineDisplayName(corridor, baseline);
}

std::string RvcSectionCorridorXmlWriter::offsetBaselineName(CxDbObjectId corridor,
                                                            const RvcSectionCorridorDataKey& key) {
    return getOffsetBaselineDisplayName(corridor, key);
}
