/*
 * Calls are posted to the event loop of a Context and tied to the life of a target: they run later
 * in processEvents, and one whose target has died or was assigned to is dropped. The tests also
 * cover priority, posting without a context, and workers that post while targets and the context
 * go away.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <climits>
#include <thread>
#include <vector>

#include "foundation/Context.h"
#include "foundation/dispatch/dispatch.h"

namespace {

struct Target : qv::enable_dispatch_t {
    int calls = 0;
};

TEST(Dispatch, SkipsCallsToObjectsThatDied) {
    Context context;
    Target alive;
    auto dead = std::make_unique<Target>();
    const auto captured = std::make_shared<int>();
    // Being accepted says only that the call was queued; it's dropped once the target is gone.
    EXPECT_TRUE(dead->dispatch([target = dead.get(), captured] { ++target->calls; }));
    // The captured unique_ptr can't be copied, so the queue has to move its callables.
    EXPECT_TRUE(alive.dispatch([&alive, only = std::make_unique<int>(2)] { alive.calls += *only; }));
    dead.reset();
    QCoreApplication::processEvents();
    EXPECT_EQ(alive.calls, 2);
    // A skipped call must also release what it captured, which leaves this one owner.
    EXPECT_EQ(captured.use_count(), 1);
}

TEST(Dispatch, AssignmentEndsTheEarlierLife) {
    Context context;
    Target first, second;
    first.dispatch([&] { ++first.calls; });
    second.dispatch([&] { ++second.calls; });
    // Being assigned to cancels what second had pending. The source keeps its own call, and the
    // copy below doesn't run it again.
    second = first;
    const Target copy = first;
    QCoreApplication::processEvents();
    EXPECT_EQ(first.calls, 1);
    EXPECT_EQ(second.calls, 0);
}

TEST(Dispatch, UrgentCallsOvertake) {
    Context context;
    Target target;
    std::vector<int> order;
    for (const int priority : {0, 0, INT_MAX})
        target.dispatch([&order, priority] { order.push_back(priority); }, priority);
    QCoreApplication::processEvents();
    EXPECT_EQ(order, (std::vector{INT_MAX, 0, 0}));
}

TEST(Dispatch, IsRefusedWithoutAContext) {
    const Target target;
    EXPECT_FALSE(target.dispatch([] { FAIL(); }));
}

// Targets die and the context goes while four workers still post.
TEST(Dispatch, WorkersMayPostUntilTheVeryEnd) {
    auto context = std::make_unique<Context>();
    std::vector<std::unique_ptr<Target>> targets(200);
    for (auto& target : targets) target = std::make_unique<Target>();
    std::vector<qv::lifetime_tracker_t> trackers(4);
    std::atomic<int> ran{0};
    std::atomic<bool> stop{false};
    std::vector<std::thread> workers;
    for (int w = 0; w < 4; ++w)
        workers.emplace_back([&, w] {
            while (!stop) qv::dispatch(&trackers[w], [&] { ++ran; });
        });
    for (auto& target : targets) {
        // Reading the target's member makes a call after its death show up in memory checkers. The
        // call runs before the reset below, so each target adds 1 + 0.
        target->dispatch([&ran, dying = target.get()] { ran += 1 + dying->calls; });
        QCoreApplication::processEvents();
        target.reset();
    }
    // The context goes before stop is set, so the workers still post during and after its end.
    // They are joined while the trackers they use are alive.
    context.reset();
    stop = true;
    for (auto& worker : workers) worker.join();
    // The 200 targets give the lower bound; calls from the workers come on top in varying number.
    EXPECT_GE(ran, 200);
}

}  // namespace
