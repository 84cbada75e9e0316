#include "roadway/corridor/features/feature_lines.h"

#include "roadway/subassembly/code_names.h"

using Line = RvcCorridorFeatureLine;

void Line::FEATURE_LINE_POINT_INFO::fields(FieldList& file) {
    file.value(station);
    file.value(location);
    file.value(endsPiece);
}

std::vector<std::span<const Line::Point>> Line::pieces() const {
    std::vector<std::span<const Point>> all;
    for (auto first = points.begin(); first != points.end();) {
        auto last = std::find_if(first, points.end(), [](const Point& point) { return point.endsPiece; });
        if (last != points.end()) ++last;
        all.emplace_back(first, last);
        first = last;
    }
    return all;
}

void Line::transformBy(const CxGeMatrix3d& matrix) {
    for (Point& point : points)
        point.location = matrix * point.location;
}

bool FeatureLineOwner::isSameAs(const FeatureLineOwner& other) const {
    if (isMain || other.isMain) return isMain == other.isMain;
    return alignmentId == other.alignmentId && (!alignmentId.isNull() || guid == other.guid);
}

void RvcImpCorridor::BASELINE_FEATURE_LINES::transformBy(const CxGeMatrix3d& matrix) {
    for (auto& [code, lines] : linesByCode)
        for (Line& line : lines)
            line.transformBy(matrix);
}

void RvcImpCorridor::BASELINE_FEATURE_LINES::fields(FieldList& file) {
    file.value(owner.isMain);
    file.hardPointer(owner.alignmentId);
    file.valueSince(173, owner.guid, Guid());
    const uint32_t count = file.count(linesByCode.size());
    if (!file.reading()) {
        for (auto& [code, lines] : linesByCode) {
            fileCodeName(file, code);
            file.list(lines);
        }
        return;
    }
    linesByCode.clear();
    for (uint32_t i = 0; i < count && file; ++i) {
        std::string code;
        fileCodeName(file, code);
        std::vector<Line> lines;
        file.list(lines);
        linesByCode.try_emplace(std::move(code), std::move(lines));
    }
}
