// Leads the profiles of side roads over the main road where they cross it.
//
// An action of an intersection. When the main road keeps its crown the side roads meet it at its two edges and in the
// middle, else in the middle only. The locked points move with the roads, until the lock is taken off.
#pragma once

#include "platform/framework/association.h"
#include "platform/profiles/profile.h"

class RvcDbAssocPviLocking : public RvcDbAssocActionBody {
public:
    /// Numbers under which the actions of an intersection are found.
    enum Kind : int32_t { throughEdges = 1, throughMiddle = 2 };
    static constexpr uint32_t rank = 0x10200; // the edges of the roads are in place by then
    struct Profiles {
        CxDbObjectId left, main, right;
        CxDbObjectIdArray sides;  // null for a road without profile
        CxDbObjectIdArray crowns; // those of the side roads; null where a road lies on its profile
        bool operator==(const Profiles&) const = default;
    };
    /// Locks the profiles at once. Null: the profile of the main road is missing, those of all side roads are, no road
    /// crosses, or the profile of a side road may not be changed; then the lock waits until that road has another one.
    /// Of several crossings the one nearest to the place is meant.
    static CxDbObjectId create(const Profiles& profiles, int32_t kind, CxDbObjectId intersection,
                               const CxGePoint3d& nearTo);

    /// Ties other profiles of the roads together. The points go that the lock has made in those that it leaves.
    Crvx::ErrorStatus setProfiles(const Profiles& profiles);

    bool isLocked() const;
    /// Locks the profiles or takes the lock off; then the points go that the lock has made.
    Crvx::ErrorStatus setLocked(bool locked);
    /// Leads the profile of a side road through the points of all locks on it, for it may cross several main roads, and
    /// through further ones.
    static Crvx::ErrorStatus leadThroughLocks(CxDbObjectId sideProfile, std::vector<PviLock> further = {});

    /// Frees the profiles when the intersection is erased, and locks them again when that comes back.
    Crvx::ErrorStatus subErase(bool erasing) override;
    Crvx::ErrorStatus onEvaluate() override;
    Crvx::ErrorStatus onDependencyErased(CxDbObjectId id) override;
    bool isRelevantObjectChange(const RelatedChange& change) override;
    void fields(FieldList& file) override;

private:
    void dependOnRoads();
    /// Leads all profiles through the points of the locks on them.
    Crvx::ErrorStatus lead() const;
    /// Takes the points of this lock out of the profiles; the points of other locks stay.
    void freeProfiles();
    /// The points that the profile of a side road is led through; none while it is not locked.
    std::vector<PviLock> locksOn(CxDbObjectId side) const;

    Profiles profiles_;
    CxGePoint3d junction_; // of several crossings the one nearest to here
    bool isLocked_ = true;
};

/// Where a road meets lines of another one, by station along the road: the elevations that its profile needs for the
/// road to lie as high as the lines there, and how the rules of their intersection lead it there. `crown`: the profile
/// of its crown; null when that is the same. Of several crossings each line has the one nearest to the place. Lines
/// that do not cross are passed over.
std::vector<PviLock> collectPviLocks(CxDbObjectId intersection, CxDbObjectId road, CxDbObjectId crown,
                                     const CxDbObjectIdArray& profiles, const CxGePoint3d& nearTo);
