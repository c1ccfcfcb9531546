#include "VexelCAD/tools/registration/RegistrationError.h"

#include <vtkColorTransferFunction.h>

#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>
#include <numeric>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/matching/ScanDistance.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/views/colors/xScalarBar.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xBackgroundOverlay.h"

bool ShowRegistrationErrorDialog(const xMeshLabel& from, const xMeshLabel& to, vtkMatrix4x4* move) {
    xScene* const scene = xDocumentContext::Get().scene;
    auto* const beside = dynamic_cast<xViewWidget*>(scene ? scene->GetView(TViewMode::View3D) : nullptr);
    if (!beside) return true;
    constexpr float reach = 5, missing = 6;  // mm
    double scale = 1;
    xMeshLabel moved(&from, -1), other(&to, -1);
    moved.AppendMatrix(move, TMatrixAppendMode::After);
    const xPolyDataPtr ours = MakePolyData(), theirs = MakePolyData();
    moved.GetTransformedMesh(ours.get());
    other.GetTransformedMesh(theirs.get());
    const ml::matching::ScanDistance distance({theirs->Points(), theirs->Triangles()}, reach);
    std::vector<float> far(ours->Points().size()), near;
    ml::alg::parallel_for(
        static_cast<long>(far.size()),
        [&](long i) {
            far[static_cast<std::size_t>(i)] =
                distance.To(ours->Points()[static_cast<std::size_t>(i)]).value_or(missing);
        },
        256);
    std::ranges::copy_if(far, std::back_inserter(near), [](float value) { return value < missing; });

    QDialog dialog(beside->window());
    dialog.setObjectName("MeshRegistrationErrorWidget");
    dialog.setWindowTitle(QObject::tr("Registration Error"));
    auto* const column = new QVBoxLayout(&dialog);
    QString figures = QObject::tr("The surfaces are nowhere near each other.");
    if (!near.empty()) {
        const auto [least, most] = std::minmax_element(near.begin(), near.end());
        const auto mm = [](double value) { return QString::number(value, 'f', 2) + " mm"; };
        figures = QObject::tr("Average:") + ' ' +
                  mm(std::accumulate(near.begin(), near.end(), 0.) / static_cast<double>(near.size())) + "    " +
                  QObject::tr("Min:") + ' ' + mm(*least) + "    " + QObject::tr("Max:") + ' ' + mm(*most);
    }
    column->addWidget(Named(new QLabel(figures), "lblMetrics"));
    auto* const view = new x3DViewWidget(&dialog, TViewMode::RegistrationResult3D);  // the document stays out
    column->addWidget(view, 1);
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addStretch();
    auto* const ok = Named(new QPushButton(QObject::tr("OK")), "btnOk");
    auto* const edit = Named(new QPushButton(QObject::tr("Edit")), "btnEdit");
    for (QPushButton* const button : {ok, edit}) buttons->addWidget(button);
    buttons->addStretch();
    QObject::connect(ok, &QPushButton::clicked, &dialog, &QDialog::accept);
    QObject::connect(edit, &QPushButton::clicked, &dialog, &QDialog::reject);

    vtkNew<vtkColorTransferFunction> colors;
    auto* const legend = new xScalarBar(view);
    const auto paint = [&] {
        const xScalarBar::Table table = xScalarBar::GetTable(0, static_cast<float>(scale));
        colors->RemoveAllPoints();
        for (const auto& [value, color] : table) colors->AddRGBPoint(value, color.red, color.green, color.blue);
        // What the other one doesn't show stays grey.
        const xColor& last = table.back().second;
        colors->AddRGBPoint(reach + 0.1, last.red, last.green, last.blue);
        colors->AddRGBPoint(missing - 0.5, 0.76, 0.77, 0.78);
        legend->Show(QObject::tr("Error") + " [mm]", table);
        view->Refresh();
    };
    QObject::connect(legend, &xScalarBar::Scaled, view, [&](double factor) {
        scale = std::clamp(scale * factor, 0.1, static_cast<double>(reach));
        paint();
    });
    moved.ShowValues(far, colors);
    moved.SetVisibility(true, false);
    moved.SetOpacity(1, false);
    other.SetVisibility(true, false);
    other.SetOpacity(0.3, false);
    paint();
    view->AddActor(moved.GetActor(), TRenderingLayer::Scene, TActorProperties::VertexColors, 1, true);
    view->AddActor(other.GetActor(), TRenderingLayer::Scene, TActorProperties::Surface, 1, true);
    double bounds[6];
    moved.GetTransformedBounds(bounds);
    dialog.resize(beside->window()->size() * 0.6);
    view->SetViewOrientation(TViewOrientation::Front);
    QTimer::singleShot(0, view, [&] { view->ResetCamera(bounds); });  // once it has its size
    const auto dimmed = xBackgroundOverlay::ShowScoped(beside->window(), 0.5);
    const bool accepted = dialog.exec() == QDialog::Accepted;
    for (const xMeshLabel* const shown : {&moved, &other}) view->RemoveActor(shown->GetActor());
    return accepted;
}
