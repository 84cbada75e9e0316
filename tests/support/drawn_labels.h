#pragma once

#include "platform/host/gi/picture.h"

#include <map>
#include <string>

struct DrawnLabel {
    CxGePoint3d place; // middle of its box
    int64_t marker = 0;
};

/// Draws an object, and gives its labels by what they say. The next draw gives them other markers.
inline std::map<std::string, DrawnLabel> drawnLabelsOf(CxDbObjectId labelled) {
    std::map<std::string, DrawnLabel> labels;
    for (const Primitive& piece : drawDrawing(*labelled.database(), View()))
        if (piece.kind == Primitive::Kind::text && piece.entity == labelled)
            labels[piece.words] = {piece.points[1] + (piece.points[2] - piece.points[1]) * 0.5, piece.traits.marker};
    return labels;
}
