// Which kind of view each window of the section editor shows: a style of the drawing.
#pragma once

#include "platform/styles/viewport_editor.h"

#include <string_view>

class RvcDbCSVViewportConfig : public RvcDbViewportConfig {
public:
    enum ViewKind : uint32_t { noView = 0, plan = 3, profile = 5, section = 6, model = 9 };

    /// The name of a copy that keeps how the windows were arranged.
    static constexpr std::string_view snapshotName = "Vantrel Section Editor Viewport Configuration Snapshot";

    void initStyleDefaults() override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    void fields(FieldList& file) override;

    // ---- What only other modules call
    /// The kind of view in viewport 1 to 4; `noView` for all other numbers.
    uint32_t getViewportType(uint32_t viewport) const;
    /// Gives a viewport a kind of view. A kind stands in one viewport at most: the one that had it is empty afterwards.
    /// False and unchanged: there is no such viewport, or no such kind.
    bool setViewportType(uint32_t viewport, uint32_t kind);
};

namespace styles {
/// The class of these styles, for `defaultStyle`, `findStyle` and `styleIds`.
extern const StyleClass sectionViewports;
} // namespace styles
