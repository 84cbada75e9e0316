// How entities of the product are drawn: the representation of their class draws them into a stream.
#pragma once

#include "platform/framework/display_style.h"
#include "platform/framework/entity.h"
#include "platform/host/gi/draw_context.h"

#include <string_view>

/// The kind of view in which something is looked at. `plan` also serves model views.
enum class ViewKind { plan = 0, section = 3, profile = 4 };

/// The name of the text style that every new drawing has.
constexpr std::string_view standardTextStyle = "Standard";

/// Draws into the context of the host, and knows what is drawn for whom.
class TesStreamCxGi : public DrawContext {
public:
    /// Makes a stream into this context; null: nobody looks.
    explicit TesStreamCxGi(const DrawContext* out) : DrawContext(out), isSeen_(out) {}

    CxDbEntity* entity() const { return entity_; }
    void setEntity(CxDbEntity* entity) { entity_ = entity; }
    /// The drawing of the entity, else the working one.
    CxDbDatabase* database() const;

    /// The key of the host's view; noViewKey when nobody looks: record no markers then.
    int64_t viewKey() const { return isSeen_ ? view().key : noViewKey; }
    /// The viewport for which the picture is made; the current one of the drawing when the host names none.
    CxDbObjectId viewport() const;

    /// The section or profile view that is being filled, or null.
    CxDbObjectId viewObject() const { return viewObject_; }
    ViewKind viewKind() const { return viewKind_; }
    void setViewObject(CxDbObjectId view, ViewKind kind) {
        viewObject_ = view;
        viewKind_ = kind;
    }
    /// Whether the view looks straight down. That chooses the components of styles: other such views show the model.
    bool isPlanView() const;

    /// Whether faces are shown with their materials; otherwise areas are hatched.
    bool isShaded() const { return isSeen_ && view().visualStyle != View::wireframe2d; }
    /// Whether to leave out labels and all that others add to the picture.
    virtual bool omitDetail() const { return false; }
    /// Whether to draw without markers: what is dragged cannot be picked.
    bool suppressMarkers() const { return view().dragging; }

    /// Whether the style is switched on, and its layer neither off nor frozen.
    bool isDisplayStyleVisible(const DisplayStyle& style) const;
    bool isLayerVisible(const CxDbEntity& entity) const;
    /// Draws with layer, colour, linetype and its scale, and lineweight of the style until the scope ends.
    [[nodiscard]] TraitsScope pushDisplayStyle(const DisplayStyle& style);

private:
    bool isSeen_;
    CxDbEntity* entity_ = nullptr;
    CxDbObjectId viewObject_;
    ViewKind viewKind_ = ViewKind::plan;
};

/// What belongs to one draw. Representations that need more derive a class of their own.
struct TesDispRepTData : CxRxObject {
    TesStreamCxGi* stream = nullptr;
    CxDbEntity* entity = nullptr;
};

/// Draws the entities of one class in one kind of view. It stores nothing; one that is made as a temporary may be
/// called directly.
class TesDbDispRep : public CxDbObject {
public:
    enum Preparation { ready = 0, notShown = 2, otherObject = 3 };

    virtual CxRxClass* drawnClass() const = 0;
    virtual CxRxClass* dataClass() const;
    virtual ViewKind viewKind() const { return ViewKind::plan; }
    virtual bool appliesTo(CxDbObjectId /*viewport*/, const CxDbEntity&) const { return true; }

    /// Fills in the data and gives a `Preparation`: the entity is drawn only when it is ready.
    virtual int prepareDrawData(TesStreamCxGi& stream, TesDispRepTData& data);
    /// Draws the entity. False: its viewport drawing is asked too.
    virtual bool draw(TesStreamCxGi& stream, TesDispRepTData& data) = 0;
};

/// Draws the entity as the representation does whose drawn class is nearest to its own, among those for the stream's
/// kind of view. Nothing: there is no such representation. Else the answer of `draw`, or true when it is not shown.
std::optional<bool> drawRepresentation(TesDbEntity& entity, TesStreamCxGi& stream);
