#include "roadway/intersection/assembly_set.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/files/environment.h"
#include "platform/files/files.h"
#include "platform/framework/collected_graphics.h"
#include "platform/framework/registry.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/db/text.h"
#include "platform/services/user_interface.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/xml/document.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/styles/attribute_ids.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

constexpr std::string_view nullAssembly = "Null Assembly";

// The names by which files call the kinds of junctions and of regions
constexpr std::string_view setTypeNames[]{"SimpleHoldMainRoadCrown", "SimpleHoldAllRoadCrown",
                                          "TIntersectionHoldMainRoadCrown", "TIntersectionHoldAllRoadCrown"};
constexpr std::string_view regionTypeNames[]{"MainRoadTypicalSection",
                                             "SideRoadTypicalSection",
                                             "ThroughRoad",
                                             "CurbReturnSection",
                                             "MainRoadHalfSectionDayLightLeft",
                                             "MainRoadHalfSectionDayLightRight",
                                             "SideRoadHalfSectionDayLightLeft",
                                             "SideRoadHalfSectionDayLightRight",
                                             "MainRoadFullSectionDayLightLeft",
                                             "MainRoadFullSectionDayLightRight"};

} // namespace

RvcIntersectionAssemblySet::SetType RvcIntersectionAssemblySet::setTypeFor(QuadrantLayout layout, CrownMode crown) {
    if (layout == QuadrantLayout::tee) return crown == CrownMode::mainRoad ? teeMainCrown : teeEveryCrown;
    return crown == CrownMode::mainRoad ? crossingMainCrown : crossingEveryCrown;
}

bool RvcIntersectionAssemblySet::isAssemblySetRegionTypeAllowed(int32_t setType, int32_t regionType) {
    constexpr std::string_view allowed[]{"1111001111", "1101111100", "1101001111", "1101111100"};
    return setType >= 0 && setType < 4 && regionType >= 0 && regionType < 10 && allowed[setType][regionType] == '1';
}

const RvcIntersectionAssemblySet::ENTRY* RvcIntersectionAssemblySet::entryAt(int32_t setType,
                                                                             int32_t regionType) const {
    const auto set = entries_.find(setType);
    if (set == entries_.end()) return nullptr;
    const auto entry = set->second.find(regionType);
    return entry == set->second.end() ? nullptr : &entry->second;
}

void RvcIntersectionAssemblySet::resetToDefaults() {
    entries_.clear();
    for (int32_t set = 0; set < 4; ++set)
        for (int32_t region = 0; region < 10; ++region)
            if (isAssemblySetRegionTypeAllowed(set, region))
                entries_[set][region].displayName = regionTypeNames[region];
}

void RvcIntersectionAssemblySet::setAssemblyName(int32_t setType, int32_t regionType, std::string name) {
    ENTRY& entry = entries_[setType][regionType];
    entry.assemblyName = std::move(name);
    entry.hasAssembly = true;
    entry.isFromFile = false;
}

std::string RvcIntersectionAssemblySet::getAssemblyName(int32_t setType, int32_t regionType) const {
    const ENTRY* entry = entryAt(setType, regionType);
    if (!entry) return {};
    return entry->hasAssembly ? entry->assemblyName : std::string(nullAssembly);
}

std::string RvcIntersectionAssemblySet::getDisplayName(int32_t setType, int32_t regionType) const {
    const ENTRY* entry = entryAt(setType, regionType);
    return entry ? entry->displayName : std::string();
}

// ---- Assemblies that come from other drawings

namespace {

/// Fills in the variables of a path; the path stays as it is when one of them is unknown.
RvcFilename expanded(const std::string& path) { return RvcWin32Utils::expand(path).value_or(path); }

RvcFilename defaultFolder() { return expanded(GetDefaultAssembliesFolder()); }

/// Reads the drawing in a file; null when the file cannot be read.
std::unique_ptr<CxDbDatabase> readDrawing(const RvcFilename& file) {
    auto drawing = std::make_unique<CxDbDatabase>();
    const std::filesystem::path path = file.local();
    if (path.empty() || drawing->read(path.string())) return nullptr;
    return drawing;
}

/// The box around all that people see of an assembly, labels too.
CxDbExtents drawnExtents(const RvcDbAssembly& assembly) {
    CxDbExtents box(assembly.location(), assembly.location());
    box.addExt(extentsOf(drawUnseen(assembly)));
    for (const CxDbObjectId id : assembly.getSubassemblyIdsByGroup())
        if (const auto subassembly = open<CxDbEntity>(id, Access::read))
            box.addExt(extentsOf(drawUnseen(*subassembly)));
    return box;
}

} // namespace

CxDbObjectId RvcIntersectionAssemblySet::import(CxDbDatabase& drawing, const RvcFilename& file, std::string_view name,
                                                bool modelSpaceOnly) {
    if (!nextPlace_) nextPlace_ = drawing.extents().maxPoint();
    const auto source = readDrawing(file);
    if (!source) return {};
    insertDrawing(drawing, *source, modelSpaceOnly);
    const CxDbObjectId id = RvcDbAssembly::FindAssemblyByName(name, &drawing);
    if (!id.isNull()) placeImportedAssembly(id);
    return id;
}

void RvcIntersectionAssemblySet::placeImportedAssembly(CxDbObjectId id) {
    const auto assembly = open<RvcDbAssembly>(id, Access::write);
    CxDbDatabase* drawing = assembly->database();
    if (const auto style = setting(drawing, corridorSettings, attr::codeSetStyle, CxDbObjectId()); style.isValid())
        assembly->setCodeSetStyleId(style);
    const CxDbExtents box = drawnExtents(*assembly);
    const CxGeVector3d size = box.maxPoint() - box.minPoint();
    const double depth = assembly->location().y - box.minPoint().y;
    const double gap = isMetric(drawing) ? 2 : 5;
    CxGePoint3d place{std::floor(nextPlace_->x), nextPlace_->y, 0};
    if (hasPlaced_)
        place.y += gap + size.y;
    else
        place.y = std::floor(place.y);
    hasPlaced_ = true;
    assembly->setLocation(place);
    assembly->updateSubassemblyLayouts();
    const auto caption = drawing->add(std::make_unique<CxDbMText>());
    caption->contents = assembly->name();
    caption->location = place + CxGeVector3d{gap, -std::max(2 * gap, depth), 0};
    caption->width = size.x;
    caption->textHeight = drawingLength(drawing, 0.2, 0.5);
    nextPlace_ = CxGePoint3d{place.x, place.y + size.y, 0};
}

CxDbObjectId RvcIntersectionAssemblySet::createNullAssembly(CxDbDatabase& drawing, const CxGePoint3d& location) {
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    if (!assembly) return {};
    assembly->setName(nullAssembly);
    assembly->setLayer("0");
    assembly->setLocation(location);
    return assembly->objectId();
}

RvcIntersectionAssemblySet::Found RvcIntersectionAssemblySet::getAssemblyId(int32_t setType, int32_t regionType,
                                                                            CxDbDatabase& drawing) {
    const ENTRY* entry = entryAt(setType, regionType);
    if (!entry) return {};
    const std::string name = getAssemblyName(setType, regionType);
    if (const CxDbObjectId known = RvcDbAssembly::FindAssemblyByName(name, &drawing); !known.isNull()) return {known};
    if (!entry->hasAssembly) {
        const CxDbObjectId shipped = import(drawing, defaultFolder() / (name + ".dwg"), name, true);
        const CxGePoint3d corner = drawing.extents().maxPoint();
        const CxGePoint3d beside{std::floor(corner.x), std::floor(corner.y), 0};
        return {shipped.isNull() ? createNullAssembly(drawing, beside) : shipped, true};
    }
    if (!entry->isFromFile) return {};
    const CxDbObjectId imported = import(drawing, expanded(entry->assemblyPath), name, false);
    return {imported, !imported.isNull()};
}

// ---- Files

namespace {

constexpr const char* setTypePath = "//AssemblySet/AssemblySetType";

/// Makes the name of an assembly one that a file in a folder can have, and in which nothing stands for a variable of
/// the user's environment.
std::string fileNameOf(std::string name) {
    for (char& character : name)
        if (static_cast<unsigned char>(character) < ' ' ||
            std::string_view("\\/:*?\"<>|%").find(character) != std::string_view::npos)
            character = '_';
    return (name == "." || name == ".." || name.empty() ? "_" + name : name) + ".dwg";
}

} // namespace

bool RvcIntersectionAssemblySet::CompareFileNamesLogical(const RvcFilename& a, const RvcFilename& b) {
    const std::string first = a.key(), second = b.key();
    size_t i = 0, j = 0;
    const auto isDigit = [](char character) { return character >= '0' && character <= '9'; };
    while (i < first.size() && j < second.size()) {
        if (!isDigit(first[i]) || !isDigit(second[j])) {
            if (first[i] != second[j]) return first[i] < second[j];
            ++i, ++j;
            continue;
        }
        const auto takeNumber = [&](const std::string& text, size_t& at) {
            while (at < text.size() && text[at] == '0')
                ++at;
            const size_t start = at;
            while (at < text.size() && isDigit(text[at]))
                ++at;
            return text.substr(start, at - start);
        };
        const std::string one = takeNumber(first, i), other = takeNumber(second, j);
        if (one.size() != other.size()) return one.size() < other.size();
        if (one != other) return one < other;
    }
    return first.size() - i < second.size() - j;
}

bool RvcIntersectionAssemblySet::loadFromXml(bool confirmIncomplete) {
    XmlDocument document;
    const bool isRead = document.load(expanded(filePath.text()));
    decltype(entries_) parsed;
    std::map<std::pair<std::string, std::string>, bool> known; // many types of regions name one drawing
    bool isComplete = isRead;
    for (const XmlNode& set : document.findAll(setTypePath)) {
        const auto* type = std::ranges::find(setTypeNames, set.attribute("Name"));
        const auto setType = static_cast<int32_t>(type - setTypeNames);
        const XmlNode regions = set.find("./RegionTypes");
        if (type == std::end(setTypeNames) || !regions) continue;
        auto& entries = parsed[setType];
        for (int32_t region = 0; region < 10; ++region) {
            if (!isAssemblySetRegionTypeAllowed(setType, region)) continue;
            const XmlNode node = regions.find(("./" + std::string(regionTypeNames[region])).c_str());
            if (!node) continue;
            ENTRY entry{node.attribute("DisplayName"), node.attribute("AssemblyPath"), node.attribute("AssemblyName"),
                        true};
            const auto [checked, isNew] = known.try_emplace({entry.assemblyPath, entry.assemblyName});
            if (isNew) checked->second = DrawingHasAssembly(entry.assemblyPath, entry.assemblyName);
            entry.hasAssembly = checked->second;
            isComplete &= entry.hasAssembly;
            entries[region] = std::move(entry);
        }
    }
    if (confirmIncomplete && !isComplete) {
        const auto* services = service<RvcBaseServices>();
        if (!services || !services->taskDialog || services->taskDialog("Intersections.AssemblySet", {}) != 1)
            return false;
    }
    // Whoever confirms a file that cannot be read does not mean to lose the set in use.
    if (parsed.empty()) return false;
    entries_ = std::move(parsed);
    return true;
}

bool RvcIntersectionAssemblySet::saveToXml(const RvcFilename& file) const {
    constexpr std::string_view header =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?><!-- An assembly set is a collection of assemblies that can be "
        "applied to corridor regions based on type-->";
    const RvcFilename folder = file.folder();
    bool isWhole = true;
    std::set<std::string> written;
    const auto provideDrawing = [&](const ENTRY& entry, const RvcFilename& named) {
        const RvcFilename target = expanded(named.text());
        if (!written.insert(target.key()).second || RvcWin32Utils::fileExists(target)) return;
        if (entry.isFromFile) {
            isWhole &= RvcWin32Utils::copyFile(expanded(entry.assemblyPath), target);
            return;
        }
        const auto assembly = open<RvcDbAssembly>(RvcDbAssembly::FindAssemblyByName(entry.assemblyName), Access::read);
        if (!assembly) {
            isWhole = false;
            return;
        }
        CxDbObjectIdArray objects = assembly->getSubassemblyIdsByGroup();
        objects.push_back(assembly->objectId());
        const auto drawing = writeOut(objects);
        isWhole &= drawing && !target.local().empty() && drawing->save(target.local().string()) == Crvx::eOk;
    };

    XmlDocument document;
    const XmlNode root = document.addRoot("AssemblySet");
    for (const auto& [setType, entries] : entries_) {
        if (setType < 0 || setType >= std::ssize(setTypeNames) || entries.empty()) continue;
        const XmlNode set = root.add("AssemblySetType");
        set.setAttribute("Name", setTypeNames[setType]);
        const XmlNode regions = set.add("RegionTypes");
        for (const auto& [region, entry] : entries) {
            if (!isAssemblySetRegionTypeAllowed(setType, region)) continue;
            const std::string name = getAssemblyName(setType, region);
            const RvcFilename target = folder / fileNameOf(name);
            if (entry.hasAssembly) provideDrawing(entry, target);
            const XmlNode node = regions.add(regionTypeNames[region]);
            node.setAttribute("DisplayName", entry.displayName);
            node.setAttribute("AssemblyName", name);
            node.setAttribute("AssemblyPath", target.text());
        }
    }
    return RvcWin32Utils::replaceFile(expanded(file.text()), std::string(header) + document.text()) && isWhole;
}

bool RvcIntersectionAssemblySet::IsAssemblySetFile(const RvcFilename& file) {
    XmlDocument document;
    return document.load(expanded(file.text())) && document.findAll(setTypePath).size() == std::size(setTypeNames);
}

std::vector<RvcFilename> RvcIntersectionAssemblySet::FindAssemblySetFiles(const RvcFilename& folder) {
    std::vector<RvcFilename> files;
    for (const auto& [path, isFolder] : RvcWin32Utils::entries(expanded(folder.text()), "*.xml"))
        if (!isFolder && IsAssemblySetFile(path)) files.push_back(path);
    std::ranges::sort(files, CompareFileNamesLogical);
    return files;
}

std::vector<RvcFilename> RvcIntersectionAssemblySet::FindDefaultAssemblySetFiles() {
    std::vector<RvcFilename> files = FindAssemblySetFiles(defaultFolder());
    const auto traffic = setting(CxDbDatabase::working(), createIntersectionSettings, attr::trafficSide, int32_t{0});
    const std::string suited =
        stockFileFor(traffic == 1 ? IntersectionType::trafficOnTheLeft : IntersectionType::trafficOnTheRight);
    std::ranges::stable_partition(files, [&](const RvcFilename& file) { return file.name() == suited; });
    return files;
}

std::string RvcIntersectionAssemblySet::stockFileFor(IntersectionType traffic) {
    return traffic == IntersectionType::trafficOnTheLeft ? "Streets, traffic on the left.xml" : "Streets.xml";
}

// ---- Of the user

namespace {

RegistryKey generalSettings() { return RegistryKey(RegistryKey::Root::user, "TES\\8.6\\General\\Tools"); }
constexpr std::string_view currentSet = "CurrentAssemblySetPath";

} // namespace

std::string RvcIntersectionAssemblySet::GetCurrentAssemblySetPath() { return generalSettings().text(currentSet); }

void RvcIntersectionAssemblySet::SetCurrentAssemblySetPath(const std::string& path) {
    generalSettings().setText(currentSet, path);
}

RvcFilename RvcIntersectionAssemblySet::GetAssemblySetFolder() {
    const RvcFilename current = GetCurrentAssemblySetPath();
    return current.empty() ? defaultFolder() : current.folder();
}

bool RvcIntersectionAssemblySet::DrawingHasAssembly(const RvcFilename& file, std::string_view name) {
    const auto drawing = readDrawing(expanded(file.text()));
    return drawing && !RvcDbAssembly::FindAssemblyByName(name, drawing.get()).isNull();
}

std::string GetDefaultAssembliesFolder() {
    return std::string("%RVCCONTENT_DIR%\\Assemblies\\") + (isMetric(CxDbDatabase::working()) ? "Metric" : "Imperial");
}
