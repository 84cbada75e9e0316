// A whole job on a random road: what is built along it, what somebody edits, and what comes of it.
#pragma once

#include "roadway/solids/solid_generation.h"
#include "tests/trials/random_road.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class RvcDbCorridor;

/// What there is of a job in its drawing, as numbers by name. Two that came about differently can be compared.
using Measures = std::map<std::string, std::vector<double>>;

/// What two jobs differ in by more than a length, and a share for volumes, which are sums of many; "": nothing.
std::string difference(const Measures& one, const Measures& other, double length = 0.001, double share = 1e-5);

/// Adds the sections, the lines and the surfaces of a corridor.
void measureRoad(const RvcDbCorridor& corridor, Measures& measures);
/// Adds the earthworks between sample lines.
void measureEarthwork(CxDbObjectId sampleLines, Measures& measures);
/// The solids that a stretch of the first baseline gives.
std::vector<GeneratedSolid> solidsBetween(const RvcDbCorridor& corridor, const StationSpan& stretch);
/// Makes a group of sample lines compute the earthworks between the ground and the first surface of a corridor.
void addEarthwork(CxDbObjectId sampleLines, CxDbObjectId ground, CxDbObjectId corridor);

/// A drawing with a road that has a surface, solids that follow it, and earthworks between sample lines.
struct RandomJob {
    std::unique_ptr<CxDbDatabase> file = std::make_unique<CxDbDatabase>();
    CxDbDatabase& drawing() const { return *file; }
    std::optional<RandomRoad> road;
    CxDbObjectId sampleLines; // their group

    explicit RandomJob(Choices& choices, const RandomRoad::Kind& kind = {});
    /// Makes the same job in a drawing of its own. It is not told once more.
    RandomJob(const RandomJob& other);

    /// Saves the drawing, closes it and opens it again.
    void reopen();
    /// Closes the drawing and takes a copy that somebody has opened in its place.
    void goOnIn(std::unique_ptr<CxDbDatabase> copy);
    /// Builds what is out of date.
    void rebuild();
    Measures measure();

private:
    void build(Choices& choices);

    RandomRoad::Kind kind_;
    Choices::Numbers made_; // the choices that made it
};

/// A change of the lines and the ground that a road is built on.
struct LineEdit {
    std::string what;
    CxDbObjectId SampleRoad::*changed;
    /// Whether the road lies beside its old place, or runs the other way. Who takes over one of these together with
    /// other changes cannot tell what became of each place.
    bool movesRoad = false;
    /// Applies it to lines and ground of a drawing in which a metre has so many units.
    std::function<void(const SampleRoad&, double metre)> apply;
};
/// Draws a change; the plainest one makes the road longer.
LineEdit anyLineEdit(Choices& choices);
