// What a drawing says about the section editor's grid.
#pragma once

#include "platform/settings/settings.h"
#include "roadway/corridor/model/section_view_settings.h"

/// Reads the settings of the editor as long as it lives. Without such an object it answers usual values.
class RvcCSVGridSetting {
public:
    explicit RvcCSVGridSetting(CxDbObjectId settings) : settings_(open<RvcDbSettings>(settings, Access::read)) {}
    explicit operator bool() const { return static_cast<bool>(settings_); }

    double getHorizontalGridInterval() const { return read(attr::horizontalGridInterval, 10.0); }
    double getVerticalGridInterval() const { return read(attr::verticalGridInterval, 10.0); }
    bool isAdaptiveGridEnabled() const { return read(attr::adaptsGrid, true); }
    int getMajorLineEvery() const { return read(attr::majorLineEvery, 10); }
    bool isHorizontalGridOn() const { return read(attr::showsHorizontalGrid, true); }
    bool isVerticalGridOn() const { return read(attr::showsVerticalGrid, true); }
    bool isCenterAxisOn() const { return read(attr::showsCentreAxis, true); }
    bool isCenterAxisAnnotated() const { return read(attr::labelsCentreAxis, false); }
    double getTextHeightPercentage() const { return read(attr::gridTextHeight, 0.02); }
    CxDbObjectId getTextStyleId() const { return read(attr::gridTextStyle, CxDbObjectId()); }
    // Colours are by layer when the settings say nothing
    CxCmColor getGridColor() const { return read(attr::gridColour, CxCmColor()); }
    CxCmColor getMajorGridColor() const { return read(attr::majorGridColour, CxCmColor()); }
    CxCmColor getCenterAxisColor() const { return read(attr::centreAxisColour, CxCmColor()); }
    CxCmColor getGridTextColor() const { return read(attr::gridTextColour, CxCmColor()); }

    // ---- What only other modules call
    double getFrontClipDistance() const { return read(attr::frontClipDistance, 0.1); }
    double getBackClipDistance() const { return read(attr::backClipDistance, -0.1); }
    double getViewScale() const { return read(attr::sectionViewScale, 1.25); }
    CxDbObjectId getCodeSetStyleId() const { return read(attr::sectionViewCodeSetStyle, CxDbObjectId()); }

private:
    template <class V> V read(uint32_t id, V otherwise) const {
        return settings_ ? valueOf(*settings_, id, otherwise) : otherwise;
    }
    const Opened<RvcDbSettings> settings_;
};
