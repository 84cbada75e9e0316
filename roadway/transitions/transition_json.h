// Transitions as JSON text: what drawings keep them in, and what people exchange.
//
//     {"version": "1.0", "transition-groups": [{"id": "{...}", "name": "Bus bay", "transitions": [...], ...}]}
//
// Reading is tolerant: a member that is missing or of another type has a default. Subassemblies stand in the text as
// handles of their drawing.
#pragma once

#include "platform/json/dom.h"
#include "roadway/transitions/transition.h"

/// What the exchange formats have in common.
class RvcCorridorTransitionDataCodec {
public:
    virtual ~RvcCorridorTransitionDataCodec() = default;

    RvcCorridorTransitionGroupVector groups;
    /// Reads a text in place of the groups. False: it is refused, and changes nothing.
    virtual bool decode(std::string_view text) = 0;
    virtual std::string encode(bool pretty) const = 0;
};

class RvcCorridorTransitionDataCodecJson : public RvcCorridorTransitionDataCodec {
public:
    /// Reads and writes with the handles of a drawing. Without one all bindings are there, and name nothing.
    explicit RvcCorridorTransitionDataCodecJson(const CxDbDatabase* drawing) : drawing_(drawing) {}

    /// Reads a text; refuses what is no object and what has no version that can be read.
    bool decode(std::string_view text) override;
    std::string encode(bool pretty) const override;

private:
    const CxDbDatabase* drawing_;
};

qjx::Dom writeTransitionJson(const RvcCorridorTransition& transition);
RvcCorridorTransition readTransitionJson(const qjx::Dom& object);
qjx::Dom writeTransitionValueJson(const RvcCorridorTransitionValue& value);
/// Reads a value; none for another type than a whole or a real number.
std::optional<RvcCorridorTransitionValue> readTransitionValueJson(const qjx::Dom& object);
