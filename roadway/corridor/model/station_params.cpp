// Parameters that were changed at single stations.
#include "roadway/corridor/model/station_map.h"

RvcSubassemblyData::FoundParam StationMap::findParamAtStation(double station, CxDbObjectId subassembly,
                                                              std::string_view name, ParamKind kind,
                                                              bool ignoreRunParams) const {
    const RvcRoadwayStateData* result = dataAtStation(station);
    const RvcSubassemblyData* record = result ? result->getSubassemblyData(subassembly) : nullptr;
    return record ? record->findParam(name, kind, ignoreRunParams) : RvcSubassemblyData::FoundParam();
}

RvcVantrelParamValue* StationMap::runParamAtStationForWrite(double station, CxDbObjectId subassembly,
                                                            std::string_view name, ParamKind kind) {
    RvcRoadwayStateData* result = dataAtStationForWrite(station);
    RvcSubassemblyData* record = result ? result->getSubassemblyData(subassembly) : nullptr;
    if (!record) return nullptr;
    const RvcSubassemblyData::FoundParam found = record->findParam(name, kind);
    RvcVantrelParamValue* value = record->setRunParam(name, kind, true);
    if (value) value->isDriven = false; // from now on it is the user's
    if (value && found && !found.isRunParam) {
        *value = *found.value;
        value->clearReference(); // it does not follow another parameter any more
    }
    return value;
}

bool StationMap::clearRunParamsAtStation(double station, CxDbObjectId subassembly) {
    RvcRoadwayStateData* result = dataAtStationForWrite(station);
    RvcSubassemblyData* record = result ? result->getSubassemblyData(subassembly) : nullptr;
    if (record) record->clearParams(true);
    return record;
}
