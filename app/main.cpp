#include <QApplication>
#include <QDir>
#include <QFile>
#include <QMainWindow>
#include <QSurfaceFormat>

#include "foundation/Context.h"
#include "foundation/log/xLogger.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "foundation/paths/folders.h"
#include "foundation/settings/Settings.h"
#include "foundation/widgets/Look.h"
#include "foundation/widgets/xError.h"
#include "foundation/widgets/xProgressBarImpl.h"
#include "platform/SingleInstance.h"
#include "platform/folders.h"

namespace {

/// Qt's windows and VTK's views share one kind of OpenGL context, which must be known before the first.
void PrepareGraphics() {
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    QSurfaceFormat format;
    format.setRenderableType(QSurfaceFormat::OpenGL);
    format.setVersion(3, 2);
    format.setProfile(QSurfaceFormat::CoreProfile);
    format.setDepthBufferSize(24);
    format.setStencilBufferSize(8);
    format.setAlphaBufferSize(8);
    QSurfaceFormat::setDefaultFormat(format);
}

}  // namespace

int main(int argc, char** argv) {
    PrepareGraphics();
    QApplication application(argc, argv);

    const QString home = getUserTempDir();
    platform::MakePrivateFolder(home);
    const platform::SingleInstance instance(home);
    if (!instance.IsOnly()) {
        xError::ShowError(QObject::tr("Another instance of this program is running. Exiting."),
                          QObject::tr("Multiple instances"));
        return -1;
    }

    Context context;
    logging::xLogger::InitializeQtLogger();
    context.paths().setHome(home);
    context.paths().setDatabase(QDir(home + "../Quvero50-DB/").absolutePath());
    if (!QFile::exists(home + "options.ini")) QFile::copy(getInstalledSettingsFile(), home + "options.ini");
    context.settings().SetFolder(home);
    const Status settings = context.settings().Open();
    InstallLook(application);
    xProgressBar::InstallWindow();
    if (!settings) xError::ShowError(QString::fromStdString(settings.error().text));

    QMainWindow window;
    window.setWindowTitle("Quvero");
    window.resize(1366, 768);
    window.show();
    return QApplication::exec();
}
