// What an object tells about itself: values under 32-bit ids.
//
// Bits 24 to 30 of an id give the type of its value, bits 12 to 23 the group, one a class. An object answers the ids
// that it knows and passes the others to its base class. `RvcAttributeBucket` stores such values for entities, styles,
// settings and labels alike, so that filing, copying, undo and comparison exist once.
#pragma once

#include "platform/attributes/name_handle.h"
#include "platform/common/guid.h"
#include "platform/common/status.h"
#include "platform/framework/object_reference.h"
#include "platform/geometry/point.h"
#include "platform/host/db/entity.h"
#include "platform/host/db/object_id.h"

#include <concepts>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

class CxDbDatabase;
class FieldList;
class IRvcAttributeBin;
class RvcSurfaceTin;
struct AttributeDefinition;

namespace AttributeType {
constexpr uint32_t integer = 0x01000000;
constexpr uint32_t real = 0x02000000;
constexpr uint32_t boolean = 0x03000000;
constexpr uint32_t text = 0x04000000;
constexpr uint32_t relatedObject = 0x05000000;
constexpr uint32_t point = 0x08000000;
constexpr uint32_t vector = 0x09000000;
constexpr uint32_t name = 0x0A000000;
constexpr uint32_t numbers = 0x0B000000; // counts, ids of attributes
constexpr uint32_t reals = 0x0C000000;   // also carry 64-bit stamps: compared and kept bit for bit
constexpr uint32_t choice = 0x0D000000;
constexpr uint32_t colour = 0x0E000000;
constexpr uint32_t object = 0x0F000000;
constexpr uint32_t style = 0x10000000; // label sets, layers and materials too: goes wherever its holder goes
constexpr uint32_t looseObject = 0x11000000;
constexpr uint32_t ownedObject = 0x12000000;
constexpr uint32_t guid = 0x15000000;
constexpr uint32_t textWithFields = 0x18000000;
constexpr uint32_t references = 0x19000000;
constexpr uint32_t reference = 0x1A000000;
constexpr uint32_t any = 0x20000000;     // a value of any type; never filed
constexpr uint32_t surface = 0x22000000; // not owned; never filed
} // namespace AttributeType

constexpr uint32_t typeOf(uint32_t id) { return id & 0x7F000000; }

/// What callers show or compute with when there is no number.
constexpr double noValue = -1e20;

/// An id and, when there is one, a value of the id's type:
///
/// | type | C++ value |
/// | --- | --- |
/// | integer, choice | int32_t |
/// | real | double |
/// | boolean | bool |
/// | text, textWithFields | std::string |
/// | relatedObject, object, style, looseObject, ownedObject | CxDbObjectId |
/// | point, vector | CxGePoint3d, CxGeVector3d |
/// | name | NameHandle |
/// | numbers, reals | std::vector<uint64_t>, std::vector<double> |
/// | colour, guid | CxCmColor, Guid |
/// | reference, references | TesObjectReference, std::vector<TesObjectReference> |
/// | any | each of these |
/// | surface | const RvcSurfaceTin* |
class RvcAttribute {
public:
    using Value = std::variant<std::monostate, bool, int32_t, double, std::string, CxDbObjectId, CxGePoint3d,
                               CxGeVector3d, NameHandle, std::vector<uint64_t>, std::vector<double>, CxCmColor, Guid,
                               std::vector<TesObjectReference>, TesObjectReference, const RvcSurfaceTin*>;

    explicit RvcAttribute(uint32_t id = 0) : id_(id) {}
    /// Makes an attribute with this value, or without one when the type holds no such value.
    template <class V> RvcAttribute(uint32_t id, V value) : id_(id) { set(std::move(value)); }

    uint32_t id() const { return id_; }
    bool hasValue() const { return value_.index() != 0; }
    const Value& value() const { return value_; }
    /// Gives the attribute another id and so another type: the value goes.
    void changeAttrIdTo(uint32_t id);

    /// Stores the value. eOtherAttributeType and unchanged: the type holds no such value. A whole number fits integers,
    /// choices, names and, as "not 0", booleans.
    template <class V> Crvx::ErrorStatus set(V value) {
        if constexpr (std::integral<V> && !std::same_as<V, bool>)
            return store(static_cast<int32_t>(value));
        else if constexpr (std::convertible_to<V, std::string_view>)
            return store(std::string(std::move(value)));
        else
            return store(std::move(value));
    }
    /// The value as a `V`; empty when there is no value, or one of another type.
    template <class V> std::optional<V> get() const {
        const V* value = std::get_if<V>(&value_);
        return value ? std::optional<V>(*value) : std::nullopt;
    }
    /// The value as a double when it is a real, whole number, choice or boolean.
    std::optional<double> asDouble() const;

    bool operator==(const RvcAttribute& other) const;
    /// Files the id, whether there is a value, and the value; names as text.
    void fields(FieldList& file);

private:
    Crvx::ErrorStatus store(Value value);

    uint32_t id_;
    Value value_;
};

/// Values by id.
class RvcAttributeBucket {
public:
    /// The attribute with this id; null when absent. Good until the bucket changes.
    const RvcAttribute* find(uint32_t id) const;
    /// Stores the attribute; one without a value removes the one that is there. False: nothing changed.
    bool set(RvcAttribute attribute);
    bool remove(uint32_t id);
    /// The stored attributes in ascending order of their ids.
    std::span<const RvcAttribute> values() const { return values_; }

    void fields(FieldList& file);
    bool operator==(const RvcAttributeBucket&) const = default;

private:
    std::vector<RvcAttribute> values_;
};

struct AlignmentLocation {
    CxDbObjectId alignment;
    double station = 0, offset = 0, elevation = 0;
};

struct ParameterRequest {
    int64_t selector = 0; // a kind of parameter, or the subassembly of a set
    std::string name;
    bool flag = false;
};

/// What a request for an attribute is about; {} is the object itself.
struct RvcAttributeContext {
    std::optional<int64_t> marker; // a drawn piece or label
    // Baseline and region of a corridor; road and side (1 left, 2 right) of an intersection, or its quadrant; material
    std::optional<int64_t> first, second;
    int64_t selector = 0;            // offset name of a region: its index * 2, + 1 for the one of its profile
    std::optional<int64_t> label;    // a label of a label group, by index
    CxDbObjectId object;             // a road's alignment, an owner, a filter
    std::optional<std::string> text; // a name, a code, the template that is being expanded
    std::optional<Guid> guid;
    CxDbDatabase* database = nullptr;
    std::optional<AlignmentLocation> location;
    std::optional<ParameterRequest> parameter;
    const IRvcAttributeBin* asking = nullptr; // the label object or point reference that asks
};

/// An attribute of an object or, when the context names one, of a part of it.
struct ObjectProperty {
    uint32_t id = 0;
    RvcAttributeContext context = {};
};

/// Whatever answers attributes. Derived classes ask their base for the ids that they don't know.
class IRvcAttributeBin {
public:
    virtual ~IRvcAttributeBin() = default;

    /// Fills in the value of the attribute whose id comes in. False: not answered, the attribute is as it was. An
    /// answer may carry another id than the question: format by the id that comes back.
    virtual bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const;
    /// Changes the attribute of the object; false when the object doesn't take it.
    virtual bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {});
    /// Appends the ids of the attributes that people may see: the base's, then the own.
    virtual void listAttributeIds(std::vector<uint32_t>& ids) const;
    /// The definition of an attribute: the registered one, unless the object knows better.
    virtual std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                                      const RvcAttributeContext& context = {}) const;
    /// The drawing whose formats and objects the attributes refer to. Null: callers take the working one.
    virtual CxDbDatabase* attributeDatabase() const;

    /// Appends what a property panel shows, see properties.h: by default all that `listAttributeIds` gives. Objects
    /// that have parts add the attributes of these.
    virtual void listProperties(std::vector<ObjectProperty>& properties) const;
    /// Whether people may read the attribute, but not change it.
    virtual bool isReadOnly(uint32_t /*id*/, const RvcAttributeContext& /*context*/ = {}) const { return false; }
    /// Appends the attributes that may stand as fields in a name template, which is named by its own attribute.
    virtual void listTemplateFields(uint32_t /*nameTemplate*/, std::vector<uint32_t>& /*fields*/,
                                    const RvcAttributeContext& /*context*/ = {}) const {}
    /// Appends the attributes that may stand as fields in the texts of labels of a kind, like attr::pointLabel.
    virtual void listLabelFields(uint32_t /*labelKind*/, std::vector<uint32_t>& /*fields*/) const {}
};

/// Keeps attributes in a bucket of its own, which it answers from and writes to. It can also be used alone, as a value.
class RvcAttributeBin : public IRvcAttributeBin {
public:
    RvcAttributeBucket& attributes() { return attributes_; }
    const RvcAttributeBucket& attributes() const { return attributes_; }

    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Stores the attribute; refuses numbers outside the range of their definition.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;

private:
    RvcAttributeBucket attributes_;
};

/// The value that the bin answers; `otherwise` when it answers none, or one of another type.
template <class V>
V valueOf(const IRvcAttributeBin& bin, uint32_t id, V otherwise, const RvcAttributeContext& context = {}) {
    RvcAttribute attribute(id);
    if (!bin.getAttribute(attribute, context)) return otherwise;
    return attribute.get<V>().value_or(std::move(otherwise));
}
inline std::string valueOf(const IRvcAttributeBin& bin, uint32_t id, const char* otherwise,
                           const RvcAttributeContext& context = {}) {
    return valueOf(bin, id, std::string(otherwise), context);
}

/// Sets an attribute to this value. False: not taken, or the id holds no such value.
template <class V> bool setValue(IRvcAttributeBin& bin, uint32_t id, V value, const RvcAttributeContext& context = {}) {
    RvcAttribute attribute(id);
    return attribute.set(std::move(value)) == Crvx::eOk && bin.setAttribute(attribute, context);
}
