// Opening a plan in the window.
#include <vtkCamera.h>

#include <QDir>
#include <QFile>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/project/MissingMeshes.h"
#include "VexelView/project/PlanContent.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"

QStringList PlanContent::Restore(PlanDocuments plan, const QString& second) {
    QStringList problems = plan.Problems;
    const auto check = [&problems](const Status& status) {
        if (!status) problems << QString::fromStdString(status.error().text);
    };
    m_opened = std::move(plan);
    const xVarororAzerudiDocument& main = m_opened.Main;
    TLayoutManager& layout = *m_form.LayoutManager;
    TObject3DCollection& items = *m_form.Item3DCollection;

    layout.LoadUserMatrixFromXML(main, "USER_MATRIX::");
    check(items.LoadFromXML(m_opened.Objects, "COLLECTION_3D::"));
    if (QFile::exists(second)) {
        const auto document = xVarororAzerudiDocument::LoadAuto(second);
        check(document ? items.LoadFromMinimalXML(*document, "COLLECTION_3D::") : tl::unexpected(document.error()));
    }
    problems << FindMissingMeshes(items);
    int american = 0;
    const bool wanted = UseUSToothMap(0) != 0;
    if (main.GetData("PROJECT_USE_US_TOOTH_MAP", american) == 0 && (american != 0) != wanted)
        dynamic_cast<TItem3DCollection&>(items).ConvertToothNames(wanted);
    layout.LoadBookmarksFromXML(main, "BOOKMARKS::");
    check(m_form.Item2DCollection->LoadFromXML(main, "COLLECTION_2D::"));
    m_form.UpperToolbar->UpdateMeasurementsMenu();
    RestoreTexts(main);
    RestoreTemplates(main);
    RestoreCrop(main);
    m_version = 0;
    main.GetData("PROJECT_VERSION", m_version);
    RestoreLayout(main);
    // After the layout, which has a contrast and a slab of its own.
    layout.LoadFilterFromXML(main, "FILTER_SETTINGS::");
    RestoreCamera(main);
    if (m_form.Project)
        for (const IxPlannerProject::Kept& page : m_form.Project->KeptByPages) page.Load(main);
    items.CheckConflicts();  // what it finds isn't saved
    m_form.OnItemSelect(nullptr, true);
    for (TObject3DCollection* const collection : {&items, m_form.Item2DCollection.get()})
        collection->SetModified(false);
    m_form.Volume()->SetModified(false);
    return problems;
}

void PlanContent::RestoreTexts(const xVarororAzerudiDocument& document) {
    TRawData& volume = *m_form.Volume();
    document.GetData("GENERAL_NOTES", volume.GeneralNotes);
    if (document.TagExists("TEETH_SETUP_IMAGE_ORIGIN")) {
        volume.TeethSetupImageOrigin.emplace();
        document.GetVector("TEETH_SETUP_IMAGE_ORIGIN", volume.TeethSetupImageOrigin->data(), 3);
    }
    document.GetVector("TEETH_SETUP_DELTA_TRANSFORM", volume.TeethSetupDeltaTransform.data(), 16);
    StudyPlace::Of(volume).Load(document, volume.TeethSetupDeltaTransform);
    if (document.TagExists("PATIENT_DATA")) document.GetData("PATIENT_DATA", volume.PatientData);
    if (document.TagExists("SERIES_DATA")) document.GetData("SERIES_DATA", volume.SeriesData);
    QString texts;
    document.GetData("DICOM_DATA", texts);
    if (texts.isEmpty()) return;  // the study's own stay
    volume.DicomData = texts;
    m_form.parseAllDicomData(volume.DicomData, true);
}

void PlanContent::RestoreTemplates(const xVarororAzerudiDocument& document) {
    const QDir folder(m_form.PrivateFolder() + "templates");
    for (const QString& name : VolumeTemplate::StandardNames()) {
        // A project without one shows the user's own.
        if (document.TagExists(name + "::FileStream")) (void)document.GetFileData(name, folder.filePath(name + ".3dv"));
    }
    if (xVolumeVTK* const look = m_form.LayoutManager->GetPresenter3D())
        (void)look->LoadVolumeSettingsFromFile(TemplatePath("Bones"));
}

void PlanContent::RestoreCrop(const xVarororAzerudiDocument& document) {
    int cropped = 0;
    VolumePoint low, high;
    document.GetData("PROJECT_CROPPED", cropped);
    TPresenterWindow3D* const window = m_form.LayoutManager->Get3DWindow();
    xVolumeVTK* const look = m_form.LayoutManager->GetPresenter3D();
    if (!cropped || !look || document.GetVector("CROPPED_POINT_MIN", low.v, 3) != 0 ||
        document.GetVector("CROPPED_POINT_MAX", high.v, 3) != 0)
        return;
    look->SetClippingPlanes(true, &low, &high);
    window->Widget3D()->PlaceBoxWidget();
}

void PlanContent::RestoreCamera(const xVarororAzerudiDocument& document) {
    double position[3], target[3], up[3], scale = 0;
    if (document.GetVector("VIEW_STATE::CAMERA_POSITION", position, 3) != 0 ||
        document.GetVector("VIEW_STATE::CAMERA_TARGET", target, 3) != 0 ||
        document.GetVector("VIEW_STATE::CAMERA_UP", up, 3) != 0 ||
        document.GetData("VIEW_STATE::CAMERA_SCALE", scale) != 0 || !(scale > 0))
        return;
    xViewWidget3D& view = *m_form.LayoutManager->Get3DWindow()->Widget3D();
    view.KeepCamera();
    view.GetCamera()->SetPosition(position);
    view.GetCamera()->SetFocalPoint(target);
    view.GetCamera()->SetViewUp(up);
    view.GetCamera()->SetParallelScale(scale);
}

/// Some steps begin something as soon as they are entered.
static bool CanReturnTo(TLayoutType type, bool curve, const TMainForm& form) {
    using enum PlannerPage::Reopened;
    if (type == _3D_LAYOUT || type == _MPR_LAYOUT) return true;
    if (type == _CPR_LAYOUT || type == _CPR_DENTAL_LAYOUT || type == _CPR_CUSTOM_LAYOUT) return curve;
    const PlannerPage::Reopened reopened = form.Pages->Get(type).reopened;
    return reopened == Always || (reopened == WithCurve && curve);
}

void PlanContent::RestoreLayout(const xVarororAzerudiDocument& document) {
    TLayoutManager& layout = *m_form.LayoutManager;
    const TObject3DCollection& items = *m_form.Item3DCollection;
    if (!m_form.Volume()->HasImages()) return layout.SetLayoutType(layout.GetDefaultLayoutType(), false);
    QString name;
    document.GetData("VIEW_STATE::CURVE", name);
    TObject3D* chosen = name.isEmpty() ? nullptr : items.FindItem(name, _CPR_CURVE_OBJECT);
    if (!chosen) chosen = items.GetObject3D(_CPR_CURVE_OBJECT);
    if (chosen && chosen->GetSubType() == _CPR_AIRWAYS_OBJECT) chosen = nullptr;  // no plan goes along it
    auto* const curve = dynamic_cast<TCPRCurve*>(chosen);
    const bool usable = curve && curve->GetPointCount() >= 2;
    if (usable) {
        SelectCPR(m_form, curve);
        curve->Reset(true);
    }
    int type = usable ? _IMPLANT_LAYOUT : _WIZARD_TRIM_LAYOUT, view = -1;
    document.GetData("VIEW_STATE::LAYOUT_TYPE", type);
    document.GetData("VIEW_STATE::DESKTOP_TYPE", view);
    const bool same = CanReturnTo(TLayoutType(type), usable, m_form);
    if (!same) type = usable ? _IMPLANT_LAYOUT : _WIZARD_TRIM_LAYOUT;
    if (usable) m_form.Control3DCollection->EnableDentalControl();
    layout.SetLayoutType(TLayoutType(type), false);
    if (same && !GetStringFromDesktopView(TDesktopView(view)).isEmpty())
        layout.SetDesktopView(TDesktopView(view), false);
    if (TCoordinateSystem* const wheel = m_form.Control3DCollection->GetActiveWheelControl(nullptr); wheel && usable)
        wheel->Reset(true);
}
