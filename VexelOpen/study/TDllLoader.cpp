/*
 * Runs the planner once and blocks until its window is gone. `Init3D` hands the volume, texts and
 * services to the planner's entry points, hides the browser and waits in a local event loop.
 * Meanwhile the planner calls back through plain functions, which find their run in `running`; it
 * points to the parameter of `Init3D`, so it is set before `xCreate` and cleared before the
 * return.
 */
#include "VexelOpen/study/TDllLoader.h"

#include <QApplication>
#include <QEventLoop>
#include <QFileInfo>
#include <QPointer>
#include <QWidget>

#include "foundation/log/tLog.h"

namespace {

using Kind = LoadRequest::Kind;

/// The planner's callbacks are plain functions, so the run they belong to is kept here.
PlannerInput* running = nullptr;

void VoxelsReleased(int) {
    if (running) running->volume.voxels.clear();
}

/// The window still draws while it closes; its destruction releases the voxels.
void WindowClosed(int) {}

// Expects "study,folder,file". Whatever follows the second comma is joined again, so
// "7,/tmp,a,b.png" gives the file "a,b.png". Text with fewer than three parts is ignored.
int ImageSaved(char* text) {
    if (!text || !running || !running->imageSaved) return 1;
    const QStringList parts = QString::fromLocal8Bit(text).split(',');
    if (parts.size() >= 3) running->imageSaved(parts[0], parts[1], QStringList(parts.mid(2)).join(','));
    return 1;
}

int NotUsed(char*) {
    return 1;
}

/// One voxel stands for projects without a study.
void UsePlaceholder(StudyVolume& volume) {
    volume = {};
    volume.dims = {1, 1, 1};
    // A single 16-bit voxel takes 2 bytes.
    volume.spacing = {1, 1, 1};
    (void)volume.voxels.SetSize(2);
}

QString ProjectFor(const LoadRequest& request) {
    switch (request.kind) {
        case Kind::Series:
            return request.projectFile.isEmpty() ? QString() : request.projectFile + ".pr";
        case Kind::Conversion: {
            // Appends underscores until the name is free: "[convert].pr", then "[convert_].pr", so
            // that no existing project is overwritten.
            QString name = "[convert";
            while (QFileInfo::exists(request.projectFolder + name + "].pr")) name += "_";
            return request.projectFolder + name + "].pr";
        }
        default:
            return request.cadProjectFile;
    }
}

/// Keeps the program running while the browser is hidden and the planner's window goes.
class OpenWithoutWindows {
public:
    OpenWithoutWindows() : m_quits(QApplication::quitOnLastWindowClosed()) {
        QApplication::setQuitOnLastWindowClosed(false);
    }
    ~OpenWithoutWindows() { QApplication::setQuitOnLastWindowClosed(m_quits); }

private:
    bool m_quits;
};

// Returns at once for a null window, which would never send the signal. The end of the application
// stops the waiting too.
void WaitUntilDestroyed(QWidget* window) {
    if (!window) return;
    QEventLoop loop;
    QObject::connect(window, &QObject::destroyed, &loop, &QEventLoop::quit);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &loop, &QEventLoop::quit);
    loop.exec();
}

}  // namespace

Status TDllLoader::Init3D(PlannerInput input, QWidget* browser, QString* converted) {
    if (!m_planner.xCreate || !m_planner.xSetImageData || !m_planner.xDestroy)
        return Fail(Failure::Kind::Internal, "Unable to load image viewer! Exiting.");
    // Events are handled during the wait, so a second call can arrive before the first has
    // returned.
    if (running) return Fail(Failure::Kind::Internal, "The planner is open already.");
    running = &input;
    const OpenWithoutWindows open;
    const bool wasVisible = browser && browser->isVisible();

    if (input.volume.dims[0] == 0) UsePlaceholder(input.volume);
    StudyVolume& volume = input.volume;
    double axes[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    std::vector<double> positions = volume.Positions();
    const int created =
        m_planner.xCreate(volume.Samples(), volume.dims.data(), volume.spacing.data(), axes, positions.data(),
                          volume.level, volume.window, nullptr, VoxelsReleased, input.flags, browser, NotUsed,
                          input.client, input.library, input.projects, input.request.mode, &input.request.extra);
    if (created == 1) {
        const QString project = ProjectFor(input.request);
        m_planner.xSetImageData(input.texts.summary.utf16(), input.texts.series.utf16(),
                                input.request.projectFolder.utf16(), input.texts.dicom.utf16(), project.utf16(),
                                QString().utf16());
        if (m_planner.xSetAddImageToDBCallback) m_planner.xSetAddImageToDBCallback(ImageSaved);
        if (m_planner.xSetCloseCallback) m_planner.xSetCloseCallback(WindowClosed);
        // The pointer turns null when the window is destroyed, so the wait below is skipped if
        // `xDestroy` has already removed it.
        const QPointer<QWidget> window = m_planner.xGetMainWindow ? m_planner.xGetMainWindow() : nullptr;
        // It has stayed until now, so that the screen is never empty.
        if (browser) browser->hide();
        if (input.request.kind == Kind::Conversion) {
            m_planner.xDestroy();
            if (converted) *converted = project;
        }
        WaitUntilDestroyed(window);
    }
    // Not earlier, as the planner may still release voxels or report pictures during the wait.
    running = nullptr;
    if (wasVisible) browser->show();
    if (created != 1) return Fail(Failure::Kind::NoResult, "Error opening the dataset!");
    // The file itself is the proof that the conversion worked.
    if (converted && input.request.kind == Kind::Conversion && !QFileInfo::exists(*converted))
        return Fail(Failure::Kind::NoResult, "The series could not be converted to a project.");
    return {};
}
