/*
 * Lets the user put locators, screws and other attachments onto the bar of a jaw, clear them and
 * turn them. Choosing a part hands its meshes to the running step tool, whose callback later turns
 * the clicked place into a change of the design. Changes of the design go through Apply, which
 * ends in Follow, where the tool is given the objects anew. Part numbers, objects and places are
 * matched by their position in lists, so these lists must come from the same design. Nothing here
 * keeps a copy of the design: it is taken from the workflow for each act.
 */
#include "VexelView/cad/barparts/PlacingPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/catalogues/PartLibrary.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/libraries/PartCatalogue.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Succeeded.h"

using Kind = BarPart::Kind;

namespace {

// Looked up at each use instead of being kept, since the tool may have ended in the meantime, such
// as while a library dialog was open. Callers must expect null.
BarPartsTool* Tool() {
    return FindStepTool<BarPartsTool>();
}

// Empty both when the user picks nothing and when the bodies can't be loaded; only the second is
// reported, through Succeeded.
std::optional<BarParts::NewPart> ChooseLocator(QWidget* window) {
    const auto part = ChoosePart(parts::Locators, {}, {}, window);
    if (!part) return {};
    const auto bodies = parts::Load(*part);
    if (!Succeeded(bodies, QObject::tr(parts::Locators.title))) return {};
    BarParts::NewPart chosen{Kind::Locator, part->names.join(", "), {}};
    // Bodies are matched to roles by type alone. A body of another type is left out, and of two
    // with the same type the later one stays.
    for (const parts::Body& body : *bodies)
        for (const Role& role :
             {BarParts::Locator, BarParts::Cap, BarParts::CapSupport, BarParts::Retention, BarParts::RetentionSupport})
            if (role.type == body.role->type) chosen.bodies[role] = body.mesh;
    return chosen;
}

/// Libraries of screws alone have them in the place of the implant.
std::optional<BarParts::NewPart> ChooseScrew(QWidget* window) {
    auto entry = ChooseImplant(nullptr, QObject::tr("Choose the screw that holds the denture."), window);
    if (!entry || !Succeeded(entry->LoadMeshes(), QObject::tr("Screw"))) return {};
    const MeshPtr screw = entry->Mesh(ImplantPart::Screw), seat = entry->Mesh(ImplantPart::Support);
    BarParts::NewPart chosen{Kind::Screw, entry->keywords.join(", "), {}};
    // Null here means that the entry has neither a screw nor an implant mesh, which the next check
    // turns into a message.
    chosen.bodies[BarParts::Screw] = screw ? screw : entry->Mesh(ImplantPart::Implant);
    if (!chosen.bodies[BarParts::Screw]) {
        xError::ShowError(QObject::tr("This library has no screw."), QObject::tr("Screw"));
        return {};
    }
    // Entered only when there is one, because Add shows each body in this map and would otherwise
    // hand a null mesh to the tool.
    if (seat) chosen.bodies[BarParts::ScrewSeat] = seat;
    return chosen;
}

/// Split bars have ways of their own, which what stands on them follows. Empty for others.
std::function<ml::vec3d(const ml::vec3d& place)> AxesOf(const BarDesign& design) {
    if (!design.isSplit) return {};
    // The curve is copied into the function, which is kept by a tool long after the design it came
    // from has gone.
    return [shape = design.telescopic](const ml::vec3d& place) {
        return ml::vec3d(shape.At(shape.Nearest(ml::vec3f(place))).axis);
    };
}

}  // namespace

// The number of a merged body isn't known beforehand, so the meshes of the jaw are searched for
// the first one with that role and its own key is used. The bar before merging always has the
// number 0.
xMeshLabel* FindBar(const xReconstruction& workflow, int jaw) {
    for (const auto& [part, mesh] : BarWorkflow::TakeJaw(workflow, jaw).meshes)
        if (part.first == BarRoles::Merged) return workflow.Find(part, jaw);
    return workflow.Find({BarRoles::Bar, 0}, jaw);
}

BarAttachmentsPanel::BarAttachmentsPanel(CrownReconstruction& workflow, QWidget* parent)
    : BodiesPanel(workflow, parent) {
    // The list is made before there is a placing, and may be asked for while the jaw has no bar,
    // hence the empty answer.
    const auto find = [this] { return m_placing ? m_placing->List() : std::vector<ManagedItem>(); };
    const auto follow = [this] { m_placing->Follow(); };
    if (QWidget* const list = ManagedList::Make(find, follow, this)) m_items->addWidget(list);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xBarAttachmentsWidget::Kind});
    m_items->addWidget(controls);
    m_items->addStretch();
    ShowTeeth();
    OnToothChosen();
}

void BarAttachmentsPanel::OnToothChosen() {
    const xMeshLabel* const bar = FindBar(m_workflow, Jaw());
    // The order matters: without a bar m_started stays as it was, so a later choice of a tooth
    // tries again. With one, the jaw is noted and compared in one go: from -1 to jaw 0 goes on,
    // the next tooth of jaw 0 returns here.
    if (!bar || std::exchange(m_started, Jaw()) == Jaw()) return;
    // The old placing has to end before the next one is built. Assigning alone would make the new
    // one while the old one still exists.
    m_placing.reset();
    m_placing = std::make_unique<AttachmentPlacing>(m_workflow, Jaw(), *bar, window());
    m_placing->AxisAt = AxesOf(BarWorkflow::TakeJaw(m_workflow, Jaw()));
}

PlacingPanel::PlacingPanel(CrownReconstruction& workflow, QWidget* parent, Kind kind)
    : BodiesPanel(workflow, parent), m_kind(kind) {
    if (QWidget* const list = ManagedList::Make([this] { return List(); }, [this] { Follow(); }, this))
        m_items->addWidget(list);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xBarLocatorsWidget::Kind, xBarScrewSeatsWidget::Kind});
    m_items->addWidget(controls);
    m_items->addStretch();
    ShowTeeth();
    Start();
}

// The buttons and the Placed callback of the tool hold this panel, so the tool must not outlive
// it.
PlacingPanel::~PlacingPanel() {
    EndStepTool<BarPartsTool>();
}

// Another tooth of the same jaw keeps the running tool, and with it a placing that has begun.
void PlacingPanel::OnToothChosen() {
    if (m_started != Jaw()) Start();
}

void PlacingPanel::Start() {
    m_started = Jaw();
    const xMeshLabel* const bar = FindBar(m_workflow, Jaw());
    BarPartsTool* tool = nullptr;
    if (m_kind == Kind::Locator)
        tool = StartStepTool<xBarLocatorsWidget>(bar);
    else
        tool = StartStepTool<xBarScrewSeatsWidget>(bar);
    if (!tool) return;
    // Acts go through dispatch instead of running inside the callback of the button, as they may
    // open dialogs and change the objects the tool holds.
    const auto bind = [this](params::Button& button, const std::function<void()>& act) {
        button.InvokeCallback = [this, act] { dispatch(act); };
    };
    const BarPartsTool::Buttons buttons = tool->GetButtons();
    bind(buttons.add, [this] { Add(); });
    bind(buttons.removeLast, [this] { Remove(true); });
    bind(buttons.removeAll, [this] { Remove(false); });
    bind(buttons.fromView, [this] { TurnToView(); });
    // Parts from an earlier visit are already in the design, and the new tool doesn't know them
    // yet.
    Follow();
}

std::vector<PlacingTool::Parts> PlacingPanel::Standing(const BarDesign& design) const {
    const std::vector<Role> roles = m_kind == Kind::Locator
                                        ? std::vector{BarParts::Locator, BarParts::Cap, BarParts::CapSupport,
                                                      BarParts::Retention, BarParts::RetentionSupport}
                                        : std::vector{BarParts::Screw, BarParts::ScrewSeat};
    std::vector<PlacingTool::Parts> all;
    // Each number gets an entry, even when none of its objects is found. So entry i here belongs
    // to number i of BarParts::Standing, on which List and TurnToView rely.
    for (const int number : BarParts::Standing(design, m_kind)) {
        PlacingTool::Parts& parts = all.emplace_back();
        for (const Role& role : roles)
            if (xMeshLabel* const part = m_workflow.Find({role, number}, Jaw())) parts.push_back(part);
    }
    return all;
}

std::vector<ManagedItem> PlacingPanel::List() {
    // Taken once for both lists below, so that numbers[i] and standing[i] are the same part.
    const BarDesign design = BarWorkflow::TakeJaw(m_workflow, Jaw());
    const std::vector<int> numbers = BarParts::Standing(design, m_kind);
    const auto standing = Standing(design);
    std::vector<ManagedItem> items;
    // The act keeps the number of the part and not its position, since BarParts::Remove goes by
    // number.
    for (std::size_t i = 0; i < numbers.size(); ++i)
        items.push_back({BarParts::TitleOf(design, numbers[i]), standing[i], [this, number = numbers[i]] {
                             Apply(m_kind == Kind::Locator ? tr("Clear Locator") : tr("Clear Screw Seat"),
                                   BarParts::Remove(number));
                         }});
    return items;
}

// Brings the tool in line with the design after a change. A placing that has begun is given up
// first, then the objects and their count are replaced.
void PlacingPanel::Follow() {
    auto* const tool = Tool();
    if (!tool) return;
    const auto standing = Standing(BarWorkflow::TakeJaw(m_workflow, Jaw()));
    tool->EndPlacing();
    tool->SetStanding(standing);
    tool->SetCount(standing.size());
}

/// Stands as the one before it, or along the way in which the denture comes off.
void PlacingPanel::Add() {
    if (Tool() && Tool()->IsPlacing()) return Follow();  // pressed again: rather not
    const auto chosen = m_kind == Kind::Locator ? ChooseLocator(window()) : ChooseScrew(window());
    // Fetched only after the dialogs have closed, as are the bar and the design: what was there
    // before may have changed while they were open.
    auto* const tool = Tool();
    const xMeshLabel* const bar = FindBar(m_workflow, Jaw());
    if (!chosen || !tool || !bar) return;
    const BarDesign design = BarWorkflow::TakeJaw(m_workflow, Jaw());
    ml::vec3d axis(design.up);
    // Asked without a kind, so a locator can also follow the direction of a screw. If parts 1 and
    // 3 stand, the axis is the z of part 3; without a part or its place it remains design.up.
    if (const auto standing = BarParts::Standing(design); !standing.empty())
        if (const auto place = BarParts::FindPlace(design, standing.back())) axis = place->z;
    std::vector<MeshPtr> shown;
    for (const auto& [role, body] : chosen->bodies) shown.push_back(body);
    tool->Place(shown, {bar->GetActor()}, axis);
    // Emptied first because the same tool places one part after another, and the rule of an
    // earlier one would otherwise stay.
    tool->Fit = nullptr;
    // On a split bar the axis is found anew at the picked point, so the part stands along the bar
    // there.
    if (const auto at = AxesOf(design))
        tool->Fit = [at](const ml::vec3d& picked) { return ml::frame::upright(picked, at(picked)); };
    // The part is held by value, as the click comes after Add has returned. Apply empties and ends
    // the placing of the very tool that is calling here, hence dispatch.
    tool->Placed = [this, part = *chosen](const ml::frame& place) {
        dispatch([=, this] {
            Apply(m_kind == Kind::Locator ? tr("Add Locator") : tr("Add Screw Seat"), BarParts::Add(part, place));
        });
    };
}

void PlacingPanel::Remove(bool onlyLast) {
    const QString what = m_kind == Kind::Locator
                             ? (onlyLast ? tr("Clear Last Locator") : tr("Clear All Locators"))
                             : (onlyLast ? tr("Clear Last Screw Seat") : tr("Clear All Screw Seat"));
    Apply(what, BarParts::Remove(m_kind, onlyLast));
}

void PlacingPanel::TurnToView() {
    const ml::vec3d to(TowardsViewer());
    const BarDesign design = BarWorkflow::TakeJaw(m_workflow, Jaw());
    {
        // One undo step for all parts together. The inner scope closes it before Follow reads the
        // design again.
        const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("From View"));
        const std::vector<int> numbers = BarParts::Standing(design, m_kind);
        const auto standing = Standing(design);
        // A part whose place isn't found is left as it is. The others are each turned from their
        // own z to the same direction, with all their bodies together.
        for (std::size_t i = 0; i < numbers.size(); ++i)
            if (const auto place = BarParts::FindPlace(design, numbers[i])) TurnTogether(standing[i], place->z, to);
    }
    Follow();
}

void PlacingPanel::Apply(const QString& what, const Act<BarDesign>& act) {
    // The tool holds bare pointers to these objects, so it has to let go of them before the change
    // runs and not after.
    if (Tool()) Tool()->SetStanding({});  // their objects may go
    // The answer isn't needed: after a failure, too, Follow must give back to the tool the objects
    // taken from it above.
    Succeeded(BarWorkflow::Change(m_workflow, Jaw(), what, act), what);
    Follow();
}
