// What libraries keep for a drawing without storing it in there.
#pragma once

#include "platform/host/db/database.h"

#include <type_traits>

/// The one T of the drawing. It is made on first use, from the drawing where T takes one, and goes with the content of
/// the drawing: when that closes or another file is read into it.
template <class T> T& drawingData(CxDbDatabase& drawing) {
    std::shared_ptr<void>& data = drawing.dataOf(typeid(T));
    if (!data) {
        if constexpr (std::is_constructible_v<T, CxDbDatabase&>)
            data = std::make_shared<T>(drawing);
        else
            data = std::make_shared<T>();
    }
    return *static_cast<T*>(data.get());
}
