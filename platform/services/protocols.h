// Protocols through which host and platform ask a class about its objects: modules add an extension to their classes.
// Only other modules ask. A protocol without operations tells them that a class takes part.
#pragma once

#include "platform/geometry/point.h"
#include "platform/host/rx/object.h"

#include <optional>
#include <vector>

class CxDbEntity;

/// Which properties a panel shows.
class CxDbPropertyFilterCustomizationPE : public CxRxObject {};
class CxDbPropertyFilterCustomizationPERvc : public CxDbPropertyFilterCustomizationPE {};

/// What the platform does with objects that it does not know.
class RvcBaseProtocols : public CxRxObject {};
class RvcBaseProtocolsCxRxObject : public RvcBaseProtocols {};
class RvcBaseProtocolsRvcDbLabeling : public RvcBaseProtocolsCxRxObject {};

/// How commands that set points get them from objects of a class.
class RvcProtExtCreatePointsBase : public CxRxObject {
public:
    /// The elevation of the object at a place; none: the object has none there.
    virtual std::optional<double> elevationAt(const CxDbEntity& object, const CxGePoint2d& place) const = 0;
    /// The point at a station, this far to the right; at elevation 0 where the object has none.
    virtual std::optional<CxGePoint3d> pointAt(const CxDbEntity& object, double station, double offset) const = 0;
};
/// Finds points on objects that the user picks first. The command offers the kinds of points that are named here.
class RvcProtExtCreatePointsSelectable : public RvcProtExtCreatePointsBase {
public:
    explicit RvcProtExtCreatePointsSelectable(std::vector<int> pointKinds) : pointKinds(std::move(pointKinds)) {}
    const std::vector<int> pointKinds;
};
