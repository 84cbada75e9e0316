// What drawings remember for the commands of subassemblies.
#include "platform/attributes/attribute_definitions.h"
#include "platform/framework/resource_texts.h"
#include "roadway/common/command_group.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/attribute_ids.h"

namespace {

constexpr ResourceText fromPolylines{3283}, adding{3716}; // headings

AttributeDefinition definition(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                               ValueKind kind, const ResourceText& heading, std::vector<Choice> choices = {}) {
    return {.id = id,
            .name = name,
            .displayName = {displayName},
            .description = {description},
            .kind = kind,
            .heading = heading,
            .choices = std::move(choices)};
}

const AttributeDefinition definitions[] = {
    definition(attr::polylineMidOrdinate, "SubassemblyCommandMidOrdinate", 1650, 1658, ValueKind::distance,
               fromPolylines),
    definition(attr::polylineLinkCreation, "SubassemblyCommandLinkCreation", 1651, 1662, ValueKind::choice,
               fromPolylines, {{0, {1659}}, {1, {1660}}, {2, {1661}}}),
    definition(attr::toolSide, "SubassemblyCommandCurrentSide", 1652, 1663, ValueKind::choice, adding,
               {{0, rightSide}, {1, leftSide}}),
    definition(attr::toolDetectsSide, "SubassemblyCommandAutoDetectSide", 1653, 1664, ValueKind::onOff, adding),
    definition(attr::toolGroupName, "SubassemblyCommandGroupName", 1654, 1667, ValueKind::choice, adding,
               {{0, {1665}}, {1, {1666}}}),
    definition(attr::toolAsksForGroupName, "SubassemblyCommandGroupNamePrompt", 1655, 1664, ValueKind::onOff, adding),
    definition(attr::toolSubassemblyName, "SubassemblyCommandMacroSAName", 1656, 1670, ValueKind::choice, adding,
               {{0, {1668}}, {1, {1669}}}),
    definition(attr::toolAsksForSubassemblyName, "SubassemblyCommandSANamePrompt", 1657, 1671, ValueKind::onOff,
               adding),
};
const RvcAttributeInitializer initializer("RvcCsiSubAssembly", definitions);

// ---- What a drawing begins with

const SettingDefault folderDefaults[] = {
    {attr::subassemblyNameTemplate, defaults::Template{"${0404D00B} (${0304D019}) - (${0400101E})"}},
    {attr::subassemblyNameTemplateWithoutCode, defaults::Template{"@1526@ - (${0400101E})"}},
    {attr::codeSetStyle,
     defaults::Reference{[](CxDbDatabase* database) { return defaultStyle(styles::codeSet, database, true); }}},
};
const SettingDefault toolDefaults[] = {
    {attr::toolSide, 0},
    {attr::toolDetectsSide, true},
    {attr::toolGroupName, 0},
    {attr::toolAsksForGroupName, false},
    {attr::toolSubassemblyName, 0},
    {attr::toolAsksForSubassemblyName, false},
};
const SettingDefault polylineDefaults[] = {{attr::polylineMidOrdinate, 0.01}, {attr::polylineLinkCreation, 2}};

const CommandGroup::Command commands[] = {
    {"RvcSubAssembly", fillSettings<folderDefaults>},
    {"RvcAddSubassemblyCode"},
    {"RvcAddSubassemblyShape"},
    {"RvcAddSubassemblyToAssembly"},
    {"RvcConvertVBASAsToDotNET"},
    {"RvcCopySubassemblyTo"},
    {"RvcCreateSubAssemblyStyle"},
    {"RvcCreateSubAssemblyTool", fillSettings<toolDefaults>},
    {"RvcCreateSubFromPline", fillSettings<polylineDefaults>},
    {"RvcEditSubAssemblyStyle"},
    {"RvcEditSubassemblyProperties"},
    {"RvcEditSubassemblysAssembly"},
    {"RvcImportTools"},
    {"RvcInsertSAToModelSpace"},
    {"RvcListSubAssemblyStyle"},
    {"RvcMirrorSubassembly"},
    {"RvcMoveSubassemblyTo"},
    {"RvcRemoveSAFromModelSpace"},
    {"RvcRemoveSAsFromModelSpace"},
    {"RvcRemoveSubassemblyCodes"},
    {"RvcRemoveSubassemblyShape"},
    {"RvcSelectSimilarSA"},
    {"RvcSubassemblyClearOffset"},
    {"RvcSubassemblyModifyHook"},
};
const CommandGroup group("RvcCsiSubAssembly", "RvcSubAssembly", commands);

} // namespace
