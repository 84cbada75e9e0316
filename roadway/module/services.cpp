#include "roadway/module/services.h"

#include "platform/framework/application.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/rx/linker.h"
#include "roadway/sectioncorridor/old_sections.h"

RvcRoadwayServices::RvcRoadwayServices(const TesAppDbx& application) : application_(application) {
    CxRxDynamicLinker::host().registerService(typeKey<RvcRoadwayServices>(), this);
    addDependency();
}

RvcRoadwayServices::~RvcRoadwayServices() {
    removeDependency();
    cxrxServiceDictionary()->remove(typeKey<RvcRoadwayServices>());
}

LandRecord& RvcRoadwayServices::landDatabaseRecord(CxDbDatabase& database) const {
    return drawingData<LandRecord>(database);
}

void RvcRoadwayServices::collectInputContextReactors(std::vector<RvcEdInputContextReactor*>& reactors) const {
    if (auto* reactor = application_.inputContextReactor()) reactors.push_back(reactor);
}

RvcRoadwayServices* getRoadwayServices() { return service<RvcRoadwayServices>(); }
