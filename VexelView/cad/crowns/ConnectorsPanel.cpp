/*
 * Shows the connectors between neighbouring crowns and turns what the user sets into acts on the
 * design. Each joint is stored under its first tooth and names the second as `next`, and the
 * methods look connectors up by that first tooth. Parameters, switches and the drag tool all end
 * in Change, while Follow carries the design back into the body colours, the switch texts and the
 * tool. Follow also starts the tool, so the methods that draw into it need it to have run first.
 * The contour dialog works through callbacks of its own, which do without the panel.
 */
#include "VexelView/cad/crowns/ConnectorsPanel.h"

#include <vtkColorTransferFunction.h>

#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelView/cad/crowns/TCrownBridgeConnectorsEditWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

using namespace CrownWorkflow;

namespace {

/// Red for what is just thick enough, over yellow and green to blue; thinner ones stand out.
vtkSmartPointer<vtkColorTransferFunction> AreaColors(double low, double high) {
    // Four equal steps lie between the two areas. With 5 and 6 mm² a step is 0.25: red at 5,
    // orange at 5.25, yellow at 5.5, green at 5.75 and blue from 6 on. Anything below 5 is
    // magenta, which does not occur within the scale.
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

/// That looks at the neighbour.
QString SideOf(int tooth, int neighbour) {
    // The tens digit is the quadrant, and the units count away from the midline. 11 beside 21
    // differ in quadrant, so both look mesially; 12 towards 11 is mesial since 2 > 1, and 11
    // towards 12 is distal.
    const bool mesial = tooth / 10 != neighbour / 10 || tooth % 10 > neighbour % 10;
    return ToothText(tooth) + ": " + (mesial ? QObject::tr("Mesial Section") : QObject::tr("Distal Section"));
}

// Rounded for display only: 4.96 reads as 5.0, yet it still counts as thinner than a minimal area
// of 5.
QString AreaText(const Joint& joint) {
    return QObject::tr("%1 mm²").arg(joint.section, 0, 'f', 1);
}

}  // namespace

// The `true` makes the base class offer every restored tooth of the step, pontics included,
// because connectors join those too.
ConnectorsPanel::ConnectorsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent, true) {
    const CrownDesign design = Design();
    // Both areas are filled in before their ChangedCallback is set further down, so opening the
    // panel does not record a change.
    m_params.SetMinimalAreaEmit(design.minimalArea, false);
    m_params.SetCurrentAreaEmit(design.currentArea, false);
    m_params.ApplyCrossSection.InvokeCallback = [this] { dispatch([this] { Apply({}); }); };
    m_params.ApplyToSelected.InvokeCallback = [this] {
        dispatch([this] {
            // 0 means that the tooth has no connector. It must not reach Apply, where a given
            // value stands for one particular connector.
            if (const int connector = Selected(Design())) Apply(connector);
        });
    };
    m_params.EditConnectors.InvokeCallback = [this] { dispatch([this] { Edit(); }); };
    LoadShapes();
    // The act takes both areas as a pair, so either field sends the two current values and the
    // callback's own arguments are ignored.
    const auto areas = [this](float, float) {
        dispatch([this] {
            Change(tr("Minimal Area"), {SetConnectorAreas(m_params.MinimalArea.Value, m_params.CurrentArea.Value)});
        });
    };
    m_params.MinimalArea.ChangedCallback = areas;
    m_params.CurrentArea.ChangedCallback = areas;
    AddControls(m_params);

    page::Text(m_items, "lblConnectors", tr("Enable/Disable Connector"));
    // The switches are made once, for the joints that exist now. ShowAreas later updates these and
    // skips a joint without one.
    for (const CrownDesign& one : m_workflow.Take())
        for (const auto& [tooth, joint] : one.joints) {
            const QString name = TeethName({tooth, joint.next});
            auto* const box = m_switches[tooth] = Named(new QCheckBox, ("chkConnector" + name).toUtf8().constData());
            m_items->addWidget(box);
            // `clicked` comes only from the user. `toggled` would also fire on the setChecked in
            // ShowAreas and send the design's own state back as a change.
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

// The tool can outlive the panel, and its Keep holds `this`, so it is emptied here.
ConnectorsPanel::~ConnectorsPanel() {
    m_workflow.UnregisterLambda(this);
    if (Tool()) Tool()->Keep = {};
}

xCrownBridgeConnectorsWidget* ConnectorsPanel::Tool() const {
    return FindStepTool<xCrownBridgeConnectorsWidget>();
}

/// Whether its connectors are thick enough.
bool ConnectorsPanel::IsDone(const CrownDesign& design, int tooth) const {
    // A connector counts for both of its teeth. Disabled ones are passed over, and a tooth without
    // connectors is done. With a minimal area of 5, a section of 4.8 between 12 and 11 leaves both
    // teeth undone.
    return std::ranges::all_of(design.joints, [&](const auto& one) {
        const auto& [first, joint] = one;
        return (first != tooth && joint.next != tooth) || !joint.enabled || joint.section >= design.minimalArea;
    });
}

int ConnectorsPanel::Selected(const CrownDesign& design) const {
    // With joints stored under 12 (next 11) and 11 (next 21), tooth 11 gives its own entry, 11,
    // although it is also the `next` of 12. Tooth 21 has no entry and is found as the `next` of
    // 11, so it gives 11 as well.
    if (design.joints.count(Tooth())) return Tooth();
    for (const auto& [tooth, joint] : design.joints)
        if (joint.next == Tooth()) return tooth;
    return 0;
}

void ConnectorsPanel::ShowSize() {
    const CrownDesign design = Design();
    // Without a connector the key is 0, which no joint has, and the fields keep what they show.
    const auto joint = design.joints.find(Selected(design));
    if (joint == design.joints.end()) return;
    const auto& known = m_shapes.GetCrossSections();
    const auto entry = std::ranges::find(known, joint->second.sectionName, &xCrossSectionsDatabase::Entry::name);
    // A section name that is not in the database selects the first shape.
    m_params.SetShapeSelectedEmit(entry == known.end() ? 0 : static_cast<int>(entry - known.begin()), true);
    m_params.SetWidthEmit(joint->second.shape.width, true);
    m_params.SetHeightEmit(joint->second.shape.height, true);
}

void ConnectorsPanel::LoadShapes() {
    std::vector<int> items;
    std::vector<QString> names;
    // The item numbers are positions in GetCrossSections. ShowSize, DrawShape and Apply index with
    // them directly, so the order here must stay that of the database. If loading fails, the list
    // stays empty and both shape fields are hidden.
    if (Succeeded(m_shapes.LoadDatabase(), tr("Connector Shape")))
        for (const auto& entry : m_shapes.GetCrossSections()) {
            items.push_back(static_cast<int>(items.size()));
            names.push_back(tr(entry.name.toUtf8()));
        }
    m_params.SetShapeVisible(!items.empty());
    m_params.SetShapePreviewImageVisible(!items.empty());
    m_params.SetShapeItems(std::move(items), std::move(names));
    m_params.Shape.ChangedCallback = [this](int, int) { emit m_params.NotifyShapePreviewImageImageModified(); };
    m_params.ShapePreviewImage.ImageFunction = [this](int width, int height) { return DrawShape(width, height); };
}

QImage ConnectorsPanel::DrawShape(int width, int height) const {
    // The cast turns a negative selection into a huge number, so the one comparison below covers
    // that as well as an empty database.
    const auto place = static_cast<std::size_t>(m_params.Shape.Selected);
    const auto& known = m_shapes.GetCrossSections();
    return place < known.size()
               ? known[place].thumbnail.scaled(width, height, Qt::KeepAspectRatio, Qt::SmoothTransformation)
               : QImage();
}

void ConnectorsPanel::Apply(std::optional<int> connector) {
    // Name and shape start out empty and stay so if no shape is selected; then only width and
    // height are applied.
    CrossSection section{{}, {}, m_params.Width.Value, m_params.Height.Value};
    const auto place = static_cast<std::size_t>(m_params.Shape.Selected);
    if (place < m_shapes.GetCrossSections().size()) {
        section.name = m_shapes.GetCrossSections()[place].name;
        const auto drawn = m_shapes.GetCrossSection(section.name);
        if (!Succeeded(drawn, tr("Apply Cross Section"))) return;
        // A circle or an unrotated ellipse is fully given by width and height, so its shape stays
        // empty. Others, a rotated ellipse among them, need their outline.
        const bool isRound = drawn->shape == TCrossSectionShape::Circle ||
                             (drawn->shape == TCrossSectionShape::Ellipse && drawn->rotation == 0);
        if (!isRound) section.shape = bridges::ShapeOf(drawn->GetOutline());
    }
    Change(tr("Apply Cross Section"), {ApplyCrossSection(section, connector)});
}

void ConnectorsPanel::Edit() {
    TCrownBridgeConnectorsEditWidget::Source source;
    // Takes the workflow and the jaw but not `this`, as the callbacks below must go on working if
    // the panel is deleted while the dialog is open. Each call fetches the design anew and so sees
    // the edits made in the meantime.
    const auto take = [&workflow = m_workflow, jaw = Jaw()] { return workflow.TakeJaw(jaw); };
    for (const auto& [tooth, joint] : Design().joints)
        if (joint.enabled) source.connectors.push_back(tooth);
    // The map yields teeth by number; the dialog gets them in the order of teeth::OrderOf.
    std::ranges::sort(source.connectors, {}, teeth::OrderOf);
    if (source.connectors.empty()) return;
    source.name = [take](int tooth) {
        const Joint joint = take().joints.at(tooth);
        return TeethName({tooth, joint.next}) + ": " + AreaText(joint);
    };
    source.look = [take](int tooth) -> std::optional<ConnectorScene> {
        const CrownDesign design = take();
        const Joint& joint = design.joints.at(tooth);
        ConnectorScene scene;
        scene.shape = joint.shape;
        scene.sides = {SideOf(tooth, joint.next), SideOf(joint.next, tooth)};
        scene.crowns = {design.meshes.at({Whole, tooth}), design.meshes.at({Whole, joint.next})};
        // Bottoms are optional: a tooth without one, such as a pontic may be, adds nothing to the
        // list.
        std::vector<xPolyData*> insides;
        for (const int one : {tooth, joint.next})
            if (xPolyData* const inside = design.Mesh(Bottom, one)) insides.push_back(inside);
        auto made = bridges::MakeConnector(joint.shape, scene.crowns[0].get(), scene.crowns[1].get(), insides);
        // An empty answer tells the dialog that no connector can be built from this shape.
        if (!made) return {};
        scene.contours = std::move(made->contours);
        scene.body = design.Shared(ConnectorBody, tooth);
        if (xPolyData* const scan = design.Mesh(Roles::Model))
            scene.outwards = ml::vec3d(joint.shape.points[1]) - ml::vec3d(scan->GetCenter());
        return scene;
    };
    source.change = [&workflow = m_workflow](int tooth, const bridges::Connector& shape) {
        const QString what = tr("Edit Contours");
        Succeeded(workflow.Change(what, {SetConnector(tooth, shape)}), what);
    };
    const QPointer<QWidget> shown(this);  // an undo there makes this panel anew
    // The parent is the window and not the panel, since a panel deleted during exec would take the
    // dialog on the stack with it.
    TCrownBridgeConnectorsEditWidget(source, Selected(Design()), window()).exec();
    if (shown) ShowTeeth();
}

void ConnectorsPanel::Enable(int tooth, bool enable) {
    Change(tr("Enable/Disable Connector"), {EnableConnector(tooth, enable)});
    // Runs even if the change failed: the click has already flipped the box, and ShowAreas sets it
    // back to what the design says.
    Follow();
}

void ConnectorsPanel::ShowAreas() {
    for (const CrownDesign& design : m_workflow.Take()) {
        // Each jaw's design has its own pair of areas, so the same thickness may be coloured
        // differently in the two jaws.
        const auto colors = AreaColors(design.minimalArea, design.currentArea);
        for (const auto& [tooth, joint] : design.joints) {
            if (xMeshLabel* const body = m_workflow.Find({ConnectorBody, tooth}))
                body->ShowValues(bridges::SectionsAlong(joint.shape, body->GetMesh()), colors);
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

// Needs a running tool, which Follow checks before it calls this. The curves are computed only for
// enabled joints already marked as colliding, and the list is handed over even when it is empty.
void ConnectorsPanel::ShowCollisions(const CrownDesign& design) {
    std::vector<xPolyDataPtr> curves;
    for (const auto& [tooth, joint] : design.joints) {
        if (!joint.colliding || !joint.enabled) continue;
        xPolyDataPtr curve = MakePolyData();
        if (xMeshLibrary::IntersectionCurve(design.Mesh(Whole, tooth), design.Mesh(Whole, joint.next), curve.get()))
            curves.push_back(std::move(curve));
    }
    Tool()->SetCollisions(curves);
}

void ConnectorsPanel::Follow() {
    ShowAreas();
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    // The tool is started on the jaw's scan when it is first needed. Without a scan there is none,
    // and only the colours and switches are brought up to date.
    if (!Tool() && scan) StartStepTool<xCrownBridgeConnectorsWidget>(scan);
    if (!Tool()) return;
    const CrownDesign design = Design();
    std::vector<xCrownBridgeConnectorsWidget::Held> held;
    for (const auto& [tooth, joint] : design.joints) {
        if (!joint.enabled) continue;
        // A crown that is not in the scene gives a null actor.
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
    std::vector<ToolLabels::Label> names;
    for (const int tooth : design.Restored())
        if (xPolyData* const crown = design.Mesh(Whole, tooth))
            names.push_back({ToothText(tooth), ml::vec3d(crown->GetPointsCenter())});
    Tool()->SetConnectors(std::move(held), std::move(names));
    ShowCollisions(design);
    // After a failed change the tool still holds the dragged shape, so Follow gives it the
    // design's shape again.
    Tool()->Keep = [this](int tooth, const bridges::Connector& shape) {
        if (!Change(tr("Update Connector"), {SetConnector(tooth, shape)})) Follow();
    };
}
