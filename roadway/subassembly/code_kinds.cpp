/*
 * Answers questions about the code of a subassembly from its object id. Each question opens the
 * object for reading and applies a small test to the kind of its code, to the path of its code
 * file, or to both. The collecting function applies one of these tests to the subassembly ids of a
 * drawing and keeps those that pass.
 */
#include "roadway/subassembly/code_kinds.h"

#include "roadway/codefiles/code_files.h"
#include "roadway/subassembly/subassembly.h"

namespace RvcZBRSubassemblyPathUtils {

/// Asks the subassembly behind an id.
template <class Question> static bool is(CxDbObjectId id, Question question) {
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    // An id that does not open as a subassembly gives false before the question is asked.
    return subassembly && question(subassembly->codeKind(), subassembly->imp().code.assemblyPath);
}

bool IsVTRStockSubassembly(CxDbObjectId id) {
    return is(id, [](auto, const RvcFilename& file) { return IsVTRStockSubassemblyFilePattern(file); });
}
bool IsDotNetSubassembly(CxDbObjectId id) {
    return is(id, [](SubassemblyCodeKind kind, auto&) { return kind == SubassemblyCodeKind::dotNet; });
}
bool IsHardCodedSubassembly(CxDbObjectId id) {
    return is(id, [](SubassemblyCodeKind kind, auto&) { return kind == SubassemblyCodeKind::none; });
}
bool IsLinkToPKTSubassembly(CxDbObjectId id) {
    return is(id, [](auto, const RvcFilename& file) { return IsPKTFile(file); });
}
bool IsZBRSubassembly(CxDbObjectId id) {
    return is(id, [](SubassemblyCodeKind kind, const RvcFilename& file) {
        return kind == SubassemblyCodeKind::dotNet && IsZBRSubassemblyFilePattern(file);
    });
}

CxDbObjectIdArray CollectZBRSubassemblies(CxDbDatabase* drawing) {
    CxDbObjectIdArray ids = RvcDbSubassembly::getAllSubassemblyIds(drawing);
    std::erase_if(ids, std::not_fn(IsZBRSubassembly));
    return ids;
}

} // namespace RvcZBRSubassemblyPathUtils
