/*
 * Checks objects that stand for an object in another saved drawing. The fixture saves a source
 * drawing with a road and lets an alignment in a second drawing stand for it. The tests then
 * change, move, replace or delete the source file, ask for the state of the reference, and refresh
 * it. A changed file is reported first and taken over only by a refresh, and a reference whose
 * source is gone keeps its last geometry. Identity rests on more than file name and handle, which
 * several tests make coincide on purpose.
 */
#include "platform/entities/references.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/offset_alignment.h"
#include "platform/entities/entity.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/rx/events.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "tests/support/reopened.h"

#include <numbers>

namespace {

/// An alignment in a drawing that stands for one of another file.
struct References : testing::Test {
    const ScratchFolder folder;
    const RvcFilename file = folder / "Source.dwg";
    CxDbDatabase source, drawing;
    const CxDbObjectId road = source.add(std::make_unique<RvcDbAlignment>())->objectId();
    const CxDbObjectId reference = drawing.add(std::make_unique<RvcDbAlignment>())->objectId();

    References() {
        // The source has to be on disk before anything can stand for its road; an unsaved drawing
        // is refused.
        lengthen(100);
        const auto alignment = open<RvcDbAlignment>(reference, Access::write);
        alignment->setName("Here");
        EXPECT_TRUE(standFor(*alignment, road));
    }
    // Changes the road, saves the source and moves the file time forward, in that order, since
    // saving sets the time itself. The first save is dated one second ahead, the second two, so
    // each looks newer than the last. The open road is released before the save begins.
    void lengthen(double length) {
        open<RvcDbAlignment>(road, Access::write)->setPath(AlignmentPath{{0, 0}, 0, 0, {{length}}});
        EXPECT_EQ(source.save(file.text()), Crvx::eOk);
        // Files that are written within one tick of the clock look alike.
        std::filesystem::last_write_time(file.local(),
                                         std::filesystem::file_time_type::clock::now() + std::chrono::seconds(++saves));
    }
    SourceState state() { return sourceState(*open<CxDbObject>(reference, Access::read)); }
    double length() { return open<RvcDbAlignment>(reference, Access::read)->endStation(); }
    int saves = 0;
};

TEST_F(References, FollowTheirSource) {
    EXPECT_EQ(length(), 100);
    EXPECT_EQ(state(), SourceState::current);
    // False means that there was nothing to take over, not that something failed.
    EXPECT_FALSE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    lengthen(150);
    EXPECT_EQ(state(), SourceState::changed);
    // Asking for the state must not alter the reference; the new length arrives with the refresh.
    EXPECT_EQ(length(), 100);
    EXPECT_TRUE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    EXPECT_EQ(length(), 150);
    EXPECT_EQ(state(), SourceState::current);
    // The name given in this drawing survives a refresh.
    EXPECT_EQ(open<RvcDbAlignment>(reference, Access::read)->name(), "Here");

    std::filesystem::remove(file.local());
    EXPECT_EQ(state(), SourceState::missing);
    EXPECT_FALSE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    // A failed refresh leaves the last known geometry in place.
    EXPECT_EQ(length(), 150);
}

TEST_F(References, TellWhoIsBuiltOnThem) {
    // The edge covers its parent from start to end, and beside a straight parent it is equally
    // long. Its length of 150 shows that the refresh also reached what is built on the reference.
    const CxDbObjectId edge = createOffsetAlignment(
        {{}, {.parent = reference, .offset = 3, .range = {.fromParentStart = true, .toParentEnd = true}}}, &drawing);
    lengthen(150);
    EXPECT_TRUE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    EXPECT_NEAR(open<RvcDbAlignment>(edge, Access::read)->endStation(), 150, 1e-9);
}

/// Both run alike, though one was drawn the other way and then reversed.
TEST_F(References, TakeAnEdgeAlongThatStoodBesideThemBefore) {
    // Runs from (80, 0) west to the origin. Once reversed it runs east from the origin like the
    // road, but is 20 shorter.
    const CxDbObjectId own =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{80, 0}, std::numbers::pi, 0, {{80}}}))->objectId();
    open<RvcDbAlignment>(own, Access::write)->reverse();
    // Begins at station 20 and follows the parent to its end, on the right-hand side, at y = -3.
    const CxDbObjectId edge = createOffsetAlignment(
        {{}, {.parent = own, .offset = 3, .range = {.start = 20, .toParentEnd = true}}}, &drawing);
    ASSERT_TRUE(standFor(*open<CxDbObject>(own, Access::write), road));
    const auto beside = open<RvcDbAlignment>(edge, Access::read);
    EXPECT_LT(beside->pointAt(beside->startStation())->distanceTo({20, -3, 0}), 1e-6);
    // The end moves from 80 to 100 with the road, while the start stays at 20. A leftover of the
    // reversal would put the edge on the other side or measure it from the other end.
    EXPECT_LT(beside->pointAt(beside->endStation())->distanceTo({100, -3, 0}), 1e-6);
}

TEST_F(References, AreAsLongAsTheirSource) {
    setLinearUnit(drawing, unit::foot);
    // The file is untouched, but the lengths taken over no longer fit the unit of this drawing, so
    // a refresh is due: 100 m become about 328.08 ft.
    EXPECT_EQ(state(), SourceState::changed);
    EXPECT_TRUE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    EXPECT_NEAR(length(), 100 / 0.3048, 1e-9);
    EXPECT_EQ(state(), SourceState::current);
}

TEST_F(References, FindEachOtherInWhateverOrderTheyAreMade) {
    const CxDbObjectId other =
        source.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{5, 0}, 0, 0, {{80}}}))->objectId();
    // Station, elevation and, for the middle point, the length of its curve. All three are lengths
    // and must be converted.
    const std::vector<ProfilePoint> level{{0, 10}, {50, 12, 5}, {80, 11}};
    const CxDbObjectId profile = source.add(std::make_unique<RvcDbVAlignment>(other, level))->objectId();
    // Saves the source again, so that the file holds the new alignment and its profile.
    lengthen(100);
    setLinearUnit(drawing, unit::foot);
    const auto here = drawing.add(std::make_unique<RvcDbVAlignment>());
    ASSERT_TRUE(standFor(*here, profile));
    // The profile's alignment has no counterpart here yet. The link is made when one appears,
    // without another refresh of the profile.
    EXPECT_TRUE(here->alignmentId().isNull());
    const auto alignment = drawing.add(std::make_unique<RvcDbAlignment>());
    ASSERT_TRUE(standFor(*alignment, other));
    EXPECT_EQ(here->alignmentId(), alignment->objectId());
    EXPECT_NEAR(*here->elevationAt(80 / 0.3048), 11 / 0.3048, 1e-9);
    EXPECT_NEAR(here->points()[1].curveLength, 5 / 0.3048, 1e-9);
}

// Somebody else may save at any moment.
TEST_F(References, TakeOverOneStateWhileTheirFileIsSavedAgain) {
    // Saves the source with another length whenever an object is copied, which puts the save in
    // the middle of a refresh. It registers itself on construction and leaves on destruction, so
    // the inner block below limits its effect to one refresh.
    struct Colleague : CxRxEventReactor {
        References& test;
        explicit Colleague(References& test) : test(test) { CxRxEvent::host().add(this); }
        ~Colleague() override { CxRxEvent::host().remove(this); }
        void objectCopied(CxDbObject&, CxDbObject& copy) override {
            test.lengthen(200);
            // Halfway through, the copy must already know its source.
            EXPECT_NE(sourceState(copy), SourceState::missing);
        }
    };
    lengthen(150);
    {
        const Colleague colleague(*this);
        EXPECT_TRUE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    }
    // The geometry is that of the file as it was when the refresh began.
    EXPECT_EQ(length(), 150);
    // The recorded state must belong to the 150 that was read. Had the time of the newer file been
    // noted, the 200 would go unnoticed.
    EXPECT_EQ(state(), SourceState::changed);
}

TEST_F(References, MayBeChosenInADrawingThatIsSavedMeanwhile) {
    // An id from the source file as it was read before the next save.
    const CxDbObjectId chosen = sourceDrawing(file)->getCxDbObjectId(road.handle());
    const auto other = drawing.add(std::make_unique<RvcDbAlignment>());
    lengthen(150);
    EXPECT_TRUE(standFor(*other, chosen));
    // The newest saved state counts, not the one in which the road was chosen.
    EXPECT_EQ(other->endStation(), 150);
    EXPECT_EQ(sourceState(*other), SourceState::current);
}

TEST_F(References, DoNotTakeAnotherDrawingForTheirSource) {
    CxDbDatabase cleaned; // with another road under the handle
    open<RvcDbAlignment>(cleaned.add(std::make_unique<RvcDbAlignment>())->objectId(), Access::write)
        ->setPath(AlignmentPath{{0, 0}, 0, 0, {{20}}});
    // Makes sure that the handle really is in use in the other drawing; otherwise the test would
    // pass for the wrong reason.
    ASSERT_TRUE(cleaned.getCxDbObjectId(road.handle()).isAlive());
    ASSERT_EQ(cleaned.save(file.text()), Crvx::eOk);
    // Dated well after the fixture's saves, so that the file is seen as changed.
    std::filesystem::last_write_time(file.local(),
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(state(), SourceState::missing);
    EXPECT_FALSE(refreshFromSource(*open<CxDbObject>(reference, Access::write)));
    EXPECT_EQ(counterpart(reference, cleaned), CxDbObjectId());
    EXPECT_EQ(length(), 100);
}

TEST_F(References, DoNotTakeWhatIsNewInACopyForTheirSource) {
    CxDbDatabase copy;
    // Read before the next alignment is added, so the two drawings share a past and then part.
    ASSERT_EQ(copy.read(file.text()), Crvx::eOk);
    const CxDbObjectId added =
        source.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{50}}}))->objectId();
    lengthen(100);
    const auto other = drawing.add(std::make_unique<RvcDbAlignment>());
    ASSERT_TRUE(standFor(*other, added));
    // Made in the copy after the parting, so it is not the alignment added to the source, even if
    // the handles agree.
    copy.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{20}}}));
    ASSERT_EQ(copy.save(file.text()), Crvx::eOk);
    std::filesystem::last_write_time(file.local(),
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(state(), SourceState::current) << "both copies have it";
    EXPECT_EQ(sourceState(*other), SourceState::missing);
}

TEST_F(References, FollowOnlyTheirOwnSourceWhenFilesHaveMoved) {
    const ScratchFolder elsewhere;
    const auto moved = elsewhere.path() / "Source.dwg";
    ASSERT_EQ(drawing.save((elsewhere / "Site.dwg").text()), Crvx::eOk);
    std::filesystem::rename(file.local(), moved);
    // The old path is gone, but a file of the same name beside the saved drawing is found and
    // recognised as the source.
    EXPECT_EQ(state(), SourceState::current);

    CxDbDatabase other; // of the same name, with an alignment under the same handle
    open<RvcDbAlignment>(other.add(std::make_unique<RvcDbAlignment>())->objectId(), Access::write)->setName("Private");
    ASSERT_EQ(other.save((elsewhere / "Source.dwg").text()), Crvx::eOk);
    std::filesystem::last_write_time(moved, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    // Name, folder and handle all fit, yet the drawing is a different one and must not be taken.
    EXPECT_EQ(state(), SourceState::missing);
}

TEST_F(References, KnowTheirCounterparts) {
    EXPECT_EQ(counterpart(road, drawing), reference);
    EXPECT_EQ(counterpart(reference, source), road);
    // An object has no counterpart within its own drawing.
    EXPECT_EQ(counterpart(reference, drawing), CxDbObjectId());
    EXPECT_EQ(state(), SourceState::current);
    const auto again = reopened(drawing);
    // The link is stored with the drawing, so it survives writing and reading.
    EXPECT_TRUE(isReference(*open<CxDbObject>(again->getCxDbObjectId(reference.handle()), Access::read)));
    EXPECT_FALSE(isReference(*open<CxDbObject>(road, Access::read)));
}

TEST_F(References, NeedASavedDrawingAndTheSameClass) {
    CxDbDatabase unsaved;
    const CxDbObjectId other = unsaved.add(std::make_unique<RvcDbAlignment>())->objectId();
    const CxDbObjectId profile = source.add(std::make_unique<RvcDbVAlignment>())->objectId();
    const CxDbObjectId plain = drawing.add(std::make_unique<RvcDbAlignment>())->objectId();
    // In turn: from a drawing that was never saved, of another class, from the same drawing, and
    // null.
    for (const CxDbObjectId wrong : {other, profile, reference, CxDbObjectId()})
        EXPECT_FALSE(standFor(*open<CxDbObject>(plain, Access::write), wrong));
    // A refusal leaves the object an ordinary one.
    EXPECT_FALSE(isReference(*open<CxDbObject>(plain, Access::read)));
}

} // namespace
