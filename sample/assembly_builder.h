// Assemblies of the sample, one subassembly after the other.
#pragma once

#include "platform/host/db/database.h"
#include "roadway/assembly/assembly.h"

#include <span>
#include <string_view>
#include <utility>
#include <vector>

/// Lays out one assembly. Its subassemblies come from the stock library.
class AssemblyBuilder {
public:
    enum Side : int32_t { right, left };

    AssemblyBuilder(CxDbDatabase& drawing, std::string_view name, const CxGePoint3d& place);

    struct Part {
        std::string_view className;
        int32_t hangsFrom; // a point of the part before
        std::vector<std::pair<std::string_view, double>> values = {};
        size_t back = 1; // how many parts before it that one stands, where the side has branches
    };
    /// Adds parts, each of which hangs from one before it. Gives the first subassembly.
    CxDbObjectId addSide(Side side, std::span<const Part> parts, std::string_view baseline = {});
    void addOffsetBaseline(std::string_view name, double offset) { assembly_->addOffsetBaseline(name, offset, 0); }

    /// Lays the assembly out as it stands in the drawing.
    CxDbObjectId finish();

private:
    CxDbObjectId addSubassembly(const Part& part, Side side);

    CxDbDatabase& drawing_;
    Opened<RvcDbAssembly> assembly_;
};
