/*
 * Answers each question about an id by finding its object anew, so no pointer is kept that could
 * dangle.
 */
#include "platform/host/db/object_id.h"

#include "platform/host/db/object_keeper.h"

#include <charconv>

std::string CxDbHandle::getIntoAsciiBuffer() const {
    // Sixteen digits hold any 64-bit value, so the conversion cannot run out of room; it writes no
    // terminating zero, hence the end pointer.
    char digits[16];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, 16).ptr;
    std::string text(digits, end);
    for (char& digit : text)
        if (digit >= 'a') digit -= 'a' - 'A';
    return text;
}

CxDbObject* objectBehind(CxDbObjectId id) { return ObjectKeeper::find(id); }

bool CxDbObjectId::isValid() const { return objectBehind(*this) != nullptr; }

bool CxDbObjectId::isErased() const {
    const CxDbObject* object = objectBehind(*this);
    return object && object->isErased();
}

bool CxDbObjectId::isAlive() const {
    const CxDbObject* object = objectBehind(*this);
    return object && !object->isErased();
}

CxDbObjectIdArray livingOf(CxDbObjectIdArray ids) {
    std::erase_if(ids, [](CxDbObjectId id) { return !id.isAlive(); });
    return ids;
}

CxRxClass* CxDbObjectId::runtimeClass() const {
    const CxDbObject* object = objectBehind(*this);
    return object ? ObjectKeeper::classOf(*object) : nullptr;
}

// The drawing's number alone would also find a drawing for a handle without an object, so validity
// is asked first.
CxDbDatabase* CxDbObjectId::database() const { return isValid() ? ObjectKeeper::drawing(drawing()) : nullptr; }
