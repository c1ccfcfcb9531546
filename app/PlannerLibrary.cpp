#include "app/PlannerLibrary.h"

#include <QCoreApplication>
#include <QEvent>
#include <QLibrary>
#include <QOpenGLContext>
#include <QWidget>

/// Until the planner comes, windows do without OpenGL: its driver takes longer to load than the patient list.
PlannerLibrary::PlannerLibrary() {
    QCoreApplication::setAttribute(Qt::AA_ForceRasterWidgets);
}

void PlannerLibrary::LoadBehind(QWidget& window) {
    window.installEventFilter(this);
}

bool PlannerLibrary::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Paint) {
        watched->removeEventFilter(this);
        QMetaObject::invokeMethod(
            this, [this] { Begin(); }, Qt::QueuedConnection);
    }
    return false;
}

void PlannerLibrary::Begin() {
    if (!m_entry && !m_loading.valid()) m_loading = std::async(std::launch::async, Load);
}

Result<const PlannerEntry*> PlannerLibrary::Entry() {
    Begin();
    if (m_loading.valid()) {
        const Result<Start> start = m_loading.get();
        if (!start) return tl::unexpected(start.error());
        QCoreApplication::setAttribute(Qt::AA_ForceRasterWidgets, false);
        m_entry = (*start)();
    }
    return m_entry;
}

Result<PlannerLibrary::Start> PlannerLibrary::Load() {
    QLibrary library(QCoreApplication::applicationDirPath() + "/../lib/libquvero_planner_start");
    const auto start = reinterpret_cast<Start>(library.resolve("StartPlanner"));
    if (!start)
        return Fail(Failure::Kind::NotFound, "Unable to load image viewer! " + library.errorString().toStdString());
    // The first context takes as long as all others together: it loads the driver.
    if (QOpenGLContext::supportsThreadedOpenGL()) QOpenGLContext().create();
    return start;
}
