#include "sample/assembly_builder.h"

#include "roadway/subassembly/subassembly.h"

AssemblyBuilder::AssemblyBuilder(CxDbDatabase& drawing, std::string_view name, const CxGePoint3d& place)
    : drawing_(drawing),
      assembly_(drawing.add(std::make_unique<RvcDbAssembly>())) {
    assembly_->setName(name);
    assembly_->setLocation(place);
}

CxDbObjectId AssemblyBuilder::addSide(Side side, std::span<const Part> parts, std::string_view baseline) {
    const std::string group = assembly_->addGroup(side == right ? "Right" : "Left", baseline);
    CxDbObjectIdArray added;
    for (const Part& part : parts) {
        const CxDbObjectId id = addSubassembly(part, side);
        if (added.empty())
            assembly_->addSubassembly(id, group, baseline);
        else
            assembly_->attachSubassembly(id, added[added.size() - part.back], RvcAssemblyData::AttachTo::givenPoint,
                                         part.hangsFrom);
        added.push_back(id);
    }
    return added.empty() ? CxDbObjectId() : added.front();
}

CxDbObjectId AssemblyBuilder::finish() {
    assembly_->updateSubassemblyLayouts();
    return assembly_->objectId();
}

CxDbObjectId AssemblyBuilder::addSubassembly(const Part& part, Side side) {
    const auto subassembly = drawing_.add(std::make_unique<RvcDbSubassembly>());
    subassembly->setAssemblyAndClassName(
        {RvcFilename("VTRStockSubassemblies.dll"), "Subassembly." + std::string(part.className)});
    subassembly->upgradeSubassemblyParams();
    subassembly->setSubassemblyName(std::string(part.className) + (side == right ? " right" : " left"));
    subassembly->setIntParam("Side", side);
    for (const auto& [name, value] : part.values)
        if (!subassembly->setDoubleParam(name, value)) subassembly->setIntParam(name, static_cast<int32_t>(value));
    return subassembly->objectId();
}
