// What a drawing remembers for its commands: default styles, name templates, distances, switches.
//
// Every command has a path, like "RvcCorridor\RvcCreateCorridor", and one settings object a drawing. What it lacks is
// asked of its folder's ("RvcCorridor"), then of the drawing's (path ""). Classes of objects have settings too: they
// ask those of the parent class, then the drawing's.
//
// A settings object is completed by the defaults of its command when it is made, and again at its first use after it
// came from a file. Defaults never overwrite a value.
#pragma once

#include "platform/attributes/attribute.h"
#include "platform/host/db/object.h"

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

class RvcDbSettings : public CxDbObject, public RvcAttributeBin {
public:
    explicit RvcDbSettings(std::string path = {}) : path_(std::move(path)) {}

    const std::string& path() const { return path_; }
    /// Whether the object itself has a value; values of its folder and of the drawing don't count.
    bool has(uint32_t id) const { return attributes().find(id) != nullptr; }
    void removeAttribute(uint32_t id);

    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Stores a value. The object is open for write.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    CxDbDatabase* attributeDatabase() const override { return database(); }

    void fields(FieldList& file) override;

    /// Whether the defaults were filled in since this drawing was opened. Not filed.
    bool isCompleted = false;

private:
    std::string path_;
};

/// Serves commands without defaults: gives whether there is an object in a drawing, and writes nothing.
bool trivialDefaults(RvcDbSettings* settings);

/// Registers one command: a static object of its module, withdrawn with it. The first entry of a path holds.
class RvcCommandSettingsEntry {
public:
    using Defaults = bool (*)(RvcDbSettings*);

    RvcCommandSettingsEntry(std::string_view group, std::string_view path, std::string_view command,
                            Defaults defaults = trivialDefaults);
    ~RvcCommandSettingsEntry();
    RvcCommandSettingsEntry(const RvcCommandSettingsEntry&) = delete;
    RvcCommandSettingsEntry& operator=(const RvcCommandSettingsEntry&) = delete;

    const std::string group, path, command;
    const Defaults defaults;
};

/// The settings object of a command. Without a drawing: of the working one. Null: there is no such object and `create`
/// is false, or nobody registered the path.
CxDbObjectId commandSettings(CxDbDatabase* database, std::string_view path, bool create = true);
/// The settings object for all objects of a class. Without a drawing: of the working one.
CxDbObjectId classSettings(CxDbDatabase* database, const CxRxClass* objects, bool create = true);

/// Reads one value of a command and creates nothing. Empty: not answered, or nobody registered the path.
RvcAttribute settingAttribute(CxDbDatabase* database, std::string_view path, uint32_t id);
template <class V> V setting(CxDbDatabase* database, std::string_view path, uint32_t id, V otherwise) {
    return settingAttribute(database, path, id).get<V>().value_or(std::move(otherwise));
}

/// The layer that a new object of this class gets: the class's layer name with its modifier, in which "*" stands for
/// the object's name. "0" without settings.
std::string objectLayer(CxDbDatabase* database, const CxRxClass* objects, std::string_view objectName = {});

namespace defaults {

struct ColourIndex {
    int index; // 256: by layer
};
/// A number for metric drawings and one for others; it is taken as it stands.
struct ByUnit {
    double metric, other;
};
/// A length in metres or in feet, converted to the drawing's unit.
struct Length {
    double metres, feet;
};
/// Text in which "@1513@" stands for that text of the module, "@8105:RvcLand130@" for one of another module.
struct Template {
    std::string_view text;
};
enum Written { unlessNull, asReturned };
/// An object that is looked up, and made where it is missing, also when the id that is held names no living object.
struct Reference {
    std::function<CxDbObjectId(CxDbDatabase*)> find;
    Written written = unlessNull;
};
struct CurrentMaterial {};
/// The attribute is obsolete and goes.
struct Removed {};
/// A value that is mended: `repair` gets it, or none, and answers what to hold in its place.
struct Repaired {
    std::function<RvcAttribute(const RvcAttribute&)> repair;
};

} // namespace defaults

using DefaultValue = std::variant<bool, int32_t, double, std::string, defaults::ColourIndex, defaults::ByUnit,
                                  defaults::Length, defaults::Template, defaults::Reference, defaults::CurrentMaterial,
                                  defaults::Removed, defaults::Repaired>;

struct SettingDefault {
    uint32_t id;
    DefaultValue value;
};

/// Fills in what is absent, row by row. A value that is refused is passed over. False for null and for an object in no
/// drawing: nothing is written then.
bool fillSettings(RvcDbSettings* settings, std::span<const SettingDefault> rows);
/// Fills in what is absent from one table: the form in which a command registers its defaults.
template <const auto& rows> bool fillSettings(RvcDbSettings* settings) { return fillSettings(settings, rows); }
