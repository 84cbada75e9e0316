// Edits of what stands around the roads: layers, units, styles, quantities, paper, pieces that were taken from a road.
#include "platform/alignments/curb_return.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/featurelines/site.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/tables.h"
#include "platform/profiles/profile.h"
#include "platform/profiles/profile_view.h"
#include "platform/sections/section_view.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/property_sets.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/solid/solid_entity.h"
#include "platform/styles/style.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/location_label.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/sectioncorridor/point_labeling.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/transitions/transition.h"
#include "roadway/transitions/transition_csv.h"
#include "roadway/transitions/transition_json.h"
#include "sample/corridor.h"
#include "tests/days/choices.h"

namespace {

// ---- Settings of the whole drawing

std::function<void(Drawing&)> switchAgain(const LayerRecord& layer, bool LayerRecord::*which) {
    // The flag is flipped from whatever it is by then, not set to a remembered value, so running
    // this after one change brings the old state back. The lambda captures the pointer to the
    // member and gets the record itself as now.
    return later<LayerRecord>(layer, [=](Drawing&, LayerRecord& now) {
        // The flags are plain fields without a setter that could do this, so write access is
        // asserted by hand before the change.
        now.assertWriteEnabled();
        now.*which = !(now.*which);
    });
}
// Turns a layer off or on, freezes or thaws it, or gives it another colour or name. The first two
// hand back a function that flips the same flag again; the other two return no more than a text.
// Here and in the edits below, an empty text stands for an edit that did not come about.
Made changeLayerTable(Drawing& drawing, Dice& dice) {
    const auto layer = any<LayerRecord>(drawing, dice);
    layer->assertWriteEnabled();
    // Copied before the switch, so that the text names the layer as it was called before the last
    // case adds a plus to its name.
    const std::string name = layer->name;
    switch (dice.below(4)) {
    case 0:
        layer->off = !layer->off;
        return {name + (layer->off ? " is off" : " is on"), switchAgain(*layer, &LayerRecord::off)};
    case 1:
        layer->frozen = !layer->frozen;
        return {name + (layer->frozen ? " is frozen" : " is thawed"), switchAgain(*layer, &LayerRecord::frozen)};
    // The 1 keeps index 0 out: throws of 0 to 5 give the colours 1 to 6.
    case 2: layer->colour = CxCmColor::index(1 + dice.below(6)); return name + " has another colour";
    default:
        // Layer 0 has to be there under this name in a CAD drawing, so it is not renamed.
        if (name == "0") return "";
        layer->name += "+";
        return name + " has another name";
    }
}
/// Lets new junctions have traffic on the other side.
Made changeTraffic(Drawing& drawing, Dice&) {
    // The side is kept with the settings of the command that creates junctions. A missing value
    // reads as 0, and whatever is not 1 counts as right: from 0 the setting goes to 1 and the text
    // says left.
    const auto settings = open<RvcDbSettings>(commandSettings(&drawing, createIntersectionSettings), Access::write);
    const bool isLeft = valueOf(*settings, attr::trafficSide, 0) == 1;
    setValue(*settings, attr::trafficSide, isLeft ? 0 : 1);
    return isLeft ? "on the right" : "on the left";
}
Made changeUnit(Drawing& drawing, Dice&) {
    const bool isMetre = linearUnit(&drawing) == unit::metre;
    // Kept for the way back, since a drawing may be in a third unit: that goes to metres here, and
    // the returned function restores the third unit, not feet.
    const auto old = linearUnit(&drawing);
    setLinearUnit(drawing, isMetre ? unit::foot : unit::metre);
    return {isMetre ? "feet" : "metres", [=](Drawing& there) { setLinearUnit(there, old); }};
}
// Audits the drawing and has the audit repair what it finds. The text gives the number of errors
// even if it is 0, so this edit has a text in each case. eraseStyle uses it too, to clean up
// behind itself.
Made mendDrawing(Drawing& drawing, Dice&) {
    CxDbAuditInfo audit;
    audit.fixErrors = true;
    auditDrawing(drawing, audit);
    return say("%d errors", audit.found());
}

// ---- Styles

/// Whether a style can be seen: collections of styles are styles too.
template <class Style> bool isStyle(const Style& style) {
    // The question goes to the owner, not to the style itself: since collections are styles too,
    // what lies in one has an owner that derives from RvcDbStyle. A style with some other owner is
    // left out.
    return style.ownerId().runtimeClass()->derivesFrom(desc<RvcDbStyle>());
}

/// One of the styles that can take the place of another.
CxDbObjectId anotherStyle(CxDbObjectId old, Drawing& drawing, Dice& dice) {
    // The old style is in this list as well, so the answer can be the old one again. A caller that
    // needs a real change has to compare, as changeObjectStyle does. The id must not be null,
    // because its class decides what is looked for.
    CxDbObjectIdArray alike = objectsOf(old.runtimeClass(), &drawing);
    std::erase_if(alike, [](CxDbObjectId id) { return !isStyle(*open<RvcDbStyle>(id, Access::read)); });
    return dice.oneOf(alike);
}
/// Gives an object another style of the same class.
Made changeObjectStyle(Drawing& drawing, Dice& dice) {
    const auto entity = any<RvcDbEntity>(drawing, dice);
    // Without a style there is no class by which anotherStyle could look for others.
    if (!entity || entity->styleId().isNull()) return "";
    const CxDbObjectId old = entity->styleId(), style = anotherStyle(old, drawing, dice);
    // The setter returns an error code, which counts as true if the style was refused. The same
    // style again and a refusal both end as no edit.
    if (style == old || entity->setStyleId(style)) return "";
    return {entity->isA()->name() + (" " + entity->name()), again(*entity, &RvcDbEntity::setStyleId, old)};
}
/// Copies a style or gives it another name.
Made changeStyleList(Drawing& drawing, Dice& dice) {
    const auto style = any(drawing, dice, isStyle<RvcDbStyle>);
    const std::string name = style->name();
    // A null id means that no copy was made. A style called Road gets a twin called Road 2 here,
    // or becomes Road+ below.
    if (dice.oneIn(2)) return style->copyAs(name + " 2").isNull() ? "" : name + " is there twice";
    style->setName(name + "+");
    return name + " has another name";
}
/// Erases a style, which may be in use, and lets an audit find others for those that had it.
Made eraseStyle(Drawing& drawing, Dice& dice) {
    // Declared outside the block because the text is needed after the style has been let go.
    std::string name;
    {
        const auto style = any(drawing, dice, isStyle<RvcDbStyle>);
        // The standard style comes back as soon as somebody needs one.
        if (!style || style->name() == "Standard" || style->erase()) return "";
        // Class and name are joined, as styles of different classes may share a name.
        name = style->isA()->name() + (" " + style->name());
    }
    // Stands behind the block so that the handle to the erased style is gone before the audit goes
    // through the drawing and repairs what referred to it. The text becomes something like the
    // name followed by 3 errors.
    return name + ", " + mendDrawing(drawing, dice).what;
}
// Unlists, lists, renames or restyles one code in a code set. The code is thrown without a look at
// what the set has, so each case checks for itself whether it found something to change.
Made changeCodeSet(Drawing& drawing, Dice& dice) {
    const auto set = any(drawing, dice, isStyle<RvcDbRoadwayStyleSet>);
    const ElementKind kinds[]{ElementKind::point, ElementKind::link, ElementKind::shape};
    const ElementKind kind = dice.oneOf(kinds);
    // Points, links and shapes have a list each. This is a reference into the set, so the cases
    // below change the set directly and nothing has to be written back.
    RvcCodeStyles& styles = set->editStyles().of(kind);
    const char* const codes[]{"Top", "Pave", "Pave1", "ETW", "Crown", "Datum", "Hinge", "Curb"};
    const std::string code = dice.oneOf(codes), which = code + " of " + set->name();
    switch (dice.below(4)) {
    // The number of entries removed is 0 if the code was not listed, and then nothing has changed.
    case 0: return styles.codes.erase(code) == 0 ? "" : which + " is not listed any more";
    // A newly listed code starts with the entry that the list keeps as unmatched.
    case 1: return styles.add(code, styles.unmatched) ? which + " is listed" : "";
    case 2: return styles.rename(code, code + "2") ? which + " is another code" : "";
    default:
        // The search has to come first, since the square brackets would put a missing code into
        // the map. An entry without a style is left alone too, because anotherStyle needs the
        // class of the old one.
        if (!styles.find(code) || styles.codes[code].styleId.isNull()) return "";
        styles.codes[code].styleId = anotherStyle(styles.codes[code].styleId, drawing, dice);
        return which + " looks otherwise";
    }
}

// ---- Lines that belong to roads

Made changeCurbReturn(Drawing& drawing, Dice& dice) {
    const auto line = any<RvcDbAlignment>(drawing, dice,
                                          [](const RvcDbAlignment& each) { return each.curbReturnData().has_value(); });
    if (!line) return "";
    // The data is changed in a copy and handed over as a whole, so that the line can refuse it
    // with an error.
    CurbReturn data = *line->curbReturnData();
    // Has to stand before the switch: it is given the values that the line has now, and the cases
    // below overwrite data. The edits that follow keep to the same order.
    const auto back = again(*line, &RvcDbAlignment::setCurbReturnData, data);
    switch (dice.below(3)) {
    // The type of the form stays as it is; only the number changes.
    case 0: data.form.radius = dice.between(4, 10); break;
    case 1:
        data.form.type = CurbReturnForm::chamfer;
        // One throw serves both legs, so the chamfer is symmetrical.
        data.form.chamferIncoming = data.form.chamferOutgoing = dice.between(2, 6);
        break;
    default:
        // Switches the widening on the incoming side on or off. Its offset and lengths are set to
        // 5 either way, so the data has usable sizes whenever it is on.
        data.form.incoming.widening = !data.form.incoming.widening;
        data.form.incoming.widenedOffset = 5;
        data.form.incoming.segmentLength = data.form.incoming.transitionLength = 5;
    }
    return line->setCurbReturnData(std::move(data)) ? "" : Made{line->name(), back};
}
Made changeEdgeRange(Drawing& drawing, Dice& dice) {
    const auto edge = any(drawing, dice, isEdge);
    if (!edge) return "";
    OffsetAlignmentData data = *edge->offsetData();
    const auto back = again(*edge, &RvcDbAlignment::setOffsetData, data);
    // Stations of an edge's range are measured along its parent, so the road is needed to throw
    // one that lies on it.
    const auto road = open<RvcDbAlignment>(data.parent, Access::read);
    if (!road) return "";
    const double station = dice.between(road->startStation(), road->endStation());
    // Three independent throws: whether the start follows the road, whether the end does, and
    // which of the two gets the station. The station can therefore land on an end that follows its
    // road anyway, which is why the text leaves both open.
    data.range.fromParentStart = dice.oneIn(2);
    data.range.toParentEnd = dice.oneIn(2);
    (dice.oneIn(2) ? data.range.start : data.range.end) = station;
    return edge->setOffsetData(data)
               ? ""
               : Made{say("%s has an end at %.3f, or follows its road", edge->name(), station), back};
}
Made changeEdgeProfile(Drawing& drawing, Dice& dice) {
    const auto profile =
        any<RvcDbVAlignment>(drawing, dice, [](const RvcDbVAlignment& each) { return each.offsetData().has_value(); });
    if (!profile) return "";
    OffsetProfileData data = *profile->offsetData();
    const auto back = again(*profile, &RvcDbVAlignment::setOffsetData, data);
    // The method decides which field gets the number, and the field of the other method keeps its
    // old value. One range serves both: 0.05 is five percent as a slope and 0.05 units as a
    // height.
    data.method = dice.oneIn(2) ? OffsetProfileData::bySlope : OffsetProfileData::byHeight;
    (data.method == OffsetProfileData::bySlope ? data.slope : data.height) = dice.between(-0.05, 0.05);
    return profile->setOffsetData(data) ? "" : Made{profile->name(), back};
}
Made lockProfile(Drawing& drawing, Dice& dice) {
    const auto profile = any<RvcDbVAlignment>(drawing, dice);
    // It takes two points to have a stretch between a first and a last station, from which the
    // lock below is thrown.
    if (!profile || profile->points().size() < 2) return "";
    std::vector<PviLock> locks;
    // One time in three the list stays empty, and applying an empty list is what frees the
    // profile.
    if (dice.below(3) > 0) {
        const double station = dice.between(profile->startStation(), profile->endStation());
        // The lock lies within half a unit of the present height, so the profile bends little: at
        // 104.2 it falls between 103.7 and 104.7. Where the profile has no height, 100 takes its
        // place.
        locks.push_back({station, profile->elevationAt(station).value_or(100) + dice.between(-0.5, 0.5)});
    }
    if (profile->applyLocks(locks)) return "";
    // The first lock is read just on the branch where the list is not empty.
    return profile->name() + (locks.empty() ? " is free" : say(" has to go through a point at %.3f", locks[0].station));
}

Made changeSite(Drawing& drawing, Dice& dice) {
    const auto line = any<RvcDbFeatureLine>(drawing, dice);
    if (!line) return "";
    const CxDbObjectIdArray sites = siteIds(drawing);
    // A drawing without sites gets here each time, so the throw among the existing ones below has
    // something to choose from.
    if (sites.empty() || dice.oneIn(3)) {
        line->setContainerId(drawing.add(std::make_unique<RvcDbSite>())->objectId());
        return line->name() + " has one of its own";
    }
    // A null id takes the line out of its site without giving it another.
    const CxDbObjectId site = dice.oneIn(2) ? dice.oneOf(sites) : CxDbObjectId();
    // Covers a throw of the site that the line is in already, and a null id for a line that has
    // none.
    if (site == line->containerId()) return "";
    line->setContainerId(site);
    return line->name() + " has another one, or none";
}
/// Has a junction lay out its regions in another corridor.
Made changeJunctionCorridor(Drawing& drawing, Dice& dice) {
    const auto junction = any<RvcDbIntersection>(drawing, dice);
    const auto ground = any(drawing, dice, isGround);
    const CxDbObjectIdArray corridors = RvcDbCorridor::getAllCorridorIds(&drawing);
    if (!junction || !ground || corridors.empty()) return "";
    // Chosen among all corridors, so it may be the one that the junction is in already; the layout
    // is then done there again.
    const CxDbObjectId corridor = dice.oneOf(corridors);
    // Taken as const because this part just reads: that selects the reading overload of imp().
    const RvcImpIntersection& there = std::as_const(*junction).imp();
    // Assemblies from an earlier assignment come first; a junction that was not assigned yet uses
    // those meant for its regions.
    const auto& assemblies = there.assigned ? there.assigned->assemblies : there.regionAssemblies;
    return junction->assignCorridor(corridor, ground->objectId(), assemblies)
               ? ""
               : junction->name() + " in " + ::nameOf(corridor);
}

// ---- Surfaces

/// Lets a surface follow its road or wait, builds that of a road, or cuts a hole into the ground or closes all of them.
Made changeGroundOperations(Drawing& drawing, Dice& dice) {
    const auto surface = any<RvcDbSurfaceTin>(drawing, dice);
    if (!surface) return "";
    switch (dice.below(4)) {
    case 0: {
        // The old value is remembered rather than flipped later, so the way back ends in the same
        // state even if something else switched it meanwhile.
        const bool old = surface->autoRebuild();
        surface->setAutoRebuild(!old);
        return {surface->name() + " follows, or waits", again(*surface, &RvcDbSurfaceTin::setAutoRebuild, old)};
    }
    // The check comes first, so rebuild is not even tried for a surface that no corridor makes.
    // Here true means success, unlike the setters that return an error.
    case 1: return surface->isCorridorSurface() && surface->rebuild() ? surface->name() + " is built" : "";
    case 2: {
        if (surface->isCorridorSurface()) return "";
        const double x = dice.between(0, 600);
        // The hole is 30 long along the road. Holes are for the ground: surfaces of corridors are
        // turned away in this case and the next.
        surface->editSurface().addBoundary(acrossRoad(x, x + 30, 15), RvcSurface::hide);
        return say("%s has a hole from %.3f on", surface->name(), x);
    }
    default:
        if (surface->isCorridorSurface()) return "";
        surface->editSurface().clearBoundaries();
        return surface->name() + " has no holes";
    }
}
/// Puts a new ground into the place of the old one: under its name, and for all who aimed at that.
Made replaceGround(Drawing& drawing, Dice& dice) {
    CxDbObjectId old, now;
    // Outlives the block below, in which the old ground is erased and its handle let go, so that
    // the name is free when the new surface asks for it.
    std::string name;
    {
        const auto ground = any(drawing, dice, isGround);
        if (!ground) return "";
        old = ground->objectId();
        name = ground->name();
        if (ground->erase()) return "";
    }
    now = RvcDbSurfaceTin::create(drawing, name);
    if (now.isNull()) return "";
    const double level = dice.between(98, 108);
    // A level of 100 gives corners at 100, 102, 100 and 101: nearly flat, but not quite. The
    // rectangle reaches well past the stretch from 0 to 600 in which changeGroundOperations cuts
    // its holes.
    CxGePoint3dArray corners{{-200, -200, level}, {900, -200, level + 2}, {900, 300, level}, {-200, 300, level + 1}};
    // By reference, since the corners are moved in place before they go into the surface.
    for (CxGePoint3d& corner : corners)
        corner = onSite(corner);
    open<RvcDbSurfaceTin>(now, Access::write)->editSurface().addPointArray(corners);
    // Half the time it ends here, and no region is aimed at the new ground by this edit.
    if (dice.oneIn(2)) return say("a level %s at %.3f", name, level);
    for (const CxDbObjectId id : RvcDbCorridor::getAllCorridorIds(&drawing)) {
        const auto corridor = open<RvcDbCorridor>(id, Access::write);
        // Visits each region of each baseline. A missing region count reads as 0, and a region
        // whose assembly cannot be opened is skipped, as it has no targets to aim.
        for (uint32_t b = 0; b < corridor->baselineCount(); ++b)
            for (uint32_t r = 0; r < corridor->regionCount(b).value_or(0); ++r)
                if (open<RvcDbAssembly>(*corridor->regionAssembly(b, r), Access::read))
                    aimAtGround(*corridor, b, r, now);
    }
    return say("a level %s at %.3f for all corridors", name, level);
}

// ---- Taken from a road

Made takeFromCorridor(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    // A corridor without codes is turned away here, which also lets the code be thrown below from
    // a list that is not empty.
    if (!region || region.corridor->featureLineCodes().empty()) return "";
    const RvcDbCorridor& corridor = *region.corridor;
    if (dice.oneIn(2) && !corridor.surfaces().empty()) {
        const uint32_t surface = dice.below(corridor.surfaces().size());
        // Decides whether the copy stays tied to the corridor or is a surface of its own; the text
        // says which.
        const bool follows = dice.oneIn(2);
        const std::string name = "Copy of " + corridor.surfaces()[surface].name;
        return corridor.buildSurfaceTin(surface, name, follows).isNull() ? ""
                                                                         : name + (follows ? ", which follows" : "");
    }
    const auto& codes = corridor.featureLineCodes();
    // The codes are kept in a map, which has no access by number, so this steps from the first: a
    // throw of 3 gives the fourth code in order.
    const std::string code(std::next(codes.begin(), dice.below(codes.size()))->first);
    // Limited to the baseline of the region thrown above. No polylines means that the code does
    // not occur there, and counts as no edit.
    const size_t count = corridor.exportFeatureLinePolylines({.baseline = region.baseline, .code = code}).size();
    return count == 0 ? "" : say("%d polylines along %s of %s", int(count), code, corridor.name());
}
Made explodeObject(Drawing& drawing, Dice& dice) {
    const auto object = any<CxDbEntity>(drawing, dice);
    std::vector<std::unique_ptr<CxDbEntity>> pieces;
    // Read while the object is still there; it is erased at the end.
    const std::string name = object->isA()->name();
    // An error leaves the object in place, and pieces made so far vanish with the vector.
    if (object->subExplode(pieces)) return "";
    const size_t count = pieces.size();
    // The drawing takes over each piece, and then the object goes, so that the pieces stand in its
    // stead.
    for (auto& piece : pieces)
        drawing.add(std::move(piece));
    return object->erase() ? "" : say("%s into %d pieces", name, int(count));
}

// ---- Quantities and paper

Made changeQuantities(Drawing& drawing, Dice& dice) {
    using Data = RvcDbQuantityTakeoffCriteriaData;
    const CxDbObjectId id = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(&drawing, true);
    const auto criteria = open<RvcDbQuantityTakeoffCriteria>(id, Access::write);
    const auto group = any<RvcDbSampleLineGroup>(drawing, dice);
    switch (dice.below(3)) {
    case 0: {
        const char* const codes[]{"Pave1", "Base", "Curb"};
        const std::string code = dice.oneOf(codes);
        // Appended without a look for the same name, so a code that is thrown twice is listed
        // twice.
        criteria->editData().materials.push_back(
            {.name = code, .kind = Data::structure, .shapes = {{code, Data::added}}});
        return code + " is counted";
    }
    case 1:
        if (criteria->data().materials.empty()) return "";
        // Works on the first material and adds up when repeated: a factor of 1 becomes 1.1, then
        // 1.21.
        criteria->editData().materials.front().cutFactor *= 1.1;
        return "more is cut";
    default:
        if (!group) return "";
        // Replaces whatever lists the group had by a single one, made from the criteria as they
        // are now.
        group->setMaterialLists({makeMaterialList(id, group->objectId())});
        return group->name() + " counts them";
    }
}
Made changePaper(Drawing& drawing, Dice& dice) {
    // The throw is made only if there is a profile view. Otherwise, and three times in four, the
    // edit goes on to section views.
    if (const auto profiles = any<RvcDbProfileView>(drawing, dice); profiles && dice.oneIn(4)) {
        profiles->setPlace({dice.between(0, 100), 500});
        return profiles->title() + " has another place";
    }
    const auto view = any<RvcDbSectionView>(drawing, dice);
    if (!view) return "";
    const std::string name = view->title();
    switch (dice.below(3)) {
    case 0:
        // An empty optional, one time in three, takes the fixed range away. Otherwise the range
        // goes from -10 to somewhere between 2 and 20, so its ends cannot change places.
        view->setOffsetRange(dice.oneIn(3) ? std::optional<ValueRange>() : ValueRange(-10, dice.between(2, 20)));
        return name + " is as wide as one likes";
    case 1:
        view->setElevationRange(dice.oneIn(3) ? std::optional<ValueRange>() : ValueRange(95, dice.between(100, 120)));
        return name + " is as high as one likes";
    default: {
        std::vector<SectionDisplay> all = view->sections();
        // A view shows one sample line, and what it can display are the sections cut there.
        const CxDbObjectIdArray cut = open<RvcDbSampleLine>(view->sampleLineId(), Access::read)->sections();
        if (cut.empty()) return "";
        // Put in front of the others without a check whether the list has it already, so a section
        // may be listed twice, once drawn and once hidden.
        all.insert(all.begin(), {.section = dice.oneOf(cut), .draw = dice.oneIn(2)});
        view->setSections(std::move(all));
        return name + " shows a section, or hides it";
    }
    }
}
Made cutCorridor(Drawing& drawing, Dice& dice) {
    const auto group = any<RvcDbSampleLineGroup>(drawing, dice);
    const auto corridor = any<RvcDbCorridor>(drawing, dice);
    if (!group || !corridor) return "";
    // The whole corridor is cut if it has no surfaces to choose from, and otherwise one time in
    // three.
    if (corridor->surfaces().empty() || dice.oneIn(3)) {
        group->addSource({.object = {corridor->objectId()}, .kind = RvcSampledObjectInfo::corridor});
        return group->name() + " cuts " + corridor->name();
    }
    const CorridorSurface& surface = dice.oneOf(corridor->surfaces());
    // The object is the corridor here too; the GUID says which of its surfaces is meant, and goes
    // on doing so when the surface gets another name.
    group->addSource(
        {.object = {corridor->objectId()}, .kind = RvcSampledObjectInfo::corridorSurface, .surfaceKey = surface.guid});
    return group->name() + " cuts " + surface.name;
}

/// Labels the points of a corridor in a section view, or a junction, or changes one of such labels.
Made changeLabels(Drawing& drawing, Dice& dice) {
    // Each throw is made if the one before failed, so of nine calls about three change an existing
    // label, two label a junction and four label a section view. A branch that finds nothing
    // fitting gives up and does not go on to the next.
    if (dice.oneIn(3)) {
        const auto labels = any<RvcDbSectionCorridorPointLabeling>(drawing, dice);
        // Missing labels give an empty list, so the one check below covers both cases.
        const std::vector<RvcFeatureAnchorDefinition> anchors =
            labels ? labels->anchors() : std::vector<RvcFeatureAnchorDefinition>();
        if (anchors.empty()) return "";
        // Gives a style to a single anchor; the others keep the one that the labels have in
        // common.
        labels->setLabelStyleOf(dice.oneOf(anchors), anotherStyle(labels->labelStyle(), drawing, dice));
        return "one has a style of its own";
    }
    if (dice.oneIn(3)) {
        const auto junction = any<RvcDbIntersection>(drawing, dice);
        if (!junction) return "";
        const auto label = drawing.add(std::make_unique<RvcDbIntersectionLocationLabel>());
        label->setFeatureId(junction->objectId());
        label->setAnchor(RvcFeatureAnchorDefinition(RvcFeatureAnchorDefinition::intersection, junction->objectId()));
        label->setLabelStyle(defaultStyle(styles::label(attr::intersectionLabel), &drawing, true));
        return "one of " + junction->name();
    }
    const auto view = any<RvcDbSectionView>(drawing, dice);
    if (!view) return "";
    CxDbObjectIdArray cut = open<RvcDbSampleLine>(view->sampleLineId(), Access::read)->sections();
    // Opening as a corridor section gives nothing for sections of other things, which leaves those
    // whose points can be labelled.
    std::erase_if(cut, [](CxDbObjectId id) { return !open<RvcDbSectionCorridor>(id, Access::read); });
    const CxDbObjectId style = defaultStyle(styles::label(attr::sectionPointLabel), &drawing, true);
    // The empty list is tested first, so nothing is thrown from it. A null id says that no labels
    // came about.
    return cut.empty() || createSectionCorridorPointLabeling(nullptr, style, dice.oneOf(cut), view->objectId()).isNull()
               ? ""
               : "those of all points in " + view->title();
}

// ---- Tables that go out and come back

/// Writes the transitions of a baseline into a table or a text, and reads them again.
Made exchangeTransitions(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    const auto baseline = region ? region.corridor->getBaselineGuid(region.baseline) : std::nullopt;
    if (!baseline || region.corridor->getTransitionGroups(*baseline).empty()) return "";
    // Baselines are counted from 0 in the code and from 1 in the text.
    const std::string name = say("of baseline %d of %s", region.baseline + 1, region.corridor->name());
    if (dice.oneIn(2)) {
        RvcCorridorTransitionDataCodecJson text(&drawing);
        text.groups = region.corridor->getTransitionGroups(*baseline);
        const std::string written = text.encode(false);
        // Emptied before reading, so that what goes back into the corridor comes from the text
        // alone.
        text.groups = {};
        text.decode(written);
        // setTransitionGroups returns true on success, the other way round from the setters that
        // return an error.
        return region.corridor->setTransitionGroups(*baseline, text.groups) ? name + " as a text" : "";
    }
    RvcCorridorTransitionDataCodecCsv written(&drawing);
    written.groups = region.corridor->getTransitionGroups(*baseline);
    // Reading has a codec of its own, which is given the subassemblies of this region's assembly.
    RvcCorridorTransitionDataCodecCsv read((*region).assemblyData.getSubassemblyIds());
    read.decode(written.encode());
    // The groups are tied to the baseline again by hand before they are handed back to it.
    for (RvcCorridorTransitionGroup& group : read.groups)
        group.baseline = *baseline;
    return region.corridor->setTransitionGroups(*baseline, read.groups) ? name + " as a table" : "";
}
/// Adds a transition of any form to those that a baseline has.
Made addTransition(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    const CxDbObjectIdArray ids = region.subassemblies();
    if (ids.empty()) return "";
    const CxDbObjectId id = dice.oneOf(ids);
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    if (!subassembly) return "";
    const Guid baseline = *region.corridor->getBaselineGuid(region.baseline);
    RvcCorridorTransitionGroupVector groups = region.corridor->getTransitionGroups(baseline);
    // Made before the new group is appended, so that the way back has the groups as they were.
    const auto back = again(*region.corridor, &RvcDbCorridor::setTransitionGroups, baseline, groups);
    // The start lies within the region, but the end may go beyond it: in a region up to 400, a
    // start at 390 can give an end at 470.
    const double start = dice.between(region.span().start, region.span().end), end = start + dice.between(5, 80);
    // Casts the numbers 0 to 6, so it relies on the forms being numbered from 0 without a gap.
    const auto type = static_cast<RvcTransitionType>(dice.below(7));
    // A reference into the vector, which holds as long as groups does not grow; nothing is
    // appended after this.
    RvcCorridorTransitionGroup& group = groups.emplace_back();
    group.baseline = baseline;
    group.name = "Taper";
    group.saName = subassembly->subassemblyName();
    group.stationLock = dice.oneIn(2);
    // Half the time the group names the very subassembly for this region; otherwise it has just
    // the name in saName to go by.
    if (dice.oneIn(2)) group.saByRegion.emplace((*region).stations.guid, id);
    // One transition of the width, which may grow or shrink since both values are thrown between 2
    // and 5. Whatever is not on the left counts as right.
    group.transitions = {
        {.param = "Width",
         .startStation = start,
         .endStation = end,
         .startValue = dice.between(2, 5),
         .endValue = dice.between(2, 5),
         .transitionType = type,
         .saSide = subassembly->side() == SubassemblySide::left ? RvcTransitionSide::left : RvcTransitionSide::right}};
    if (!region.corridor->setTransitionGroups(baseline, groups)) return "";
    return {say("of %s from %.3f to %.3f on baseline %d of %s", group.saName, start, end, region.baseline + 1,
                region.corridor->name()),
            back};
}

// What the callers can choose from: an edit that is not listed here is not made. All functions
// share one signature, which is why some take dice that they don't use.
constexpr Edit surroundings[]{
    {"Table of layers", changeLayerTable},
    {"Side of the traffic", changeTraffic},
    {"Unit of the drawing", changeUnit},
    {"Drawing mended", mendDrawing},
    {"Style of an object", changeObjectStyle},
    {"List of styles", changeStyleList},
    {"Style erased", eraseStyle},
    {"Codes of a style", changeCodeSet},
    {"Curb return", changeCurbReturn},
    {"Ends of an edge", changeEdgeRange},
    {"Profile of an edge", changeEdgeProfile},
    {"Profile locked", lockProfile},
    {"Site", changeSite},
    {"Corridor of a junction", changeJunctionCorridor},
    {"Making of a surface", changeGroundOperations},
    {"Ground replaced", replaceGround},
    {"Lines and surfaces taken out", takeFromCorridor},
    {"Exploded", explodeObject},
    {"Quantities", changeQuantities},
    {"View on paper", changePaper},
    {"Labels", changeLabels},
    {"Sections of another corridor", cutCorridor},
    {"Transitions written and read", exchangeTransitions},
    {"Transition added", addTransition},
};

} // namespace

// The span refers to the constant array above, which lives as long as the program.
std::span<const Edit> editsOfSurroundings() { return surroundings; }
