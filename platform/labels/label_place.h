// Where a label stands: what label styles ask about places is the same for all objects that have labels.
#pragma once

#include "platform/labels/label_properties.h"

/// How far a label lies from its place when it is dragged once more: not at all when it is back there.
CxGeVector3d draggedFurther(const CxGeVector3d& offset, const CxGeVector3d& way);

/// The geometry of what a label names, as it is drawn. The user may have dragged the label away from it, or turned it
/// over: its settings say so.
class LabelPlace {
public:
    /// The place of a label that belongs to a point or to the middle of an area.
    static LabelPlace at(const CxGePoint3d& point) { return {point, point, false}; }
    /// The place of a label that belongs to a link, and reads along it from left to right.
    static LabelPlace along(const CxGePoint3d& start, const CxGePoint3d& end) { return {start, end, true}; }

    CxGePoint3d middle() const { return start_ + (end_ - start_) * 0.5; }

    /// Answers the places, the direction and the settings that decide how the label is drawn. False: the id is another
    /// one, or means nothing for this kind of place.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeBucket& settings) const;

private:
    LabelPlace(const CxGePoint3d& start, const CxGePoint3d& end, bool isLink)
        : start_(start),
          end_(end),
          isLink_(isLink) {}
    CxGeVector3d direction() const { return start_.x <= end_.x ? end_ - start_ : start_ - end_; }

    CxGePoint3d start_, end_;
    bool isLink_;
};
