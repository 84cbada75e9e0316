/*
 * Tells by comparing numbers whether a result is up to date. Each change draws a new number from
 * one counter for the whole process; a build copies the numbers of the inputs, and the state
 * follows from whether both still agree. Differences found by comparison are kept apart from
 * recorded changes, so that they can be taken back and stay out of undo.
 */
#include "roadway/common/revision.h"

#include "platform/host/db/field_list.h"

#include <atomic>

void Revision::change() {
    static std::atomic<uint64_t> last = 0; // of all objects: copies must not meet again by chance
    number_ = ++last;
}

void Revision::fields(FieldList& file) { file.value(number_); }

void BuildRecord::Inputs::change(BuildState extent) {
    all.change();
    // Both numbers are then the same; a partial change leaves this one alone, by which `state`
    // tells the two apart.
    if (extent == BuildState::outOfDate) extensive = all;
}

void BuildRecord::Inputs::fields(FieldList& file) {
    all.fields(file);
    extensive.fields(file);
}

BuildState BuildRecord::state() const {
    if (!isOutOfDate()) return BuildState::upToDate;
    return inputs_.extensive == builtFrom_.extensive ? BuildState::partly : BuildState::outOfDate;
}

void BuildRecord::inputChanged(BuildState extent) { inputs_.change(extent); }

void BuildRecord::compared(bool areOther, BuildState extent) {
    if (areOther == isOutOfDate()) return;
    if (!areOther) {
        inputs_ = beforeThat_;
        return;
    }
    // The order matters: the old inputs are saved before the change, and the new ones noted after
    // it, for `recordedInputs` to recognise.
    beforeThat_ = inputs_;
    inputChanged(extent);
    foundOther_ = inputs_;
}

void BuildRecord::settle() {
    inputs_ = recordedInputs();
    builtFrom_ = inputs_;
}

void BuildRecord::resultEdited() {
    if (isOutOfDate()) return inputs_.change(BuildState::partly); // no more is to be built than before
    // The change gives `resultRevision` a new number, and settling at once keeps the result up to
    // date.
    inputs_.change(BuildState::outOfDate);
    settle();
}

void BuildRecord::built() {
    build_.change();
    settle();
}

void BuildRecord::spoil() {
    build_.change();
    // No inputs have this new number, so not even undoing them makes the results count as up to
    // date.
    builtFrom_.change(BuildState::outOfDate);
}

void BuildRecord::setState(BuildState state) {
    settle();
    if (state != BuildState::upToDate) inputChanged(state);
}

uint64_t BuildRecord::resultRevision() const { return combinedRevision(build_.number(), inputs_.all.number()); }

void BuildRecord::fields(FieldList& file) {
    inputs_.fields(file);
    builtFrom_.fields(file);
    build_.fields(file);
}

void BuildRecord::fileForUndo(FieldList& file) {
    BuildRecord then = *this;
    then.inputs_ = recordedInputs(); // the next comparison finds the others by itself
    then.fields(file);
    if (!file.reading()) return;
    inputs_ = then.inputs_;
    // After another build the present results were not made from the old inputs, so their own note
    // stays.
    if (build_ == then.build_) builtFrom_ = then.builtFrom_;
}

uint64_t combinedRevision(uint64_t first, uint64_t second) {
    uint64_t both = (first ^ 0x9E3779B97F4A7C15) * 0xBF58476D1CE4E5B9 + second;
    both = (both ^ (both >> 31)) * 0x94D049BB133111EB;
    return both ^ (both >> 29);
}
