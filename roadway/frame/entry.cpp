#include <cstdint>

/// The version of the host interface that this module was built for; a host of another version refuses the module.
extern "C" int32_t cxrxGetApiVersion() { return 1; }
