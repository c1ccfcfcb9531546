/*
 * Offers other shapes for the crown of a tooth: the mirrored tooth of the other side, the body
 * from the plan, crowns of other workflows and meshes that belong to no design. An entry for a
 * single shape remembers numbers only; once chosen, it looks up the workflow and the source again
 * and makes an act from them. The entry for all teeth carries acts made along with the menu. Every
 * act goes through Connect to the workflow's Change under the name of a step, and an empty act
 * changes nothing.
 */
#include "VexelView/cad/crowns/CrownShapeMenu.h"

#include <QApplication>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/CrownShapes.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace CrownWorkflow;
using CrownReconstruction = Reconstruction<CrownDesign>;

namespace {

/// Separated from a scan.
constexpr TCADObjectType segmented{95};

/// Crowns that other workflows have for the tooth: from setups, scans and earlier designs.
std::vector<const xMeshLabel*> FindElsewhere(const xReconstruction& own, int tooth) {
    std::vector<const xMeshLabel*> found;
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const other = dynamic_cast<const xReconstruction*>(known.get());
        // The workflow's own crowns would only replace themselves.
        if (!other || other == &own) continue;
        for (const Role& role : other->GetTable().GetRoles())
            if (role.type == TCADObjectType::Crown || role.type == segmented)
                if (const xMeshLabel* const crown = other->Find({role, tooth})) found.push_back(crown);
    }
    return found;
}

/// For each tooth the first crown that other workflows have.
std::vector<Act<CrownDesign>> ReplaceAll(const CrownReconstruction& workflow) {
    std::vector<Act<CrownDesign>> acts;
    // Teeth that have no crown elsewhere get no act and so keep what they have. The meshes are
    // fetched now, while the menu is being built, unlike those of AddShape.
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            if (const auto found = FindElsewhere(workflow, tooth); !found.empty())
                acts.push_back(ReplaceCrown(tooth, PatientMesh(*found.front())));
    return acts;
}

// Makes one act of several, so that they go to Change as a single one. They run in the given
// order; the first failure is returned and the rest don't run. The list is captured by value,
// since the act outlives the caller's vector.
Act<CrownDesign> Together(const std::vector<Act<CrownDesign>>& acts) {
    return [acts](CrownDesign& design, Job& job) -> Status {
        for (const Act<CrownDesign>& act : acts)
            if (Status done = act(design, job); !done) return done;
        return {};
    };
}

/// As it is being worked on.
const xMeshLabel* FindCrown(const xReconstruction& workflow, int tooth) {
    // What was merged takes precedence; the plain crown is used only where there is no merged one.
    const xMeshLabel* const merged = workflow.Find({Merged, tooth});
    return merged ? merged : workflow.Find({Crown, tooth});
}

/// The body of that tooth in the plan, or null.
const TItem3D* FindPlanned(const TMainForm& form, int tooth) {
    return dynamic_cast<const TItem3D*>(form.Item3DCollection->FindItem(ToothText(tooth), _TOOTH_OBJECT));
}

// Adds entries for one tooth of one workflow. An object of this class lives only while the menu is
// being built, so the connections must not capture it: they copy the numbers and the texts that
// they need.
class Entries {
public:
    Entries(int workflow, int tooth) : m_workflow(workflow), m_tooth(tooth) {}

    void Add(QMenu& menu, const QString& text, const Act<CrownDesign>& act, const QString& step) const {
        // The act is fixed already, so the workflow that Connect finds isn't needed to make it.
        Connect(
            menu.addAction(text), [=](CrownReconstruction&) { return act; }, step);
    }
    /// The object's shape as it is when the entry is chosen.
    void AddShape(QMenu& menu, const QString& text, const xMeshLabel& object, bool mirrored) const {
        // Captures the id and not the object, which may be deleted or changed while the menu is
        // open.
        const auto replace = [id = object.GetId(), mirrored, tooth = m_tooth](CrownReconstruction& workflow) {
            const xMeshLabel* const source = xDocument::GetInstance()->GetMeshLabelById(id);
            // Null is passed on: without the source there is no shape, and without a crown in the
            // tooth's place MirrorInto gives none. Both end in an empty act, which Connect
            // ignores. The second variable reads the first, so their order matters.
            const MeshPtr shape = source ? PatientMesh(*source) : nullptr,
                          placed = shape && mirrored ? MirrorInto(workflow, tooth, *shape) : shape;
            return placed ? ReplaceCrown(tooth, placed) : Act<CrownDesign>();
        };
        Connect(menu.addAction(text), replace, QObject::tr("Replace"));
    }

    void AddPlanned(QMenu& menu) const {
        const auto* const plan = dynamic_cast<const TMainForm*>(frmmainform.data());
        // Looked up twice: here to decide whether there is an entry at all, and again when it is
        // chosen, since the plan may have changed by then.
        if (!plan || !FindPlanned(*plan, m_tooth)) return;
        const auto take = [tooth = m_tooth](CrownReconstruction&) {
            const auto* const form = dynamic_cast<const TMainForm*>(frmmainform.data());
            const TItem3D* const planned = form ? FindPlanned(*form, tooth) : nullptr;
            MeshPtr crown = planned ? planmesh::InCad(*planned, *form->Volume()) : nullptr;
            return crown ? ReplaceCrown(tooth, std::move(crown)) : Act<CrownDesign>();
        };
        Connect(menu.addAction(QObject::tr("Planner")), take, QObject::tr("Replace"));
    }

private:
    // The way that all entries share. `make` runs only when the entry is chosen, with the workflow
    // that has the number at that time. If the workflow is gone or `make` gives an empty act,
    // nothing is changed.
    void Connect(const QAction* entry, const std::function<Act<CrownDesign>(CrownReconstruction&)>& make,
                 const QString& step) const {
        const auto change = [make, step, id = m_workflow] {
            auto* const found = FindCrownWorkflow(id);
            const Act<CrownDesign> act = found ? make(*found) : Act<CrownDesign>();
            if (act) Succeeded(found->Change(step, {act}), step);
        };
        // Queued, so that the change, which can replace objects listed in the menu, runs after the
        // trigger has returned.
        QObject::connect(entry, &QAction::triggered, qApp, change, Qt::QueuedConnection);
    }

    const int m_workflow, m_tooth;
};

}  // namespace

CrownReconstruction* FindCrownWorkflow(int id) {
    auto* const found = dynamic_cast<xReconstruction*>(xDocument::GetInstance()->GetReconstructionById(id));
    // What is current may be something else than a workflow of crowns; then the cast gives null,
    // just as for an unknown number.
    return found ? dynamic_cast<CrownReconstruction*>(&found->GetCurrent()) : nullptr;
}

std::vector<const xMeshLabel*> FindImported() {
    std::vector<const xMeshLabel*> found;
    for (const xVisualObject* const object : xDocument::GetInstance()->GetUnarrangedVisualObjects())
        if (const auto* const mesh = dynamic_cast<const xMeshLabel*>(object); mesh && mesh->GetMesh()->HasPointsPolys())
            found.push_back(mesh);
    return found;
}

xMeshLabel* FindGingiva(int jaw) {
    constexpr TCADObjectType Upper{160}, Lower{161};
    // The first match counts, and any jaw but the upper one is taken as the lower. FindImported
    // gives const objects, hence the second lookup by id for one that may be changed.
    for (const xMeshLabel* const one : FindImported())
        if (one->GetType() == (jaw == xDocument::Maxilla ? Upper : Lower))
            return xDocument::GetInstance()->GetMeshLabelById(one->GetId());
    return nullptr;
}

MeshPtr MirrorInto(const CrownReconstruction& workflow, int tooth, xPolyData& opposite) {
    // The crown that stands there tells where the mirrored shape has to go, so without one there
    // is nothing to fit it to.
    const xMeshLabel* const standing = FindCrown(workflow, tooth);
    if (!standing) return nullptr;
    const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
    const int number = teeth::MirroredNumber(tooth);
    // The other tooth needn't be part of this design, for instance when its shape comes from
    // another workflow. Its direction is asked for only if it is; otherwise a default vector is
    // passed on.
    const ml::vec3f up = design.teeth.count(number) ? design.DirectionOf(number) : ml::vec3f();
    return Mirrored(opposite, up, *PatientMesh(*standing), design.DirectionOf(tooth));
}

bool IsModelation(const QString& panel) {
    return panel == "CrownModelation" || panel == "ShellModelation";
}

void AddShapeEntries(QMenu& menu, int id, int tooth) {
    // The number has to belong to an existing workflow of crowns, as the result is used without a
    // check.
    const CrownReconstruction& workflow = *FindCrownWorkflow(id);
    const Entries entries(id, tooth);
    const int opposite = teeth::MirroredNumber(tooth);
    const xMeshLabel* modelled = FindCrown(workflow, opposite);
    // The workflow's own crown of the other side comes first. Only without one does the first from
    // another workflow stand in, and without either the entry is left out.
    if (const auto others = FindElsewhere(workflow, opposite); !modelled && !others.empty()) modelled = others.front();
    if (modelled) entries.AddShape(menu, QObject::tr("Mirror Modelled Crown"), *modelled, true);

    QMenu* const imported = menu.addMenu(QObject::tr("Select From Imported"));
    const std::vector<Act<CrownDesign>> all = ReplaceAll(workflow);
    // For a single tooth the entries below do the same. With three restored teeth, two of which
    // have crowns elsewhere, there are two acts: the entry appears and the third tooth stays as it
    // is.
    if (all.size() > 1) entries.Add(*imported, QObject::tr("All Teeth"), Together(all), QObject::tr("Replace Teeth"));
    entries.AddPlanned(*imported);
    for (const xMeshLabel* const crown : FindElsewhere(workflow, tooth))
        entries.AddShape(*imported, crown->GetDisplayText(), *crown, false);
    for (const xMeshLabel* const mesh : FindImported())
        entries.AddShape(*imported, mesh->GetDisplayText(), *mesh, false);
    // Without shapes the submenu stays visible but can't be opened.
    imported->menuAction()->setEnabled(!imported->isEmpty());
}
