/*
 * Runs the page on which the panoramic curve is set up: the user picks the jaw, then draws the
 * curve by points or has it proposed from the scan. The curve belongs to the form, and Curve
 * fetches the current one at each use, so handlers test for its absence. The jaw buttons decide
 * what ResetCPR creates, which is why they are set before it is called. onUpdate derives the state
 * of the buttons from the curve and the active tool.
 */
#include "VexelView/pages/TSettingsCPR.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QPointer>
#include <QToolButton>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/pages/CtFinder.h"
#include "VexelView/pages/CurveExport.h"
#include "VexelView/pages/JawSlice.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/ProposeCurve.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "ai/head/xCPRLandmarkLocalization2.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

TSettingsCPR::TSettingsCPR(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("SettingsCPR");
    QVBoxLayout* const column = page::Column(this, tr("CPR Settings"));
    page::Text(column, "label_2", tr("Curve type"));
    auto* const jaws = new QHBoxLayout;
    column->addLayout(jaws);
    btnMaxilla = page::Button(jaws, "btnMaxilla", tr("Maxilla"), true);
    btnMandible = page::Button(jaws, "btnMandible", tr("Mandible"), true);
    // The group is exclusive: checking one jaw unchecks the other.
    auto* const group = new QButtonGroup(this);
    group->addButton(btnMaxilla);
    group->addButton(btnMandible);
    page::Text(column, "label_3", tr("CPR Drawing: click along the dental arch in the axial view."));
    m_assisted = new CtFinder(m_form, "btnAssisted", tr("Assisted"), tr("CPR localization..."));
    column->addWidget(m_assisted);
    btnByPoints = page::Button(column, "btnByPoints", tr("By Points"), true);
    page::Text(column, "label_4", tr("CPR Options"));
    btnDeleteLastPoint = page::Button(column, "btnDeleteLastPoint", tr("Delete Last Point"));
    btnReset = page::Button(column, "btnReset", tr("Reset"));
    btnIncrease = page::Button(column, "btnIncrease", tr("Increase Panoramic Region"));
    btnDecrease = page::Button(column, "btnDecrease", tr("Decrease Panoramic Region"));
    btnExport = page::Button(column, "btnExport", tr("Export"));
    // Hidden unless the setting is on, but created in either case, since onUpdate enables it with
    // the others.
    btnExport->setVisible(ReadIntegerSetting("Custom", "CPR_EXPORT", 0) != 0);
    column->addStretch();

    connect(btnMaxilla, &QToolButton::clicked, this, [this] { MaxillaMandiblaClick(true); });
    connect(btnMandible, &QToolButton::clicked, this, [this] { MaxillaMandiblaClick(false); });
    connect(m_assisted, &CtFinder::clicked, this, &TSettingsCPR::AssistedClick);
    connect(btnByPoints, &QToolButton::clicked, this, &TSettingsCPR::ByPointsClick);
    connect(btnReset, &QToolButton::clicked, this, &TSettingsCPR::ResetCPR);
    connect(btnDeleteLastPoint, &QToolButton::clicked, this, &TSettingsCPR::DeleteLastPoint);
    connect(btnIncrease, &QToolButton::clicked, this, [this] { ChangeCPRHeight(5); });
    connect(btnDecrease, &QToolButton::clicked, this, [this] { ChangeCPRHeight(-5); });
    // Dereferences the curve untested: onUpdate enables the button just for a curve with points.
    connect(btnExport, &QToolButton::clicked, this, [this] { ExportCPR(m_form, *Curve()); });
}

// Null when there is no current curve or it is of another class.
TCPRCurve* TSettingsCPR::Curve() const {
    return qobject_cast<TCPRCurve*>(m_form.GetCurrentCPR());
}

bool TSettingsCPR::IsByPointsToolActive() const {
    return m_form.Tools.GetTool() == TActiveTool::Curve;
}

void TSettingsCPR::onShow() {
    m_form.Control3DCollection->EnableCursorCross();
    TObject3D* const dental = m_form.Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, _CPR_DENTAL_OBJECT);
    if (auto* const curve = qobject_cast<TCPRCurve*>(dental)) {
        SelectCPR(m_form, curve);
        // The curve stores its jaw as 1 for the maxilla and -1 for the mandible. Any other value
        // checks neither button here.
        btnMaxilla->setChecked(curve->GetMaxilla_0_Mandibla() == 1);
        btnMandible->setChecked(curve->GetMaxilla_0_Mandibla() == -1);
    } else {
        // The layout is still being switched.
        dispatch([this] {
            // Tested when the call runs, as the page may have been left or a curve have appeared
            // in the meantime.
            if (isVisible() && !Curve()) AskForJaw();
        });
    }
    onUpdate();
}

// Editing needs one point and going on needs two. Drawing by points needs no more than the curve
// itself, or an empty one could not get its first point.
void TSettingsCPR::onUpdate() {
    const TCPRCurve* const curve = Curve();
    for (QToolButton* const button : {btnDeleteLastPoint, btnReset, btnIncrease, btnDecrease, btnExport})
        button->setEnabled(curve && curve->GetPointCount() > 0);
    m_form.MainTabWidget->setEnabledForNextButton(curve && curve->GetPointCount() > 1);
    btnByPoints->setEnabled(curve);
    btnByPoints->setChecked(IsByPointsToolActive());
}

void TSettingsCPR::AskForJaw() {
    const QList<xError::QuestionOption> jaws{{tr("Maxilla"), "jaw_upper"}, {tr("Mandible"), "jaw_lower"}};
    // A project that was made beside the other jaw's is named after its own.
    const QString project = m_form.ProjectName();
    // The numbers are positions in the list of answers, 0 for the maxilla and 1 for the mandible.
    // A project name that tells the jaw spares the question.
    const int chosen = project.contains("(Maxilla)")    ? 0
                       : project.contains("(Mandible)") ? 1
                                                        : xError::AskQuestion(tr("Please select the PANO region"),
                                                                              tr("Panoramic curve"), jaws, &m_form);
    if (chosen < 0) return;  // the page's own buttons offer both
    (chosen == 1 ? btnMandible : btnMaxilla)->setChecked(true);
    // setChecked emits no clicked, so MaxillaMandiblaClick has not run, and the slice and the new
    // curve are seen to here.
    ShowJaw();
    ResetCPR();
}

/// Brings the axial slice to the teeth that the curve is drawn along.
void TSettingsCPR::ShowJaw() {
    TCoordinateSystem* const cross = m_form.Control3DCollection->GetActiveWheelControl(nullptr);
    const auto height = FindJawSlice(*m_form.Volume(), btnMaxilla->isChecked());
    VolumePoint centre;
    // GetOrigin fills centre, so it comes after the test for cross. If anything is lacking, the
    // slice stays where it is.
    if (!height || !cross || !cross->GetOrigin(centre)) return;
    // The height alone changes; the other two coordinates keep the cross where the user had it.
    centre.v[2] = *height;
    cross->SetCenter(centre, nullptr);
}

// Turns an existing curve over to the other jaw with its points kept, or starts a new one if there
// is none.
void TSettingsCPR::MaxillaMandiblaClick(bool maxilla) {
    TCPRCurve* const curve = Curve();
    // With points already drawn the slice is left in place.
    if (!curve || curve->GetPointCount() == 0) ShowJaw();
    // The click has checked its button by now, so ResetCPR names the new curve after the right
    // jaw.
    if (!curve) return ResetCPR();
    curve->SetMaxilla_0_Mandibla(maxilla ? 1 : -1);
    curve->SetName(maxilla ? "Maxilla_CPR" : "Mandible_CPR");
    m_form.OnItemChange(curve, true);
}

void TSettingsCPR::AssistedClick() {
    if (!Curve()) AskForJaw();
    // The user may delete the curve while the search runs. A QPointer then turns null, where a
    // plain pointer would dangle. It is also null here if the question about the jaw was
    // dismissed.
    const QPointer<TCPRCurve> curve = Curve();
    if (!curve) return;
    // Position of the agreeing answer. Any other keeps the points and goes on to drawing by hand.
    constexpr int yes = 0;
    if (curve->GetPointCount() > 0 &&
        xError::ShowError(tr("Do you want to reset and automatically compute the CPR curve?"),
                          tr("Automatic CPR curve extraction"), true, &m_form, true) != yes)
        return ByPointsClick(true);
    const ai::Jaw jaw = curve->GetMaxilla_0_Mandibla() == -1 ? ai::Jaw::Lower : ai::Jaw::Upper;
    const auto show = [this, curve](const ai::Line& arch) {
        // A result for a curve that is gone or no longer current is dropped.
        if (!curve || curve != Curve()) return;
        ProposeCurve(m_form, *curve, arch);
        m_form.MainTabWidget->updateButtonsForLayoutType(m_form.GetLayoutType());
        // The drawing tool is taken up just while this page is in view; the buttons are refreshed
        // either way.
        if (isVisible()) ByPointsClick(true);
        onUpdate();
    };
    // The search receives the jaw by value and does not touch the curve; that is left to show.
    m_assisted->Start(
        [jaw](const ai::Ct& ct, Job& job) {
            return xCPRLandmarkLocalization2::Localization(ct, ai::Models::OfProgram(), jaw, job);
        },
        show);
}

void TSettingsCPR::ByPointsClick(bool on) {
    m_form.Item3DCollection->SetMode(on ? TItem3DCollection::DrawCPR : TItem3DCollection::NoMode);
    // Read back from the tool rather than taken from the argument, so the button shows what is
    // really active.
    btnByPoints->setChecked(IsByPointsToolActive());
    m_form.Draw();
}

// Removes the current curve, if any, and starts an empty one for the jaw whose button is checked,
// the maxilla if neither is. The tool is put down before the curve it may be drawing is deleted.
void TSettingsCPR::ResetCPR() {
    m_form.Tools.SetTool(TActiveTool::None);
    if (TCPRCurve* const curve = Curve()) m_form.Item3DCollection->DeleteItem(curve, true);
    m_form.Control3DCollection->EnableCursorCross();
    AddCprCurve(m_form, btnMandible->isChecked() ? "Mandible_CPR" : "Maxilla_CPR");
    // The next click belongs to the new curve.
    StartCPRDrawing(m_form);
    m_form.MainTabWidget->updateButtonsForLayoutType(m_form.GetLayoutType());
    onUpdate();
}

void TSettingsCPR::DeleteLastPoint() {
    if (TCPRCurve* const curve = Curve()) curve->DeleteLastPoint();
    m_form.Draw();
    // The count may have passed a limit: from two points to one the Next button goes off, from one
    // to none the editing buttons do.
    onUpdate();
}

// Adds to the present height, so 5 turns 60 into 65 and -5 turns it into 55. The curve is then
// calculated anew before the redraw.
void TSettingsCPR::ChangeCPRHeight(double mm) {
    TCPRCurve* const curve = Curve();
    if (!curve) return;
    curve->SetCPRHeight(curve->GetCPRHeight() + mm);
    curve->CalculateCPR(false);
    m_form.Draw();
}
