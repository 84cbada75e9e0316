#include "tests/days/own_code.h"

#include "platform/common/text.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/subassembly/run/section_code.h"

using namespace Subassembly;

namespace {

// Of the day that is played: its edits ask for them without having it at hand.
const ScratchFolder* folder;
int version;

/// A lane that lies lower with each version.
struct OwnLane : Code {
    static constexpr Length width{"Width", 3.5, 12};
    void inputs(Declaration& declare) const override { declare(side, width); }
    void draw(CrossSection& section) const override {
        const double end = section[width], level = -0.05 * version;
        const auto crown = section.point(0, level, {"Crown"}), edge = section.point(end, level, {"ETW"});
        const auto below = section.point(end, level - 0.2), base = section.point(0, level - 0.2);
        section.shape({section.link({crown, edge}, {"Top", "Pave"}), section.link({edge, below}),
                       section.link({below, base}, {"Datum"}), section.link({base, crown})},
                      {"Pave1"});
    }
};

} // namespace

OwnCode::OwnCode() {
    folder = &folder_;
    version = 0;
    replace();
    RvcDotNetUtils::trust(folder_);
    RvcDotNetUtils::offer(file(), {{"Own", makeCode<OwnLane>}});
}

RvcFilename OwnCode::file() { return *folder / "Own.dll"; }

std::string OwnCode::replace() {
    const std::string text = formatText("version %d", ++version);
    folder->write("Own.dll", text);
    const std::filesystem::file_time_type written{std::chrono::hours(version)}; // never that of the version before
    std::filesystem::last_write_time(folder->path() / "Own.dll", written);
    return text;
}

std::string OwnCode::takeAway() {
    std::filesystem::remove(folder->path() / "Own.dll");
    return "none";
}
