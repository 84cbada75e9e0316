/*
 * Puts the problems met while making solids into words, in two forms. sentencesOf takes its texts
 * from the resources and merges what differs only in its station into one sentence. reportOf
 * merges nothing: it writes a block between angle brackets for each section and each sweep, with
 * mostly fixed English labels. Both go through the sections before the sweeps and share the texts
 * for kernel faults.
 */
#include "roadway/solids/problems.h"

#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/settings/name_templates.h"

#include <algorithm>

namespace {

std::string severity(bool isError) { return isError ? "Severity: error\n" : "Severity: warning\n"; }

// The cast cuts the decimals off instead of rounding: station 1234.9 is written as 1234.
std::string element(CxDbObjectId subassembly, int64_t index, double station) {
    return "Assembly name: " + nameOf(subassembly) + "\nShape index: " + std::to_string(index) +
           "\nStation: " + std::to_string(static_cast<int64_t>(station)) + "\n";
}

/// The text of a defect in the report for people who look for a fault.
std::string_view textOf(BoundaryDefect::Code code) {
    // There is no default case, so that a compiler can warn about a code that is added to the
    // enumeration but not here.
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

/// Says for users why a body is empty.
std::string textOf(Kgm::Fault fault) {
    constexpr ResourceText oneSection{1870}, emptySection{1871}, openSection{1872}, noVolume{1873}, holeOutside{1874},
        noKernel{1875}, notCut{1876}, damaged{1877};
    switch (fault) {
    case Kgm::Fault::none: return {};
    case Kgm::Fault::tooFewSections: return resourceText(oneSection);
    case Kgm::Fault::emptySection: return resourceText(emptySection);
    case Kgm::Fault::openSection: return resourceText(openSection);
    case Kgm::Fault::noVolume: return resourceText(noVolume);
    case Kgm::Fault::nothingTaken: return resourceText(holeOutside);
    case Kgm::Fault::noKernel: return resourceText(noKernel);
    case Kgm::Fault::notCut: return resourceText(notCut);
    case Kgm::Fault::damaged: return resourceText(damaged);
    }
    return {};
}

/// Says for users why an element has no outline.
std::string reasonOf(const std::vector<BoundaryDefect>& defects) {
    constexpr ResourceText hasGap{1878}, isOpen{1879}, noOutline{1880};
    // Only the first defect that is an error decides; warnings ahead of it are passed over. A
    // warning, then a gap as an error, then an open outline gives the text for the gap. Any other
    // error, or none at all, gives the general text.
    const auto error = std::ranges::find_if(defects, &BoundaryDefect::isError);
    if (error != defects.end() && error->code == BoundaryDefect::gap) return resourceText(hasGap);
    if (error != defects.end() && error->code == BoundaryDefect::notClosed) return resourceText(isOpen);
    return resourceText(noOutline);
}

} // namespace

std::vector<std::string> sentencesOf(const SolidProblems& problems) {
    constexpr ResourceText atStation{1881}, atStations{1882}, withoutCode{1883};
    struct Problem {
        std::string subassembly, codes, reason;
        double first, last;
        size_t count;
    };
    std::vector<Problem> found;
    const auto add = [&](CxDbObjectId subassembly, const CodeList& codes, double station, const std::string& reason) {
        const std::string name = nameOf(subassembly);
        const std::string element = codes.empty() ? resourceText(withoutCode) : join(codes.names());
        // Compares the finished texts, not ids, so subassemblies with the same name share a
        // sentence. The entries keep the order in which they were first met.
        const auto known = std::ranges::find_if(found, [&](const Problem& each) {
            return each.subassembly == name && each.codes == element && each.reason == reason;
        });
        if (known == found.end()) {
            found.push_back({name, element, reason, station, station, 1});
            return;
        }
        // Takes the latest station as it comes, without comparing, so the range is right only if
        // stations arrive in ascending order. 10, 20 and 30 with the same reason become one entry
        // with first 10, last 30 and count 3.
        known->last = station;
        ++known->count;
    };
    for (const SectionProblem& section : problems.sections)
        add(section.subassembly, section.codes, section.station, reasonOf(section.defects));
    for (const SweepProblem& sweep : problems.sweeps)
        add(sweep.subassembly, sweep.codes, sweep.station, textOf(sweep.fault));

    std::vector<std::string> lines;
    for (const auto& [subassembly, codes, reason, first, last, count] : found)
        lines.push_back(count == 1 ? resourceText(atStation, codes, subassembly, first, reason)
                                   : resourceText(atStations, codes, subassembly, first, reason, last, count));
    return lines;
}

std::string reportOf(const SolidProblems& problems) {
    std::string text;
    // No element stands behind this problem, so the block is filled with a null id, index -1 and
    // station 0.
    if (problems.hasNoSections) text += "<\nzero cross sections error\n" + severity(true) + element({}, -1, 0) + ">\n";
    for (const SectionProblem& section : problems.sections) {
        text += "<\n";
        // Each defect gets a block of its own inside that of the section, and the element they
        // belong to follows once after them.
        for (const BoundaryDefect& defect : section.defects)
            text += "<\n" + std::string(textOf(defect.code)) + severity(defect.isError()) +
                    "Link index: " + std::to_string(static_cast<int32_t>(defect.link)) + "\n>\n";
        text += element(section.subassembly, section.element, section.station) + ">\n";
    }
    for (const SweepProblem& sweep : problems.sweeps) {
        text += "<\nAssembly name: " + nameOf(sweep.subassembly) + "\nCode: ";
        // The separator follows the last code too, so a list of A and B reads "A, B, ".
        for (const std::string& code : sweep.codes)
            text += code + ", ";
        // The reason comes from the resources, unlike the fixed labels around it. No station is
        // written for a sweep.
        text += "\n" + textOf(sweep.fault) + "\n>\n";
    }
    return text;
}
