#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/entities/references.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/surfaces/surface_entity.h"
#include "sample/scratch_folder.h"
#include "tests/trials/random_job.h"
#include "tests/trials/trials.h"

#include <algorithm>

namespace {

/// Somebody's drawing with one half of what a road is built on.
class Source {
public:
    Source(const ScratchFolder& folder, const char* name) : file_(folder / name) {}

    CxDbDatabase drawing;

    void save() {
        if (drawing.save(file_.text())) throw std::runtime_error("A source cannot be saved.");
        // Files that are written within one tick of the clock look alike.
        std::filesystem::last_write_time(file_.local(), std::filesystem::file_time_type::clock::now() +
                                                            std::chrono::seconds(++saves_));
    }

private:
    RvcFilename file_;
    int saves_ = 0;
};

/// The job in a drawing that refers to the lines and to the ground in those of others.
class SharedJob {
public:
    SharedJob(const RandomJob& like, Choices& choices) : job(like) {
        const SampleRoad& here = job.road->road;
        const WorkingDatabase working(nullptr);
        {
            const auto alignment = open<RvcDbAlignment>(here.alignment, Access::read);
            there_.alignment = lines_.drawing.add(std::make_unique<RvcDbAlignment>(alignment->path()))->objectId();
            const auto profile = open<RvcDbVAlignment>(here.profile, Access::read);
            there_.profile =
                lines_.drawing.add(std::make_unique<RvcDbVAlignment>(there_.alignment, profile->points()))->objectId();
            const auto ground = open<RvcDbSurfaceTin>(here.ground, Access::read);
            there_.ground = RvcDbSurfaceTin::create(ground_.drawing, "Ground");
            open<RvcDbSurfaceTin>(there_.ground, Access::write)->editSurface() = ground->surface();
        }
        lines_.save();
        ground_.save();
        const WorkingDatabase workingHere(&job.drawing);
        std::vector<std::pair<CxDbObjectId, CxDbObjectId>> all{
            {here.alignment, there_.alignment}, {here.profile, there_.profile}, {here.ground, there_.ground}};
        for (; !all.empty(); all.erase(all.begin())) {
            std::rotate(all.begin(), all.begin() + static_cast<ptrdiff_t>(choices.below(all.size())), all.end());
            const CommandScope command(job.drawing, "REFER");
            if (!standFor(*open<CxDbObject>(all[0].first, Access::write), all[0].second))
                throw std::runtime_error("A reference cannot be made.");
        }
    }

    RandomJob job;

    void edit(const LineEdit& edit) {
        const WorkingDatabase working(nullptr);
        edit.apply(there_);
        lines_.save();
        ground_.save();
    }
    /// Refreshes one reference. False: there is nothing new.
    bool refresh(size_t number) {
        const WorkingDatabase working(&job.drawing);
        const CommandScope command(job.drawing, "REFRESH");
        const SampleRoad& here = job.road->road;
        const CxDbObjectId all[]{here.alignment, here.profile, here.ground};
        return refreshFromSource(*open<CxDbObject>(all[number], Access::write));
    }

private:
    const ScratchFolder folder_;
    Source lines_{folder_, "Lines.dwg"}, ground_{folder_, "Ground.dwg"};
    SampleRoad there_;
};

} // namespace

std::string playDrawings(Choices& choices) {
    RandomJob job(choices);
    SharedJob shared(job, choices);
    constexpr const char* names[]{"alignment", "profile", "ground"};
    for (size_t count = 1 + choices.below(4); count > 0; --count) {
        const LineEdit edit = anyLineEdit(choices);
        choices.tell(edit.what);
        {
            const WorkingDatabase working(&job.drawing);
            const CommandScope command(job.drawing, "EDIT");
            edit.apply(job.road->road);
        }
        shared.edit(edit);
        for (size_t refreshes = choices.below(4); refreshes > 0; --refreshes) {
            const size_t number = choices.below(std::size(names));
            if (shared.refresh(number)) choices.tell(formatText("Who refers to it refreshes the %s", names[number]));
        }
        if (choices.oneIn(3)) {
            choices.tell("He builds his road");
            shared.job.rebuild();
        }
    }
    choices.tell("In the end he refreshes all and builds his road");
    const size_t first = choices.below(3);
    int rounds = 0;
    for (bool isNew = true; isNew;) {
        isNew = false;
        for (size_t i = 0; i < std::size(names); ++i)
            isNew |= shared.refresh((first + i) % std::size(names));
        if (++rounds > 3) return "There is always something new to refresh.";
    }
    job.rebuild();
    shared.job.rebuild();
    return difference(job.measure(), shared.job.measure());
}
