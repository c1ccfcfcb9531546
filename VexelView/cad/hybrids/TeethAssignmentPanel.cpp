/*
 * Lets the user assign a reconstruction type to each tooth of a hybrid, add teeth and remove them.
 * Clicks on the teeth and the entries of their menu become acts of HybridTeeth that are applied
 * through Change. Follow then reads the kinds back from the workflow, so legend and markers show
 * what is stored there. Before the next step, MayGoOn may ask how to treat implants that have a
 * scan body.
 */
#include "VexelView/cad/hybrids/TeethAssignmentPanel.h"

#include <QLabel>
#include <QMenu>
#include <QVBoxLayout>

#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/xError.h"

TeethAssignmentPanel::TeethAssignmentPanel(CrownReconstruction& workflow, QWidget* parent)
    : CrownPanel(workflow, parent, true) {
    page::Text(m_items, "lblHelpText",
               tr("Click on each Tooth Marker with the Right Mouse Button to assign the desired reconstruction type or "
                  "the Left Mouse Button to add a tooth"))
        ->setWordWrap(true);
    page::Section(m_items, "lblLegend", tr("Legend"));
    m_legend = page::Text(m_items, "lblKinds", {});
    m_legend->setWordWrap(true);
    m_items->addStretch();
    LetMarkTeeth();
    OfferToothEntries([this](QMenu& menu) { AddKinds(menu); });
    // A tooth added by a click starts as a pontic and is chosen only if the change went through.
    LetAddTeeth([this](int tooth) {
        if (Change(tr("Add Teeth"), {HybridTeeth::Set({tooth}, ToothKind::Pontic)})) Choose(tooth);
        Follow();
    });
    Follow();
}

/// Coded healing abutments may have told of the implants.
bool TeethAssignmentPanel::MayGoOn() {
    // A tooth counts as new when its kind has a scan body and no design has its implant registered
    // yet. One such tooth is enough to ask, provided the workflow has a role for crowns.
    const auto isNew = [designs = m_workflow.Take()](const auto& one) {
        return HybridTeeth::HasScanBody(one.second) && std::ranges::none_of(designs, [&](const CrownDesign& design) {
                   return design.implants.Registered(one.first);
               });
    };
    const bool asks = m_workflow.GetTable().GetRoles().count(CrownWorkflow::Crown) &&
                      std::ranges::any_of(HybridTeeth::Find(m_workflow), isNew);
    if (!asks) return true;
    const QString title = tr("Pellor Restorative Components");
    const bool restores = xError::ShowError(tr("Do you wish to restore Pellor Restorative Components (via Tessaly%1 "
                                               "System or Pellor Scanbodies)?")
                                                .arg(QChar(0xae)),
                                            title, true, this, true) == 0;
    // The flag stored is the opposite of the answer. If KeepsCoded is false and the user wants to
    // restore, nothing needs changing and the way is free. If it is true, it is first set to
    // false, and a failed change holds the user here.
    return HybridTeeth::KeepsCoded(m_workflow) != restores || Change(title, {HybridTeeth::KeepCoded(!restores)});
}

void TeethAssignmentPanel::AddKinds(QMenu& menu) {
    // A click on one of the marked teeth sets them all, a click elsewhere just that tooth. With 11
    // and 12 marked, the menu of 12 sets both and the menu of 21 sets 21 alone.
    const std::vector<int> marked = std::ranges::count(Marked(), Tooth()) > 0 ? Marked() : std::vector<int>{Tooth()};
    const ToothKind now = HybridTeeth::Find(m_workflow)[Tooth()];
    for (const auto& [kind, name] : HybridTeeth::Offered(m_workflow.GetTable())) {
        QAction* const entry = menu.addAction(QObject::tr(name));
        entry->setCheckable(true);
        entry->setChecked(kind == now);
        // Queued, so the change runs after the menu has dealt with the click. The teeth are
        // captured by value because the marks may differ by then.
        connect(
            entry, &QAction::triggered, this,
            [this, marked, kind = kind] {
                Change(tr("Set Type"), {HybridTeeth::Set(marked, kind)});
                Follow();
            },
            Qt::QueuedConnection);
    }
    menu.addSeparator();
    connect(
        menu.addAction(tr("Remove Tooth")), &QAction::triggered, this,
        [this, tooth = Tooth()] {
            if (!Change(tr("Remove Tooth"), {HybridTeeth::Remove(tooth)})) return;
            // The removed tooth can't stay chosen, so the first one left takes its place. When
            // none is left, nothing is chosen.
            if (const std::vector<int> left = Teeth(Design()); !left.empty()) Choose(left.front());
            Follow();
        },
        Qt::QueuedConnection);
}

void TeethAssignmentPanel::Follow() {
    const auto kinds = HybridTeeth::Find(m_workflow);
    QStringList lines;
    // Lines follow the order in which the kinds are offered, and a kind without teeth gets no
    // line.
    for (const auto& [kind, name] : HybridTeeth::Offered(m_workflow.GetTable())) {
        QStringList teeth;
        for (const auto& [tooth, own] : kinds)
            if (own == kind) teeth << ToothText(tooth);
        if (!teeth.isEmpty()) lines << QString("<b>%1</b>: %2").arg(QObject::tr(name), teeth.join(", "));
    }
    m_legend->setText(lines.join("<br>"));
    ShowTeeth();
}
