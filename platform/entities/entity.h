// The entities of the product: they answer attributes, and say with each change what it means.
//
// A setter first compares, then gets write access or records its own undo record, then calls `changed` and stores.
// Nothing has to stand around it: who depends on the object hears of it when the object closes.
#pragma once

#include "platform/attributes/attribute.h"
#include "platform/framework/entity.h"
#include "platform/geometry/matrix.h"

#include <string>
#include <string_view>

class RvcFeatureAnchorDefinition;
class TesStreamCxGi;
struct AnchorPlacement;

/// What a change means to others.
namespace Change {
constexpr uint32_t state = 0;      // nothing that others use: state marks, graphics
constexpr uint32_t geometry = 1;   // what other objects are built from
constexpr uint32_t settings = 2;   // name, style, settings, structure
constexpr uint32_t code = 4;       // which code a subassembly runs, its local names
constexpr uint32_t drawnAnew = 16; // an assembly has laid out its subassemblies
constexpr uint32_t superelevation = 0x200;

// Kinds of `geometry`
constexpr uint32_t reversed = 0x10000; // an alignment runs the other way

// Kinds of `settings`
constexpr uint32_t assemblyStructure = 4;
constexpr uint32_t nameOrDescription = 10;
constexpr uint32_t attribute = 11;
} // namespace Change

/// Whether the changes have one with this flag, and of this kind unless that is 0.
bool hasChange(const ChangeList& changes, uint32_t flag, uint32_t kind = 0);

/// Holds the entity's attributes. They are filed ahead of all that derived classes file, who may read them there.
class RvcImpEnt : public TesImpEnt {
public:
    const RvcAttributeBucket& attributes() const { return attributes_; }
    /// Stores an attribute; one without a value goes. Records the old value for undo and tells of the change. False:
    /// nothing to change.
    bool setAttributeValue(RvcAttribute attribute);
    /// Stores what only files need: nobody is told that the entity has changed, and undo knows nothing of it.
    void noteAttribute(const RvcAttribute& attribute) { attributes_.set(attribute); }

    /// For other modules: the entity's own coordinate system, identity unless a derived class has one.
    virtual CxGeMatrix3d coordinateSystem() const { return {}; }

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

private:
    RvcAttributeBucket attributes_;
};

class RvcDbEntity : public RvcDbBridgeImpl<TesDbEntity, RvcImpEnt>, public IRvcAttributeBin {
public:
    std::string name() const;
    std::string description() const;
    /// Renames the entity, unless it has that name.
    void setName(std::string_view name);
    void setDescription(std::string_view description);

    /// The style of the entity: null, unless a derived class keeps one.
    virtual CxDbObjectId styleId() const { return {}; }
    /// Gives the entity another style. eInvalidInput and unchanged: there is no such object.
    virtual Crvx::ErrorStatus setStyleId(CxDbObjectId) { return Crvx::eNotImplemented; }
    /// The site or collection that it lives in, or null.
    virtual CxDbObjectId containerId() const { return {}; }
    virtual double drawingScale(const TesStreamCxGi&) const { return 1; }
    /// The group under which names made from its templates are counted, see CounterGroup.
    virtual int counterGroup() const { return 0; }
    /// Lists the objects that say where the entity lies: it goes where they go.
    virtual CxDbObjectIdArray placedBy() const { return {}; }
    /// Moves, turns, mirrors or scales the entity, unless it goes along with others that the command moves.
    /// eNotApplicable, and it stays where it is: these say where it lies, and are not moved.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    /// Where a label with this anchor stands, see anchor.h. None: the entity has no such place.
    virtual std::optional<AnchorPlacement> getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const;

    /// Answers the number for the next name, and whatever was stored, defined or not.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Stores what no derived class took, except numbers outside the range of their definition.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    /// Lists all that may look otherwise as soon as this entity does, like what stands in one view with it.
    virtual CxDbObjectIdArray drawnTogether() const { return {}; }
    /// Marks the entity to be drawn again, and with it what is drawn together with it.
    void recordGraphicsModified(bool modified = true) override;
    /// Has the entity drawn anew when a style that it depends on has changed.
    void onRelated(const RelatedChange& change) override;
    Crvx::ErrorStatus subClose() override;
    Crvx::ErrorStatus subErase(bool erasing) override;
    CxDbDatabase* attributeDatabase() const override { return database(); }

    Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee) override;
    /// Explodes the entity into the lines and arcs that it draws.
    Crvx::ErrorStatus subExplode(std::vector<std::unique_ptr<CxDbEntity>>& pieces) const override;

protected:
    /// Whether the command that runs moves something that says, perhaps by way of others, where the entity lies.
    bool movesAlong() const;
    /// Transforms an entity that has a place of its own.
    virtual Crvx::ErrorStatus transformGeometry(const CxGeMatrix3d&) { return Crvx::eNotImplemented; }
};

class RvcImpGeo : public RvcImpEnt {
public:
    /// The place that the entity keeps. Setting it moves nothing else.
    CxGePoint3d storedLocation;

    void fields(FieldList& file) override;
};

/// An entity with a place.
class RvcDbGeo : public RvcDbBridgeImpl<RvcDbEntity, RvcImpGeo> {
public:
    /// The place of the entity: the stored one, unless a derived class places itself.
    virtual CxGePoint3d location() const;
    void setLocation(const CxGePoint3d& location);

protected:
    Crvx::ErrorStatus transformGeometry(const CxGeMatrix3d& transform) override;
};

class RvcImpRuntimeState : public RvcImpEnt {};

/// What the code that runs for a drawing shares. It stands beside the drawing, never in it: nothing of it is undone or
/// saved. `drawingData` makes it.
class RvcDbRuntimeState : public RvcDbBridgeImpl<RvcDbEntity, RvcImpRuntimeState> {
public:
    /// Makes a state beside no drawing, only for drawings that hold one all the same.
    RvcDbRuntimeState() = default;
    explicit RvcDbRuntimeState(CxDbDatabase& drawing) : drawing_(&drawing) {}
    /// The drawing that the state stands beside.
    CxDbDatabase* database() const override { return drawing_ ? drawing_ : RvcDbBridgeImpl::database(); }

    /// File and class of the code that runs.
    std::string codeFile, className;
    /// Empties the names of file and class.
    void reset();

private:
    CxDbDatabase* drawing_ = nullptr;
};
