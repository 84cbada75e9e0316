// What a code file offers: a shared library (".dll") with classes that draw cross-section components.
//
// A code file exports `subassemblyLibrary` and nothing else:
//
//     extern "C" const SubassemblyLibrary* subassemblyLibrary() {
//         static const SubassemblyClass classes[] = {{"Subassembly.Lane", make<Lane>}};
//         static const SubassemblyLibrary library{.classes = classes};
//         return &library;
//     }
//
// It is linked to the module that it draws with, so that the process has one module only, and compiled with
// `-fno-gnu-unique`: else a new version of the file shares the static variables of the old one.
#pragma once

#include "platform/common/guid.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

class CxDbObject;

/// Base of every class that a code file offers; one object is made for each call.
class SubassemblyCode {
public:
    virtual ~SubassemblyCode() = default;
    /// Runs "Draw", "GetLogicalNames", "GetInputParameters" or "GetOutputParameters", all on the roadway state. False:
    /// it failed; what went wrong is reported in the state.
    virtual bool run(std::string_view method, CxDbObject& roadwayState) = 0;
};

struct SubassemblyClass {
    const char* name;
    std::unique_ptr<SubassemblyCode> (*create)();
    Guid classId = {}; ///< for classes that drawings name by id
};

struct SubassemblyLibrary {
    static constexpr uint32_t currentVersion = 1;

    uint32_t version = currentVersion; ///< of these declarations; a file of another version is refused
    std::span<const SubassemblyClass> classes;
};

/// The entry of a code file. The module finds it also in one that hides all else.
extern "C" [[gnu::visibility("default")]] const SubassemblyLibrary* subassemblyLibrary();
