/*
 * Measures the wall thickness of a copy of an object once and shows it in a modal window with a
 * slider, a legend and a 3D view. Moving the slider measures nothing again: it rewrites one colour
 * function, which the legend and the surface share, and redraws. The copy, its values and the
 * colours live on the stack of the function, which is why it stays in exec until the window
 * closes.
 */
#include "VexelCAD/views/menu/AnalyzeThickness.h"

#include <vtkColorTransferFunction.h>

#include <QDialog>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/fit/WallThickness.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/xBackgroundOverlay.h"

namespace {

/// From the critical thickness on, red fades to green.
constexpr double Fading = 2;

// With a critical value of 0.5, the colour is red up to 0.5, an even mix of red and green at 1.5,
// and green from 2.5 on, since the function keeps its end colours beyond its points. The old
// points have to go first, or those of earlier slider positions would stay in between.
void SetColors(vtkColorTransferFunction* colors, double critical) {
    colors->RemoveAllPoints();
    colors->AddRGBPoint(critical, 1, 0, 0);
    colors->AddRGBPoint(critical + Fading, 0, 1, 0);
}

/// The colours from the thinnest to the thickest place.
QPixmap Legend(vtkColorTransferFunction* colors, double least, double most, QSize size) {
    // One row of pixels is enough, as the colour changes only from left to right; scaling
    // stretches it to the full height.
    QImage strip(size.width(), 1, QImage::Format_RGB32);
    for (int x = 0; x < size.width(); ++x) {
        double color[3];
        // The first pixel shows `least` and the last one `most`. The lower limit of 1 avoids a
        // division by zero for a strip one pixel wide.
        colors->GetColor(least + (most - least) * x / std::max(size.width() - 1, 1), color);
        strip.setPixelColor(x, 0, QColor::fromRgbF(color[0], color[1], color[2]));
    }
    return QPixmap::fromImage(strip.scaled(size));
}

}  // namespace

void ShowAnalyzeThickness(const xVisualObject& object, QWidget* parent) {
    // The mesh comes with the object's placement already in its points, and the object itself is
    // left as it is.
    const xPolyDataPtr mesh = MakePolyData();
    object.GetTransformedMesh(mesh.get());
    mesh->ComputeNormals(false);
    const auto thickness = RunWithProgress(QObject::tr("Compute Thickness"),
                                           [&](Job& job) { return xMeshLibrary::WallThickness(mesh.get(), {}, job); });
    if (!Succeeded(thickness, QObject::tr("Analyze Thickness"))) return;
    const auto [thinnest, thickest] = std::minmax_element(thickness->begin(), thickness->end());
    const float least = *thinnest, most = *thickest;

    QDialog dialog(parent->window());
    dialog.setObjectName("AnalyzeThicknessWidget");
    dialog.setWindowTitle(QObject::tr("Analyze Thickness") + " - " + object.GetDisplayText());
    auto* const row = new QHBoxLayout(&dialog);
    auto* const column = new QVBoxLayout;
    row->addLayout(column);
    auto* const critical = Named(new TDoubleSpinboxSlider, "sldCriticalThickness");
    critical->setLabel(QObject::tr("Critical Thickness"));
    critical->setUnit("mm");
    critical->setDecimals(2);
    critical->setSingleStep(0.05);
    critical->setRange(least, most);
    // Starts at 0.5 mm where the object has such a place. If its thinnest place is 0.8 the slider
    // starts at 0.8, and if its thickest is 0.3 it starts at 0.3.
    critical->setValue(std::clamp(0.5f, least, most));
    critical->setFixedWidth(320);
    column->addWidget(critical);
    auto* const legend = Named(new QLabel, "lblCriticalThickness");
    column->addWidget(legend);
    const auto mm = [](float value) { return QString::number(value, 'f', 2) + " mm"; };
    auto* const ends = new QHBoxLayout;
    ends->addWidget(Named(new QLabel(mm(least)), "lblMin"));
    ends->addStretch();
    ends->addWidget(Named(new QLabel(mm(most)), "lblMax"));
    column->addLayout(ends);
    column->addStretch();
    auto* const close = Named(new QPushButton(QObject::tr("Close")), "btnClose");
    close->setAutoDefault(false);  // Return ends the typing of a number
    QObject::connect(close, &QPushButton::clicked, &dialog, &QDialog::accept);
    column->addWidget(close, 0, Qt::AlignLeft);

    // A mode of its own, so that the document's objects stay out.
    auto* const view = new x3DViewWidget(&dialog, TViewMode::RegistrationResult3D);
    view->setObjectName("thicknessView");
    row->addWidget(view, 1);
    // Not added to the document. Declared after the dialog, it is destroyed before the dialog and
    // the view in it.
    xMeshLabel shown(object.GetName(), object.GetType(), -1, mesh.get());
    vtkNew<vtkColorTransferFunction> colors;
    const auto update = [&, legend](double value) {
        SetColors(colors, value);
        legend->setPixmap(Legend(colors, least, most, {critical->width(), adjustHeight(30)}));
    };
    // The slider isn't connected yet, so the first colours and the first legend have to be made by
    // hand.
    update(critical->getValue());
    shown.ShowValues(*thickness, colors);
    // The surface keeps using the same colour function, so after the update a redraw is enough and
    // the values needn't be handed over again.
    QObject::connect(critical, &TDoubleSpinboxSlider::valueChanged, view, [&](double value) {
        update(value);
        view->Refresh();
    });
    view->AddActor(shown.GetActor(), TRenderingLayer::Scene, TActorProperties::VertexColors, 1, true);
    double bounds[6];
    shown.GetTransformedBounds(bounds);
    // At most 1200 by 600, and no larger than the window below: 1000 by 900 there gives 1000 by
    // 600.
    dialog.resize(std::min(1200, parent->window()->width()), std::min(600, parent->window()->height()));
    view->SetViewOrientation(TViewOrientation::Top);
    view->ResetCamera(bounds);
    // Held in a variable so that the dimming lasts as long as the dialog.
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent->window(), 0.5);
    dialog.exec();
    // The view outlives `shown` by a moment, so the actor is taken out before its owner goes.
    view->RemoveActor(shown.GetActor());
}
