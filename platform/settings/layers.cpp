/*
 * Finds layers by name, or makes them after a model layer, and fills object names into layer
 * names. For a new object the name comes from objectLayer and then takes the same way through
 * provideLayer.
 */
#include "platform/settings/layers.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/settings/settings.h"

#include <algorithm>

CxDbObjectId provideLayer(std::string_view name, CxDbDatabase* database, std::string_view like) {
    if (!database) database = CxDbDatabase::working();
    const auto layers =
        database ? open<ObjectDictionary>(database->layers(), Access::read) : Opened<ObjectDictionary>();
    if (!layers) return {};

    // The name is cleaned before the search, so "A/B" finds the layer "A_B" that an earlier call
    // made. The cast to unsigned keeps bytes above 127 from counting as control characters.
    std::string allowed(name.empty() ? "0" : name);
    std::ranges::replace_if(
        allowed,
        [](char each) {
            return static_cast<unsigned char>(each) < ' ' ||
                   std::string_view("<>/\\\":;?*|,=`").find(each) != std::string_view::npos;
        },
        '_');
    if (const CxDbObjectId found = layers->find(allowed); !found.isNull()) return found;

    auto layer = std::make_unique<LayerRecord>();
    // Without the model layer the new one keeps the defaults of a fresh record. The name is set
    // after copying, so that nothing copied can replace it.
    if (const auto model = open<LayerRecord>(layers->find(like), Access::read)) layer->copyFrom(*model);
    layer->name = allowed;
    // The dictionary was opened for reading only, so adding to it needs write access first.
    const WriteAccess access(*layers);
    const auto made = layers->set(allowed, std::move(layer));
    return made ? made->objectId() : CxDbObjectId();
}

CxDbObjectId provideObjectLayer(CxDbDatabase* database, const CxRxClass* objects, std::string_view objectName) {
    return provideLayer(objectLayer(database, objects, objectName), database);
}

std::string layerNameFor(std::string layer, std::string_view objectName) {
    // The search goes on behind the inserted name. A "*" within the object's name is thus left
    // alone, and the loop ends: "C-*" with "A*" gives "C-A*".
    for (size_t at = layer.find('*'); at != std::string::npos; at = layer.find('*', at + objectName.size()))
        layer.replace(at, 1, objectName);
    return layer;
}
