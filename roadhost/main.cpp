#include "platform/host/status.h"

#include <cstdio>

int main() { std::printf("roadhost: %s\n", Crvx::errorStatusText(Crvx::eOk)); }
