/*
 * Plays random edits on a road whose alignment, profile and ground are only referred to from two
 * other drawings, and checks that it ends up like the same road edited directly. playDrawings()
 * applies each edit to its own job and, through SharedJob, to the sources, which are saved before
 * the references refresh from their files. In between it undoes, renames, moves, reopens or
 * rebuilds. A Sheet may refer in turn to the resulting corridor, so that changes travel through
 * two references. The measures are compared after a last refresh and rebuild, and an empty text
 * means that they agree.
 */
#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/entities/references.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/rebuild/corridor_creation.h"
#include "tests/support/scratch_folder.h"
#include "tests/trials/random_job.h"
#include "tests/trials/trials.h"

#include <algorithm>

namespace {

/// The file of a drawing to which others refer.
class SharedFile {
public:
    SharedFile(const std::filesystem::path& folder, const char* name) : file_((folder / name).string()) {}

    void save(CxDbDatabase& drawing) {
        // save() of a drawing reports failure by a true value. The time set below runs ahead by
        // one more second with each save, three seconds for the third, so that a later save looks
        // newer even if both fall into the same instant.
        if (drawing.save(file_.text())) throw std::runtime_error("A source cannot be saved.");
        // Files that are written within one tick of the clock look alike.
        std::filesystem::last_write_time(file_.local(), std::filesystem::file_time_type::clock::now() +
                                                            std::chrono::seconds(++saves_));
    }
    /// Saves the drawing from now on at another place.
    void moveTo(const std::filesystem::path& place) {
        // The file is renamed while file_ still holds the old name. If that throws, file_ goes on
        // naming the place where the file is.
        std::filesystem::rename(file_.local(), place);
        file_ = place.string();
    }
    std::filesystem::path path() const { return file_.local(); }

private:
    RvcFilename file_;
    int saves_ = 0;
};

/// Somebody's drawing with one half of what a road is built on.
struct Source {
    SharedFile file;
    CxDbDatabase drawing;

    void save() { file.save(drawing); }
};

/// Refers to an object of another drawing.
void refer(CxDbObjectId reference, CxDbObjectId source) {
    const CommandScope command(*reference.database(), "REFER");
    if (!standFor(*open<CxDbObject>(reference, Access::write), source))
        throw std::runtime_error("A reference cannot be made.");
}

/// Takes over what is new in the source of an object. False: nothing is.
bool refresh(CxDbObjectId reference) {
    // Callers may be working in another drawing or in none, so the drawing of the reference is
    // made the working one here. A corridor is handed on by its id, while the other kinds are
    // opened for writing first.
    const WorkingDatabase working(reference.database());
    const CommandScope command(*reference.database(), "REFRESH");
    return reference.runtimeClass() == desc<RvcDbCorridor>()
               ? referenceKind(ReferenceKind::corridor)->synchronize(reference)
               : refreshFromSource(*open<CxDbObject>(reference, Access::write));
}

/// Refreshes references one after the other, from any of them on, until nothing is new.
void refreshAll(const CxDbObjectIdArray& references, Choices& choices) {
    const size_t first = choices.below(references.size());
    int rounds = 0;
    for (bool isNew = true; isNew;) {
        isNew = false;
        // With three references and first = 2 the order is 2, 0, 1. The result is gathered with
        // |=, which doesn't stop at the first success, so the whole list is refreshed in each
        // round.
        for (size_t i = 0; i < references.size(); ++i)
            isNew |= refresh(references[(first + i) % references.size()]);
        // The quiet round counts as well: the third round at the latest must bring nothing new.
        // Two rounds with news and a third without are accepted, three with news are not, for the
        // fourth then throws whatever it finds.
        if (++rounds > 3) throw std::runtime_error("There is always something new to refresh.");
    }
}

/// The job in a drawing that refers to the lines and to the ground in those of others.
class SharedJob {
public:
    // The job is copied before either one is edited, so both start from the same road. The copy
    // then keeps its own lines and ground, which are turned into references once the sources hold
    // the same geometry.
    SharedJob(const RandomJob& like, Choices& choices) : job(like) {
        const SampleRoad& here = job.road->road;
        const WorkingDatabase working(nullptr);
        if (choices.oneIn(3)) {
            choices.tell("The drawings of the others are in feet");
            // metre_ becomes the number of feet in a metre, about 3.28. The sources are filled
            // with the numbers of the job first and scaled afterwards, so that a length of 100
            // becomes about 328 there and still means the same.
            metre_ = convertUnits(1, unit::metre, unit::foot);
            setLinearUnit(lines_.drawing, unit::foot);
            setLinearUnit(ground_.drawing, unit::foot);
        }
        {
            const auto alignment = open<RvcDbAlignment>(here.alignment, Access::read);
            const auto line = lines_.drawing.add(std::make_unique<RvcDbAlignment>(alignment->path()));
            there_.alignment = line->objectId();
            const auto profile = open<RvcDbVAlignment>(here.profile, Access::read);
            const auto levels =
                lines_.drawing.add(std::make_unique<RvcDbVAlignment>(there_.alignment, profile->points()));
            there_.profile = levels->objectId();
            const auto ground = open<RvcDbSurfaceTin>(here.ground, Access::read);
            there_.ground = RvcDbSurfaceTin::create(ground_.drawing, "Ground");
            const auto surface = open<RvcDbSurfaceTin>(there_.ground, Access::write);
            surface->editSurface() = ground->surface();
            if (metre_ != 1) {
                line->scaleBy(metre_);
                levels->scaleBy(metre_);
                surface->scaleBy(metre_);
            }
        }
        // Both files must exist before the first reference is made. edit() keeps to the same
        // order: a change reaches the references only when it has been saved.
        lines_.save();
        ground_.save();
        const WorkingDatabase workingHere(&job.drawing());
        std::vector<std::pair<CxDbObjectId, CxDbObjectId>> all{
            {here.alignment, there_.alignment}, {here.profile, there_.profile}, {here.ground, there_.ground}};
        for (; !all.empty(); all.erase(all.begin())) {
            // The pairs are turned by a random number of places, and the one in front is used up.
            // A turn by 1 makes the profile the first to refer, before its alignment does, so the
            // order in which references are made varies.
            std::rotate(all.begin(), all.begin() + static_cast<ptrdiff_t>(choices.below(all.size())), all.end());
            refer(all[0].first, all[0].second);
        }
        steps_ = job.drawing().undo().undoCount();
    }

    RandomJob job;

    CxDbObjectIdArray references() const {
        const SampleRoad& here = job.road->road;
        // The order counts: refreshRoad() takes the alignment as number 0, and playDrawings()
        // names the three by the same numbers.
        return {here.alignment, here.profile, here.ground};
    }
    void edit(const LineEdit& edit) {
        const WorkingDatabase working(nullptr);
        edit.apply(there_, metre_);
        lines_.save();
        ground_.save();
    }
    /// Takes over what is new of the alignment, for good: after an undo it would come together with later changes.
    void refreshRoad() {
        refresh(references()[0]);
        steps_ = job.drawing().undo().undoCount();
    }
    /// Refreshes while the file of the lines is another drawing for some time.
    void refreshFromStranger() {
        {
            const WorkingDatabase working(nullptr);
            CxDbDatabase other; // has another alignment under the same handle
            other.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 1, 0, {{33}}}));
            // The other drawing is written over the file of the lines, and closed at the end of
            // the block before the references look at it. Saving lines_ at the end puts the right
            // drawing back, with a newer time.
            lines_.file.save(other);
        }
        for (const CxDbObjectId id : references())
            refresh(id);
        lines_.save();
    }

    /// Gives the file of the lines another name, and refers to them there.
    void renameLines() {
        lines_.file.moveTo(folder_.path() / formatText("Lines %d.dwg", ++names_));
        // These refreshes run while the references still name the old file, which is gone. The
        // profile and the alignment are then bound to the new name, and steps_ is raised so that
        // goBack() doesn't lead back to the old one.
        for (const CxDbObjectId id : references())
            refresh(id);
        const WorkingDatabase working(nullptr);
        lines_.save();
        const SampleRoad& here = job.road->road;
        const WorkingDatabase workingHere(&job.drawing());
        refer(here.profile, there_.profile);
        refer(here.alignment, there_.alignment);
        steps_ = job.drawing().undo().undoCount();
    }
    /// Undoes some of what was done lately, and redoes it unless something else is done first.
    void goBack(Choices& choices) {
        UndoStack& undo = job.drawing().undo();
        // steps_ must not exceed the number of steps, or this unsigned difference would wrap
        // around. With 7 steps and steps_ at 4, between 1 and 3 are undone.
        const size_t done = undo.undoCount() - steps_;
        if (done == 0) return;
        const size_t count = 1 + choices.below(done);
        choices.tell(formatText("He undoes %zu steps", count));
        const WorkingDatabase working(&job.drawing());
        for (size_t i = 0; i < count; ++i)
            undo.undo();
        const CxDbObjectIdArray all = references();
        if (choices.oneIn(2) && refresh(choices.oneOf(all)))
            choices.tell("He refreshes one of the references");
        else
            choices.tell("He redoes them");
        // The loop asks what is left to redo instead of counting to the number undone, so it ends
        // at once when a refresh has left nothing to redo.
        while (undo.redoCount() > 0)
            undo.redo();
    }
    void reopen() {
        job.reopen();
        steps_ = 0;
    }
    /// Moves all drawings together into another folder, and opens the job there.
    void moveFolder() {
        const std::filesystem::path folder = folder_.path() / formatText("Folder %d", ++names_);
        const auto jobIn = [](const std::filesystem::path& place) { return (place / "Job.dwg").string(); };
        // The job is saved beside its sources before the three files move, so they keep their
        // places relative to each other. The job is renamed first, because its old folder is read
        // from the path of the lines, which changes in the loop below.
        if (job.drawing().save(jobIn(lines_.file.path().parent_path())))
            throw std::runtime_error("The job cannot be saved.");
        std::filesystem::create_directory(folder);
        std::filesystem::rename(jobIn(lines_.file.path().parent_path()), jobIn(folder));
        for (Source* source : {&lines_, &ground_})
            source->file.moveTo(folder / source->file.path().filename());
        auto opened = std::make_unique<CxDbDatabase>();
        if (opened->read(jobIn(folder))) throw std::runtime_error("The job cannot be opened where it lies now.");
        job.goOnIn(std::move(opened));
        steps_ = 0;
    }

private:
    // The folder comes before the sources, because their paths are made from it. Members are
    // destroyed in reverse, so the drawings go before the folder does.
    const ScratchFolder folder_;
    int names_ = 0;
    Source lines_{{folder_.path(), "Lines.dwg"}, {}}, ground_{{folder_.path(), "Ground.dwg"}, {}};
    SampleRoad there_;
    double metre_ = 1; // in the unit of the others
    size_t steps_ = 0; // that nobody undoes
};

/// A drawing with sections of somebody's road, which it refers to.
class Sheet {
public:
    explicit Sheet(const RandomJob& job) : job_(job) {
        file_.save(job.drawing());
        const WorkingDatabase working(&drawing_);
        corridorCreationContext() = {.isActive = true, .object = job.road->corridor, .name = "Road"};
        const CommandScope command(drawing_, "REFER");
        if (!referenceKind(ReferenceKind::corridor)->create())
            throw std::runtime_error("A road cannot be referred to.");
        corridor_ = RvcDbCorridor::getAllCorridorIds(&drawing_).at(0);
        ground_ = RvcDbSurfaceTin::create(drawing_, "Ground");
        // The ground in the job is a reference itself, so a change of the source comes here only
        // after the job has taken it over and has been saved.
        refer(ground_, job.road->road.ground);
        const CxDbObjectId along = *open<RvcDbCorridor>(corridor_, Access::read)->baselineAlignmentId(0);
        sampleLines_ = drawing_.add(std::make_unique<RvcDbSampleLineGroup>(along))->objectId();
        for (const CxDbObjectId id : open<RvcDbSampleLineGroup>(job.sampleLines, Access::read)->sampleLines()) {
            // The sections lie at the same stations as those of the job, without which the
            // earthwork of the two could not be compared.
            const double station = open<RvcDbSampleLine>(id, Access::read)->station();
            drawing_.add(std::make_unique<RvcDbSampleLine>(sampleLines_, station, 45, 45));
        }
        addEarthwork(sampleLines_, ground_, corridor_);
    }

    void refresh(Choices& choices) {
        // What changed in the job is only in memory until now, and the references here read the
        // file.
        file_.save(job_.drawing());
        refreshAll({corridor_, ground_}, choices);
    }
    /// Compares what comes of the road here and where it is built.
    std::string difference(Choices& choices) {
        refresh(choices);
        const auto measure = [](CxDbObjectId corridor, CxDbObjectId sampleLines) {
            const WorkingDatabase working(corridor.database());
            Measures measures;
            measureRoad(*open<RvcDbCorridor>(corridor, Access::read), measures);
            measureEarthwork(sampleLines, measures);
            return measures;
        };
        return ::difference(measure(job_.road->corridor, job_.sampleLines), measure(corridor_, sampleLines_));
    }

private:
    const RandomJob& job_;
    const ScratchFolder folder_;
    SharedFile file_{folder_.path(), "Road.dwg"};
    CxDbDatabase drawing_;
    CxDbObjectId corridor_, ground_, sampleLines_;
};

} // namespace

std::string playDrawings(Choices& choices) {
    RandomJob job(choices);
    SharedJob shared(job, choices);
    std::optional<Sheet> sheet;
    if (choices.oneIn(2)) {
        choices.tell("A third one draws sections of the road");
        sheet.emplace(shared.job);
    }
    constexpr const char* names[]{"alignment", "profile", "ground"};
    for (size_t count = 1 + choices.below(4); count > 0; --count) {
        const LineEdit edit = anyLineEdit(choices);
        choices.tell(edit.what);
        {
            const WorkingDatabase working(&job.drawing());
            const CommandScope command(job.drawing(), "EDIT");
            edit.apply(job.road->road, 1);
        }
        const auto refreshRoad = [&] {
            shared.refreshRoad();
            if (sheet) sheet->refresh(choices);
        };
        // Before a move of the road, what is still pending of the alignment is taken over, and
        // after it the move itself. Each such move therefore arrives by itself.
        if (edit.movesRoad) refreshRoad();
        shared.edit(edit);
        if (edit.movesRoad) refreshRoad();
        // Up to three references are refreshed, perhaps the same one twice. The others stay behind
        // the sources until a later turn or the end.
        for (size_t refreshes = choices.below(4); refreshes > 0; --refreshes) {
            const size_t number = choices.below(std::size(names));
            if (refresh(shared.references()[number]))
                choices.tell(formatText("Who refers to it refreshes the %s", names[number]));
        }
        switch (choices.below(8)) {
        case 2: shared.goBack(choices); break;
        case 3:
            choices.tell("He builds his road");
            shared.job.rebuild();
            break;
        case 4:
            choices.tell("He refreshes while another drawing has the name of that with the lines");
            shared.refreshFromStranger();
            break;
        case 5:
            if (sheet) break; // it names the drawing as it was
            choices.tell("He closes his drawing and opens it again");
            shared.reopen();
            break;
        case 6:
            choices.tell("The file of the lines gets another name, and he refers to them there");
            shared.renameLines();
            break;
        case 7:
            if (sheet) break;
            choices.tell("All drawings move into another folder");
            shared.moveFolder();
            break;
        default: break;
        }
    }
    choices.tell("In the end he refreshes all and builds his road");
    // The references must be up to date before the rebuild, and both jobs rebuilt before they are
    // measured. A difference between them is returned first, and the third drawing is only looked
    // at when they agree.
    refreshAll(shared.references(), choices);
    job.rebuild();
    shared.job.rebuild();
    const std::string own = difference(job.measure(), shared.job.measure());
    if (!own.empty() || !sheet) return own;
    const std::string third = sheet->difference(choices);
    return third.empty() ? "" : "In the third drawing: " + third;
}
