#include "VexelView/cad/crowns/ConnectorsPanel.h"

#include <vtkColorTransferFunction.h>

#include <QCheckBox>
#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

using namespace CrownWorkflow;

namespace {

/// Red for what is just thick enough, over yellow and green to blue; thinner ones stand out.
vtkSmartPointer<vtkColorTransferFunction> AreaColors(double low, double high) {
    const auto colors = vtkSmartPointer<vtkColorTransferFunction>::New();
    const double step = (high - low) / 4;
    colors->AddRGBPoint(low, 1, 0, 0);
    colors->AddRGBPoint(low + step, 1, 0.5, 0);
    colors->AddRGBPoint(low + 2 * step, 1, 1, 0);
    colors->AddRGBPoint(low + 3 * step, 48 / 255., 198 / 255., 12 / 255.);
    colors->AddRGBPoint(high, 1 / 255., 100 / 255., 204 / 255.);
    colors->SetBelowRangeColor(1, 0, 1);
    colors->SetAboveRangeColor(1 / 255., 100 / 255., 204 / 255.);
    colors->UseBelowRangeColorOn();
    colors->UseAboveRangeColorOn();
    return colors;
}

QString AreaText(const Joint& joint) {
    return QObject::tr("%1 mm²").arg(joint.section, 0, 'f', 1);
}

}  // namespace

ConnectorsPanel::ConnectorsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent, true) {
    const CrownDesign design = Design();
    m_params.SetMinimalAreaEmit(design.minimalArea, false);
    m_params.SetCurrentAreaEmit(design.currentArea, false);
    m_params.ApplyCrossSection.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Apply Cross Section"), {ApplyCrossSection(m_params.Width.Value, m_params.Height.Value)});
        });
    };
    m_params.ApplyToSelected.InvokeCallback = [this] {
        dispatch([this] {
            const CrownDesign now = Design();
            const auto joint = now.joints.find(Selected(now));
            if (joint == now.joints.end()) return;
            bridges::Connector shape = joint->second.shape;
            shape.width = m_params.Width.Value;
            shape.height = m_params.Height.Value;
            Change(tr("Apply Cross Section"), {SetConnector(joint->first, shape)});
        });
    };
    const auto areas = [this](float, float) {
        dispatch([this] {
            Change(tr("Minimal Area"), {SetConnectorAreas(m_params.MinimalArea.Value, m_params.CurrentArea.Value)});
        });
    };
    m_params.MinimalArea.ChangedCallback = areas;
    m_params.CurrentArea.ChangedCallback = areas;
    AddControls(m_params);

    page::Text(m_items, "lblConnectors", tr("Enable/Disable Connector"));
    for (const CrownDesign& one : m_workflow.Take())
        for (const auto& [tooth, joint] : one.joints) {
            const QString name = TeethName({tooth, joint.next});
            auto* const box = m_switches[tooth] = Named(new QCheckBox, ("chkConnector" + name).toUtf8().constData());
            m_items->addWidget(box);
            connect(
                box, &QCheckBox::clicked, this, [this, tooth = tooth](bool on) { Enable(tooth, on); },
                Qt::QueuedConnection);
        }
    for (const CrownDesign& one : m_workflow.Take())
        if (!one.remarks.isEmpty()) page::Text(m_items, "lblRemarks", one.remarks)->setWordWrap(true);
    m_items->addStretch();
    ShowSize();
    Follow();
    ShowTeeth();
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
}

ConnectorsPanel::~ConnectorsPanel() {
    m_workflow.UnregisterLambda(this);
    if (Tool()) Tool()->Keep = {};
}

xCrownBridgeConnectorsWidget* ConnectorsPanel::Tool() const {
    return dynamic_cast<xCrownBridgeConnectorsWidget*>(xDocument::GetInputMode()->GetToolWidget());
}

/// Whether its connectors are thick enough.
bool ConnectorsPanel::IsDone(const CrownDesign& design, int tooth) const {
    return std::ranges::all_of(design.joints, [&](const auto& one) {
        const auto& [first, joint] = one;
        return (first != tooth && joint.next != tooth) || !joint.enabled || joint.section >= design.minimalArea;
    });
}

int ConnectorsPanel::Selected(const CrownDesign& design) const {
    if (design.joints.count(Tooth())) return Tooth();
    for (const auto& [tooth, joint] : design.joints)
        if (joint.next == Tooth()) return tooth;
    return 0;
}

void ConnectorsPanel::ShowSize() {
    const CrownDesign design = Design();
    const auto joint = design.joints.find(Selected(design));
    if (joint == design.joints.end()) return;
    m_params.SetWidthEmit(joint->second.shape.width, true);
    m_params.SetHeightEmit(joint->second.shape.height, true);
}

void ConnectorsPanel::Enable(int tooth, bool enable) {
    Change(tr("Enable/Disable Connector"), {EnableConnector(tooth, enable)});
    Follow();
}

void ConnectorsPanel::ShowAreas() {
    for (const CrownDesign& design : m_workflow.Take()) {
        const auto colors = AreaColors(design.minimalArea, design.currentArea);
        for (const auto& [tooth, joint] : design.joints) {
            if (xMeshLabel* const body = m_workflow.Find({ConnectorBody, tooth}))
                body->ShowValues(std::vector<float>(body->GetMesh()->GetNumberOfPoints(), joint.section), colors);
            const auto box = m_switches.find(tooth);
            if (box == m_switches.end()) continue;
            QString text = TeethName({tooth, joint.next});
            if (joint.colliding) text += " (" + tr("Colliding") + ')';
            if (joint.enabled) text += ": " + AreaText(joint);
            box->second->setText(text);
            box->second->setChecked(joint.enabled);
        }
    }
}

void ConnectorsPanel::Follow() {
    ShowAreas();
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (!Tool() && scan)
        xDocument::GetInputMode()->SetTool(xCrownBridgeConnectorsWidget::Kind, ToolFor(scan), TToolLayer::Default, true,
                                           nullptr, true);
    if (!Tool()) return;
    const CrownDesign design = Design();
    std::vector<xCrownBridgeConnectorsWidget::Held> held;
    for (const auto& [tooth, joint] : design.joints) {
        if (!joint.enabled) continue;
        const auto actor = [&](int one) -> vtkActor* {
            const xMeshLabel* const crown = m_workflow.Find({Whole, one});
            return crown ? crown->GetActor() : nullptr;
        };
        held.push_back({tooth,
                        joint.shape,
                        {actor(tooth), actor(joint.next)},
                        AreaText(joint),
                        joint.section < design.minimalArea});
    }
    Tool()->SetConnectors(std::move(held));
    Tool()->Keep = [this](int tooth, const bridges::Connector& shape) {
        if (!Change(tr("Update Connector"), {SetConnector(tooth, shape)})) Follow();
    };
}
