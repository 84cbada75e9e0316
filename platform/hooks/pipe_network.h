// What pipe networks can do, as far as roads reach for them. Their own library sets it.
#pragma once

#include "platform/host/db/curve.h"

#include <functional>
#include <optional>
#include <string>

/// What pipe networks answer. All unset without their library: they have no name and no parts then, nothing meets them.
struct PipeNetworkHooks {
    std::function<std::optional<std::string>(CxDbObjectId network)> name;
    std::function<std::optional<CxDbObjectIdArray>(CxDbObjectId network)> parts;
    std::function<std::vector<CxGePoint3d>(CxDbObjectId part, const CxDbRay& ray, Extend extend)> hits;
    std::function<bool(CxDbObjectId part, CxDbObjectId object)> isConnected;
    std::function<CxGePoint3d(CxDbObjectId part)> location;
};
PipeNetworkHooks& pipeNetworkHooks();

bool isPipeNetwork(CxDbObjectId id);
