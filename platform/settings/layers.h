// Layers by name.
#pragma once

#include "platform/host/db/object_id.h"

#include <string>
#include <string_view>

class CxDbDatabase;
class CxRxClass;

/// Finds the layer, or makes it with the properties of the layer `like`. Characters that layer names refuse become "_";
/// an empty name gives layer "0". Without a drawing: in the working one. Null: there is no drawing.
CxDbObjectId provideLayer(std::string_view name, CxDbDatabase* database = nullptr, std::string_view like = "0");

/// Finds or makes the layer that a new object of a class gets, see `objectLayer` in settings.h.
CxDbObjectId provideObjectLayer(CxDbDatabase* database, const CxRxClass* objects, std::string_view objectName = {});

/// Fills in the name of a layer in which each "*" stands for the name of the object that lies there.
std::string layerNameFor(std::string layer, std::string_view objectName);
