#include "platform/geometry/order_in_plan.h"

#include "platform/geometry/plan_box.h"
#include "platform/geometry/whole_number.h"

#include <array>

namespace {

/// How the curve runs through 4 x 4 fields: for each of the four ways in which it can lie there, and each field, the
/// place of the field on the curve and, above these four bits, how the curve lies in the field.
constexpr auto fields = [] {
    std::array<std::array<uint8_t, 16>, 4> all{};
    for (uint32_t way = 0; way < 4; ++way)
        for (uint32_t field = 0; field < 16; ++field) {
            uint32_t lies = way, place = 0; // lies: 1 exchanges the axes, 2 mirrors both
            for (const int bit : {1, 0}) {
                const uint32_t x = field >> (2 + bit) & 1, y = field >> bit & 1, mirrored = lies >> 1;
                const uint32_t right = (lies & 1 ? y : x) ^ mirrored, up = (lies & 1 ? x : y) ^ mirrored;
                place = place << 2 | (3 * right ^ up);
                if (!up) lies ^= right ? 3 : 1;
            }
            all[way][field] = static_cast<uint8_t>(lies << 4 | place);
        }
    return all;
}();

} // namespace

uint64_t orderInPlan(int32_t column, int32_t row) {
    const uint32_t x = uint32_t(column) + (1U << 31), y = uint32_t(row) + (1U << 31);
    uint64_t order = 0;
    uint32_t lies = 0;
    for (int bit = 30; bit >= 0; bit -= 2) {
        const uint32_t field = fields[lies][(x >> bit & 3) << 2 | (y >> bit & 3)];
        order = order << 4 | (field & 15);
        lies = field >> 4;
    }
    return order;
}

uint64_t orderInPlan(const PlanBox& box) {
    const auto middleOf = [](double low, double high) {
        constexpr int32_t limit = 1 << 30;
        return wholeNumber((low + high) / 2, -limit, limit);
    };
    return orderInPlan(middleOf(box.low.x, box.high.x), middleOf(box.low.y, box.high.y));
}
