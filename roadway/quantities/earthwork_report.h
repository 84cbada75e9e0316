// The quantities of sample line groups as an XML document, to be read through a style sheet.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/xml/document.h"

#include <string>

class RvcEarthworkXmlReport {
public:
    /// Begins a report. The document refers to the style sheet, unless that is "".
    explicit RvcEarthworkXmlReport(const std::string& styleSheet);
    /// Makes the report of one material list.
    RvcEarthworkXmlReport(CxDbObjectId sampleLineGroup, size_t materialList, const std::string& styleSheet);

    /// Adds the quantities of a material list. Throws std::runtime_error "Open object error: " with the status when the
    /// object is no sample line group.
    void add(CxDbObjectId sampleLineGroup, size_t materialList);

    /// Writes the document; throws when the file cannot be written.
    void save(const std::string& path) const;

    // ---- What only other modules call
    void removeStylesheet();
    const XmlDocument& document() const { return document_; }

private:
    void writeHeader(const std::string& styleSheet);
    void writeSettings();

    XmlDocument document_;
};
