// Setting an attribute to a text, for other modules.
#pragma once

#include "platform/attributes/attribute.h"

/// Gives an attribute a text. eOtherAttributeType: the attribute is of no type for texts, and keeps its value.
inline Crvx::ErrorStatus setAttributeString(RvcAttribute& attribute, std::string text) {
    return attribute.set(std::move(text));
}
