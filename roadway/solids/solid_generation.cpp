#include "roadway/solids/solid_generation.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/solid/solid_entity.h"
#include "roadway/common/text_file.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/corridor/rebuild/cross_section.h"
#include "roadway/roadwaystate/run_reports.h"
#include "roadway/solids/region_solids.h"
#include "roadway/solids/solid_properties.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>
#include <unordered_map>

// ---- Into the drawing

namespace {

template <class Entity> CxDbObjectId addEntity(CxDbDatabase& drawing, const GeneratedSolid& solid) {
    auto entity = std::make_unique<Entity>();
    if (entity->setBody(solid.body) != Crvx::eOk) return {};
    entity->setDatabaseDefaults(&drawing);
    entity->setColor(solid.colour);
    const auto layerCount = [&] { return open<ObjectDictionary>(drawing.layers(), Access::read)->entries().size(); };
    const size_t countBefore = layerCount();
    const CxDbObjectId layer = provideLayer(solid.layer, &drawing);
    if (layerCount() > countBefore)
        if (const auto record = open<LayerRecord>(layer, Access::write)) {
            record->assertWriteEnabled();
            record->colour = solid.layerColour.isByLayer() ? CxCmColor::index(7) : solid.layerColour;
        }
    entity->setLayer(layer);
    const auto added = drawing.add(std::move(entity));
    return added ? added->objectId() : CxDbObjectId();
}

} // namespace

bool GeneratedSolid::addTo(CxDbDatabase& drawing) {
    record.solidId = isSolid ? addEntity<CxDb3dSolid>(drawing, *this) : addEntity<CxDbBody>(drawing, *this);
    record.givenLook = record.look();
    return !record.solidId.isNull();
}

// ---- What can be selected

namespace {

/// The colour of a style's fill or line; one that follows its layer has the layer's.
std::optional<CxCmColor> colourOf(CxDbObjectId styleId, int component) {
    const auto style = open<RvcDbStyle>(styleId, Access::read);
    const DisplayStyle* look = style ? std::as_const(*style).displayComponent(component, StyleView::model) : nullptr;
    if (!look) return {};
    if (look->colour != CxCmColor().colorIndex()) return CxCmColor::index(look->colour);
    const auto layer = open<LayerRecord>(look->layer, Access::read);
    return layer ? std::optional(layer->colour) : std::nullopt;
}

/// The colour of an element, by the first of its codes that has one.
std::optional<CxCmColor> codeColour(const RvcRoadwayStyleSetData& styles, ElementKind kind, const CodeList& codes) {
    const int component = kind == ElementKind::shape ? int(RvcDbRoadwayShapeStyle::fill) : 0;
    for (const std::string& code : codes)
        if (const RvcCodeStyleEntry* entry = styles.of(kind).find(code))
            if (const auto colour = colourOf(entry->styleId, component)) return colour;
    return {};
}

auto& stylesOf(RvcCorridorSolidSubassemblyEntry& entry, ElementKind kind) {
    return kind == ElementKind::link ? entry.linkStyles : entry.shapeStyles;
}
const auto& stylesOf(const RvcCorridorSolidSubassemblyEntry& entry, ElementKind kind) {
    return kind == ElementKind::link ? entry.linkStyles : entry.shapeStyles;
}

const RvcCorridorSolidStyle* styleFor(const std::vector<RvcCorridorSolidSubassemblyEntry>& entries,
                                      const SweptBody& swept) {
    const auto entry = std::ranges::find(entries, swept.subassembly, &RvcCorridorSolidSubassemblyEntry::subassemblyId);
    if (entry == entries.end()) return nullptr;
    const auto& styles = stylesOf(*entry, swept.kind);
    const auto style =
        std::ranges::find(styles, RvcCorridorSolidStyle::keyOf(swept.codes), &RvcCorridorSolidStyle::codesKey);
    return style == styles.end() ? nullptr : &*style;
}

} // namespace

std::string solidLayerTemplate(const RvcDbCorridor& corridor) {
    commandSettings(corridor.database(), exportToSolids); // made with its defaults when it is missing
    return setting<std::string>(corridor.database(), exportToSolids, attr::solidLayerTemplate, {});
}

std::vector<RvcCorridorSolidSubassemblyEntry>
buildSubassemblyEntries(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                        const RvcCorridorSolidStyle& defaultStyle,
                        const std::vector<RvcCorridorSolidSubassemblyEntry>& oldEntries) {
    const auto codeSet = open<RvcDbRoadwayStyleSet>(corridor.codeSetStyleId(), Access::read);
    const RvcRoadwayStyleSetData styles = codeSet ? codeSet->styles() : RvcRoadwayStyleSetData();
    std::vector<RvcCorridorSolidSubassemblyEntry> entries;
    if (!corridor.imp().regionAt(baseline, region)) return entries;
    const auto solids = solidsOfRegion(corridor.imp().baselines[baseline], region);
    std::vector<SweptBody> all = solids->bodies;
    all.insert(all.end(), solids->failed.begin(), solids->failed.end()); // they may succeed another time
    for (const SweptBody& swept : all) {
        if (styleFor(entries, swept)) continue;
        auto entry = std::ranges::find(entries, swept.subassembly, &RvcCorridorSolidSubassemblyEntry::subassemblyId);
        if (entry == entries.end()) {
            entry = entries.emplace(entries.end());
            entry->subassemblyId = swept.subassembly;
        }
        RvcCorridorSolidStyle style = defaultStyle;
        if (const RvcCorridorSolidStyle* old = styleFor(oldEntries, swept))
            style = *old;
        else if (const auto colour = codeColour(styles, swept.kind, swept.codes))
            style.solidColor = style.secondColor = *colour;
        else
            style.secondColor = style.solidColor;
        style.subassemblyName = nameOf(swept.subassembly);
        style.codesKey = RvcCorridorSolidStyle::keyOf(swept.codes);
        style.extraText = solidSideText(swept.subassembly);
        style.corridorName = corridor.name();
        style.exported = true;
        stylesOf(*entry, swept.kind).push_back(std::move(style));
    }
    return entries;
}

RvcCorridorSolidBaselineEntry buildBaselineEntry(const RvcDbCorridor& corridor, uint32_t baseline,
                                                 const RvcCorridorSolidStyle& defaultStyle,
                                                 RvcCorridorSolidBaselineEntry old, const std::set<Guid>& asBefore) {
    const std::vector<RvcCorridorSolidRegionGroup> oldGroups = std::exchange(old.groups, {});
    RvcCorridorSolidBaselineEntry entry = std::move(old);
    entry.baselineIndex = baseline;
    const CorridorBaseline& source = corridor.imp().baselines[baseline];
    const std::vector<RegionRange> ranges = source.regionRanges();
    std::unordered_map<uint32_t, std::vector<RvcCorridorSolidSubassemblyEntry>> oldSubassemblies; // by region
    for (const RvcCorridorSolidRegionGroup& group : oldGroups)
        if (!group.regions.empty() && !group.regions.front().subassemblies.empty())
            oldSubassemblies.try_emplace(group.regions.front().regionIndex, group.regions.front().subassemblies);
    for (uint32_t i = 0; i < ranges.size(); ++i) {
        if (source.regions[i].stationData().empty()) continue;
        RvcCorridorSolidRegionEntry region;
        region.span = ranges[i];
        region.regionIndex = i;
        region.color = defaultStyle.solidColor;
        region.text = defaultStyle.layerNameTemplate;
        region.subassemblies = std::move(oldSubassemblies[i]);
        if (!asBefore.contains(source.regions[i].stations.guid))
            region.subassemblies = buildSubassemblyEntries(corridor, baseline, i, defaultStyle, region.subassemblies);
        RvcCorridorSolidRegionGroup& group = entry.groups.emplace_back();
        group.span = region.span;
        group.name = source.regions[i].name;
        group.regions.push_back(std::move(region));
    }
    entry.dropOtherKinds();
    return entry;
}

// ---- The solids

namespace {

/// The fields that the names of layers can be made of.
RvcAttributeBin layerFields(const RvcCorridorSolidStyle& style, const RvcCorridorSolidRegionGroup& group,
                            uint32_t index, CxDbObjectId alignmentId) {
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    const auto shown = [&](double raw) { return alignment ? alignment->displayStation(raw) : raw; };
    RvcAttributeBin fields;
    for (RvcAttribute field :
         {RvcAttribute(attr::solidRegionStart, shown(group.span.start)),
          RvcAttribute(attr::solidRegionEnd, shown(group.span.end)),
          RvcAttribute(attr::solidShapeIndex, static_cast<int32_t>(index)),
          RvcAttribute(attr::solidRegionName, group.name),
          RvcAttribute(attr::solidSubassemblyName, style.subassemblyName),
          RvcAttribute(attr::solidCodeNames, style.codesKey), RvcAttribute(attr::solidShapeCodes, style.codesKey),
          RvcAttribute(attr::solidLinkCodes, style.codesKey), RvcAttribute(attr::solidSide, style.extraText),
          RvcAttribute(attr::solidCorridorName, style.corridorName)})
        fields.attributes().set(std::move(field));
    return fields;
}

/// Whether a region has cross-sections. One that is switched off has at most what users have entered at its stations.
bool isDrawn(const CorridorRegion& region) {
    return std::ranges::any_of(region.stationData(), [](const auto& result) {
        return std::ranges::any_of(result.second.records(),
                                   [](const auto& record) { return record.second.pointCount() > 0; });
    });
}

class Generator {
public:
    Generator(const RvcDbCorridor& corridor, const SolidBaselines& selected, const std::set<Guid>& asBefore)
        : corridor_(corridor),
          selected_(selected),
          asBefore_(asBefore) {}

    GeneratedSolids run() {
        for (const RvcCorridorSolidBaselineEntry& entry : selected_) {
            if (entry.baselineIndex >= corridor_.baselineCount()) continue;
            const CorridorBaseline& baseline = corridor_.imp().baselines[entry.baselineIndex];
            if (!open<RvcDbAlignment>(baseline.alignmentId, Access::read)) continue; // its solids stay as they are
            for (const RvcCorridorSolidRegionGroup& group : entry.groups)
                for (const RvcCorridorSolidRegionEntry& region : group.regions)
                    if (region.state != SolidChoice::none && region.regionIndex < baseline.regions.size() &&
                        !asBefore_.contains(baseline.regions[region.regionIndex].stations.guid))
                        addRegion(entry, group, region);
            noteOverlaps(baseline);
        }
        const RvcCorridorSolidSettings user; // no drawing decides which files are written
        if (user.recordDebugInfo && !user.debugOutputFilePath.empty() && !report_.empty())
            CxCStdioFile(RvcFilename(user.debugOutputFilePath), CxCStdioFile::Mode::append).WriteString(report_);
        return std::move(result_);
    }

private:
    /// Sweeps all of a region, or a part with sections at both ends.
    std::shared_ptr<const RegionSolids> sweep(uint32_t baselineIndex, const RvcCorridorSolidRegionEntry& entry,
                                              bool isPlain) const {
        const CorridorBaseline& baseline = corridor_.imp().baselines[baselineIndex];
        const CorridorRegion& region = baseline.regions[entry.regionIndex];
        const StationSpan whole = baseline.regionSpan(entry.regionIndex);
        if (entry.span.covers(whole) && !isPlain) return solidsOfRegion(baseline, entry.regionIndex);
        SweepOptions options;
        options.span = {std::max(entry.span.start, whole.start), std::min(entry.span.end, whole.end)};
        options.withoutHoles = isPlain;
        for (const double station : {options.span.start, options.span.end})
            if (!region.dataAtStation(station))
                if (auto section = sectionBetweenResults(baseline, region, station, LooseParts::end))
                    options.further.emplace(station, std::move(*section));
        return std::make_shared<const RegionSolids>(sweepRegion(baseline, entry.regionIndex, options));
    }

    /// Says where regions of a baseline lie over each other that both have solids there.
    void noteOverlaps(const CorridorBaseline& baseline) {
        constexpr ResourceText regionsOverlap{2241};
        const auto regions = std::exchange(swept_, {});
        const auto text = [&](double station) {
            return stationText(baseline.alignmentId, station, corridor_.database());
        };
        for (auto region = regions.begin(); region != regions.end(); ++region)
            for (auto other = regions.begin(); other != region; ++other)
                if (const auto both = intersectRanges(other->second, region->second);
                    both && other->first != region->first && both->end - both->start > corridorTolerance)
                    result_.problems.push_back(resourceText(regionsOverlap, baseline.regions[other->first].name,
                                                            baseline.regions[region->first].name, text(both->start),
                                                            text(both->end)));
    }

    void addRegion(const RvcCorridorSolidBaselineEntry& ofBaseline, const RvcCorridorSolidRegionGroup& group,
                   const RvcCorridorSolidRegionEntry& entry) {
        const uint32_t baselineIndex = ofBaseline.baselineIndex;
        RvcCorridorSolidRecord common;
        common.baselineIndex = baselineIndex;
        common.regionIndex = entry.regionIndex;
        common.assemblyId = corridor_.regionAssembly(baselineIndex, entry.regionIndex).value_or(CxDbObjectId());
        common.corridorId = corridor_.objectId();
        common.resolveGuids(corridor_);
        const CorridorBaseline& baseline = corridor_.imp().baselines[baselineIndex];
        const StationSpan whole = baseline.regionSpan(entry.regionIndex);
        common.making.reach = PieceReach{whole, true};
        const CorridorRegion& region = baseline.regions[entry.regionIndex];
        const bool hasNoRoad = !isDrawn(region) && !region.build.isOutOfDate();
        // What was selected of the region may not belong to it any more, or have no road.
        if (!intersectRanges(entry.span, whole) || hasNoRoad) {
            result_.regions.insert(common.regionGuid);
            return;
        }
        if (!isDrawn(region)) { // its solids wait for its next build, as it does
            report_ += reportOf({.hasNoSections = true});
            return;
        }
        const auto solids = sweep(baselineIndex, entry, ofBaseline.options.plainLoft);
        report_ += reportOf(solids->problems);
        std::ranges::move(sentencesOf(solids->problems), std::back_inserter(result_.problems));
        if (!solids->problems.hasNoSections) result_.regions.insert(common.regionGuid);
        if (!solids->bodies.empty()) swept_.emplace_back(entry.regionIndex, *intersectRanges(entry.span, whole));
        for (const SweptBody& swept : solids->failed)
            if (swept.body.fault() != Kgm::Fault::noVolume) // a layer without thickness is not there
                result_.failed.push_back(recordOf(common, swept));
        for (const SweptBody& swept : solids->bodies) {
            const RvcCorridorSolidStyle* style =
                swept.kind == ElementKind::point ? nullptr : styleFor(entry.subassemblies, swept);
            if (!style || !style->exported) continue;
            add(common, swept, *style, group);
            result_.solids.back().isSolid = ofBaseline.options.shapesAsSolids && swept.kind == ElementKind::shape;
        }
    }

    /// The record of a swept body. The one that it is given knows where the region lies.
    static RvcCorridorSolidRecord recordOf(RvcCorridorSolidRecord record, const SweptBody& swept) {
        record.codes = swept.codes;
        record.occurrenceIndex = swept.occurrence;
        record.onMainBaseline = swept.owner.isMain;
        if (!swept.owner.isMain) {
            record.keyObjectId = swept.owner.alignmentId;
            record.keyGuid = swept.owner.guid;
        }
        record.isLink = swept.kind == ElementKind::link;
        record.subassemblyId = swept.subassembly;
        record.making.reach = PieceReach{swept.span, swept.span.covers(record.making.reach->span)};
        record.making.rank = swept.rank;
        return record;
    }

    void add(const RvcCorridorSolidRecord& common, const SweptBody& swept, const RvcCorridorSolidStyle& style,
             const RvcCorridorSolidRegionGroup& group) {
        GeneratedSolid& solid = result_.solids.emplace_back();
        solid.record = recordOf(common, swept);
        solid.body = swept.body;
        solid.colour = style.solidColor;
        solid.layerColour = style.secondColor;
        const CxDbObjectId alignment = corridor_.imp().baselines[common.baselineIndex].alignmentId;
        solid.layer = style.layerMode == RvcCorridorSolidStyle::named
                          ? style.layerName
                          : expandTemplate(style.layerNameTemplate, layerFields(style, group, swept.index, alignment));
    }

    const RvcDbCorridor& corridor_;
    const SolidBaselines& selected_;
    const std::set<Guid>& asBefore_;
    GeneratedSolids result_;
    std::vector<std::pair<uint32_t, StationSpan>>
        swept_; // regions of the present baseline, as far as they were selected
    std::string report_;
};

} // namespace

GeneratedSolids generateSolids(const RvcDbCorridor& corridor, const SolidBaselines& selected,
                               const std::set<Guid>& asBefore) {
    return Generator(corridor, selected, asBefore).run();
}
