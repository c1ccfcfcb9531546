#include "VexelView/cad/scanabutments/TModifyBottomMarginWidget.h"

#include <QAbstractButton>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "foundation/widgets/AnswerButtons.h"

TModifyBottomMarginWidget::TModifyBottomMarginWidget(const CrownDesign& design, int tooth, bool all, QWidget* parent)
    : QDialog(parent), m_design(design), m_teeth(all ? design.Crowned() : std::vector{tooth}) {
    setObjectName("ModifyBottomMarginWidget");
    setWindowTitle(tr("Modify Bottom Margin") + ": " + TeethName(m_teeth));
    m_params.Limit(design, tooth);
    m_params.Show(design.BottomOf(tooth));
    m_params.SetApplyToAllVisible(false);
    m_params.OnChanged([] {});
    auto* const column = new QVBoxLayout(this);
    column->addWidget(m_controls = new TActiveToolWidget(&m_params, nullptr));
    column->addLayout(AnswerButtons(*this));
    resize(300, 540);  // the picture gets its height only when it is seen
    for (const auto& [name, text] :
         {std::pair("okButton", tr("Apply Changes")), {"cancelButton", tr("Discard Changes")}})
        if (auto* const button = findChild<QAbstractButton*>(name)) button->setText(text);
}

/// They read the parameters as long as they live.
TModifyBottomMarginWidget::~TModifyBottomMarginWidget() {
    delete m_controls;
}

std::vector<Act<CrownDesign>> TModifyBottomMarginWidget::showDialog() {
    return exec() == Accepted ? m_params.Apply(m_design, m_teeth) : std::vector<Act<CrownDesign>>();
}
