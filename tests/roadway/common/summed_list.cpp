/*
 * A list that keeps sums over its parts is compared with a plain vector and checked for how little
 * it looks at after an edit. An edit hands out a reference through which the caller may go on
 * writing, so the list cannot rely on the sums there until release ends it. The counters below
 * tell how many numbers were read and let a test pretend that outside sources have changed.
 */
#include "roadway/common/summed_list.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

namespace {

uint64_t changes = 1; // of what the numbers have to follow
int looks = 0;        // at single numbers

// The list feeds numbers in through add and asks the rest. The value of sources tells it whether
// anything outside has changed since the sum was made.
struct Total {
    void add(const int& number) {
        ++looks;
        all += number;
    }
    bool isLasting() const { return true; }
    uint64_t sources() const { return changes; }
    bool isLarge() const { return all >= 1000; }
    int all = 0;
};
using Numbers = SummedList<int, Total>;

struct Greatest {
    // The numbers must not be empty, as the greatest of an empty range is undefined.
    explicit Greatest(const auto& numbers) : number(std::ranges::max(numbers)) {}
    int number;
};

void release(const Numbers& numbers) {
    numbers.release([](int) {});
}
// Adds up the sums of the parts, which together must cover each number once.
int sumOf(const Numbers& numbers) {
    int all = 0;
    for (const Total* part : numbers.sums())
        all += part->all;
    return all;
}

} // namespace

TEST(SummedList, SumsUpWhatAPlainOneWouldHold) {
    // The fixed seed repeats the same sequence on each run, so a failure can be reproduced.
    std::minstd_rand dice(1);
    Numbers numbers;
    std::vector<int> plain;
    int *taken = nullptr, *plainTaken = nullptr; // somebody goes on writing to it
    for (int step = 0; step < 3000; ++step) {
        // The place may equal the size, which is fine for inserting at the end but not for
        // erasing. An erasing step that draws it inserts instead, as does the first step on the
        // empty list.
        const size_t place = dice() % (plain.size() + 1);
        if (step % 3 == 0 && place < plain.size()) {
            numbers.erase(place);
            plain.erase(plain.begin() + place);
        } else {
            numbers.emplace(place, step);
            plain.insert(plain.begin() + place, step);
        }
        // References of several steps stay open between releases, so the list has to cope with
        // more than one at a time.
        if (step % 10 == 0) release(numbers);
        // At most every third step erases and the first inserts, so the vector is never empty here
        // and the remainder is defined.
        const size_t edited = dice() % plain.size();
        taken = &numbers.edit(edited);
        plainTaken = &plain[edited];
        // The second value is written after the sums have been read. A sum that was kept while the
        // reference is open would now be wrong.
        for (const int value : {1, 2}) {
            *taken = *plainTaken = value;
            ASSERT_EQ(sumOf(numbers), std::accumulate(plain.begin(), plain.end(), 0));
            const auto greatest = numbers.findings<Greatest>() | std::views::transform(&Greatest::number);
            ASSERT_EQ(std::ranges::max(greatest), std::ranges::max(plain));
        }
        ASSERT_TRUE(std::ranges::equal(numbers, plain));
    }
}

TEST(SummedList, LooksAtAFewRecordsAfterEachEdit) {
    Numbers numbers;
    for (int i = 0; i < 4000; ++i)
        numbers.emplace_back(1);
    release(numbers);
    EXPECT_EQ(sumOf(numbers), 4000);
    looks = 0;
    // The total becomes 3999 + 1001 = 5000. Only the part around place 2000 reaches the limit of
    // 1000, as a part of ones would need 1000 numbers for that.
    numbers.edit(2000) = 1001;
    EXPECT_EQ(sumOf(numbers), 5000);
    const std::vector<uint32_t> beside = numbers.placesWhere(&Total::isLarge);
    EXPECT_TRUE(std::ranges::count(beside, 2000u));
    EXPECT_LT(beside.size(), 100u);
    // Summing everything again would take 4000 looks; only the numbers near the edit may be read.
    EXPECT_LT(looks, 200);
}

TEST(SummedList, TellsOnceWhereThereIsNews) {
    Numbers numbers;
    for (int i = 0; i < 1000; ++i)
        numbers.emplace_back(i);
    EXPECT_EQ(numbers.placesWithNews(1).size(), 1000u);
    EXPECT_EQ(numbers.placesWithNews(1).size(), 1000u); // somebody may still be writing to them
    release(numbers);
    // After the release the news is told one last time, because the numbers may have been written
    // to since the previous call. Only then is there nothing new.
    EXPECT_EQ(numbers.placesWithNews(1).size(), 1000u);
    EXPECT_TRUE(numbers.placesWithNews(1).empty());

    numbers.edit(500) = 0;
    release(numbers);
    const std::vector<uint32_t> edited = numbers.placesWithNews(1);
    EXPECT_TRUE(std::ranges::count(edited, 500u));
    EXPECT_LT(edited.size(), 100u);
    // No number has changed, but the sums rest on sources that have, so all places count as new.
    ++changes;
    EXPECT_EQ(numbers.placesWithNews(1).size(), 1000u);
    // A number other than that of the previous call also makes everything new once.
    EXPECT_EQ(numbers.placesWithNews(2).size(), 1000u);
    EXPECT_TRUE(numbers.placesWithNews(2).empty());
    EXPECT_EQ(numbers.placesWithNews(0).size(), 1000u); // a source is being changed
}
