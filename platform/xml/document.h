// XML documents: reading them by path, building and saving them.
//
// Paths are XPath with case-sensitive names: "A/B/C", "./A", "./*", "./@Name", "//A/B". Finding nothing is no error and
// gives an empty node; everything that is asked of an empty node throws `XmlError` with `missingNode`.
#pragma once

#include "platform/files/filename.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <vector>

namespace pugi {
class xml_document;
struct xml_node_struct;
struct xml_attribute_struct;
} // namespace pugi

struct XmlError : std::runtime_error {
    static constexpr uint32_t missingNode = 0x80004003, failed = 0x80004005;

    explicit XmlError(uint32_t code);
    uint32_t code;
};

/// An element or attribute; its document must outlive it.
class XmlNode {
public:
    XmlNode() = default;
    explicit operator bool() const { return node_ || attribute_; }

    std::string name() const;
    /// The text as written, with that of all descendants; of an attribute its value.
    std::string text() const;
    /// The value of the first child node; "" when that is an element or missing.
    std::string firstChildText() const;
    /// The value of an attribute of the element; "" when missing.
    std::string attribute(std::string_view name) const;

    /// The first match in document order.
    XmlNode find(const char* path) const;
    /// Gives all elements that the path leads to, in document order.
    std::vector<XmlNode> findAll(const char* path) const;
    /// The elements right below this one; faster than a path where there are many.
    std::vector<XmlNode> children() const;

    /// Adds an element as the last child, and gives it.
    XmlNode add(std::string_view element, std::string_view text = {}) const;
    /// Sets an attribute. They keep the order in which they came.
    void setAttribute(std::string_view name, std::string_view value) const;

private:
    friend class XmlDocument;
    XmlNode(pugi::xml_node_struct* node, pugi::xml_attribute_struct* attribute) : node_(node), attribute_(attribute) {}

    pugi::xml_node_struct* node_ = nullptr;
    pugi::xml_attribute_struct* attribute_ = nullptr; // when this is set, the node is the element that has it
};

class XmlDocument {
public:
    XmlDocument();
    ~XmlDocument();
    XmlDocument(const XmlDocument& other);
    XmlDocument(XmlDocument&&) noexcept;
    XmlDocument& operator=(XmlDocument other) noexcept;

    /// Reads a file. False, and then the document is empty, when it is missing, malformed or has not exactly one
    /// document element. A document type is passed over and nothing outside the file is read. White space between
    /// elements is dropped.
    bool load(const RvcFilename& file);

    /// The document element.
    XmlNode root() const;
    XmlNode find(const char* path) const;
    std::vector<XmlNode> findAll(const char* path) const;

    /// Adds the document element. A document has one root: a second one throws.
    XmlNode addRoot(std::string_view name);
    /// Adds a processing instruction. The one for "xml" is the declaration, with its data as given; with the encoding
    /// "iso-8859-1" in it the document is written in that, otherwise in UTF-8.
    void addInstruction(std::string_view target, std::string_view data);
    void removeInstruction(std::string_view target);

    /// The document as text, without white space of its own, and without a declaration that nobody added.
    std::string text() const;
    /// Writes the document to a file. Throws when that cannot be written.
    void save(const RvcFilename& file) const;

private:
    XmlNode top() const;

    std::unique_ptr<pugi::xml_document> document_;
};

/// The text with references for & < > ' and ", and without what no document can hold: for text that is put into one as
/// it stands.
std::string xmlEscaped(std::string_view text);

/// A number without exponent, which XPath 1.0 could not read, rounded to nine decimals.
std::string xmlNumber(double number);

/// Reads "true" and "false" in any case, or a number: true unless it is 0.
std::optional<bool> variantBool(std::string_view text);
/// Reads a whole number between blanks; a fraction goes to the nearest one, a half to the even one.
std::optional<int32_t> variantInteger(std::string_view text);
