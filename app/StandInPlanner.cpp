/*
 * Shows a volume's size, spacing and middle slice in a plain window, reached through a table of
 * functions that is filled once, on first use.
 */
#include "app/StandInPlanner.h"

#include <QLabel>
#include <QPointer>
#include <QVBoxLayout>

#include "foundation/widgets/xError.h"

namespace {

int Create(short* voxels, int* dims, double* spacing, double*, double*, int level, int width, char*,
           PlannerEntry::DataCallback, int, QWidget*, PlannerEntry::TextCallback, ssc::Client*, STLLibraryManager*,
           ProjectController*, EProjectSaveMode, ProjectExtraInfo*) {
    QImage slice(dims[0], dims[1], QImage::Format_Grayscale8);
    // The cast comes first so that the product is not computed in int, which a large volume could
    // overflow. With 101 slices this starts at slice 50.
    const short* voxel = voxels + std::ptrdiff_t(dims[2] / 2) * dims[0] * dims[1];
    // Grey runs from black at level - width / 2 to white at level + width / 2, and values beyond
    // are clamped. With level 500 and width 2000, -500 gives 0, 500 gives 127 and 1500 gives 255.
    for (int y = 0; y < dims[1]; ++y)
        for (int x = 0; x < dims[0]; ++x, ++voxel)
            slice.scanLine(y)[x] = uchar(std::clamp(255 * (*voxel - level + width / 2) / std::max(width, 1), 0, 255));
    auto* const window = new QWidget;
    window->setWindowTitle("Quvero");
    window->setAttribute(Qt::WA_DeleteOnClose);
    auto* const column = new QVBoxLayout(window);
    const QString size = "%1 x %2 x %3 voxels of %4 x %5 x %6 mm";
    column->addWidget(
        new QLabel(size.arg(dims[0]).arg(dims[1]).arg(dims[2]).arg(spacing[0]).arg(spacing[1]).arg(spacing[2])));
    auto* const picture = new QLabel;
    picture->setPixmap(QPixmap::fromImage(slice));
    column->addWidget(picture, 1, Qt::AlignCenter);
    window->resize(1366, 768);
    window->show();
    frmmainform = window;
    return 1;
}

}  // namespace

const PlannerEntry& StandInPlanner() {
    static const PlannerEntry planner = [] {
        PlannerEntry entry;
        entry.xCreate = &Create;
        // Returns 1 only when there is a window and it accepts the close.
        entry.xDestroy = [] { return frmmainform && frmmainform->close() ? 1 : 0; };
        entry.xGetMainWindow = []() -> QWidget* { return frmmainform; };
        return entry;
    }();
    return planner;
}
