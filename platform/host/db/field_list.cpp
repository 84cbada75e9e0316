#include "platform/host/db/field_list.h"

#include <algorithm>
#include <limits>

/// The version that the last release writes. What it has stored stays as it is: whoever stores something new makes the
/// current version one more, if nobody has since that release, and files the field since that version.
///
/// A release that has stored something new becomes this one, and tests/drawings gets a drawing of it, which
/// tests/jobs/earlier_releases.cpp makes.
constexpr uint16_t lastReleasedVersion = 1220;

constinit const uint16_t oldestObjectVersion = 127, currentObjectVersion = 1220;
static_assert(currentObjectVersion == lastReleasedVersion || currentObjectVersion == lastReleasedVersion + 1);

namespace {

constexpr uint32_t noPlace = std::numeric_limits<uint32_t>::max(); // stored for a null id

uint16_t writtenVersion = currentObjectVersion;

} // namespace

uint32_t FieldList::count(size_t present) {
    if (mode_ == Mode::visit) return static_cast<uint32_t>(present);
    if (writing() && present > std::numeric_limits<uint32_t>::max()) fail(Crvx::eInvalidInput);
    uint32_t stored = static_cast<uint32_t>(present);
    raw(&stored, sizeof stored);
    if (reading() && stored > bytesLeft()) { // every item takes a byte at least
        fail(Crvx::eDamaged);
        return 0;
    }
    return stored;
}

std::string_view FieldList::view(size_t itemSize) {
    const uint32_t items = count(0);
    if (items > bytesLeft() / itemSize) {
        fail(Crvx::eDamaged);
        return {};
    }
    const std::string_view block(at_, items * itemSize);
    at_ += block.size();
    return block;
}

size_t FieldList::RepeatedValues::numberOfNextType() {
    static size_t last = 0;
    return last++;
}

void FieldList::text(std::string& field) {
    if (reading()) {
        field.assign(view(1));
    } else if (writing()) {
        count(field.size());
        out_->append(field);
    }
}

void FieldList::shared(std::shared_ptr<void>& held) {
    // Values that come again follow each other closely: the same parameters, region by region.
    uint32_t place = noPlace;
    if (keeping_ && held) {
        constexpr size_t nearby = 16;
        const auto first = keeping_->end() - std::min(nearby, keeping_->size());
        place = static_cast<uint32_t>(std::find(first, keeping_->end(), held) - keeping_->begin());
        if (place == keeping_->size()) keeping_->push_back(held);
    }
    raw(&place, sizeof place);
    if (!kept_) return;
    if (place != noPlace && place >= kept_->size()) fail(Crvx::eDamaged);
    held = *this && place != noPlace ? (*kept_)[place] : nullptr;
}

void FieldList::pointer(CxDbObjectId& id, bool hard) {
    if (visitor_) {
        (*visitor_)(id, hard);
    } else if (named_) {
        uint32_t place = noPlace;
        if (!id.isNull()) {
            place = static_cast<uint32_t>(named_->size());
            named_->push_back({id, hard});
        }
        raw(&place, sizeof place);
    } else if (known_) {
        uint32_t place = noPlace;
        raw(&place, sizeof place);
        if (*this && place != noPlace && place >= known_->size()) fail(Crvx::eDamaged);
        id = *this && place != noPlace ? (*known_)[place].id : CxDbObjectId();
    } else {
        uint64_t stored = id.value();
        raw(&stored, sizeof stored);
        id = CxDbObjectId(stored);
    }
}

void FieldList::objectVersion() {
    if (mode_ == Mode::visit) return;
    if (writing()) version_ = kind_ == FilerKind::file ? writtenVersion : currentObjectVersion;
    raw(&version_, sizeof version_);
    if (reading() && *this && (version_ < oldestObjectVersion || version_ > currentObjectVersion))
        fail(Crvx::eUnreadableVersion);
}

ObjectVersionScope::ObjectVersionScope(uint16_t version) : old_(writtenVersion) { writtenVersion = version; }
ObjectVersionScope::~ObjectVersionScope() { writtenVersion = old_; }
