// Layers by name.
#pragma once

#include "platform/host/db/object_id.h"

#include <string_view>

class CxDbDatabase;

/// Finds the layer, or makes it with the properties of the layer `like`. Characters that layer names refuse become "_";
/// an empty name gives layer "0". Without a drawing: in the working one. Null: there is no drawing.
/// `objectLayer` in settings.h says which layer an object gets.
CxDbObjectId provideLayer(std::string_view name, CxDbDatabase* database = nullptr, std::string_view like = "0");
