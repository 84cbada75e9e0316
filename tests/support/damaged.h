#pragma once

#include "platform/host/db/field_list.h"
#include "platform/host/db/object.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

/// Damages every byte of an object's data, of large objects every few bytes. What is missing must give a status; what
/// is wrong neither a crash nor a huge allocation.
template <class Object> void expectDamageIsSurvived(const Object& object, size_t step = 1) {
    std::string bytes;
    FieldList out(bytes, FilerKind::file);
    ASSERT_EQ(object.dwgOutFields(out), Crvx::eOk);
    const auto read = [](std::string_view damaged) {
        Object copy;
        FieldList in(damaged, FilerKind::file);
        return copy.dwgInFields(in);
    };
    for (size_t place = 0; place < bytes.size(); place += step) {
        EXPECT_NE(read(std::string_view(bytes).substr(0, place)), Crvx::eOk) << place;
        for (const std::string_view wrong : {"\xFF\xFF\xFF\xFF", "\xFF\xFF\xFF\x7F"})
            read(std::string(bytes).replace(place, 4, wrong));
    }
}
