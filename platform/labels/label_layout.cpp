#include "platform/labels/label_layout.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/display.h"
#include "platform/geometry/polygon.h"
#include "platform/geometry/whole_number.h"
#include "platform/host/gi/picture.h"

#include <algorithm>

namespace {

/// A label as it would be drawn by itself.
struct Standing {
    WaitingLabel label;
    Picture picture;
    std::string words; // empty: it shows no text
    TextBox box;       // around its texts
    double length = 0; // of the link that it names
    bool isDragged = false, isLeftOut = false;
    PlanVector aside;

    double height() const { return box.height.length(); }
    TextBox place() const { return box.moved(aside); }
};

/// What a label draws with its texts at a distance from their own places.
Picture pictureOf(const WaitingLabel& label, const TesStreamCxGi& out, double scale, const PlanVector& aside = {}) {
    Recording recording;
    const DrawContext context(recording);
    TesStreamCxGi stream(&context);
    stream.setEntity(out.entity());
    label.style->draw(stream, *label.labelled, scale, label.marker, {aside.x, aside.y, 0});
    return std::move(recording.picture);
}

/// The rectangle around all texts; it lies as the first one is read.
TextBox boxAround(std::span<const Primitive* const> texts) {
    const auto sideOf = [&](size_t corner) {
        return (texts[0]->points[corner].inPlan() - texts[0]->points[0].inPlan()).normalized(0);
    };
    const PlanVector along = sideOf(1), up = sideOf(2);
    PlanBox box; // as seen along the first text
    for (const Primitive* text : texts) {
        const CxGePoint2d corner = text->points[0].inPlan();
        const PlanVector width = text->points[1].inPlan() - corner, height = text->points[2].inPlan() - corner;
        for (const CxGePoint2d& each : TextBox{corner, width, height}.corners())
            box.add(CxGePoint2d{PlanVector{each.x, each.y}.dot(along), PlanVector{each.x, each.y}.dot(up)});
    }
    return {CxGePoint2d{} + along * box.low.x + up * box.low.y, along * (box.high.x - box.low.x),
            up * (box.high.y - box.low.y)};
}

Standing standingOf(WaitingLabel label, const TesStreamCxGi& out, double scale) {
    Standing standing{.label = std::move(label)};
    std::vector<const Primitive*> texts;
    standing.picture = pictureOf(standing.label, out, scale);
    for (const Primitive& drawn : standing.picture) {
        if (drawn.kind != Primitive::Kind::text || drawn.words.empty()) continue;
        standing.words += drawn.words + "\n";
        texts.push_back(&drawn);
    }
    if (!texts.empty()) standing.box = boxAround(texts);
    const RvcAttributeContext marker{.marker = standing.label.marker};
    standing.isDragged = valueOf(*standing.label.labelled, attr::isDragged, false, marker);
    const CxGePoint3d start = valueOf(*standing.label.labelled, attr::placedStart, CxGePoint3d(), marker);
    standing.length = start.planDistanceTo(valueOf(*standing.label.labelled, attr::placedEnd, start, marker));
    return standing;
}

/// Places labels in their order, as close to their own places as they can stand without touching.
void spreadSideways(std::vector<Standing*>& row) {
    std::ranges::stable_sort(row, {}, [](const Standing* each) { return each->box.middle().x; });
    struct Cluster {
        size_t first = 0, count = 0;
        double sum = 0; // of where each of them wants the first one to stand
        double place() const { return sum / double(count); }
    };
    std::vector<Cluster> clusters;
    std::vector<double> fromFirst; // distances if all stood side by side
    PlanBox before;
    for (size_t i = 0; i < row.size(); ++i) {
        const PlanBox box = PlanBox::around(row[i]->box.corners());
        const bool isBeside = i > 0 && box.low.y < before.high.y && before.low.y < box.high.y;
        constexpr double withGap = 1.7; // wider than within a label of several texts
        const double needed = isBeside ? (before.high.x - before.low.x + box.high.x - box.low.x) / 2 * withGap : 0;
        fromFirst.push_back(i == 0 ? 0 : fromFirst.back() + needed);
        clusters.push_back({i, 1, row[i]->box.middle().x - fromFirst[i]});
        while (clusters.size() > 1 && clusters.back().place() < clusters[clusters.size() - 2].place()) {
            const Cluster last = clusters.back();
            clusters.pop_back();
            clusters.back().count += last.count;
            clusters.back().sum += last.sum;
        }
        before = box;
    }
    for (const Cluster& cluster : clusters)
        for (size_t i = cluster.first; i < cluster.first + cluster.count; ++i)
            row[i]->aside.x = cluster.place() + fromFirst[i] - row[i]->box.middle().x;
}

/// Finds room for labels one by one.
class RoomSearch {
public:
    explicit RoomSearch(const LabelRoom& room) : room_(room) {}

    bool standsFree(const Standing& label) const { return isFree(label, {}); }

    /// Moves the label to the nearest room: along what it names, to the other side of that, or further away. False, and
    /// it stays: there is none.
    bool findRoom(Standing& label) const {
        const PlanVector along = label.box.width.normalized(0), up = label.box.height.normalized(0);
        const double width = label.box.width.length(), step = label.height() / 2;
        const auto slide = [&](double side, double furthest) {
            const int steps = wholeNumber(furthest / step, 0, 1000); // damaged texts may have any size
            for (int i = 0; i <= steps; ++i)
                for (const double sign : {1, -1})
                    if (take(label, up * side + along * (i * step * sign))) return true;
            return false;
        };
        if (!label.label.area.empty()) {
            for (const double part : {0.0, 0.25, -0.25, 0.5, -0.5})
                if (slide(part * label.height(), 3 * width)) return true;
            return false;
        }
        const CxGePoint3d own{label.box.middle().x, label.box.middle().y, 0};
        const CxGePoint2d middle =
            valueOf(*label.label.labelled, attr::labelPlace, own, {.marker = label.label.marker}).inPlan();
        const double otherSide = -2 * (label.box.middle() - middle).dot(up),
                     furthest = std::min(label.length, width) / 2;
        if (slide(0, furthest) || slide(otherSide, furthest)) return true;
        static const std::vector<PlanVector> places = placesAround();
        for (const bool leadMayCross : {false, true})
            for (const PlanVector& place : places) {
                const TextBox moved = label.box.moved(place * step);
                const CxGePoint2d foot = moved.corner + moved.width * 0.5;
                if ((leadMayCross || !room_.crossesText(middle, foot)) && take(label, place * step)) return true;
            }
        return false;
    }

private:
    /// Gives the places around a label, the nearest first; places above it come before those below.
    static std::vector<PlanVector> placesAround() {
        constexpr int reach = 16;
        std::vector<PlanVector> all;
        for (int x = -reach; x <= reach; ++x)
            for (int y = -reach; y <= reach; ++y)
                all.push_back({double(x), double(y)});
        std::ranges::stable_sort(all, {}, [](const PlanVector& at) {
            return PlanVector{at.x, at.y < 0 ? 2 * at.y : at.y}.length();
        });
        return all;
    }

    bool take(Standing& label, const PlanVector& aside) const {
        if (!isFree(label, aside)) return false;
        label.aside = aside;
        return true;
    }
    bool isFree(const Standing& label, const PlanVector& aside) const {
        const double air = label.height() / 12; // less than texts keep from the lines on which they stand
        const TextBox place = label.box.moved(aside).widened(air, air);
        const CxGePoint2dArray& area = label.label.area;
        const auto isInArea = [&](const CxGePoint2d& corner) { return RvcGeUtils::isInPolygon(corner, area); };
        return (area.empty() || std::ranges::all_of(place.corners(), isInArea)) && room_.isFree(place);
    }

    const LabelRoom& room_;
};

/// Whether the other label stands near this one on the same straight line.
bool isOnSameLine(const Standing& label, const Standing& other) {
    const PlanVector between = other.place().middle() - label.box.middle();
    return label.box.width.isParallelTo(other.box.width, 0.01) &&
           std::abs(between.dot(label.box.height.normalized(0))) < label.height() / 2 &&
           between.length() < 2 * label.box.width.length() + other.length / 2;
}

/// Whether the label names a link on which it hardly has room.
bool isOfShortLink(const Standing& label) { return label.length > 0 && 2 * label.length < label.box.width.length(); }

/// Puts the labels where their styles say. Of labels that say the same at the same place only one is left.
std::vector<Standing> standingLabels(std::vector<WaitingLabel> labels, const TesStreamCxGi& out, double scale) {
    std::vector<Standing> all;
    for (WaitingLabel& label : labels) {
        Standing standing = standingOf(std::move(label), out, scale);
        const auto isSame = [&](const Standing& other) {
            return !standing.words.empty() && standing.words == other.words &&
                   standing.box.middle().isEqualTo(other.box.middle(), standing.height() / 100);
        };
        if (std::ranges::none_of(all, isSame)) all.push_back(std::move(standing));
    }
    return all;
}

/// Lets those labels stay that stand free, then finds room for the others or leaves them out. `settle` notes what a
/// label takes.
template <class Settle>
void spreadAround(const std::vector<Standing*>& moving, const LabelRoom& room, const Settle& settle) {
    const RoomSearch search(room);
    std::vector<Standing*> settled, crowded;
    for (Standing* each : moving) {
        if (isOfShortLink(*each) || !search.standsFree(*each)) {
            crowded.push_back(each);
            continue;
        }
        settle(*each);
        settled.push_back(each);
    }
    for (Standing* each : crowded) {
        const auto isSaid = [&](const auto& beside) {
            return std::ranges::any_of(
                settled, [&](const Standing* other) { return other->words == each->words && beside(*each, *other); });
        };
        const auto anywhere = [](const auto&...) { return true; };
        each->isLeftOut = isSaid(isOnSameLine);
        if (!each->isLeftOut && !search.findRoom(*each) && !each->label.area.empty()) {
            each->isLeftOut = isSaid(anywhere);
            each->label.area.clear();
            search.findRoom(*each);
        }
        if (each->isLeftOut) continue;
        settle(*each);
        settled.push_back(each);
    }
}

} // namespace

std::vector<PlacedLabel> placeLabels(const TesStreamCxGi& out, std::vector<WaitingLabel> labels, double scale,
                                     GiveWay way, LabelRoom* room) {
    std::vector<Standing> all = standingLabels(std::move(labels), out, scale);
    const auto settle = [&](Standing& label) {
        if (!room) return;
        if (label.aside != PlanVector{}) label.picture = pictureOf(label.label, out, scale, label.aside);
        for (const Primitive& drawn : label.picture)
            if (drawn.kind == Primitive::Kind::polyline) room->addLine(drawn.points);
        if (!label.words.empty()) room->addText(label.place().widened(label.height() / 3, 0)); // as between words
    };
    std::vector<Standing*> moving;
    for (Standing& each : all)
        if (each.words.empty() || each.isDragged)
            settle(each);
        else
            moving.push_back(&each);

    if (way == GiveWay::sideways) {
        spreadSideways(moving);
        for (Standing* each : moving)
            settle(*each);
    } else
        spreadAround(moving, *room, settle);

    std::vector<PlacedLabel> placed;
    for (Standing& each : all)
        if (!each.isLeftOut) placed.push_back({std::move(each.label), {each.aside.x, each.aside.y, 0}});
    return placed;
}
