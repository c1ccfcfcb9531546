#include "VexelView/volume/TSegmentationWizard.h"

#include <vtkImageConstantPad.h>
#include <vtkImageData.h>

#include <QBoxLayout>
#include <QLabel>
#include <QRegularExpression>
#include <QSignalBlocker>
#include <QSlider>
#include <QToolButton>

#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

TSegmentationWizard::TSegmentationWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("TSegmentationWizard");
    QVBoxLayout* const column = page::Column(this, tr("Segmentation"));
    Add(m_markers, tr("Markers"), "referencePointsSlider", "btnMarkersVisbility", "btnGeneratePoints",
        "btnDeletePoints", column);
    Add(m_prosthesis, tr("Prosthesis"), "prosthesisSlider", "btnProsthesisVisbility", "btnGenerateProsthesis",
        "btnDeleteProsthesis", column);
    column->addStretch();
}

void TSegmentationWizard::Add(Surface& surface, const QString& title, const char* slider, const char* eye,
                              const char* generate, const char* remove, QBoxLayout* column) {
    auto* const head = new QHBoxLayout;
    column->addLayout(head);
    page::Section(head, "title", title);
    surface.Eye = page::IconButton(head, eye, "eye", tr("Show or hide"), true);
    auto* const choice = new QHBoxLayout;
    column->addLayout(choice);
    choice->addWidget(surface.Slider = Named(new QSlider(Qt::Horizontal), slider), 1);
    choice->addWidget(surface.Value = new QLabel);
    surface.Value->setFixedWidth(adjustWidth(44));
    surface.Value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    QToolButton* const make = page::Button(row, generate, tr("Segment"));
    surface.Delete = page::Button(row, remove, tr("Delete"));
    connect(surface.Slider, &QSlider::valueChanged, this,
            [this, &surface](int threshold) { SurfaceThresholdChange(surface, threshold); });
    connect(make, &QToolButton::clicked, this,
            [this, &surface] { dispatch([this, &surface] { GenerateSurface(surface); }); });
    connect(surface.Delete, &QToolButton::clicked, this, [this, &surface] {
        TSurface* const object = Find(surface);
        if (!object) return;
        const PlanStep step(*object, tr("Delete"));
        m_form.Item3DCollection->DeleteItem(object);
        m_form.SetIsSceneChanged();
    });
    connect(surface.Eye, &QToolButton::clicked, this, [this, &surface](bool visible) {
        if (TSurface* const object = Find(surface)) m_form.SetItemVisibility(object, visible);
        m_form.Draw();
    });
}

QString TSegmentationWizard::NameOf(const Surface& surface) const {
    // Objects have names that files can have.
    static const QRegularExpression signs(R"([.<>:"|?!*\\/])");
    const QString series = m_form.Volume()->SeriesData.simplified().replace(signs, "_");
    return (series.isEmpty() ? tr("Prosthesis") : series) + surface.Suffix;
}

TSurface* TSegmentationWizard::Find(const Surface& surface) const {
    for (TSurface* const object : planmesh::All(m_form))
        if (object->GetName() == NameOf(surface)) return object;
    return nullptr;
}

void TSegmentationWizard::onShow() {
    const auto range = m_form.Volume()->ScalarRange();
    for (Surface* const surface : {&m_prosthesis, &m_markers}) {
        const QSignalBlocker quiet(surface->Slider);
        surface->Slider->setRange(range[0], range[1]);
        surface->Slider->setValue(ReadIntegerSetting("Generate_Surface", surface->Setting, surface->Standard));
        surface->Value->setText(QString::number(surface->Slider->value()));
    }
    ShowThreshold(true, m_prosthesis.Slider->value());
    onUpdate();
}

void TSegmentationWizard::onHide() {
    if (m_form.LayoutManager) ShowThreshold(false);
}

void TSegmentationWizard::onUpdate() {
    for (const Surface* const surface : {&m_prosthesis, &m_markers}) {
        const TSurface* const object = Find(*surface);
        surface->Eye->setEnabled(object);
        surface->Eye->setChecked(object && object->IsVisible());
        surface->Delete->setEnabled(object);
    }
}

void TSegmentationWizard::SurfaceThresholdChange(Surface& surface, int threshold) {
    surface.Value->setText(QString::number(threshold));
    ShowThreshold(true, threshold);
}

void TSegmentationWizard::ShowThreshold(bool on, int threshold) {
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal}) {
        auto* const slice = dynamic_cast<xViewWidget2D*>(m_form.LayoutManager->FindImageWidget(type));
        if (slice) on ? slice->UpdateThresholdLUT(threshold, threshold) : slice->ShowThresholdLUT(false);
    }
    m_form.Draw();
}

/// With a rim of the darkest voxels, so that surfaces are closed where the images end.
static vtkSmartPointer<vtkImageData> WithRim(vtkImageData* image) {
    int extent[6];
    image->GetExtent(extent);
    for (int side = 0; side < 6; ++side) extent[side] += side % 2 ? 1 : -1;
    vtkNew<vtkImageConstantPad> pad;
    pad->SetInputData(image);
    pad->SetOutputWholeExtent(extent);
    pad->SetConstant(image->GetScalarRange()[0]);
    pad->Update();
    vtkSmartPointer<vtkImageData> rimmed = pad->GetOutput();
    double first[3];
    rimmed->GetPoint(0, first);
    rimmed->SetExtent(0, extent[1] - extent[0], 0, extent[3] - extent[2], 0, extent[5] - extent[4]);
    rimmed->SetOrigin(first);
    return rimmed;
}

void TSegmentationWizard::GenerateSurface(Surface& surface) {
    const TRawData& volume = *m_form.Volume();
    const int threshold = surface.Slider->value();
    WriteIntegerSetting("Generate_Surface", surface.Setting, threshold);
    vtkNew<vtkImageData> image;
    image->ShallowCopy(volume.Image());
    image->SetSpacing(volume.GetRawSpacing().data());
    image->SetOrigin(volume.Origin().data());
    const xPolyDataPtr mesh = MakePolyData();
    const Status made = RunWithProgress(tr("Segment"), [&](Job& job) {
        const Status status = xVolumeLibrary::MeshVolumeReconstruct(mesh.get(), WithRim(image), float(threshold), true,
                                                                    nullptr, true, xVolumeLibrary::Inside::Above, job);
        // Noise leaves bodies of a few voxels all over the images. Markers are that small, too.
        constexpr int speck = 35;  // triangles: fewer than around five voxels
        if (status && &surface != &m_markers) xMeshLibrary::RemoveSpecks(mesh.get(), speck);
        return status;
    });
    if (!Succeeded(made, tr("Segmentation"))) return;
    if (!mesh->HasPointsPolys()) return m_form.ReportError(tr("Nothing in the images is as bright as that."));
    if (TSurface* const known = Find(surface)) {
        const PlanStep step(*known, tr("Segment"));
        known->SetMesh(planmesh::InItem(*mesh, *known->GetPolyObjectVTK(), volume));
        m_form.SetItemVisibility(known, true);
    } else if (!planmesh::Add(m_form, *mesh, NameOf(surface), Qt::yellow)) {
        return;
    }
    // Both have the same surface: shown together they flicker.
    m_form.LayoutManager->GetPresenter3D()->SetVolumeVisibility(false);
    m_form.SetIsSceneChanged();
    m_form.Draw();
    onUpdate();
}
