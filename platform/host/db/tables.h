// Dictionaries, tables and their records.
#pragma once

#include "platform/host/db/entity.h"
#include "platform/host/db/object.h"

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class TableRecord;

/// Leads from names to objects that it owns. All tables are such dictionaries; names of tables ignore case, those of
/// others do not, and all are kept as written.
class ObjectDictionary : public CxDbObject {
public:
    explicit ObjectDictionary(bool ignoresCase = false) : ignoresCase_(ignoresCase) {}

    /// The object with this name; null when absent or erased.
    CxDbObjectId find(std::string_view name) const;
    /// The wanted name, with a number behind it where that is taken.
    std::string freeName(const std::string& wanted) const;
    /// Makes the object part of the drawing, open for write; an earlier entry is erased first,
    /// unless it refuses. Needs write access.
    template <class T> Opened<T> set(std::string_view name, std::unique_ptr<T> object) {
        return {setObject(name, std::move(object)), Access::write};
    }
    /// The name of an object; empty when it has no entry here.
    std::string nameOf(CxDbObjectId object) const;
    /// The living objects with their names, in the order of the names.
    std::vector<std::pair<std::string, CxDbObjectId>> entries() const;

    CxDbObjectId counterpartOf(const CxDbObject& source) override;
    std::unique_ptr<CxDbObject> emptyOne() const override { return std::make_unique<ObjectDictionary>(ignoresCase_); }
    void fields(FieldList& file) override;

private:
    friend class TableRecord;
    friend class Cloning;
    struct Entry {
        std::string name; // as written
        CxDbObjectId object;
        void fields(FieldList& file);
    };

    std::string key(std::string_view name) const;
    OpenedObject setObject(std::string_view name, std::unique_ptr<CxDbObject> object);
    /// Lists an object that it owns already, under the next free name.
    void adopt(CxDbObject& object, const std::string& wanted);
    /// Renames an object; false when another one has the name.
    bool rename(CxDbObjectId object, const std::string& name);

    bool ignoresCase_;
    std::map<std::string, Entry> entries_;
};

/// An entry of a table; its `name` is its key there. One that is renamed gets its new place when it closes; a name that
/// another record has is not taken.
class TableRecord : public CxDbObject {
public:
    std::string name;

    void fields(FieldList& file) override;
    Crvx::ErrorStatus subClose() override;

private:
    friend class ObjectDictionary;
    std::string listedAs_;
};

class LayerRecord : public TableRecord {
public:
    CxCmColor colour = CxCmColor::index(7);
    CxDbObjectId linetype;
    int32_t lineweight = -3;
    bool off = false, frozen = false, locked = false;

    void fields(FieldList& file) override;
};

class LinetypeRecord : public TableRecord {
public:
    std::vector<double> dashes; // lengths; negative: a gap, 0: a dot; empty: a full line

    void fields(FieldList& file) override;
};

class TextStyleRecord : public TableRecord {
public:
    std::string font;

    void fields(FieldList& file) override;
};

class CxDbMaterial : public TableRecord {
public:
    CxCmColor colour = CxCmColor::index(7);

    void fields(FieldList& file) override;
};

class ViewportRecord : public TableRecord {};

/// Whether the content of a block is a drawing of its own, and whether that is there.
enum class XrefStatus { none = 0, resolved = 1, notLoaded = 2, fileMissing = 3 };

/// A space or a block. The entities are the objects that it owns.
class CxDbBlockTableRecord : public TableRecord {
public:
    /// The living entities, in the order of adding.
    virtual CxDbObjectIdArray entities() const;
    /// Moves entities to the top: they are drawn last, in this order.
    void moveToTop(const CxDbObjectIdArray& entities);
    virtual CxDbObjectIdArray drawOrder() const;
    /// Whether an entity of the block is drawn after another one.
    bool isAbove(CxDbObjectId entity, CxDbObjectId other) const;
    /// The living block references that show the block, see block_reference.h.
    CxDbObjectIdArray references() const;

    /// Whether the content is an attached drawing, and whether that is there; see attached_drawing.h.
    virtual XrefStatus xrefStatus() const { return XrefStatus::none; }
    /// The attached drawing that is the content; null unless resolved.
    virtual CxDbDatabase* xrefDatabase() const { return nullptr; }

    void fields(FieldList& file) override;

private:
    CxDbObjectIdArray onTop_;
};

/// What stands once in a drawing: its tables, and what is current.
class DrawingSettings : public CxDbObject {
public:
    CxDbObjectId namedObjects, layers, linetypes, textStyles, materials, blocks, viewports;
    static constexpr CxDbObjectId DrawingSettings::*tables[]{
        &DrawingSettings::namedObjects, &DrawingSettings::layers,    &DrawingSettings::linetypes,
        &DrawingSettings::textStyles,   &DrawingSettings::materials, &DrawingSettings::blocks,
        &DrawingSettings::viewports};
    CxDbObjectId modelSpace, paperSpace; // no paper space until it is first made current
    CxDbObjectId currentLayer, currentTextStyle, currentMaterial;
    bool modelSpaceCurrent = true, showsLineweights = true;

    void fields(FieldList& file) override;
};
