/*
 * Lists the slots of a design and turns the list, the buttons and the tool in the view into
 * changes of the workflow. Every change of the design runs through Change, which then picks the
 * selected slot and calls Follow. Follow rebuilds the list, the buttons, the shown bodies and the
 * tool from the design, so the panel itself remembers little more than the selected number and the
 * parts it has hidden. A slot takes three forms on its way: a mesh in the design, a SlotPrism for
 * geometry, and a Kept in the library, with ToKept and ToSlot between the last two.
 */
#include "VexelView/cad/slotguides/SlotsPanel.h"

#include <QComboBox>
#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/tools/slotguides/xRidoDidAddSlotsWidget.h"
#include "VexelView/cad/models/SlotLibrary.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/OrderButton.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

using namespace SlotGuideWorkflow;
using ml::vec3d;
using ml::vec3f;
using Kept = xGingivaSlotsWidget::Slot;

namespace {

xRidoDidAddSlotsWidget* Tool() {
    return FindStepTool<xRidoDidAddSlotsWidget>();
}

/// The library has slots by the corners of their tops, around 0, and how far those of the bottom lie aside.
Kept ToKept(const SlotPrism& slot) {
    // The average of the top corners becomes the origin and the slot's own up becomes z, so what
    // is kept doesn't depend on where the slot lay on the bone.
    vec3d middle;
    for (const vec3d& corner : slot.GetTop()) middle += corner / static_cast<double>(slot.GetTop().size());
    const SlotPrism seen = slot.SeenFrom(ml::frame::upright(middle, slot.GetUp()));
    Kept kept;
    kept.height = static_cast<float>(slot.GetHeight());
    for (std::size_t i = 0; i < seen.GetTop().size(); ++i) {
        kept.seeds.emplace_back(seen.GetTop()[i]);
        // Only the difference from a straight wall is kept. With height 5, a top corner (5, 2, 0)
        // over a bottom corner (4, 2, -5) gives (-1, 0, 0); straight walls give 0.
        kept.below.emplace_back(seen.GetBottom()[i] - seen.GetTop()[i] + vec3d(0, 0, slot.GetHeight()));
    }
    return kept;
}

// Reverses ToKept, still around 0. Each bottom corner lies the height below its top corner, plus
// what `below` has for it; entries that are lacking mean a straight wall. The corners may not make
// a prism, so callers must check the result.
Result<SlotPrism> ToSlot(const Kept& kept) {
    std::vector<vec3d> bottom, top;
    for (std::size_t i = 0; i < kept.seeds.size(); ++i) {
        top.emplace_back(kept.seeds[i]);
        bottom.push_back(top.back() - vec3d(0, 0, kept.height));
        if (i < kept.below.size()) bottom.back() += vec3d(kept.below[i]);
    }
    return SlotPrism::Between(std::move(bottom), std::move(top));
}

// Leaves `below` empty, which ToSlot reads as straight walls.
Kept Upright(const std::vector<vec3f>& corners) {
    constexpr float Usual = 5;
    Kept slot;
    slot.height = Usual;
    slot.seeds = corners;
    return slot;
}

/// Those of the program, and the user's own.
slotlibrary::Shelf Shelf() {
    slotlibrary::Shelf shelf{"ridodid_plugin_slots_library", "RidoDidSlotsDatabase"};
    // Corners run counterclockwise around 0 at half the size: 10 x 5 has them at 5 and 2.5 to
    // either side.
    for (const auto& [length, width] : {std::pair(8.f, 4.f), {10.f, 5.f}, {15.f, 5.f}, {20.f, 8.f}}) {
        const float x = length / 2, y = width / 2;
        shelf.ready.emplace_back(QObject::tr("Block %1 x %2 mm").arg(length).arg(width),
                                 Upright({{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}}));
    }
    for (const float diameter : {6.f, 8.f}) {
        constexpr int Corners = 36;
        std::vector<vec3f> round;
        for (int i = 0; i < Corners; ++i) {
            // A corner every 10 degrees. For 6 mm they lie 3 mm from the middle, the first at (3,
            // 0, 0), the tenth at (0, 3, 0).
            const double angle = 2 * M_PI * i / Corners;
            round.emplace_back(vec3d(std::cos(angle), std::sin(angle), 0) * (diameter / 2.));
        }
        shelf.ready.emplace_back(QObject::tr("Round %1 mm").arg(diameter), Upright(round));
    }
    return shelf;
}

// The document owns these. They are looked up for each use and shouldn't be kept, as objects can
// go in between.
std::vector<xMeshLabel*> FindNerves() {
    constexpr TCADObjectType Nerve{98};
    std::vector<xMeshLabel*> nerves;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const nerve = dynamic_cast<xMeshLabel*>(object.get()); nerve && nerve->GetType() == Nerve)
            nerves.push_back(nerve);
    return nerves;
}

// The override itself tells whether an object is red already, so repeated checks leave it alone
// when nothing has changed.
void Redden(xMeshLabel& object, bool on) {
    if (object.IsColorOverridden() == on) return;
    on ? object.SetOverrideColor({1, 0, 0}) : object.ResetOverrideColor();
    object.SetColor(object.GetColor(), false);
}

}  // namespace

SlotsPanel::SlotsPanel(Reconstruction<SlotGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_step(workflow.GetWizardStep()) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_list = Named(new QListWidget, "lstItemList"));
    m_list->setMaximumHeight(adjustHeight(120));
    connect(m_list, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* item) {
        // The number is read from the item at once, because Follow clears the list and its items
        // with it. There is no item when the list loses its current row.
        if (item) dispatch([this, slot = item->data(Qt::UserRole).toInt()] { Select(slot); });
    });
    if (!Adds()) AddSubtractions(*column);
    if (m_step == SubtractBoneSlots)
        AddOrderButton(column, tr("Send project to RidoDid ZazAdaz"), tr("RidoDid Guides Preview"), form);
    // Sawing the bones needs no tool. Tool() can therefore be null, and whoever calls it has to
    // test that.
    if (m_step != SubtractBoneSlots) {
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xRidoDidAddSlotsWidget::Kind});
        column->addWidget(controls);
    }
    m_warning = page::Text(column, "lblNerves", tr("A slot comes too close to a nerve. Both are red."));
    m_warning->setWordWrap(true);
    column->addStretch();
    const SlotGuideDesign design = Design();
    LookAtJaw(design.jaw);
    const auto all = SlotsOf(design);
    // 0 stands for no slot.
    m_selected = all.empty() ? 0 : all.front();
    // Undo makes the panel anew, and may have brought them back.
    for (const int slot : all) m_hidden.insert({Slot, slot});
    // The set starts with all that an earlier panel may have hidden, so that ShowBodies shows
    // again what the design no longer hides. For the guide the bones are left out and keep the
    // visibility they have.
    for (const int bone : BonesOf(design))
        if (!CutsGuide()) m_hidden.insert({Bone, bone});
    // Comes before Follow, which hands the slots to the tool.
    if (m_step != SubtractBoneSlots) StartTool();
    Follow();
}

// The nerves stay in the document after the panel, so they get their own colour back. When the
// document has gone first, there is nothing left to recolour.
SlotsPanel::~SlotsPanel() {
    EndStepTool<xRidoDidAddSlotsWidget>();
    if (!xDocument::GetInstance()) return;
    for (xMeshLabel* const nerve : FindNerves()) Redden(*nerve, false);
}

// Runs only in the steps that subtract. In the other one these buttons stay null, which Follow
// tests by the first of them.
void SlotsPanel::AddSubtractions(QVBoxLayout& column) {
    const auto button = [&](const char* name, const QString& text, const std::function<void()>& press) {
        QToolButton* const made = page::Button(&column, name, text);
        connect(made, &QToolButton::clicked, this, [this, press] { dispatch(press); });
        return made;
    };
    m_one = button("btnSubtractSelectedSlot", tr("Subtract Selected Slot"),
                   [this] { Subtract(tr("Subtract Selected Slot"), false); });
    m_all =
        button("btnSubtractAllSlots", tr("Subtract All Slots"), [this] { Subtract(tr("Subtract All Slots"), true); });
    m_reject = button("btnRejectAllSubtractions", tr("Reject All Subtractions"),
                      [this] { Change(tr("Reject All Subtractions"), RejectAll); });
    page::Text(&column, "lblVisible", tr("Slot is subtracted from visible objects only."))->setWordWrap(true);
    const SlotGuideDesign design = Design();
    // With a single bone there is nothing to choose, and m_base stays null.
    if (CutsGuide() || BonesOf(design).size() < 2) return;
    page::Text(&column, "lblBase", tr("Guide Base Object"));
    column.addWidget(m_base = Named(new QComboBox, "cmbBase"));
    for (const int bone : BonesOf(design)) m_base->addItem(design.BoneName(bone), bone);
    m_base->setCurrentIndex(m_base->findData(design.base));
    // `activated` comes only from the user. Follow can set the row after undo without causing
    // another change.
    connect(m_base, qOverload<int>(&QComboBox::activated), this, [this](int row) {
        dispatch([this, bone = m_base->itemData(row).toInt()] { Change(tr("Guide Base Object"), SetBase(bone)); });
    });
}

// Starts the tool on the guide or on the first bone, and ties its buttons and events to the
// changes of this panel. Outside the guide step the design must have at least one bone.
void SlotsPanel::StartTool() {
    auto* const tool = StartStepTool<xRidoDidAddSlotsWidget>(
        m_workflow.Find({CutsGuide() ? Guide : Bone, CutsGuide() ? 0 : BonesOf(Design()).front()}));
    if (!tool) return;
    if (CutsGuide()) tool->SetOnlyEdits();
    xRidoDidAddSlotsParams& buttons = tool->GetButtons();
    buttons.OffsetSlot.Value = Design().offset;
    buttons.OffsetSlot.ChangedCallback = [this, &buttons](float now, float) {
        // The label is copied, so the act doesn't reach back into the tool's buttons.
        dispatch([this, now, what = buttons.OffsetSlot.Label] { Change(what, SetOffset(now)); });
    };
    // A new height reshapes the selected slot. When there is none, or SetHeight refuses, the
    // design stays as it is and no step of undo is made; the value still counts for the next slot
    // that is drawn.
    buttons.SlotHeight.ChangedCallback = [this, &buttons](float now, float) {
        dispatch([this, now, what = buttons.SlotHeight.Label] {
            const MeshPtr body = Design().Shared(Slot, m_selected);
            auto slot = body ? SlotPrism::Of(*body) : std::nullopt;
            // A bone is sawn from above, and the guide lies over that.
            if (slot && slot->SetHeight(now, Adds())) Change(what, Reshape(m_selected, *slot));
        });
    };
    const auto bind = [this](params::Button& button, const std::function<void()>& act) {
        button.InvokeCallback = [this, act] { dispatch(act); };
    };
    bind(buttons.AddSlotFromLibrary, [this] { Place(); });
    bind(buttons.SaveSlotToLibrary, [this] { Save(); });
    bind(buttons.RemoveLastSlot, [this] {
        if (const auto all = SlotsOf(Design()); !all.empty()) Change(tr("Remove Last Slot"), Remove({all.back()}));
    });
    bind(buttons.RemoveSelectedSlot, [this] { Change(tr("Remove Selected Slot"), Remove({m_selected})); });
    bind(buttons.RemoveAllSlots, [this] { Change(tr("Remove All Slots"), Remove(SlotsOf(Design()))); });
    tool->Selected = [this](int slot) { dispatch([this, slot] { Select(slot); }); };
    tool->Moved = [this] { CheckNerves(); };
    tool->Shaped = [this](int slot, const SlotPrism& shape) { Change(tr("Slot Modified"), Reshape(slot, shape)); };
    tool->PutDown = [this](const SlotPrism& slot) { Change(tr("RidoDid Slot"), Add(slot)); };
    // The outline becomes a slot of the height now set. If it doesn't make a prism, the user is
    // told and nothing is added.
    tool->Drawn = [this, &buttons](const std::vector<vec3d>& outline, const vec3d& up) {
        const auto slot = SlotPrism::Over(outline, up, buttons.SlotHeight.Value);
        if (Succeeded(slot, tr("Add Slot"))) Change(tr("Add Slot"), Add(*slot));
    };
}

// Follow gives the selection to both the list and the tool, and either may report it back.
// Returning for the same slot ends that round.
void SlotsPanel::Select(int slot) {
    if (slot == m_selected) return;
    m_selected = slot;
    Follow();
}

// Only hands the chosen slot to the tool, along with the bones it can be put on. It enters the
// design later, when the tool calls PutDown.
void SlotsPanel::Place() {
    const auto chosen = slotlibrary::Choose(window(), Shelf());
    if (!chosen || !Tool()) return;
    const auto slot = ToSlot(*chosen);
    std::vector<xMeshLabel*> bones;
    for (const int bone : BonesOf(Design()))
        if (xMeshLabel* const body = m_workflow.Find({Bone, bone})) bones.push_back(body);
    if (Succeeded(slot, tr("Slot Library Error"))) Tool()->PlaceSlot(*slot, bones);
}

// Fails with a message when no slot is selected or its mesh can't be read as a prism.
void SlotsPanel::Save() {
    const MeshPtr body = Design().Shared(Slot, m_selected);
    if (const auto slot = body ? SlotPrism::Of(*body) : std::nullopt)
        slotlibrary::Save(ToKept(*slot), window(), Shelf());
    else
        xError::ShowError(tr("Add a slot first."), tr("Slot Library Error"));
}

void SlotsPanel::Subtract(const QString& what, bool all) {
    const SlotGuideDesign design = Design();
    const auto& done = CutsGuide() ? design.guideCuts : design.boneCuts;
    std::vector<int> wanted = all ? SlotsOf(design) : std::vector{m_selected}, seen;
    // What is cut already isn't cut twice: of slots 1, 2 and 3 with 1 done, "all" leaves 2 and 3.
    std::erase_if(wanted, [&](int slot) { return std::ranges::count(done, slot) > 0; });
    for (const int bone : BonesOf(design)) {
        // Once a bone has been cut, ShowBodies hides the whole one, so the visibility of the cut
        // one is what counts. The whole bone is asked only while there is no cut one.
        const xMeshLabel* body = m_workflow.Find({CutBone, bone});
        if (!body) body = m_workflow.Find({Bone, bone});
        if (body && body->GetVisibility()) seen.push_back(bone);
    }
    Change(what, SlotGuideWorkflow::Subtract(wanted, seen));
}

// Follow runs after a failure too, which brings the tool back to the shapes in the design. The
// last slot gets selected when there are more than before or the selected one is gone: with 1 and
// 2 there and 1 selected, adding 3 selects 3. Otherwise the selection stays.
void SlotsPanel::Change(const QString& what, const Act<SlotGuideDesign>& act) {
    const auto before = SlotsOf(Design());
    if (Tool()) Tool()->Release();
    Succeeded(m_workflow.Change(what, {act}), what);
    const auto now = SlotsOf(Design());
    if (now.size() > before.size() || !std::ranges::count(now, m_selected)) m_selected = now.empty() ? 0 : now.back();
    Follow();
}

// Shows the state of the design everywhere. It may be called at any time, and has to be after each
// change of the design or the selection.
void SlotsPanel::Follow() {
    const SlotGuideDesign design = Design();
    const auto& done = CutsGuide() ? design.guideCuts : design.boneCuts;
    // While slots are being placed none counts as done, so all of them can still be edited.
    const auto isDone = [&](int slot) { return !Adds() && std::ranges::count(done, slot) > 0; };
    const auto all = SlotsOf(design);
    std::map<int, xMeshLabel*> bodies;
    bool isLeft = false;
    {
        // Without this, clearing and filling the list would report rows as selected that the user
        // never chose.
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        for (const int slot : all) {
            // Moves the selection from a slot that is done to the first that isn't. It must
            // precede the comparison below, so that this row becomes the current one. With 2
            // selected and done, 1 takes over; with 1 and 2 done, 3 does. When all are done it
            // stays.
            if (!isDone(slot) && isDone(m_selected)) m_selected = slot;
            auto* const item = new QListWidgetItem(tr("Slot %1").arg(slot), m_list);
            item->setData(Qt::UserRole, slot);
            if (isDone(slot)) item->setFlags(Qt::NoItemFlags);
            if (slot == m_selected) m_list->setCurrentItem(item);
            isLeft = isLeft || !isDone(slot);
            // The tool gets only slots that are still to be cut, as the others are hidden.
            if (xMeshLabel* const body = m_workflow.Find({Slot, slot}); body && !isDone(slot)) bodies[slot] = body;
        }
    }
    ShowListStates(*m_list, [&](int row) { return isDone(all[static_cast<std::size_t>(row)]); });
    if (m_one) {
        m_one->setEnabled(isLeft);
        m_all->setEnabled(isLeft);
        m_reject->setEnabled(!done.empty());
    }
    if (m_base) m_base->setCurrentIndex(m_base->findData(design.base));
    ShowBodies(design);
    if (Tool()) Tool()->SetSlots(bodies, m_selected);
    CheckNerves();
}

/// What a slot has cut out would fill its hole again, and so would the whole bone.
void SlotsPanel::ShowBodies(const SlotGuideDesign& design) {
    // While slots are placed, visibility is left to the user.
    if (Adds()) return;
    std::set<Part> hidden;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == BonePart || part.first == GuidePart ||
            (part.first == Bone && design.Mesh(CutBone, part.second)))
            hidden.insert(part);
    for (const int slot : CutsGuide() ? design.guideCuts : design.boneCuts) hidden.insert({Slot, slot});
    const auto show = [this](const Part& part, bool on) {
        if (xMeshLabel* const body = m_workflow.Find(part)) body->SetVisibility(on, false);
    };
    // Only parts that this panel hid before are shown again, so what the user has hidden stays
    // hidden. Rejecting a cut, for example, removes the cut bone, which drops the whole bone from
    // the new set and shows it.
    for (const Part& part : m_hidden)
        if (!hidden.count(part)) show(part, true);
    for (const Part& part : hidden) show(part, false);
    m_hidden = std::move(hidden);
}

// Compares the points of each nerve with each slot. Every slot listed in the design must have a
// mesh here. The distance is read anew each time and is 2 unless set.
void SlotsPanel::CheckNerves() const {
    const SlotGuideDesign design = Design();
    const float distance = ReadFloatSetting("Implant", "Nerve_Warning_Distance", 2);
    std::map<int, bool> isNear;
    for (xMeshLabel* const nerve : FindNerves()) {
        const MeshPtr there = PatientMesh(*nerve);
        bool any = false;
        for (const int slot : SlotsOf(design)) {
            const auto shape = SlotPrism::Of(*design.Mesh(Slot, slot));
            if (!shape || !shape->ComesNear(there->Points(), distance)) continue;
            // `any` is for this nerve, isNear for the slot over all nerves. Near only the first of
            // two nerves, slot 1 turns red with that nerve, and the second keeps its colour.
            isNear[slot] = any = true;
        }
        Redden(*nerve, any);
    }
    // Waits until all nerves are compared; otherwise a nerve further away could take the red from
    // a slot that is near another.
    for (const int slot : SlotsOf(design))
        if (xMeshLabel* const body = m_workflow.Find({Slot, slot})) Redden(*body, isNear.count(slot) > 0);
    m_warning->setVisible(!isNear.empty());
    // Follow ends here, so this one repaint also covers the bodies it has shown or hidden.
    xDocument::GetDocumentState()->SceneRepaint();
}
