// Revisions: how everything that is built knows whether it is up to date.
//
// What something is built from has a revision, a number that stands for its present content. Whoever changes an input
// calls `change`, and it has a number that nothing has had before. Undo files the number with the content: the old
// content has its old number again.
//
// What is built notes the revision of its inputs at that time, and is up to date while they still have it. So an edit
// that is undone before anything was built leaves nothing to do, one that is undone later does, and its redo may bring
// back just what is there. Nobody ever sets a mark that somebody else has to clear.
//
// A BuildRecord holds both ends for one thing that is built. In a corridor every region has one for its
// cross-sections; its baseline and the corridor have one each for what concerns all their regions, and their states
// include those of their parts. Feature lines note the results that they were formed from
// (CorridorBaseline::linesBuiltFrom), and a baseline notes the results that it has ended at corners
// (CorridorBaseline::cornersBuiltFrom). To add derived data, note the revisions of what it is made from, compare them
// in RvcImpCorridor::buildState, and make it anew in RvcImpCorridor::rebuildAll.
#pragma once

#include <cstdint>

class FieldList;

class Revision {
public:
    void change();
    uint64_t number() const { return number_; }
    bool operator==(const Revision&) const = default;
    void fields(FieldList& file);

private:
    uint64_t number_ = 0;
};

/// How much has to be built again: of a corridor, of a baseline or of a region.
enum class BuildState : uint32_t {
    upToDate = 0,
    partly = 1, // a corridor: some baselines; a baseline: the regions that are not up to date
    outOfDate = 2,
};

class BuildRecord {
public:
    BuildState state() const;
    bool isOutOfDate() const { return inputs_ != builtFrom_; }

    /// Notes that an input has changed, and how much is to be built again on account of that.
    void inputChanged(BuildState extent = BuildState::outOfDate);
    /// Whether a comparison with the inputs may say what state this is: nothing but earlier comparisons has changed it.
    bool canCompare() const { return !isOutOfDate() || inputs_ == foundOther_; }
    /// Notes whether a comparison has found other inputs than those of the last build, where nobody records their
    /// changes for undo. When a later one finds the old ones again, all is as it was before.
    void compared(bool areOther, BuildState extent = BuildState::outOfDate);
    /// Notes that a user has changed the result: it is as up to date as before, but what is made from it is not.
    void resultEdited();
    /// Notes that the result was built from its present inputs.
    void built();
    /// Lets the result count as up to date, although nothing was built.
    void settle();
    /// Notes that the results mix several builds and have to be built again, whatever their inputs are.
    void spoil();
    /// Takes over the state that a file gives.
    void setState(BuildState state);

    /// The number of the last build; each build has another one.
    const Revision& lastBuild() const { return build_; }
    /// The number of the present inputs.
    const Revision& inputs() const { return inputs_.all; }
    /// The number of the present result; what is made from the result notes it.
    uint64_t resultRevision() const;

    /// Files the whole record together with the results.
    void fields(FieldList& file);
    /// Files the inputs, not the results: undo does not bring back results that were built over since.
    void fileForUndo(FieldList& file);

private:
    struct Inputs {
        Revision all;       // of all changes
        Revision extensive; // of those that leave nothing up to date: undo of others does not do so either

        void change(BuildState extent);
        bool operator==(const Inputs&) const = default;
        void fields(FieldList& file);
    };
    /// The inputs without what a comparison has found: undo knows nothing of that.
    const Inputs& recordedInputs() const { return inputs_ == foundOther_ ? beforeThat_ : inputs_; }

    Inputs inputs_, builtFrom_;
    Revision build_;                 // of the last build. Undo never changes it, unless it brings the results back too
    Inputs foundOther_, beforeThat_; // the inputs since a comparison has found others, and until then
};

/// Combines two revisions into one number; their order counts.
uint64_t combinedRevision(uint64_t first, uint64_t second);
