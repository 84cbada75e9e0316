// Anchors of labels: a label keeps a definition of the place where it belongs, and the labelled object says where that
// place is now. So the label stays with a point of a road, wherever that goes.
#pragma once

#include "platform/attributes/attribute.h"

/// Names a place of an object. Its attributes say which one, in terms that only that object knows; texts of the label
/// may use them as fields.
class RvcFeatureAnchorDefinition : public RvcAttributeBin {
public:
    static constexpr uint32_t sectionCorridorPoint = 0x3003, intersection = 0x13000;

    explicit RvcFeatureAnchorDefinition(uint32_t kind = 0, TesObjectReference owner = {}) : kind(kind), owner(owner) {}

    uint32_t kind;            // what place it is; 0: the object itself
    TesObjectReference owner; // the object that has the place
    CxDbObjectIdArray path;   // the objects that lead there, for owners that want it

    bool operator==(const RvcFeatureAnchorDefinition& other) const {
        return kind == other.kind && owner == other.owner && path == other.path && attributes() == other.attributes();
    }
    void fields(FieldList& file);
};

struct AnchorPlacement {
    CxGePoint3d point;
    CxGeVector3d direction{1, 0, 0};
};
