#include "platform/geometry/crossings.h"

#include "platform/geometry/conic.h"
#include "platform/geometry/path_boxes.h"

#include <algorithm>

namespace {

using View = std::optional<CxGeMatrix3d>;

std::optional<Conic> conicOf(const CurvePiece& piece) {
    if (const auto* arc = std::get_if<CxGeCircArc3d>(&piece)) return Conic(*arc);
    if (const auto* arc = std::get_if<EllipseArc>(&piece)) return Conic(*arc);
    return {};
}

/// How a piece of a path appears in the view. An arc that is seen from its edge appears as several lines.
struct Image {
    CurvePiece piece;
    CxDbExtents box;
    size_t source;
    double fromShare = 0, toShare = 1; // of the source
};

/// A path with its prolongations, as the view shows it.
class Track {
public:
    Track(const ReachingPath& reaching, const View& view)
        : path_(reaching.path),
          view_(view),
          isRing_(isClosed(reaching.path)) {
        if (path_.empty() || isRing_) return;
        beginsBefore_ = reaching.beyondStart;
        if (beginsBefore_) prolong(path_.front(), 0, -1);
        if (reaching.beyondEnd) prolong(path_.back(), 1, 1);
    }

    bool isRing() const { return isRing_; }
    size_t size() const { return path_.size() + prolongations_.size(); }

    void appendImages(size_t source, std::vector<Image>& images) const {
        const CurvePiece& piece = sourceAt(source);
        if (!view_) {
            images.push_back({piece, extentsOf(piece), source});
            return;
        }
        const CurvePath seen = transformed({piece}, *view_);
        std::vector<double> shares{0, 1};
        if (seen.size() > 1) {
            const Conic conic = *conicOf(piece);
            shares = Conic(*view_ * conic.centre, *view_ * conic.u, *view_ * conic.v, conic.from, conic.sweep)
                         .turningShares();
        }
        for (size_t i = 0; i < seen.size(); ++i)
            images.push_back({seen[i], extentsOf(seen[i]), source, shares[i], shares[i + 1]});
    }

    CxGePoint3d pointAt(const Image& image, double share) const {
        return ::pointAt(sourceAt(image.source), sourceShare(image, share));
    }

protected:
    const CurvePiece& sourceAt(size_t source) const {
        return source < path_.size() ? path_[source] : prolongations_[source - path_.size()];
    }

    double sourceShare(const Image& image, double share) const {
        const CurvePiece& source = sourceAt(image.source);
        if (source.index() == image.piece.index() || !std::holds_alternative<LineSegment>(image.piece)) return share;
        // An arc from its edge moves along the line steadily, but not evenly.
        const CxGePoint3d start = ::pointAt(image.piece, 0);
        const CxGeVector3d along = derivativeAt(image.piece, 0);
        const double wanted = share * along.dot(along);
        double low = image.fromShare, high = image.toShare;
        for (int step = 0; step < 60; ++step) {
            const double middle = (low + high) / 2;
            ((*view_ * ::pointAt(source, middle) - start).dot(along) < wanted ? low : high) = middle;
        }
        return (low + high) / 2;
    }

    bool isBeforeStart(size_t source) const { return beginsBefore_ && source == path_.size(); }

    const CurvePath& path_;
    CurvePath prolongations_; // both begin at the path

private:
    void prolong(const CurvePiece& piece, double share, int direction) {
        const CxGePoint3d end = ::pointAt(piece, share);
        const CxGeVector3d away = derivativeAt(piece, share).normalized(0) * direction;
        prolongations_.push_back(LineSegment{end, end + away * farAway});
    }

    const View& view_;
    bool isRing_, beginsBefore_ = false;
};

/// A track measured along its length; what lies before its start has negative lengths.
class MeasuredTrack : public Track {
public:
    MeasuredTrack(const ReachingPath& reaching, const View& view) : Track(reaching, view) {
        for (const auto& piece : path_) {
            starts_.push_back(length_);
            length_ += lengthOf(piece);
        }
    }

    double length() const { return length_; }
    double lengthAt(const Image& image, double share) const {
        const double covered = lengthOf(sourceAt(image.source), 0, sourceShare(image, share));
        if (isBeforeStart(image.source)) return -covered;
        return (image.source < starts_.size() ? starts_[image.source] : length_) + covered;
    }

private:
    std::vector<double> starts_;
    double length_ = 0;
};

/// The places at which two pieces may cross inside; what lies off either is sorted out later.
class Candidates {
public:
    CxGePoint3dArray points;

    void find(const CurvePiece& a, const CurvePiece& b) {
        points.clear();
        const auto first = conicOf(a), second = conicOf(b);
        if (first && second) // the smaller one in the equation of the larger one: the other way round digits are lost
            first->u.dot(first->u) + first->v.dot(first->v) < second->u.dot(second->u) + second->v.dot(second->v)
                ? ofConics(*first, *second)
                : ofConics(*second, *first);
        else if (first)
            ofLineAndConic(std::get<LineSegment>(b), *first);
        else if (second)
            ofLineAndConic(std::get<LineSegment>(a), *second);
        else
            ofLines(std::get<LineSegment>(a), std::get<LineSegment>(b));
    }

private:
    static constexpr double parallel = 1e-9;

    void ofLines(const LineSegment& a, const LineSegment& b) {
        const CxGeVector3d u = a.end - a.start, v = b.end - b.start, normal = u.cross(v);
        const double size = normal.dot(normal);
        if (size == 0) return;
        const double share = (b.start - a.start).cross(v).dot(normal) / size;
        if (share >= 0 && share <= 1) points.push_back(a.start + u * share);
    }

    void ofLineAndConic(const LineSegment& line, const Conic& conic) {
        const CxGeVector3d along = line.end - line.start, normal = conic.normal();
        const double approach = along.dot(normal);
        if (std::abs(approach) > parallel * along.length()) {
            points.push_back(line.start + along * ((conic.centre - line.start).dot(normal) / approach));
            return;
        }
        // In its own axes the conic is the unit circle.
        const CxGeMatrix3d axes = toAxes(conic);
        const CxGePoint3d start = axes * line.start;
        const CxGeVector3d step = axes * along;
        const double a = step.x * step.x + step.y * step.y, b = start.x * step.x + start.y * step.y;
        if (a == 0) return;
        const double nearest = -b / a;
        const double x = start.x + nearest * step.x, y = start.y + nearest * step.y;
        points.push_back(line.start + along * nearest);
        if (const double rest = 1 - x * x - y * y; rest > 0)
            for (const double side : {-1, 1})
                points.push_back(line.start + along * (nearest + side * std::sqrt(rest / a)));
    }

    void ofConics(const Conic& a, const Conic& b) {
        const CxGeVector3d normal = b.normal();
        TrigPolynomial equation;
        if (a.normal().isParallelTo(normal, parallel)) {
            const CxGeMatrix3d axes = toAxes(b);
            const CxGePoint3d c = axes * a.centre;
            const CxGeVector3d u = axes * a.u, v = axes * a.v;
            const double uu = u.x * u.x + u.y * u.y, vv = v.x * v.x + v.y * v.y;
            equation = {c.x * c.x + c.y * c.y + (uu + vv) / 2 - 1, 2 * (c.x * u.x + c.y * u.y),
                        2 * (c.x * v.x + c.y * v.y), (uu - vv) / 2, u.x * v.x + u.y * v.y};
            for (const double angle : equation.derivative().roots(a.from, a.from + a.sweep))
                points.push_back(a.at(angle));
        } else {
            equation = {(a.centre - b.centre).dot(normal), a.u.dot(normal), a.v.dot(normal)};
        }
        for (const double angle : equation.roots(a.from, a.from + a.sweep))
            points.push_back(a.at(angle));
    }

    static CxGeMatrix3d toAxes(const Conic& conic) {
        return CxGeMatrix3d::fromCoordSystem({conic.centre, conic.u, conic.v, conic.normal()})
            .inverse()
            .value_or(CxGeMatrix3d());
    }
};

/// What two pieces share: a point, or a stretch from its first to its last place on each.
struct Contact {
    double fromA, toA, fromB, toB;
};

class ContactFinder {
public:
    const std::vector<Contact>& find(const CurvePiece& a, const CurvePiece& b, double tolerance) {
        places_.clear();
        contacts_.clear();
        for (const double share : {0.0, 1.0}) {
            const CxGePoint3d onA = pointAt(a, share), onB = pointAt(b, share);
            if (const auto other = shareOf(b, onA, tolerance)) places_.push_back({share, *other, onA, true});
            if (const auto other = shareOf(a, onB, tolerance)) places_.push_back({*other, share, onB, true});
        }
        candidates_.find(a, b);
        for (const auto& point : candidates_.points) {
            const auto onA = shareOf(a, point, tolerance), onB = shareOf(b, point, tolerance);
            if (onA && onB) places_.push_back({*onA, *onB, point, false});
        }
        std::ranges::sort(places_, {}, &Place::onA);
        for (size_t i = 0; i < places_.size();) {
            Place first = places_[i], last = first;
            bool isStretch = false;
            for (++i; i < places_.size(); ++i) {
                const Place& next = places_[i];
                const bool isSame = next.point.isEqualTo(last.point, 2 * tolerance);
                if (!isSame && !runTogether(a, b, last.onA, next.onA, tolerance)) break;
                if (isSame && !next.isEnd) continue;
                // Two places at ends of the pieces bound a common stretch. Where the pieces only touch, an end counts
                // rather than the places beside it.
                if (isStretch || (last.isEnd && next.isEnd && !isSame)) {
                    isStretch = true;
                    if (next.isEnd) last = next;
                } else if (!last.isEnd) {
                    first = last = next;
                }
            }
            contacts_.push_back({first.onA, last.onA, first.onB, last.onB});
        }
        return contacts_;
    }

private:
    struct Place {
        double onA, onB;
        CxGePoint3d point;
        bool isEnd; // of either piece
    };

    static bool runTogether(const CurvePiece& a, const CurvePiece& b, double from, double to, double tolerance) {
        for (const double share : {0.5, 0.25, 0.75})
            if (!shareOf(b, pointAt(a, from + (to - from) * share), tolerance)) return false;
        return true;
    }

    Candidates candidates_;
    std::vector<Place> places_;
    std::vector<Contact> contacts_;
};

/// The transform into a view along the normal of a plane.
CxGeMatrix3d viewAlong(const CxGeVector3d& normal) {
    CxGeMatrix3d view;
    if (normal.x != 0 || normal.y != 0) {
        const CxGeVector3d x = normal.perpVector().normalized(0), y = normal.cross(x).normalized(0);
        const auto turned = CxGeMatrix3d::fromCoordSystem({{}, x, y, normal.normalized(0)}).inverse();
        view = turned.value_or(view);
    }
    for (int column = 0; column < 4; ++column)
        view(2, column) = 0;
    return view;
}

double largest(const CxDbExtents& box, double CxGePoint3d::*axis) {
    return std::max(std::abs(box.minPoint().*axis), std::abs(box.maxPoint().*axis));
}

/// The tolerance for coordinates as large as both boxes have; none when the boxes lie apart.
std::optional<double> toleranceWhereTheyMeet(const CxDbExtents& a, const CxDbExtents& b) {
    double coordinate = 0;
    for (const auto axis : {&CxGePoint3d::x, &CxGePoint3d::y, &CxGePoint3d::z})
        coordinate = std::max(coordinate, std::min(largest(a, axis), largest(b, axis)));
    const double tolerance = pointTolerance(coordinate);
    for (const auto axis : {&CxGePoint3d::x, &CxGePoint3d::y, &CxGePoint3d::z})
        if (a.minPoint().*axis > b.maxPoint().*axis + tolerance || b.minPoint().*axis > a.maxPoint().*axis + tolerance)
            return {};
    return tolerance;
}

/// Finds the images that may meet another one, by their boxes.
class ImageFinder {
public:
    explicit ImageFinder(const std::vector<Image>& images) : images_(images), boxes_(boxesOf(images)) {}

    template <class Visit> void visitNear(const Image& image, Visit visit) const {
        PlanBox box = PlanBox::around(image.box);
        double coordinate = 0;
        for (const auto axis : {&CxGePoint3d::x, &CxGePoint3d::y, &CxGePoint3d::z})
            coordinate = std::max(coordinate, largest(image.box, axis));
        box.expandBy(pointTolerance(coordinate));
        for (const size_t i : boxesTouching(boxes_, box))
            visit(images_[i]);
    }

private:
    static std::vector<PlanBox> boxesOf(const std::vector<Image>& images) {
        std::vector<PlanBox> boxes;
        for (const Image& image : images)
            boxes.push_back(PlanBox::around(image.box));
        return boxes;
    }

    const std::vector<Image>& images_;
    PlanBoxTree boxes_;
};

struct HitEnd {
    CxGePoint3d point; // on the subject
    double length;     // along the argument
};

/// A stretch of the argument, from its first to its last place on the subject, or one point of it.
struct Hit {
    HitEnd first, last;
    double tolerance;
    bool isPoint() const { return first.point.isEqualTo(last.point, 2 * tolerance); }
};

/// Joins what pieces that follow each other found at their joint. Where the subject passes over itself, the places
/// above each other stay apart.
std::vector<Hit> joined(std::vector<Hit> hits) {
    std::ranges::sort(hits, {}, [](const Hit& hit) { return hit.first.length; });
    std::vector<Hit> result;
    for (const Hit& hit : hits) {
        const double slack = 4 * std::max(hit.tolerance, pointTolerance(hit.first.length));
        const auto before = std::ranges::find_if(result.rbegin(), result.rend(), [&](const Hit& other) {
            return hit.first.length <= other.last.length + slack &&
                   (!other.isPoint() || hit.first.point.isEqualTo(other.last.point, slack));
        });
        if (before == result.rend())
            result.push_back(hit);
        else if (hit.last.length > before->last.length)
            before->last = hit.last;
    }
    return result;
}

} // namespace

CxGePoint3dArray crossings(const ReachingPath& subject, const ReachingPath& argument,
                           const std::optional<Plane>& projection) {
    const View view = projection ? View(viewAlong(projection->normal)) : View();
    const Track on(subject, view);
    const MeasuredTrack along(argument, view);
    std::vector<Image> subjectImages, argumentImages;
    for (size_t i = 0; i < along.size(); ++i)
        along.appendImages(i, argumentImages);

    std::vector<Hit> hits;
    ContactFinder finder;
    const ImageFinder others(argumentImages);
    for (size_t i = 0; i < on.size(); ++i) {
        subjectImages.clear();
        on.appendImages(i, subjectImages);
        for (const auto& a : subjectImages)
            others.visitNear(a, [&](const Image& b) {
                const auto tolerance = toleranceWhereTheyMeet(a.box, b.box);
                if (!tolerance) return;
                for (const auto& contact : finder.find(a.piece, b.piece, *tolerance)) {
                    HitEnd first{on.pointAt(a, contact.fromA), along.lengthAt(b, contact.fromB)};
                    HitEnd last{on.pointAt(a, contact.toA), along.lengthAt(b, contact.toB)};
                    if (last.length < first.length) std::swap(first, last);
                    hits.push_back({first, last, *tolerance});
                }
            });
    }
    hits = joined(std::move(hits));

    CxGePoint3dArray points;
    const auto add = [&](const Hit& hit, bool first, bool last) {
        if (first) points.push_back(hit.first.point);
        if (last && (!first || !hit.isPoint())) points.push_back(hit.last.point);
    };
    const double slack = hits.empty() ? 0 : 4 * std::max(hits.front().tolerance, pointTolerance(along.length()));
    const bool meetsAtSeam = along.isRing() && !hits.empty() && hits.front().first.length <= slack &&
                             hits.back().last.length >= along.length() - slack;
    for (size_t i = 0; i < hits.size(); ++i) {
        const bool opens = meetsAtSeam && i == 0, closes = meetsAtSeam && i + 1 == hits.size();
        if (opens && closes)
            add(hits[i], true, false); // all of the ring
        else if (opens)
            add(hits[i], hits.back().isPoint() || hits[i].isPoint(), !hits[i].isPoint());
        else if (closes)
            add(hits[i], !hits[i].isPoint(), false);
        else
            add(hits[i], true, true);
    }
    return points;
}
