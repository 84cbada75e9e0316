#pragma once

#include "platform/base/attribute.h"

/// An attribute of another type than the two for texts keeps what it has; the status is eOtherAttributeType then.
inline Crvx::ErrorStatus setAttributeString(RvcAttribute& attribute, std::string text) {
    return attribute.set(std::move(text));
}
