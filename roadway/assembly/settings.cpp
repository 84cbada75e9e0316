// What drawings remember for the commands of assemblies.
#include "platform/attributes/attribute_definitions.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/attribute_ids.h"
#include "roadway/common/command_group.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"

namespace {

std::vector<Choice> assemblyTypes() {
    using enum AssemblyType;
    const std::pair<AssemblyType, int32_t> types[] = {{undividedCrowned, 1488}, {undividedPlanar, 1489},
                                                      {dividedCrowned, 1490},   {dividedPlanar, 1491},
                                                      {railway, 1504},          {other, 1487}};
    std::vector<Choice> choices;
    for (const auto& [type, text] : types)
        choices.push_back({static_cast<int32_t>(type), {text}});
    return choices;
}

std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::assemblyNameTemplate, "AssemblyNameTemplate", {1048}, {1316}, nameTemplate),
        attributeRow(attr::offsetBaselineNameTemplate, "AssemblyOffsetBaselineNameTemplate", {1049}, {1317},
                     nameTemplate),
        attributeRow(attr::assemblyGroupNameTemplate, "AssemblyGroupNameTemplate", {1047}, {1315}, nameTemplate),
        attributeRow(attr::assemblyStyle, "AssemblyStyle", {1050}, {1318}, style),
        attributeRow(attr::assemblyType, "AssemblyType", {1492}, {1486}, choice, {}, {.choices = assemblyTypes()}),
    };
}
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

// ---- What a drawing begins with

const SettingDefault name{attr::assemblyNameTemplate, defaults::Template{"@1510@ - (${0400101E})"}};
const SettingDefault style{attr::assemblyStyle, defaults::Reference{defaultStyle<styles::assembly>}};

const SettingDefault folderDefaults[] = {
    name,
    {attr::offsetBaselineNameTemplate, defaults::Template{"@1512@ - (${0400101E})"}},
    {attr::assemblyGroupNameTemplate, defaults::Template{"@1511@ - (${0400101E})"}},
    style,
    {attr::codeSetStyle, defaults::Reference{defaultStyle<styles::codeSet>}},
    {attr::assemblyType, static_cast<int32_t>(AssemblyType::other)},
};
const SettingDefault creationDefaults[] = {name, style, {attr::oldAssemblyOption, defaults::Removed{}}};

const CommandGroup::Command commands[] = {
    {"RvcAssembly", fillSettings<folderDefaults>},
    {"RvcAddAssemblyOffset"},
    {"RvcCreateAssembly", fillSettings<creationDefaults>},
    {"RvcCreateAssemblyStyle"},
    {"RvcCreateAssemblyTool"},
    {"RvcEditAssemblyProperties"},
    {"RvcEditAssemblyStyle"},
    // Whoever brings assemblies into the drawing, or takes them out, does not wait for roads meanwhile.
    {.name = "RvcInsAssemblyToMSpace", .letsRoadsWait = true},
    {.name = "RvcRemAllAsmsFromMSpace", .letsRoadsWait = true},
    {.name = "RvcRemAssemblyFromMSpace", .letsRoadsWait = true},
    {"RvcRemoveAssemblyOffset"},
    {"RvcRenameAssemblyGroupsToSide"},
    {"RvcRenameSubassembliesToMacro"},
};
const CommandGroup group("RvcCsiAssembly", "RvcAssembly", commands);

} // namespace
