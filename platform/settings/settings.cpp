/*
 * Keeps one settings object for each path in a dictionary of the drawing and answers a lookup from
 * the nearest object on the way up that has the value. Commands register their paths and default
 * functions in a table shared by the process; classes use paths made from their names and need no
 * entry. Asking with `create` makes the object where it is missing and fills in defaults once
 * until it is read in again, while plain reading changes nothing. A change to the settings at path
 * "" also has the entities of the drawing queued for regeneration.
 */
#include "platform/settings/settings.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/derived.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/gi/picture.h"
#include "platform/host/rx/events.h"
#include "platform/settings/layers.h"
#include "platform/settings/units.h"

#include <algorithm>
#include <map>

namespace {

/// Begins the paths of class settings, so that they are no command's.
constexpr char classMark = ':';

std::map<std::string, std::vector<RvcCommandSettingsEntry*>, std::less<>>& entries() {
    // Built at the first call, so a static entry that is constructed before the statics of this
    // file finds the table ready.
    static std::map<std::string, std::vector<RvcCommandSettingsEntry*>, std::less<>> all;
    return all;
}

const RvcCommandSettingsEntry* entryOf(std::string_view path) {
    const auto found = entries().find(path);
    // front() needs no check, because the destructor of an entry drops a path together with its
    // last entry. When the first entry of a path is withdrawn, the next one takes its place.
    return found == entries().end() ? nullptr : found->second.front();
}

bool isClassPath(std::string_view path) { return path.starts_with(classMark); }
std::string classPath(const CxRxClass& objects) { return classMark + objects.name(); }

/// The path to ask next for what these settings lack. None after the drawing's own.
std::optional<std::string> fallbackOf(std::string_view path) {
    // "RvcCorridor\RvcCreateCorridor" leads to "RvcCorridor", that to "", and "" to nothing, which
    // ends the loop in readSetting().
    if (path.empty()) return {};
    if (isClassPath(path)) {
        // The mark is cut off before the class is looked up. A class without a parent, or one that
        // is not found, goes straight to the drawing's settings.
        const CxRxClass* objects = cxrxFindCxRxClass(path.substr(1));
        return objects && objects->parent() ? classPath(*objects->parent()) : "";
    }
    const size_t folder = path.rfind('\\');
    // A path without a backslash is cut to length 0 and so becomes "".
    return std::string(path.substr(0, folder == std::string_view::npos ? 0 : folder));
}

// The order counts: the values are read as the integers 0, 1 and 2 from attr::layerModifier.
// Another number leaves the layer name without the text.
enum class LayerModifier { none, before, after };

constexpr std::string_view dictionaryName = "RVC_COMMAND_SETTINGS";

CxDbObjectId existingSettings(CxDbDatabase& database, std::string_view path) {
    const auto root = open<ObjectDictionary>(database.namedObjects(), Access::read);
    const auto all =
        root ? open<ObjectDictionary>(root->find(dictionaryName), Access::read) : Opened<ObjectDictionary>();
    return all ? all->find(path) : CxDbObjectId();
}

// To be called only when existingSettings() has found nothing for the path. Null when the
// dictionary cannot be opened or made; complete() then does nothing.
CxDbObjectId makeSettings(CxDbDatabase& database, std::string_view path) {
    const auto root = open<ObjectDictionary>(database.namedObjects(), Access::write);
    if (!root) return {};
    auto all = open<ObjectDictionary>(root->find(dictionaryName), Access::write);
    if (!all) all = root->set(dictionaryName, std::make_unique<ObjectDictionary>());
    if (!all) return {};
    const auto made = all->set(path, std::make_unique<RvcDbSettings>(std::string(path)));
    return made ? made->objectId() : CxDbObjectId();
}

void complete(CxDbObjectId id) {
    const auto settings = open<RvcDbSettings>(id, Access::read);
    // Works for new objects and for those from a file alike, as fields() clears the flag when it
    // reads.
    if (!settings || settings->isCompleted) return;
    settings->isCompleted = true; // first: a default may ask for these settings
    // The object was opened for read, but storing defaults demands write access; it is held to the
    // end of the function.
    const WriteAccess access(*settings);
    if (isClassPath(settings->path())) {
        if (settings->path() == ":RvcDbEntity") { // whose settings all classes of the product fall back on
            static const SettingDefault words[] = {{attr::leftWord, defaults::Template{"@20739:RvcvBase130@"}},
                                                   {attr::rightWord, defaults::Template{"@21023:RvcvBase130@"}}};
            fillSettings(settings.get(), words);
        }
    } else if (const RvcCommandSettingsEntry* entry = entryOf(settings->path())) {
        entry->defaults(settings.get());
    }
}

CxDbObjectId settingsAt(CxDbDatabase* database, const std::string& path, bool create) {
    if (!database) database = CxDbDatabase::working();
    if (!database) return {};
    CxDbObjectId id = existingSettings(*database, path);
    if (!create) return id;
    // The folder's settings and the drawing's are made and completed before the command's own, so
    // its defaults can build on them. The chain stops at a folder that nobody registered. Class
    // paths take no part in this.
    if (const auto fallback = fallbackOf(path); fallback && !isClassPath(path)) commandSettings(database, *fallback);
    if (id.isNull()) id = makeSettings(*database, path);
    complete(id);
    return id;
}

/// The value at the path or the nearest of its fallbacks that has one.
bool readSetting(CxDbDatabase& database, std::optional<std::string> path, RvcAttribute& attribute) {
    // A path without a settings object is passed over like one that lacks the value. If nobody has
    // it, `attribute` is left untouched, so callers keep the empty one they passed in.
    for (; path; path = fallbackOf(*path)) {
        const auto settings = open<RvcDbSettings>(existingSettings(database, *path), Access::read);
        if (const RvcAttribute* own = settings ? settings->attributes().find(attribute.id()) : nullptr) {
            attribute = *own;
            return true;
        }
    }
    return false;
}

/// The pattern with "@n@" and "@n:Module@" replaced by the texts that they stand for.
std::string withTexts(std::string_view pattern) {
    std::string result;
    // In "Lane @1513@!" the marks are at 5 and 10: "Lane " is copied, text 1513 is put in, and the
    // search goes on at 11, where "!" is the rest. A mark without a partner is copied as it
    // stands, with all that follows.
    for (size_t at = 0;;) {
        const size_t open = pattern.find('@', at);
        const size_t close = open == std::string_view::npos ? open : pattern.find('@', open + 1);
        if (close == std::string_view::npos) return result.append(pattern.substr(at));
        result.append(pattern.substr(at, open - at));
        const std::string_view place = pattern.substr(open + 1, close - open - 1);
        const size_t colon = place.find(':');
        ResourceText text{std::atoi(std::string(place.substr(0, colon)).c_str())};
        // "20739:RvcvBase130" splits into the number and the module; without a colon the module
        // stays at its default.
        if (colon != std::string_view::npos) text.module = place.substr(colon + 1);
        result.append(resourceText(text));
        at = close + 1;
    }
}

/// What one row writes into settings that lack the value, or does to the value that is there.
struct DefaultWriter {
    RvcDbSettings& settings;
    uint32_t id;

    template <class V> void write(V value) const { setValue(settings, id, std::move(value)); }
    bool isAbsent() const { return !settings.has(id); }
    bool isAbsentOrDead() const {
        const RvcAttribute* own = settings.attributes().find(id);
        // A held value that is no object id reads as a null id here and is replaced like a missing
        // one.
        return !own || !own->get<CxDbObjectId>().value_or(CxDbObjectId()).isAlive();
    }

    void operator()(const defaults::ColourIndex& colour) const {
        if (isAbsent()) write(CxCmColor::index(colour.index));
    }
    void operator()(const defaults::ByUnit& pair) const {
        if (isAbsent()) write(isMetric(settings.database()) ? pair.metric : pair.other);
    }
    void operator()(const defaults::Length& length) const {
        if (isAbsent()) write(drawingLength(settings.database(), length.metres, length.feet));
    }
    void operator()(const defaults::Template& pattern) const {
        if (isAbsent()) write(withTexts(pattern.text));
    }
    void operator()(const defaults::Reference& reference) const {
        if (!isAbsentOrDead()) return;
        // Looked up only when needed, since `find` may make the object. A null result is written
        // only with asReturned; otherwise an absent value stays absent and lookups go on to the
        // fallbacks.
        const CxDbObjectId found = reference.find(settings.database());
        if (!found.isNull() || reference.written == defaults::asReturned) write(found);
    }
    void operator()(const defaults::CurrentMaterial&) const {
        if (isAbsentOrDead()) write(settings.database()->currentMaterial());
    }
    void operator()(const defaults::Removed&) const { settings.removeAttribute(id); }
    void operator()(const defaults::Repaired& repaired) const {
        const RvcAttribute* own = settings.attributes().find(id);
        // Runs at each completion, also on a value that is there, so `repair` must accept its own
        // earlier result. An empty answer leaves the held value alone.
        const RvcAttribute result = repaired.repair(own ? *own : RvcAttribute(id));
        if (result.hasValue()) settings.setAttribute(result);
    }
    // Takes bool, int32_t, double and std::string; for the other types the overloads above win,
    // being no templates. A new type in DefaultValue without an overload of its own would end up
    // here.
    template <class Plain> void operator()(const Plain& value) const {
        if (isAbsent()) write(value);
    }
};

/// Has a whole drawing drawn anew when its units or formats change, since most texts in it follow them, and lets all
/// derived data compare: some lengths in it come from the unit.
class FormatReactor : public CxRxEventReactor {
public:
    FormatReactor() { CxRxEvent::host().add(this); }
    void objectModified(CxDbObject& object) override { tellAll(object); }
    void objectErased(CxDbObject& object, bool) override { tellAll(object); } // undo of the first change takes it away

private:
    static void tellAll(const CxDbObject& object) {
        // The class is compared first, which makes the cast valid. Changes to settings of commands
        // and classes stop here, as only path "" concerns the whole drawing.
        if (object.isA() != desc<RvcDbSettings>() || !static_cast<const RvcDbSettings&>(object).path().empty()) return;
        const CxDbObjectIdArray all = objectsOf<CxDbEntity>(object.database());
        cxdbQueueForRegen(all);
        std::ranges::for_each(all, followLater);
    }
};

[[maybe_unused]] FormatReactor& reactor = *new FormatReactor; // outlives every drawing

} // namespace

void RvcDbSettings::removeAttribute(uint32_t id) {
    // Removing what is absent needs no write access.
    if (!has(id)) return;
    assertWriteEnabled();
    attributes().remove(id);
}

bool RvcDbSettings::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    // Its own values come first, then the search starts one step up. An object in no drawing
    // answers with its own values only.
    return RvcAttributeBin::getAttribute(attribute, context) ||
           (database() && readSetting(*database(), fallbackOf(path_), attribute));
}

bool RvcDbSettings::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    // Storing an equal value is no change: it succeeds even when the object is not open for write.
    if (const RvcAttribute* own = attributes().find(attribute.id()); own && *own == attribute) return true;
    assertWriteEnabled();
    return RvcAttributeBin::setAttribute(attribute, context);
}

void RvcDbSettings::listAttributeIds(std::vector<uint32_t>& ids) const {
    // Lists only what the object holds itself, though getAttribute() may answer for more ids
    // through the fallbacks.
    for (const RvcAttribute& each : attributes().values())
        ids.push_back(each.id());
}

void RvcDbSettings::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.value(path_);
    attributes().fields(file);
    if (file.reading()) isCompleted = false; // undo may have taken the defaults away
}

RvcCommandSettingsEntry::RvcCommandSettingsEntry(std::string_view group, std::string_view path,
                                                 std::string_view command, Defaults defaults)
    : group(group),
      path(path),
      command(command),
      defaults(defaults) {
    // The member is the key, not the parameter: operator[] needs a std::string. The table holds
    // bare pointers, so an entry must stay where it is until its destructor withdraws it.
    entries()[this->path].push_back(this);
}

RvcCommandSettingsEntry::~RvcCommandSettingsEntry() {
    const auto found = entries().find(path);
    std::erase(found->second, this);
    if (found->second.empty()) entries().erase(found);
}

CxDbObjectId commandSettings(CxDbDatabase* database, std::string_view path, bool create) {
    // A path that nobody registered gives null even when the drawing holds settings for it, for
    // example from a module that is not loaded.
    return entryOf(path) ? settingsAt(database, std::string(path), create) : CxDbObjectId();
}

CxDbObjectId classSettings(CxDbDatabase* database, const CxRxClass* objects, bool create) {
    return objects ? settingsAt(database, classPath(*objects), create) : CxDbObjectId();
}

RvcAttribute settingAttribute(CxDbDatabase* database, std::string_view path, uint32_t id) {
    RvcAttribute attribute(id);
    if (!database) database = CxDbDatabase::working();
    // Does not complete the settings, so a default is seen only after commandSettings() has filled
    // it in.
    if (database && entryOf(path)) readSetting(*database, std::string(path), attribute);
    return attribute;
}

std::string objectLayer(CxDbDatabase* database, const CxRxClass* objects, std::string_view objectName) {
    if (!database) database = CxDbDatabase::working();
    // `otherwise` holds without a drawing or class, when no settings on the way up have the value,
    // and when the value is of another type.
    const auto value = [&]<class V>(uint32_t id, V otherwise) {
        RvcAttribute attribute(id);
        if (database && objects) readSetting(*database, classPath(*objects), attribute);
        return attribute.get<V>().value_or(std::move(otherwise));
    };
    std::string layer = value(attr::layer, std::string("0"));
    const std::string text = value(attr::layerText, std::string());
    const auto place = static_cast<LayerModifier>(value(attr::layerModifier, int32_t{0}));
    // With layer "C-ROAD", text "-*" and modifier 2, "C-ROAD-*" goes on to layerNameFor() together
    // with the object's name.
    if (place == LayerModifier::before) layer.insert(0, text);
    if (place == LayerModifier::after) layer.append(text);
    return layerNameFor(std::move(layer), objectName);
}

bool trivialDefaults(RvcDbSettings* settings) { return settings && settings->database(); }

bool fillSettings(RvcDbSettings* settings, std::span<const SettingDefault> rows) {
    // Rows may ask the drawing for its unit or its current material, so an object in no drawing is
    // turned away before the first one.
    if (!trivialDefaults(settings)) return false;
    // The order of rows counts, as each sees what the earlier ones left: of two plain rows with
    // one id the first wins, while a plain row after a Removed one writes its value anew.
    for (const SettingDefault& row : rows)
        std::visit(DefaultWriter{*settings, row.id}, row.value);
    return true;
}

[[maybe_unused]] static const CxRxClass* const registered =
    registerClass({"RvcDbSettings", "CxDbObject", "RVC_SETTINGS", 25, 0, make<RvcDbSettings>});
