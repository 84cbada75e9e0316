// Where the stored cross-sections of one assembly stand in it.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

/// Places the sections of many results with the same structure: reads that once and copies nothing. They are
/// stored as their subassemblies drew them; for a single result RvcRoadwayStateData can move a copy into
/// place.
class SectionLayout {
public:
    explicit SectionLayout(const RvcAssemblyData& assembly);

    const RvcAssemblyData& assembly() const { return assembly_; }
    bool serves(const RvcRoadwayStateData& result) const { return result.getAssemblyData() == assembly_; }

    struct Member {
        CxDbObjectId id;
        uint32_t baseline = 0; // 0 the main one, then the further ones
        const std::string* group = nullptr;
    };
    /// The subassemblies in the order of the structure: one that is replaced keeps its place, whatever its id is.
    const std::vector<Member>& members() const { return members_; }

    /// A cross-section and how far its points lie from the assembly baseline that it belongs to.
    struct Section {
        uint32_t member = 0;
        const RvcSubassemblyData* data = nullptr; // null: the subassembly has none here
        double offset = 0, elevation = 0;
    };
    /// Places the cross-sections of a result, one for each member. Good until the next call.
    const std::vector<Section>& place(const RvcRoadwayStateData& result);

private:
    struct Hook {
        uint32_t member = 0, parent = noIndex;           // noIndex: it hangs from the baseline
        const RvcAssemblyReferencePair* entry = nullptr; // of `assembly_`
        double offset = 0, elevation = 0;
    };

    RvcAssemblyData assembly_;
    std::vector<Member> members_;
    std::vector<uint32_t> byId_; // the members in the order of their ids, as results have them
    std::vector<Hook> hooks_;    // parents first
    std::vector<Section> sections_;
};
