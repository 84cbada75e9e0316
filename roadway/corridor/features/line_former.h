// How coded points become feature lines, from one cross-section to the next.
#pragma once

#include "roadway/corridor/model/feature_lines.h"

/// A point of a cross-section that carries a code.
struct CodedPoint {
    CxGePoint3d location;
    double offset = 0; // from the alignment, positive to the right
    bool isLeft = false;
    bool isCentred = false; // it lies on the baseline of its assembly
    uint32_t group = 0;     // of the assembly that holds the subassembly, in the order of their names
    CxDbObjectId subassembly;
    CxDbObjectId assembly;
    // Set by the LineFormer
    uint32_t number = 0;
    uint32_t rank = 0; // at a border: counted on its side in the order in which points find their partners
};

struct LineRules {
    bool convergeAndDiverge = false; // points without a partner run to the last one that there is
    bool fromOutside = false;        // they find their partners from the outermost one inwards
    bool crossBaseline = false;      // a line may change sides: it stays with its subassembly
    /// What happens at the borders of regions. 0: lines run through them. Else they end there, and
    /// those of the next region begin this far behind the border.
    double seam = 0;
};

/// Forms all lines of one code along one baseline.
///
/// On each side of each group the first point of a section goes on to the first of the next, the second to the second.
/// Sections of different assemblies do not look at groups. Where a point finds no partner its line gets a gap; a later
/// point without a line goes on with one that has ended, so that the lines of a code stay few.
class LineFormer {
public:
    using Memory = std::vector<std::vector<RvcCorridorFeatureLine::Point>>;
    LineFormer() = default;
    /// Prepares for no more than `sections` sections: lines take no more memory than that. New lines
    /// begin in the memory of those in `old`, which must stay.
    LineFormer(size_t sections, Memory& old) : sections_(sections), old_(&old) {}
    /// Adds a section along the baseline, the stations rising. One without points ends all lines.
    /// What is left in `points` is of no use; its memory serves the next section.
    void addSection(double station, std::vector<CodedPoint>& points, const LineRules& rules);
    /// Adds what the next region has at the station of the last section. The points of that section stand
    /// for as many of these, counted as they find their partners; further ones begin their lines here.
    void addBehindBorder(double station, std::vector<CodedPoint>& points, const LineRules& rules);
    /// Gives the lines in the order in which they began. A single point makes no line.
    std::vector<RvcCorridorFeatureLine> takeLines();
    bool hasEnded() const { return from_.points.empty(); }
    /// Counts the lines, those of a single point too.
    size_t lineCount() const { return lines_.size(); }

private:
    struct Section {
        double station = 0;
        CxDbObjectId assembly; // the one of the first point
        std::vector<CodedPoint> points;
    };
    struct Line {
        RvcCorridorFeatureLine line;
        // Where the line ends
        uint32_t lastSection = 0, lastPoint = 0, group = 0;
        bool isLeft = false;
        bool isOpen = false; // its last piece may go on
    };
    using Points = std::span<const CodedPoint>;

    void connect();
    bool bySubassembly() const { return rules_.crossBaseline && sameAssembly_; }
    bool isAlike() const;
    bool isOnOneSide(const CodedPoint& a, const CodedPoint& b) const;
    void rank(std::vector<CodedPoint>& points) const;
    void connectGroup(Points from, Points to);
    void connectSides(Points from, Points to);
    void connectLists(Points from, Points to, bool reusesLines);
    void addSegment(const CodedPoint& from, const CodedPoint* to, bool reusesLines, bool afterGap = false);
    Line* lineFrom(const CodedPoint& point, bool reusesLines);
    Line& newLine();
    void append(Line& line, const Section& section, uint32_t number, const CodedPoint& point) const;
    void sort(std::vector<CodedPoint>& points) const;
    void endLinesAt(Points from);

    double outwards(double offset, bool isLeft) const { return isLeft != rules_.fromOutside ? -offset : offset; }
    uint32_t groupOf(const CodedPoint& point) const { return sameAssembly_ ? point.group : anyGroup; }
    bool comesFirst(const Line& a, const Line& b) const;

    static constexpr uint32_t anyGroup = 0xFFFFFFFF;
    size_t sections_ = std::numeric_limits<uint32_t>::max();
    Memory* old_ = nullptr;
    LineRules rules_;
    Section from_, to_;
    uint32_t sectionNumber_ = 0; // of `to_`
    bool sameAssembly_ = false;
    std::vector<Line> lines_;
};
