// Cross-sections of corridors as XML, for other programs: subassembly by subassembly its shapes, links and points with
// their codes. Offsets and elevations have three decimals. Only other modules write and read them.
#pragma once

#include "platform/files/filename.h"
#include "platform/xml/document.h"
#include "roadway/roadwaystate/roadway_state_data.h"

struct RvcSectionCorridorDataKey;

/// Writes what a corridor has at one station. An empty file name means the one that stands here at first. The style
/// sheet is only named in the file.
struct RvcCorridorStationXmlWriter {
    static constexpr const char* defaultFile = "C:\\Temp\\CorridorStationDataDebug.xml";
    static constexpr const char* defaultStyleSheet = "C:\\Temp\\CorridorStationDataDebug.xsl";

    CxDbObjectId corridorId;
    CxDbObjectId alignmentId; // the baselines along it are looked through
    double station = 0;
    RvcFilename xmlFileName = defaultFile, xslFileName = defaultStyleSheet;

    /// Writes the file; false, and no file, when the corridor has no result. Throws an XmlError when writing fails.
    bool write() const;

    /// Adds the element with all subassemblies of a result.
    static XmlNode writeSubAssemblies(const RvcRoadwayStateData& result, const XmlNode& parent);
    static std::string joinCodes(const CodeList& codes);
};

/// Writes all that a section of a corridor holds, in the same form.
struct RvcSectionCorridorXmlWriter {
    static constexpr const char* defaultFile = "C:\\Temp\\CorridorSectionDataDebug.xml";

    CxDbObjectId sectionCorridorId;
    RvcFilename xmlFileName = defaultFile, xslFileName = RvcCorridorStationXmlWriter::defaultStyleSheet;

    /// Writes the file; false, and no file, when the section does not open. Throws an XmlError when writing fails.
    bool write() const;

    /// The name of a baseline's alignment; without an alignment the place of the baseline.
    static std::string baselineName(CxDbObjectId corridor, uint32_t baseline);
    /// The name of the alignment of an offset baseline, without one its own; empty for other pieces.
    static std::string offsetBaselineName(CxDbObjectId corridor, const RvcSectionCorridorDataKey& key);
};

/// Reads the subassemblies of such files; each becomes a result of its own.
class RvcCorridorStationXmlReader {
public:
    void setFileName(const RvcFilename& file) { xmlFileName_ = file; }
    /// Adds the subassemblies of the file to what was read before. False, and nothing is added: there is no such file,
    /// or it is no XML. Throws an XmlError at a subassembly that is incomplete; those before it stay.
    bool read();
    /// The subassemblies that were read. The geometry of each lies under the null id, with every along coordinate 0.
    /// Its links and shapes name what the file says, whether that exists or not.
    const std::vector<RvcRoadwayStateData>& getStateDataList() const { return stateDataList_; }
    void clear() { stateDataList_.clear(); }

    /// Splits a text at its commas and trims the pieces. Where commas meet there is no piece.
    static std::vector<std::string> splitCodes(std::string_view text);

private:
    std::vector<RvcRoadwayStateData> stateDataList_;
    RvcFilename xmlFileName_ = RvcCorridorStationXmlWriter::defaultFile;
};
