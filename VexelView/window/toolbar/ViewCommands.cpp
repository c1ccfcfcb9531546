// Commands of the upper toolbar that change what the views show.
#include <QDateTime>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QPixmap>

#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xCursorTool.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"

void TUpperToolbar::toggleContrast(bool on) {
    if (form.Cad) form.Cad->SetContrastMode(on);
    if (on) {
        form.Control3DCollection->ActivateContrastControl();
        return;
    }
    // Leaving contrast mode drops the cursor set on the 3-D view, so that widget shows its
    // parent's again; the layout may have no 3-D window at all.
    if (TPresenterWindow3D* const space = form.LayoutManager->Get3DWindow()) space->MainWidget()->unsetCursor();
    form.Control3DCollection->ActivateCursorCrossControl();
}

// Sets the info display for implants and pins, stores the choice as 1 or 0, and redraws only after
// both types and the Cad module have it.
void TUpperToolbar::toggleInfo(bool on) {
    for (const TObjectType type : {_IMPLANT_OBJECT, _PIN_OBJECT})
        form.Item3DCollection->SetItemInfoVisiblility(type, on);
    WriteIntegerSetting("Implant", "ShowImplantInfo", on);
    if (form.Cad) form.Cad->SetInfoVisibility(on);
    form.SetIsSceneChanged();
    form.Draw();
}

void TUpperToolbar::resetView() {
    // A loaded Cad module takes the reset for itself; the controls of the planning views then stay
    // as they are.
    if (form.Cad && form.Cad->IsLoaded()) return form.Cad->ResetView();
    const auto reset = [](TObject3D* control) {
        // Either lookup below may come back empty, for instance when no wheel control is active.
        if (!control) return;
        control->Reset(1);
        control->DrawOwnerImages(0);
    };
    reset(form.Control3DCollection->GetActiveWheelControl(nullptr));
    if (form.GetLayoutType() == _TMJ_LAYOUT)
        reset(form.Control3DCollection->GetObject3DSubtype(_COORDINATE_SYSTEM_OBJECT, _TMJ_OBJECT));
}

// The mode is cast to the display enum unchecked, so callers must keep to its values; the
// toolbar's own slots pass 0 to 3.
void TUpperToolbar::SetCrosshair(int mode) {
    for (TObject3D* const item : form.Control3DCollection->AllItems()) {
        auto* const cross = qobject_cast<TCoordinateSystem*>(item);
        // The cast gives null for items that aren't coordinate systems. Those of the wizard type
        // keep their own mode.
        if (!cross || cross->GetType() == _WIZARD_CONTROL_OBJECT) continue;
        cross->DisplayMode = TCoordinateSystem::Display(mode);
    }
    WriteIntegerSetting("coordinateSystem", "displayMode", mode);
    form.UpdateCursorTool();
    form.Draw();
}

/// Next to the projects, where the patient list finds it.
static void KeepWithStudy(const QPixmap& picture, const QString& projects) {
    // The ".." is resolved in the text of the path: "/data/Projects" leads to "/data/SavedImages".
    const QDir folder(QDir::cleanPath(projects + "/../SavedImages"));
    // Takes the first free number: with 0screenshot.bmp and 1screenshot.bmp there, it is 2. A
    // folder that doesn't exist yet holds no files, so the number stays 0 and the folder is made
    // below.
    int number = 0;
    while (folder.exists(QStringLiteral("%1screenshot.bmp").arg(number))) ++number;
    const QString path = folder.filePath(QStringLiteral("%1screenshot.bmp").arg(number));
    if (!folder.mkpath(".") || !picture.save(path)) tLog->writeStringToLog("The screenshot isn't kept: " + path);
}

void TUpperToolbar::takeScreenshot(QWidget* what) {
    // Grabbed before the file dialog opens, so the dialog can't get into the picture.
    const QPixmap picture = what ? what->grab() : form.grab();
    const QString folder = ReadStringSetting({}, "Capture_Image_Folder", QDir::homePath() + "/Desktop");
    // Any stored value other than "jpg" counts as png.
    QString format = ReadStringSetting({}, "ImageFormat", "png") == "jpg" ? "jpg" : "png";
    QString filter = format == "jpg" ? tr("JPG image (*.jpg)") : tr("PNG image (*.png)");
    const QString name = form.DicomPatientName.isEmpty() ? tr("Screenshot") : ReadableName(form.DicomPatientName);
    QString file = QFileDialog::getSaveFileName(&form, tr("Save File"), folder + '/' + name + '.' + format,
                                                tr("PNG image (*.png)") + ";;" + tr("JPG image (*.jpg)"), &filter);
    if (file.isEmpty()) return;
    // The dialog writes the chosen filter back. Translations of the JPG filter must keep the
    // letters "jpg", or this test misses it.
    format = filter.contains("jpg", Qt::CaseInsensitive) ? "jpg" : "png";
    if (QFileInfo(file).suffix().isEmpty()) file += '.' + format;
    // No format is passed, so Qt goes by the file's suffix; that is why a missing one was added
    // above.
    if (!picture.save(file)) {
        form.ReportError(tr("The picture could not be saved as %1.").arg(file));
        return;
    }
    // Remembered only after a successful save; a cancelled or failed one leaves both settings
    // alone.
    WriteStringSetting({}, "ImageFormat", format);
    WriteStringSetting({}, "Capture_Image_Folder", QFileInfo(file).absolutePath());
    if (!form.IsCDMode() && !form.ProjectFolder().isEmpty()) KeepWithStudy(picture, form.ProjectFolder());
}
