// Settings of single labels, and the grips with which users move them.
#pragma once

#include "platform/attributes/attribute.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <string>

/// The settings of one label. What it lacks is its style's.
class RvcLabel : public RvcAttributeBucket {
public:
    explicit RvcLabel(uint32_t labelKind = 0) : labelKind_(labelKind) {}

    uint32_t labelKind() const { return labelKind_; }
    void setLabelKind(uint32_t labelKind) { labelKind_ = labelKind; }

    /// Compares the settings alone, not the kind: overrides are compared with one template for all kinds.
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
    virtual Crvx::ErrorStatus getLabelData(int64_t marker, RvcLabel& label) const = 0;
    /// Overrides the settings of a label; when they equal the template, the override goes.
    virtual Crvx::ErrorStatus setLabelData(int64_t marker, const RvcLabel& label) = 0;
    virtual bool resetLabel(int64_t marker) = 0;

    /// Reads one setting of a label. eNotFound: the label has no such setting.
    Crvx::ErrorStatus getLabelAttribute(int64_t marker, RvcAttribute& attribute) const;
    Crvx::ErrorStatus setLabelAttribute(int64_t marker, const RvcAttribute& attribute);
    /// Turns attr::labelFlipped over and answers the new value.
    bool toggleLabelFlag(int64_t marker);

    /// Appends the grips by which users drag the labels that they have picked on the object, one for each label. False:
    /// there are none.
    bool appendLabelGrips(std::vector<Grip>& grips) const;
    void dragLabel(int64_t marker, const CxGeVector3d& offset);
    /// Drags the labels whose grips are among these. False: some grips belong to no label.
    bool dragLabels(std::span<const Grip> grips, const CxGeVector3d& offset);

protected:
    /// The object whose labels they are.
    virtual CxDbObjectId labelledId() const = 0;
    /// Where the label stands, dragged as it is.
    virtual std::optional<CxGePoint3d> labelPlaceAt(int64_t marker) const = 0;
};

/// What a `Grip` holds as data.
class RvcDbGripData : public CxRxObject {
public:
    enum Appearance { moves = 2, toggles = 6 };

    int index = 0, appearance = 0;
    unsigned flags = 0;
    int option = 0;

    // For the host program, when the user clicks a grip and when the pointer rests on one
    virtual Crvx::ErrorStatus onHotGrip(CxDbObjectId /*entity*/) { return Crvx::eOk; }
    virtual std::string tooltip() const { return {}; }
};

class RvcDbGripData2 : public RvcDbGripData {
public:
    int64_t marker = 0; // of the label; 0: an ordinary grip
};
