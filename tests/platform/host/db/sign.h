#pragma once

#include "platform/host/db/database.h"
#include "platform/host/db/entity.h"

/// A small drawing object with a bit of everything that is filed.
class TestSign : public CxDbEntity {
public:
    std::string text;
    CxGePoint3d place;
    std::vector<int32_t> numbers;
    CxDbObjectId post, neighbour; // hard, soft
    int closes = 0;               // not filed

    void fields(FieldList& file) override {
        CxDbEntity::fields(file);
        file.value(text);
        file.value(place);
        file.list(numbers);
        file.hardPointer(post);
        file.softPointer(neighbour);
    }

    Crvx::ErrorStatus subClose() override { return ++closes, CxDbEntity::subClose(); }

    void setText(std::string value) {
        assertWriteEnabled();
        text = std::move(value);
    }
    /// A change that records only itself.
    void setNumber(size_t index, int32_t value) {
        if (UndoRecord record = undoRecord(desc<TestSign>())) {
            record.file().valueAs<uint32_t>(index);
            record.file().value(numbers.at(index));
        }
        assertWriteEnabled(false);
        numbers.at(index) = value;
    }
    Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee) override {
        if (addressee != desc<TestSign>()) return CxDbEntity::applyPartialUndo(file, addressee);
        uint32_t index = 0;
        int32_t value = 0;
        file.value(index);
        file.value(value);
        if (file) setNumber(index, value);
        return file.status();
    }

    static CxRxClass* registerIt() { return registerClass({"TestSign", "CxDbEntity", "SIGN", 25, 0, make<TestSign>}); }
};
