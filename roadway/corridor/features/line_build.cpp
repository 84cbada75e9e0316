#include "roadway/corridor/features/line_build.h"

#include "platform/settings/settings.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>
#include <unordered_map>

namespace {

class Build {
public:
    /// Prepares to form lines, in the memory of old ones.
    Build(const CorridorBaseline& baseline, const std::vector<std::string>& codes, const LineRules& rules,
          std::vector<BaselineFeatureLines> old)
        : baseline_(baseline),
          codes_(codes),
          rules_(rules),
          walk_(baseline),
          tracks_(walk_.lines().size(), std::vector(codes.size(), Track{LineFormer(walk_.resultCount(), memory_)})) {
        walk_.setSeam(rules.seam);
        for (uint32_t i = 0; i < codes_.size(); ++i)
            codeNumbers_[codes_[i]] = i;
        for (BaselineFeatureLines& lines : old)
            for (auto& [code, ofCode] : lines.linesByCode)
                for (RvcCorridorFeatureLine& line : ofCode)
                    memory_.push_back(std::move(line.points));
    }

    std::vector<BaselineFeatureLines> run() {
        while (walk_.nextStation()) {
            bool isBehindBorder = false;
            while (const PlacedSection* section = walk_.nextSection()) {
                if (!std::exchange(isBehindBorder, section->isBehindBorder) && isBehindBorder) endRegion();
                collect(*section);
            }
            goOn(isBehindBorder && rules_.seam == 0);
        }
        return takeLines();
    }

private:
    /// One code along one assembly baseline.
    struct Track {
        LineFormer former;
        std::vector<CodedPoint> points = {}; // at the present station
    };

    void collect(const PlacedSection& section) {
        CodedPoint point{.group = section.group,
                         .subassembly = section.subassembly,
                         .assembly = baseline_.regions[section.region].assemblyId};
        for (const RvcSubassemblyPointData& source : section.data->points()) {
            if (source.codes.empty()) continue;
            const std::vector<uint32_t>& codes = numbersOf(source.codes);
            if (codes.empty()) continue;
            const double offset = section.offsetOf(source);
            point.isCentred = std::abs(offset) <= CxGeContext::gTol.equalPoint;
            point.isLeft = point.isCentred ? isMostlyLeft(section) : offset < 0;
            point.offset = section.alignmentOffsetOf(source);
            point.location = section.locationOf(source);
            for (const uint32_t code : codes)
                add(tracks_[section.line][code], point);
        }
    }

    static void add(Track& track, const CodedPoint& point) {
        const double tolerance = CxGeContext::gTol.equalPoint;
        const auto isThere = [&](const CodedPoint& other) {
            return other.isLeft == point.isLeft && RvcGeUtils::fuzzyEqual(other.offset, point.offset, tolerance) &&
                   RvcGeUtils::fuzzyEqual(other.location.z, point.location.z, tolerance);
        };
        if (std::ranges::none_of(track.points, isThere)) track.points.push_back(point);
    }

    /// Whether points on the baseline count to the left, because most of the section lies there.
    static bool isMostlyLeft(const PlacedSection& section) {
        const double tolerance = CxGeContext::gTol.equalPoint;
        int balance = 0;
        for (const RvcSubassemblyPointData& point : section.data->points())
            balance += (section.offsetOf(point) > tolerance) - (section.offsetOf(point) < -tolerance);
        return balance < 0;
    }

    const std::vector<uint32_t>& numbersOf(const CodeList& codes) {
        const auto [known, isNew] = numbersOfLists_.try_emplace(codes);
        if (isNew)
            for (const std::string& code : codes)
                if (const auto number = codeNumbers_.find(code); number != codeNumbers_.end())
                    known->second.push_back(number->second);
        return known->second;
    }

    void endRegion() {
        goOn(false);
        if (rules_.seam != 0) goOn(false); // nothing goes on from a section without points
    }

    void goOn(bool isBehindBorder) {
        for (size_t i = 0; i < tracks_.size(); ++i) {
            const double station = walk_.lines()[i].placement.station();
            for (Track& track : tracks_[i])
                if (isBehindBorder)
                    track.former.addBehindBorder(station, track.points, rules_);
                else if (!track.points.empty() || !track.former.hasEnded())
                    track.former.addSection(station, track.points, rules_);
        }
    }

    std::vector<BaselineFeatureLines> takeLines() {
        std::vector<BaselineFeatureLines> all;
        for (size_t i = 0; i < tracks_.size(); ++i) {
            BaselineFeatureLines lines{walk_.lines()[i].owner, {}};
            for (size_t code = 0; code < codes_.size(); ++code)
                if (LineFormer& former = tracks_[i][code].former; former.lineCount() > 0)
                    lines.linesByCode[codes_[code]] = former.takeLines();
            if (!lines.linesByCode.empty()) all.push_back(std::move(lines));
        }
        return all;
    }

    const CorridorBaseline& baseline_;
    const std::vector<std::string>& codes_;
    const LineRules rules_;
    SectionWalk walk_;
    LineFormer::Memory memory_;
    std::vector<std::vector<Track>> tracks_; // by the lines of the walk, then by code
    std::unordered_map<std::string_view, uint32_t> codeNumbers_;
    std::unordered_map<CodeList, std::vector<uint32_t>> numbersOfLists_;
};

} // namespace

LineRules lineRulesOf(const RvcImpCorridor& corridor) {
    return {.convergeAndDiverge = corridor.optionFlagA,
            .fromOutside = corridor.optionWord != 0,
            .crossBaseline = mayLinesCrossBaseline(corridor.database())};
}

std::vector<BaselineFeatureLines> buildFeatureLines(const CorridorBaseline& baseline,
                                                    const std::vector<std::string>& codes, const LineRules& rules,
                                                    std::vector<BaselineFeatureLines> old) {
    const ToleranceScope tolerance(1e-6);
    if (codes.empty()) return {};
    return Build(baseline, codes, rules, std::move(old)).run();
}
