// The runtime classes of labels, there before any module is loaded.
#include "platform/labels/label.h"
#include "platform/labels/label_style.h"

// Registers the classes of labels at program start: a lambda that initializes a static constant
// runs before main and passes the records to registerClass in the order of the list. A base class
// listed here stands above the classes derived from it. Three records also carry a make function;
// the others give only a name and a base.
[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbLabelStyle", "RvcDbStyle", "RVC_LABEL_STYLE", 25, 0, make<RvcDbLabelStyle>},
             {"RvcDbLabeling", "RvcDbEntity"},
             {"RvcImpLabeling", "RvcImpEnt"},
             {"RvcDbLabel", "RvcDbLabeling"},
             {"RvcImpLabel", "RvcImpLabeling"},
             {"RvcDbFeatureLabel", "RvcDbLabel"},
             {"RvcImpFeatureLabel", "RvcImpLabel"},
             {"RvcDbNoteLabel", "RvcDbLabel", "RVC_NOTE_LABEL", 25, 0, make<RvcDbNoteLabel>},
             {"RvcImpNoteLabel", "RvcImpLabel"},
             {"RvcDbSectionLabeling", "RvcDbLabeling"},
             {"RvcImpSectionLabeling", "RvcImpLabeling"},
             {"RvcDbViewLabeling", "RvcDbDispRep", "RVC_DISP_REP_LABELING", 25, 0, make<RvcDbViewLabeling>},
         })
        registerClass(record);
    return true;
}();
