#include "VexelView/cad/crowns/CrownPanel.h"

#include <QGraphicsView>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/widgets/xError.h"

namespace {

/// The tooth that was worked on last stays chosen from step to step.
int lastTooth = 0;

}  // namespace

CrownPanel::CrownPanel(CrownReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    for (const int jaw : {xDocument::Maxilla, xDocument::Mandible}) {
        const std::vector<int> teeth = workflow.TakeJaw(jaw).Crowned();
        if (teeth.empty()) continue;
        const bool upper = jaw == xDocument::Maxilla;
        auto* const chart = m_charts[jaw] = new TTeethView(upper ? JawboneType::Maxilla : JawboneType::Mandible);
        page::Chart(m_items, upper ? "gwMaxilla" : "gwMandible", chart);
        chart->SetAllTeethMode(ToothEditMode::SelectOnly);
        const auto choose = [this](const QString& tooth) { Choose(tooth.toInt()); };
        connect(chart, &JawChart::objectIdLeftClick, this, choose, Qt::QueuedConnection);
        if (!m_tooth || std::count(teeth.begin(), teeth.end(), lastTooth))
            m_tooth = std::count(teeth.begin(), teeth.end(), lastTooth) ? lastTooth : teeth.front();
    }
    LookAtJaw();
}

CrownPanel::~CrownPanel() {
    for (QWidget* const controls : m_controls) delete controls;
}

int CrownPanel::Jaw() const {
    return m_tooth < 30 ? xDocument::Maxilla : xDocument::Mandible;
}

/// An upper jaw is seen from below.
void CrownPanel::LookAtJaw() const {
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    const bool upper = Jaw() == xDocument::Maxilla;
    if (view && (view->GetCamera()->GetDirectionOfProjection()[2] > 0) != upper)
        view->SetViewOrientation(upper ? TViewOrientation::Bottom : TViewOrientation::Top);
}

void CrownPanel::Choose(int tooth) {
    if (tooth == m_tooth) return;
    m_tooth = lastTooth = tooth;
    LookAtJaw();
    ShowTeeth();
    OnToothChosen();
}

void CrownPanel::ShowTeeth() {
    for (const auto& [jaw, chart] : m_charts) {
        const CrownDesign design = m_workflow.TakeJaw(jaw);
        for (const int tooth : design.Crowned()) {
            const bool done = IsDone(design, tooth), active = tooth == m_tooth;
            chart->setObjectInfo(QString::number(tooth),
                                 done ? (active ? ItemStatus::UsedSelected : ItemStatus::Used)
                                      : (active ? ItemStatus::HighlightedSelected : ItemStatus::Highlighted),
                                 nullptr);
        }
        chart->updateItems();
    }
}

bool CrownPanel::Change(const QString& what, const std::vector<Act<CrownDesign>>& acts) {
    const Status done = m_workflow.Change(what, acts);
    if (!done && done.error().kind != Failure::Kind::Cancelled)
        xError::ShowError(QString::fromStdString(done.error().text), what);
    ShowTeeth();
    return done.has_value();
}

void CrownPanel::AddControls(QObject& params) {
    m_items->addWidget(m_controls.emplace_back(new TActiveToolWidget(&params, this)));
}
