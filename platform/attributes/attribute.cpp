/*
 * Checks, compares, files and looks up attribute values whose type is read from the bits of their
 * id. One mapping from type to empty value serves twice: storing checks a new value against it,
 * and reading from a file starts from it. The bucket keeps its attributes in ascending order of
 * id, each id once and none without a value; its binary searches need this order, and reading
 * restores it.
 */
#include "platform/attributes/attribute.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/host/db/field_list.h"

#include <algorithm>
#include <cstring>

namespace {

// On reading, the id alone tells which value follows. `any` can't tell that, and a surface is a
// mere pointer, so both are filed as having no value.
bool isFiled(uint32_t id) { return typeOf(id) != AttributeType::any && typeOf(id) != AttributeType::surface; }

/// What an attribute of this type holds before anything is set; monostate: there is no such type, or any type fits.
RvcAttribute::Value emptyValue(uint32_t type) {
    switch (type) {
    case AttributeType::integer:
    case AttributeType::choice: return int32_t{};
    case AttributeType::real: return double{};
    case AttributeType::boolean: return false;
    case AttributeType::text:
    case AttributeType::textWithFields: return std::string();
    case AttributeType::relatedObject:
    case AttributeType::object:
    case AttributeType::style:
    case AttributeType::looseObject:
    case AttributeType::ownedObject: return CxDbObjectId();
    case AttributeType::point: return CxGePoint3d();
    case AttributeType::vector: return CxGeVector3d();
    case AttributeType::name: return NameHandle{};
    case AttributeType::numbers: return std::vector<uint64_t>();
    case AttributeType::reals: return std::vector<double>();
    case AttributeType::colour: return CxCmColor();
    case AttributeType::guid: return Guid();
    case AttributeType::references: return std::vector<TesObjectReference>();
    case AttributeType::reference: return TesObjectReference();
    case AttributeType::surface: return static_cast<const RvcSurfaceTin*>(nullptr);
    default: return {};
    }
}

// Bytes are compared because == finds a NaN unequal to itself and 0.0 equal to -0.0, which would
// misjudge stamps kept in doubles. Empty vectors skip memcmp, since their data() may be null.
bool sameBits(const std::vector<double>& a, const std::vector<double>& b) {
    return a.size() == b.size() && (a.empty() || std::memcmp(a.data(), b.data(), a.size() * sizeof(double)) == 0);
}

/// Files one value of an attribute whose type holds it.
struct ValueFiler {
    FieldList& file;
    uint32_t type;

    // Comes up on reading only, when the file announces a value under an id whose type has no
    // empty value.
    void operator()(std::monostate&) { file.fail(Crvx::eDamaged); }
    void operator()(const RvcSurfaceTin*&) {}
    void operator()(CxDbObjectId& id) {
        if (type == AttributeType::style || type == AttributeType::ownedObject)
            file.hardPointer(id);
        else
            file.softPointer(id);
    }
    void operator()(NameHandle& name) { fileName(file, name); }
    void operator()(std::vector<uint64_t>& numbers) { file.list(numbers); }
    void operator()(std::vector<double>& reals) { file.list(reals); }
    void operator()(std::vector<TesObjectReference>& references) { file.list(references); }
    // The overloads above win over this template because they take the same non-const reference;
    // one that took a const reference would lose to it.
    template <class V> void operator()(V& value) { file.value(value); }
};

} // namespace

void RvcAttribute::changeAttrIdTo(uint32_t id) {
    id_ = id;
    value_ = {};
}

Crvx::ErrorStatus RvcAttribute::store(Value value) {
    const uint32_t type = typeOf(id_);
    // Whole numbers arrive as int32_t and turn into what the type holds: 5 becomes true for a
    // boolean. A real isn't converted, so 5 for attr::textHeight, type 0x02000000, is refused
    // below.
    if (const auto* whole = std::get_if<int32_t>(&value)) {
        if (type == AttributeType::name) value = static_cast<NameHandle>(*whole);
        if (type == AttributeType::boolean) value = *whole != 0;
    }
    if (type != AttributeType::any && emptyValue(type).index() != value.index()) return Crvx::eOtherAttributeType;
    value_ = std::move(value);
    return Crvx::eOk;
}

std::optional<double> RvcAttribute::asDouble() const {
    if (const auto* real = std::get_if<double>(&value_)) return *real;
    if (const auto* whole = std::get_if<int32_t>(&value_)) return *whole;
    if (const auto* yes = std::get_if<bool>(&value_)) return *yes ? 1 : 0;
    return {};
}

bool RvcAttribute::operator==(const RvcAttribute& other) const {
    if (id_ != other.id_) return false;
    const auto* reals = std::get_if<std::vector<double>>(&value_);
    const auto* otherReals = std::get_if<std::vector<double>>(&other.value_);
    // Variants with different alternatives are unequal anyway, so only two lists of reals need the
    // comparison by bits.
    return reals && otherReals ? sameBits(*reals, *otherReals) : value_ == other.value_;
}

void RvcAttribute::fields(FieldList& file) {
    file.value(id_);
    bool present = hasValue() && isFiled(id_);
    file.value(present);
    // The visitor fills in whichever alternative is active, so the right one must be in place
    // before it runs. The id 0x0200B009, just read, gives type 0x02000000 and thus a double of 0.
    if (file.reading()) value_ = present ? emptyValue(typeOf(id_)) : Value();
    if (present) std::visit(ValueFiler{file, typeOf(id_)}, value_);
}

// Finds the first attribute whose id isn't below the one asked for, or the end. With ids 10 and
// 30, 20 leads to 30: callers must compare the id, and can insert there without breaking the
// order.
static auto placeOf(auto& values, uint32_t id) { return std::ranges::lower_bound(values, id, {}, &RvcAttribute::id); }

const RvcAttribute* RvcAttributeBucket::find(uint32_t id) const {
    const auto place = placeOf(values_, id);
    return place != values_.end() && place->id() == id ? &*place : nullptr;
}

bool RvcAttributeBucket::set(RvcAttribute attribute) {
    if (!attribute.hasValue()) return remove(attribute.id());
    const auto place = placeOf(values_, attribute.id());
    if (place == values_.end() || place->id() != attribute.id())
        values_.insert(place, std::move(attribute));
    else if (*place == attribute)
        return false;
    else
        *place = std::move(attribute);
    return true;
}

bool RvcAttributeBucket::remove(uint32_t id) {
    return std::erase_if(values_, [id](const RvcAttribute& each) { return each.id() == id; }) > 0;
}

void RvcAttributeBucket::fields(FieldList& file) {
    file.list(values_);
    if (!file.reading()) return;
    std::erase_if(values_, [](const RvcAttribute& each) { return !each.hasValue(); });
    // The sort is stable so that of repeated ids the one read first stays: 30, 10, 30 becomes 10
    // and the first 30.
    std::ranges::stable_sort(values_, {}, &RvcAttribute::id);
    const auto repeated = std::ranges::unique(values_, {}, &RvcAttribute::id);
    values_.erase(repeated.begin(), repeated.end());
}

bool IRvcAttributeBin::getAttribute(RvcAttribute&, const RvcAttributeContext&) const { return false; }
bool IRvcAttributeBin::setAttribute(const RvcAttribute&, const RvcAttributeContext&) { return false; }
void IRvcAttributeBin::listAttributeIds(std::vector<uint32_t>&) const {}
CxDbDatabase* IRvcAttributeBin::attributeDatabase() const { return nullptr; }

void IRvcAttributeBin::listProperties(std::vector<ObjectProperty>& properties) const {
    std::vector<uint32_t> ids;
    listAttributeIds(ids);
    for (const uint32_t id : ids)
        properties.push_back({id});
}

std::optional<AttributeDefinition> IRvcAttributeBin::getAttributeDefinition(uint32_t id,
                                                                            const RvcAttributeContext&) const {
    const AttributeDefinition* definition = attributeDefinition(id);
    return definition ? std::optional(*definition) : std::nullopt;
}

bool RvcAttributeBin::getAttribute(RvcAttribute& attribute, const RvcAttributeContext&) const {
    const RvcAttribute* found = attributes_.find(attribute.id());
    if (found) attribute = *found;
    return found;
}

bool RvcAttributeBin::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext&) {
    if (!isInRange(attribute)) return false;
    // The bucket's false means that nothing changed, not that it refused, so it isn't passed on.
    // An attribute without a value passes the range check and removes the stored one.
    attributes_.set(attribute);
    return true;
}
