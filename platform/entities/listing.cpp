#include "platform/entities/listing.h"

#include "platform/common/command_line.h"

void listLine(const ResourceText& text, const std::string& value) {
    cxutPrintf("%s", resourceText(text, value).c_str());
}
