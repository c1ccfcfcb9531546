/*
 * Runs a wizard described by a table of steps, the ways between them and the acts that compute
 * results. Take copies settings and meshes into one Design for each jaw, Run lets the acts work on
 * fresh copies, Compare lists what came out different, and Exchange swaps that list with the
 * document. A swapped list holds what was there before, so the same list can be exchanged again to
 * go back. A step may hand over to a guest, a complete workflow of its own. Arrive comes after
 * Exchange, as it clears the undo history and shows the new step.
 */
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>
#include <QRandomGenerator>

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"
#include "VexelCAD/reconstructions/engine/VirtualGingiva.h"
#include "foundation/jobs/RunWithProgress.h"

namespace {

xDocument& Doc() {
    return *xDocument::GetInstance();
}

/// Tools and the history know an object by its address, so it stays, and takes over what the other one has.
void ExchangeContent(xMeshLabel& here, xMeshLabel& other) {
    // The matrix is copied because here gets the other one's matrix before other needs this one.
    vtkNew<vtkMatrix4x4> place;
    place->DeepCopy(here.GetTransform()->GetMatrix());
    xMeshContent content;
    content.points = vtkSmartPointer<vtkPoints>::New();
    content.polys = vtkSmartPointer<vtkCellArray>::New();
    // Three exchanges through an empty container swap the two: it takes the content of other,
    // trades it for that of here, and hands that to other.
    other.ExchangeContent(content);
    here.ExchangeContent(content);
    other.ExchangeContent(content);
    // With two identity matrices there is nothing to swap, so neither object is given a new
    // matrix.
    if (place->IsIdentity() && other.GetTransform()->GetMatrix()->IsIdentity()) return;
    here.SetMatrix(other.GetTransform()->GetMatrix());
    other.SetMatrix(place);
}

}  // namespace

std::set<Role> WorkflowTable::GetRoles() const {
    std::set<Role> roles = uses;
    // Gum is added as a child object and not necessarily by a step, so its role belongs to the
    // workflow even if no step names it.
    roles.insert(VirtualGingiva);
    for (const auto& [number, step] : steps) {
        roles.insert(step.makes.begin(), step.makes.end());
        for (const auto& [role, opacity] : step.shows) roles.insert(role);
    }
    return roles;
}

// Makes a table of just the steps named as keys, under their new numbers. Each key must be a step
// of this table, as at() throws otherwise, and two keys with the same new number would overwrite
// one another. With {2 to 0, 5 to 1}, a step 2 with choice 0 to step 3 and choice 1 to step 5
// becomes step 0 with a single way, choice 0 to step 1.
WorkflowTable WorkflowTable::Renumbered(const std::map<int, int>& numbers) const {
    WorkflowTable table = *this;
    table.steps.clear();
    for (const auto& [from, to] : numbers) {
        auto& step = table.steps[to] = steps.at(from);
        std::erase_if(step.ways, [&](const auto& way) { return !numbers.count(way.to); });
        // Sorted before the choices are counted anew from 0, so that the ways keep their order
        // although some were taken out.
        std::ranges::sort(step.ways, {}, &Way::choice);
        for (std::size_t i = 0; i < step.ways.size(); ++i) {
            Way& way = step.ways[i];
            way.choice = static_cast<int>(i);
            way.to = numbers.at(way.to);
        }
    }
    return table;
}

/// One entry of undo.
class xReconstruction::Undo : public xUndoData {
public:
    Undo(xReconstruction& owner, Differences differences) : m_owner(owner), m_differences(std::move(differences)) {}
    // Doing, undoing and redoing are the same exchange, since m_differences holds the opposite
    // state after each one. The calls therefore have to alternate strictly.
    void OnInitialize() override {
        m_owner.Exchange(m_differences);
        m_owner.Notify();
    }
    void OnUndo() override { OnInitialize(); }
    void OnRedo() override { OnInitialize(); }
    unsigned long long GetMemory() const override {
        // Counts 12 for a point and 32 for a polygon, in thousands and rounded down for each
        // object, on top of a flat 10. A mesh of 100000 points and 200000 polygons gives 7600, so
        // the entry reports 7610. A part without an object adds nothing.
        unsigned long long sum = 10;
        for (const Difference& difference : m_differences)
            for (const auto& [part, object] : difference.objects)
                if (object)
                    sum += (12 * object->GetMesh()->GetNumberOfPoints() + 32 * object->GetMesh()->GetNumberOfPolys()) /
                           1000;
        return sum;
    }

private:
    xReconstruction& m_owner;
    Differences m_differences;
};

// Swaps the name in the same way as Undo swaps differences: m_name holds whichever name the
// workflow doesn't have at the moment.
class xReconstruction::NameUndo : public xUndoData {
public:
    NameUndo(xReconstruction& owner, const QString& name) : m_owner(owner), m_name(name) {}
    void OnInitialize() override {
        std::swap(m_owner.m_name, m_name);
        if (auto& state = xDocument::GetDocumentState()) state->NotifyReconstructionNameChange(nullptr, &m_owner);
        m_owner.Notify();
    }
    void OnUndo() override { OnInitialize(); }
    void OnRedo() override { OnInitialize(); }

private:
    xReconstruction& m_owner;
    QString m_name;
};

// Puts a yes or no question to the user. It may be empty: WizardNext then goes on as if the answer
// were yes, whereas Apply gives up with the error of the act that asked.
std::function<bool(const QString&)> xReconstruction::Ask;

xReconstruction::xReconstruction(const WorkflowTable& table)
    : xReconstructionBase(table.element, table.type),
      m_table(table),
      m_roles([&] {
          // Compare turns only meshes of these roles into objects. The three added here are
          // accepted for every workflow, whatever its table lists.
          std::set<Role> roles = table.GetRoles();
          roles.insert({ArticulatorPart, MovementMarker, SweptSurface});
          return roles;
      }()),
      m_jaws{{table.kind->make(nullptr), {}}} {
    m_name = QObject::tr(table.name);
    // The lowest step number is the first step, so a table needs at least one step.
    m_wizardStep = table.steps.begin()->first;
}

xReconstruction::~xReconstruction() {
    // Undo entries hold a plain reference to this workflow, so the history has to let go of them
    // before it is gone.
    if (auto& history = xDocument::GetUndoManager()) history->Remove(this, false);
}

/// The material that a workflow begins with, as projects keep it beside the present one.
static std::vector<QDomElement> InitialMaterial(const Design& design, const DesignKind& kind, QDomDocument& document) {
    std::vector<QDomElement> found;
    // The field writes into a temporary element, whose children are then marked and returned. They
    // are created by the given document, so the caller passes one that it keeps. A kind without
    // this field gives an empty list.
    QDomElement list = document.createElement("Materials");
    for (const DesignKind::Field& field : kind.fields)
        if (QString(field.name) == "ProductionCenterMaterial") field.write(design, document, list, nullptr);
    for (QDomElement one = list.firstChildElement(); !one.isNull(); one = one.nextSiblingElement()) {
        one.setAttribute("Initial", 1);
        found.push_back(one);
    }
    return found;
}

// Start needs at least one design, whose step becomes the present one. Each jaw begins with the
// settings of its design but without meshes, so that Compare reports the meshes as new and
// Exchange adds them like the result of a step.
void xReconstruction::Begin(const Designs& start) {
    m_hash = QRandomGenerator::system()->generate64();  // numbers are given again after a workflow was deleted
    PlanLink::Of(*this) = {};
    m_jaws.clear();
    Designs before;
    for (const auto& design : start) {
        const auto values = before.emplace_back(m_table.kind->make(design.get()));
        values->meshes.clear();
        m_jaws.push_back({m_table.kind->make(values.get()), {}});
    }
    m_unknown = InitialMaterial(*start.front(), *m_table.kind, m_keeper);
    Differences differences = Compare(before, start);
    // Set before Exchange, because Look decides by the present step how an added object is shown.
    m_wizardStep = start.front()->step;
    Exchange(differences);
    Arrive(m_wizardStep);
}

// Where it stands.

const WorkflowTable::Step& xReconstruction::At(int step) const {
    static const WorkflowTable::Step unknown;  // of a newer program
    // A number that isn't in the table gives one shared empty step instead of an error. It has no
    // ways, so such a project can still be opened and ended.
    const auto known = m_table.steps.find(step);
    return known == m_table.steps.end() ? unknown : known->second;
}

// Guests are kept by step number, and this finds only that of the present step. Changing
// m_wizardStep is therefore enough to bring another guest to the front or none.
xReconstruction* xReconstruction::Guest() const {
    const auto guest = m_guests.find(m_wizardStep);
    return guest == m_guests.end() ? nullptr : guest->second.get();
}

// Follows guests of guests down to the workflow that is really at work, which is this one if it
// has no guest.
xReconstruction& xReconstruction::GetCurrent() {
    return Guest() ? Guest()->GetCurrent() : *this;
}

QString xReconstruction::Title() const {
    return Guest() ? Guest()->Title() : QObject::tr(Here().title);
}

QString xReconstruction::Panel() const {
    return Guest() ? Guest()->Panel() : Here().panel;
}

/// Its own ways come before those of a guest that may end, and don't get in their way.
constexpr int BeforeGuest = -1000;

// A step may also end if it has ways but none of them is open at the moment.
bool xReconstruction::MayEnd() const {
    return Guest() ? Guest()->MayEnd() : Here().ends || Ways().empty();
}

// Gives the open ways by choice number. While a guest has ways and may not end, only those are
// offered. Once it may end, the ways of this step join them, shifted by BeforeGuest: choice 1
// becomes -999 and is sorted before the guest's. If the guest has no ways, the own choices keep
// their numbers.
std::map<int, QString> xReconstruction::Ways() const {
    std::map<int, QString> ways;
    if (Guest()) ways = Guest()->Ways();
    if (!ways.empty() && !Guest()->MayEnd()) return ways;
    const int first = ways.empty() ? 0 : BeforeGuest;
    std::optional<Designs> designs;
    for (const auto& way : Here().ways) {
        // Take copies the meshes, so it is called at most once, and only if a way has a condition
        // to check.
        if (way.when && !designs) designs = Take();
        if (IsOpen(way, designs.value_or(Designs()))) ways.emplace(first + way.choice, QObject::tr(way.label));
    }
    return ways;
}

// A condition needs to hold for one jaw only. Without designs, a way with a condition is closed.
bool xReconstruction::IsOpen(const WorkflowTable::Way& way, const Designs& designs) {
    return !way.when || std::any_of(designs.begin(), designs.end(), [&](const auto& d) { return way.when(*d); });
}

bool xReconstruction::HasPassed(int step) const {
    return std::ranges::any_of(m_road, [step](const Stage& stage) { return stage.step == step; });
}

// True if the next Back returns to a hub. A guest that can still go back within itself comes
// first, and then nothing of the hub's visit is dropped yet.
bool xReconstruction::BackDiscards() const {
    return !m_road.empty() && At(m_road.back().step).hub && !(Guest() && Guest()->CanWizardBack());
}

bool xReconstruction::CanWizardBack() const {
    return (Guest() && Guest()->CanWizardBack()) || !m_road.empty();
}

// A negative jaw searches all of them. A number whose object is no longer in the document is
// passed over, and the search goes on with the next map or jaw.
xMeshLabel* xReconstruction::Find(const Part& part, int jaw) const {
    for (const Jaw& own : m_jaws)
        if (jaw < 0 || own.values->jaw == jaw)
            for (const auto* numbers : own.Numbers())
                if (const auto found = numbers->find(part); found != numbers->end())
                    if (xMeshLabel* const object = Doc().GetMeshLabelById(found->second)) return object;
    return nullptr;
}

std::vector<xVisualObject*> xReconstruction::GetStepObjects() const {
    std::vector<xVisualObject*> objects;
    for (const Jaw& jaw : m_jaws)
        for (const auto* numbers : jaw.Numbers())
            for (const auto& [part, id] : *numbers)
                if (const auto shown = Here().shows.find(part.first); shown != Here().shows.end() && shown->second > 0)
                    if (xVisualObject* const object = Doc().GetVisualObjectById(id)) objects.push_back(object);
    return objects;
}

std::vector<xVisualObject*> xReconstruction::GetFreeformObjects() const {
    std::vector<xVisualObject*> objects;
    // Only the workflow's own objects count, not those it was given to work with. At the start of
    // the road whatever the step shows can be shaped, later only what the step itself makes.
    for (const Jaw& jaw : m_jaws)
        for (const auto& [part, id] : jaw.ids)
            if (Here().shows.count(part.first) && (m_road.empty() || Here().makes.count(part.first)))
                if (xVisualObject* const object = Doc().GetVisualObjectById(id)) objects.push_back(object);
    return objects;
}

// Children are stored under the negative of their object number, as AddChildObjectId does it, so a
// part number below zero tells them from parts of a tooth or a jaw.
std::vector<xMeshLabel*> xReconstruction::GetChildObjects(const Role& role, int jaw) const {
    std::vector<xMeshLabel*> objects;
    for (const Jaw& own : m_jaws)
        for (const auto& [part, id] : own.ids)
            if ((jaw < 0 || own.values->jaw == jaw) && part.first == role && part.second < 0)
                if (xMeshLabel* const object = Doc().GetMeshLabelById(id)) objects.push_back(object);
    return objects;
}

void xReconstruction::Rename(const QString& name) {
    // An empty or unchanged name is ignored, so that it leaves no entry in the undo history.
    if (name.isEmpty() || name == m_name) return;
    xDocument::GetUndoManager()->PushPop(this, std::make_unique<NameUndo>(*this, name), QObject::tr("Rename"));
}

void xReconstruction::SetCompanions(const std::vector<int>& objects) {
    m_companions = objects;
    // Photographs would lie across the teeth. They are shown behind them.
    for (xVisualObject* const object : GetCompanions()) object->SetVisibility(!IsPicture(object->GetType()), false);
}

/// A number may have been given again after its object was deleted.
std::vector<xVisualObject*> xReconstruction::GetCompanions() const {
    std::vector<xVisualObject*> objects;
    // An object that belongs to a reconstruction by now is not the companion that was meant, so it
    // is left out.
    for (const int id : m_companions)
        if (xVisualObject* const object = Doc().GetVisualObjectById(id); object && !GetReconstructionOf(*object))
            objects.push_back(object);
    return objects;
}

xVisualObject* xReconstruction::GetMeshLabelEdit() const {
    return Doc().GetVisualObjectById(m_edited);
}

void xReconstruction::SetActiveTooth(int tooth, bool withSettings) {
    if (tooth == m_activeTooth) return;
    // Settings can only be copied from a tooth that was active before. Tooth 0 means none.
    m_copiesSettings = withSettings && m_activeTooth;
    const int before = std::exchange(m_activeTooth, tooth);
    if (auto& state = xDocument::GetDocumentState()) state->NotifyActiveToothChange(nullptr, this);
    // Listeners get the new tooth first and then the one before.
    Notify<std::function<void(int, int)>>(tooth, before);
}

void xReconstruction::PickActiveTooth(const xVisualObject& object, bool withSettings) {
    for (const Jaw& jaw : m_jaws)
        for (const auto& [part, id] : jaw.ids)
            if (id == object.GetId() && jaw.values->teeth.count(part.second))
                return SetActiveTooth(part.second, withSettings);
}

// Gives at most one object for each tooth, the first visible one in the order of jaws and parts.
// Visibility is checked before the tooth is marked as known, so a hidden object doesn't keep a
// visible one out.
std::vector<xReconstruction::ToothObject> xReconstruction::GetToothObjects() const {
    std::vector<ToothObject> objects;
    std::set<int> known;
    for (const Jaw& jaw : m_jaws)
        for (const auto& [part, id] : jaw.ids) {
            xMeshLabel* const object = jaw.values->teeth.count(part.second) ? Doc().GetMeshLabelById(id) : nullptr;
            if (object && object->GetVisibility() && known.insert(part.second).second)
                objects.push_back({part.second, PlaceOf(part, *jaw.values), object});
        }
    return objects;
}

/// For acts to read: children never come from designs. A workflow that stands in for a step of another
/// one has its gum, too.
static void TakeGums(const xReconstruction& own, Design& design) {
    // A set, because a workflow without a guest is its own current one and is met again in the
    // loop over the document's reconstructions.
    std::set<const xMeshLabel*> gums;
    const auto add = [&](const xReconstruction& from) {
        for (const xMeshLabel* const gum : from.GetChildObjects(VirtualGingiva, design.jaw)) gums.insert(gum);
    };
    add(own);
    for (const auto& known : Doc().GetReconstructions())
        if (const auto* const host = dynamic_cast<const xReconstruction*>(known.get());
            host && &host->GetCurrent() == &own)
            add(*host);
    for (const xMeshLabel* const gum : gums) design.meshes[{VirtualGingiva, -gum->GetId()}] = PatientMesh(*gum);
}

// Copies the present state, one design for each jaw and in the order of m_jaws, which Compare and
// Exchange rely on to match by index. Meshes come from the document, so they include work done by
// hand since the step was reached. Children are left out, apart from the gum.
xReconstruction::Designs xReconstruction::Take() const {
    Designs designs;
    for (const Jaw& jaw : m_jaws) {
        Design& design = *designs.emplace_back(m_table.kind->make(jaw.values.get()));
        design.step = m_wizardStep;
        design.guest = Guest();
        TakeGums(*this, design);
        for (const auto* numbers : jaw.Numbers())
            for (const auto& [part, id] : *numbers)
                if (const xMeshLabel* const object = part.second < 0 ? nullptr : Doc().GetMeshLabelById(id))
                    design.meshes[part] = PatientMesh(*object);
    }
    return designs;
}

// Ways.

Status xReconstruction::WizardNext(int choice) {
    // Choices of this step arrive shifted by BeforeGuest if its guest has ways too, so half of it
    // separates the two ranges: -999 is below -500 and becomes choice 1 again, while a choice of 1
    // goes to the guest.
    if (Guest() && !Guest()->Ways().empty()) {
        // Without ways here they are those of a guest that has one itself.
        const bool own = choice < BeforeGuest / 2 && Guest()->MayEnd() && !Here().ways.empty();
        if (!own) return Guest()->WizardNext(choice);
        choice -= BeforeGuest;
    }
    const Designs before = Take();
    const auto& ways = Here().ways;
    // The condition is checked once more with the present state, as it may have changed since the
    // ways were listed.
    const auto way =
        std::find_if(ways.begin(), ways.end(), [&](const auto& w) { return w.choice == choice && IsOpen(w, before); });
    if (way == ways.end()) return Fail(Failure::Kind::BadInput, QObject::tr("There is no such way on.").toStdString());
    if (auto& input = xDocument::GetInputMode()) input->ResetTools(false);

    // An earlier result of this way, if one is remembered. It is moved out of m_ahead, so each
    // exit that doesn't use it has to put it back.
    std::optional<Ahead> ahead = TakeAhead(*way);
    const Prints now = ahead ? PrintOf(before) : Prints();
    // If the prints show that the inputs are still the same, the earlier result comes back without
    // running the acts.
    if (ahead && IsSame(*ahead, now)) return Return(std::move(*ahead)), Status();

    // The remembered result is handed to the designs before the acts run, and again for every new
    // attempt, since Apply starts each one with new copies.
    const Result<Designs> after = Apply(QObject::tr(At(way->to).title), before, way->acts, [&](const Designs& designs) {
        if (ahead) Remember(*ahead, now, designs);
    });
    // What the acts left in past is moved out of the designs, one entry for each jaw, and is used
    // below for keeping handwork.
    std::vector<Past> left;
    if (after)
        for (const auto& design : *after) left.push_back(std::exchange(design->past, {}));
    // Taken before KeepHandwork is given the designs, so these prints stand for what the acts
    // alone produced.
    Prints made = after ? PrintOf(before, *after) : Prints();
    QStringList lost;
    if (ahead && after) {
        std::vector<std::set<int>> unchanged;
        for (std::size_t i = 0; i < before.size(); ++i)
            unchanged.push_back(FindUnchanged(ahead->before[i], now[i], *before[i]));
        lost = KeepHandwork(*ahead, unchanged, left, *after);
    }
    // The document hasn't been changed up to here, so a no simply ends the move.
    const bool goesOn = after && (lost.isEmpty() || !Ask ||
                                  Ask(QObject::tr("What was made by hand will be lost, as what it was made from has "
                                                  "changed: %1.\n\nGo on all the same?")
                                          .arg(lost.join(", "))));
    if (!goesOn) {
        // Put back, so that a later try can still find the earlier result and the handwork in it.
        if (ahead) m_ahead.push_back(std::move(*ahead));
        return after ? Cancelled() : tl::unexpected(after.error());
    }

    // Nothing can fail from here on.
    Differences differences = Compare(before, *after);
    // From here on differences holds the state before the step, which is what the stage needs for
    // going back.
    Exchange(differences);
    // A tool of a hub may have several steps.
    while (m_road.size() > 1 && !LeadsBack(way->to) && At(way->to).hub && HasPassed(way->to)) m_road.pop_back();
    // A way back to the hub adds no stage. Its result is already in the document and stays there,
    // while the list that could reverse it is dropped.
    if (LeadsBack(way->to)) return ReturnToHub(), Status();
    // The stage keeps what Back needs: the step being left, the exchanged differences, the prints
    // of the result and what was remembered ahead. Only a hub also records the free objects, so
    // that their look can be restored on return.
    m_road.push_back({m_wizardStep, std::move(differences), Here().hub ? std::make_shared<FreeObjects>() : nullptr,
                      way->choice, std::move(made), std::exchange(m_ahead, {})});
    // What was remembered beyond the old result becomes what lies ahead of the new step.
    if (ahead) m_ahead = std::move(ahead->further);
    Arrive(way->to);
    return {};
}

/// With what was done since.
void xReconstruction::ReturnToHub() {
    // Takes the last stage as the hub, so the road must not be empty.
    const Stage hub = std::move(m_road.back());
    m_road.pop_back();
    m_ahead.clear();
    if (xReconstruction* const guest = Guest()) {
        hub.objects ? hub.objects->RestoreLook() : FreeObjects::Show();
        // Has to come before the guest is dismissed. It takes the objects that stay out of the
        // guest's ids, and DismissGuest deletes whatever is still listed there.
        guest->LeaveToProject(Here().leaves);
        DismissGuest();
    }
    // Comes last, because Guest and DismissGuest look the guest up by the step that is being left.
    Arrive(hub.step);
}

/// "Model", "Model 2" and so on: the project may have one of an earlier visit.
static void NameApart(xVisualObject& object) {
    const auto taken = [&](const QString& name) {
        return std::ranges::any_of(Doc().GetVisualObjects(), [&](const auto& other) {
            return other.get() != &object && other->GetDisplayText() == name;
        });
    };
    // Each try starts from the first name, so if "Model" and "Model 2" are taken the result is
    // "Model 3" and not "Model 2 3".
    const QString name = object.GetName();
    for (int n = 2; taken(object.GetDisplayText()); ++n) object.SetName(QString("%1 %2").arg(name).arg(n));
}

static bool IsEverShown(const WorkflowTable& table, const Role& role) {
    return std::ranges::any_of(table.steps, [&](const auto& step) { return step.second.shows.count(role) > 0; });
}

/// That takes the place of the objects that it was made from, and the colour of the one with the same number. Where
/// several were at work, those stay that nothing of their number was made from.
void xReconstruction::LeaveToProject(const std::set<Role>& roles) {
    for (Jaw& jaw : m_jaws) {
        std::set<int> left;
        // Once its number is erased here the object no longer belongs to the workflow, and
        // deleting the workflow's objects leaves it alone.
        std::erase_if(jaw.ids, [&](const auto& own) {
            if (!roles.count(own.first.first)) return false;
            left.insert(own.first.second);
            if (xVisualObject* const object = Doc().GetVisualObjectById(own.second)) {
                NameApart(*object);
                // A role that no step shows is left in the project but hidden.
                object->SetVisibility(IsEverShown(m_table, own.first.first), false);
                object->SetOpacity(1, false);
                for (const auto& [part, id] : jaw.values->used)
                    if (const xVisualObject* const source = Doc().GetVisualObjectById(id);
                        source && part.second == own.first.second)
                        object->SetColor(source->GetColor(), false);
            }
            return true;
        });
        // Hides the sources that were replaced. A single source is hidden as soon as anything was
        // left. With sources numbered 1 and 2 and a result only for 2, source 1 stays visible.
        for (const auto& [part, id] : jaw.values->used)
            if (xVisualObject* const source = Doc().GetVisualObjectById(id);
                source && !left.empty() && (jaw.values->used.size() == 1 || left.count(part.second)))
                source->SetVisibility(false, false);
    }
}

/// Undo never crosses a step: Back does.
void xReconstruction::Arrive(int step) {
    m_wizardStep = step;
    m_edited = -1;
    if (Here().guest && !Guest()) {
        // Making a guest may run its WizardShow, which hides what it doesn't know, and it gets its
        // companions only afterwards. The visible ones are noted here and shown again below.
        std::vector<xVisualObject*> seen = GetCompanions();
        std::erase_if(seen, [](const xVisualObject* object) { return !object->GetVisibility(); });
        // Made only on the first arrival. If the step is reached again while its guest still
        // exists, that guest goes on where it stood.
        xReconstruction& guest = *(m_guests[step] = Here().guest(Take()));
        guest.m_activeTooth = m_activeTooth;
        guest.m_companions = m_companions;
        PlanLink::Of(guest) = PlanLink::Of(*this);
        for (xVisualObject* const object : seen) object->SetVisibility(true, false);
    }
    if (auto& history = xDocument::GetUndoManager()) history->Reset();
    Doc().Changed();
    WizardShow();
    Notify();
}

void xReconstruction::DismissGuest() {
    // Objects go first, as the guest's ids are the only list of them.
    if (xReconstruction* const guest = Guest()) guest->DeleteObjects();
    m_guests.erase(m_wizardStep);
}

void xReconstruction::DeleteObjects() {
    // Imported objects are spared, while those of guests are included, because the groups contain
    // them as well.
    for (const auto& group : GetReconstructionObjects(false)) Doc().DeleteVisualObjects(group.objects, false);
}

// Runs acts within the present step, as one entry of undo. A failure is returned before anything
// is exchanged.
Status xReconstruction::Change(const QString& what, const std::vector<AnyAct>& acts) {
    const Designs before = Take();
    const Result<Designs> after = Apply(what, before, acts);
    if (!after) return tl::unexpected(after.error());
    Differences differences = Compare(before, *after);
    // If nothing came out different, there is no undo entry and no new prints are remembered.
    if (std::all_of(differences.begin(), differences.end(),
                    [](const Difference& d) { return d.changed.empty() && d.objects.empty() && !d.used; }))
        return {};
    RememberComputed(PrintOf(before, *after));
    auto entry = std::make_unique<Undo>(*this, std::move(differences));
    // PushPop carries the entry out as well as storing it. Without a history it has to be started
    // by hand.
    if (auto& history = xDocument::GetUndoManager())
        history->PushPop(this, std::move(entry), what);
    else
        entry->OnInitialize();
    if (auto& state = xDocument::GetDocumentState()) state->SceneRepaint();
    return {};
}

// Runs the acts on copies of before and repeats the whole run after each question that the user
// agrees to. Every turn starts from new copies, so nothing half done is carried over. An act has
// to look in agreed before it asks, or the same question would come up again without end.
Result<xReconstruction::Designs> xReconstruction::Apply(const QString& title, const Designs& before,
                                                        const std::vector<AnyAct>& acts,
                                                        const std::function<void(const Designs&)>& prepare) const {
    std::vector<std::set<std::string>> agreed(before.size());
    for (;;) {
        Designs after;
        for (std::size_t i = 0; i < before.size(); ++i)
            after.emplace_back(m_table.kind->make(before[i].get()))->agreed = agreed[i];
        if (prepare) prepare(after);
        const Status done = Run(title, after, acts);
        if (done) return after;
        // A failed design with a question is waiting for consent. A failure without one is final,
        // and so is a question that nobody can be asked.
        const auto asked = std::ranges::find_if(after, [](const auto& design) { return !design->question.empty(); });
        if (asked == after.end() || !Ask) return tl::unexpected(done.error());
        if (!Ask(QString::fromStdString(done.error().text))) return Cancelled();
        // Consent is noted for the jaw that asked and not for the other, which asks for itself.
        agreed[static_cast<std::size_t>(asked - after.begin())].insert((*asked)->question);
    }
}

Status xReconstruction::Run(const QString& title, Designs& designs, const std::vector<AnyAct>& acts) {
    if (acts.empty()) return {};
    // Two jaws can see each other while the acts run. All acts of the first are done before those
    // of the second, so the first sees the other jaw as it was and the second sees the finished
    // first.
    if (designs.size() == 2)
        for (const int i : {0, 1}) designs[i]->opposite = designs[1 - i].get();
    const Status ran = RunWithProgress(title, [&](Job& job) -> Status {
        for (const auto& design : designs)
            for (const AnyAct& act : acts) {
                Status done = act(*design, job);
                // An act may return normally although the user cancelled. That counts as cancelled
                // too, so its result is not used.
                if (done && job.IsCancelled()) done = Cancelled();
                if (done) continue;
                // With several jaws the message names the one that failed. A cancellation needs no
                // such name.
                if (designs.size() > 1 && done.error().kind != Failure::Kind::Cancelled)
                    done.error().text = xDocument::GetBoneType(design->jaw).toStdString() + ": " + done.error().text;
                return done;
            }
        return {};
    });
    // Cleared after a failure too, since these plain pointers must not outlast the designs they
    // point to.
    for (const auto& design : designs) design->opposite = nullptr;
    return ran;
}

// Differences.

/// What has to be exchanged so that the document shows the later designs.
xReconstruction::Differences xReconstruction::Compare(const Designs& before, const Designs& after) const {
    // Designs are matched by index, so both lists need the same jaws in the same order. An entry
    // with an object means add or replace, one without means remove.
    Differences differences;
    for (std::size_t i = 0; i < after.size(); ++i) {
        const Design &was = *before[i], &is = *after[i];
        Difference& difference = differences.emplace_back(Difference{m_table.kind->make(&is), {}, {}, {}});
        difference.values->meshes.clear();
        if (was.used != is.used) difference.used = is.used;
        for (std::size_t f = 0; f < m_table.kind->fields.size(); ++f)
            if (!m_table.kind->fields[f].equal(was, is)) difference.changed.insert(f);
        const auto goes = [&](const Part& part) {  // with its tooth
            return was.teeth.count(part.second) && !is.teeth.count(part.second);
        };
        // Lists parts that are gone. Imported parts and children are not the acts' to remove, so
        // they are skipped. A part also goes if its tooth does: once 14 is no longer among the
        // teeth, its meshes are removed even if an act left them in the design.
        for (const auto& [part, mesh] : was.meshes)
            if (part.second >= 0 && !was.used.count(part) && (goes(part) || !is.meshes.count(part)))
                difference.objects[part];
        // A mesh becomes an object only if it is new or different and its role belongs in the
        // document. Anything else an act leaves in the design is dropped without a message.
        for (const auto& [part, mesh] : is.meshes) {
            const auto old = was.meshes.find(part);
            if (!mesh || part.second < 0 || !m_roles.count(part.first) || goes(part) || is.used.count(part) ||
                (old != was.meshes.end() && old->second == mesh))
                continue;
            difference.objects[part] = Make(part, *mesh, is);
        }
    }
    return differences;
}

/// A design also holds the scan of the jaw on the other side.
static bool IsUpper(const Part& part, const Design& design) {
    // The inequality works as an exclusive or. For an upper design an ordinary part gives true and
    // the antagonist false, for a lower design it is the other way round.
    return (design.jaw == xDocument::Maxilla) != (part.first.type == TCADObjectType::ModelAntagonist);
}

std::shared_ptr<xMeshLabel> xReconstruction::Make(const Part& part, xPolyData& mesh, const Design& design) const {
    const auto& [role, tooth] = part;
    QString name = role.name;
    // Articulator parts have no tooth: their number is FirstArticulatorPart plus the index in the
    // library, so the first one has index 0.
    if (role == ArticulatorPart)
        name = design.articulation.library->parts[static_cast<std::size_t>(tooth - FirstArticulatorPart)].type;
    else if (tooth)
        name += ' ' + PlaceOf(part, design);
    else if (m_jaws.size() > 1 && !(role == MovementMarker))
        name += ' ' + xDocument::GetBoneType(design.jaw);
    // A name from the kind of design wins over the one put together above, unless it is empty.
    if (m_table.kind->name)
        if (const QString own = m_table.kind->name(design, part); !own.isEmpty()) name = own;
    // The number is only reserved in the object itself. Until Exchange adds it to the document
    // another object may get the same one, and Exchange then gives it a new number.
    auto object = std::make_shared<xMeshLabel>(name, role.type, Doc().GetFirstAvailableObjectId(), &mesh);
    object->SetMaxilla(IsUpper(part, design));
    object->SetUndercutDirection(UndercutDirection(part, mesh, design).data());
    return object;
}

QString xReconstruction::PlaceOf(const Part& part, const Design& design) const {
    return m_table.kind->place ? m_table.kind->place(design, part) : ToothText(part.second);
}

/// What is made for a tooth comes off as its jaw's scan does, until its own direction is known.
ml::vec3d xReconstruction::UndercutDirection(const Part& part, xPolyData& mesh, const Design& design) const {
    // Looks for the scan of the same jaw, a Model with tooth number 0. For a part that is itself
    // without a tooth, or if there is no scan, the direction is computed from the mesh.
    for (const Jaw& jaw : m_jaws)
        for (const auto* numbers : jaw.Numbers())
            for (const auto& [scan, id] : *numbers)
                if (part.second && jaw.values->jaw == design.jaw && !scan.second &&
                    scan.first.type == TCADObjectType::Model)
                    if (const xMeshLabel* const object = Doc().GetMeshLabelById(id))
                        return ml::vec3d(object->GetUndercutDirection());
    return FindUndercutDirection(mesh, IsUpper(part, design));
}

// Gives shared ownership, because a removed object has to live on in its difference after the
// document has dropped it.
std::shared_ptr<xMeshLabel> xReconstruction::Share(int id) {
    for (const auto& object : Doc().GetVisualObjects())
        if (object->GetId() == id) return std::dynamic_pointer_cast<xMeshLabel>(object);
    return nullptr;
}

/// Its own reverse: Next, Back, undo and redo all end here.
void xReconstruction::Exchange(Differences& differences) {
    // Needs a difference for each jaw. Settings and the used objects are swapped first, then the
    // parts, and whatever the document had ends up in the difference.
    for (std::size_t i = 0; i < m_jaws.size(); ++i) {
        auto& [values, ids] = m_jaws[i];
        Difference& difference = differences[i];
        for (const std::size_t field : difference.changed)
            m_table.kind->fields[field].exchange(*difference.values, *values);
        if (difference.used) std::swap(*difference.used, values->used);
        for (auto& [part, other] : difference.objects) {
            const auto number = ids.find(part);
            std::shared_ptr<xMeshLabel> here = number == ids.end() ? nullptr : Share(number->second);
            if (here && other) {
                ExchangeContent(*here, *other);
                continue;
            }
            // Reached if only one side has an object. One that is here leaves the document and is
            // kept in the difference, one that is there is added. A number whose object no longer
            // exists is simply erased.
            if (number != ids.end()) ids.erase(number);
            if (here) Doc().DeleteVisualObject(here.get(), false);
            if (other) {
                // Its number may have been given away since the project was loaded.
                if (Doc().GetVisualObjectById(other->GetId())) other->SetId(Doc().GetFirstAvailableObjectId());
                ids[part] = other->GetId();
                // The look is set before the object is added, so that it enters the scene with the
                // right visibility.
                Look(*other, part);
                Doc().AddVisualObject(other, false);
            }
            other = std::move(here);
        }
    }
}

// The scene.

/// Children are to be seen where they were made, and added gum wherever its jaw is.
void xReconstruction::Look(xMeshLabel& object, const Part& part) const {
    // The steps of the innermost guest decide, so gum of the host follows what the guest shows.
    const auto& shows = GetCurrent().Here().shows;
    const auto isJaw = [](const auto& one) {
        return one.second > 0 && (one.first.type == TCADObjectType::Model || one.first.type == VirtualGingiva.type);
    };
    const bool isGum = part.first == VirtualGingiva;
    // Gum takes the opacity of the first visible jaw scan or gum entry, even if the step doesn't
    // list gum itself.
    const auto shown = isGum ? std::ranges::find_if(shows, isJaw) : shows.find(part.first);
    // Parts of a tooth or jaw can be seen in each step that lists them, children only in a step
    // that makes their role or at the start of the road.
    const bool isHere = part.second >= 0 || isGum || m_road.empty() || Here().makes.count(part.first);
    object.SetVisibility(isHere && shown != shows.end(), false);
    if (shown != shows.end()) object.SetOpacity(shown->second, false);
}

// Hides everything but pictures and companions and then shows what the step lists. The order
// matters, as the workflow's own objects are hidden along with the rest. If there is a guest, it
// does all of this instead.
void xReconstruction::WizardShow() const {
    if (Guest()) return Guest()->WizardShow();
    std::vector<xVisualObject*> companions = GetCompanions();
    if (m_table.HasHub()) {
        const auto free = FreeObjects::Find();
        // After another workflow had hidden them all.
        if (std::ranges::none_of(free, [](const auto& object) { return object->GetVisibility(); })) FreeObjects::Show();
        for (const auto& object : free) companions.push_back(object.get());
    }
    for (const auto& object : Doc().GetVisualObjects())
        if (!IsPicture(object->GetType()) && !std::ranges::count(companions, object.get()))
            object->SetVisibility(false, false);
    const auto show = [](const xReconstruction& owner, bool onlyGum) {
        for (const Jaw& jaw : owner.m_jaws)
            for (const auto* numbers : jaw.Numbers())
                for (const auto& [part, id] : *numbers)
                    if (!onlyGum || part.first == VirtualGingiva)
                        if (xMeshLabel* const object = Doc().GetMeshLabelById(id)) owner.Look(*object, part);
    };
    show(*this, false);
    // Looks for workflows that this one stands in for as a guest, and shows their gum but nothing
    // else of theirs.
    for (const auto& known : Doc().GetReconstructions())
        if (const auto* const host = dynamic_cast<const xReconstruction*>(known.get());
            host && host != this && &host->GetCurrent() == this)
            show(*host, true);
    if (auto& state = xDocument::GetDocumentState()) {
        state->NotifyObjectsChange(nullptr, TVisualObjectEvent::Added, -1);
        state->SceneRepaint();
    }
}

// For the document.

bool xReconstruction::ContainsObject(int objectId) const {
    for (const Jaw& jaw : m_jaws)
        for (const auto* numbers : jaw.Numbers())
            for (const auto& [part, id] : *numbers)
                if (id == objectId) return true;
    // Guests of all steps are asked, not only the present one, since their objects are in the
    // document as well.
    return std::any_of(m_guests.begin(), m_guests.end(),
                       [&](const auto& guest) { return guest.second->ContainsObject(objectId); });
}

void xReconstruction::AddChildObjectId(int parentId, int childId) {
    // Pieces of an object are no children of it to the document.
    const xVisualObject* const child = Doc().GetVisualObjectById(childId);
    // Gum is told from a cut-off piece by its type and by having the parent among its parent
    // numbers.
    const bool isGum =
        child && child->GetType() == VirtualGingiva.type && std::ranges::count(child->GetParentIds(), parentId);
    // A piece takes the role of its parent, gum keeps its own. Child 40 is stored under part
    // number -40, which can't collide with a tooth. Gum may also rest on an imported object,
    // pieces are only recorded for own ones. The loop runs over a copy because its body adds to
    // jaw.ids.
    for (Jaw& jaw : m_jaws)
        for (const auto* numbers : jaw.Numbers())
            for (const auto& [part, id] : std::map(*numbers))
                if (id == parentId && (isGum || numbers == &jaw.ids))
                    jaw.ids[{isGum ? VirtualGingiva : part.first, -childId}] = childId;
    for (const auto& [step, guest] : m_guests) guest->AddChildObjectId(parentId, childId);
}

bool xReconstruction::IsChildObject(int objectId) const {
    const auto isChild = [objectId](const auto& own) { return own.first.second < 0 && own.second == objectId; };
    return std::ranges::any_of(m_jaws, [&](const Jaw& jaw) { return std::ranges::any_of(jaw.ids, isChild); }) ||
           std::ranges::any_of(m_guests, [&](const auto& guest) { return guest.second->IsChildObject(objectId); });
}

std::vector<xObjectsSubGroup> xReconstruction::GetReconstructionObjects(bool withImported) const {
    std::vector<xObjectsSubGroup> groups;
    const auto add = [&](const QString& name, const std::vector<xVisualObject*>& objects, bool hidden) {
        // Groups are joined by name and by whether they are hidden, so one name can appear twice,
        // once for each.
        auto group = std::find_if(groups.begin(), groups.end(),
                                  [&](const auto& g) { return g.name == name && g.hidden == hidden; });
        if (group == groups.end()) group = groups.insert(groups.end(), {name, {}, hidden});
        group->objects.insert(group->objects.end(), objects.begin(), objects.end());
    };
    // What no step shows is only there to work with.
    const auto isShown = [this](const Role& role) {
        return role == VirtualGingiva || role == ArticulatorPart || role == MovementMarker || role == SweptSurface ||
               IsEverShown(m_table, role);
    };
    // With byTooth set, parts with a real tooth number are grouped by tooth. Articulator parts are
    // kept out of that, as their numbers count library parts.
    for (const Jaw& jaw : m_jaws)
        for (const auto* numbers : jaw.Numbers())
            for (const auto& [part, id] : *numbers)
                if (withImported || numbers == &jaw.ids)
                    if (xVisualObject* const object = Doc().GetVisualObjectById(id))
                        add(m_table.byTooth && teeth::IsToothNumber(part.second) && !(part.first == ArticulatorPart)
                                ? QObject::tr("Tooth %1").arg(ToothText(part.second))
                                : TreeGroups::Find(m_table.element, part.first, *jaw.values),
                            {object}, !isShown(part.first));
    // Groups of guests are merged into those of the same name, so the tree doesn't show where a
    // guest did the work.
    for (const auto& [step, guest] : m_guests)
        for (const auto& group : guest->GetReconstructionObjects(withImported))
            add(group.name, group.objects, group.hidden);
    const QString articulator = QObject::tr(ArticulatorPart.name);  // long, and seldom looked for
    // Stable, so the other groups stay in the order in which they were found and only the
    // articulator moves to the end.
    std::ranges::stable_partition(groups, [&](const auto& group) { return group.name != articulator; });
    return groups;
}
