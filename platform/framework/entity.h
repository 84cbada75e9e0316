// Drawing objects of the product: an entity in the drawing that owns one implementation object with its data.
#pragma once

#include "platform/framework/change.h"
#include "platform/host/db/curve.h"

#include <memory>
#include <utility>

class ReferenceCollector;
class TesImpObj;
struct RelatedChange;

/// An entity that answers to the drawing. Nearly all that it is asked it hands to its implementation.
class TesDbEntity : public CxDbCurve {
public:
    TesDbEntity();
    ~TesDbEntity() override;

    /// Marks the entity modified, so that who depends on it is told, with flags and kind, when it closes. Records
    /// nothing for undo and needs no write access; may come before or after the change, any number of times.
    void changed();
    void changed(uint32_t flags, uint32_t kind = 0);
    /// Tells who depends on the entity now, while it stays open for write.
    void tellRelated();
    /// Hears that an object that this one depends on has changed, see relations.h. The entity is open for read.
    /// Overrides begin with the base class's.
    virtual void onRelated(const RelatedChange& change);
    /// Collects all objects whose changes matter to this one; the base class's first.
    virtual void collectReferences(ReferenceCollector& references) const;
    /// Whether the entity is of no use without an object that it depends on: they are erased and come back together.
    virtual bool livesWith(CxDbObjectId /*id*/) const { return false; }
    /// Whether the content of an object that this one names matters to it. Otherwise it only belongs there: it hears
    /// when that object goes or comes back, and of no other change. The answer stays the same as long as it names it.
    virtual bool isBuiltFrom(CxDbObjectId /*id*/) const { return true; }
    CxDbObjectIdArray companions() const override;

    void fields(FieldList& file) override;
    Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee) override;
    void setDatabaseDefaults(CxDbDatabase* drawing = nullptr) override;
    void finished() override;
    Crvx::ErrorStatus subClose() override;
    Crvx::ErrorStatus subErase(bool erasing) override;
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
    void subList() const override;
    /// Draws the entity by its representation, see display.h; as the curve that it is when it has none.
    bool subWorldDraw(CxGiWorldDraw& out) override;
    /// Hears that a view begins to draw the entity anew.
    void beginView(int64_t viewKey);
    /// Forgets what was drawn for the view, as it is not shown any more.
    void dropMarkers(int64_t viewKey);

    /// Takes the changes that `changed` was given since this was last called, for those who tell of them.
    ChangeList takeChanges() { return std::exchange(changes_, {}); }

protected:
    /// Takes the implementation, and frees the one that it replaces.
    void attach(std::unique_ptr<TesImpObj> implementation);
    TesImpObj* attached() const { return implementation_.get(); }

private:
    std::unique_ptr<TesImpObj> implementation_;
    ChangeList changes_;
};

/// The data of one entity and the work on it. The entity's own operations call those of the same name here.
class TesImpObj : public CxRxObject {
public:
    /// The entity that this belongs to; null until attached.
    TesDbEntity* entity() const { return entity_; }
    /// The drawing of the entity; null while it is in none.
    CxDbDatabase* database() const;
    /// Marks the entity as `TesDbEntity::changed` does; nothing without one.
    void changed();
    void changed(uint32_t flags, uint32_t kind = 0);

    virtual void collectReferences(ReferenceCollector&) const {}
    /// Files all that is stored, the base class's first.
    virtual void fields(FieldList&) {}
    /// Reads back a partial undo record that the entity does not take itself. A class that does not know the addressee
    /// hands it to its base.
    virtual Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee);
    /// Puts the drawing's defaults in place of null references.
    virtual void setDatabaseDefaults() {}
    virtual void finished() {}
    /// Reacts to erasing or bringing back, after the host's part of it, and not when undo does it. Another status than
    /// eOk leaves the object as it is.
    virtual Crvx::ErrorStatus erased(bool /*erasing*/) { return Crvx::eOk; }
    virtual Crvx::ErrorStatus audit(CxDbAuditInfo&) { return Crvx::eOk; }
    virtual void list() const {}

private:
    friend TesDbEntity;
    TesDbEntity* entity_ = nullptr;
};

/// The key of a view that is none: nothing that is drawn for it can be picked.
constexpr int64_t noViewKey = 0x7FFFFFFF;

/// Adds what drawing leaves behind: under each marker that was drawn, what can be picked there.
class TesImpEnt : public TesImpObj {
public:
    /// The key of the view for which the entity was drawn last.
    int64_t viewKey() const { return viewKey_; }
    /// Whether markers that are drawn for this view are worth recording: it shows the model space of the working
    /// drawing, in which the entity lies, and the caller does not suppress them.
    bool inWorkingModelSpace(int64_t viewKey, bool suppress) const;
    /// Forgets what was drawn for the view.
    virtual void dropMarkers(int64_t /*viewKey*/) {}
    /// Appends the styles of the piece that was drawn under the marker. eNoStyleAtMarker: it has none.
    virtual Crvx::ErrorStatus objectsAt(int64_t marker, const CxRxClass* ofClass, CxDbObjectIdArray& styles) const;
    /// The lines of the piece that was drawn under the marker, see marker_geometry.h. Empty: it has none.
    virtual std::vector<CxGePoint3dArray> linesAt(int64_t /*marker*/) const { return {}; }

protected:
    /// Appends a style for `objectsAt`, once, when it is a living one of the class. False: it is none.
    static bool addStyle(CxDbObjectId style, const CxRxClass* ofClass, CxDbObjectIdArray& styles);

private:
    friend TesDbEntity;
    int64_t viewKey_ = noViewKey;
};

/// Joins an entity class with its implementation class.
///
/// `imp` asserts nothing and records nothing. A member that reads calls `assertReadEnabled` and forwards; one that
/// writes records its change, or calls `assertWriteEnabled`, and forwards.
template <class Entity, class Imp> class RvcDbBridgeImpl : public Entity {
public:
    /// Makes the entity from its own arguments, and an empty Imp. Over an entity that is bridged already, that takes
    /// the place of the implementation there, from which it derives.
    template <class... Arguments>
    explicit RvcDbBridgeImpl(Arguments&&... arguments) : Entity(std::forward<Arguments>(arguments)...) {
        this->attach(std::make_unique<Imp>());
    }

    const Imp& imp() const { return static_cast<const Imp&>(*this->attached()); }
    Imp& imp() { return static_cast<Imp&>(*this->attached()); }
};
