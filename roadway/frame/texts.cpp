#include "roadway/frame/texts.h"

#include "platform/framework/texts.h"
#include "roadway/frame/app.h"

std::string roadwayText(int32_t number) { return resourceText(roadwayAppName(), number); }
