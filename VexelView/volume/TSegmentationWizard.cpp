/*
 * Makes surfaces out of the study's voxels by a threshold and puts them into the plan as objects.
 * Two Surface records, for markers and for a prosthesis, go through the same handlers: moving a
 * slider previews the threshold through ShowThreshold, and the Segment button leads to
 * GenerateSurface, which builds the mesh and adds or replaces the object. No pointer to a made
 * object is kept; Find looks it up by the name that NameOf derives. onShow changes the look of the
 * volume and keeps the old one in m_look for onHide, so the two belong together.
 */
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

// Fills in the widget pointers of the record, so it has to run before onShow or onUpdate use them.
// The handlers hold the record by reference: it must live as long as the page, as the two members
// do.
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
        // Looked up at the click, since the object may have been deleted, renamed or made after
        // the page was built.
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

// Derived anew on each call: a series "CT 1.5/B" gives "CT 1_5_B", and for the markers "CT
// 1_5_B_Markers". The suffix keeps the two surfaces apart, as both start with the same series.
QString TSegmentationWizard::NameOf(const Surface& surface) const {
    // Objects have names that files can have.
    static const QRegularExpression signs(R"([.<>:"|?!*\\/])");
    const QString series = m_form.Volume()->SeriesData.simplified().replace(signs, "_");
    return (series.isEmpty() ? tr("Prosthesis") : series) + surface.Suffix;
}

// The first object with the name counts, and null means there is none. Once a surface is renamed,
// Segment no longer replaces it but adds another.
TSurface* TSegmentationWizard::Find(const Surface& surface) const {
    for (TSurface* const object : planmesh::All(m_form))
        if (object->GetName() == NameOf(surface)) return object;
    return nullptr;
}

// Views that the layout lacks or that aren't 2-D drop out in the cast, so the result may be empty.
static std::vector<xViewWidget2D*> Slices(const TMainForm& form) {
    std::vector<xViewWidget2D*> slices;
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal})
        if (auto* const slice = dynamic_cast<xViewWidget2D*>(form.LayoutManager->FindImageWidget(type)))
            slices.push_back(slice);
    return slices;
}

void TSegmentationWizard::onShow() {
    const auto range = m_form.Volume()->ScalarRange();
    for (Surface* const surface : {&m_prosthesis, &m_markers}) {
        // Otherwise range and value would each run SurfaceThresholdChange. That is why the label
        // is filled by hand below.
        const QSignalBlocker quiet(surface->Slider);
        surface->Slider->setRange(range[0], range[1]);
        // Set after the range, because a slider clamps: a stored 1000 would shrink to 99 in the
        // default range of a new slider. In images that end at 800 it becomes 800.
        surface->Slider->setValue(ReadIntegerSetting("Generate_Surface", surface->Setting, surface->Standard));
        surface->Value->setText(QString::number(surface->Slider->value()));
    }
    xVolumeVTK& ct = *m_form.LayoutManager->GetPresenter3D();
    // Read before the template is set, or onHide would put back the template's look instead of the
    // user's.
    m_look = ct.GetVolumeOptions();
    (void)ct.SetVolumeTemplate("Bones");
    ShowThreshold(m_prosthesis.Slider->value());
    onUpdate();
}

void TSegmentationWizard::onHide() {
    // Slices and the presenter are both reached through the layout manager, so without one there
    // is nothing to put back.
    if (!m_form.LayoutManager) return;
    for (xViewWidget2D* const slice : Slices(m_form)) slice->ShowThresholdLUT(false);
    m_form.LayoutManager->GetPresenter3D()->SetVolumeOptions(m_look);
    m_form.Draw();
}

void TSegmentationWizard::onUpdate() {
    for (const Surface* const surface : {&m_prosthesis, &m_markers}) {
        const TSurface* const object = Find(*surface);
        surface->Eye->setEnabled(object);
        // setChecked doesn't emit clicked, so this doesn't run the eye's own handler.
        surface->Eye->setChecked(object && object->IsVisible());
        surface->Delete->setEnabled(object);
    }
}

// The threshold isn't stored here but in GenerateSurface: one that was tried and not segmented is
// gone at the next onShow. Both sliders share one preview, which follows the slider moved last.
void TSegmentationWizard::SurfaceThresholdChange(Surface& surface, int threshold) {
    surface.Value->setText(QString::number(threshold));
    m_form.LayoutManager->GetPresenter3D()->SetVolumeVisibility(true);  // a surface that was made took its place
    ShowThreshold(threshold);
}

void TSegmentationWizard::ShowThreshold(int threshold) {
    for (xViewWidget2D* const slice : Slices(m_form)) slice->UpdateThresholdLUT(threshold, threshold);
    // The width of the window, with the threshold as its level: at 1000 it spans about 997.5 to
    // 1002.5, so the preview has nearly as hard an edge as the surface will have.
    constexpr int sharp = 5;
    m_form.LayoutManager->GetPresenter3D()->SetVolumeWindowLevel(sharp, threshold);
    m_form.Draw();
}

/// With a rim of the darkest voxels, so that surfaces are closed where the images end.
static vtkSmartPointer<vtkImageData> WithRim(vtkImageData* image) {
    int extent[6];
    image->GetExtent(extent);
    // Even entries are the lower ends and odd ones the upper: 0 to 59 becomes -1 to 60.
    for (int side = 0; side < 6; ++side) extent[side] += side % 2 ? 1 : -1;
    vtkNew<vtkImageConstantPad> pad;
    pad->SetInputData(image);
    pad->SetOutputWholeExtent(extent);
    pad->SetConstant(image->GetScalarRange()[0]);
    pad->Update();
    vtkSmartPointer<vtkImageData> rimmed = pad->GetOutput();
    double first[3];
    // The corner of the rim, one voxel before the image's own first. It is read while the extent
    // still starts at -1, as the position follows from extent and origin together.
    rimmed->GetPoint(0, first);
    // Renumbered to start at zero, -1 to 60 becoming 0 to 61. The new origin makes up for the
    // shift; without it the surface would lie one voxel off.
    rimmed->SetExtent(0, extent[1] - extent[0], 0, extent[3] - extent[2], 0, extent[5] - extent[4]);
    rimmed->SetOrigin(first);
    return rimmed;
}

void TSegmentationWizard::GenerateSurface(Surface& surface) {
    const TRawData& volume = *m_form.Volume();
    const int threshold = surface.Slider->value();
    // Stored before the work, so the choice is remembered even if the job fails or finds nothing.
    WriteIntegerSetting("Generate_Surface", surface.Setting, threshold);
    vtkNew<vtkImageData> image;
    // The copy shares the voxels but has its own spacing and origin, so setting these leaves the
    // volume's image as it is.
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
    // The job can succeed with an empty mesh, for instance with the slider at the brightest value.
    // A surface made earlier then stays.
    if (!mesh->HasPointsPolys()) return m_form.ReportError(tr("Nothing in the images is as bright as that."));
    if (TSurface* const known = Find(surface)) {
        // Taken before SetMesh changes the object. Replacing the mesh inside the known object
        // keeps its name and avoids a second one beside it.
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
    // Looked up again because the branch that adds an object has no pointer to it. Editing comes
    // last, when the scene and the buttons are up to date.
    if (TSurface* const made = Edit ? Find(surface) : nullptr) Edit(*made);
}
