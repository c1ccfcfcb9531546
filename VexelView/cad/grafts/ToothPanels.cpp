/*
 * Builds the panel in which the teeth of a jaw are found in the CT and corrected, and registers it
 * with the page for working on tooth bodies and with the step that hands them to the plan. The
 * bodies live in the workflow's design; the panel reads them anew through Get() and alters them
 * through Change(), which ends in Follow() to bring the chart, the buttons, the colors and the
 * slice tool back in line. A click into a slice is queued by Find() and taken up by FindClicked(),
 * one search at a time, through the same finder that runs the automatic search. The chosen tooth,
 * m_tooth, ties these together: it may have no body yet, and then it is the number that the next
 * click is for.
 */
#include <QApplication>
#include <QLabel>
#include <QPixmap>
#include <QRegularExpression>
#include <QToolButton>
#include <QVBoxLayout>
#include <deque>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/ToothSegmentation.h"
#include "VexelCAD/tools/bones/xToothSegmentationWidget.h"
#include "VexelCAD/tools/segmentation/ToothColors.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelView/cad/grafts/BoneFiles.h"
#include "VexelView/cad/grafts/CtBodyPanel.h"
#include "VexelView/cad/grafts/GraftPanels.h"
#include "VexelView/cad/segmentation/TSelectCrownSegmentationTeethWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/CtFinder.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "ai/surfaces/CtTeeth.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace ToothSegmentation;

namespace {

using Teeth = ai::ToothBodies;

// Below zero until a jaw was chosen. It stands outside the panel, so a panel that is built again
// opens on the jaw shown last.
OfStudy<int> shownJaw(-1);

// Reads the CT without checking for it, so there must be one. The searches take its result along
// by value when they are started and need not ask for the CT again.
ml::vec3d CtOrigin() {
    return ml::vec3d(xDatasetResampleWidget::GetCt()->GetOrigin());
}

/// Finds the teeth of a jaw. Their chart corrects what was found wrongly, and a click into a slice adds what is
/// missing.
class ToothPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    // Widgets are made first and connected next; ShowJaw() comes after that because it ends in
    // Follow(), which uses the chart, the grid of custom teeth and the label of unclear ones.
    ToothPanel(Reconstruction<ToothDesign>& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_form(form) {
        if (*shownJaw < 0) *shownJaw = FirstJaw();
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        // Without a CT the constructor stops here: the chart, the finder and the other widget
        // pointers stay null, no tool is started and no scans are loaded. Code that can run in
        // that state has to check for it, as MayGoOn() does.
        if (!xDatasetResampleWidget::GetCt()) {
            page::Text(column, "lblNothing", tr("Teeth are found in a CT. Open the study of one first."))
                ->setWordWrap(true);
            column->addStretch();
            return;
        }
        column->addWidget(
            m_chart = new TSelectCrownSegmentationTeethWidget({xDocument::Maxilla, xDocument::Mandible},
                                                              TSelectCrownSegmentationTeethWidget::CorrectTeeth, this));
        column->addWidget(m_finder = new CtFinder(form, "btnAutomaticSegmentation", tr("Automatic Segmentation"),
                                                  tr("Tooth segmentation...")));
        page::Text(column, "labelProposed",
                   tr("Found by the program: compare the teeth with the slices, and correct their numbers."))
            ->setWordWrap(true);
        column->addLayout(m_custom = new QGridLayout);
        connect(page::Button(column, "addCustomTeethButtonWidget", tr("Add Custom Tooth")), &QToolButton::clicked, this,
                [this] { AddCustom(); });
        m_unclear = page::Text(column, "labelUnclear", {});
        m_unclear->setWordWrap(true);
        m_unclear->hide();
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xToothSegmentationWidget::Kind});
        column->addWidget(controls);
        column->addStretch(1);
        connect(m_finder, &CtFinder::clicked, this, [this] { FindTeeth(); });
        connect(m_finder, &CtFinder::finished, this, [this] {
            // Emptied before FindClicked(), which fills it again if another click waits. Clicks
            // made during an automatic search get their turn here too. Follow() comes last, so
            // that the marks show the new state.
            m_finding = {};
            FindClicked();
            Follow();
        });
        m_chart->OnJawSwitched = [this](int jaw) { ShowJaw(jaw); };
        // Runs for the chart, and is also called directly by the buttons of custom teeth and by
        // the tool's Step. The choice is kept even if the tooth has no body; the views are moved
        // just when there is one to look at.
        m_chart->OnSelectionChanged = [this](int tooth) {
            m_tooth = tooth;
            Follow();
            const Teeth teeth = Get();
            const auto chosen = teeth.find(tooth);
            if (chosen == teeth.end()) return;
            LookAt(chosen->second->Points(), AroundTooth);
            ViewInput::LeadSlicesTo(ml::vec3d(chosen->second->GetCenter()));
        };
        m_chart->OnToothRemoved = [this](int tooth) {
            m_tooth = tooth;  // the next click finds it anew
            // The new number 0 takes the tooth out.
            Change(tr("Delete"), Renumber({{tooth, 0}}));
        };
        m_chart->OnTeethShifted = [this](int from, int to) {
            // Custom teeth have no place in the row, so they are left out of the shift, as are the
            // teeth of the other jaw.
            std::vector<int> own;
            for (const auto& [tooth, mesh] : Get())
                if (tooth < FirstCustom && JawOf(tooth) == *shownJaw) own.push_back(tooth);
            const auto numbers = SegmentationWorkflow::ShiftTeeth(own, from, to);
            // The choice goes along with the body that was moved. It is set before Change(), whose
            // Follow() colors the chosen tooth. at() throws if the shift has no entry for `from`.
            m_tooth = numbers.at(from);
            Change(tr("Shift Teeth"), Renumber(numbers));
        };
        ShowJaw(*shownJaw);
        ShowScans();
        // The tool must find the panel on the screen.
        dispatch([this] { StartTool(); });
    }
    // The tool's callbacks hold this panel, so the tool is ended before anything else. The scans
    // are looked up by id because the document, or a scan in it, may be gone by now.
    ~ToothPanel() override {
        EndStepTool<xToothSegmentationWidget>();
        xDocument* const document = xDocument::GetInstance();
        for (const int id : m_scans)
            if (xVisualObject* const scan = document ? document->GetVisualObjectById(id) : nullptr)
                document->DeleteVisualObjects({scan}, false);
    }

    /// Not while teeth are on their way.
    bool MayGoOn() override {
        // No finder means that the panel was built without a CT, and nothing can be running.
        if (!m_finder || !m_finder->IsRunning()) return true;
        m_form.ShowInfo(tr("Teeth are still being found. Wait for them, or cancel that."));
        return false;
    }

private:
    // A place in the CT at which a tooth is to be found. The jaw is settled when the click is
    // made, so switching the jaw while it waits does not change it.
    struct Click {
        ai::Jaw jaw{};
        int tooth = 0;
        ml::vec3d place;
    };
    /// The one where the user was, also before the project was saved, or else the plan's.
    int FirstJaw() const {
        const auto last = m_workflow.Take().front().shown;
        if (last == ToothDesign::Shown::Maxilla) return xDocument::Maxilla;
        if (last == ToothDesign::Shown::Mandible) return xDocument::Mandible;
        // The maximum turns a value below Mandible, such as one for no active jaw, into Mandible.
        return std::max<int>(xDocument::GetInstance()->GetActiveJaw(), xDocument::Mandible);
    }
    static ai::Jaw ShownJaw() { return *shownJaw == xDocument::Maxilla ? ai::Jaw::Upper : ai::Jaw::Lower; }
    Teeth Get() const { return TeethOf(m_workflow.Take().front()); }
    void ShowJaw(int jaw) {
        // A choice belongs to its jaw and is dropped on a switch. The comparison has to come
        // before the next line, which overwrites the old jaw.
        if (*shownJaw != jaw) m_tooth = 0;
        m_chart->ShowJaw(*shownJaw = jaw);
        Follow();
    }
    // Brings what is on the screen in line with the design and m_tooth; call it after changing
    // m_tooth, m_clicks or m_finding. It works without the tool, which is not there yet when the
    // constructor gets here, and StartTool() calls it again once it is.
    void Follow() {
        std::vector<int> found;
        for (const auto& [tooth, mesh] : Get()) {
            // The chart gets the numbered teeth; custom ones have their buttons in ShowCustom().
            if (tooth < FirstCustom) found.push_back(tooth);
            if (xMeshLabel* const object = m_workflow.Find({SegmentedTooth, tooth}))
                object->SetColor(GetToothColor(tooth, tooth == m_tooth), false);
        }
        m_chart->SetTeeth({}, found, m_tooth);
        ShowCustom();
        ShowMissed();
        auto* const tool = FindStepTool<xToothSegmentationWidget>();
        if (!tool) return;
        // The tool gets a name just while a click is wanted: a tooth is chosen, has no body and is
        // not being looked for. If 36 is chosen and missing, its name is passed; once it was
        // clicked, IsWaiting(36) holds and the name is empty.
        tool->SetTooth(m_tooth && !Get().count(m_tooth) && !IsWaiting(m_tooth) ? NameOf(m_tooth) : QString(),
                       !Get().empty());
        tool->SetMarks(FindMarks());
    }
    /// Where teeth are looked for, and in the middles of those that are there.
    std::vector<xToothSegmentationWidget::Mark> FindMarks() const {
        // One place for a number, where later entries replace earlier ones: first the middle of
        // the body, then the running search, then the waiting clicks. If the mark of a found 36 is
        // moved, it is drawn at its new place while the old body is still there.
        std::map<int, ml::vec3d> places;
        for (const auto& [tooth, mesh] : Get()) places[tooth] = ml::vec3d(mesh->GetCenter());
        if (m_finding.tooth) places[m_finding.tooth] = m_finding.place;
        for (const Click& click : m_clicks) places[click.tooth] = click.place;
        std::vector<xToothSegmentationWidget::Mark> marks;
        // Bodies have their names beside them already.
        for (const auto& [tooth, place] : places)
            marks.push_back({tooth, Get().count(tooth) ? QString() : NameOf(tooth), place, tooth == m_tooth});
        return marks;
    }
    /// The plan's scans of the jaws, to compare the teeth with them.
    void ShowScans() {
        xDocument& document = *xDocument::GetInstance();
        for (const char* const name : {"Anatomy", "Antagonist"})
            for (const TSurface* const scan : planmesh::All(m_form)) {
                if (scan->GetName() != name) continue;
                // The id is the first free one, so the label must be added to the document before
                // the next round asks for another; otherwise two scans could get the same.
                const auto label =
                    std::make_shared<xMeshLabel>(name, TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                                 planmesh::InCad(*scan, *m_form.Volume()).get(), true);
                // The scans are there for comparison: they are kept out of saving, cannot be
                // picked in place of a tooth, and are deleted with the panel by the ids in
                // m_scans.
                label->SetAuxiliary(true);
                label->SetDisableSave(true);
                label->SetPickable(false, false);
                label->SetOpacity(0.4, false);  // crowns of the CT lie in it
                document.AddVisualObject(label, false);
                m_scans.push_back(label->GetId());
            }
    }
    /// After the patient and his project.
    QString ProposeFileName() const {
        // Runs of anything but ASCII letters and digits become one underscore: "A. B" with the
        // project "Case 2" gives "A_B_Case_2". A name written wholly in other characters leaves no
        // words, and the fixed name is used.
        const QString name = m_form.Volume()->PatientName + '_' + m_form.ProjectName();
        const QStringList words = name.split(QRegularExpression("[^A-Za-z0-9]+"), Qt::SkipEmptyParts);
        return words.isEmpty() ? "toothSegmentation" : words.join('_');
    }
    QString NameOf(int tooth) const { return m_workflow.Take().front().PlaceOf({SegmentedTooth, tooth}); }
    /// Until the user has found them.
    void ShowMissed() {
        // m_missed itself is not shortened when a tooth is found; it is filtered here. A tooth
        // whose body is deleted again is therefore listed again.
        QStringList missed;
        for (const int tooth : m_missed)
            if (JawOf(tooth) == *shownJaw && !Get().count(tooth)) missed << ToothText(tooth);
        m_unclear->setText(tr("Not clear in the CT: %1. Choose each of them, and click on its middle in a slice.")
                               .arg(missed.join(", ")));
        m_unclear->setVisible(!missed.isEmpty());
    }
    void ShowCustom() {
        // takeAt() hands over the layout item, which has to be deleted here. Its button goes by
        // deleteLater(), so that events still on their way to it do no harm.
        while (QLayoutItem* const item = m_custom->takeAt(0)) {
            item->widget()->deleteLater();
            delete item;
        }
        constexpr int columns = 3;
        for (const auto& [tooth, name] : CustomTeeth(m_workflow.Take().front())) {
            auto* const button = Named(new QToolButton, "customTooth");
            button->setText(name);
            const xColor color = GetToothColor(tooth, tooth == m_tooth);
            QPixmap filled(adjustWidth(16), adjustWidth(16));
            filled.fill(QColor::fromRgbF(color.red, color.green, color.blue));
            button->setIcon(filled);
            button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            button->setToolTip(tr("ALT + Click on Tooth marker to remove Tooth"));
            button->setProperty("mainButton", true);
            button->setCheckable(true);
            button->setChecked(tooth == m_tooth);
            button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
            // Counted before the button is added, which gives its cell: with three columns the
            // fourth button has count 3 and goes to row 1, column 0.
            const int count = m_custom->count();
            m_custom->addWidget(button, count / columns, count % columns);
            connect(button, &QToolButton::clicked, this, [this, tooth = tooth] {
                // Read at the click itself, as the key may be up again by the time the dispatched
                // part runs.
                const bool removes = QApplication::keyboardModifiers() & Qt::AltModifier;
                dispatch([=, this] {  // the button goes
                    if (!removes) return m_chart->OnSelectionChanged(tooth);
                    // Before Change(), so that Follow() does not go on with a number that is gone.
                    // The empty name in the next line takes the custom tooth out.
                    if (m_tooth == tooth) m_tooth = 0;
                    Change(tr("Delete"), NameCustom(tooth, {}));
                });
            });
        }
    }
    // Asks until the name is free or the user cancels, which leaves everything as it was. The new
    // tooth has a name but no body yet; it is chosen at once, so the next click into a slice is
    // for it.
    void AddCustom() {
        const auto known = CustomTeeth(m_workflow.Take().front());
        QString name;
        // Compares with the texts of the 32 numbers 11 to 18, 21 to 28, 31 to 38 and 41 to 48, so
        // that a custom tooth cannot be mistaken for one of the chart, and then with the custom
        // names there are. It reads `name` by reference and so judges the latest input.
        const auto isTaken = [&] {
            const auto isIt = [&](int tooth) { return name == ToothText(tooth); };
            for (const int quadrant : {10, 20, 30, 40})
                for (int tooth = 1; tooth <= 8; ++tooth)
                    if (isIt(quadrant + tooth)) return true;
            return name.isEmpty() || std::ranges::any_of(known, [&](const auto& own) { return own.second == name; });
        };
        do {
            bool accepted = false;
            // The refused name is offered again for editing. simplified() trims it and joins inner
            // white space, so an input of blanks counts as empty.
            name = GetInputText(this, tr("Add Custom Tooth"), tr("Name") + ": ", QLineEdit::Normal, name, &accepted)
                       .simplified();
            if (!accepted) return;
            if (isTaken())
                xError::ShowError(tr("Tooth name already exists or is empty. Please select a different name."),
                                  tr("Custom Tooth Name") + ' ' + tr("Error"), false, this);
        } while (isTaken());
        // The lowest free number is taken, which fills gaps: if FirstCustom and FirstCustom + 2
        // are in use, the new tooth gets FirstCustom + 1.
        int number = FirstCustom;
        while (known.count(number)) ++number;
        m_tooth = number;
        Change(tr("Add Custom Tooth"), NameCustom(number, name));
    }
    // True from the click until its search has finished. An idle m_finding has tooth 0, so ask
    // this just for a real number.
    bool IsWaiting(int tooth) const {
        return tooth == m_finding.tooth || std::ranges::count(m_clicks, tooth, &Click::tooth) > 0;
    }
    void StartTool() {
        xDocument::GetInputMode()->SetTool(xToothSegmentationWidget::Kind);
        auto* const tool = FindStepTool<xToothSegmentationWidget>();
        if (!tool) return;
        tool->Clicked = [this](const ml::vec3d& place) {
            // Both are worked out before m_tooth moves on. The choice goes to the next tooth if
            // that has no body, so a row of missing teeth can be clicked one after the other; at
            // the end of the jaw, or before a tooth that is there, it stays.
            const int clicked = m_tooth, next = Neighbour(1);
            if (next && !Get().count(next)) m_tooth = next;
            Find(clicked, place);
        };
        tool->Moved = [this](int tooth, const ml::vec3d& place) {
            m_tooth = tooth;
            Find(tooth, place);
        };
        tool->Chosen = [this](int tooth) {
            m_tooth = tooth;
            // The chart is switched directly, since the panel's own ShowJaw() would drop the
            // choice made in the line above.
            if (tooth < FirstCustom && JawOf(tooth) != *shownJaw) m_chart->ShowJaw(*shownJaw = JawOf(tooth));
            Follow();
        };
        tool->Removed = [this](int tooth) {
            // The tooth may be waiting, being searched for or found already, and these are dealt
            // with in turn. The design is changed just if there is a body; otherwise a redraw is
            // enough.
            std::erase_if(m_clicks, [=](const Click& click) { return click.tooth == tooth; });
            if (m_finding.tooth == tooth) m_finder->Cancel();
            m_tooth = tooth;  // the next click finds it anew
            Get().count(tooth) ? Change(tr("Point Removed"), TakeTeeth({{tooth, nullptr}})) : Follow();
        };
        tool->Step = [this](int way) {
            if (const int next = Neighbour(way)) m_chart->OnSelectionChanged(next);
        };
        tool->Clear = [this] {
            m_clicks.clear();
            m_tooth = 0;
            // Get() is not limited to the shown jaw, so the bodies of both jaws go, in one change.
            // A null body tells TakeTeeth() to remove that tooth.
            Teeth all = Get();
            for (auto& [number, tooth] : all) tooth = nullptr;
            Change(tr("Clear All"), TakeTeeth(all));
        };
        tool->Export = [this] {
            std::vector<MarkedBody> teeth;
            for (const auto& [number, tooth] : Get()) teeth.push_back({NameOf(number), short(number), tooth});
            ExportBodies(teeth, {ProposeFileName(), "_teeth", false}, xDatasetResampleWidget::GetCt(), window());
        };
        Follow();
    }
    /// Of the chosen tooth; to the patient's left when `way` is 1. 0 at the end of the jaw.
    int Neighbour(int way) const {
        if (m_tooth >= FirstCustom) return 0;
        // Counts in places 1 to 16 along the shown jaw. With no tooth chosen, 1 starts at place 1
        // and -1 at place 16. From place 16 a step of 1 gives 17, which is outside, so the result
        // is 0.
        const int place = m_tooth ? SegmentationWorkflow::PlaceOf(m_tooth) + way : way > 0 ? 1 : 16;
        return place >= 1 && place <= 16 ? SegmentationWorkflow::ToothAt(place, *shownJaw) : 0;
    }
    // The way by which the panel alters the design. The shown jaw is written along with the act,
    // and FirstJaw() reads it when no jaw is known yet. Follow() runs whether or not the change
    // succeeded, so the screen shows what the design really holds.
    void Change(const QString& what, const Act<ToothDesign>& act) {
        const auto shown = *shownJaw == xDocument::Maxilla ? ToothDesign::Shown::Maxilla : ToothDesign::Shown::Mandible;
        const Act<ToothDesign> keepJaw = [shown](ToothDesign& design, Job&) -> Status {
            design.shown = shown;
            return {};
        };
        Succeeded(m_workflow.Change(what, {act, keepJaw}), what);
        Follow();
    }
    /// In place of the one that is there, and of what was clicked for it before.
    void Find(int tooth, const ml::vec3d& place) {
        // A tooth has at most one waiting click, the latest. If 36 is being found and 37 waits,
        // another click for 36 cancels its search and puts it behind 37.
        std::erase_if(m_clicks, [=](const Click& click) { return click.tooth == tooth; });
        if (m_finding.tooth == tooth) m_finder->Cancel();
        // A numbered tooth tells its jaw; a custom one is looked for in the jaw that is shown.
        const int jaw = tooth < FirstCustom ? JawOf(tooth) : *shownJaw;
        m_clicks.push_back({jaw == xDocument::Maxilla ? ai::Jaw::Upper : ai::Jaw::Lower, tooth, place});
        FindClicked();
        Follow();
    }
    void FindTeeth() {
        m_clicks.clear();
        // Held by value for both callbacks: the bodies found replace those of the jaw the search
        // was started for, even if the user has switched to the other meanwhile.
        const ai::Jaw jaw = ShownJaw();
        m_finder->Start(
            [=, origin = CtOrigin()](const ai::Ct& ct, Job& job) {
                return ai::FindCtTeeth(ct, ai::Models::OfProgram(), jaw, origin, job);
            },
            [=, this](const ai::CtTeeth& found) {
                // Set before Show(), whose way through Change() and Follow() reads it in
                // ShowMissed().
                m_missed = found.unclear;
                Show(tr("Automatic Segmentation"), TakeJaw(jaw == ai::Jaw::Upper, found.bodies));
            });
    }
    /// One after the other: the user may click on while they are found.
    void FindClicked() {
        // Does nothing while any search runs, be it automatic or for a click; the handler of the
        // finder's finished signal calls this again.
        if (m_clicks.empty() || m_finder->IsRunning()) return;
        const Click click = m_clicks.front();
        m_clicks.pop_front();
        // Remembered after the click has left the queue, so that its mark stays visible and
        // IsWaiting() still holds.
        m_finding = click;
        m_finder->Start(
            [=, others = Get(), origin = CtOrigin()](const ai::Ct& ct, Job& job) {
                return ai::FindCtTooth(ct, ai::Models::OfProgram(), click.jaw, click.tooth, click.place, others, origin,
                                       job);
            },
            [this](const Teeth& teeth) { Show(tr("Point Added"), TakeTeeth(teeth)); });
    }
    void Show(const QString& step, const Act<ToothDesign>& take) {
        // Asked before the change, which may add the first body. The 3D view is reset just then;
        // later teeth leave the user's view as it is.
        const bool first = Get().empty();
        Change(step, take);
        if (first) xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
    }

    Reconstruction<ToothDesign>& m_workflow;
    TMainForm& m_form;
    TSelectCrownSegmentationTeethWidget* m_chart = nullptr;
    CtFinder* m_finder = nullptr;
    QLabel* m_unclear = nullptr;
    // From the last automatic search, in whichever jaw that was.
    std::vector<int> m_missed;
    QGridLayout* m_custom = nullptr;  ///< teeth beside the chart
    // Ids of the scans that ShowScans() added and the destructor deletes.
    std::vector<int> m_scans;
    // The chosen tooth, or 0 for none. From FirstCustom on it is a custom one.
    int m_tooth = 0;
    Click m_finding;             ///< no tooth: none that was clicked
    std::deque<Click> m_clicks;  ///< that wait for their teeth
};

// Leaves out teeth that have no object in this jaw, so the result may be empty. The cast to a
// reference throws if the workflow is not one of a ToothDesign.
std::vector<xVisualObject*> FindObjects(const xReconstruction& workflow, int jaw) {
    std::vector<xVisualObject*> found;
    for (const auto& [number, tooth] :
         TeethOf(dynamic_cast<const Reconstruction<ToothDesign>&>(workflow).Take().front()))
        if (auto* const object = workflow.Find({SegmentedTooth, number}, jaw)) found.push_back(object);
    return found;
}

}  // namespace

void RegisterToothPanels() {
    WorkflowPanels::Register(
        "ToothSegmentation", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            return new ToothPanel(dynamic_cast<Reconstruction<ToothDesign>&>(workflow), form, parent);
        });
    // The first object found is the one that the page is about, and `others` are the rest. Both go
    // through FindObjects(), so they agree on which is first; change its order or filter for both,
    // or a tooth is left out or given twice.
    RegisterToolPage("ToothModeling", {.object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                           const auto teeth = FindObjects(workflow, jaw);
                                           return teeth.empty() ? nullptr : teeth.front();
                                       },
                                       .panel = MakeCtBodyPanel,
                                       .pieces = &SegmentedTooth,
                                       .others =
                                           [](const xReconstruction& workflow, int jaw) {
                                               auto teeth = FindObjects(workflow, jaw);
                                               if (!teeth.empty()) teeth.erase(teeth.begin());
                                               return teeth;
                                           }});
    // At the end of the workflow the segmented teeth are handed to the plan.
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{SegmentedTooth, QObject::tr("Tooth")}},
               QObject::tr("The segmented teeth are in the plan."));
    });
}
