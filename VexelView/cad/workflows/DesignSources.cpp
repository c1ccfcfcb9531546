/*
 * Keeps with a workflow, as text in its PlanLink, what of the plan it was begun on, and compares
 * that with the plan as it is now. Begin writes this record, joined with those of the designs
 * whose scans are taken over. Later MayGoOn asks before a step and MayLeave before files are
 * written.
 */
#include "VexelView/cad/workflows/DesignSources.h"

#include <set>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/window/TMainForm.h"

/// Older projects keep them with the scans.
static QString Known(const xReconstructionBase& workflow, const QString& own, const TMainForm& form) {
    // The workflow's own record goes first. The items are searched by its hash when that record is
    // empty.
    return own.isEmpty() ? designedon::Find(*form.Item3DCollection, workflow.GetHash()).ToText() : own;
}

/// Of one surface the design has an older state, which is what was taken from it.
static void Include(plan::Sources& made, plan::Sources design, const TItem3DCollection& items) {
    // An empty record takes over the design's transform, which also makes the two equal for the
    // test below.
    if (made.IsEmpty()) made.planTransform = design.planTransform;
    if (made.planTransform != design.planTransform) {
        // What lies as it did gets its place in the turned images. The rest stays different from all that is there.
        const QStringList changed = sources::Changes(design.ToText(), items);
        // Both the changes and the renewed copy are taken while `design` is still whole. If it
        // holds A and B and just B has changed, A then comes from the renewed copy and B stays in
        // its old state.
        const plan::Sources now = sources::Renewed(design, items);
        std::erase_if(design.of, [&changed](const plan::Source& one) { return !changed.contains(one.name); });
        for (const plan::Source& one : now.of)
            if (!changed.contains(one.name)) design.of.push_back(one);
    }
    for (const plan::Source& one : design.of) {
        // The design's entry replaces one with the same id. Entries without an id can't be
        // matched, so they are added beside what is there.
        std::erase_if(made.of, [&one](const plan::Source& own) { return !one.id.isEmpty() && own.id == one.id; });
        made.of.push_back(one);
    }
}

void designsources::Begin(xReconstruction& workflow, const std::vector<TSurface*>& surfaces, const TMainForm& form,
                          const std::vector<const xReconstructionBase*>& designs) {
    std::vector<const TItem3D*> all(surfaces.begin(), surfaces.end());
    // Implants are matched by their number in FDI notation, since the design keeps them under
    // that. Deleted ones are still among the items and have to be left out.
    for (const auto& design : workflow.Take())
        for (const TObject3D* const item : form.Item3DCollection->AllItems())
            if (const auto* const implant = dynamic_cast<const TImplant*>(item);
                implant && !implant->IsDeleted() && design->implants.count(TTeethUtil::ToFdi(implant->GetName())))
                all.push_back(implant);
    plan::Sources made = sources::Of(all, plan::Place | plan::Shape | plan::Lean | plan::Needed);
    for (const xReconstructionBase* const design : designs)
        Include(made, plan::Sources::FromText(Known(*design, PlanLink::Of(*design).sources, form)),
                static_cast<const TItem3DCollection&>(*form.Item3DCollection));
    PlanLink::Of(workflow).sources = made.ToText();
    // Marks the surfaces with the hash by which Known searches.
    for (TSurface* const surface : surfaces) designedon::Remember(*surface, workflow.GetHash(), workflow.GetName());
}

QStringList designsources::Changes(const xReconstructionBase& workflow, const QString& made, const TMainForm& form) {
    QStringList changes = sources::Changes(made, *form.Item3DCollection, sources::Where::InCad);
    // The turned images count as a change of their own, even if no item differs.
    if (PlanLink::Of(workflow).transform != studyframe::GetPlan()) changes << QObject::tr("position of the images");
    return changes;
}

bool designsources::MayGoOn(const xReconstructionBase& workflow, TMainForm& form) {
    // With this set, nothing is compared and nothing asked.
    if (PlanLink::Of(workflow).isTold) return true;
    const QString made = Known(workflow, PlanLink::Of(workflow).ToGoOn(), form);
    const QStringList changes = Changes(workflow, made, form);
    if (changes.isEmpty()) return true;
    // A refusal leaves the record as it was, so the same changes are found at the next try.
    if (!form.AskCautiously(
            QObject::tr("Warning"),
            QObject::tr("The plan changed since this design was begun on it: %1. The design stays as it "
                        "was. To follow the plan, add the reconstruction again.")
                    .arg(changes.join(", ")) +
                "\n\n" + QObject::tr("Do you want to proceed anyway?")))
        return false;
    const auto& plan = static_cast<const TItem3DCollection&>(*form.Item3DCollection);
    // Just `agreed` moves on to the present plan. `sources` still says what the design was made
    // on, and MayLeave compares with that.
    PlanLink::Of(workflow).agreed = sources::Renewed(plan::Sources::FromText(made), plan).ToText();
    return true;
}

bool designsources::MayLeave(const xReconstructionBase& workflow, TMainForm& form) {
    return sources::MayLeave(form, workflow.GetName(), Known(workflow, PlanLink::Of(workflow).sources, form));
}

bool designsources::MayLeave(const std::vector<xVisualObject*>& objects, TMainForm& form) {
    // A set, so that a design is asked about once however many of its objects are given. Objects
    // that belong to none yield null, which must go before the pointers are followed.
    std::set<const xReconstructionBase*> designs;
    for (const xVisualObject* const object : objects) designs.insert(GetReconstructionOf(*object));
    designs.erase(nullptr);
    // Stops at the first refusal, without asking about the rest. With no designs at all the answer
    // is yes.
    return std::ranges::all_of(designs, [&](const auto* design) { return MayLeave(*design, form); });
}
