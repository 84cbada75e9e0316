#include "platform/base/label_layout.h"

#include "platform/base/attribute_ids.h"
#include "platform/framework/display.h"
#include "platform/host/ge/extents.h"
#include "platform/host/gi/picture.h"

#include <algorithm>

namespace {

/// A label as it would be drawn by itself.
struct Standing {
    const WaitingLabel* label = nullptr;
    std::string words;
    CxDbExtents box; // of its texts
    bool isDragged = false;
    CxGeVector3d aside;

    double width() const { return box.maxPoint().x - box.minPoint().x; }
    double height() const { return box.maxPoint().y - box.minPoint().y; }
};

bool overlap(const CxDbExtents& a, const CxDbExtents& b) {
    const CxGePoint3d lowA = a.minPoint(), highA = a.maxPoint(), lowB = b.minPoint(), highB = b.maxPoint();
    return lowA.x < highB.x && lowB.x < highA.x && lowA.y < highB.y && lowB.y < highA.y;
}

CxDbExtents moved(const CxDbExtents& box, const CxGeVector3d& by) { return {box.minPoint() + by, box.maxPoint() + by}; }

/// Measures a label as it would be drawn by itself. Empty words: it shows no text.
Standing standingOf(const WaitingLabel& label, TesStreamCxGi& out, double scale) {
    Recording recording;
    const DrawContext context(recording);
    TesStreamCxGi stream(&context);
    stream.setEntity(out.entity());
    label.style->draw(stream, *label.labelled, scale, label.marker);
    Standing standing{.label = &label};
    for (const Primitive& drawn : recording.picture) {
        if (drawn.kind != Primitive::Kind::text || drawn.words.empty()) continue;
        standing.words += drawn.words + "\n";
        const CxGePoint3d &corner = drawn.points[0], &right = drawn.points[1], &above = drawn.points[2];
        for (const CxGePoint3d& point : {corner, right, above, right + (above - corner)})
            standing.box.addPoint(point);
    }
    standing.isDragged = valueOf(*label.labelled, attr::isDragged, false, {.marker = label.marker});
    return standing;
}

/// Moves the labels of a row apart: in their order, as close to their own places as they can stand without touching.
void spreadSideways(std::vector<Standing*>& row) {
    std::ranges::stable_sort(row, {}, [](const Standing* each) { return each->box.centre().x; });
    struct Cluster {
        size_t first = 0, count = 0;
        double sum = 0; // of where each of them wants the first one to stand
        double place() const { return sum / double(count); }
    };
    std::vector<Cluster> clusters;
    std::vector<double> fromFirst; // distances if all stood side by side
    for (size_t i = 0; i < row.size(); ++i) {
        const bool isBeside = i > 0 && row[i]->box.minPoint().y < row[i - 1]->box.maxPoint().y &&
                              row[i - 1]->box.minPoint().y < row[i]->box.maxPoint().y;
        constexpr double withGap = 1.1;
        const double needed = isBeside ? (row[i - 1]->width() + row[i]->width()) / 2 * withGap : 0;
        fromFirst.push_back(i == 0 ? 0 : fromFirst.back() + needed);
        clusters.push_back({i, 1, row[i]->box.centre().x - fromFirst[i]});
        while (clusters.size() > 1 && clusters.back().place() < clusters[clusters.size() - 2].place()) {
            const Cluster last = clusters.back();
            clusters.pop_back();
            clusters.back().count += last.count;
            clusters.back().sum += last.sum;
        }
    }
    for (const Cluster& cluster : clusters)
        for (size_t i = cluster.first; i < cluster.first + cluster.count; ++i)
            row[i]->aside.x = cluster.place() + fromFirst[i] - row[i]->box.centre().x;
}

void stackUpwards(std::vector<Standing*>& row) {
    std::vector<CxDbExtents> taken;
    for (Standing* each : row) {
        CxDbExtents withGap = each->box;
        withGap.expandBy({each->height() / 5, each->height() / 8, 0});
        const auto isTaken = [&](const CxDbExtents& other) { return overlap(moved(withGap, each->aside), other); };
        while (std::ranges::any_of(taken, isTaken))
            each->aside.y += each->height() / 2;
        taken.push_back(moved(each->box, each->aside));
    }
}

} // namespace

void drawApart(TesStreamCxGi& out, const std::vector<WaitingLabel>& labels, double scale, GiveWay way) {
    std::vector<Standing> all;
    for (const WaitingLabel& label : labels) {
        Standing standing = standingOf(label, out, scale);
        const auto isSame = [&](const Standing& other) {
            return !standing.words.empty() && standing.words == other.words &&
                   standing.box.centre().isEqualTo(other.box.centre(), standing.height() / 100);
        };
        if (std::ranges::none_of(all, isSame)) all.push_back(std::move(standing));
    }
    std::vector<Standing*> row;
    for (Standing& each : all)
        if (!each.words.empty() && !each.isDragged) row.push_back(&each);
    if (way == GiveWay::sideways)
        spreadSideways(row);
    else
        stackUpwards(row);
    for (const Standing& each : all)
        each.label->style->draw(out, *each.label->labelled, scale, each.label->marker, each.aside);
}
