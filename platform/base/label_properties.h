// Settings of single labels, and the grips with which users move them.
#pragma once

#include "platform/base/attribute.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <string>

/// The settings of one label. What it lacks is its style's.
class RvcLabel : public RvcAttributeBucket {
public:
    explicit RvcLabel(uint32_t labelKind = 0) : labelKind_(labelKind) {}

    uint32_t labelKind() const { return labelKind_; }
    void setLabelKind(uint32_t labelKind) { labelKind_ = labelKind; }

    /// The kind does not count: overrides are compared with one template for all kinds.
    bool operator==(const RvcLabel& other) const { return RvcAttributeBucket::operator==(other); }
    void fields(FieldList& file);

private:
    uint32_t labelKind_;
};

/// What an object offers whose labels can be changed one by one. A marker names the label.
class RvcIDbLabelProperties {
public:
    virtual ~RvcIDbLabelProperties() = default;

    virtual bool isLabelMarker(int64_t marker) const = 0;
    virtual bool hasLabelOverride(int64_t marker) const = 0;
    /// 22: the label has no such setting.
    virtual Crvx::ErrorStatus getLabelAttribute(int64_t marker, RvcAttribute& attribute) const = 0;
    virtual Crvx::ErrorStatus setLabelAttribute(int64_t marker, const RvcAttribute& attribute) = 0;
    virtual Crvx::ErrorStatus getLabelData(int64_t marker, RvcLabel& label) const = 0;
    /// Equal to the template: the override goes.
    virtual Crvx::ErrorStatus setLabelData(int64_t marker, const RvcLabel& label) = 0;
    /// Turns attr::labelFlipped over and answers the new value.
    virtual bool toggleLabelFlag(int64_t marker) = 0;
    virtual bool resetLabel(int64_t marker) = 0;
};

/// What a `Grip` holds as data.
class RvcDbGripData : public CxRxObject {
public:
    enum Appearance { moves = 2, toggles = 6 };

    int index = 0, appearance = 0;
    unsigned flags = 0;
    int option = 0;

    virtual Crvx::ErrorStatus onHotGrip(CxDbObjectId /*entity*/) { return Crvx::eOk; }
    virtual std::string tooltip() const { return {}; }
};

class RvcDbGripData2 : public RvcDbGripData {
public:
    int64_t marker = 0; // of the label; 0: an ordinary grip
};
