// Finding and running the classes of subassembly code files.
//
// Drawings name the code that they need, so code runs only from folders that the user trusts: the content folder, the
// installation folder, those of the user's setting "TrustedCodeFolders" (separated by ";") and those given to `trust`,
// each with all below it. Where a file really lies counts, links resolved. A drawing can never add a folder.
//
// A ".dll" is the library itself, for a ".xaml" the ".dll" of the same title beside it runs, and in a package (".pkt")
// the first ".dll" by name that offers the class. What was loaded stays in memory to the end of the process.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/rx/object.h"
#include "platform/subassemblycode/subassembly_code.h"

#include <string>
#include <vector>

/// Says that a code file does not exist, and what to do.
inline constexpr ResourceText codeFileIsMissing{60400, "RvcvBase130"};

namespace RvcDotNetUtils {

struct Outcome {
    bool ok = false;
    std::string reason = {}; ///< of a failure: for the user, with what can be done about it
    explicit operator bool() const { return ok; }
};

/// Runs one of the four methods of `SubassemblyCode`. After the first call a class costs one map look-up. An exception
/// of the code is a failure with its text as reason.
Outcome ExecuteSubassembly(const RvcFilename& file, std::string_view className, std::string_view method,
                           CxDbObject& roadwayState);
/// Whether the call could be made: loads the file and looks the class up, but makes no object.
Outcome VerifySubassembly(const RvcFilename& file, std::string_view className, std::string_view method);
/// The next call loads the file again; an empty name means all files.
void InvalidateZBRSubassembly(const RvcFilename& file = {});

/// Whether code may run from this file, or from anything in this folder; false while it is missing.
bool isTrusted(const RvcFilename& file);
/// Trusts a folder, for this process only.
void trust(const RvcFilename& folder);
/// Trusts a folder from now on, in the user's setting. False: there is no such folder, or the setting cannot be saved.
bool trustAlways(const RvcFilename& folder);
/// Lets code that is linked into the process stand in for this file.
void offer(const RvcFilename& file, std::vector<SubassemblyClass> classes);

/// Makes an object of the class with this id; null unless a file that was loaded or offered has it.
std::unique_ptr<SubassemblyCode> create(const Guid& classId);
/// The name of the class with this id, or "".
std::string programId(const Guid& classId);

} // namespace RvcDotNetUtils
