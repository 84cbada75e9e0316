/*
 * Writes a text trace of what is cut out of corridors. The constructor decides once, from the
 * user's registry settings, whether there is a file, and the write functions do nothing without
 * one.
 */
#include "roadway/sectioncorridor/cut_log.h"

#include "platform/common/text.h"
#include "platform/framework/registry.h"
#include "roadway/common/text_file.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/problems.h"

RvcSectionCutLog::RvcSectionCutLog(std::string_view text) {
    const RegistryKey settings(RegistryKey::Root::user, "TES\\CorridorSection");
    if (settings.number("RecordDebugInfo") == 0) return;
    const std::string path = settings.text("DebugOutPutFilePath");
    if (path.empty()) return;
    file_ = std::make_unique<CxCStdioFile>(RvcFilename(path), CxCStdioFile::Mode::append);
    // A file that did not open is dropped at once, so a `file_` that is not null means an open
    // file, and the write functions need no other test.
    if (!file_->isOpen()) file_.reset();
    if (!file_) return;
    file_->encoding = RvcWin32Utils::TextEncoding::utf8;
    file_->WriteString(std::string(75, '*') + "\n");
    file_->WriteString(text);
}

// Stands here because the header merely declares CxCStdioFile, and the unique_ptr needs the
// complete type to delete it.
RvcSectionCutLog::~RvcSectionCutLog() = default;

void RvcSectionCutLog::writeIntersection(const RvcDbCorridor& corridor, const RvcSectionHitRecord& hit) {
    if (!file_) return;
    std::string text = std::string(53, '.') + "\n";
    const auto& [baseline, region, kind, offset, baselineGuid, regionGuid] = hit.region;
    const std::string name = corridor.baselineName(baseline).value_or("");
    const std::string place =
        kind == RvcSectionCorridorDataKey::offsetBaseline
            ? formatText("Baseline: %s (Index:%d), Region: %d, Offset name: %s\n", name, baseline, region, offset)
            : formatText("Baseline: %s(Index:%d), Region: %d\n", name, baseline, region);
    // A hit of any other kind leaves just the dotted line in the trace.
    if (hit.kind == RvcSectionHitRecord::fromCorridorAssembly) {
        text += "Intersection type: kFromCorridorAssembly\n" + place + formatText("Station: %.3lf\n", hit.station);
    } else if (hit.kind == RvcSectionHitRecord::fromSolidModel) {
        text += "Intersection type: kFromSolidModel\n" + place + "Stations: ";
        // Stations 10 and 20.5 give "10.000, 20.500, "; the last comma stays.
        for (const double station : hit.stations)
            text += formatText("%.3lf, ", station);
        text += "\n\n";
    }
    file_->WriteString(text);
}

void RvcSectionCutLog::writeProblems(const SolidProblems& problems) {
    if (file_) file_->WriteString(reportOf(problems));
}
