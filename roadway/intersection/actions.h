// What keeps an intersection in step with its roads, and its regions of a corridor with the intersection.
#pragma once

#include "platform/framework/association.h"

/// Brings the junction up to date when a road has changed. An intersection goes with any of its roads.
class RvcDbAssocIntersection : public RvcDbAssocActionBody {
public:
    static constexpr uint32_t rank = 0x10000;

    Crvx::ErrorStatus onEvaluate() override;
    bool isRelevantObjectChange(const RelatedChange& change) override;
    void subList() const override;
};

/// Lays out the regions of the corridor anew when anything has changed that they depend on. Changes of the corridor
/// itself do not count.
class RvcDbAssocIxCorridor : public RvcDbAssocActionBody {
public:
    static constexpr uint32_t rank = 0x10400;

    Crvx::ErrorStatus onEvaluate() override;
    Crvx::ErrorStatus onDependencyErased(CxDbObjectId id) override;
    bool isBuiltFrom(CxDbObjectId id) const override;
    bool isRelevantObjectChange(const RelatedChange& change) override;
    void subList() const override;
};
