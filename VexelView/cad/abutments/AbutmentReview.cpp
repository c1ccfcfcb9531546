/*
 * Gathers what a review of finished abutments and crowns needs: the bodies, what is known to be
 * wrong with them, their margins, and the ways back to change them. Findings and margins are
 * worked out once, when the review is made, while bodies and actions are passed as functions that
 * the review can call later. Those functions refer to the workflow and the form, which therefore
 * have to outlive the review. Actions are about the tooth active when they are asked for; they
 * lead back to a step already passed or open a dialog.
 */
#include "VexelView/cad/abutments/AbutmentReview.h"

#include <QAbstractButton>

#include "VexelCAD/library/abutments/PostEdits.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/cad/review/ReviewPanel.h"
#include "VexelView/cad/scanbodies/GoToScanBody.h"
#include "VexelView/cad/scanbodies/TImplantRotationWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/window/TMainForm.h"

using namespace AbutmentWorkflow;

namespace {

// Meshes are kept under a part and a tooth. Abutments, crowns and layers become bodies, named by
// the tooth of their key; other parts, such as the gum, are left out.
std::vector<FinishedBody> TakeFinishedBodies(const AbutmentReconstruction& workflow) {
    std::vector<FinishedBody> bodies;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Abutment || part.first == Crown || part.first == Layer)
                bodies.push_back(DescribeFinished(design, part.second, *mesh));
    return bodies;
}

/// Abutments that their maker doesn't allow, and margins that can be seen.
std::vector<Finding> FindKnown(const AbutmentReconstruction& workflow) {
    std::vector<Finding> found;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [tooth, plan] : design.plans) {
            // Less than this isn't worth a finding: 0.04 mm would read as 0.0 in the text, while
            // 0.26 mm is reported as 0.3.
            constexpr double Seen = 0.1;  // mm
            const MeshPtr gum = design.Shared(Roles::Model);
            // Without a gum or a profile there is nothing to measure, and 0 stays under the
            // threshold. The check for controls also has to come before back(), which must not be
            // called on an empty list.
            if (const double bare = gum && !plan.profile.controls.empty()
                                        ? abutments::FindBareMargin(gum.get(), plan.seat, plan.profile.controls.back())
                                        : 0;
                bare > Seen)
                found.push_back({tooth, false,
                                 QObject::tr("its margin stands up to %1 mm out of the gum").arg(bare, 0, 'f', 1),
                                 plan.seat.platform});
            // Each limit that isn't kept is a finding of its own, so one tooth can have several.
            // The value has four significant digits: 3.14159 reads 3.142.
            for (const Limit& limit : FindLimits(design, tooth, false))
                if (!limit.IsKept())
                    found.push_back({tooth, true,
                                     QObject::tr("%1 (%2) is outside constraints!")
                                         .arg(QObject::tr(limit.name))
                                         .arg(QString::number(limit.value, 'g', 4) + limit.unit),
                                     plan.seat.platform});
        }
    return found;
}

// The margin is the last control of the profile, the same one that FindKnown measures against the
// gum, here sampled into a ring of points.
std::vector<xMarginLine> FindMargins(const AbutmentReconstruction& workflow) {
    std::vector<xMarginLine> lines;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [tooth, plan] : design.plans) {
            const abutments::Ring ring = abutments::Sample(plan.profile.controls.back());
            lines.push_back({.tooth = tooth, .points = {ring.begin(), ring.end()}, .direction = plan.direction});
        }
    return lines;
}

std::vector<ReviewAction> GetTeethReviewActions(AbutmentReconstruction& workflow, TMainForm& form) {
    using enum ReviewAction::Place;
    std::vector<ReviewAction> actions;
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    const int tooth = workflow.GetActiveTooth();
    // Most actions go through the page, and the functions below keep this pointer, so without an
    // open page none are offered.
    if (!page) return actions;
    // Other workflows have these steps under other numbers.
    const auto lead = [&](ReviewAction::Place place, const QString& text, Step known,
                          const std::function<void(QWidget&)>& opened = {}) {
        // Steps are found by title and panel, and count only once passed. No match adds no action,
        // so callers needn't check first; two matches would add two.
        const WorkflowTable::Step& same = Table.steps.at(known);
        // Crowns have one step on abutments, and one on implants: the design went through one of them.
        for (const auto& [step, own] : workflow.GetTable().steps)
            if (own.title == QString(same.title) && own.panel == QString(same.panel) && workflow.HasPassed(step))
                actions.push_back({place, text, [=, step = step] { page->GoBackTo(step, {}, opened); }});
    };
    const auto turn = [&](ReviewAction::Place place, const QString& text, bool only) {
        // The dialog is made anew at each press and lives until exec returns. The tooth is
        // captured by value, so the action stays with the one it was made for.
        actions.push_back({place, text, [only, tooth, &workflow, &form] {
                               TImplantRotationWidget(workflow, tooth, only, &form,
                                                      {Workflow<AbutmentDesign>::Any(TurnBases)})
                                   .exec();
                           }});
    };
    // Offered only where the implant registered for this tooth can be replaced. It takes the same
    // way as the registration below, with replace set.
    if (::ScanBodies::IsImplantReplaceEnabled(workflow.TakeJaw(JawOf(tooth)).implants.Registered(tooth)))
        actions.push_back({Modify, QObject::tr("Replace Implant Connection"),
                           [=, &workflow] { GoToScanBody(workflow, *page, tooth, true); }});
    actions.push_back({Modify, QObject::tr("Modify Marker Registration"),
                       [=, &workflow] { GoToScanBody(workflow, *page, tooth, false); }});
    turn(Modify, QObject::tr("Modify Implant Rotation"), true);
    // Opens the same step as the emergence profile, then presses its button to trace. The button
    // is found by its object name; if that changes, the step still opens but tracing doesn't
    // start.
    lead(Modify, QObject::tr("Modify Bottom Margin"), EmergenceProfiles, [](QWidget& panel) {
        if (auto* const trace = panel.findChild<QAbstractButton*>("btnDetectEmergenceProfile")) trace->click();
    });
    lead(Modify, QObject::tr("Modify Emergence Profile"), EmergenceProfiles);
    lead(Teeth, QObject::tr(Table.steps.at(Abutments).title), Abutments);
    lead(Teeth, QObject::tr(Table.steps.at(Crowns).title), Crowns);
    actions.push_back({ModifyAll, QObject::tr("Modify Marker Registrations"),
                       [=, &workflow] { GoToScanBody(workflow, *page, tooth, false); }});
    turn(ModifyAll, QObject::tr("Modify Implant Rotations"), false);
    lead(ModifyAll, QObject::tr("Modify Emergence Profiles"), EmergenceProfiles);
    return actions;
}

}  // namespace

// A body whose tooth has no plan is still described, with a default direction in place of the
// plan's.
FinishedBody DescribeFinished(const AbutmentDesign& design, int tooth, xPolyData& mesh) {
    const auto plan = design.plans.find(tooth);
    return TakeBody(tooth, plan == design.plans.end() ? ml::vec3f() : plan->second.direction, mesh,
                    design.Shared(AbutmentCrowns::Antagonist));
}

QWidget* MakeAbutmentReview(AbutmentReconstruction& workflow, TMainForm& form, QWidget* parent) {
    auto* const review =
        new ReviewPanel([&workflow] { return TakeFinishedBodies(workflow); }, FindKnown(workflow), parent);
    // The actions read the active tooth, so choosing a body here also decides which tooth they are
    // about.
    QObject::connect(review, &ReviewPanel::Chosen, review, [&workflow](int tooth) { workflow.SetActiveTooth(tooth); });
    review->SetActions(workflow, [&workflow, &form] { return GetTeethReviewActions(workflow, form); });
    review->SetMargins(workflow, FindMargins(workflow));
    return review;
}

void GoToScanBody(AbutmentReconstruction& workflow, TWorkflowPage& page, int tooth, bool replace) {
    // The designs are taken now, before the step can change them, and handed back through
    // KeepAbutments when keep is called.
    const auto keep = [&workflow, before = workflow.Take()] {
        (void)workflow.Change(QObject::tr("Marker Registration"), {KeepAbutments(before)});  // can't fail
    };
    ::GoToScanBody(page, AbutmentWorkflow::ScanBodies, tooth, replace, keep);
}
