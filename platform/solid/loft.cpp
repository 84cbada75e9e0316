/*
 * Sweeps a skin through a row of sections. For each pair of neighbours matchingPieces() pairs off
 * stretches of their edges; each Section gathers the divisions that both of its neighbours ask
 * for, and then puts its points and lines into the skin. Sweep joins the paired pieces by ribs and
 * ruled patches, and closes a solid with two caps. Pieces are found again by their exact shares,
 * so these must not be worked out anew along the way. ruledLoft() checks the sections first, as
 * the steps after it count on edges being there.
 */
#include "platform/solid/journal.h"
#include "platform/solid/skin.h"

#include <algorithm>
#include <numeric>

namespace Kgm {

namespace {

/// A part of an edge of a section, from one share of its length to another.
struct Piece {
    uint32_t edge;
    double from = 0, to = 1;
};

/// The edges of a section, with so many of them halved that there are `count` pieces.
std::vector<Piece> piecesOf(size_t edgeCount, size_t count) {
    std::vector<Piece> pieces;
    for (uint32_t i = 0; i < edgeCount; ++i)
        pieces.push_back({i});
    while (pieces.size() < count) {
        std::vector<Piece> halved;
        size_t missing = count - pieces.size();
        for (const Piece& piece : pieces) {
            if (missing > 0) {
                const double middle = (piece.from + piece.to) / 2;
                halved.push_back({piece.edge, piece.from, middle});
                halved.push_back({piece.edge, middle, piece.to});
                --missing;
            } else
                halved.push_back(piece);
        }
        pieces = std::move(halved);
    }
    return pieces;
}

/// The lengths of the parts of each edge that counts as one, see Vertex::dividesEdge. None is 0: each part leads to a
/// piece of its own.
std::vector<std::vector<double>> partsOf(const Wire& wire) {
    std::vector<std::vector<double>> parts;
    for (const Edge& edge : wire.edges) {
        // The first edge opens a list even if its start is marked as dividing, as there is none
        // before it to go on with.
        if (parts.empty() || !edge.start.dividesEdge) parts.emplace_back();
        parts.back().push_back(std::max(edge.start.position.distanceTo(edge.end.position), leastLength));
    }
    return parts;
}

/// The pieces of an undivided edge that follow the parts of another one, as long in proportion as these.
std::vector<Piece> piecesLike(const std::vector<double>& parts, uint32_t edge) {
    const double length = std::accumulate(parts.begin(), parts.end(), 0.0);
    std::vector<Piece> pieces;
    double end = 0;
    for (size_t i = 0; i < parts.size(); ++i) {
        const double from = pieces.empty() ? 0 : pieces.back().to;
        end += parts[i];
        // Parts of 2, 3 and 5 give the shares 0 to 0.2, 0.2 to 0.5 and 0.5 to 1. Each piece starts
        // with the very number that the one before ends with, and the last ends at exactly 1,
        // which placeOf() looks for.
        pieces.push_back({edge, from, i + 1 == parts.size() ? 1 : end / length});
    }
    return pieces;
}

/// The pieces of two neighbouring sections, of which each of the one leads to that of the other.
std::pair<std::vector<Piece>, std::vector<Piece>> matchingPieces(const Wire& section, const Wire& next) {
    const auto parts = partsOf(section), nextParts = partsOf(next);
    // Undivided edges are paired one to one. A pair fits when both have the same number of parts
    // or one is whole; a single misfit, or a different number of undivided edges, sends the entire
    // pair of sections to halving.
    const auto agree = [](const auto& a, const auto& b) {
        return a.size() == b.size() || a.size() == 1 || b.size() == 1;
    };
    if (!std::ranges::equal(parts, nextParts, agree)) {
        const size_t count = std::max(section.edges.size(), next.edges.size());
        return {piecesOf(section.edges.size(), count), piecesOf(next.edges.size(), count)};
    }
    std::pair<std::vector<Piece>, std::vector<Piece>> all;
    const auto add = [](std::vector<Piece>& pieces, const auto& own, const auto& others) {
        const uint32_t first = pieces.empty() ? 0 : pieces.back().edge + 1;
        // With fewer parts than the other, this edge must be the whole one, since agree() let the
        // pair through. Both sides so get the same number of pieces.
        if (own.size() < others.size())
            std::ranges::copy(piecesLike(others, first), std::back_inserter(pieces));
        else
            for (uint32_t i = 0; i < own.size(); ++i)
                pieces.push_back({first + i});
    };
    for (size_t i = 0; i < parts.size(); ++i) {
        add(all.first, parts[i], nextParts[i]);
        add(all.second, nextParts[i], parts[i]);
    }
    return all;
}

/// The points and lines of one section in the skin. A point where only one of the neighbours halves an edge lies on an
/// undivided edge for the other.
class Section {
public:
    Section(const Wire& wire, bool isClosed) : wire_(wire), isClosed_(isClosed), divisions_(wire.edges.size(), {0}) {}

    const Wire& wire() const { return wire_; }

    // Called for each neighbour, so an inner section collects the shares of both, sorted and
    // without doubles. If one side halves an edge and the other doesn't, it has the shares 0 and
    // 0.5, and the whole piece on the other side runs over two lines.
    void divide(const std::vector<Piece>& pieces) {
        for (const Piece& piece : pieces) {
            auto& shares = divisions_[piece.edge];
            const auto place = std::ranges::lower_bound(shares, piece.from);
            if (place == shares.end() || *place != piece.from) shares.insert(place, piece.from);
        }
    }

    // Must come after the last divide(), because it fixes the numbering. Points and lines are
    // added in one run, so a place in the section plus firstPoint_ or firstLine_ gives the place
    // in the skin. A closed section of 4 edges with the first one halved has 5 lines, and
    // firstOfEdge_ becomes 0, 2, 3, 4, 5.
    void addTo(Skin& skin, TagTable& tags) {
        firstPoint_ = uint32_t(skin.points.size());
        firstLine_ = uint32_t(skin.lines.size());
        std::vector<uint32_t> lineTags;
        for (size_t i = 0; i < wire_.edges.size(); ++i) {
            const Edge& edge = wire_.edges[i];
            firstOfEdge_.push_back(uint32_t(lineTags.size()));
            const CxGeVector3d along = edge.end.position - edge.start.position;
            for (const double share : divisions_[i]) {
                // A point inside an edge is no vertex of the section and gets 0, the place for no
                // tags.
                skin.addPoint(edge.start.position + along * share, share == 0 ? tags.place(edge.start.tags) : 0);
                lineTags.push_back(tags.place(edge.tags));
            }
        }
        lineCount_ = uint32_t(lineTags.size());
        firstOfEdge_.push_back(lineCount_);
        const Vertex& last = wire_.edges.back().end;
        if (!isClosed_) skin.addPoint(last.position, tags.place(last.tags));
        for (uint32_t i = 0; i < lineCount_; ++i)
            skin.addLine(firstPoint_ + i, pointAt(i + 1), lineTags[i]);
    }

    uint32_t startOf(const Piece& piece) const { return pointAt(placeOf(piece.edge, piece.from)); }
    uint32_t endOf(const Piece& piece) const { return pointAt(placeOf(piece.edge, piece.to)); }
    /// The lines of a piece, or of the whole section.
    std::vector<Skin::Use> along(const Piece& piece) const {
        return uses(placeOf(piece.edge, piece.from), placeOf(piece.edge, piece.to));
    }
    std::vector<Skin::Use> around() const { return uses(0, lineCount_); }

private:
    uint32_t placeOf(uint32_t edge, double share) const {
        // The end of an edge is the start of the next one; for the last edge the extra entry in
        // firstOfEdge_ gives lineCount_.
        if (share == 1) return firstOfEdge_[edge + 1];
        const auto& shares = divisions_[edge];
        return firstOfEdge_[edge] + uint32_t(std::ranges::lower_bound(shares, share) - shares.begin());
    }
    // A closed section has no point of its own for its end, so the place behind the last line
    // leads back to the first point.
    uint32_t pointAt(uint32_t place) const { return firstPoint_ + (isClosed_ && place == lineCount_ ? 0 : place); }
    std::vector<Skin::Use> uses(uint32_t from, uint32_t to) const {
        std::vector<Skin::Use> result;
        for (uint32_t i = from; i < to; ++i)
            result.emplace_back(firstLine_ + i, false);
        return result;
    }

    const Wire& wire_;
    bool isClosed_;
    std::vector<std::vector<double>> divisions_; // of each edge the shares where a line starts
    std::vector<uint32_t> firstOfEdge_;
    uint32_t firstPoint_ = 0, firstLine_ = 0, lineCount_ = 0;
};

// Turns both the order and each use around, so that the chain still hangs together when walked
// backwards.
void appendReversed(std::vector<Skin::Use>& loop, std::vector<Skin::Use> uses) {
    for (auto use = uses.rbegin(); use != uses.rend(); ++use)
        loop.push_back(use->reversed());
}

class Sweep {
public:
    Sweep(const std::vector<Wire>& wires, bool isSolid) : isSolid_(isSolid), tags_(skin_.tagLists) {
        for (const Wire& wire : wires)
            sections_.emplace_back(wire, isSolid);
    }

    // Three passes: all sections are divided before the first one is added, since an inner one
    // depends on both neighbours, and ribs need the points of both their sections. The skin is
    // moved out at the end, so a Sweep builds once.
    Skin build() {
        std::vector<std::pair<std::vector<Piece>, std::vector<Piece>>> steps;
        for (size_t i = 0; i + 1 < sections_.size(); ++i) {
            steps.push_back(matchingPieces(sections_[i].wire(), sections_[i + 1].wire()));
            sections_[i].divide(steps.back().first);
            sections_[i + 1].divide(steps.back().second);
        }
        for (Section& section : sections_)
            section.addTo(skin_, tags_);
        for (size_t i = 0; i + 1 < sections_.size(); ++i)
            join(sections_[i], steps[i].first, sections_[i + 1], steps[i].second);
        if (isSolid_) {
            std::vector<Skin::Use> back;
            // Side patches use the lines of the first section forwards and those of the last one
            // backwards. The caps do the opposite, so each of these lines is used once in either
            // direction.
            appendReversed(back, sections_.front().around());
            addCap(back);
            addCap(sections_.back().around());
        }
        skin_.kind = isSolid_ ? Skin::Kind::solid : Skin::Kind::sheet;
        return std::move(skin_);
    }

private:
    void join(const Section& section, const std::vector<Piece>& pieces, const Section& next,
              const std::vector<Piece>& nextPieces) {
        const auto addRib = [&](uint32_t start, uint32_t end) {
            return skin_.addLine(start, end, commonTags(skin_.pointTags[start], skin_.pointTags[end]), true);
        };
        const size_t count = pieces.size();
        std::vector<uint32_t> ribs;
        for (size_t i = 0; i < count; ++i)
            ribs.push_back(addRib(section.startOf(pieces[i]), next.startOf(nextPieces[i])));
        // Around a closed section the last piece ends where the first begins, so the first rib
        // serves twice. A sheet needs one more rib at its open side.
        ribs.push_back(isSolid_ ? ribs.front() : addRib(section.endOf(pieces.back()), next.endOf(nextPieces.back())));
        for (size_t i = 0; i < count; ++i) {
            // The loop runs along this section, over the rib at the end of the piece, back along
            // the next section and down the rib at its start. The four corners are passed in the
            // same order.
            std::vector<Skin::Use> loop = section.along(pieces[i]);
            // One line is enough to ask, because the lines of a piece lie on one edge and share
            // its tags.
            const uint32_t tags = skin_.lines[loop.front().line()].tags;
            loop.emplace_back(ribs[i + 1], false);
            const auto across = next.along(nextPieces[i]);
            appendReversed(loop, across);
            loop.emplace_back(ribs[i], true);
            skin_.addRuledPatch(loop,
                                {section.startOf(pieces[i]), section.endOf(pieces[i]), next.endOf(nextPieces[i]),
                                 next.startOf(nextPieces[i])},
                                sharedTags(tags, skin_.lines[across.front().line()].tags));
        }
    }

    /// The tags that stand in both lists.
    uint32_t commonTags(uint32_t a, uint32_t b) {
        if (a == b || a == 0 || b == 0) return a == b ? a : 0;
        // Works on a copy, as the lists belong to other lines and points too. From 1, 2, 5 and 2,
        // 5, 7 it keeps 2, 5.
        Tags common = skin_.tagLists[a];
        std::erase_if(common, [&](uint32_t tag) { return !std::ranges::count(skin_.tagLists[b], tag); });
        return tags_.place(common);
    }
    /// The common tags of two edges, or those of the only one that has any.
    uint32_t sharedTags(uint32_t a, uint32_t b) { return a == 0 ? b : b == 0 ? a : commonTags(a, b); }

    void addCap(const std::vector<Skin::Use>& around) {
        uint32_t tags = 0;
        bool agree = true;
        for (const Skin::Use use : around) {
            const uint32_t own = skin_.lines[use.line()].tags;
            // Edges without tags have no say: 0, 3, 0, 3 gives the cap 3, while 3 and 4 leave it
            // without tags. Once agree is false it stays so.
            agree &= own == 0 || tags == 0 || own == tags;
            if (own) tags = own;
        }
        skin_.addLoop(around);
        skin_.addPatch(1, agree ? tags : 0);
    }

    bool isSolid_;
    Skin skin_;
    TagTable tags_;
    std::vector<Section> sections_;
};

} // namespace

Body ruledLoft(const std::vector<Wire>& sections, Loft kind) {
    // Noted before the checks, so that refused sections are written down as well. Asking first
    // saves making the wire body when no journal is open.
    if (isJournalOpen()) noteInJournal("loft", std::array{wireBody(sections)});
    const bool isSolid = kind == Loft::solid;
    if (sections.size() < 2) return Fault::tooFewSections;
    for (const Wire& section : sections) {
        if (section.edges.empty()) return Fault::emptySection;
        if (isSolid && !section.isClosed()) return Fault::openSection;
    }
    Skin skin = Sweep(sections, isSolid).build();
    if (!isSolid) return Body(std::move(skin));
    const double volume = skin.volume();
    // The limit is 1e-14, the square of leastLength; flat results end here.
    if (std::abs(volume) < leastLength * leastLength) return Fault::noVolume;
    // The sign depends on which way the sections run around compared with the direction of the
    // sweep. Callers need not care, because an inside-out skin is turned here.
    if (volume < 0) skin.reverse();
    return Body(std::move(skin));
}

} // namespace Kgm
