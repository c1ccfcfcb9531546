/*
 * Brings the jaw scan, implants, pins, sleeves, prosthesis and nerves of the plan into a stacked
 * guide design, and keeps them in step with the plan later. Take collects a new case around
 * TakePlan, and KeepSources records in the PlanLink which surfaces and planned items the guides
 * rest on. When the user returns to a design, FollowPlan compares that record with the plan, takes
 * the implants and pins anew if they changed, and then writes a new record. The tolerances travel
 * through the settings, so whoever changes one must write it before calling TakePlan.
 */
#include "VexelView/cad/stackedguides/StackedMaterial.h"

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"
#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "VexelView/cad/sandbox/PlanObjects.h"
#include "VexelView/cad/stackedguides/TVadoraPluginGuideTypeSelectionWidget.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/cad/workflows/PlannedImplants.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

using namespace StackedGuideWorkflow;

namespace {

/// To print the jaw itself, where the guides are made on a scan of its gum.
TSurface* FindBone(const std::vector<TSurface*>& scans) {
    const auto isBone = [](const TSurface* scan) {
        return scan->GetDisplayText().contains("bone", Qt::CaseInsensitive);
    };
    const auto found = std::ranges::find_if(scans, isBone);
    // The front scan is the one the guides are made on, so when it is the bone there is nothing to
    // add. Only the first match counts: with "Bone A" in front and "Bone B" behind it, the result
    // is null.
    return found == scans.end() || *found == scans.front() ? nullptr : *found;
}

}  // namespace

Result<std::shared_ptr<const StackedPlan>> stackedmaterial::TakePlan(TMainForm& form, bool isUpper) {
    auto plan = std::make_shared<StackedPlan>();
    // The value the plan starts with serves as the default, so a missing setting leaves it
    // unchanged.
    plan->pinTolerance = static_cast<float>(ReadFloatSetting(Tolerances, PinToleranceKey, plan->pinTolerance));
    plan->sleeveTolerance = static_cast<float>(ReadFloatSetting(Tolerances, SleeveToleranceKey, plan->sleeveTolerance));
    auto sleeves = GuideSupports(form, isUpper, {}, {plan->pinTolerance, plan->sleeveTolerance});
    if (!sleeves) return tl::unexpected(sleeves.error());
    plan->implants = TakePlannedImplants(form);
    for (PlannedSleeve& planned : *sleeves) {
        // The planned number is the key for the site and for its bodies, which is how a panel
        // finds the support that belongs to a site.
        StackedSite& site = plan->sites[planned.Number];
        site.name = QString::fromStdString(planned.Support.Name);
        site.sleeveMaker = planned.SleeveMaker;
        site.sleeveModel = planned.SleeveName;
        site.isPin = planned.IsPin;
        site.sleeve = planned.Support.Sleeve;
        // The hole starts as wide as the seat of the sleeve. They are separate fields because the
        // panels let the user change the hole alone.
        site.sleeveDiameter = site.holeDiameter = static_cast<float>(planned.SeatDiameter);
        // Moves the mesh out of the planned sleeve, so each can be put only once. A null mesh
        // leaves no entry, and a lookup by role and number then finds nothing.
        const auto put = [&](const Role& role, int number, xPolyDataPtr& mesh) {
            if (mesh) plan->bodies[{role, number}] = MeshPtr(std::move(mesh));
        };
        put(planned.IsPin ? Pin : Implant, planned.Number, planned.Body);
        put(Sleeve, planned.Number, planned.Sleeve);
        put(Hole, planned.Number, planned.Hole);
        // One sleeve can have several bores, told apart by steps of NextBore: three bores of site
        // 4 get the numbers 4, 4 + NextBore and 4 + 2 * NextBore. Site numbers that differ by a
        // multiple of NextBore would collide.
        for (int number = planned.Number; xPolyDataPtr & bore : planned.Bores) {
            put(Bore, number, bore);
            number += NextBore;
        }
    }
    return plan;
}

// Everything that can fail or be cancelled comes before TakeNerves, because that call alters the
// document. A start that is given up leaves the nerves there as they were.
Result<WorkflowCase> stackedmaterial::Take(TMainForm& form, bool asksKind) {
    const auto scans = FindGuideScans(form);
    if (scans.empty())
        return Fail(
            Failure::Kind::NotFound,
            QObject::tr("These guides are made on a scan of the jaw, or on its bone. Import one first.").toStdString());
    WorkflowCase begin;
    begin.isUpper = IsForUpperJaw(form, *scans.front());
    const auto plan = TakePlan(form, begin.isUpper);
    if (!plan) return tl::unexpected(plan.error());
    // TakePlan returns a plan that can't be altered, so the kind and the bone are added to a copy.
    auto whole = std::make_shared<StackedPlan>(**plan);
    // Without any site there is nothing to choose a kind for, and it stays unset.
    if (asksKind && !whole->sites.empty()) {
        whole->kind = TVadoraPluginGuideTypeSelectionWidget::Ask(*whole, &form);
        if (!whole->kind) return Fail(Failure::Kind::Cancelled, "");
    }
    if (const TSurface* const bone = FindBone(scans))
        whole->bodies[{BoneBase, 0}] = planmesh::InCad(*bone, *form.Volume());
    begin.stackedPlan = whole;
    if (const TSurface* const prosthesis = FindProsthesis(form))
        begin.prosthesis = planmesh::InCad(*prosthesis, *form.Volume());
    (begin.isUpper ? begin.upperJaw : begin.lowerJaw) = planmesh::InCad(*scans.front(), *form.Volume());
    begin.companions = TakeNerves(form);
    return begin;
}

// Deletes all nerves among the free objects and imports those of the plan, so ids from an earlier
// call are void and the caller has to store the new ones. The search runs twice, first for what to
// delete and then for what has arrived.
std::vector<int> stackedmaterial::TakeNerves(TMainForm& form) {
    const auto find = [] {
        constexpr TCADObjectType nerve{98};
        std::vector<xVisualObject*> nerves;
        for (const auto& object : FreeObjects::Find())
            if (object->GetType() == nerve) nerves.push_back(object.get());
        return nerves;
    };
    xDocument& document = *xDocument::GetInstance();
    document.DeleteVisualObjects(find(), false);
    planobjects::Import(form, document, [](const TObject3D& item) { return dynamic_cast<const TNerve*>(&item); });
    std::vector<int> ids;
    for (const xVisualObject* const nerve : find()) ids.push_back(nerve->GetId());
    return ids;
}

void stackedmaterial::KeepSources(const xReconstruction& workflow, const std::vector<TSurface*>& scans, bool isUpper,
                                  const TMainForm& form) {
    const auto& plan = static_cast<const TItem3DCollection&>(*form.Item3DCollection);
    PlanLink& link = PlanLink::Of(workflow);
    link.sources = sources::OfGuide(plan, {scans.begin(), scans.end()}, isUpper).ToText();
    // Earlier agreements referred to the sources just replaced, so they don't carry over to the
    // new record.
    link.agreed.clear();
}

// Needs at least one guide scan, which Take has made sure of for a new design. A missing bone or
// prosthesis goes into the list as null.
void stackedmaterial::KeepSources(const xReconstruction& workflow, const TMainForm& form) {
    const auto scans = FindGuideScans(form);
    KeepSources(workflow, {scans.front(), FindBone(scans), FindProsthesis(form)}, IsForUpperJaw(form, *scans.front()),
                form);
}

void stackedmaterial::FollowPlan(xReconstruction& workflow, TMainForm& form) {
    // Done before any comparison, so the nerves are current even when the function returns early.
    workflow.SetCompanions(TakeNerves(form));
    const PlanLink& link = PlanLink::Of(workflow);
    const QStringList changes = designsources::Changes(workflow, link.sources, form);
    std::vector<TSurface*> scans;
    // A moved plan counts as a changed scan, since the design's surfaces then no longer lie where
    // the plan has them.
    bool isScanChanged = link.transform != studyframe::GetPlan();
    for (const plan::Source& one : plan::Sources::FromText(link.sources).of) {
        if (!one.isSurface) continue;
        isScanChanged |= changes.contains(one.name);
        // The record holds ids, not pointers, so the surfaces are looked up among those the plan
        // has now. They are needed to write the record again after the change.
        for (TSurface* const surface : planmesh::All(form))
            if (surface->Id() == one.id) scans.push_back(surface);
    }
    if (changes.isEmpty() || isScanChanged) return;  // going on asks about those
    const bool isUpper = workflow.Take().front()->jaw == xDocument::Maxilla, isCut = workflow.HasPassed(CreatePinGuide);
    if (isCut && !form.AskCautiously(QObject::tr("Warning"),
                                     QObject::tr("The plan changed since these guides were made: %1. Do you want to "
                                                 "make them anew? You get back to their shell, and \"Apply Changes\" "
                                                 "leads on from there.")
                                         .arg(changes.join(", "))))
        return;
    // May run later from the page, so the scans and the jaw are copied, while the workflow and the
    // form are referred to and must still exist then.
    const auto follow = [=, &workflow, &form] {
        const QString what = QObject::tr("Importing Objects");
        const auto plan = TakePlan(form, isUpper);
        if (!Succeeded(plan, what)) return;
        const Act<StackedGuideDesign> act = StackedGuideWorkflow::FollowPlan(*plan);
        // Recorded only once the design has taken the plan. After a failure the old record stays,
        // and the same changes are found the next time.
        if (Succeeded(workflow.Change(what, {Workflow<StackedGuideDesign>::Any(act)}), what))
            KeepSources(workflow, scans, isUpper, form);
    };
    // Before the cut the new plan can go straight into the design, as no finished guide depends on
    // it yet.
    if (!isCut) return follow();
    while (&workflow.GetCurrent() != &workflow && workflow.WizardBack()) {  // out of what stands in for a step
    }
    if (TWorkflowPage* const page = TWorkflowPage::FindOpen(form)) page->GoBackTo(CreatePinGuide, follow, {});
}
