// The ground that a road covers by its stored cross-sections, found without any of the ways in which people measure it.
#pragma once

#include "roadway/corridor/model/corridor.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// The strips that links with a code lay from each cross-section to the next one. Where the number of such links
/// changes on the way, the road is known beside both cross-sections only.
class LaidRoad {
public:
    LaidRoad(const RvcDbCorridor& corridor, std::string_view code);

    /// What lies at a place in plan, within 2 mm.
    struct Layer {
        double low, high;         // the elevations that it may have there
        bool isSure = false;      // it lies there for certain, and not only nearby
        bool isOnSection = false; // the place lies on a cross-section
        bool endsHere = false;    // that is the later one of its two
    };
    struct Answer {
        std::vector<Layer> layers;
        bool isUnknown = false; // there may be more
    };
    Answer at(const CxGePoint2d& place) const;

    /// Whether strips lie over each other, as those of a hairpin may. No surface shows both.
    bool liesOverItself() const;

private:
    struct Link {
        CxGePoint3d from, to;
    };
    struct Strip {
        Link before, behind;
        CxGePoint2d low, high; // of the box around it
    };
    static Strip strip(const Link& before, const Link& behind);
    static std::optional<Layer> layerOf(const Strip& strip, const CxGePoint2d& place);

    std::vector<Strip> strips_;
    std::vector<std::vector<CxGePoint2d>> unknown_;
};
