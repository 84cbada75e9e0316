#include "roadway/styles/element_label.h"

#include "platform/attributes/attribute_ids.h"

#include <cmath>

SegmentRun SegmentRun::between(double first, double second) {
    for (double* offset : {&first, &second})
        if (std::abs(*offset) <= CxGeContext::gTol.equalPoint) *offset = 0;
    if (first >= 0 && second >= 0 && first + second > 0) return {1, second <= first};
    if (first <= 0 && second <= 0 && first + second < 0) return {-1, second > first};
    return {};
}

double labelledGrade(double run, double rise) {
    constexpr double upright = 1e8;
    const double grade = std::abs(run) <= CxGeContext::gTol.equalPoint ? upright : rise / std::abs(run);
    return std::abs(grade) > 1000 ? upright : grade;
}

uint32_t labelKindOf(ElementKind kind) {
    switch (kind) {
    case ElementKind::point: return attr::pointLabel;
    case ElementKind::link: return attr::linkLabel;
    case ElementKind::shape: return attr::shapeLabel;
    }
    return 0;
}
