/*
 * Keeps the cones of the design, the list of their names and the mouse tool in step. An edit of
 * cones copies them from the design, alters the copy and hands it to Apply, which sets all of them
 * in one change and then calls Follow. A row of the list is an index into the design's cones,
 * while a cone's number finds its object in the scene. The tool reports through callbacks, and
 * what it puts down reaches the design by dispatch.
 */
#include "VexelView/cad/stackedguides/ConesPanel.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginConnectingConesWidget.h"
#include "VexelView/cad/stackedguides/PlacedList.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

using namespace StackedGuideWorkflow;
using ConesTool = xVadoraPluginConnectingConesWidget;

ConesPanel::ConesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    // Follow runs even if the change failed, since adding cones depends on whether a prosthesis is
    // there now.
    m_items->addWidget(ChooseProsthesis(Design(), [this](const MeshPtr& prosthesis) {
        const bool isTaken = Change(tr("Select Prosthesis"), {SetProsthesis(prosthesis)});
        Follow();
        return isTaken;
    }));
    m_list = new PlacedList("lstConnectingCones", *m_items);
    const auto bind = [this](params::Button& button, const std::function<void()>& act) {
        button.InvokeCallback = [this, act] { dispatch(act); };
    };
    // The tool may not be running, for instance after sculpting, so it is started on demand. If
    // that fails the press does nothing.
    bind(m_params.AddConnectingCone, [this] {
        if (!FindStepTool<ConesTool>()) StartTool();
        auto* const tool = FindStepTool<ConesTool>();
        if (!tool) return;
        // A second press while a cone hangs on the mouse gives it up. Row -1 stands for a new
        // cone.
        tool->IsPlacing() ? tool->EndPlacing() : Place(*tool, -1);
    });
    bind(m_params.RemoveLastConnectingCone, [this] {
        auto cones = Design().cones;
        if (!cones.empty()) cones.pop_back();
        Apply(tr("Remove Last Connecting Cone"), cones);
    });
    bind(m_params.ApplyToAll, [this] { Resize(true); });
    bind(m_params.RemoveAllConnectingCones, [this] { Apply(tr("Remove All Connecting Cones"), {}); });
    bind(m_params.RemoveSelectedConnectingCone, [this] {
        auto cones = Design().cones;
        // Without a selection the row is -1 and the cones stay as they are.
        if (const int row = m_list->currentRow(); row >= 0) cones.erase(cones.begin() + row);
        Apply(tr("Remove Connecting Cone"), cones);
    });
    // The three fields resize the selected cone alone; "Apply To All" passes true to reach the
    // others.
    for (auto* const number : {&m_params.TopRadius, &m_params.BottomRadius, &m_params.Height})
        number->ChangedCallback = [this](float, float) { dispatch([this] { Resize(false); }); };
    m_params.SetConesToleranceEmit(Design().conesTolerance, false);
    m_params.ConesTolerance.ChangedCallback = [this](float now, float) {
        const Act<StackedGuideDesign> take = [now](StackedGuideDesign& design, Job&) -> Status {
            design.conesTolerance = now;
            return {};
        };
        dispatch([this, take] { Change(tr("Cones Tolerance"), {take}); });
    };
    connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) {
        const auto cones = Design().cones;
        // Qt reports row -1 when the list is emptied, and the list may not match the design while
        // it is being refilled.
        if (row < 0 || row >= static_cast<int>(cones.size())) return;
        MarkChosen(Cone, cones[row].number);
        // Set without emitting, so that selecting a cone doesn't start Resize.
        m_params.SetTopRadiusEmit(cones[row].sizes.TopRadius, false);
        m_params.SetBottomRadiusEmit(cones[row].sizes.BottomRadius, false);
        m_params.SetHeightEmit(cones[row].sizes.Height, false);
    });
    AddControls(m_params);
    page::Text(m_items, "lblHint", tr("Drag a cone to move it."));
    m_items->addStretch();
    // The tool must be there before Follow, which hands it the standing cones.
    StartTool();
    Follow();
}

ConesPanel::~ConesPanel() {
    // The tool's callbacks capture this panel, so it has to end first.
    EndStepTool<ConesTool>();
    // Cones are numbered from 1, so 0 matches none and clears the mark.
    MarkChosen(Cone, 0);
    for (QWidget* const controls : m_controls) delete controls;
}

// Moves a place along the reduction plane's normal until its height above that plane is
// levels.Carrier. With the normal (0,0,1), the origin at zero and Carrier 5, the place (2,3,9) has
// height 9, goes down by 4 and becomes (2,3,5).
static ml::vec3d OnCarrier(const stacked::GuideLevels& levels, const ml::vec3d& place) {
    const ml::vec3d& up = levels.Reduction.z;
    return place - up * (dot(place - levels.Reduction.origin, up) - levels.Carrier);
}

void ConesPanel::StartTool() {
    auto* const tool = StartStepTool<ConesTool>(Find(Carrier));
    if (!tool) return;
    tool->Chosen = [this](int row) { m_list->setCurrentRow(row); };
    // The distance between the cone's middle and the grabbed point is kept, or the cone would jump
    // to the mouse. For a cone at (10,0,5) grabbed at (11,0,8), with the carrier at height 5, the
    // point becomes (11,0,5) and `aside` is (-1,0,0).
    tool->Taken = [this, tool](int row, const ml::vec3d& at) {
        const StackedGuideDesign design = Design();
        Place(*tool, row, design.cones.at(row).place - OnCarrier(LevelsOf(design), at));
    };
}

void ConesPanel::Place(ConesTool& tool, int row, const ml::vec3d& aside) {
    const stacked::GuideLevels levels = LevelsOf(Design());
    const ml::vec3d up = levels.Reduction.z;
    // The tool calls this after Place has returned, so everything is captured by value. Whatever
    // surface was picked, the cone ends up at the carrier's level, shifted by `aside`.
    tool.Fit = [=](const ml::vec3d& picked) { return ml::frame::upright(OnCarrier(levels, picked) + aside, up); };
    tool.Placed = [this, row](const ml::frame& place) { dispatch([=, this] { Put(row, place.origin); }); };
    // The sample cone is built around the origin with plain axes, because Fit supplies the frame
    // in which it stands.
    const ml::frame own{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    std::vector<vtkActor*> guides;
    for (const Role& role : {Carrier, Prosthesis})
        if (xMeshLabel* const guide = Find(role)) guides.push_back(guide->GetActor());
    tool.Place({MeshPtr(stacked::MakeCone({{}, {}, Sizes()}, {.Reduction = own}))}, guides, up);
}

void ConesPanel::Put(int row, const ml::vec3d& place) {
    auto cones = Design().cones;
    // This runs later than the mouse release, so the row is checked again. One that no longer
    // exists adds a cone, as -1 does.
    const bool isNew = row < 0 || row >= static_cast<int>(cones.size());
    // The number follows that of the last cone, which is the highest because cones are appended.
    // After 1, 2 and 4 comes 5; the gap isn't filled.
    if (isNew)
        cones.push_back({cones.empty() ? 1 : cones.back().number + 1, place, Sizes()});
    else
        cones[row].place = place;
    Apply(isNew ? tr("Add Connecting Cone") : tr("Move Connecting Cone"), cones);
}

void ConesPanel::Resize(bool all) {
    auto cones = Design().cones;
    for (int i = 0; i < static_cast<int>(cones.size()); ++i)
        if (all || i == m_list->currentRow()) cones[i].sizes = Sizes();
    // Without a selected row, or with sizes that are the same already, nothing differs and no
    // change is made.
    if (cones != Design().cones) Apply(tr("Connecting Cones"), cones);
}

void ConesPanel::Apply(const QString& what, const std::vector<StackedCone>& cones) {
    Change(what, {SetCones(cones)});
    // Also needed after a failed change, so that the list shows what the design really has.
    Follow();
}

void ConesPanel::Follow() {
    const StackedGuideDesign design = Design();
    QStringList names;
    std::vector<vtkActor*> standing;
    for (const StackedCone& cone : design.cones) {
        names << tr("Connecting Cone") + ' ' + QString::number(cone.number);
        // A cone without an object in the scene keeps its row but isn't handed to the tool.
        if (xMeshLabel* const object = Find(Cone, cone.number)) standing.push_back(object->GetActor());
    }
    m_list->Show(names);
    if (auto* const tool = FindStepTool<ConesTool>()) tool->SetCones(standing);
    m_params.SetAddConnectingConeEnable(Find(Prosthesis) != nullptr);
    // With a single cone there is no other to which its sizes could be applied.
    m_params.SetApplyToAllEnable(names.size() > 1);
    m_params.SetRemoveLastConnectingConeEnable(!names.isEmpty());
    m_params.SetRemoveSelectedConnectingConeEnable(!names.isEmpty());
    m_params.SetRemoveAllConnectingConesEnable(!names.isEmpty());
}
