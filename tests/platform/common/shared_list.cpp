/*
 * Checks a list whose copies share their entries until one of them is changed. The first test
 * compares addresses to see the sharing. The second makes a thousand edits to copies of copies,
 * does the same to plain vectors, and expects equal contents after each step and once more at the
 * end.
 */
#include "platform/common/shared_list.h"

#include "platform/common/equal_ends.h"

#include <gtest/gtest.h>

#include <iterator>
#include <random>
#include <string>
#include <vector>

using Texts = SharedList<std::string>;

TEST(SharedList, CopiesShareTheEntriesThatNobodyHasChanged) {
    const Texts before{"first", "second", "third"};
    Texts after = before;
    EXPECT_EQ(&std::as_const(after)[1], &before[1]);
    after[1] = "other";
    after.eraseIf([](const std::string& text) { return text == "third"; });
    EXPECT_EQ(after, (Texts{"first", "other"}));
    EXPECT_EQ(before, (Texts{"first", "second", "third"}));
    EXPECT_EQ(&std::as_const(after)[0], &before[0]);

    // Only "other" is replaced, by all of before, whose entries are shared and not copied.
    after.replace(1, 2, before);
    EXPECT_EQ(after, (Texts{"first", "first", "second", "third"}));
    EXPECT_EQ(&std::as_const(after)[2], &before[1]);
}

TEST(SharedList, HoldsWhatAPlainOneWouldWhileItsCopiesChange) {
    // A fixed seed gives the same edits in each run.
    std::minstd_rand dice(1);
    std::vector<std::pair<Texts, std::vector<std::string>>> all(1); // each a copy of an earlier one, with an edit
    // ASSERT leaves only this lambda, so the steps go on after a failure.
    const auto expectAlike = [](const Texts& list, const std::vector<std::string>& plain) {
        ASSERT_EQ(list, Texts(plain.begin(), plain.end()));
        ASSERT_TRUE(std::equal(std::reverse_iterator(list.end()), std::reverse_iterator(list.begin()), plain.rbegin()));
        for (size_t place = 0; place < plain.size(); ++place)
            ASSERT_EQ(list[place], plain[place]);
    };
    for (int step = 0; step < 1000; ++step) {
        // This copies the pair, so the earlier one stays as it was. Every ninth step starts from a
        // random earlier one, the others from the latest.
        auto [list, plain] = all[step % 9 == 0 ? dice() % all.size() : all.size() - 1];
        const size_t first = dice() % (plain.size() + 1), last = std::min(first + dice() % 90, plain.size());
        const auto isErased = [&](const std::string& text) { return text.back() == text.front(); };
        if (step % 9 == 1) {
            const auto& [others, plainOthers] = all[dice() % std::min<size_t>(all.size(), 200)];
            list.replace(first, last, others);
            plain.erase(plain.begin() + first, plain.begin() + last);
            plain.insert(plain.begin() + first, plainOthers.begin(), plainOthers.end());
        } else if (step % 9 == 2) {
            list.eraseIf(isErased);
            std::erase_if(plain, isErased);
        } else if (step % 9 == 3 && first < plain.size()) {
            list[first] = plain[first] = "other";
        } else {
            list.push_back(std::to_string(step));
            plain.push_back(std::to_string(step));
        }
        expectAlike(list, plain);
        const auto& [before, plainBefore] = all[all.size() - 1 - dice() % std::min<size_t>(all.size(), 9)];
        // Both must find the same stretch between the equal beginning and the equal end.
        const EqualEnds ends(list, before);
        const EqualEnds plainEnds(plain, plainBefore);
        expectAlike(ends.between(list), plainEnds.between(plain));
        expectAlike(ends.between(before), plainEnds.between(plainBefore));
        // This comes last, because growing all may move what before refers to.
        all.emplace_back(list, plain);
    }
    // Later edits must not have reached an older list.
    for (const auto& [list, plain] : all)
        expectAlike(list, plain);
}
