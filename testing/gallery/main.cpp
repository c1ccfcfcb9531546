/*
 * Saves a picture of each registered page in three colour schemes. Pages enter the list behind
 * Pages() during static initialisation, so it is filled when main starts. Main first prepares
 * settings and look, then applies one scheme after another, lets each page fill the column of a
 * new window, and grabs that window into a PNG.
 */
#include <QApplication>
#include <QDir>
#include <QFile>
#include <QLabel>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "foundation/widgets/xColorScheme.h"
#include "testing/gallery/Gallery.h"
#include "testing/kit/screen.h"

// The list is a local static, made on the first call, because Adder objects in other files push
// into it before main, in an order that C++ leaves open between files. A global vector could still
// be unconstructed then. The order of the pages is equally open.
std::vector<gallery::Page>& gallery::Pages() {
    static std::vector<Page> pages;
    return pages;
}

// The fixed title width makes the widgets of all rows start at the same x. The column already
// belongs to a window, so adding the row hands the widgets to that window, which deletes them.
void gallery::AddRow(QVBoxLayout* column, const QString& caption,
                     const std::vector<std::pair<QString, QWidget*>>& widgets) {
    auto* const row = new QHBoxLayout;
    row->setSpacing(18);
    auto* const title = new QLabel(caption);
    title->setFixedWidth(120);
    row->addWidget(title);
    for (const auto& [name, widget] : widgets) {
        if (!name.isEmpty()) {
            auto* const cell = new QVBoxLayout;
            auto* const label = new QLabel(name);
            label->setProperty("hintText", true);
            cell->addWidget(label);
            // Aligned to the top left, the widget keeps its own size instead of stretching to fill
            // the cell.
            cell->addWidget(widget, 0, Qt::AlignLeft | Qt::AlignTop);
            row->addLayout(cell);
        } else {
            row->addWidget(widget);
        }
    }
    row->addStretch();
    column->addLayout(row);
}

/// gallery FOLDER [PAGE]: saves a picture of each page in each colour scheme. QT_SCALE_FACTOR=2 shows
/// them as on a high-resolution screen.
int main(int argc, char** argv) {
    // Qt takes this attribute into account only if it is set before the application object exists.
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication application(argc, argv);
    if (argc < 2) return 2;
    const QDir out(argv[1]);
    out.mkpath(".");

    // The settings come from a copy in a temporary folder, which is deleted when main returns.
    // Finding the source needs applicationDirPath, hence the application object first.
    const QTemporaryDir home;
    QFile::copy(QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini",
                home.filePath("options.ini"));
    const Context context;
    SetLocalSettingsPath(home.path() + '/');
    InitSettingsEngine();
    InstallLook(application);

    const int scale = qRound(application.devicePixelRatio());
    for (const char* theme : {"dark", "light", "default"}) {
        xThemeManager::Instance()->ApplyThemeId(theme);
        for (const gallery::Page& page : gallery::Pages()) {
            // A page name that matches nothing saves no picture, and the program still returns 0.
            if (argc > 2 && page.name != argv[2]) continue;
            // The window is new for each scheme and page, so its widgets are constructed after the
            // scheme was applied.
            QWidget window;
            auto* const column = new QVBoxLayout(&window);
            column->setContentsMargins(24, 20, 24, 20);
            column->setSpacing(16);
            page.fill(column);
            column->addStretch();
            kit::Show(window, window.sizeHint());
            // Page Buttons in scheme dark at a ratio of 2 becomes Buttons-dark-2x.png. The ratio
            // is rounded to a whole number.
            kit::Grab(window).save(out.filePath(QString("%1-%2-%3x.png").arg(page.name, theme).arg(scale)));
        }
    }
    return 0;
}
