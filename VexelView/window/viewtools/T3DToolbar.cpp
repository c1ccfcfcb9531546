#include "VexelView/window/viewtools/T3DToolbar.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QMenu>

#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/toolbar/CommandKeys.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"

T3DToolbar::T3DToolbar(TMainForm& owner, TPresenterWindow3D& window) : TImageToolbar(owner, window) {
    const auto gap = [this] { row->addSpacing(6); };
    gap();
    AddTemplate("TB_43_a", "X-Ray", tr("X-Ray"));
    AddTemplate("TB_40_a", "Bones", tr("Bones"));
    AddTemplate("TB_41_a", "Soft Tissues", tr("Soft Tissues"));
    AddTemplate("TB_42_a", "Teeth", tr("Teeth"));
    dicomButton = AddButton("eye", tr("Show/Hide DICOM"));
    dicomButton->setShortcut(GetKeys(CommandKeys::Volume));
    connect(dicomButton, &TButton::clicked, this, &T3DToolbar::hideDICOMClick);
    gap();
    AddScout("TB_38_a", tr("Show Scout Planes"), 2);
    AddScout("TB_399_a", tr("Show Scout Lines"), 1);
    AddScout("eye-off", tr("Hide Scout"), 0);
    volumeMeasurementButton = AddTextButton({}, tr("Cancel"));
    volumeMeasurementButton->hide();
    connect(volumeMeasurementButton, &TButton::clicked, this, [this] {
        volumeMeasurementButton->hide();
        UpdateToolbar();
    });
    for (QAction* const view : window.OrientationMenu()->actions()) Menu()->addAction(view);
    AddReportEntries(false);
}

xViewWidget3D* T3DToolbar::View3D() const {
    return static_cast<xViewWidget3D*>(MainView());
}

void T3DToolbar::AddTemplate(const QString& icon, const QString& name, const QString& text) {
    connect(AddButton(icon, text), &TButton::clicked, this, [this, name] {
        const Status shown = View3D()->GetViewVolume()->SetVolumeTemplate(name);
        if (!shown) form.ReportError(QString::fromStdString(shown.error().text));
        View3D()->GetViewVolume()->SetVolumeVisibility(true);
        View3D()->Render3DHigh();
    });
}

void T3DToolbar::AddScout(const QString& icon, const QString& text, int mode) {
    connect(AddButton(icon, text), &TButton::clicked, this, [this, mode] {
        View3D()->ShowScoutPlanes(mode);
        View3D()->Render(1);
        WriteIntegerSetting("Volume", "ScoutMode", mode);
    });
}

void T3DToolbar::hideDICOMClick() {
    xVolumeVTK& volume = *View3D()->GetViewVolume();
    volume.SetVolumeVisibility(!volume.GetVolumeVisibility());
    View3D()->Render3DHigh();
}

void T3DToolbar::ShowVolumeMeasurement() {
    QApplication::setOverrideCursor(Qt::BusyCursor);
    const auto visible = View3D()->GetViewVolume()->CalculateVisibleVolume();
    QApplication::restoreOverrideCursor();
    const bool large = visible.CubicMm > 1000;
    QString text = tr("Vol:") + QString::number(visible.CubicMm / (large ? 1000 : 1), 'f', 1) + ' ' +
                   (large ? tr("ccm") : tr("cmm"));
    if (visible.CubicMm > 0) text += ' ' + tr("Avg.int.:") + QString::number(int(visible.Mean));
    volumeMeasurementButton->setText(text);
    volumeMeasurementButton->ensurePolished();
    volumeMeasurementButton->setFixedWidth(volumeMeasurementButton->fontMetrics().horizontalAdvance(text) +
                                           adjustWidth(14));
    volumeMeasurementButton->show();
    row->activate();
    UpdateToolbar();
}

void T3DToolbar::UpdateToolbar() {
    const int width = row->sizeHint().width();
    if (geometry().size() != QSize(width, buttons[0]->height())) setGeometry(2, 2, width, buttons[0]->height());
}
