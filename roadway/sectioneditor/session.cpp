/*
 * Puts the objects of an editing session into the drawing and takes them out again. Opening first
 * closes the session that is there, then fills the editor data, because the slider is made from
 * its id. Closing resets the data before it erases the slider, which refuses to go while its data
 * names an edited corridor.
 */
#include "roadway/sectioneditor/session.h"

#include "platform/host/db/database.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/sectioneditor/corridor_queries.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/grid/grid.h"
#include "roadway/sectioneditor/station_slider.h"

static CxDbObjectId beginEditing(CxDbObjectId corridor) {
    CxDbObjectId id = RvcCSVEditorData::find(corridor.database());
    // Data outlives a session when it still holds what the user has hidden, so it is looked for
    // before new data is made.
    if (id.isNull()) id = RvcCSVEditorData::create(corridor);
    const auto data = open<RvcCSVEditorData>(id, Access::write);
    if (!data) return {};
    data->setEditedObjectId(corridor);
    if (const auto edited = open<RvcDbCorridor>(corridor, Access::read))
        data->setState(followCorridor(*edited, data->state()));
    return id;
}

CxDbObjectId openSectionEditor(CxDbObjectId corridor, std::optional<int32_t> window) {
    // Tested before anything is closed, so an id that is no corridor leaves a running session as
    // it is.
    if (!open<RvcDbCorridor>(corridor, Access::read)) return {};
    CxDbDatabase& drawing = *corridor.database();
    closeSectionEditor(drawing);
    const CxDbObjectId settings = commandSettings(&drawing, sectionViewSettings);
    const CxDbObjectId data = beginEditing(corridor);
    RvcDbCSVStationSlider::findOrCreate(drawing, data);
    // Without a window no grid is created, and the close above has erased the old ones, so find
    // gives null and *window is not read.
    if (const auto grid = open<RvcDbCSVGrid>(RvcDbCSVGrid::find(&drawing, window.has_value()), Access::write)) {
        grid->showIn(*window, settings);
        grid->setVisible(true);
    }
    return data;
}

void closeSectionEditor(CxDbDatabase& drawing) {
    if (const auto data = open<RvcCSVEditorData>(RvcCSVEditorData::find(&drawing), Access::write)) {
        data->reset();
        if (data->hidden() == RvcCSVVisibilityFilter()) data->erase();
    }
    for (const CxDbObjectId id : objectsOf<RvcDbCSVStationSlider>(&drawing))
        open<RvcDbCSVStationSlider>(id, Access::write)->erase();
    for (const CxDbObjectId id : objectsOf<RvcDbCSVGrid>(&drawing)) {
        const auto grid = open<RvcDbCSVGrid>(id, Access::write);
        grid->allowErase();
        grid->erase();
    }
}
