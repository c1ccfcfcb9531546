#include "VexelView/cad/crowns/CrownReview.h"

#include <QAbstractButton>
#include <QCursor>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/OcclusionCut.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Succeeded.h"

using namespace CrownWorkflow;

namespace {

MeshPtr Find(const CrownDesign& design, const Role& role, int tooth = 0) {
    const auto found = design.meshes.find({role, tooth});
    return found == design.meshes.end() ? nullptr : found->second;
}

FinishedBody::Tooth Describe(const CrownDesign& design, int number) {
    FinishedBody::Tooth tooth{number,
                              normalized(design.DirectionOf(number)),
                              {},
                              Find(design, Bottom, number),
                              Find(design, Prepared, number),
                              design.BottomOf(number).MinimalThickness};
    for (const Role& role : {Whole, Merged, Crown})
        if (xPolyData* const shape = design.Mesh(role, number)) {
            tooth.middle = ml::vec3f(ml::vec3d(shape->GetPointsCenter()));
            break;
        }
    return tooth;
}

/// Takes an entry of the menu that the object has in this step.
void TakeEntry(const xMeshLabel* object, const QString& text) {
    if (!object) return;
    QMenu menu;
    AddCrownEntries(menu, *object);
    for (QAction* const entry : menu.findChildren<QAction*>()) {
        if (entry->text() != text) continue;
        entry->menu() ? (void)entry->menu()->exec(QCursor::pos()) : entry->trigger();
        return;
    }
}

}  // namespace

std::vector<FinishedBody> TakeFinishedBodies(const CrownReconstruction& workflow) {
    std::vector<FinishedBody> bodies;
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored()) {
            xPolyData* const mesh = design.Mesh(Finished, tooth);
            if (!mesh) continue;
            FinishedBody& body = bodies.emplace_back();
            for (const int one : design.TeethOf(tooth)) body.teeth.push_back(Describe(design, one));
            xPolyDataPtr copy = MakePolyData();
            xMeshLibrary::CopyMesh(mesh, copy.get(), false, false);
            body.body = std::move(copy);
            body.jaw = Find(design, Roles::Model);
            body.antagonist = Find(design, Antagonist);
            body.seat = design.seat;
            // Between the teeth of a bridge the framework may be bare.
            if (design.Mesh(Overpress::BlockoutSurface, tooth)) body.pieces = static_cast<int>(body.teeth.size());
        }
    return bodies;
}

std::vector<Finding> FindKnown(const CrownReconstruction& workflow) {
    std::vector<Finding> found;
    for (const CrownDesign& design : workflow.Take())
        for (const auto& [tooth, joint] : design.joints)
            if (joint.enabled && joint.section < design.minimalArea)
                found.push_back({tooth, true,
                                 QObject::tr("connector to %1 of %2 mm², needs %3 mm²")
                                     .arg(ToothText(joint.next))
                                     .arg(joint.section, 0, 'f', 1)
                                     .arg(design.minimalArea, 0, 'f', 1),
                                 joint.shape.points[1]});
    return found;
}

static std::optional<int> FindStepIf(const CrownReconstruction& workflow, auto&& fits) {
    for (const auto& [number, step] : workflow.GetTable().steps)
        if (fits(step.panel) && (workflow.HasPassed(number) || workflow.GetWizardStep() == number)) return number;
    return {};
}

std::optional<int> FindStep(const CrownReconstruction& workflow, const QString& panel) {
    return FindStepIf(workflow, [&](const char* own) { return own == panel; });
}

std::optional<int> FindModelation(const CrownReconstruction& workflow) {
    return FindStepIf(workflow, IsModelation);
}

std::vector<ReviewAction> GetTeethReviewActions(CrownReconstruction& workflow, int tooth, TMainForm& form) {
    using enum ReviewAction::Place;
    std::vector<ReviewAction> actions;
    auto* const page = dynamic_cast<TWorkflowPage*>(form.MainTabWidget->getWizard(form.GetLayoutType()));
    if (!page) return actions;
    const std::optional<int> modelation = FindModelation(workflow);
    const auto press = [&](ReviewAction::Place place, const QString& text, const char* button) {
        actions.push_back({place, text, [page, button, step = *modelation] {
                               page->GoBackTo(step, {}, [button](QWidget& panel) {
                                   if (auto* const found = panel.findChild<QAbstractButton*>(button)) found->click();
                               });
                           }});
    };
    const auto take = [&](ReviewAction::Place place, const QString& text, const Part& part) {
        actions.push_back({place, text, [page, text, part, &workflow, step = *modelation] {
                               page->GoBackTo(step, {},
                                              [&, text, part](QWidget&) { TakeEntry(workflow.Find(part), text); });
                           }});
    };
    const auto change = [&](const QString& text, const Act<CrownDesign>& act) {
        actions.push_back({Teeth, text, [text, act, &workflow] { Succeeded(workflow.Change(text, {act}), text); }});
    };
    const auto lead = [&](int step, const QString& text = {}) {
        const QString title = text.isEmpty() ? QObject::tr(workflow.GetTable().steps.at(step).title) : text;
        actions.push_back({Teeth, title, [page, step] { page->GoBackTo(step, {}, {}); }});
    };
    if (modelation) {
        const bool isThere = workflow.GetWizardStep() == *modelation;
        const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
        if (!isThere)
            actions.push_back(
                {Tooth, QObject::tr("Edit Crown"), [page, step = *modelation] { page->GoBackTo(step, {}, {}); }});
        const Part crown{design.Mesh(Merged, tooth) ? Merged : Crown, tooth};
        take(Replace, QObject::tr("Tooth From Library"), crown);
        if (workflow.Find({Merged, teeth::MirroredNumber(tooth)}))
            take(Replace, QObject::tr("Mirror Modelled Crown"), crown);
        take(Replace, QObject::tr("Select From Imported"), crown);
        take(Replace, QObject::tr("Import From File"), crown);
        if (std::ranges::count(design.Crowned(), tooth)) {
            press(Modify, QObject::tr("Modify Margin Line"), "btnModifyMarginLine");
            for (const QString& text : {QObject::tr("Modify Insert Direction"), QObject::tr("Modify Bottom"),
                                        QObject::tr("Change Minimal Thickness")})
                press(Modify, text, "btnModifyBottoms");
        }
        if (design.teeth.size() > 1)
            actions.push_back({Remove, QObject::tr("Remove Tooth"), [page, tooth, &workflow, step = *modelation] {
                                   const auto remove = [tooth, &workflow] {
                                       const QString what = QObject::tr("Remove Tooth");
                                       Succeeded(workflow.Change(what, {ChangeTooth(tooth, {})}), what);
                                   };
                                   page->GoBackTo(step, remove, {});
                               }});
        take(Teeth, QObject::tr("Teeth From Library"), crown);
        if (MayReplaceAntagonist(workflow))
            for (const QString& text : {QObject::tr("Select From Imported"), QObject::tr("Import From File")})
                take(ReviewAction::Place::Antagonist, text, {CrownWorkflow::Antagonist, 0});
        press(Teeth, QObject::tr("Modify Bottoms"), "btnModifyBottoms");
        if (!isThere)
            lead(*modelation, QObject::tr("Add Teeth"));
        else if (design.Mesh(Merged, tooth))
            change(QObject::tr("Reset Merge"), ResetMerge());
        else
            change(QObject::tr("Merge"), Merge(design.preservation));
        actions.push_back({Teeth, QObject::tr("Occlusion Cut"),
                           [page, &workflow, step = *modelation] { CutOcclusion(workflow, *page, step); }});
    }
    for (const char* const panel : {"CrownShrink", "CrownConnectors", "CrownMillingDirection", "CrownMilling"})
        if (const auto step = FindStep(workflow, panel)) lead(*step);
    return actions;
}
