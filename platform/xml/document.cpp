#include "platform/xml/document.h"

#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/common/unicode.h"
#include "platform/files/files.h"

#include <pugixml.hpp>

#include <charconv>
#include <cmath>

namespace {

constexpr const char* declaration = "xml";

/// The encoding that a declaration names, in lower case.
std::string declaredEncoding(std::string_view data) {
    const size_t name = data.find("encoding");
    const size_t begin = name == std::string_view::npos ? name : data.find_first_of("'\"", name);
    if (begin == std::string_view::npos) return {};
    const size_t end = data.find(data[begin], begin + 1);
    return lowerCase(data.substr(begin + 1, end - begin - 1));
}

std::string utf8Of(std::string_view file) {
    using RvcWin32Utils::TextEncoding;
    if (const auto mark = RvcWin32Utils::encodingMark(file); mark.length > 0)
        return RvcWin32Utils::decode(file.substr(mark.length), mark.encoding);
    const std::string encoding =
        file.starts_with("<?xml") ? declaredEncoding(file.substr(0, std::min(file.find("?>"), file.size()))) : "";
    const bool isAnsi = encoding == "iso-8859-1" || encoding == "windows-1252";
    return RvcWin32Utils::decode(file, isAnsi ? TextEncoding::ansi : TextEncoding::utf8);
}

/// The text without the control characters that XML cannot hold.
std::string allowed(std::string_view text) {
    std::string result = validUtf8(text);
    std::erase_if(result, [](char c) { return c >= 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r'; });
    return result;
}

std::string latin1(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        const char32_t character = takeCharacter(text);
        if (character <= 0xFF)
            result += static_cast<char>(character);
        else
            result += formatText("&#%u;", static_cast<uint32_t>(character));
    }
    return result;
}

struct TextCollector : pugi::xml_tree_walker {
    std::string text;
    bool for_each(pugi::xml_node& node) override {
        if (node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata) text += node.value();
        return true;
    }
};

/// Keeps the declaration as an instruction like the others, so that its data stays as given.
void keepDeclaration(pugi::xml_document& document) {
    std::string data;
    while (const auto found = document.find_child([](auto node) { return node.type() == pugi::node_declaration; })) {
        if (data.empty())
            for (const auto attribute : found.attributes()) {
                const std::string_view value = attribute.value();
                const char quote = value.find('"') == std::string_view::npos ? '"' : '\'';
                data += (data.empty() ? "" : " ") + std::string(attribute.name()) + '=' + quote;
                std::ranges::remove_copy(value, std::back_inserter(data), quote);
                data += quote;
            }
        document.remove_child(found);
    }
    if (data.empty()) return;
    auto instruction = document.prepend_child(pugi::node_pi);
    instruction.set_name(declaration);
    instruction.set_value(data.c_str());
}

std::optional<double> variantNumber(std::string_view text) {
    text = RvcWin32Utils::trimmed(text);
    if (text.starts_with('+')) text.remove_prefix(1);
    const auto number = RvcWin32Utils::numberFrom<double>(text);
    return number && std::isfinite(*number) ? number : std::nullopt;
}

} // namespace

XmlError::XmlError(uint32_t code)
    : std::runtime_error(formatText(code == missingNode ? "The XML document lacks an element (0x%08X)"
                                                        : "The XML document cannot be read or written (0x%08X)",
                                    code)),
      code(code) {}

std::string XmlNode::name() const {
    if (!*this) throw XmlError(XmlError::missingNode);
    return attribute_ ? pugi::xml_attribute(attribute_).name() : pugi::xml_node(node_).name();
}

std::string XmlNode::text() const {
    if (!*this) throw XmlError(XmlError::missingNode);
    if (attribute_) return pugi::xml_attribute(attribute_).value();
    TextCollector collector;
    pugi::xml_node(node_).traverse(collector);
    return collector.text;
}

std::string XmlNode::firstChildText() const {
    if (!*this) throw XmlError(XmlError::missingNode);
    return attribute_ ? text() : pugi::xml_node(node_).first_child().value();
}

std::string XmlNode::attribute(std::string_view name) const {
    if (!*this) throw XmlError(XmlError::missingNode);
    return attribute_ ? "" : pugi::xml_node(node_).attribute(std::string(name).c_str()).value();
}

XmlNode XmlNode::find(const char* path) const {
    const auto found = findAll(path);
    return found.empty() ? XmlNode() : found.front();
}

std::vector<XmlNode> XmlNode::findAll(const char* path) const {
    if (!*this) throw XmlError(XmlError::missingNode);
    std::vector<XmlNode> result;
    if (attribute_) return result;
    try {
        pugi::xpath_node_set found = pugi::xml_node(node_).select_nodes(path);
        found.sort();
        for (const pugi::xpath_node& match : found)
            result.push_back(match.attribute()
                                 ? XmlNode(match.parent().internal_object(), match.attribute().internal_object())
                                 : XmlNode(match.node().internal_object(), nullptr));
    } catch (const pugi::xpath_exception&) {
        throw XmlError(XmlError::failed);
    }
    return result;
}

std::vector<XmlNode> XmlNode::children() const {
    if (!*this) throw XmlError(XmlError::missingNode);
    std::vector<XmlNode> result;
    if (attribute_) return result;
    for (const pugi::xml_node child : pugi::xml_node(node_).children())
        if (child.type() == pugi::node_element) result.push_back({child.internal_object(), nullptr});
    return result;
}

XmlNode XmlNode::add(std::string_view element, std::string_view text) const {
    if (!*this) throw XmlError(XmlError::missingNode);
    auto child = pugi::xml_node(attribute_ ? nullptr : node_).append_child(std::string(element).c_str());
    if (!child) throw XmlError(XmlError::failed);
    if (!text.empty()) child.append_child(pugi::node_pcdata).set_value(allowed(text).c_str());
    return {child.internal_object(), nullptr};
}

void XmlNode::setAttribute(std::string_view name, std::string_view value) const {
    if (!*this) throw XmlError(XmlError::missingNode);
    if (attribute_) throw XmlError(XmlError::failed);
    pugi::xml_node node(node_);
    const std::string key(name);
    auto attribute = node.attribute(key.c_str());
    if (!attribute) attribute = node.append_attribute(key.c_str());
    attribute.set_value(allowed(value).c_str());
}

XmlDocument::XmlDocument() : document_(std::make_unique<pugi::xml_document>()) {}
XmlDocument::~XmlDocument() = default;
XmlDocument::XmlDocument(const XmlDocument& other) : XmlDocument() { document_->reset(*other.document_); }
XmlDocument::XmlDocument(XmlDocument&& other) noexcept : XmlDocument() { document_.swap(other.document_); }
XmlDocument& XmlDocument::operator=(XmlDocument other) noexcept {
    document_.swap(other.document_);
    return *this;
}

bool XmlDocument::load(const RvcFilename& file) {
    document_->reset();
    const auto content = RvcWin32Utils::readFile(file);
    if (!content) return false;

    const std::string text = utf8Of(*content);
    // The file is read as a fragment, because text beside the document element would be dropped otherwise.
    constexpr unsigned options =
        pugi::parse_default | pugi::parse_pi | pugi::parse_declaration | pugi::parse_comments | pugi::parse_fragment;
    size_t elements = 0, others = 0;
    if (document_->load_buffer(text.data(), text.size(), options, pugi::encoding_utf8)) {
        for (const pugi::xml_node node : document_->children()) {
            elements += node.type() == pugi::node_element;
            others += node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata;
        }
    }
    if (elements != 1 || others != 0) {
        document_->reset();
        return false;
    }
    keepDeclaration(*document_);
    return true;
}

XmlNode XmlDocument::top() const { return {document_->internal_object(), nullptr}; }

XmlNode XmlDocument::root() const { return {document_->document_element().internal_object(), nullptr}; }

XmlNode XmlDocument::find(const char* path) const { return top().find(path); }

std::vector<XmlNode> XmlDocument::findAll(const char* path) const { return top().findAll(path); }

XmlNode XmlDocument::addRoot(std::string_view name) {
    if (root()) throw XmlError(XmlError::failed);
    return top().add(name);
}

void XmlDocument::addInstruction(std::string_view target, std::string_view data) {
    auto instruction =
        target == declaration ? document_->prepend_child(pugi::node_pi) : document_->append_child(pugi::node_pi);
    instruction.set_name(std::string(target).c_str());
    instruction.set_value(allowed(data).c_str());
}

void XmlDocument::removeInstruction(std::string_view target) {
    const auto isMeant = [&](auto node) { return node.type() == pugi::node_pi && node.name() == target; };
    while (document_->remove_child(document_->find_child(isMeant))) {
    }
}

std::string XmlDocument::text() const {
    struct Writer : pugi::xml_writer {
        std::string text;
        void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
    } writer;
    document_->save(writer, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
    const bool isLatin1 = declaredEncoding(document_->child(declaration).value()) == "iso-8859-1";
    return isLatin1 ? latin1(writer.text) : writer.text;
}

void XmlDocument::save(const RvcFilename& file) const {
    if (!RvcWin32Utils::replaceFile(file, text())) throw XmlError(XmlError::failed);
}

std::string xmlNumber(double number) {
    constexpr double decimals = 1e9, exactAnyway = 1e15;
    if (std::abs(number) < exactAnyway) number = std::round(number * decimals) / decimals + 0.0; // no "-0"
    char digits[330]; // of the largest number
    return {digits, std::to_chars(std::begin(digits), std::end(digits), number, std::chars_format::fixed).ptr};
}

std::string xmlEscaped(std::string_view text) {
    std::string result;
    for (const char c : allowed(text)) {
        switch (c) {
        case '&': result += "&amp;"; break;
        case '<': result += "&lt;"; break;
        case '>': result += "&gt;"; break;
        case '\'': result += "&apos;"; break;
        case '"': result += "&quot;"; break;
        default: result += c;
        }
    }
    return result;
}

std::optional<bool> variantBool(std::string_view text) {
    if (sameText(text, "true")) return true;
    if (sameText(text, "false")) return false;
    const auto number = variantNumber(text);
    return number ? std::optional(*number != 0) : std::nullopt;
}

std::optional<int32_t> variantInteger(std::string_view text) {
    const auto number = variantNumber(text);
    if (!number) return std::nullopt;
    const double nearest = std::nearbyint(*number);
    constexpr double limit = std::numeric_limits<int32_t>::max();
    if (nearest < -limit - 1 || nearest > limit) return std::nullopt;
    return static_cast<int32_t>(nearest);
}
