#include "roadway/solids/problems.h"

#include "platform/common/text.h"
#include "platform/settings/name_templates.h"

#include <algorithm>

namespace {

std::string severity(bool isError) { return isError ? "Severity: error\n" : "Severity: warning\n"; }

std::string element(CxDbObjectId subassembly, int64_t index, double station) {
    return "Assembly name: " + nameOf(subassembly) + "\nShape index: " + std::to_string(index) +
           "\nStation: " + std::to_string(static_cast<int64_t>(station)) + "\n";
}

std::string_view textOf(BoundaryDefect::Code code) {
    switch (code) {
    case BoundaryDefect::linkMissing: return "Data missing for link\n";
    case BoundaryDefect::tooFewPoints: return "Less than two vertices in link\n";
    case BoundaryDefect::gap: return "Gap found between links\n";
    case BoundaryDefect::noLinks: return "No links in shape\n";
    case BoundaryDefect::notClosed: return "shape not closed\n";
    case BoundaryDefect::repeatedPoint: return "Coincident point on link\n";
    }
    return "\n";
}

} // namespace

std::vector<std::string> sentencesOf(const SolidProblems& problems) {
    struct Problem {
        std::string what; // with the reason
        double first, last;
        size_t count;
    };
    std::vector<Problem> found;
    const auto add = [&](CxDbObjectId subassembly, double station, const std::string& element,
                         std::string_view reason) {
        const std::string what = nameOf(subassembly) + ", " + element + ": " + std::string(reason);
        const auto known = std::ranges::find(found, what, &Problem::what);
        if (known == found.end()) {
            found.push_back({what, station, station, 1});
            return;
        }
        known->last = station;
        ++known->count;
    };
    for (const SectionProblem& section : problems.sections) {
        const auto error = std::ranges::find_if(section.defects, &BoundaryDefect::isError);
        std::string_view reason = error == section.defects.end() ? "it has no outline" : textOf(error->code);
        add(section.subassembly, section.station, "element " + std::to_string(section.element),
            reason.substr(0, reason.find('\n')));
    }
    for (const SweepProblem& sweep : problems.sweeps)
        add(sweep.subassembly, sweep.station, sweep.codes.empty() ? "without a code" : sweep.codes[0], sweep.reason);

    std::vector<std::string> lines;
    for (const auto& [what, first, last, count] : found)
        lines.push_back(count == 1 ? formatText("Station %.2f, %s", first, what)
                                   : formatText("%zu stations from %.2f to %.2f, %s", count, first, last, what));
    return lines;
}

std::string reportOf(const SolidProblems& problems) {
    std::string text;
    if (problems.hasNoSections) text += "<\nzero cross sections error\n" + severity(true) + element({}, -1, 0) + ">\n";
    for (const SectionProblem& section : problems.sections) {
        text += "<\n";
        for (const BoundaryDefect& defect : section.defects)
            text += "<\n" + std::string(textOf(defect.code)) + severity(defect.isError()) +
                    "Link index: " + std::to_string(static_cast<int32_t>(defect.link)) + "\n>\n";
        text += element(section.subassembly, section.element, section.station) + ">\n";
    }
    for (const SweepProblem& sweep : problems.sweeps) {
        text += "<\nAssembly name: " + nameOf(sweep.subassembly) + "\nCode: ";
        for (const std::string& code : sweep.codes)
            text += code + ", ";
        text += "\n" + sweep.reason + "\n>\n";
    }
    return text;
}
