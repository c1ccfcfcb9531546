/*
 * Builds the page for connectors and turns its buttons into changes of the design, while the tool
 * in the view takes care of placing and moving by hand. A new connector goes from Choose, which
 * centers its halves, to Place, where the tool waits for a spot, and from there to Apply. Changes
 * run through Apply or TurnTo, and both end in Follow, which rebuilds the list, the handles and
 * the button states from a fresh copy of the design. The tool is looked up anew for each use,
 * since there may be none.
 */
#include "VexelView/cad/sandbox/ConnectorsPanel.h"

#include <vtkTransform.h>

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelView/cad/libraries/PartCatalogue.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

using namespace ConnectorsWorkflow;

namespace {

xConnectorsWidget* Tool() {
    return FindStepTool<xConnectorsWidget>();
}

/// Both halves as they are seen from a place.
NewConnector SeenFrom(const ml::frame& place, xPolyData& lower, xPolyData& upper) {
    const auto in = [&](xPolyData& mesh) {
        // The points are rewritten in a deep copy, so the meshes of the standing connector or the
        // library part keep their coordinates.
        MeshPtr own(MakePolyData());
        own->DeepCopy(&mesh);
        for (ml::vec3f& p : own->Points()) p = ml::vec3f(place.In(p));
        return own;
    };
    return {in(lower), in(upper)};
}

// This is the center of the bounding box, not the mean of the points: a mesh from x = 0 to x = 10
// gives 5, however densely one end is meshed.
ml::vec3d MiddleOf(std::initializer_list<xPolyData*> meshes) {
    ml::box3d box;
    for (xPolyData* const mesh : meshes)
        for (const ml::vec3f& p : mesh->Points()) box.add(ml::vec3d(p));
    return box.center();
}

}  // namespace

SandboxConnectorsPanel::SandboxConnectorsPanel(Reconstruction<ConnectorsDesign>& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_list = Named(new QListWidget, "lstItemList"));
    m_list->setMaximumHeight(adjustHeight(120));
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xConnectorsWidget::Kind});
    column->addWidget(controls);
    column->addStretch();
    auto* const tool = StartStepTool<xConnectorsWidget>(workflow.Find({Body, 1}));
    // Without a tool there is nothing to bind the buttons to, and the list stays empty.
    if (!tool) return;
    const auto bind = [this](params::Button& button, const std::function<void()>& act) {
        // The act is dispatched rather than run inside the callback, since it may open a dialog or
        // change the very button that was pressed.
        button.InvokeCallback = [this, act] { dispatch(act); };
    };
    xConnectorsParams& buttons = tool->GetButtons();
    bind(buttons.AddConnector, [this] {
        if (Tool() && Tool()->IsPlacing()) return Follow();  // pressed again: rather not
        if (const auto chosen = Choose()) Place(*chosen);
    });
    bind(buttons.DuplicateLastConnector, [this] { Duplicate(); });
    bind(buttons.ChangeSelectedConnector, [this] { ChangeSelected(); });
    bind(buttons.RemoveLastConnector, [this] {
        if (const auto all = Design().connectors; !all.empty()) Apply(tr("Remove Last"), Remove({all.back().number}));
    });
    bind(buttons.RemoveSelectedConnector, [this] {
        // Selected points into this copy, so it needs a name that lives as long as the pointer is
        // used.
        const ConnectorsDesign design = Design();
        if (const auto* const one = Selected(design)) Apply(tr("Remove"), Remove({one->number}));
    });
    bind(buttons.RemoveAllConnectors, [this] {
        // The numbers are gathered first so that a single change removes them all.
        std::vector<int> all;
        for (const PlacedConnector& one : Design().connectors) all.push_back(one.number);
        Apply(tr("Remove All"), Remove(all));
    });
    bind(tool->GetAlignment().ToPatientsZAxis, [this] {
        if (Tool() && Tool()->GetAlignment().ToPatientsZAxis.State) return Follow();  // pressed again: as it is now
        // TurnTo ends in Follow, which hides the arrow and resets the button, so ShowAxis has to
        // come after it.
        TurnTo({0, 0, 1}, tr("To Patient's Z Axis"));
        ShowAxis();
    });
    bind(tool->GetAlignment().FromView, [this] { TurnTo(ml::vec3d(TowardsViewer()), tr("From View")); });
    Follow();
}

SandboxConnectorsPanel::~SandboxConnectorsPanel() {
    EndStepTool<xConnectorsWidget>();
}

PlacingTool::Parts SandboxConnectorsPanel::PartsOf(int number) const {
    PlacingTool::Parts parts;
    // The lower half comes first, and AxisOf relies on the front part when it reads the transform.
    // A half that isn't found is left out.
    for (const Role& role : {Lower, Upper})
        if (xMeshLabel* const part = m_workflow.Find({role, number})) parts.push_back(part);
    return parts;
}

ml::vec3d SandboxConnectorsPanel::AxisOf(const PlacedConnector& connector) const {
    const PlacingTool::Parts parts = PartsOf(connector.number);
    ml::vec3d axis(connector.axis);
    // The design keeps the axis as it was when stored; the part's transform brings in what was
    // moved since. TransformVector ignores the translation, and normalizing afterwards takes out
    // any scale.
    if (!parts.empty()) parts.front()->GetTransform()->TransformVector(axis.data(), axis.data());
    return normalized(axis);
}

ml::frame SandboxConnectorsPanel::PlaceOf(const PlacedConnector& connector) const {
    const ConnectorsDesign design = Design();
    xPolyData *const lower = design.Mesh(Lower, connector.number), *const upper = design.Mesh(Upper, connector.number);
    // If either mesh is absent the origin falls back to a default vector, though the axis still
    // holds.
    return ml::frame::upright(lower && upper ? MiddleOf({lower, upper}) : ml::vec3d(), AxisOf(connector));
}

std::optional<NewConnector> SandboxConnectorsPanel::Choose() {
    const auto part = ChoosePart(parts::Connectors, {}, {}, window());
    if (!part) return {};
    const auto bodies = parts::Load(*part);
    if (!Succeeded(bodies, QObject::tr(parts::Connectors.title))) return {};
    NewConnector chosen;
    for (const parts::Body& body : *bodies) {
        if (QString(body.role->name) == "Mandible") chosen.lower = body.mesh;
        if (QString(body.role->name) == "Maxilla") chosen.upper = body.mesh;
    }
    if (!chosen.lower || !chosen.upper) return {};
    // The axes are those of the world, so the halves are only shifted, not turned, until their
    // common middle lies at the origin. Both use the same middle and thereby keep their fit.
    chosen = SeenFrom({MiddleOf({chosen.lower.get(), chosen.upper.get()}), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                      *chosen.lower, *chosen.upper);
    // SeenFrom fills in the two meshes only, so the scaling must be set on its result.
    chosen.scaling = part->scaling;
    return chosen;
}

const PlacedConnector* SandboxConnectorsPanel::Selected(const ConnectorsDesign& design) const {
    // Follow adds one row for each connector in the order of the design, which lets the row serve
    // as an index. With nothing selected the row is -1 and the result is null.
    const int row = m_list->currentRow();
    return row >= 0 && row < static_cast<int>(design.connectors.size()) ? &design.connectors[row] : nullptr;
}

/// Along the one before it.
void SandboxConnectorsPanel::Place(const NewConnector& connector) {
    // Nothing is added to the design yet; that happens once the tool reports a place.
    auto* const tool = Tool();
    if (!tool) return;
    const auto before = Design().connectors;
    std::vector<vtkActor*> bodies;
    for (const int number : {1, 2})
        if (xMeshLabel* const body = m_workflow.Find({Body, number})) bodies.push_back(body->GetActor());
    tool->Place({connector.lower, connector.upper}, bodies,
                before.empty() ? ml::vec3d(0, 0, 1) : AxisOf(before.back()));
    // The callback outlives this call and therefore holds its own copy of the connector. Apply is
    // dispatched because it leads to EndPlacing, which would otherwise cut into the tool while it
    // is still reporting the place.
    tool->Placed = [this, connector](const ml::frame& place) {
        dispatch([=, this] { Apply(tr("Add Connector"), Add(connector, place)); });
    };
}

void SandboxConnectorsPanel::Duplicate() {
    const ConnectorsDesign design = Design();
    if (design.connectors.empty()) return;
    const PlacedConnector& last = design.connectors.back();
    xPolyData *const lower = design.Mesh(Lower, last.number), *const upper = design.Mesh(Upper, last.number);
    if (!lower || !upper) return;
    // Seen from its own place, the last connector is upright again whatever its tilt, so the tool
    // can place the copy like one from the library.
    NewConnector copy = SeenFrom(PlaceOf(last), *lower, *upper);
    copy.scaling = last.scaling;
    Place(copy);
}

void SandboxConnectorsPanel::ChangeSelected() {
    const ConnectorsDesign design = Design();
    const PlacedConnector* const one = Selected(design);
    if (!one) return;
    // The new part takes over the middle and axis of the old one, as well as its number.
    if (const auto chosen = Choose()) Apply(tr("Replace"), Replace(one->number, *chosen, PlaceOf(*one)));
}

void SandboxConnectorsPanel::TurnTo(const ml::vec3d& way, const QString& what) {
    {
        // One undo step covers all connectors, and the inner block closes it before Follow runs.
        // Each connector is turned from its own axis, so they end up parallel even if they started
        // out differently.
        const xUndoStep step(xDocument::GetUndoManager().get(), what);
        for (const PlacedConnector& one : Design().connectors) TurnTogether(PartsOf(one.number), AxisOf(one), way);
    }
    Follow();
}

void SandboxConnectorsPanel::ShowAxis() {
    const auto connectors = Design().connectors;
    auto* const tool = Tool();
    if (!tool || connectors.empty()) return;
    ml::vec3d middle;
    // Dividing each origin by the count sums up to their mean: two at x = 0 and x = 10 add 0 and
    // 5, which puts the arrow at 5.
    for (const PlacedConnector& one : connectors)
        middle += PlaceOf(one).origin / static_cast<double>(connectors.size());
    tool->SetStanding({});
    // The first axis can speak for all, because ShowAxis is called right after TurnTo has made
    // them equal.
    tool->GetAxis().Show({{0, middle, AxisOf(connectors.front()), {}}});
    tool->GetAxis().Turned = [this](const std::vector<ArrowHandles::Arrow>& turned) {
        // The direction is copied out, since the dispatched work runs when the list of arrows may
        // be gone.
        dispatch([this, way = turned.front().out] {
            TurnTo(way, tr("Align Connectors"));
            ShowAxis();
        });
    };
    tool->GetAlignment().SetToPatientsZAxisState(true);
}

void SandboxConnectorsPanel::Apply(const QString& what, const Act<ConnectorsDesign>& act) {
    if (Tool()) Tool()->SetStanding({});  // their objects may go
    // Follow runs after a failed change too; it brings back the handles that were taken away
    // above.
    Succeeded(m_workflow.Change(what, {act}), what);
    Follow();
}

void SandboxConnectorsPanel::Follow() {
    const ConnectorsDesign design = Design();
    // The row is read before clear(), which drops the selection.
    const int row = m_list->currentRow();
    m_list->clear();
    std::vector<PlacingTool::Parts> standing;
    for (const PlacedConnector& one : design.connectors) {
        m_list->addItem(tr("Connector %1").arg(one.number));
        if (auto parts = PartsOf(one.number); !parts.empty()) standing.push_back(std::move(parts));
    }
    const int last = m_list->count() - 1;
    // With the third of three removed, row 2 becomes min(2, 1) = 1. An emptied list gives -1 and
    // selects nothing, and a first filling selects the last connector.
    m_list->setCurrentRow(row < 0 ? last : std::min(row, last));
    auto* const tool = Tool();
    if (!tool) return;
    // A single connector with scaling 0 rules out scaling for all of them; an empty design allows
    // it.
    tool->SetScaling(std::ranges::all_of(design.connectors, [](const auto& one) { return one.scaling != 0; }));
    // Any refresh gives up a placing still under way, which is how a second press on the add
    // button cancels it.
    tool->EndPlacing();
    tool->SetStanding(standing);
    tool->GetAxis().Show({});
    tool->GetAlignment().SetToPatientsZAxisState(false);
    const bool any = !standing.empty();
    xConnectorsParams& buttons = tool->GetButtons();
    buttons.SetDuplicateLastConnectorEnable(any);
    buttons.SetChangeSelectedConnectorEnable(any);
    buttons.SetRemoveLastConnectorEnable(any);
    buttons.SetRemoveSelectedConnectorEnable(any);
    buttons.SetRemoveAllConnectorsEnable(any);
    tool->GetAlignment().SetToPatientsZAxisEnable(any);
    tool->GetAlignment().SetFromViewEnable(any);
}
