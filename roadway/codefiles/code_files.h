// Kinds of subassembly code files, and what lies in packages.
//
// Generated subassemblies come in two forms. A package (".pkt") is an archive with a tool catalogue (".atc") and the
// definition of the code (".xaml"). A code pair is a ".dll" with its ".xaml" beside it, both titled with the same 32
// hexadecimal digits, and often an ".atc" of that title too.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/db/object_id.h"

#include <functional>
#include <string>
#include <string_view>

class XmlDocument;

namespace RvcZBRSubassemblyPathUtils {

/// The module with the texts of the stock library.
constexpr std::string_view stockTexts = "RvcStockSubassemblyScriptsRC.dll";

// ---- By name alone
bool IsPKTFile(const RvcFilename& file);
bool IsXamlFile(const RvcFilename& file);
bool IsDllFile(const RvcFilename& file);
bool IsXamlOrDllFile(const RvcFilename& file);
/// Whether a title is 32 hexadecimal digits and nothing else.
bool IsGuid(std::string_view title);
/// Whether a file is one of those of a code pair.
bool isCodePair(const RvcFilename& file);
/// Whether a file is the code of a generated subassembly: a package or a code pair.
bool IsZBRSubassemblyFilePattern(const RvcFilename& file);
bool IsVTRStockSubassemblyFilePattern(const RvcFilename& file);
/// The name of a package: "Road" for "Road.pkt" and for a code pair in the folder "Road"; "" for other files.
std::string ParsePktName(const RvcFilename& file);
/// The ".xaml" of the same title beside a ".dll"; empty for other files.
RvcFilename GetXamlFileName(const RvcFilename& file);

// ---- By place
/// Whether a file lies in the content folder, where every installation has its own.
bool isContent(const RvcFilename& file);
/// The path of a code file by which others find it who open the drawing: one that begins at the folder in which this
/// program runs means another file to them, or none. Content goes by its name.
RvcFilename placeForOthers(const RvcFilename& file);

// ---- By content
/// A hash that tells whether the code is still the same: of the package, or of a code pair's definition and catalogue.
/// Drawings keep this text; empty when there is no such file.
std::string CalculateMD5Hash(const RvcFilename& file);

/// Where packages are unpacked, below the temporary folder of the user; a new one every time when it is to be unique.
RvcFilename GetTempFolderForPKTFile(bool unique);
/// Unpacks a package and hands its folder and its catalogue on. False: it is damaged or has no catalogue that can be
/// read, or `read` misses something in it and throws an XmlError. The folder stays only when it was read and is to
/// stay.
using CatalogueReader = std::function<void(const RvcFilename& folder, const XmlDocument& catalogue)>;
bool GetInfoFromPKTFile(const RvcFilename& package, const CatalogueReader& read, bool removeFolder = true);

struct PackagedSubassembly {
    std::string assembly, className; // both or none
    std::string version;
    explicit operator bool() const { return !assembly.empty() && !className.empty(); }
};
/// The first subassembly in the catalogue of a package.
PackagedSubassembly GetSAInfoFromPKTFile(const RvcFilename& package);

} // namespace RvcZBRSubassemblyPathUtils
