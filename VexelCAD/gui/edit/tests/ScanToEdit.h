/*
 * Makes an artificial scan and a test fixture that puts it into a live document with a 3D view and
 * the edit panel. The constructor goes from settings and tool registration to the document, its
 * view, the scan and the panel, each needing what came before; the destructor takes them down
 * again in a fixed order. Meanwhile a timer looks for modal dialogs, which would otherwise block a
 * test, reports them as failures unless mayRefuse is set, and closes them.
 */
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QFile>
#include <QHBoxLayout>
#include <QLabel>
#include <QTemporaryDir>
#include <QTimer>
#include <cmath>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/tools/base/ToolPanelInput.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/cutting/CuttingTools.h"
#include "VexelCAD/tools/repair/RepairTools.h"
#include "VexelCAD/tools/sculpt/SculptTools.h"
#include "VexelCAD/tools/voxels/VoxelTools.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/xColorScheme.h"
#include "testing/kit/screen.h"

/// A vaulted scan of 40 x 28 mm with a ragged rim, three holes and a loose piece.
inline xPolyDataPtr MakeScan() {
    constexpr int Columns = 80, Rows = 56;
    constexpr float Step = 0.5f;
    vtkNew<vtkPoints> points;
    for (int row = 0; row <= Rows; ++row)
        for (int column = 0; column <= Columns; ++column) {
            // Centred on the origin: columns 0 to 80 give x from -20 to 20, rows 0 to 56 give y
            // from -14 to 14. The height at the centre is 6.
            const float x = (column - Columns / 2) * Step, y = (row - Rows / 2) * Step;
            points->InsertNextPoint(x, y, 6 * std::cos(x / 14) * std::cos(y / 10) + 0.4f * std::sin(x) * std::sin(y));
        }
    std::vector<ml::triangle_ids> triangles;
    const auto isHole = [](float x, float y) {
        return std::hypot(x + 10, y) < 2.2f || std::hypot(x - 8, y - 5) < 1.3f || std::hypot(x - 6, y + 6) < 0.8f;
    };
    for (int row = 0; row < Rows; ++row)
        for (int column = 0; column < Columns; ++column) {
            // Cuts zero, one or two cells from the edge in turn: columns 0 and 1 lose none, 2 and
            // 3 lose row 0, 4 and 5 lose rows 0 and 1, then it repeats. The far edge changes every
            // three columns instead.
            if (row < column / 2 % 3 || Rows - 1 - row < column / 3 % 3) continue;
            if (column < row / 2 % 3 || Columns - 1 - column < row / 3 % 3) continue;
            // Decided at the centre of the cell: column 20, row 28 has its centre at (-9.75,
            // 0.25), about 0.35 from (-10, 0), and is left out.
            if (isHole((column + 0.5f - Columns / 2) * Step, (row + 0.5f - Rows / 2) * Step)) continue;
            // Points lie row by row, 81 to a row: the cell at row 1, column 0 has a = 81, b = 82,
            // c = 162, d = 163. Both triangles run counter-clockwise seen from above, so the sheet
            // faces one way.
            const long long a = row * (Columns + 1) + column, b = a + 1, c = a + Columns + 1, d = c + 1;
            triangles.push_back({a, b, d});
            triangles.push_back({a, d, c});
        }
    const xPolyDataPtr sheet = MakePolyData();
    xPolyDataPtr scan = MakePolyData();
    sheet->SetPoints(points);
    sheet->SetPolys(ml::vtk::memory::make_polys(triangles));
    const xPolyDataPtr piece = Sphere(1.5, 12);
    for (ml::vec3f& p : piece->Points()) p += ml::vec3f(23, 10, 1);
    xMeshLibrary::MergePolys({sheet.get(), piece.get()}, scan.get(), false, false);
    return scan;
}

/// The scan in a document with a space view, and the panel beside it.
struct ScanToEdit : testing::Test {
    ScanToEdit() {
        QFile::copy(QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini",
                    home.filePath("options.ini"));
        // The path has to be set before the engine starts, so that it works in the temporary
        // folder and not on the user's settings.
        SetLocalSettingsPath(home.path() + '/');
        InitSettingsEngine();
        setColorScheme();
        setFileStylesheet("global_stylesheet.txt", &window);
        RegisterRepairTools();
        RegisterCuttingTools();
        RegisterSculptTools();
        RegisterVoxelTools();
        auto* const row = new QHBoxLayout(&window);
        // The plain pointer is caught before ownership passes to the document; Create must have
        // called this by the time views is used below.
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        input.emplace(*xDocument::GetInputMode());
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        auto label = std::make_shared<xMeshLabel>("Scan", TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                                  MakeScan().get());
        label->SetColor(xColor(0.9f, 0.87f, 0.8f), false);
        // What lies in the world, and what in the object's frame, has to be told apart.
        vtkNew<vtkTransform> place;
        // By default vtkTransform puts each new step before the earlier ones: a point is turned 20
        // degrees about z, then 50 about x, and moved last.
        place->Translate(7, -4, 12);
        place->RotateX(50);
        place->RotateZ(20);
        label->SetTransform(place);
        label->UpdateMesh(MakeScan().get(), true);
        scan = label.get();
        document.AddVisualObject(label, false);
        panel = new TModelEditPanel(scan, {true, true, {}, {}}, &window);
        panel->setFixedWidth(330);
        row->addWidget(panel);
        row->addWidget(views->GetWidget(), 1);
        // A message is a failure here; nobody is there to close it.
        QObject::connect(&watch, &QTimer::timeout, [this] {
            QWidget* const dialog = QApplication::activeModalWidget();
            if (!dialog) return;
            QStringList texts;
            for (const QLabel* const label : dialog->findChildren<QLabel*>()) texts << label->text();
            // Without its first letter the word matches both Progress and progress. Such dialogs
            // are left open, as the work behind them is still running.
            if (dialog->objectName().contains("rogress")) return;
            if (!mayRefuse) ADD_FAILURE() << qPrintable(dialog->objectName() + ": " + texts.join(" | "));
            dialog->close();
        });
        watch.start(2000);
        kit::Show(window, {1200, 720});
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    ~ScanToEdit() override {
        // The window would delete the panel too, but only after the document is gone. Panel and
        // input therefore go first, and the settings are closed last.
        delete panel;
        input.reset();
        document.Destroy();
        CloseSettingsEngine();
    }

    xViewWidget& View() const { return *views->GetViewWidget(TViewMode::View3D); }
    /// Device pixels from the lower left, as tools get them.
    ml::vec3d At(const ml::vec3d& world) const { return View().WorldToDisplay(world); }
    /// Opens the tool's section and waits until the tool is ready.
    template <class Tool>
    Tool& Open(TTool kind = Tool::Kind) {
        panel->GetParams().SetTool(kind);
        kit::Settle(400);
        return dynamic_cast<Tool&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    static unsigned long long Hash(const xMeshLabel* object) { return object->ComputeMeshHash(false); }

    // Members are destroyed in reverse order, so the folder is removed after the window, the
    // document and the context.
    QTemporaryDir home;
    QTimer watch;
    bool mayRefuse = false;  ///< tools may say that they can't
    Context context;
    QDialog window;
    xDocument document{"", "", ""};
    std::optional<ToolPanelInput> input;
    xViewLayout* views = nullptr;
    xMeshLabel* scan = nullptr;
    TModelEditPanel* panel = nullptr;
};
