/*
 * Puts an output window of its own in VTK's place and routes each text to the guard on top of a
 * chain and to the installed callbacks. Installing callbacks or making a guard sets the window up,
 * once. One mutex covers the callbacks, the chain linked through m_outer and the texts that the
 * guards collect.
 */
#include "VexelView/core/VtkMessages.h"

#include <vtkNew.h>
#include <vtkObjectFactory.h>
#include <vtkOutputWindow.h>

#include <QCoreApplication>
#include <algorithm>
#include <iterator>
#include <mutex>

static std::mutex theLock;
static VtkMessages theRoad;
static VtkGuard* theGuard = nullptr;

/// Takes the place of the toolkit's own window.
class xvtkOutputWindow : public vtkOutputWindow {
public:
    static xvtkOutputWindow* New();
    vtkTypeMacro(xvtkOutputWindow, vtkOutputWindow);

    void DisplayText(const char* text) override {
        std::unique_lock lock(theLock);
        const VtkMessages road = theRoad;
        if (theGuard) theGuard->m_text += text;
        const bool guarded = theGuard;
        // The callbacks run from a copy and without the lock: one that makes a guard or sets off
        // another VTK message would otherwise lock the same mutex twice.
        lock.unlock();

        // The guard has its text by now, so muting silences the log and the user but hides no
        // failure from the guard's owner.
        if (road.Muted && road.Muted()) return;
        const QString message = QString::fromLocal8Bit(text);
        if (road.Log) road.Log(message);
        if (!guarded && road.Show && !IsHarmless(message)) Show(road, message);
    }

private:
    static bool IsHarmless(const QString& message) {
        static const char* const harmless[] = {"Premature EOF while reading solid",
                                               "Error extracting eigenfunctions",
                                               "vtkOpenGLActor",
                                               "vtkOpenGLTexture",
                                               "vtkOpenGLCamera",
                                               "vtkTextureObject",
                                               "vtkSMPTransform was deprecated for VTK 8"};
        return std::any_of(std::begin(harmless), std::end(harmless),
                           [&](const char* part) { return message.contains(part); });
    }

    static void Show(const VtkMessages& road, const QString& message) {
        const auto tr = [](const char* text) { return QCoreApplication::translate("QObject", text); };
        if (message.contains("Unable to allocate")) {
            road.Show(tr("Not enough memory error - call support"), message);
        } else if (message.contains("Not enough memory for shading!")) {
            road.Show(tr("Visualization error - call support"),
                      tr("Not enough memory for shading! Application will become unstable!\n"
                         "Please call support to optimize your system!"));
        } else {
            road.Show(tr("Visualization error - call support"), message);
        }
    }
};
vtkStandardNewMacro(xvtkOutputWindow);

static void TakeOver() {
    static const bool done = [] {
        // SetInstance takes its own reference, so the window outlives this vtkNew.
        vtkNew<xvtkOutputWindow> window;
        vtkOutputWindow::SetInstance(window);
        return true;
    }();
    (void)done;
}

void VtkMessages::Install(VtkMessages road) {
    TakeOver();
    const std::lock_guard lock(theLock);
    theRoad = std::move(road);
}

VtkGuard::VtkGuard() {
    TakeOver();
    const std::lock_guard lock(theLock);
    m_outer = std::exchange(theGuard, this);
}

VtkGuard::~VtkGuard() {
    const std::lock_guard lock(theLock);
    if (theGuard == this) {
        theGuard = m_outer;
        return;
    }
    // Another thread's younger guard still stands: step out of its chain.
    for (VtkGuard* guard = theGuard; guard; guard = guard->m_outer) {
        // If C stands on B and B on A, and B goes first, C must point to A; otherwise C would
        // later put a dead guard back on top.
        if (guard->m_outer == this) guard->m_outer = m_outer;
    }
}

bool VtkGuard::Failed() const {
    const std::lock_guard lock(theLock);
    return !m_text.empty();
}

std::string VtkGuard::Text() const {
    const std::lock_guard lock(theLock);
    // The copy is made before the lock is released, since other threads may still append.
    return m_text;
}
