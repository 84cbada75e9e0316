// An object that a logical name is aimed at, as people see it.
#pragma once

#include "platform/framework/object_reference.h"

#include <string>

struct RvcLogicalNameMappedTarget {
    enum Type : int32_t {
        alignment,
        profile,
        featureLine,
        surveyFigure,
        polyline,
        polyline2d,
        polyline3d,
        pipeNetwork
    };

    TesObjectReference objectRef;
    int32_t targetType = alignment;
    std::string displayName;

    /// Takes type and name from the object; of an object that can be no target, or is gone, both stay, of a profile
    /// whose alignment is gone the name. False: there is no reference.
    bool refresh();
    /// Whether both are the same object of the same type, whatever their names.
    bool operator==(const RvcLogicalNameMappedTarget& other) const {
        return objectRef == other.objectRef && targetType == other.targetType;
    }
};
