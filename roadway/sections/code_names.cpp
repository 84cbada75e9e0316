/*
 * Translates code names between their working form in memory and their stored form in drawings.
 * The table is read on first use and kept for the rest of the process; each look-up falls back to
 * the name it was given. `fileCodeName` applies it for filers of the kind `file` only, mapping
 * before a write and after a read.
 */
#include "roadway/sections/code_names.h"

#include "platform/common/command_line.h"
#include "platform/common/text_reading.h"
#include "platform/files/environment.h"
#include "platform/files/files.h"
#include "platform/framework/registry.h"
#include "platform/host/db/field_list.h"
#include "roadway/common/text_file.h"

#include <cctype>

namespace {

/// The code file that the settings of the user or the machine name; empty when they name none.
std::string configuredFile(RegistryKey::Root root) {
    constexpr std::string_view contentRoot = "%TESCONTENTROOT%";
    const std::string profile = cxedGetVar("CPROFILE").value_or("");
    std::string file = RegistryKey(root, "Profiles\\" + profile + "\\General").text("CodesFileName");
    // The placeholder is replaced only at the start of the path, with the value under the same
    // registry root that named the file.
    if (file.starts_with(contentRoot)) {
        file.replace(0, contentRoot.size(), RegistryKey(root, "tesProfile\\Macros").text("TESCONTENTROOT"));
    }
    return file;
}

CodeNameTable readTable() {
    const RvcFilename content = RvcWin32Utils::expand("%RVCCONTENT_DIR%").value_or("");
    // The user's setting goes before the machine's, and the stock file is taken only when both are
    // empty. A named file that cannot be read does not lead on to the next choice: the table is
    // then empty.
    RvcFilename file = configuredFile(RegistryKey::Root::user);
    if (file.empty()) file = configuredFile(RegistryKey::Root::machine);
    if (file.empty()) file = content / "VTRStockSubassemblyScripts.codes";

    const std::optional<std::string> bytes = RvcWin32Utils::readFile(file);
    if (!bytes) return {};
    // Other programs read there which code file is in use.
    RvcWin32Utils::writeProfileValue(content / "CodeFileName.ini", "VTR", "CodeFileName", file.text());
    return CodeNameTable::parse(*bytes);
}

const CodeNameTable& table() {
    static const CodeNameTable table = readTable();
    return table;
}

// May return a reference to `name` itself, so a caller must not keep the result of a temporary
// string.
const std::string& found(const std::unordered_map<std::string, std::string>& names, const std::string& name) {
    const auto place = names.find(name);
    return place == names.end() ? name : place->second;
}

} // namespace

CodeNameTable CodeNameTable::parse(std::string_view bytes) {
    CodeNameTable table;
    std::string text = textOfFile(bytes);
    // Otherwise a line ending in CR LF would leave the CR at the end of the stored name.
    std::erase(text, '\r');
    for (const std::string& line : RvcWin32Utils::split(text, '\n')) {
        const std::vector<std::string> fields = RvcWin32Utils::split(line, ',');
        if (fields.size() < 3) continue;
        const std::string_view number = RvcWin32Utils::trimmed(fields[0]);
        // Only the first character has to be a digit. The cast is needed because `std::isdigit` is
        // undefined for negative `char` values.
        if (number.empty() || !std::isdigit(static_cast<unsigned char>(number[0]))) continue;
        // `emplace` keeps the first entry of a key. From "1,A,X" and "2,B,X", both A and B are
        // stored as X, but X is read back as A.
        table.stored.emplace(fields[1], fields[2]);
        table.working.emplace(fields[2], fields[1]);
    }
    return table;
}

void loadCodeNameTable() { table(); }

const std::string& mapCodeNameOnLoad(const std::string& stored) { return found(table().working, stored); }

const std::string& mapCodeNameForSave(const std::string& working) { return found(table().stored, working); }

void fileCodeName(FieldList& file, const std::string& name) {
    file.value(file.kind() == FilerKind::file ? mapCodeNameForSave(name) : name);
}

void fileCodeName(FieldList& file, std::string& name) {
    // `std::as_const` picks the overload that only writes; without it this function would call
    // itself for ever. The caller's string keeps its working name.
    if (!file.reading()) return fileCodeName(file, std::as_const(name));
    file.value(name);
    if (file.kind() == FilerKind::file) name = mapCodeNameOnLoad(name);
}
