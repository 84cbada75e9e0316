// What stands in a part of a picture, and where there is still room for texts.
#pragma once

#include "platform/geometry/plan_box.h"

#include <array>
#include <span>
#include <vector>

/// The rectangle that a text fills. It lies as the text is read.
struct TextBox {
    CxGePoint2d corner; // lower left
    PlanVector width, height;

    CxGePoint2d middle() const { return corner + (width + height) * 0.5; }
    TextBox moved(const PlanVector& by) const { return {corner + by, width, height}; }
    /// Gives the box with some air at its sides, and above and below.
    TextBox widened(double beside, double above) const;
    /// Counter-clockwise from the lower left one.
    std::array<CxGePoint2d, 4> corners() const {
        return {corner, corner + width, corner + width + height, corner + height};
    }
};

/// The lines and texts of a picture that others keep clear of.
class LabelRoom {
public:
    /// Texts find room only inside the limits.
    explicit LabelRoom(const PlanBox& limits) : limits_(limits) {}
    LabelRoom() : LabelRoom({{-PlanBox::nowhere, -PlanBox::nowhere}, {PlanBox::nowhere, PlanBox::nowhere}}) {}

    void addLine(std::span<const CxGePoint3d> line);
    void addText(const TextBox& text);

    /// Whether nothing stands in the rectangle.
    bool isFree(const TextBox& text) const;
    /// Whether a line would run through a text.
    bool crossesText(const CxGePoint2d& from, const CxGePoint2d& to) const;

private:
    struct Taken {
        PlanBox box;
        std::vector<CxGePoint2d> corners; // two: it is a line
    };
    PlanBox limits_;
    std::vector<Taken> taken_;
};
