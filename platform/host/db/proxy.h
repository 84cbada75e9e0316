// Stands in place of an object whose class nobody registered.
#pragma once

#include "platform/host/db/object.h"

/// Keeps the bytes and references of the object; they are translated and saved again. It opens only as a CxDbObject.
class ProxyObject : public CxDbObject {
public:
    std::string originalClass;
    uint32_t proxyFlags = 0;
    std::string content;
    std::vector<ObjectReference> references;

    void fields(FieldList& file) override;
};
