// Edges of roads: alignments that run beside a road at one distance and follow it.
//
// The path of an edge is the true parallel of its road. It is laid anew whenever the road changes, and stays as it is
// when that goes.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"

#include <memory>
#include <optional>
#include <string>

class AlignmentCurve;
class CxDbDatabase;
class FieldList;
class LandEntity;
class RvcDbAlignment;
struct AlignmentPath;

/// The stretch of a road beside which something lies. Its ends may follow those of the road.
struct ParentRange {
    double start = 0, end = 0; // stations of the road
    bool fromParentStart = false, toParentEnd = false;

    /// Moves the ends that follow the road to where it begins and ends now.
    void follow(double parentStart, double parentEnd);
    bool covers(double station) const;
    void fields(FieldList& file);
    bool operator==(const ParentRange&) const = default;
};

struct OffsetAlignmentData {
    CxDbObjectId parent;
    double offset = 0; // left negative
    ParentRange range;

    /// The path of the edge. None: nothing of the road lies in the range, or the offset reaches the centre of a curve.
    std::optional<AlignmentPath> pathBeside(const AlignmentCurve& road) const;
    void fields(FieldList& file);
    bool operator==(const OffsetAlignmentData&) const = default;
};

/// What all new lines beside roads have in common.
struct EdgeLook {
    std::string name;  // a template: the new object fills in the fields that are left
    std::string layer; // "*" in it stands for the name
    CxDbObjectId container, style, labelSet;
};
struct RvcOffsetAlignmentCreationData : EdgeLook {
    OffsetAlignmentData offset;
};

/// Adds a line with this look to a drawing. Its set of labels is kept under this attribute.
CxDbObjectId addWithLook(std::unique_ptr<LandEntity> line, const EdgeLook& look, CxDbDatabase* drawing,
                         uint32_t labelSet);
/// Adds an alignment with this look to a drawing.
CxDbObjectId addToDrawing(std::unique_ptr<RvcDbAlignment> line, const EdgeLook& look, CxDbDatabase* drawing);
/// Makes the edge of a road in a drawing; without one in that of the road. Null: there is no such line.
CxDbObjectId createOffsetAlignment(const RvcOffsetAlignmentCreationData& wanted, CxDbDatabase* drawing = nullptr);
