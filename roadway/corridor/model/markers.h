// What a corridor drew under each graphics marker, so that picks can be understood.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/geometry/point.h"
#include "roadway/corridor/model/feature_line_address.h"
#include "roadway/sections/elements.h"

#include <variant>

/// What was drawn under one marker. Small: a drawn corridor has one for each link of each cross-section.
struct CorridorMarker {
    /// A point, link or shape of a cross-section.
    struct Element {
        ElementKind kind{};
        uint32_t baseline = 0, region = 0;
        double station = 0;
        CxDbObjectId subassembly;
        uint32_t index = 0;
    };
    /// The part of a feature line that lies in a region.
    struct Line {
        CopyOnWrite<FeatureLineAddress> address;
        uint32_t region = 0;
    };
    struct Surface {
        uint32_t index = 0;
    };
    /// The outline of a region, or one of its sections. The kinds are drawn with components of their own.
    struct RegionPiece {
        enum class Kind { outline, section, overruledSection, markedSection };
        Kind kind{};
        uint32_t baseline = 0, region = 0;
        double station = 0;
    };
    struct Label {
        Element element;
        std::string text;
        CxGePoint3d location;
        std::vector<CxGePoint3d> outline; // of a shape; of a link its two ends
        uint32_t segment = 0;             // of a link
        int32_t side = 1;                 // of a link: 1 or -1
    };
    std::variant<Element, Line, Surface, RegionPiece, CopyOnWrite<Label>> piece;

    template <class Piece> const Piece* as() const { return std::get_if<Piece>(&piece); }
};
