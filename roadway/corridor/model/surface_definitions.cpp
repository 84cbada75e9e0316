#include "roadway/corridor/model/surface_definitions.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/styles/style.h"
#include "roadway/common/json_text.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/sections/code_names.h"
#include "roadway/sections/filed_by_code.h"

namespace {

void fileCodes(FieldList& file, CorridorSurface::Codes& codes) {
    fileByCode(file, codes, [&](bool& option) { file.value(option); });
}

void fileOwnerFlag(FieldList& file, FeatureLineOwner& owner) {
    bool isOffset = !owner.isMain;
    file.value(isOffset);
    owner.isMain = !isOffset;
}

/// Files a material. Old drawings have a style there, which names the material.
void fileMaterial(FieldList& file, CxDbObjectId& material) {
    file.hardPointer(material);
    if (!file.reading() || file.version() >= 572 || material.isNull()) return;
    const CxDbDatabase* drawing = material.database();
    const auto style = open<RvcDbStyle>(material, Access::read);
    material = style ? valueOf(*style, attr::oldMaterial, CxDbObjectId()) : CxDbObjectId();
    if (material.isNull() && drawing) material = drawing->currentMaterial();
}

/// Files a reference to a feature line as a mask stores it.
void fileMaskReference(FieldList& file, RvcFeatureLineReference& reference) {
    const uint16_t version = file.version();
    FeatureLineAddress& address = reference.address;
    address.fileBaseline(file);
    file.value(address.line);
    fileCodeName(file, address.code);
    file.value(reference.isReversed);
    file.valueSince(223, reference.span.start, 0);
    file.valueSince(223, reference.span.end, 0);
    file.valueSince(223, reference.fromStart, true);
    file.valueSince(223, reference.toEnd, true);
    if (version < 318) return;
    fileOwnerFlag(file, address.owner);
    file.softPointer(address.owner.alignmentId);
    file.value(address.owner.guid);
    file.value(reference.offsetName);
}

void filePatternLine(FieldList& file, RvcFeatureLineReference& reference) {
    reference.address.fileBaseline(file);
    file.value(reference.address.line);
    file.value(reference.address.code);
    file.value(reference.isReversed);
}

void filePatternOwner(FieldList& file, FeatureLineOwner& owner) {
    fileOwnerFlag(file, owner);
    if (owner.isMain) return;
    file.hardPointer(owner.alignmentId);
    // In old drawings completeSlopePatterns finds it again.
    if (file.version() >= 1220) file.value(owner.guid);
}

/// Removes surfaces whose name another one has: old versions allowed that.
void removeRepeated(std::vector<CorridorSurface>& surfaces) {
    std::set<std::string> names;
    std::erase_if(surfaces, [&](const CorridorSurface& surface) { return !names.insert(surface.name).second; });
}

} // namespace

void CorridorSurface::fields(FieldList& file) {
    const uint16_t version = file.version();
    const bool isForFile = file.kind() == FilerKind::file;
    file.valueSince(436, guid, guid);
    if (version >= 443) {
        CxDbObjectId none;
        file.softPointer(keepsSurface || !isForFile || file.reading() ? surfaceEntityId : none);
    }
    std::optional<RvcSurfaceTin> triangles; // some drawings have them here too; they follow from the results
    if (version >= 196) file.optional(triangles);
    file.value(name);
    if (version >= 1220) file.value(description);
    file.value(keepsSurface);
    file.value(secondFlag);
    file.hardPointer(styleId);
    file.hardPointer(secondId);
    if (version >= 201) fileMaterial(file, renderMaterialId);
    fileCodes(file, linkCodes);
    fileCodes(file, pointCodes);
    if (version >= 166) fileCodes(file, featureLineCodes);
    file.valueSinceAs<uint32_t>(551, linkMergeMode, RvcImpCorridor::LinkMerge::none);
}

void SurfaceMask::fields(FieldList& file) {
    const uint16_t version = file.version();
    file.value(name);
    file.value(description);
    fileMaterial(file, renderMaterialId);
    file.value(flags);
    if (file.reading()) {
        polygon.clear();
        references.clear();
    }
    if (version >= 407 && flags & isPolygon) file.list(polygon);
    if (followsLines()) {
        const uint32_t count = file.count(references.size());
        for (uint32_t i = 0; i < count && file; ++i) {
            if (file.reading()) references.emplace_back();
            fileMaskReference(file, references[i]);
        }
    }
    if (version >= 746 && flags & isCorridorExtents) file.value(std::vector<CxGePoint3d>());
    if (version >= 206 && version <= 222) {
        file.value(std::array<double, 2>{});
        file.value(std::array<bool, 2>{true, true});
    }
}

void SlopePattern::fields(FieldList& file) {
    const uint16_t version = file.version();
    if (version < 206) {
        file.value(std::string());
        file.value(std::string());
    } else
        filePatternLine(file, upper);
    if (version >= 211) filePatternLine(file, lower);
    if (version >= 1000) {
        filePatternOwner(file, upper.address.owner);
        filePatternOwner(file, lower.address.owner);
    }
    file.hardPointer(styleId);
    file.value(span);
    file.value(fromStart);
    file.value(toEnd);
}

void RvcImpCorridor::fileSurfaces(FieldList& file, bool partial) {
    file.list(surfaceDefinitions);
    if (file.reading() && file.version() < 436 && database()) // the same ones each time that the drawing is read
        for (uint32_t i = 0; i < surfaceDefinitions.size(); ++i)
            surfaceDefinitions[i].guid = makeNameBasedGuid(*database(), {entity()->objectId()}, {i});
    if (file.reading() && file.version() < 236) removeRepeated(surfaceDefinitions);
    if (!partial) file.valueSince(168, surfaceSettingValue, 0);
    if (file.version() < 201) return;
    file.map(surfaceMasks);
    file.value(slopePatterns);
}

void RvcImpCorridor::completeSlopePatterns() {
    const auto complete = [&](FeatureLineAddress& address) {
        const CorridorBaseline* baseline = baselineAt(address.baseline);
        if (!baseline || address.owner.isMain || !address.owner.alignmentId.isNull() || !address.owner.guid.isNull())
            return;
        std::vector<Guid> found;
        for (const BaselineFeatureLines& lines : baseline->featureLines) {
            const auto ofCode = lines.linesByCode.find(address.code);
            if (!lines.owner.isMain && lines.owner.alignmentId.isNull() && ofCode != lines.linesByCode.end() &&
                address.line < ofCode->second.size())
                found.push_back(lines.owner.guid);
        }
        if (found.size() == 1) address.owner.guid = found[0];
    };
    slopePatterns.editEach([&](SlopePattern& pattern) {
        complete(pattern.upper.address);
        complete(pattern.lower.address);
    });
}
