/*
 * Jobs run on a worker thread while a window hook, replaced here by a bare event loop, watches
 * their progress. The tests follow results, cancelling and exceptions back to the caller through
 * both the newer RunWithProgress and the older xProgressBar calls. A separate queue handler must
 * finish its tasks before it is destroyed.
 */
#include <gtest/gtest.h>

#include <QEventLoop>
#include <QTimer>
#include <chrono>
#include <thread>

#include "foundation/jobs/AsyncTaskHandler.h"
#include "foundation/jobs/ProgressRun.h"
#include "foundation/jobs/RunWithProgress.h"

using namespace std::chrono_literals;

namespace {

struct JobsTest : testing::Test {
    JobsTest() {
        // This hook blocks like a modal window: the nested loop keeps running until the run
        // reports its end through the second callback.
        progressHooks().window = [this](ProgressRun& run) {
            ++shown;
            QEventLoop loop;
            run.Watch([this](int percent) { percents.push_back(percent); }, [&] { loop.quit(); });
            // The loop is the timer's context, so the timer can't fire into a run whose loop has
            // ended.
            if (cancels) QTimer::singleShot(20, &loop, [&] { run.Cancel(); });
            loop.exec();
        };
    }
    // The hooks are shared and hold a pointer to this fixture, so they must be cleared with it.
    ~JobsTest() override { progressHooks() = {}; }

    int shown = 0;
    bool cancels = false;
    std::vector<int> percents;
};

// Ends by cancellation alone, so a test using it would hang if the request got lost.
Status Endless(Job& job) {
    while (!job.IsCancelled()) std::this_thread::sleep_for(1ms);
    return Cancelled();
}

TEST_F(JobsTest, HandsBackTheResultAndShowsPercentages) {
    const auto result = RunWithProgress("Counting",
                                        [](Job& job) -> Result<int> {
                                            // Jobs report fractions and the window receives
                                            // percentages: the final 1.0 arrives as 100.
                                            for (int i = 0; i <= 10; ++i) job.Report(i / 10.0);
                                            return 42;
                                        },
                                        {.delayed = false});
    EXPECT_EQ(result.value(), 42);
    EXPECT_EQ(shown, 1);
    EXPECT_EQ(percents.back(), 100);
}

TEST_F(JobsTest, CancelEndsTheJobSoon) {
    cancels = true;
    const auto start = std::chrono::steady_clock::now();
    const Status result = RunWithProgress("Waiting", Endless);
    EXPECT_EQ(result.error().kind, Failure::Kind::Cancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);

    auto job = std::make_unique<xLambdaProgressWithUpdate>([](auto&, const std::atomic<bool>& abort) {
        while (!abort) std::this_thread::sleep_for(1ms);
    });
    // True means cancelled here, not successful; the short job further down finishes and returns
    // false.
    EXPECT_TRUE(xProgressBar::ExecuteProgress(std::move(job), "Waiting", true, true, false));
}

// The older call throws the exception again in the caller and must first clear its active state.
// The newer one turns it into a failure with the same text.
TEST_F(JobsTest, WhatTheJobThrowsReachesTheCaller) {
    const auto fail = [] { throw std::runtime_error("disk full"); };
    EXPECT_THROW(xProgressBar::ExecuteProgress(fail, "Saving", false), std::runtime_error);
    EXPECT_FALSE(xProgressBar::IsProgressActive());
    const Status result = RunWithProgress("Saving", [&](Job&) -> Status {
        fail();
        return {};
    });
    EXPECT_EQ(result.error().text, "disk full");
}

// An inner job runs on the worker of the outer one and opens no second window. Waiting there for
// another worker could otherwise block.
TEST_F(JobsTest, InnerJobsRunInPlace) {
    std::thread::id outer, inner;
    xProgressBar::ExecuteProgress(
        [&] {
            outer = std::this_thread::get_id();
            xProgressBar::ExecuteProgress([&] { inner = std::this_thread::get_id(); }, "Inner", false);
        },
        "Outer", false);
    EXPECT_EQ(outer, inner);
    EXPECT_NE(outer, std::this_thread::get_id());
    EXPECT_EQ(shown, 1);
}

// With a delay, work that ends soon enough never gets a window.
TEST_F(JobsTest, ShortDelayedWorkShowsNoWindow) {
    EXPECT_FALSE(xProgressBar::ExecuteProgress([] {}, "Short", true));
    EXPECT_EQ(shown, 0);
}

// Leaving the block waits for the queue, and order is declared outside so that it outlives the
// handler. Each task adds its number and then -1, so 20 tasks give 40 entries and the number 19
// stands at 2 * 19 = 38. The completion of the broken task would clear them, so it must not run.
TEST(AsyncTaskHandler, EndsWhatItBegan) {
    std::vector<int> order;
    {
        AsyncTaskHandler handler(0);
        for (int i = 0; i < 20; ++i) handler.addTask([&, i] { order.push_back(i); }, [&] { order.push_back(-1); });
        handler.addTask([] { throw std::runtime_error("broken"); }, [&] { order.clear(); });
    }
    ASSERT_EQ(order.size(), 40u);
    EXPECT_EQ(order[38], 19);
}

}  // namespace
