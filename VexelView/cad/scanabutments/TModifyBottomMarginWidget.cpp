/*
 * A dialog that edits the bottom margin of one crown, or of all in a jaw, with a live picture
 * beside the controls. It works on its own copy of the design, so nothing changes while it is
 * open. Each edit asks for a new preview of the chosen tooth, and showDialog returns the acts,
 * which the caller has to carry out.
 */
#include "VexelView/cad/scanabutments/TModifyBottomMarginWidget.h"

#include <QAbstractButton>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "foundation/widgets/AnswerButtons.h"

TModifyBottomMarginWidget::TModifyBottomMarginWidget(const CrownDesign& design, int tooth, bool all, QWidget* parent)
    : QDialog(parent), m_design(design), m_teeth(all ? design.Crowned() : std::vector{tooth}) {
    setObjectName("ModifyBottomMarginWidget");
    setWindowTitle(tr("Modify Bottom Margin") + ": " + TeethName(m_teeth));
    m_params.Limit(design, tooth);
    m_params.Show(design.BottomOf(tooth));
    // Which teeth are meant was settled when the dialog was opened, so the button has no use here.
    m_params.SetApplyToAllVisible(false);
    m_params.OnChanged([this, tooth] { ShowInside(tooth); });
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    row->addWidget(m_controls = new TActiveToolWidget(&m_params, nullptr));
    row->addWidget(m_view = new CataloguePreview(this), 1);
    column->addLayout(AnswerButtons(*this));
    resize(800, 540);  // the picture gets its height only when it is seen
    ShowInside(tooth);
    // The buttons are found by name among the dialog's children, so this has to follow
    // AnswerButtons.
    for (const auto& [name, text] :
         {std::pair("okButton", tr("Apply Changes")), {"cancelButton", tr("Discard Changes")}})
        if (auto* const button = findChild<QAbstractButton*>(name)) button->setText(text);
}

void TModifyBottomMarginWidget::ShowInside(int tooth) {
    TMilledBottomParams params = m_params.Take(m_design.BottomOf(tooth));
    m_design.material.Hold(params);
    const MeshPtr stump = m_design.StumpOf(tooth), base = m_design.Shared(Roles::Support, tooth);
    const auto line = m_design.margins.find(tooth);
    // Without a stump or a margin line no inside can be modelled, and the view stays as it is.
    if (!stump || line == m_design.margins.end()) return;
    m_preview.Ask(
        [=, direction = line->second.direction, gap = m_design.GapOf(tooth)](Job& job) {
            return crowns::MakeCrownBottom(stump.get(), direction, params, job, gap);
        },
        [this, base](Result<xPolyDataPtr>&& made) {
            if (!made) return m_view->Show(QString::fromStdString(made.error().text));
            std::vector<Catalogue::Body> bodies{{MeshPtr(std::move(*made)), xColor(0.95f, 0.75f, 0.3f), {}, 0.7}};
            if (base) bodies.push_back({base, xColor(0.7f, 0.7f, 0.75f)});
            m_view->Show(bodies);
        });
}

/// They read the parameters as long as they live.
TModifyBottomMarginWidget::~TModifyBottomMarginWidget() {
    // As a child widget it would otherwise be deleted by the base class, after m_params is already
    // gone.
    delete m_controls;
}

std::vector<Act<CrownDesign>> TModifyBottomMarginWidget::showDialog() {
    return exec() == Accepted ? m_params.Apply(m_design, m_teeth) : std::vector<Act<CrownDesign>>();
}
