// What drawings remember for the commands of subassemblies.
#include "platform/attributes/attribute_definitions.h"
#include "platform/framework/resource_texts.h"
#include "roadway/common/command_group.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/attribute_ids.h"

namespace {

constexpr ResourceText fromPolylines{3283}, adding{3716}; // headings

std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::polylineMidOrdinate, "SubassemblyCommandMidOrdinate", {1650}, {1658}, distance,
                     fromPolylines),
        attributeRow(attr::polylineLinkCreation, "SubassemblyCommandLinkCreation", {1651}, {1662}, choice,
                     fromPolylines, {.choices = {{0, {1659}}, {1, {1660}}, {2, {1661}}}}),
        attributeRow(attr::toolSide, "SubassemblyCommandCurrentSide", {1652}, {1663}, choice, adding,
                     {.choices = {{0, rightSide}, {1, leftSide}}}),
        attributeRow(attr::toolDetectsSide, "SubassemblyCommandAutoDetectSide", {1653}, {1664}, onOff, adding),
        attributeRow(attr::toolGroupName, "SubassemblyCommandGroupName", {1654}, {1667}, choice, adding,
                     {.choices = {{0, {1665}}, {1, {1666}}}}),
        attributeRow(attr::toolAsksForGroupName, "SubassemblyCommandGroupNamePrompt", {1655}, {1664}, onOff, adding),
        attributeRow(attr::toolSubassemblyName, "SubassemblyCommandMacroSAName", {1656}, {1670}, choice, adding,
                     {.choices = {{0, {1668}}, {1, {1669}}}}),
        attributeRow(attr::toolAsksForSubassemblyName, "SubassemblyCommandSANamePrompt", {1657}, {1671}, onOff, adding),
    };
}
const RvcAttributeInitializer initializer("RvcCsiSubAssembly", definitions());

// ---- What a drawing begins with

const SettingDefault folderDefaults[] = {
    {attr::subassemblyNameTemplate, defaults::Template{"${0404D00B} (${0304D019}) - (${0400101E})"}},
    {attr::subassemblyNameTemplateWithoutCode, defaults::Template{"@1526@ - (${0400101E})"}},
    {attr::codeSetStyle, defaults::Reference{defaultStyle<styles::codeSet>}},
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
