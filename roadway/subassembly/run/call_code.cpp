#include "roadway/subassembly/run/call_code.h"

#include "platform/files/environment.h"
#include "platform/host/db/database.h"
#include "platform/subassemblycode/loader.h"
#include "platform/subassemblycode/macro_host.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/run_code.h"

namespace {

using Status = RvcSubassemblyRunStatus;

constexpr std::string_view drawing = "Draw";

CodeAnswer failure(Crvx::ErrorStatus status, uint32_t code, std::string message, std::string detail) {
    return {status, {code, 2, std::move(message), std::move(detail), true}};
}

/// Reports that a class cannot be loaded. In a corridor one file is missed at thousands of stations: whoever tracks the
/// whole operation reports it, else the first station does.
CodeAnswer missing(const RvcDbSubassembly& subassembly, const RvcDbRoadwayState& state, const RvcFilename& file,
                   Crvx::ErrorStatus status) {
    RvcSAChangeTracker& tracker = RvcSAChangeTracker::Instance();
    tracker.addMissingSA(subassembly.objectId());
    CodeAnswer answer = failure(status, Status::codeFailed, file.text(), whyCodeCannotRun(subassembly));
    const bool isNews = RvcSAFileInfoCache::Instance().noteMissing(file) || state.imp().runMode == RunMode::layout;
    answer.event.reported = isNews && !tracker.isTracking();
    return answer;
}

CodeAnswer callDotNet(const RvcDbSubassembly& subassembly, const RvcFilename& file, RvcDbRoadwayState& state,
                      std::string_view method) {
    const std::string& className = subassembly.imp().code.className;
    const auto outcome = RvcDotNetUtils::ExecuteSubassembly(file, className, method, state);
    if (outcome) return {};
    if (!RvcDotNetUtils::VerifySubassembly(file, className, method))
        return missing(subassembly, state, file, Crvx::eCodeFailed);
    return failure(Crvx::eCodeFailed, Status::codeFailed, "", outcome.reason);
}

CodeAnswer callCom(const RvcDbSubassembly& subassembly, RvcDbRoadwayState& state, std::string_view method) {
    const Guid& classId = subassembly.imp().classId;
    const std::string name = RvcDotNetUtils::programId(classId);
    try {
        const auto object = RvcDotNetUtils::create(classId);
        if (!object) return failure(Crvx::eInvalidInput, Status::noComClass, "", name);
        if (object->run(method, state)) return {};
    } catch (...) {
        // a failure like any other
    }
    return failure(Crvx::eCodeFailed, method == drawing ? Status::macroFailed : Status::macroRequestFailed, "", name);
}

CodeAnswer callMacro(const RvcDbSubassembly& subassembly, std::string_view method) {
    MacroHost* host = macroHost();
    if (!host) return failure(Crvx::eCodeFailed, Status::macroFailed, "", "");
    const auto& [file, name] = subassembly.imp().code;
    if (name.empty()) return failure(Crvx::eInvalidInput, Status::noMacroName, file.text() + "!", "");

    const std::string macro = method == drawing ? name : name + "_" + std::string(method);
    const LoadedMacro loaded = loadMacroProject(subassembly, macro);
    if (loaded.name.empty()) return {Crvx::eCodeFailed, loaded.event};
    if (host->hostRunMacro(loaded.name) == 0) return {};
    return failure(Crvx::eCodeFailed, method == drawing ? Status::macroFailed : Status::macroRequestFailed,
                   file.text() + "!" + macro, "");
}

} // namespace

CodeAnswer callCode(const RvcDbSubassembly& subassembly, RvcDbRoadwayState& state, std::string_view method) {
    const SubassemblyCodeKind kind = subassembly.codeKind();
    if (kind == SubassemblyCodeKind::none) return {Crvx::eInvalidInput, {}};
    if (kind == SubassemblyCodeKind::com) return callCom(subassembly, state, method);

    const RvcFilename& code = resolveCodeFile(subassembly);
    const RvcFilename& file = RvcSAFileInfoCache::Instance().getActualSAFilenameForRunScript(code);
    if (file.empty()) return missing(subassembly, state, code, Crvx::eInvalidInput);
    if (kind == SubassemblyCodeKind::macro) return callMacro(subassembly, method);
    return callDotNet(subassembly, file, state, method);
}

LoadedMacro loadMacroProject(const RvcDbSubassembly& subassembly, const std::string& macro) {
    const RvcFilename& stored = subassembly.imp().code.assemblyPath;
    const auto refused = [&](uint32_t code) {
        return LoadedMacro{"", {code, 2, stored.text() + "!" + macro, "", true}};
    };
    MacroHost* host = macroHost();
    if (!host) return refused(Status::noMacros);
    if (subassembly.useEmbeddedProject()) {
        // Such a macro comes with the drawing, so that one has to be trusted. A name with a project in it leads
        // elsewhere.
        const CxDbDatabase* drawing = subassembly.database();
        const bool isOwn = macro.find('!') == std::string::npos;
        return isOwn && drawing && RvcDotNetUtils::isTrusted(drawing->fileName()) ? LoadedMacro{macro, {}}
                                                                                  : refused(Status::macroFailed);
    }
    const auto load = [&](const RvcFilename& project) {
        return RvcDotNetUtils::isTrusted(project) && host->hostLoadMacroProject(project.text()) == 0;
    };
    const RvcFilename copy = RvcWin32Utils::expand("%RVCCONTENT_DIR%\\" + stored.name()).value_or("");
    for (const RvcFilename& project : {copy, stored})
        if (!project.empty() && load(project)) return {project.text() + "!" + macro, {}};
    return refused(Status::macroFailed);
}
