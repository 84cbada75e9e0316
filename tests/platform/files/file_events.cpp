/*
 * Checks that watched files report a new last write to a sink. Changes are not pushed: they wait
 * until deliverFileEvents is called, which tells the sink the cookie that watchFile returned. A
 * watch lasts until endWatch, even while its file is missing.
 */
#include "platform/files/file_events.h"

#include "platform/files/files.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

using namespace RvcWin32Utils;

namespace {

struct Recorder : RvcFileEventSink {
    std::vector<uint64_t> cookies;
    // Does nothing by default; a test replaces it to act from within the notification, after the
    // cookie is recorded.
    std::function<void(uint64_t)> react = [](uint64_t) {};
    void OnFileChangeLastWrite(uint64_t cookie) override {
        cookies.push_back(cookie);
        react(cookie);
    }
};

} // namespace

TEST(FileEvents, TellOnceWhenAFileWasReplaced) {
    const ScratchFolder folder;
    const RvcFilename file = folder.write("Lane.pkt", "old");
    Recorder sink;
    EXPECT_FALSE(watchFile(folder / "missing.pkt", sink));
    const auto cookie = watchFile(file, sink);
    ASSERT_TRUE(cookie);
    deliverFileEvents();
    EXPECT_TRUE(sink.cookies.empty());

    replaceFile(file, "new");
    EXPECT_TRUE(sink.cookies.empty()) << "only when delivered";
    deliverFileEvents();
    // The second delivery must stay silent, as one change is told once.
    deliverFileEvents();
    EXPECT_EQ(sink.cookies, std::vector{*cookie});

    std::filesystem::remove(file.local());
    deliverFileEvents();
    // Removal alone is not reported, since replacing a file may take it away briefly. The watch
    // goes on and reports the file when it returns.
    EXPECT_EQ(sink.cookies.size(), 1u) << "missing for a moment";
    replaceFile(file, "back");
    deliverFileEvents();
    EXPECT_EQ(sink.cookies.size(), 2u);
    endWatch(*cookie);
}

TEST(FileEvents, SinksMayEndWatchesWhileTheyAreTold) {
    const ScratchFolder folder;
    const RvcFilename a = folder.write("a", ""), b = folder.write("b", "");
    Recorder sink;
    const auto first = watchFile(a, sink), second = watchFile(b, sink);
    ASSERT_TRUE(first && second);
    // Ends both watches, including the one being told, while the delivery is still going through
    // them.
    sink.react = [&](uint64_t) {
        endWatch(*first);
        endWatch(*second);
    };
    replaceFile(a, "x");
    replaceFile(b, "x");
    deliverFileEvents();
    // The second file has changed too, but its watch ended before its turn, so it is not told.
    EXPECT_EQ(sink.cookies, std::vector{*first});
}
