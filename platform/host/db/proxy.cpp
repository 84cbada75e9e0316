/*
 * Reads or writes the kept content, then the references, each as its hard flag followed by the
 * kind of pointer that this flag selects.
 */
#include "platform/host/db/proxy.h"

void ProxyObject::fields(FieldList& file) {
    file.value(originalClass);
    file.value(proxyFlags);
    file.value(content);
    uint32_t count = file.count(references.size());
    if (file.reading()) references.resize(count);
    for (auto& reference : references) {
        file.value(reference.hard);
        if (reference.hard)
            file.hardPointer(reference.id);
        else
            file.softPointer(reference.id);
    }
}
