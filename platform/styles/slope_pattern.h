// Slope patterns: lines down a cut or a fill.
#pragma once

#include "platform/styles/style.h"

#include <vector>

class TesStreamCxGi;

/// Gives one line after the other, from the upper edge of a slope to the lower one. Whoever knows the edges derives it.
class RvcSlopePatternIterator {
public:
    virtual ~RvcSlopePatternIterator() = default;

    /// Goes to the first line; done when there is none.
    virtual void start() = 0;
    /// Goes further along the upper edge, by a level distance above 0.
    virtual void next(double spacing) = 0;
    virtual bool isPastEnd() const = 0;
    virtual bool isDone() const = 0;
    /// Gives the ends of the current line. False when done.
    virtual bool getCurrentLine(CxGePoint3d& upper, CxGePoint3d& lower) const = 0;
    /// Gives a triangle that marks the current line at one of its ends: its tip, then its base.
    virtual bool getPatternGlyph(std::vector<CxGePoint3d>& points, const CxGePoint3d& at, double length,
                                 double width) const = 0;
};

/// Draws long and short lines in turn, the short ones from the upper edge half way down.
class RvcDbSlopePatternStyle : public RvcDbStyle {
public:
    /// Draws the lines with the traits of component 0.
    void draw(TesStreamCxGi& out, RvcSlopePatternIterator& lines) const;
    /// The distance between two lines, in drawing units.
    double spacing() const;

    void createDisplayComponents() override;
};
