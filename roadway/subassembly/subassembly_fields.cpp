// What a drawing keeps of a subassembly, in all versions that were ever written.
#include "platform/attributes/attribute_ids.h"
#include "platform/attributes/name_handle.h"
#include "platform/host/db/database.h"
#include "platform/styles/style.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/sections/code_names.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/drawing_inputs.h"
#include "roadway/subassembly/subassembly.h"

namespace {

constexpr std::string_view oldStockTexts = "VTRStockSubassemblyScriptsRC.dll";

/// Passes over something that old versions stored and nobody needs.
template <class V> void passOver(FieldList& file) { file.value(V()); }
void passOverPointer(FieldList& file) {
    CxDbObjectId id;
    file.hardPointer(id);
}

} // namespace

void SubassemblyCodeName::fields(FieldList& file) {
    file.value(assemblyPath);
    file.value(className);
}

void SubassemblyHelp::fields(FieldList& file) {
    // The parameter hides the member of the same name, hence this->file.
    for (std::string* text : {&this->file, &command, &data})
        file.value(*text);
}

// Reads and writes with the same statements, so their order is the stored format, and a new field
// needs a version check of its own. A drawing of version 500, for example, has localName as a
// field but still takes subassemblyName from the attributes.
void RvcImpSubassembly::fields(FieldList& file) {
    RvcImpGeo::fields(file);
    const uint16_t version = file.version();
    if (version < 930) takeOldName(file, subassemblyName);
    if (version < 158 || !file) return;

    if (version >= 930) file.value(subassemblyName);
    if (version >= 347)
        file.value(localName);
    else
        takeOldName(file, localName);
    file.value(code);
    if (version >= 220) file.value(help);
    if (version >= 402) file.value(resourceModule);
    // Drawings below 402 bring no module, so an empty one counts as stock too. The replacement is
    // made on reading from a file; other kinds of filer get back what they stored.
    const bool isStock = resourceModule.empty() || resourceModule == oldStockTexts;
    if (file.reading() && file.kind() == FilerKind::file && isStock)
        resourceModule = RvcZBRSubassemblyPathUtils::stockTexts;

    file.softPointer(assemblyId);
    file.hardPointer(styleId);
    file.value(layoutData);
    // The id is set after layoutData has been read, and is left alone while the entity has none.
    if (file.reading() && entity() && !entity()->objectId().isNull()) layoutData.setSubassemblyId(entity()->objectId());
    fileCodeSetStyle(file);
    if (version >= 183) fileKindOfCode(file);
    if (version >= 226) {
        file.value(defaultLoop.offset);
        file.value(defaultLoop.isOn);
    } else if (file.reading()) {
        // Before 226 the switch of the loop was a flag of the layout, so layoutData has to be read
        // before this.
        defaultLoop = {0, layoutData.flagBit1()};
    }
    if (version >= 304) fileLabelSettings(file);
    if (version >= 664) file.value(auxiliaryString);
    if (version >= 705) file.value(extraOption);
    if (version >= 921) file.value(drawable);
    // Comes last, when the fields above have their values.
    if (file.reading()) noteDrawingInputs(*this);
}

/// Takes the name out of drawings in which subassemblies had one name only.
void RvcImpSubassembly::takeOldName(const FieldList& file, std::string& name) const {
    // Nothing is found while writing, and the name then stays as it is; it also stays if the
    // attribute is missing.
    const RvcAttribute* stored = file.reading() ? attributes().find(attr::name) : nullptr;
    if (stored) name = nameText(stored->get<NameHandle>().value_or(NameHandle{}));
}

void RvcImpSubassembly::fileCodeSetStyle(FieldList& file) {
    const uint16_t version = file.version();
    if (version < 180) {
        // The style itself stood here, and nothing behind it: it is left unread.
        if (file.reading()) codeSetStyleId = defaultStyle(styles::codeSet, database(), true);
    } else {
        file.hardPointer(codeSetStyleId);
        // Versions 180 to 186 stored three more pointers here, and from 182 on a bool behind them.
        // Version 185 thus has the style, three pointers and a bool, but no code switches.
        if (version < 187)
            for (int i = 0; i < 3; ++i)
                passOverPointer(file);
    }
    if (version >= 190) file.value(codeSwitches);
    if (version >= 182 && version <= 186) passOver<bool>(file);
}

void RvcImpSubassembly::fileKindOfCode(FieldList& file) {
    const uint16_t version = file.version();
    if (version >= 425) {
        file.valueAs<int32_t>(codeKind);
        file.value(classId);
    } else {
        // Before 425 a single bool told whether there was code. On reading, false becomes macro,
        // and classId keeps its value.
        bool hasNoCode = codeKind == SubassemblyCodeKind::none;
        file.value(hasNoCode);
        if (file.reading()) codeKind = hasNoCode ? SubassemblyCodeKind::none : SubassemblyCodeKind::macro;
    }
    if (version >= 219) file.value(useEmbeddedProject);
}

void RvcImpSubassembly::fileLabelSettings(FieldList& file) {
    for (const ElementKind kind : elementKinds)
        file.map(elementLabelSettings.of(kind), [&](ElementLabelKey& key, RvcLabel& label) {
            file.value(key.index);
            // Only links have segments; storing one for points or shapes would shift the fields
            // that follow.
            if (kind == ElementKind::link) file.value(key.segment);
            fileCodeName(file, key.code);
            file.value(label);
        });
}
