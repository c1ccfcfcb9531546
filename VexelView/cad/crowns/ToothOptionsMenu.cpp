/*
 * The entries of a tooth's context menu are built here, along with the small dialogs that some of
 * them open. The menu is built from a copy of the design, while an entry keeps only numbers and
 * ready-made acts and looks up its workflow again when it is triggered. The functions for whole
 * jaws ask for teeth, turn the answer into a list of acts and pass that on as one change. The
 * order of the acts matters, as pontics depend on the crowns beside them.
 */
#include "VexelView/cad/crowns/ToothOptionsMenu.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QMenu>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelView/cad/crowns/BottomsPanel.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/xError.h"

using namespace CrownWorkflow;
using Type = ::Tooth::Type;

// The entry keeps the id rather than a pointer, so it does nothing when the workflow or the main
// window is gone by the time it runs. The call is queued to qApp, so it comes after the click has
// been handled and doesn't need the menu to live on.
QAction* AddCrownEntry(QMenu& menu, const QString& text, int id,
                       const std::function<void(CrownReconstruction&, TMainForm&)>& act) {
    QAction* const entry = menu.addAction(text);
    QObject::connect(
        entry, &QAction::triggered, qApp,
        [=] {
            auto* const workflow = FindCrownWorkflow(id);
            auto* const form = dynamic_cast<TMainForm*>(frmmainform.data());
            if (workflow && form) act(*workflow, *form);
        },
        Qt::QueuedConnection);
    return entry;
}

namespace {

/// On a chart of the jaw. `free`: those that have nothing yet. Nothing when the user would rather not.
std::optional<std::vector<int>> AskForTeeth(const QString& title, const QString& hint, const CrownDesign& design,
                                            std::vector<int> chosen, bool free) {
    QDialog dialog(QApplication::activeWindow());
    dialog.setObjectName("TeethOptions");
    dialog.setWindowTitle(title);
    auto* const column = new QVBoxLayout(&dialog);
    auto* const text = new QLabel(hint);
    text->setWordWrap(true);
    column->addWidget(text);
    auto* const chart = new TSelectTeethWidget(false, &dialog);
    column->addWidget(chart);
    column->addLayout(AnswerButtons(dialog));
    chart->SetMaxillaMandibleOnly(design.jaw == xDocument::Maxilla);
    chart->SetPresent(design.Restored());
    chart->SetSelection(std::move(chosen));
    // Set after the first selection, so that one isn't filtered.
    chart->SelectionChanged = [&design, chart, free] {
        std::vector<int> teeth = chart->GetSelection();
        // The count is 0 or 1 and is compared with the flag. With `free` set, a tooth of the
        // design gives 1 == 1 and is dropped; without it, a tooth outside the design gives 0 == 0
        // and is dropped.
        std::erase_if(teeth, [&](int tooth) { return design.teeth.count(tooth) == free; });
        chart->SetSelection(std::move(teeth));
    };
    // Cancelling gives nothing, which differs from accepting an empty selection: in SetTypes the
    // latter turns all pontics into crowns.
    if (dialog.exec() != QDialog::Accepted) return {};
    return chart->GetSelection();
}

std::vector<int> Pontics(const CrownDesign& design) {
    std::vector<int> found = design.Restored();
    std::erase_if(found, [&](int tooth) { return design.teeth.at(tooth).type != Type::Pontic; });
    return found;
}

void SetTypes(CrownReconstruction& workflow, int jaw, TMainForm& form) {
    const CrownDesign design = workflow.TakeJaw(jaw);
    const std::vector<int> before = Pontics(design);
    const auto pontics =
        AskForTeeth(QObject::tr("Set Types"), QObject::tr("Choose the pontics. The other teeth get crowns."), design,
                    before, false);
    if (!pontics) return;
    // A pontic needs crowns beside it, so these come first.
    std::vector<Act<CrownDesign>> acts;
    // Only teeth whose type differs get an act. With pontics 14 and 15 before and 15 and 16
    // chosen, 14 becomes a crown first, then 16 a pontic, and 15 isn't touched.
    for (const int tooth : before)
        if (!std::ranges::count(*pontics, tooth)) acts.push_back(ChangeTooth(tooth, ::Tooth{Type::Crown}));
    for (const int tooth : *pontics)
        if (!std::ranges::count(before, tooth)) acts.push_back(ChangeTooth(tooth, ::Tooth{Type::Pontic}));
    if (!acts.empty()) ChangeShapedTeeth(workflow, QObject::tr("Set Types"), acts, 0, form);
}

void AddTeeth(CrownReconstruction& workflow, int jaw, TMainForm& form) {
    const auto teeth =
        AskForTeeth(QObject::tr("Add Teeth"), QObject::tr("Choose the teeth. They become pontics between the crowns."),
                    workflow.TakeJaw(jaw), {}, true);
    // Here an empty selection means the same as cancelling.
    if (!teeth || teeth->empty()) return;
    std::vector<Act<CrownDesign>> acts;
    for (const int tooth : *teeth) acts.push_back(ChangeTooth(tooth, ::Tooth{Type::Pontic}));
    ChangeShapedTeeth(workflow, QObject::tr("Add Teeth"), acts, teeth->front(), form);
}

void RemoveTeeth(CrownReconstruction& workflow, int jaw, TMainForm& form) {
    const CrownDesign design = workflow.TakeJaw(jaw);
    auto teeth =
        AskForTeeth(QObject::tr("Remove Teeth"), QObject::tr("Choose the teeth to be removed."), design, {}, false);
    if (!teeth || teeth->empty()) return;
    // Pontics are removed before crowns, so that none is left without the crowns it needs on the
    // way. If 13, 14 and 15 are chosen and 14 is the pontic, the order is 14, 13, 15. The lookup
    // with at() relies on the chart offering only teeth of the design.
    std::ranges::stable_partition(*teeth, [&](int tooth) { return design.teeth.at(tooth).type == Type::Pontic; });
    std::vector<Act<CrownDesign>> acts;
    for (const int tooth : *teeth) acts.push_back(ChangeTooth(tooth, {}));
    ChangeShapedTeeth(workflow, QObject::tr("Remove Teeth"), acts, 0, form);
}

std::optional<float> AskForThickness(const QString& title, float before, const params::Number<float>& limits) {
    QDialog dialog(QApplication::activeWindow());
    dialog.setObjectName("MinimalThickness");
    dialog.setWindowTitle(title);
    auto* const column = new QVBoxLayout(&dialog);
    auto* const thickness = new TDoubleSpinboxSlider;
    // Range and decimals come before the value, so that it is set under the limits of the
    // parameter.
    thickness->setRange(limits.Min, limits.Max);
    thickness->setSingleStep(limits.Step);
    thickness->setDecimals(2);
    thickness->setUnit(limits.UnitLabel);
    thickness->setLabel(limits.Label);
    thickness->setValue(before);
    column->addWidget(thickness);
    column->addLayout(AnswerButtons(dialog));
    if (dialog.exec() != QDialog::Accepted) return {};
    return static_cast<float>(thickness->getValue());
}

/// `all`: of the jaw.
void ChangeMinimalThickness(CrownReconstruction& workflow, int tooth, bool all, TMainForm& form) {
    const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
    // Made only for the limits of its MinimalThickness, which depend on the material.
    TCrownBottomWidgetParams limits;
    limits.Limit(design.material);
    const QString what = all ? QObject::tr("Change Minimal Thicknesses") : QObject::tr("Change Minimal Thickness");
    // The clicked tooth's value is proposed, even when the answer goes to all crowns of the jaw.
    const auto thickness = AskForThickness(what, design.BottomOf(tooth).MinimalThickness, limits.MinimalThickness);
    if (!thickness) return;
    std::vector<Act<CrownDesign>> acts;
    for (const int one : all ? design.Crowned() : std::vector{tooth}) {
        // Each tooth starts from its own parameters, so that only the thickness changes.
        TMilledBottomParams params = design.BottomOf(one);
        // The dialog shows two decimals, so less than half a hundredth is no change: 0.604 against
        // 0.60 is skipped, 0.61 against 0.60 isn't.
        if (std::abs(params.MinimalThickness - *thickness) < 0.005f) continue;
        params.MinimalThickness = *thickness;
        acts.push_back(MakeBottoms(params, one));
    }
    // When no tooth differs, no change is made at all.
    if (acts.empty()) return;
    if (workflow.Panel() == "CrownShrink")  // which follows
        Succeeded(workflow.Change(what, acts), what);
    else
        ChangeShapedTeeth(workflow, what, acts, tooth, form);
}

}  // namespace

// The workflow has to exist while the menu is built, as the result of the search is dereferenced
// at once. The design is a copy that decides which entries appear and which are ticked.
void AddToothOptions(QMenu& object, int id, int tooth) {
    const CrownReconstruction& workflow = *FindCrownWorkflow(id);
    const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
    const bool pontics = workflow.GetTable().pontics, several = design.teeth.size() > 1;
    QMenu& one = *object.addMenu(QObject::tr("Tooth Options"));
    if (IsModelation(workflow.Panel())) {
        // Both the text and the act are copied into the entry, since they are gone when it runs.
        // The act for merging thus carries the preservation as it was when the menu was built.
        const auto merge = [&](const QString& text, const Act<CrownDesign>& act) {
            AddCrownEntry(one, text, id,
                          [=](CrownReconstruction& found, TMainForm&) { Succeeded(found.Change(text, {act}), text); });
        };
        merge(QObject::tr("Merge"), Merge(design.preservation, tooth));
        if (design.Mesh(Merged, tooth)) merge(QObject::tr("Reset Merge"), ResetMerge(tooth));
    }
    if (pontics) {
        QMenu& types = *one.addMenu(QObject::tr("Set Type"));
        for (const auto& [text, type] :
             {std::pair(QObject::tr("Crown"), Type::Crown), {QObject::tr("Pontic"), Type::Pontic}}) {
            QAction* const entry =
                AddCrownEntry(types, text, id, [tooth, type = type](CrownReconstruction& found, TMainForm& form) {
                    ChangeReviewedTooth(found, tooth, ::Tooth{type}, form);
                });
            entry->setCheckable(true);
            // The tick shows the present type.
            entry->setChecked(design.teeth.at(tooth).type == type);
        }
    }
    // The last tooth of a design can't be removed through these menus.
    if (several) {
        one.addSeparator();
        AddCrownEntry(one, QObject::tr("Remove Tooth"), id, [tooth](CrownReconstruction& found, TMainForm& form) {
            // The answer 0 is the one that goes ahead.
            if (xError::ShowError(QObject::tr("Do you want to remove tooth?"), QObject::tr("Remove Tooth"), true,
                                  true) == 0)
                ChangeReviewedTooth(found, tooth, {}, form);
        });
    }
    // Depending on panel, table and number of teeth the submenu can be empty, and it is hidden
    // then.
    one.menuAction()->setVisible(!one.isEmpty());

    QMenu& all = *object.addMenu(QObject::tr("Teeth Options"));
    // Only the jaw is passed on. The functions take the design again when they run, so they work
    // on its state at that time.
    const auto add = [&](const QString& text, void (*act)(CrownReconstruction&, int jaw, TMainForm&)) {
        AddCrownEntry(all, text, id,
                      [act, jaw = design.jaw](CrownReconstruction& found, TMainForm& form) { act(found, jaw, form); });
    };
    if (pontics) add(QObject::tr("Set Types"), &SetTypes);
    if (pontics) add(QObject::tr("Add Teeth"), &AddTeeth);
    if (several) add(QObject::tr("Remove Teeth"), &RemoveTeeth);
    all.menuAction()->setVisible(!all.isEmpty());
}

void AddModifyEntries(QMenu& object, int id, int tooth) {
    const CrownReconstruction& workflow = *FindCrownWorkflow(id);
    const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
    // Teeth without a crown of their own, such as pontics, get no such menu, nor does a workflow
    // without a modelation.
    if (!FindModelation(workflow) || !std::ranges::count(design.Crowned(), tooth)) return;
    QMenu& menu = *object.addMenu(QObject::tr("Modify"));
    // Each text goes with the name of the button that PressInModelation is to press; two of them
    // share one. The margin line is left out for a tooth on an implant. The name is compared as a
    // QString, because comparing two char pointers would compare addresses.
    for (const auto& [text, button] : {std::pair(QObject::tr("Margin Line"), "btnModifyMarginLine"),
                                       {QObject::tr("Insert Direction"), "btnModifyBottoms"},
                                       {QObject::tr("Bottom"), "btnModifyBottoms"}})
        if (!design.implants.count(tooth) || button != QString("btnModifyMarginLine"))
            AddCrownEntry(menu, text, id, [tooth, button = button](CrownReconstruction& found, TMainForm& form) {
                PressInModelation(found, tooth, button, form);
            });
    menu.addSeparator();
    // The entry for all crowns appears only when the jaw has at least two of them.
    for (const bool all : {false, true})
        if (!all || design.Crowned().size() > 1)
            AddCrownEntry(
                menu, all ? QObject::tr("Change Minimal Thicknesses") : QObject::tr("Change Minimal Thickness"), id,
                [=](CrownReconstruction& found, TMainForm& form) { ChangeMinimalThickness(found, tooth, all, form); });
}
