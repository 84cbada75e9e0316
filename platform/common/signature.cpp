#include "platform/common/signature.h"

#include <bit>

void RvcSignature::add(std::string_view text) {
    addCount(static_cast<uint32_t>(text.size()));
    for (const char character : text)
        addByte(static_cast<uint8_t>(character));
}

void RvcSignature::add(double number) { addNumber(std::bit_cast<uint64_t>(number == 0 ? 0.0 : number)); }

void RvcSignature::add(const CxGePoint3d& point) {
    add(point.x);
    add(point.y);
    add(point.z);
}

void RvcSignature::add(std::span<const CxGePoint3d> points) {
    addCount(static_cast<uint32_t>(points.size()));
    for (const CxGePoint3d& point : points)
        add(point);
}
