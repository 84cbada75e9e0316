// The smallest code file. CMake builds it more than once, each time with another text to report.
#include "platform/subassemblycode/subassembly_code.h"
#include "tests/subassembly_code/report.h"

#include <stdexcept>
#include <string>

uint32_t versionOfLastYear(); // other versions of the program have it
[[maybe_unused]] static uint32_t noVersion() { throw std::runtime_error("it has no licence"); }

namespace {

/// Counts calls in a variable of its own: a new version of a file must not see the variables of the old one.
template <class T> struct Counter { static inline int calls = 0; };

struct Lane : SubassemblyCode {
    bool run(std::string_view method, CxDbObject& roadwayState) override {
        if (method == "GetInputParameters") throw std::runtime_error("No width given.");
        static_cast<Report&>(roadwayState).text = std::string(LANE_REPORT) + std::to_string(++Counter<Lane>::calls);
        return method == "Draw";
    }
};

} // namespace

extern "C" const SubassemblyLibrary* subassemblyLibrary() {
    constexpr Guid laneId{{1, 2, 3}};
    static const SubassemblyClass classes[] = {
        {"Subassembly.Lane", []() -> std::unique_ptr<SubassemblyCode> { return std::make_unique<Lane>(); }, laneId}};
    static const SubassemblyLibrary library{LANE_VERSION, classes};
    return &library;
}
