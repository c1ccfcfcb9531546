/*
 * Keeps one tooth chosen for a step's panel and shows the step's teeth on a chart per jaw. Chart
 * clicks, jaw buttons, the tooth menu and the workflow's own notices all lead to Choose, which
 * stores the tooth, tells the workflow, turns the view, redraws the charts and then calls
 * OnToothChosen. Edits go through Change, which reports failures and redraws the charts. Derived
 * panels say through IsDone which teeth are finished and switch on adding, marking or menus as
 * they need them.
 */
#include "VexelView/cad/crowns/CrownPanel.h"

#include <QGraphicsView>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/steps/StepTeeth.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

CrownPanel::CrownPanel(CrownReconstruction& workflow, QWidget* parent, bool pontics)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)), m_pontics(pontics) {
    m_items->setContentsMargins(0, 0, 0, 0);
    auto* const buttons = new QHBoxLayout;
    m_items->addLayout(buttons);
    for (const int jaw : {xDocument::Maxilla, xDocument::Mandible}) {
        const std::vector<int> teeth = Teeth(workflow.TakeJaw(jaw));
        // A jaw without teeth for this step gets no chart, so `m_jaws` may hold a single entry.
        if (teeth.empty()) continue;
        const bool upper = jaw == xDocument::Maxilla, worked = std::ranges::count(teeth, workflow.GetActiveTooth());
        // The first jaw's first tooth is the fallback, and the workflow's active tooth overrides
        // it. With 11 and 36 in the step and 36 active, the upper jaw sets 11 and the lower one
        // replaces it by 36; with 11 active, the lower jaw changes nothing.
        if (!m_tooth || worked) m_tooth = worked ? workflow.GetActiveTooth() : teeth.front();
        auto* const chart = new TTeethView(upper ? JawboneType::Maxilla : JawboneType::Mandible);
        m_jaws[jaw] = {chart, page::Chart(m_items, upper ? "gwMaxilla" : "gwMandible", chart),
                       page::Button(buttons, upper ? "btnMaxilla" : "btnMandible", xDocument::GetBoneType(jaw), true)};
        chart->SetAllTeethMode(ToothEditMode::SelectOnly);
        m_jaws[jaw].view->viewport()->installEventFilter(this);
        connect(chart, &JawChart::objectIdLeftClick, this, [this](const QString& tooth) {
            // Read at once, before dispatch, because another press may overwrite `m_keys`. The
            // comparison is exact: Ctrl with Shift does not mark.
            const bool marks = m_marksTeeth && m_keys == Qt::ControlModifier;
            dispatch([this, marks, one = TTeethUtil::ToFdi(tooth)] { Click(one, marks); });
        });
        connect(
            m_jaws[jaw].button, &QToolButton::clicked, this,
            [this, jaw] { Jaw() == jaw ? ShowJaw() : Choose(Teeth(m_workflow.TakeJaw(jaw)).front()); },
            Qt::QueuedConnection);
    }
    // Set before the listener is registered, so the panel gets no notice of its own first choice.
    workflow.SetActiveTooth(m_tooth);
    workflow.RegisterLambda(this, [this](int tooth, int) { dispatch([this, tooth] { Choose(tooth); }); });
    // ShowTeeth is left to the derived constructor: it calls the virtual IsDone, whose override
    // cannot be reached from here.
    ShowJaw();
    LookAtTooth();
}

CrownPanel::~CrownPanel() {
    m_workflow.UnregisterLambda(this);
    for (QWidget* const controls : m_controls) delete controls;
}

std::vector<int> CrownPanel::Teeth(const CrownDesign& design) const {
    std::vector<int> teeth = m_pontics ? design.Restored() : design.Crowned();
    // Teeth that the step does not include are dropped, so the result may be empty although the
    // design has crowns.
    std::erase_if(teeth, [&](int tooth) { return !StepTeeth::Has(m_workflow, tooth); });
    return teeth;
}

int CrownPanel::Jaw() const {
    return JawOf(m_tooth);
}

void CrownPanel::ShowJaw() const {
    for (const auto& [jaw, choice] : m_jaws) {
        choice.view->setVisible(jaw == Jaw());
        choice.button->setVisible(m_jaws.size() > 1);
        choice.button->setChecked(jaw == Jaw());
    }
    ShowOneJaw(m_workflow, Jaw());
    // The antagonist is hidden each time a jaw is shown.
    if (xMeshLabel* const other = m_workflow.Find({CrownWorkflow::Antagonist, 0}, Jaw()))
        other->SetVisibility(false, false);
}

/// From where its crown comes off, and as near as it was last looked at. A tooth without a margin line has no place
/// yet, so its jaw is shown.
void CrownPanel::LookAtTooth() const {
    LookAtJaw(Jaw());
    const CrownDesign design = Design();
    // The margin line is preferred, then the points of the crown. With neither this stays empty,
    // and TurnsTo is asked about 0 instead of the tooth.
    std::vector<ml::vec3f> place;
    if (const auto line = design.margins.find(m_tooth); design.Mesh(CrownWorkflow::Prepared, m_tooth))
        place = line->second.points;
    else if (xPolyData* const crown = design.Mesh(CrownWorkflow::Crown, m_tooth))
        place.assign(crown->Points().begin(), crown->Points().end());
    if (TurnsTo(place.empty() ? 0 : m_tooth)) LookAt(place, AroundTooth);
}

/// The chosen one is the first that is marked.
void CrownPanel::Click(int tooth, bool marks) {
    const std::vector<int> own = Teeth(m_workflow.TakeJaw(JawOf(tooth)));
    // Marks stay within the shown jaw and the step's own teeth. Any other click drops them and
    // chooses the tooth.
    if (!marks || !std::ranges::count(own, tooth) || JawOf(tooth) != Jaw()) {
        m_marked.clear();
        // Needed because Choose returns early for the tooth already chosen, and the old marks
        // would remain on the chart.
        ShowTeeth();
        return Choose(tooth);
    }
    // With 11 chosen, Ctrl and a click on 12 mark {11, 12}; a second one on 12 leaves {11}. If 11
    // is then unmarked too, the list is empty and the chart falls back to the chosen tooth.
    if (m_marked.empty()) m_marked = {m_tooth};
    if (std::erase(m_marked, tooth) == 0) m_marked.push_back(tooth);
    ShowTeeth();
}

void CrownPanel::Choose(int tooth) {
    // Of the others the chart only shows what they get.
    if (tooth == m_tooth || !std::ranges::count(Teeth(m_workflow.TakeJaw(JawOf(tooth))), tooth)) return;
    const bool other = JawOf(tooth) != Jaw();
    // Stored before the workflow is told: its notice comes back to Choose with the same tooth and
    // ends at the check above instead of going round again.
    const int before = std::exchange(m_tooth, tooth);
    m_workflow.SetActiveTooth(tooth);
    // Valid only until OnToothChosen returns, then 0 again. With copying on, going from 11 to 12
    // gives 11, so 12 can take its settings; going from 11 to 36 gives 36, as nothing is copied
    // between jaws.
    m_settingsTooth = m_workflow.CopyFromPreviousActiveTooth() && !other ? before : tooth;
    if (other) ShowJaw();
    LookAtTooth();
    ShowTeeth();
    OnToothChosen();
    m_settingsTooth = 0;
}

void CrownPanel::ShowTeeth() {
    for (const auto& [jaw, choice] : m_jaws) {
        const CrownDesign design = m_workflow.TakeJaw(jaw);
        const std::vector<int> own = Teeth(design);
        choice.chart->reset();
        for (const int tooth : m_choosesTeeth ? design.Restored() : own) {
            // Restored teeth outside the step are drawn as done but not marked as finalized below,
            // since the step has no work on them.
            const bool done = !std::ranges::count(own, tooth) || IsDone(design, tooth);
            const bool active = m_marked.empty() ? tooth == m_tooth : std::ranges::count(m_marked, tooth) > 0;
            choice.chart->setObjectInfo(ToothText(tooth),
                                        done ? (active ? ItemStatus::UsedSelected : ItemStatus::Used)
                                             : (active ? ItemStatus::HighlightedSelected : ItemStatus::Highlighted),
                                        nullptr);
            choice.chart->setFinalized(ToothText(tooth), done && std::ranges::count(own, tooth));
        }
        choice.chart->updateItems();
    }
}

bool CrownPanel::Change(const QString& what, const std::vector<Act<CrownDesign>>& acts) {
    const bool done = Succeeded(m_workflow.Change(what, acts), what);
    // Also after a failure, so the charts always show the design as it is.
    ShowTeeth();
    return done;
}

void CrownPanel::LetChooseTeeth() {
    m_choosesTeeth = true;
    LetAddTeeth([this](int tooth) { SetTooth(tooth, ::Tooth{}); });
}

// Each call adds further connections, so a second one would have every added tooth handled twice.
// LetChooseTeeth already calls this.
void CrownPanel::LetAddTeeth(const std::function<void(int)>& add) {
    for (const auto& [jaw, choice] : m_jaws) {
        choice.chart->SetAllTeethMode(ToothEditMode::Default);
        const auto take = [add](const QString& tooth) { add(TTeethUtil::ToFdi(tooth)); };
        connect(choice.chart, &JawChart::addObject, this, take, Qt::QueuedConnection);
        connect(choice.chart, &JawChart::appendObject, this, take, Qt::QueuedConnection);
    }
}

bool CrownPanel::eventFilter(QObject* watched, QEvent* event) {
    // The chart's click signal carries only the tooth, so the modifiers are remembered from the
    // press that precedes it.
    if (event->type() == QEvent::MouseButtonPress) m_keys = static_cast<const QMouseEvent&>(*event).modifiers();
    if (event->type() != QEvent::MouseButtonRelease || !(m_choosesTeeth || m_changesTeeth || m_entries))
        return QWidget::eventFilter(watched, event);
    const auto& click = static_cast<const QMouseEvent&>(*event);
    for (const auto& [jaw, choice] : m_jaws)
        if (watched == choice.view->viewport() && click.button() == Qt::RightButton)
            dispatch([this, jaw = jaw, at = click.pos()] { OpenToothMenu(jaw, at); });
    return QWidget::eventFilter(watched, event);
}

// An empty `kind` removes the tooth.
void CrownPanel::SetTooth(int tooth, std::optional<::Tooth> kind) {
    if (!Change(tr("Set Type"),
                {m_changesTeeth ? CrownWorkflow::ChangeTooth(tooth, kind) : CrownWorkflow::SetTooth(tooth, kind)}))
        return;
    // If the tooth still belongs to the step, it becomes the chosen one. If it was removed while
    // chosen, the first remaining tooth of its jaw takes over.
    const std::vector<int> left = Teeth(m_workflow.TakeJaw(JawOf(tooth)));
    if (std::ranges::count(left, tooth))
        Choose(tooth);
    else if (tooth == m_tooth)
        Choose(left.front());
    // Choose does nothing for a tooth that is already chosen, yet its kind has changed, so the
    // derived panel is told here.
    OnToothChosen();
}

void CrownPanel::OpenToothMenu(int jaw, const QPoint& at) {
    const JawChoice& choice = m_jaws.at(jaw);
    const QPointF place = choice.view->mapToScene(at);
    const CrownDesign design = m_workflow.TakeJaw(jaw);
    const auto away = [&](int tooth) { return QLineF(choice.chart->Centre(ToothText(tooth)), place).length(); };
    std::vector<int> offered = design.Restored();
    const bool addsPontics = m_changesTeeth && m_workflow.GetTable().pontics;
    // Gaps in the jaw are offered too if a pontic may fill them. The loop also passes numbers such
    // as 19 or 20, which IsToothNumber sorts out.
    for (int tooth = 11; addsPontics && tooth <= 48; ++tooth)
        if (teeth::IsToothNumber(tooth) && JawOf(tooth) == jaw && !design.teeth.count(tooth)) offered.push_back(tooth);
    const int tooth = std::ranges::min(offered, {}, away);
    // The nearest tooth is always found, however far away; beyond 20 scaled units the click is not
    // meant for it.
    if (away(tooth) > adjustWidth(20)) return;
    const auto known = design.teeth.find(tooth);
    QMenu menu;
    // Entries set by a derived panel replace those below. The tooth is chosen first, so that they
    // apply to the one clicked.
    if (m_entries) {
        Choose(tooth);
        m_entries(menu);
        menu.exec(choice.view->mapToGlobal(at));
        return;
    }
    const auto entry = [&](const QString& text, std::optional<::Tooth> kind) {
        QAction* const action = menu.addAction(text);
        // Only kinds can be checked. Removing has no kind and stays a plain entry.
        action->setCheckable(kind.has_value());
        action->setChecked(known != design.teeth.end() && kind == known->second);
        connect(
            action, &QAction::triggered, this, [=, this] { SetTooth(tooth, kind); }, Qt::QueuedConnection);
    };
    if (m_workflow.GetTable().pontics) {
        // A gap can become a pontic but not a crown, and there is nothing to remove from it.
        if (known != design.teeth.end()) entry(tr("Crown"), ::Tooth{::Tooth::Type::Crown});
        entry(tr("Pontic"), ::Tooth{::Tooth::Type::Pontic});
        menu.addSeparator();
    }
    if (known != design.teeth.end()) entry(tr("Remove Tooth"), {});
    menu.exec(choice.view->mapToGlobal(at));
}

QString CrownPanel::FindCollisions() const {
    QStringList pairs;
    for (const CrownDesign& design : m_workflow.Take())
        for (const auto& [one, next] : CrownWorkflow::GetBottomCollisionPairs(design))
            pairs << ToothText(one) + '-' + ToothText(next);
    return pairs.join(", ");
}

void CrownPanel::WarnOfCollisions() {
    const QString pairs = FindCollisions();
    // The label is made on the first call and reused afterwards, hidden while there are no pairs.
    // It lands below whatever the layout holds at that moment.
    if (!m_collisions) {
        m_collisions = page::Text(m_items, "lblCollisions", {});
        m_collisions->setWordWrap(true);
    }
    m_collisions->setText(
        tr("Margin borders are colliding (%1), which may result in unacceptable behaviour.").arg(pairs));
    m_collisions->setVisible(!pairs.isEmpty());
}

QWidget* CrownPanel::AddControls(QObject& params) {
    QWidget* const controls = m_controls.emplace_back(new TActiveToolWidget(&params, this));
    m_items->addWidget(controls);
    return controls;
}
