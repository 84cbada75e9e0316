#include "roadway/common/texts.h"

#include "platform/framework/texts.h"
#include "roadway/module/app.h"

std::string roadwayText(int32_t number) { return resourceText(roadwayAppName(), number); }
