// What must hold at any time of a day.
#pragma once

#include "tests/days/screen.h"

#include <memory>
#include <optional>

/// A drawing in a file and back: nothing that is kept in memory only helps the copy.
std::unique_ptr<CxDbDatabase> throughFile(CxDbDatabase& drawing);

/// Looks at a drawing that was rebuilt, and marks what could not be built as left over.
Sight lookAtRebuilt(CxDbDatabase& drawing);

/// Remembers what drawings were like, and finds what cannot be.
class Judge {
public:
    /// Says what is wrong; "" when all is well:
    /// - Saved and opened the drawing is the same.
    /// - An audit finds no errors in it.
    /// - Where corridors say that they are up to date, a forced rebuild of everything gives the same.
    /// - Back at an earlier moment it is the drawing that it was.
    /// - Whatever looks otherwise than before is drawn anew.
    /// `back`: the number of commands that could be undone at the moment at which the drawing is again.
    /// `reads`: also compares what people read in the drawing, which takes as long as all the rest.
    std::string judge(CxDbDatabase& drawing, std::optional<size_t> back = {}, bool reads = false);
    /// Passes over a step. Each one is to be judged or passed over.
    void lookAway(CxDbDatabase& drawing);
    /// Forgets what could be redone after a number of commands, once another command has taken its place.
    void forgetBeyond(size_t commands) { past_.erase(past_.upper_bound(commands), past_.end()); }
    /// Forgets the past of a drawing that begins anew without undo.
    void forget() {
        past_.clear();
        screen_.clear();
    }

private:
    struct Moment {
        Sight now, rebuilt; // as it is, and what a forced rebuild gives
    };
    Screen screen_;
    std::map<size_t, Moment> past_; // by the number of commands that can be undone; also those that can be redone
};
