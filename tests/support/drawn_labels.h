#pragma once

#include "platform/host/db/entity.h"
#include "platform/host/db/text.h"
#include "platform/host/gi/picture.h"

#include <map>
#include <set>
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

/// What the texts say into which an object explodes.
inline std::set<std::string> explodedTextsOf(CxDbObjectId id) {
    std::vector<std::unique_ptr<CxDbEntity>> pieces;
    open<CxDbEntity>(id, Access::read)->subExplode(pieces);
    std::set<std::string> texts;
    for (const auto& piece : pieces)
        if (const auto* text = dynamic_cast<const CxDbMText*>(piece.get())) texts.insert(text->contents);
    return texts;
}
