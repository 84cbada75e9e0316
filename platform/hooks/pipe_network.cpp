#include "platform/hooks/pipe_network.h"

#include "platform/common/reset.h"

PipeNetworkHooks& pipeNetworkHooks() { return globalState<PipeNetworkHooks>(); }

bool isPipeNetwork(CxDbObjectId id) { return id.runtimeClass() && id.runtimeClass()->name() == "RvcDbNetwork"; }
