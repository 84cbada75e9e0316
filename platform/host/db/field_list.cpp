#include "platform/host/db/field_list.h"

#include <algorithm>
#include <limits>

constinit const uint16_t oldestObjectVersion = 127, currentObjectVersion = 1217;

namespace {

constexpr uint32_t noPlace = std::numeric_limits<uint32_t>::max(); // stored for a null id

uint16_t writtenVersion = currentObjectVersion;

constexpr size_t longText = 4096;

/// The beginning of a long text that undo keeps as one value: a list in brackets if it is long, else all up to the next
/// one that is. Such lists come again in one text and from change to change, as JSON has them.
std::string_view firstPiece(std::string_view text) {
    const auto isBracket = [](char each) { return each == '[' || each == ']'; }; // faster than find_first_of
    for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::find_if(text.begin() + begin, text.end(), isBracket) - text.begin();
        if (end - begin >= longText) return text.substr(0, begin == 0 ? end : begin);
        begin = end + 1;
    }
    return text;
}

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

/// Undo keeps long texts in pieces, of which equal ones share their memory.
void FieldList::text(std::string& field) {
    if (writing()) {
        count(field.size());
        if (!keeping_ || field.size() < longText) {
            out_->append(field);
            return;
        }
        for (std::string_view rest = field; !rest.empty();) {
            CopyOnWrite<std::string> piece = std::string(firstPiece(rest));
            if (piece->size() >= longText) piece.shareRepeated();
            rest.remove_prefix(piece->size());
            std::shared_ptr<void> held = piece.held();
            shared(held);
        }
    } else if (kept_) {
        uint32_t size = 0;
        raw(&size, sizeof size);
        field.clear();
        if (size < longText) {
            if (size > bytesLeft()) return fail(Crvx::eDamaged);
            field = std::string_view(at_, size);
            at_ += size;
        }
        while (field.size() < size) {
            std::shared_ptr<void> piece;
            shared(piece);
            if (!piece) return fail(Crvx::eDamaged);
            field += *std::static_pointer_cast<std::string>(piece);
        }
    } else if (reading()) {
        field.assign(view(1));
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
