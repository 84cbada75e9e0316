#include "platform/land/pipe_network.h"

#include "platform/host/reset.h"

PipeNetworkHooks& pipeNetworkHooks() { return globalState<PipeNetworkHooks>(); }

bool isPipeNetwork(CxDbObjectId id) { return id.runtimeClass() && id.runtimeClass()->name() == "RvcDbNetwork"; }
