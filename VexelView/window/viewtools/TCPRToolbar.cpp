/*
 * Fits the slice toolbar to the panorama. The base constructor has already built the buttons and a
 * mode menu; this one swaps the entries of that menu and adds its own to the context menu. The
 * handlers fetch the current curve anew through Curve() and return without one, and those that
 * change the curve redraw the form afterwards.
 */
#include "VexelView/window/viewtools/TCPRToolbar.h"

#include <QMenu>

#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

TCPRToolbar::TCPRToolbar(TMainForm& owner, TPresenterWindow2D& window) : TMPRToolbar(owner, window) {
    // An index into Thicknesses(): when a projection starts from a single slice, the base takes
    // entry 4, which is 10 mm here.
    thickEntry = 4;
    FillModeMenu({{tr("MPR"), TFilterMode::MPR},
                  {tr("Raysum (Thick Pano)"), TFilterMode::RAY},
                  {tr("MIP (Maximum Intensity Projection)"), TFilterMode::MIP},
                  {tr("MIN (Minimum intesity Projection)"), TFilterMode::MIN},
                  {tr("Panoramic Image"), TFilterMode::TMP1},
                  {tr("3D Panoramic Bone"), TFilterMode::TMP2},
                  {tr("3D Panoramic Teeth"), TFilterMode::TMP3},
                  {tr("Bone Projection"), TFilterMode::TMP4}});
    Menu()->addAction(tr("Reset Pano Offset"), this, &TCPRToolbar::resetCPROffset);
    if (ReadIntegerSetting("MainSettings", "IsVesselAnalysis", 0) != 1) return;
    QAction* const exports =
        Menu()->addAction(tr("Export CPR Coordinates ..."), this, &TCPRToolbar::ExportCPRCoordinates);
    QAction* const shows = Menu()->addAction(tr("Show/Hide CPR curve"));
    shows->setCheckable(true);
    connect(shows, &QAction::triggered, this, &TCPRToolbar::ShowHideCPRCurve);
    // A curve can come and go while the toolbar lives, so both entries are brought up to date as
    // the menu opens.
    connect(Menu(), &QMenu::aboutToShow, this, [=, this] {
        const TCPRCurve* const curve = Curve();
        exports->setEnabled(curve);
        shows->setEnabled(curve);
        shows->setChecked(!curve || curve->IsAlwaysOnTop());
    });
}

TCPRCurve* TCPRToolbar::Curve() const {
    return qobject_cast<TCPRCurve*>(form.GetCurrentCPR());
}

std::vector<double> TCPRToolbar::Thicknesses() const {
    double spacing = 0, extent = 0;
    static_cast<const xViewWidget2D*>(MainView())->GetSpacingAndTotalThick_mm(spacing, extent);
    // The single slice has to stay first, as the base compares with it, and the longest last, as
    // it limits a typed thickness, here to 20 mm.
    return {spacing, 1, 3, 5, 10, 20};
}

void TCPRToolbar::resetCPROffset() {
    TCPRCurve* const curve = Curve();
    if (!curve) return;
    curve->ResetOffset();
    if (IxPresenterWindow* const space = form.FindPresenterWindow(TImageType::View3D, false)) space->UpdateScout();
    form.Draw();
}

void TCPRToolbar::ExportCPRCoordinates() {
    if (const TCPRCurve* const curve = Curve()) curve->ExportPoints(tr("Save Curve"));
}

void TCPRToolbar::ShowHideCPRCurve(bool shown) {
    TCPRCurve* const curve = Curve();
    if (!curve) return;
    curve->SetAlwaysOnTop(shown);
    form.Draw();
}
