// Stock subassemblies by themselves: what they draw for given inputs.
#pragma once

#include "roadway/subassembly/run/section_run.h"

#include <gtest/gtest.h>

#include <variant>

/// An input with another value than the declared one.
struct GivenInput {
    std::string_view name;
    // The position of a type in this list selects its kind in drawn(), so a new type needs an
    // entry at the same position there.
    std::variant<int32_t, double, CxDbObjectId, std::vector<TesObjectReference>> value; // surface, offset targets
};

inline RvcSubassemblyData drawn(std::string_view className, const std::vector<GivenInput>& inputs,
                                const Subassembly::CrossSection::Run::Place& place = {}) {
    RvcSubassemblyData record;
    const auto classes = subassemblyLibrary()->classes;
    const auto offered = std::ranges::find(classes, className, &SubassemblyClass::name);
    // This is a logic_error, so a misspelt class name cannot satisfy the tests that expect a
    // runtime_error from drawing.
    if (offered == classes.end()) throw std::invalid_argument("There is no such class.");
    const auto code = offered->create();
    const auto& section = dynamic_cast<const Subassembly::Code&>(*code);

    // The declaration comes first and the given values after it, so that they replace the declared
    // ones. Both must be in the record before the section is drawn from it.
    Subassembly::Declaration declare(record);
    section.inputs(declare);
    for (const auto& [name, value] : inputs) {
        const ParamKind kind = std::array{ParamKind::integer, ParamKind::real, ParamKind::surface,
                                          ParamKind::offsetTargets}[value.index()];
        auto* parameter = record.setRunParam(name, kind, false);
        std::visit([&](auto given) { parameter->set(given); }, value);
    }
    Subassembly::CrossSection::Run run(record, place);
    Subassembly::CrossSection drawing(run);
    section.draw(drawing);
    return record;
}

/// Whether the section has one point with the code, at this place.
inline testing::AssertionResult liesAt(const RvcSubassemblyData& section, std::string_view code, double offset,
                                       double elevation) {
    // Offsets are negative on the left, and heights count from where the section is attached. A
    // code on two points fails just as a missing one does, so a section that draws a point twice
    // is noticed.
    const auto found = section.getPointsWithCode(code);
    if (found.size() != 1) return testing::AssertionFailure() << found.size() << " points with the code " << code;
    const auto& point = *section.point(found[0]);
    if (std::hypot(point.y - offset, point.z - elevation) < 1e-7) return testing::AssertionSuccess();
    return testing::AssertionFailure() << code << " lies at " << point.y << ", " << point.z;
}
