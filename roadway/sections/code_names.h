// Code names in memory and in drawings.
//
// A company may keep its own code names in drawings while the system works with the stock names, or the other way
// round. A code file, one line a code, says which belong together: number, working name, stored name. Everything that
// files code names does it with `fileCodeName`.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

class FieldList;

/// The names of one code file.
struct CodeNameTable {
    std::unordered_map<std::string, std::string> working, stored; // by the other name; the first line of a name counts

    /// Reads a code file; lines that name no code are passed over. The bytes may begin with the mark of their encoding.
    static CodeNameTable parse(std::string_view bytes);
};

/// Finds and reads the code file of the user's profile, of the machine or of the content folder. It happens once, at
/// the latest with the first look-up; without a code file every name stays as it is.
void loadCodeNameTable();

/// The working name for a stored one, or that itself when the table lacks it. The reference may be to the argument.
const std::string& mapCodeNameOnLoad(const std::string& stored);
const std::string& mapCodeNameForSave(const std::string& working);

/// Files one name in a drawing. Copies and undo records keep the working name, so that they give back exactly what they
/// got: several working names may share a stored one.
void fileCodeName(FieldList& file, std::string& name);
/// Files a name that is only written.
void fileCodeName(FieldList& file, const std::string& name);
