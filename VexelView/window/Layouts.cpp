// The window keeps controls, curves and plan objects in step with the views.
#include <vtkTransform.h>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xCursorTool.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/layout/TChangeLayoutWidget.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/xError.h"

bool TMainForm::SaveProjectFile(const QString& name) {
    return Project && Project->SaveProjectFile(name);
}

void TMainForm::ChooseLayout() {
    // The cast to void gives both branches the same type, as exec returns a value.
    Cad && Cad->IsLoaded() ? Cad->ChooseLayout() : void(TChangeLayoutWidget(*this).exec());
}

// Layouts by name.

TObject3D* TMainForm::Curve(TObjectType subType) const {
    return Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, subType);
}

void TMainForm::FinishCPRCurve() {
    // The leading :: picks the free function; the bare name would mean this method. When it
    // returns false, the window goes to the 3D layout and the updates below are skipped.
    if (!::FinishCPRCurve(*this)) {
        LayoutManager->Set3DLayout();
        return;
    }
    LayoutManager->UpdateToolbar();
    MainTabWidget->updateButtonsForLayoutType(GetLayoutType());
}

void TMainForm::FinishPoly() {
    if (auto* const measuring = dynamic_cast<xMeasurementsTool*>(Tools.MeasurementsTool()))
        measuring->SetMode(xMeasurementsTool::TMode::FinishLast);
}

// Changes of the views and of the volume.

void TMainForm::UpdateCursorTool() {
    TCoordinateSystem* const control = Control3DCollection->GetActiveWheelControl(nullptr);
    // A hidden control takes the cursor tool away, a visible one gets a new tool bound to it.
    // Without an active control the present tool stays.
    if (control) Tools.SetCursorWidget(control->IsVisible() ? std::make_unique<xCursorTool>(*this, *control) : nullptr);
}

/// Cross-sections, tangent view and panorama show the place at which they were on the curve.
void TMainForm::FollowCurve() {
    const bool airway = LayoutManager->IsAirwaysLayout();
    TObject3D* const wanted = Curve(airway ? _CPR_AIRWAYS_OBJECT : _CPR_DENTAL_OBJECT);
    // If the curve that suits the layout doesn't exist, the current one is used, which may be of
    // the other kind or null.
    auto* curve = qobject_cast<TCPRCurve*>(wanted ? wanted : GetCurrentCPR());
    if (curve && curve != GetCurrentCPR()) SelectCPR(*this, curve);
    Control3DCollection->EnableDentalControl();
    Control3DCollection->LayoutChanged();
    Item3DCollection->LayoutChanged();
    auto* const dental = qobject_cast<TDentalCoordinate*>(Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT));
    // Returns only after the controls and items have heard of the layout, since they need that
    // without a curve too. One point alone gives no course to follow.
    if (!dental || !curve || curve->GetPointCount() < 2) return;
    // Who works on an implant sees it in every arrangement.
    const TObject3D* const implant = Item3DCollection->GetSelectedObject3D(_IMPLANT_OBJECT);
    implant ? dental->SetCenter(*implant, nullptr) : dental->SetCPRCenter(curve->GetCurveOrigin());
}

void TMainForm::FollowCross() {
    Control3DCollection->EnableCursorCross();
    Control3DCollection->LayoutChanged();
    Item3DCollection->LayoutChanged();
    auto* const cross = qobject_cast<TCoordinateSystem*>(Control3DCollection->GetObject3D(_COORDINATE_SYSTEM_OBJECT));
    const IxPresenterWindow* const axial = FindPresenterWindow(TImageType::Axial, true);
    // Back from the curve, the slices stand upright again where the user was.
    if (m_alongCurve && cross && axial) {
        // Copied before the reset, so the cross can be put back where the axial slice was.
        const VolumePoint place = axial->GetMainWidgetVTK()->GetWidgetOrigin();
        cross->Reset(0);
        cross->SetCenter(place, nullptr);
        LayoutManager->ResetZoom();
    }
}

void TMainForm::AfterDesktopViewChange() {
    for (const TObjectType type : {_COORDINATE_SYSTEM_OBJECT, _DENTAL_COORDINATE_OBJECT}) {
        TObject3D* const control = Control3DCollection->GetObject3D(type);
        if (!control) continue;
        // Both controls learn the new layout before FollowCurve or FollowCross passes
        // LayoutChanged on to them.
        control->SetLayoutType(GetLayoutType());
        control->SetDesktopType(GetDesktopView());
    }
    const bool along = IsCPRLayout();
    along ? FollowCurve() : FollowCross();
    // Until here it holds the former state, from which FollowCross sees that the user comes from a
    // curve. Set any earlier, the slices would not be put upright again.
    m_alongCurve = along;
    UpdateCursorTool();
}

/// The scan that it tells of moves with the plan.
static void MoveUserMatrix(TLayoutManager& layout, const StudyPlace::Matrix& step) {
    // A new vtkMatrix4x4 is the identity, which here means that no matrix has been set.
    const vtkNew<vtkMatrix4x4> none;
    const auto isNone = [&](const auto& matrix) { return std::equal(matrix.begin(), matrix.end(), none->GetData()); };
    // The step is the left factor, so it acts after the old matrix. The copy keeps the old values
    // readable while the product goes into the same array.
    if (!isNone(layout.userMatrix) || !isNone(layout.registrationMatrix))
        vtkMatrix4x4::Multiply4x4(step.data(), StudyPlace::Matrix(layout.userMatrix).data(), layout.userMatrix.data());
}

void TMainForm::AfterDatasetModified(vtkTransform* transform) {
    // Without a transform nothing is moved; the views only get their source again and are drawn.
    if (transform) {
        std::array<double, 16> matrix;
        std::copy_n(transform->GetMatrix()->GetData(), 16, matrix.begin());
        for (TObject3D* const item : Item3DCollection->AllItems()) {
            auto* const curve = qobject_cast<TCPRCurve*>(item);
            curve ? curve->TransfromCPR(transform) : item->ApplyTransform(matrix);
        }
        for (TObject3D* const item : Item2DCollection->AllItems()) item->ApplyTransform(matrix);
        MoveUserMatrix(*LayoutManager, matrix);

        // The same step in patient millimetres, on top of those before.
        const MmPoint to = m_volume->Origin(), from = m_volume->TeethSetupImageOrigin.value_or(to);
        const double unit = m_volume->GetDataSpacing();
        vtkNew<vtkTransform> step;
        // With PostMultiply each call acts after those before it, so the steps read from top to
        // bottom. With a spacing of 0.5 and both origins at 0, a shift by 10 voxels takes 3 mm to
        // 6, to 16 and back to 8 mm: a shift of 5 mm.
        step->PostMultiply();
        step->Translate(-from.v[0], -from.v[1], -from.v[2]);
        step->Scale(1 / unit, 1 / unit, 1 / unit);
        step->Concatenate(matrix.data());
        step->Scale(unit, unit, unit);
        step->Translate(to.v);
        // From here on matrix holds the step in millimetres, so the objects above had to be moved
        // first.
        std::copy_n(step->GetMatrix()->GetData(), 16, matrix.begin());
        StudyPlace::Of(*m_volume).Move(matrix);
        auto& sum = m_volume->TeethSetupDeltaTransform;
        vtkMatrix4x4::Multiply4x4(matrix.data(), StudyPlace::Matrix(sum).data(), sum.data());
        // The stored origin served as the start of this step. Once cleared, the next step starts
        // from the volume's current origin, unless a new one is stored.
        m_volume->TeethSetupImageOrigin.reset();
    }
    LayoutManager->ResetWidgetSource();
    Draw();
}
