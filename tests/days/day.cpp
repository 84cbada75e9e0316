/*
 * Makes up random days of work on a drawing and plays them until the judge finds something wrong.
 * randomDay() draws the steps from a number; play() gives each step dice seeded from its own
 * choices, so what a step rolls does not hang on the rolls of steps before it. A kind below
 * allEdits().size() is an edit, and a higher one is that size plus a value of Otherwise, on which
 * randomDay(), nameOf() and play() must agree.
 */
#include "tests/days/day.h"

#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/text.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "tests/days/edits.h"
#include "tests/days/judge.h"
#include "tests/days/neighbour.h"
#include "tests/days/own_code.h"

namespace {

/// What is no edit of the drawing. They come as often as the edits together.
enum Otherwise { rebuild, undo, redo, text, reopen, newCode, lookAway, neighbour };
// In the order of Otherwise, as nameOf() takes the entry by its value.
constexpr const char* names[]{"Rebuild",
                              "Undo",
                              "Redo",
                              "Text drawn",
                              "Saved and opened",
                              "Code file replaced, rebuild",
                              "Nobody looks for a while",
                              "Neighbour's drawing changed"};
// A kind is drawn as often as it stands here, so rebuild has 4 chances in 15. Redo is missing
// because randomDay() adds it only after an undo.
constexpr size_t oftenness[]{rebuild, rebuild, rebuild, rebuild, undo,     undo,     undo,     undo,
                             text,    text,    reopen,  newCode, lookAway, lookAway, neighbour};

/// In which way somebody makes an edit.
enum class Way { outsideOfCommands, givenUp, withAnother, usual };
// Remainders 0 to 2 pick the three special ways and 3 to 5 the usual one, so about half the edits
// are usual. It rests on the step alone, since play() asks it as well as makeEdit() and both must
// get the same answer.
Way wayOf(const Step& step) { return static_cast<Way>(std::min<uint32_t>(step.choices % 6, 3)); }

std::string makeEdit(CxDbDatabase& drawing, const Step& step, Dice& dice, Judge& judge) {
    const auto make = [&](const Edit& edit) {
        std::string what;
        for (int tries = 0; tries < 4 && what.empty(); ++tries) // where it first looks there may be nothing to change
            what = edit.make(drawing, dice).what;
        return what;
    };
    const Edit& edit = allEdits()[step.kind];
    const Way way = wayOf(step);
    if (way == Way::outsideOfCommands) {
        const std::string what = make(edit);
        return what.empty() ? what : what + " (outside of any command)";
    }
    if (way == Way::givenUp) {
        const size_t before = drawing.undo().undoCount();
        std::string what;
        {
            const CommandScope command(drawing, "EDIT");
            // Nothing commits this transaction. It is declared after the command and so ends
            // before it, while the command is still open.
            const Transaction givenUp(drawing);
            what = make(edit);
        }
        // The end of the command may have brought something up to date.
        if (drawing.undo().undoCount() > before) judge.forgetBeyond(before);
        // Takes back what the command left on the undo list, so that the count is again what it
        // was before the edit.
        while (drawing.undo().undoCount() > before)
            drawing.undo().undo();
        return what.empty() ? what : what + " (given up)";
    }
    const CommandScope command(drawing, "EDIT");
    std::string what = make(edit);
    if (way == Way::withAnother) {
        const Edit& other = allEdits()[dice.below(allEdits().size())];
        what += std::string("; ") + other.what + ": " + make(other);
    }
    return what;
}

std::string rebuildSome(CxDbDatabase& drawing, Dice& dice) {
    const CommandScope command(drawing, "REBUILD");
    if (dice.oneIn(2)) {
        const bool force = dice.oneIn(4);
        rebuildCorridorsInDependencyOrder(drawing, force);
        return force ? "all, by force" : "all that is out of date";
    }
    const CxDbObjectIdArray all = RvcDbCorridor::getAllCorridorIds(&drawing);
    if (all.empty()) return "nothing";
    const auto corridor = open<RvcDbCorridor>(dice.oneOf(all), Access::write);
    const uint32_t baselines = corridor->baselineCount();
    // Also keeps the dice from being asked for a number below zero baselines; the test for regions
    // further down does the same.
    if (baselines == 0 || dice.oneIn(3)) {
        corridor->rebuildAll(dice.oneIn(4));
        return corridor->name();
    }
    const uint32_t baseline = dice.below(baselines);
    const std::string name = "baseline " + std::to_string(baseline + 1) + " of " + corridor->name();
    const uint32_t regions = corridor->regionCount(baseline).value_or(0);
    if (regions == 0 || dice.oneIn(3)) {
        corridor->rebuildBaseline(baseline);
        return name;
    }
    const uint32_t region = dice.below(regions);
    corridor->rebuildRegion(baseline, region, dice.oneIn(2));
    return "region " + std::to_string(region + 1) + " on " + name;
}

/// Plays back some commands; "" when there is none.
template <class Play> std::string playBack(size_t count, Play playOne) {
    // A result other than 0 ends the playing: if five undos are asked for and the third fails, the
    // answer is "2 commands".
    size_t done = 0;
    while (done < count && playOne() == 0)
        ++done;
    return done == 0 ? "" : std::to_string(done) + (done == 1 ? " command" : " commands");
}

} // namespace

// Several edits may share a name, so all their kinds are given. For an unknown name the list is
// empty, and randomDay() then favours none.
std::vector<size_t> editsNamed(std::string_view name) {
    std::vector<size_t> kinds;
    for (size_t i = 0; i < allEdits().size(); ++i)
        if (allEdits()[i].what == name) kinds.push_back(i);
    return kinds;
}

Day randomDay(uint32_t number, size_t length, const std::vector<size_t>& often) {
    // The product wraps around in 32 bits. The same number, length and favoured kinds give the
    // same day as long as the list of edits stays the same.
    Dice dice(number * 2654435761u + 1);
    Day day;
    const size_t edits = allEdits().size();
    while (day.size() < length) {
        const bool isUndone = !day.empty() && day.back().kind == edits + undo;
        // The cases are tried in turn. Without a redo, half the steps are no edits; the rest are
        // edits, half of them from the favoured kinds if there are some.
        const size_t kind = isUndone && dice.oneIn(3)         ? edits + redo
                            : dice.oneIn(2)                   ? edits + dice.oneOf(oftenness)
                            : !often.empty() && dice.oneIn(2) ? dice.oneOf(often)
                                                              : dice.below(edits);
        day.push_back({kind, static_cast<uint32_t>(dice.below(1 << 30)), day.size() + 1});
    }
    return day;
}

std::string nameOf(const Step& step) {
    const size_t edits = allEdits().size();
    return step.kind < edits ? allEdits()[step.kind].what : names[step.kind - edits];
}

// Gives what the judge found wrong, or "" when it found nothing. It owns the drawing, since
// reopening puts another in its place.
std::string play(const Day& day, std::unique_ptr<CxDbDatabase> drawing, const std::function<void(std::string)>& tell) {
    const OwnCode code;
    const Neighbour beside;
    Judge judge;
    auto working = std::make_unique<WorkingDatabase>(drawing.get());
    std::string wrong = judge.judge(*drawing);
    size_t unseen = 0; // how many steps nobody looks at
    for (const Step& step : day) {
        if (!wrong.empty()) break;
        tell("\n  " + nameOf(step));
        Dice dice(step.choices + 1);
        const size_t edits = allEdits().size();
        std::optional<size_t> back; // see Judge
        std::string what;
        if (step.kind < edits) {
            // Read before the edit, because makeEdit() brings the undo list back to this count.
            if (wayOf(step) == Way::givenUp) back = drawing->undo().undoCount();
            what = makeEdit(*drawing, step, dice, judge);
        } else if (step.kind == edits + rebuild) {
            what = rebuildSome(*drawing, dice);
        } else if (step.kind == edits + undo) {
            what = playBack(1 + dice.below(6), [&] { return drawing->undo().undo(); });
            back = drawing->undo().undoCount();
        } else if (step.kind == edits + redo) {
            what = playBack(1 + dice.below(3), [&] { return drawing->undo().redo(); });
            back = drawing->undo().undoCount();
        } else if (step.kind == edits + text) {
            const CommandScope command(*drawing, "TEXT");
            what = "Note";
            drawing->add(std::make_unique<CxDbMText>())->contents = what;
        } else if (step.kind == edits + newCode) {
            what = dice.oneIn(3) ? OwnCode::takeAway() : OwnCode::replace();
            judge.forget(); // no undo brings the old file back
            const CommandScope command(*drawing, "REBUILD");
            rebuildCorridorsInDependencyOrder(*drawing, false);
        } else if (step.kind == edits + neighbour) {
            what = Neighbour::change();
            judge.forget(); // no undo brings the old file back
            const CommandScope command(*drawing, "RELOAD");
            for (const CxDbObjectId block : attachedDrawings(*drawing))
                reloadDrawing(block);
        } else if (step.kind == edits + lookAway) {
            unseen = 1 + dice.below(4);
            continue;
        } else {
            auto opened = throughFile(*drawing);
            // The working database was set up with a pointer to the old drawing, so it must go
            // before the assignment destroys that drawing.
            working.reset();
            drawing = std::move(opened);
            working = std::make_unique<WorkingDatabase>(drawing.get());
            judge.forget();
            what = "once";
        }
        if (!what.empty()) tell(": " + what);
        // After a roll of 2, the next two steps go to lookAway() and the third is judged. The last
        // step of the day is judged here even if the count has not run out.
        if (unseen > 0 && &step != &day.back()) {
            --unseen;
            judge.lookAway(*drawing);
            continue;
        }
        // Who says that nothing was done may have changed something.
        wrong = judge.judge(*drawing, back, &step == &day.back());
    }
    return wrong;
}
