#pragma once

#include "platform/attributes/attribute.h"

/// Gives an attribute a text. One of another type than the two for texts keeps its value: eOtherAttributeType.
inline Crvx::ErrorStatus setAttributeString(RvcAttribute& attribute, std::string text) {
    return attribute.set(std::move(text));
}
