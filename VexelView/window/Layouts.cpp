// The window keeps controls, curves and plan objects in step with the views.
#include <vtkTransform.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xCursorTool.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/layout/TChangeLayoutWidget.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/widgets/xError.h"

bool TMainForm::SaveProjectFile(const QString& name) {
    return Project && Project->SaveProjectFile(name);
}

void TMainForm::ChooseLayout() {
    TChangeLayoutWidget(*this).exec();
}

// Layouts by name.

TObject3D* TMainForm::Curve(TObjectType subType) const {
    return Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, subType);
}

void TMainForm::OpenCurveLayout(TObjectType subType, TLayoutType layout) {
    if (!Curve(subType)) return;
    Control3DCollection->EnableDentalControl();
    LayoutManager->SetLayoutType(layout);
    Control3DCollection->Reset(_DENTAL_COORDINATE_OBJECT);
    Draw();
}
void TMainForm::openCPRLayout() {
    OpenCurveLayout(_CPR_DENTAL_OBJECT, _CPR_DENTAL_LAYOUT);
}
void TMainForm::openCustomCPRLayout() {
    OpenCurveLayout(_CPR_CUSTOM_OBJECT, _CPR_CUSTOM_LAYOUT);
}

void TMainForm::setImplantLayout() {
    if (Curve(_CPR_DENTAL_OBJECT)) {
        LayoutManager->SetLayoutType(_IMPLANT_LAYOUT);
    } else {
        xError::ShowError(tr("Implant Layout requires Panoramic curve."), tr("Warning"), false, this);
    }
}
void TMainForm::setTMJLayout() {
    LayoutManager->SetLayoutType(_TMJ_LAYOUT);
}

void TMainForm::FinishCPRCurve() {
    TObject3D* const curve = GetCurrentCPR();
    const bool drawing = !curve || curve->IsDrawing();
    Item3DCollection->ClearMode();
    if (!curve) {
        LayoutManager->Set3DLayout();
        return;
    }
    curve->SetEnabled(false);
    if (drawing) Control3DCollection->Reset(_DENTAL_COORDINATE_OBJECT);
    Draw();
    LayoutManager->UpdateToolbar();
}

// Changes of the views and of the volume.

void TMainForm::UpdateCursorTool() {
    TCoordinateSystem* const control = Control3DCollection->GetActiveWheelControl(nullptr);
    if (control) Tools.SetCursorWidget(control->IsVisible() ? std::make_unique<xCursorTool>(*this, *control) : nullptr);
}

void TMainForm::AfterDesktopViewChange() {
    const TLayoutType type = GetLayoutType();
    const auto tell = [&](TObjectType control) {
        TObject3D* const item = Control3DCollection->GetObject3D(control);
        if (!item) return static_cast<TCoordinateSystem*>(nullptr);
        item->SetLayoutType(type);
        item->SetDesktopType(GetDesktopView());
        return qobject_cast<TCoordinateSystem*>(item);
    };
    const bool implantSelected = Item3DCollection->GetSelectedObject3D(_IMPLANT_OBJECT);
    if (IsCPRLayout()) {
        const TObjectType curve = LayoutManager->IsAirwaysLayout() ? _CPR_AIRWAYS_OBJECT : _CPR_DENTAL_OBJECT;
        TObject3D* const chosen = Curve(curve) ? Curve(curve) : Item3DCollection->GetObject3D(_CPR_CURVE_OBJECT);
        if (chosen && GetCurrentCPR() != chosen) Item3DCollection->SelectItem(chosen);
        Control3DCollection->EnableDentalControl();
        TCoordinateSystem* const dental = tell(_DENTAL_COORDINATE_OBJECT);
        Control3DCollection->LayoutChanged();
        Item3DCollection->LayoutChanged();
        if (dental && !implantSelected && type != _WIZARD_STL_LIBRARY) dental->Reset(0);
    } else {
        Control3DCollection->EnableCursorCross();
        TCoordinateSystem* const cross = tell(_COORDINATE_SYSTEM_OBJECT);
        Control3DCollection->LayoutChanged();
        Item3DCollection->LayoutChanged();
        const bool newStep = type != LayoutManager->GetPreviousLayoutType();
        if (cross && !implantSelected) {
            const bool full = type == _WIZARD_DRAW_CPR_LAYOUT || type == _WIZARD_MODEL_TEETH_LAYOUT ||
                              type == _WIZARD_STL_REGISTRATION;
            if (full && newStep) cross->Reset(1);
        }
    }
    UpdateCursorTool();
}

void TMainForm::AfterDatasetModified(vtkTransform* transform) {
    if (transform) {
        std::array<double, 16> matrix;
        std::copy_n(transform->GetMatrix()->GetData(), 16, matrix.begin());
        for (TObject3D* const item : Item3DCollection->AllItems()) item->ApplyTransform(matrix);

        // The same step in patient millimetres, on top of those before.
        const MmPoint to = m_volume->Origin(), from = m_volume->TeethSetupImageOrigin.value_or(to);
        const double unit = m_volume->GetDataSpacing();
        vtkNew<vtkTransform> all;
        all->SetMatrix(m_volume->TeethSetupDeltaTransform.data());
        all->PostMultiply();
        all->Translate(-from.v[0], -from.v[1], -from.v[2]);
        all->Scale(1 / unit, 1 / unit, 1 / unit);
        all->Concatenate(matrix.data());
        all->Scale(unit, unit, unit);
        all->Translate(to.v);
        std::copy_n(all->GetMatrix()->GetData(), 16, m_volume->TeethSetupDeltaTransform.begin());
        m_volume->TeethSetupImageOrigin.reset();
    }
    LayoutManager->ResetWidgetSource();
    Draw();
}
