#include "platform/geometry/order_in_plan.h"

#include "platform/geometry/plan_box.h"
#include "platform/geometry/whole_number.h"

uint64_t orderInPlan(int32_t column, int32_t row) {
    uint32_t x = uint32_t(column) + (1U << 31), y = uint32_t(row) + (1U << 31);
    uint64_t order = 0;
    for (int bit = 31; bit >= 0; --bit) { // without branches: which way it turns is anyone's guess
        const uint32_t right = x >> bit & 1, up = y >> bit & 1;
        order = order << 2 | (3 * right ^ up);
        const uint32_t turns = up - 1, mirrors = turns & (0 - right); // all bits or none
        x ^= mirrors, y ^= mirrors;
        const uint32_t exchanged = (x ^ y) & turns;
        x ^= exchanged, y ^= exchanged;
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
