// The module's data as JSON text, and identifiers that are made from names.
#pragma once

#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"
#include "platform/json/dom.h"

#include <vector>

/// Reads a text; null when it is no JSON.
qjx::Dom parseJsonFromString(std::string_view text);
/// Writes a value as JSON text: a pretty one has lines that end with "\r\n" and a tab for each level, all others have
/// no white space.
std::string jsonToString(const qjx::Dom& value, bool pretty);

/// Makes the value the GUID's text in braces.
void guidToJson(qjx::Dom& value, const Guid& guid);
/// Reads a GUID; none unless the value is the text of one.
std::optional<Guid> guidFromString(const qjx::Dom& value);

/// The object whose handle the value holds as a plain integer; null when the drawing has no such object.
CxDbObjectId objectIdFromJsonHandle(const qjx::Dom& value, const CxDbDatabase& drawing);

/// Makes the same GUID for the same objects and numbers at every reading: from the drawing's fingerprint, the
/// handles and the digits of the numbers. Numbers are not parted: 1 and 23 give the same as 12 and 3.
Guid makeNameBasedGuid(const CxDbDatabase& drawing, const CxDbObjectIdArray& objects,
                       const std::vector<uint32_t>& numbers);

// ---- What only other modules call
/// Makes a text a value; it is not read as JSON.
qjx::Dom jsonFromUtf8(std::string_view text);
/// The text that a value holds; "" for a value that is no text.
std::string jsonStringToCString(const qjx::Dom& value);
