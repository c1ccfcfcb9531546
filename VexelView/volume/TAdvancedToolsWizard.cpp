/*
 * Fills a page with four switches and three buttons that rearrange the views of one main form. The
 * switches act through their toggled signal, so setChecked() from code runs the same handler as a
 * click, unless the signal is blocked or the state stays the same; the joints and the airways turn
 * each other off this way. No pointer to the airway curve is kept: it is looked up in the form's
 * collection by its subtype whenever it is needed. The steps of drawing end in onUpdate(), which
 * derives the buttons' state and text from the curve and the active tool.
 */
#include "VexelView/volume/TAdvancedToolsWizard.h"

#include <QBoxLayout>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"

TAdvancedToolsWizard::TAdvancedToolsWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("AdvancedToolsWizard");
    QVBoxLayout* const column = page::Column(this, tr("Advanced Tools"));
    const auto add = [&](const char* name, const QString& text, auto act) {
        auto* const row = new QHBoxLayout;
        column->addLayout(row);
        page::Text(row, "label", text);
        auto* const made = Named(new TSwitcher(TSwitcher::OnOffSwitch, this), name);
        made->setFixedSize(adjustSz({90, 30}));
        row->addWidget(made);
        connect(made, &QCheckBox::toggled, this, act);
        return made;
    };
    const auto button = [&](const char* name, const QString& text, auto act) {
        QToolButton* const made = page::Button(column, name, text);
        connect(made, &QToolButton::clicked, this, act);
        return made;
    };
    m_slab = add("switchThinslab", tr("Thin slab"), &TAdvancedToolsWizard::switchThinslab);
    m_endoscopy = add("switchEndoscopy", tr("Endoscopy"), &TAdvancedToolsWizard::switchEndoscopy);
    m_tmj = add("switchTmj", tr("TMJ"), &TAdvancedToolsWizard::switchTmj);
    m_airways = add("switchAirways", tr("Airways"), &TAdvancedToolsWizard::switchAirways);
    btnAirwaysReset = button("btnAirwaysReset", tr("Reset"), &TAdvancedToolsWizard::restAirway);
    btnAirwaysDeleteLastPoint =
        button("btnAirwaysDeleteLastPoint", tr("Delete Last Point"), &TAdvancedToolsWizard::deleteLastPoint);
    btnAirwaysFinish = button("btnAirwaysFinish", tr("Finish"), &TAdvancedToolsWizard::finishDrawing);
    column->addStretch();
}

// Null as long as no airway curve exists, which callers have to test.
TCPRCurve* TAdvancedToolsWizard::Airways() const {
    return qobject_cast<TCPRCurve*>(
        m_form.Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, _CPR_AIRWAYS_OBJECT));
}

void TAdvancedToolsWizard::onShow() {
    onUpdate();
}

void TAdvancedToolsWizard::onHide() {
    // In the joints' layout the page leaves without touching its switches, so they still match the
    // views.
    if (!m_form.LayoutManager || m_form.GetLayoutType() == _TMJ_LAYOUT) return;
    m_slab->setChecked(false);
    m_endoscopy->setChecked(false);
    // The next page has arranged the views already.
    const QSignalBlocker quiet[] = {QSignalBlocker(m_tmj), QSignalBlocker(m_airways)};
    // The handlers of these two would set a layout again. They stay blocked until the function
    // returns, and the part of switchAirways(false) that is still needed, EndAirways(), is called
    // by hand below.
    m_tmj->setChecked(false);
    if (!m_airways->isChecked()) return;
    m_airways->setChecked(false);
    EndAirways();
}

void TAdvancedToolsWizard::onUpdate() {
    const TCPRCurve* const curve = Airways();
    for (QToolButton* const button : {btnAirwaysReset, btnAirwaysDeleteLastPoint, btnAirwaysFinish}) {
        button->setVisible(m_airways->isChecked());
        // One point is enough here, as there is something to remove then; finishDrawing() checks
        // for its two points itself.
        button->setEnabled(curve && curve->GetPointCount() > 0);
    }
    btnAirwaysFinish->setText(curve && m_form.Tools.GetTool() != TActiveTool::Curve ? tr("Edit") : tr("Finish"));
}

// If a joint's window is found outside the joints' layout, its slab is switched off, whatever `on`
// says.
void TAdvancedToolsWizard::switchThinslab(bool on) {
    // The second joint has a view of its own. The handles steer the slab that is set last.
    if (TPresenterWindow* const joint = m_form.LayoutManager->FindTMJWindow(TImageType::View3D))
        static_cast<TPresenterWindow3D*>(joint)->Widget3D()->SetThinSlab(on && m_form.GetLayoutType() == _TMJ_LAYOUT);
    TPresenterWindow3D& space = *m_form.LayoutManager->Get3DWindow();
    space.Widget3D()->SetThinSlab(on);
    space.SetWidgetOrigin(
        space.Widget3D()->GetWidgetOrigin());  // beside a panorama the slab stands in the cross-section
    if (on) m_form.ShowInfo(tr("Drag the handles in the slices to move and turn the slab."));
}

void TAdvancedToolsWizard::switchEndoscopy(bool on) {
    xViewWidget3D& space = *m_form.LayoutManager->Get3DWindow()->Widget3D();
    space.SetPerspectiveProjection(on);
    const auto* const cross = m_form.Control3DCollection->GetActiveWheelControl(nullptr);
    VolumePoint middle;
    // The flight starts at the origin of the active cross. Without a cross, or if it gives no
    // origin, only the projection changes.
    if (on && cross && cross->GetOrigin(middle)) space.FlyTo(middle);
    space.Render3DHigh();
    if (on) m_form.ShowInfo(tr("Hold the left button to fly ahead and the right one to fly back."));
}

void TAdvancedToolsWizard::switchTmj(bool on) {
    // Has to come before the layout is set: switchAirways(false) ends with _MPR_3D_VIEW, which
    // would otherwise replace the joints' layout.
    if (on) m_airways->setChecked(false);
    m_form.LayoutManager->SetLayoutType(on ? _TMJ_LAYOUT : _WIZARD_ADVANCED_TOOLS);
    if (!on) return;
    // The joints' views are made when they are shown.
    dispatch([this] {
        for (const TObjectType joint : {_BASE_OBJECT, _TMJ_OBJECT}) {
            TObject3D* const cross = m_form.Control3DCollection->GetObject3DSubtype(_COORDINATE_SYSTEM_OBJECT, joint);
            // The layout is asked for again, since the user may have left the joints' views before
            // this runs. The crosses are left alone then.
            if (!cross || m_form.GetLayoutType() != _TMJ_LAYOUT) continue;
            cross->SetEnabled(true);
            cross->SetLayoutType(_TMJ_LAYOUT);
            cross->Reset(1);
        }
        // Called directly, because a switch that is on already sends no signal, and the joint's
        // view still lacks its slab.
        if (m_slab->isChecked()) switchThinslab(true);
        m_form.Draw();
    });
}

// Airways.

/// Slices that followed the curve would show the patient from behind.
void TAdvancedToolsWizard::KeepUpright() {
    m_form.Control3DCollection->EnableCursorCross();
    if (TObject3D* const cross = m_form.Control3DCollection->GetObject3D(_COORDINATE_SYSTEM_OBJECT)) cross->Reset(1);
}

// Serves a new start as well as the return to an earlier curve: one with two points or more is
// only selected again, while with none or one the drawing tool starts.
void TAdvancedToolsWizard::DrawAirways() {
    TCPRCurve* curve = Airways();
    const bool drawn = curve && curve->GetPointCount() > 1;
    if (!curve) {
        curve = AddCprCurve(m_form, "AirWays");
        // Airways() finds the curve by this subtype. Without it each call would add another curve.
        curve->SetSubType(_CPR_AIRWAYS_OBJECT);
    }
    curve->SetLayoutType(_CPR_AIRWAYS_LAYOUT);
    SelectCPR(m_form, curve);
    if (!drawn) StartCPRDrawing(m_form);
    KeepUpright();
    m_form.ShowInfo(tr("Click along the airway in the sagittal view."));
    m_form.Draw();
    onUpdate();
}

void TAdvancedToolsWizard::switchAirways(bool on) {
    // Runs switchTmj(false), which sets a layout of its own, so _DRAW_AIRWAYS must follow. The two
    // handlers can't call each other endlessly, as each turns the other off only when it is
    // switched on itself.
    if (on && m_tmj->isChecked()) m_tmj->setChecked(false);
    m_form.LayoutManager->ResetMPRFilters();
    if (on) {
        m_form.LayoutManager->SetDesktopView(_DRAW_AIRWAYS);
        return DrawAirways();
    }
    EndAirways();
    m_form.LayoutManager->SetDesktopView(_MPR_3D_VIEW);
    onUpdate();
}

void TAdvancedToolsWizard::EndAirways() {
    // A single point makes no curve and is dropped. A longer curve stays in the collection, where
    // DrawAirways() finds it when the switch is turned on again.
    if (TCPRCurve* const curve = Airways(); curve && curve->GetPointCount() < 2)
        m_form.Item3DCollection->DeleteItem(curve, true);
    // The plan goes on along the arch.
    if (TObject3D* const arch = m_form.Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, _CPR_DENTAL_OBJECT))
        SelectCPR(m_form, qobject_cast<TCPRCurve*>(arch));
    else
        SelectCPR(m_form, nullptr);
}

void TAdvancedToolsWizard::restAirway() {
    // The tool is put down before the curve it may be drawing is deleted. DrawAirways() then makes
    // a new curve and starts the tool afresh.
    m_form.Tools.SetTool(TActiveTool::None);
    if (TCPRCurve* const curve = Airways()) m_form.Item3DCollection->DeleteItem(curve, true);
    DrawAirways();
}

void TAdvancedToolsWizard::deleteLastPoint() {
    if (TCPRCurve* const curve = Airways()) curve->DeleteLastPoint();
    m_form.Draw();
    onUpdate();
}

void TAdvancedToolsWizard::finishDrawing() {
    TCPRCurve* const curve = Airways();
    if (!curve || curve->GetPointCount() < 2) return;
    // One button does both, in step with its text from onUpdate(): while the curve tool is active
    // it finishes, otherwise it takes up the drawing again. The casts give both branches the same
    // type.
    m_form.Tools.GetTool() == TActiveTool::Curve ? (void)FinishCPRCurve(m_form) : (void)StartCPRDrawing(m_form);
    KeepUpright();
    m_form.Draw();
    onUpdate();
}
