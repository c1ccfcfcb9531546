/*
 * Shows the CT with another distance between its axial slices while the tool runs, and puts the CT
 * itself back in the destructor. The image object that the axial view holds stays the same
 * throughout; its content is swapped by shallow copies, while m_original holds on to the untouched
 * data. A change of the slider starts a short timer, whose end runs ResampleImage. That reslices
 * from m_original and not from what is shown, so losses don't add up over several changes.
 */
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"

#include <vtkImageReslice.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

static vtkImageData* GetShown() {
    xScene* const scene = xDocument::GetViewLayout().get();
    const auto* const slice = scene ? dynamic_cast<x2DViewWidget*>(scene->GetView(TViewMode::Axial)) : nullptr;
    return slice && slice->GetDataset() ? slice->GetDataset()->GetImage() : nullptr;
}

vtkImageData* xDatasetResampleWidget::GetCt() {
    const auto* const tool = dynamic_cast<xDatasetResampleWidget*>(xDocument::GetInputMode()->GetToolWidget());
    return tool ? tool->m_original.Get() : GetShown();
}

xDatasetResampleWidget::xDatasetResampleWidget() : m_shown(GetShown()) {
    // Shares the voxel arrays instead of copying them. Show later gives m_shown other arrays and
    // doesn't write into these, so they stay as they were.
    m_original->ShallowCopy(m_shown);
    const auto spacing = static_cast<float>(m_original->GetSpacing()[2]);
    m_params.OriginalSpacing.Text += QString::number(spacing, 'g', 6) + " mm";
    constexpr float Finest = 4;  // times the slices, or the memory doesn't hold them
    // With slices 1.25 mm apart, 10 * 1.25 / 4 = 3.125 goes up to 4, so the slider ends at 0.4 mm.
    m_params.NewSpacing.Min = std::max(m_params.NewSpacing.Min, std::ceil(10 * spacing / Finest) / 10);
    m_params.SetNewSpacingEmit(std::round(100 * spacing) / 100, false);
    // A slider that is being dragged waits for its end.
    m_delay.setSingleShot(true);
    m_delay.setInterval(150);
    m_delay.callOnTimeout([this] { ResampleImage(); });
    m_params.NewSpacing.ChangedCallback = [this](float, float) {
        if (!m_params.NewSpacing.Pressed) m_delay.start();
    };
    m_params.NewSpacing.PressedCallback = [this] { m_delay.stop(); };
    m_params.NewSpacing.ReleasedCallback = [this] { m_delay.start(); };
    Bind(m_params.Reset, [this, spacing] {
        m_params.SetNewSpacingEmit(std::round(100 * spacing) / 100, false);
        ResampleImage();
    });
}

xDatasetResampleWidget::~xDatasetResampleWidget() {
    Show(m_original);
}

void xDatasetResampleWidget::Show(vtkImageData* image) {
    m_shown->ShallowCopy(image);
    m_shown->Modified();
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRepaint();
}

void xDatasetResampleWidget::ResampleImage() {
    const double* const own = m_original->GetSpacing();
    const double wanted = m_params.NewSpacing.Value;
    // Compared in hundredths, as the slider got the original spacing rounded that way: 0.625 is
    // set as 0.63, and both give 63. Without this the original would be resliced to 0.6.
    if (std::lround(100 * wanted) == std::lround(100 * own[2])) return Show(m_original);
    vtkNew<vtkImageReslice> slices;
    slices->SetInputData(m_original);
    slices->SetOutputSpacing(own[0], own[1], std::round(10 * wanted) / 10);
    slices->SetInterpolationModeToCubic();
    const Status done = RunWithProgress(GetLabel(),
                                        [&](Job&) -> Status {
                                            slices->Update();
                                            return {};
                                        },
                                        {.cancelable = false});
    if (Succeeded(done, GetLabel())) return Show(slices->GetOutput());
    m_params.SetNewSpacingEmit(static_cast<float>(m_shown->GetSpacing()[2]), false);  // still
}
