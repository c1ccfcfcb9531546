#include <QCursor>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/teeth/xSetTeethMarkersWidget.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace SetupWorkflow;

namespace {

int lastJaw = -1;  ///< stays from step to step, and when undo makes the panel anew
int waiting = 0;   ///< the tooth that gets the next marker

}  // namespace

SetupPanel::SetupPanel(SetupReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    auto* const buttons = new QHBoxLayout;
    m_items->addLayout(buttons);
    std::vector<int> jaws;
    for (const SetupDesign& design : workflow.Take()) jaws.push_back(design.jaw);
    for (const int jaw : jaws) {
        const bool upper = jaw == xDocument::Maxilla;
        QToolButton* const button = m_jaws[jaw] =
            page::Button(buttons, upper ? "btnMaxilla" : "btnMandible", xDocument::GetBoneType(jaw), true);
        button->setVisible(jaws.size() > 1);
        connect(
            button, &QToolButton::clicked, this, [this, jaw] { ShowJaw(jaw); }, Qt::QueuedConnection);
    }
    if (!m_jaws.count(lastJaw)) lastJaw = jaws.front();
    m_items->addWidget(m_chart = new TSelectTeethWidget(true, this));
}

int SetupPanel::Jaw() const {
    return lastJaw;
}

void SetupPanel::ShowJaw(int jaw) {
    lastJaw = jaw;
    for (const auto& [own, button] : m_jaws) button->setChecked(own == jaw);
    // What nobody sees must not be changed along with the others.
    std::vector<int> chosen = m_chart->GetSelection();
    std::erase_if(chosen, [jaw](int tooth) { return teeth::IsUpper(tooth) != (jaw == xDocument::Maxilla); });
    m_chart->SetSelection(chosen);
    m_chart->SetMaxillaMandibleOnly(jaw == xDocument::Maxilla);
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
    OnJawShown();
}

bool SetupPanel::Change(const QString& what, const Act<SetupDesign>& act) {
    return Succeeded(m_workflow.Change(what, {act}), what);
}

TSetTeethMarkersPanel::TSetTeethMarkersPanel(SetupReconstruction& workflow, TMainForm&, QWidget* parent)
    : SetupPanel(workflow, parent) {
    lblHelp = page::Text(m_items, "lblHelp", {});
    lblHelp->setWordWrap(true);
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch();
    m_chart->SetSingleSelection();
    m_chart->SelectionChanged = [this] { OnToothChosen(); };
    m_chart->ToothMenu = [this](int tooth) {
        if (std::ranges::count(m_workflow.TakeJaw(Jaw()).markers, tooth, &ToothMarker::tooth) == 0) return;
        QMenu menu(this);
        const QAction* const chosen = menu.addAction(tr("Delete Marker"));
        if (menu.exec(QCursor::pos()) != chosen) return;
        m_chart->SetSelection({tooth});
        OnToothChosen();
    };
    ShowJaw(Jaw());
}

TSetTeethMarkersPanel::~TSetTeethMarkersPanel() {
    if (Tool()) Tool()->Keep = {};
}

xSetTeethMarkersWidget* TSetTeethMarkersPanel::Tool() const {
    return dynamic_cast<xSetTeethMarkersWidget*>(xDocument::GetInputMode()->GetToolWidget());
}

/// A free place gets a marker, a marker goes.
void TSetTeethMarkersPanel::OnToothChosen() {
    const int tooth = m_chart->GetSelection().front();
    std::vector<ToothMarker> markers = m_workflow.TakeJaw(Jaw()).markers;
    waiting = tooth == waiting ? 0 : tooth;
    if (std::erase_if(markers, [=](const ToothMarker& marker) { return marker.tooth == tooth; })) {
        waiting = 0;
        Change(tr("Delete Marker"), SetMarkers(Jaw(), markers));
    }
    Follow();
}

void TSetTeethMarkersPanel::Follow() {
    const SetupDesign design = m_workflow.TakeJaw(Jaw());
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (!scan) return;
    if (!Tool() || Tool()->GetScanId() != scan->GetId())
        xDocument::GetInputMode()->SetTool(xSetTeethMarkersWidget::Kind, ToolFor(scan), TToolLayer::Default, true,
                                           nullptr, true);
    if (waiting && teeth::IsUpper(waiting) != (Jaw() == xDocument::Maxilla)) waiting = 0;
    std::vector<int> marked;
    xSetTeethMarkersWidget::Markers markers;
    for (const auto& [tooth, place] : design.markers) marked.push_back(tooth), markers.emplace_back(tooth, place);
    m_chart->SetPresent(marked);
    m_chart->SetSelection(waiting ? std::vector{waiting} : std::vector<int>());
    lblHelp->setText(
        waiting
            ? tr("Click on the scan where the middle of the top of tooth %1 is or is to be.").arg(ToothText(waiting))
            : tr("Click on Tooth Marker to add a Marker"));
    if (!Tool()) return;
    Tool()->SetUp(design.up);
    Tool()->SetMarkers(std::move(markers), waiting);
    m_preview.Ask(
        [design](Job& job) {
            SetupDesign stood = design;
            std::vector<MeshPtr> teeth;
            if (stood.markers.empty() || !StandMarked(stood, job)) return teeth;
            for (const auto& [part, mesh] : stood.meshes)
                if (part.first == Body && !design.Mesh(Planned, part.second)) teeth.push_back(mesh);
            return teeth;
        },
        [this](const std::vector<MeshPtr>& teeth) {
            std::vector<xPolyData*> meshes;
            for (const MeshPtr& tooth : teeth) meshes.push_back(tooth.get());
            if (Tool()) Tool()->SetPreview(meshes);
        });
    Tool()->Keep = [this](const xSetTeethMarkersWidget::Markers& set, const QString& step) {
        std::vector<ToothMarker> kept;
        for (const auto& [tooth, place] : set) kept.push_back({tooth, place});
        waiting = 0;
        Change(step, SetMarkers(Jaw(), kept));
        Follow();
    };
}
