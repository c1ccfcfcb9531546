/*
 * Checks who is called, in what order and how often, when callbacks and listeners are told of a
 * change. The first test works with callbacks, which are chosen by their parameter types; the
 * second has listeners and callbacks removed in the middle of a round. Both record calls in
 * strings or counters and compare these after each notification.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/observers/xDocumentState.h"

namespace {

struct Listener : IxActiveJawEvent {
    std::function<void()> heard;
    int calls = 0;
    void OnActiveJawChange(IxActiveJawEvent*) override {
        ++calls;
        if (heard) heard();
    }
};

TEST(Observers, SignatureAndPriorityChooseTheCallbacks) {
    xDocumentState state;
    std::string order;
    int a, b, front;
    state.RegisterLambda(&a, [&](TVisualObjectEvent, int id) { order += "a" + std::to_string(id); });
    state.RegisterLambda(&b, [&](TVisualObjectEvent, int) { order += "b"; });
    state.RegisterLambda(&a, [&](xVisualObject*, TVisualObjectProperty) { order += "property"; });
    // The last argument puts this callback ahead of those registered before it, hence "front a7b"
    // and not "a7bfront ".
    state.RegisterLambda(
        &front, [&](TVisualObjectEvent, int) { order += "front "; }, true);
    state.RegisterLambda(&b, [&](xDocumentState::TCreateBottoms) { order += "bottoms"; });

    state.NotifyObjectsChange(nullptr, TVisualObjectEvent::Added, 7);
    EXPECT_EQ(order, "front a7b");
    order.clear();
    // Only a callback for TCreateBottoms is registered. TCreateBlockout is another type, so the
    // text stays empty.
    state.NotifyCreateBlockout();
    EXPECT_EQ(order, "");
    state.BlockLambda(&a, true);
    state.NotifyObjectsChange(nullptr, TVisualObjectEvent::Added, 7);
    EXPECT_EQ(order, "front b");
}

TEST(Observers, WhoLeavesDuringARoundIsNotCalled) {
    xDocumentState state;
    auto second = std::make_unique<Listener>();
    Listener first, late;
    // Acts in the first call only, since second is null afterwards. It must unregister before the
    // reset, because the round asks whether a listener is still registered before it calls it.
    first.heard = [&] {
        if (!second) return;
        state.xActiveJawEventSource::Unregister(second.get());
        second.reset();
        state.xActiveJawEventSource::Register(&late);
    };
    // first is registered twice but held once, so one round raises its count to 1, not 2. late
    // joins during that round, whose list is already copied, and is first called in the next.
    for (Listener* l : {&first, &first, second.get()}) state.xActiveJawEventSource::Register(l);
    state.NotifyActiveJawChange(nullptr);
    EXPECT_EQ(first.calls, 1);
    EXPECT_EQ(late.calls, 0);
    state.NotifyActiveJawChange(&first);
    EXPECT_EQ(first.calls, 1) << "the sender knows already";
    EXPECT_EQ(late.calls, 1);

    // The same for callbacks: the first one kills the object that the second one needs.
    xLambdaObserver observer;
    auto owner = std::make_unique<int>(0);
    int killer;
    observer.RegisterLambda(&killer, [&] {
        observer.UnregisterLambda(owner.get());
        owner.reset();
    });
    // Would write through a null pointer if it still ran after the first callback.
    observer.RegisterLambda(owner.get(), [&] { ++*owner; });
    observer.Notify();
    EXPECT_FALSE(owner);
}

}  // namespace
