/*
 * Fills the slices between painted ones, with a preview before anything is changed. Update runs a
 * Task on a copy of the voxels as a job, and its answer becomes a grey, half transparent volume
 * through ShowResult. Accept runs the same kind of Task on the target itself, so preview and
 * result follow the same steps. A new box or a changed mesh of the target asks for a new preview.
 */
#include "VexelCAD/tools/slices/xInterpolateWidget.h"

#include <vtkImageData.h>

#include <cstring>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/SliceInterpolation.h"
#include "VexelCAD/library/volume/affine.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

using ml::vec3d;

namespace {

/// What a job needs to know of the volume and the box.
struct Task {
    // Holds copies of the scale, matrix and box, so that Run needn't go back to the label while it
    // works.
    double valuesPerMm;
    std::array<double, 16> place;
    std::optional<BoxRegion::Box> box;

    Task(const xVolumeLabel& label, std::optional<BoxRegion::Box> where)
        : valuesPerMm(label.GetValuesPerMm()), box(std::move(where)) {
        std::copy_n(label.GetTransform()->GetMatrix()->GetData(), 16, place.begin());
    }

    // Interpolates the whole volume first, then puts back the voxels beside the box. The copy of
    // the old voxels is made only when there is a box, as nothing else needs it.
    Status Run(vtkImageData& volume, Job& job) const {
        vtkNew<vtkImageData> before;
        if (box) before->DeepCopy(&volume);
        const Status done = xVolumeLibrary::InterpolateBetweenSlices(&volume, valuesPerMm, job);
        if (!done || !box) return done;
        // Beside the box all stays.
        const ml::voxel::grid grid(&volume);
        const int size = volume.GetScalarSize();
        auto* const voxels = static_cast<char*>(volume.GetScalarPointer());
        const auto* const old = static_cast<const char*>(before->GetScalarPointer());
        // Each index writes just its own voxel, so the parallel steps don't disturb one another.
        // The size in bytes makes the copy independent of the scalar type.
        ml::alg::parallel_for(grid.count(), [&](long i) {
            if (box->GetDistance(ml::voxel::moved(place.data(), vec3d(grid.at(i)))) > 0)
                std::memcpy(voxels + i * size, old + i * size, size);
        });
        return done;
    }
};

struct Answer {
    Status done;
    vtkSmartPointer<vtkImageData> voxels;
    std::shared_ptr<xPolyData> surface;
};

}  // namespace

xInterpolateWidget::xInterpolateWidget(const xVolumeLabel* label) : xBoxRegionWidget(label) {
    SetHint(
        QObject::tr("Paint the body in some slices of one view. Apply fills those between, in a box if you drag one."));
    Bind(m_params.Apply, [this] { Accept(); });
    m_params.Apply.Enable = false;
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xInterpolateWidget::~xInterpolateWidget() {
    // The document state must not go on calling a tool that is gone.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    if (m_shown) m_shown->UndoRender();
}

void xInterpolateWidget::Update() {
    const xVolumeLabel* const label = GetTarget();
    if (!label) {
        m_preview.Drop();
        return ShowResult(nullptr, nullptr);
    }
    const auto voxels = vtkSmartPointer<vtkImageData>::New();
    // The job changes its input, so it gets a deep copy and the target stays as it is until
    // Accept.
    voxels->DeepCopy(label->GetVolume());
    m_preview.Ask(
        [voxels, task = Task(*label, m_box.Get()), flipped = label->GetFlipIntensities()](Job& job) {
            Answer answer{task.Run(*voxels, job), voxels, MakePolyData()};
            // The surface is left out when the interpolation failed or the job was cancelled.
            if (answer.done && !job.IsCancelled()) xVolumeLabel::MakeSurface(voxels, flipped, answer.surface.get());
            return answer;
        },
        [this](const Answer& answer) {
            // Apply can be pressed only after an interpolation that worked.
            m_params.SetApplyEnable(answer.done.has_value());
            ShowResult(answer.voxels, answer.done ? answer.surface.get() : nullptr);
        });
}

// Takes the former preview out of the views before its object goes. With a null surface or no
// target, nothing takes its place.
void xInterpolateWidget::ShowResult(vtkImageData* voxels, xPolyData* surface) {
    if (m_shown) m_shown->UndoRender();
    m_shown.reset();
    const xVolumeLabel* const label = GetTarget();
    if (label && surface) {
        m_shown = std::make_unique<xVolumeLabel>(QString(), label->GetType(), -1, label->GetRender());
        m_shown->SetTransform(label->GetTransform());
        m_shown->SetColor(xColor(0.6f, 0.6f, 0.6f), false);
        m_shown->SetOpacity(0.5, false);
        // Shares the voxel data with the answer instead of copying it once more.
        m_shown->GetVolume()->ShallowCopy(voxels);
        m_shown->TakeSurface(surface);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

void xInterpolateWidget::Accept() {
    xVolumeLabel* const label = GetTarget();
    if (!label) return;
    // Takes the box as it is now, not as it was when the preview was asked for.
    const Task task(*label, m_box.Get());
    if (ApplyToVolumes({label}, GetLabel(), [&](vtkImageData& volume, Job& job) { return task.Run(volume, job); }))
        m_box.Clear();
}

bool xInterpolateWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const bool used = xBoxRegionWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // The drag may have changed the box, and the preview depends on it.
    if (used) Update();
    return used;
}

void xInterpolateWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xBoxRegionWidget::OnViewWidgetEvent(view, event);
    // The preview isn't the target, so view events are passed on to it from here.
    if (m_shown) m_shown->OnViewWidgetEvent(view, event);
}

void xInterpolateWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                 TVisualObjectProperty property) {
    // Changes to other objects, or to other properties of the target, leave the preview alone.
    if (property == TVisualObjectProperty::Mesh && object == GetTarget()) dispatch([this] { Update(); });
}
