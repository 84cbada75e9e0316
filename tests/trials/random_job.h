// A whole job on a random road: what is built along it, what somebody edits, and what comes of it.
#pragma once

#include "tests/trials/random_road.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

/// What there is of a job in its drawing, as numbers by name. Two that came about differently can be compared.
using Measures = std::map<std::string, std::vector<double>>;

/// What two jobs differ in by more than a millimetre; "": nothing.
std::string difference(const Measures& one, const Measures& other);

/// A drawing with a road that has a surface, solids that follow it, and earthworks between sample lines.
struct RandomJob {
    CxDbDatabase drawing;
    std::optional<RandomRoad> road;
    CxDbObjectId sampleLines; // their group

    explicit RandomJob(Choices& choices);
    /// The same job in a drawing of its own. Nobody is told of it again.
    RandomJob(const RandomJob& other);

    /// Builds what is out of date.
    void rebuild();
    Measures measure();

private:
    void build(Choices& choices);

    Choices::Numbers made_; // the choices that made it
};

/// A change of the lines and the ground that a road is built on.
struct LineEdit {
    std::string what;
    CxDbObjectId SampleRoad::*changed;
    std::function<void(const SampleRoad&)> apply;
};
/// Draws a change; the plainest one makes the road longer.
LineEdit anyLineEdit(Choices& choices);
