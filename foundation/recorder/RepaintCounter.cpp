/*
 * Numbers the repaints of all views in one common sequence and publishes how far they are done, as
 * properties of the application object. Each view keeps the number of its oldest open repaint for
 * rendering and for showing, and the shared sets hold those of all views. Asked adds to them;
 * Rendered and Shown take away and publish the new state.
 */
#include "foundation/recorder/RepaintCounter.h"

#include <QCoreApplication>
#include <QVariant>
#include <set>

namespace {

struct Awaited {
    std::multiset<long long> unrendered, unshown;
    long long asked = 0;
} awaited;

void Publish(const char* name, long long value) {
    if (auto* const application = QCoreApplication::instance()) application->setProperty(name, value);
}

/// A serial is the newest repaint before which none is missing, whichever views they belong to.
long long Complete(const std::multiset<long long>& missing) {
    // If one view waits for 1 and another for 2, finishing 2 first still gives 0, as 1 is missing.
    // Finishing 1 as well empties the set and gives 2.
    return missing.empty() ? awaited.asked : *missing.begin() - 1;
}

void Done(std::multiset<long long>& missing, long long& mine, const char* name) {
    // A frame that nobody asked for changes no serial.
    if (mine == 0) return;
    const auto found = missing.find(mine);
    // Erases by iterator, so one entry goes even if the set holds equal numbers. After Reset the
    // number may not be there at all.
    if (found != missing.end()) missing.erase(found);
    mine = 0;
    Publish(name, Complete(missing));
}

}  // namespace

void RepaintCounter::Asked() {
    Publish("eventLoggerReplaySceneRepaintSerial", ++awaited.asked);
    // Several requests before a frame are answered by one frame.
    if (m_unrendered == 0) awaited.unrendered.insert(m_unrendered = awaited.asked);
    // A view asked at 4, 5 and 6 keeps 4, which holds the serial at 3. Its next frame answers all
    // three, and the serial jumps to 6 if no other view is waiting.
    if (m_unshown == 0) awaited.unshown.insert(m_unshown = awaited.asked);
}

void RepaintCounter::Rendered() {
    Done(awaited.unrendered, m_unrendered, "eventLoggerReplayVtkRenderEndSerial");
}

void RepaintCounter::Shown() {
    Done(awaited.unshown, m_unshown, "eventLoggerReplayFrameSwappedSerial");
}

void RepaintCounter::Forget() {
    // Reports open repaints as done, since a hidden or destroyed view would otherwise hold the
    // common serials back for the others.
    Rendered();
    Shown();
}

void RepaintCounter::Reset() {
    awaited = {};
    for (const char* name : {"eventLoggerReplaySceneRepaintSerial", "eventLoggerReplayVtkRenderEndSerial",
                             "eventLoggerReplayFrameSwappedSerial"})
        Publish(name, 0);
}
