/*
 * Lets the user crop the volume with a VTK box widget. The constructor allows only the faces to be
 * dragged and calls Place to fit the box around the whole extent. Each drag then reaches
 * OnInteraction, which clamps the box to the scan and hands its two corners to the callback.
 */
#include "VexelView/views/TrimBox.h"

#include <vtkBoxRepresentation.h>
#include <vtkBoxWidget2.h>
#include <vtkCommand.h>
#include <vtkProperty.h>
#include <vtkRenderWindowInteractor.h>

#include <algorithm>

#include "VexelView/views/xViewWidgetBase.h"

TrimBox::TrimBox(vtkRenderWindowInteractor* interactor, const VolumePoint& extent, Changed changed)
    : m_widget(vtkSmartPointer<vtkBoxWidget2>::New()),
      m_box(vtkSmartPointer<vtkBoxRepresentation>::New()),
      m_extent(extent),
      m_changed(std::move(changed)) {
    m_box->GetHandleProperty()->SetColor(1, 1, 0);
    m_box->GetOutlineProperty()->SetOpacity(1);
    m_box->GetSelectedFaceProperty()->SetOpacity(0);
    m_box->SetHandleSize(int(2 * m_box->GetHandleSize()) * xViewWidgetParams::sPixelRatio);
    // PlaceWidget scales its bounds by this factor, so any value but 1 would draw a box that
    // differs from the crop.
    m_box->SetPlaceFactor(1);
    m_widget->SetRepresentation(m_box);
    m_widget->SetInteractor(interactor);
    m_widget->RotationEnabledOff();
    m_widget->TranslationEnabledOff();
    m_widget->ScalingEnabledOff();
    m_widget->AddObserver(vtkCommand::InteractionEvent, this, &TrimBox::OnInteraction);
    Place();
}

TrimBox::~TrimBox() {
    // Switching off needs the interactor, so it comes before the interactor is taken away.
    m_widget->Off();
    m_widget->SetInteractor(nullptr);
}

void TrimBox::Show(bool on) {
    m_widget->SetEnabled(on);
}

void TrimBox::Place() {
    double bounds[6] = {0, m_extent.v[0], 0, m_extent.v[1], 0, m_extent.v[2]};
    m_box->PlaceWidget(bounds);
}

void TrimBox::OnInteraction() {
    double bounds[6];
    std::copy_n(m_box->GetBounds(), 6, bounds);
    VolumePoint low, high;
    for (int a = 0; a < 3; ++a) {
        low.v[a] = std::clamp(bounds[2 * a], 0.0, m_extent.v[a]);
        high.v[a] = std::clamp(bounds[2 * a + 1], 0.0, m_extent.v[a]);
    }
    double held[6] = {low.v[0], high.v[0], low.v[1], high.v[1], low.v[2], high.v[2]};
    // A face pulled to -3 is put back at 0; a box already inside is left alone.
    if (!std::equal(held, held + 6, bounds)) m_box->PlaceWidget(held);
    m_changed(low, high);
}
