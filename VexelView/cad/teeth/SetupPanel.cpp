/*
 * Lets the user pick a jaw and mark its teeth on the scan, and tries to place the markers itself
 * when a jaw with teeth but no markers is first shown. SetupPanel owns the jaw buttons and the
 * tooth chart; its ShowJaw ends in OnJawShown, where the marker panel takes over. Edits alter a
 * copy of the marks and hand it to the workflow through Change. Follow then reads the design again
 * and brings chart, help text, tool and preview into line with it. The current jaw and the tooth
 * looked at are kept outside the panel, so a rebuilt panel carries on with them.
 */
#include <QCursor>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/segmentation/ToothSegmentation.h"
#include "VexelCAD/tools/teeth/xSetTeethMarkersWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "ai/scans/FindWork.h"
#include "ai/scans/PlacesOnRidge.h"
#include "ai/surfaces/CtTeeth.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using namespace SetupWorkflow;

namespace {

OfStudy<int> lastJaw(-1);  ///< stays from step to step, and when undo makes the panel anew
// 0 means none. Follow sets it back to 0 once the tooth has no marker in the shown jaw.
OfStudy<int> selected;     ///< the tooth whose marker is looked at
/// The jaws whose markers weren't left to the user. Undo must not begin again.
OfStudy<std::set<std::pair<unsigned long long, int>>> looked;

/// On the middles of those teeth of the CT that the design wants. Only what lies on the scan counts: nobody may have
/// matched the two.
std::vector<ToothMarker> MarkersAt(const std::map<int, MeshPtr>& teeth, const SetupDesign& design) {
    std::vector<ToothMarker> markers;
    for (const auto& [tooth, body] : teeth) {
        if (!design.teeth.count(tooth)) continue;
        constexpr float cusps = 1.5f, apart = 3;  // mm
        // Upper teeth point down, so z is negated for them and the chewing end has the greatest
        // height in both jaws. If an upper tooth's lowest point is at z = 10, top is -10 and the
        // points below z = 11.5 count as cusps.
        const auto height = [upper = teeth::IsUpper(tooth)](const ml::vec3f& p) { return upper ? -p.z : p.z; };
        const auto points = body->Points();
        // The result is dereferenced at once, so a body must have at least one point. That highest
        // point also passes the test below, which keeps count above 0 for the division.
        const float top = height(*std::ranges::max_element(points, {}, height));
        ml::vec3f sum;
        float count = 0;
        for (const ml::vec3f& p : points)
            if (height(p) > top - cusps) sum += p, ++count;
        // The mean of the cusp points lies inside or above the crown, so it is moved to the
        // nearest point of the scan. A scan 2 mm away gives a marker, one 4 mm away gives none.
        // The design must have its model mesh; PlaceMarkers checks that first.
        const auto on = design.Mesh(Roles::Model)->polygon_tree()->closest(sum / count);
        if (on && distance(on.point, sum / count) < apart) markers.push_back({tooth, on.point});
    }
    return markers;
}

}  // namespace

SetupPanel::SetupPanel(SetupReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    auto* const buttons = new QHBoxLayout;
    m_items->addLayout(buttons);
    std::vector<int> jaws;
    for (const SetupDesign& design : workflow.Take()) jaws.push_back(design.jaw);
    for (const int jaw : jaws) {
        const bool upper = jaw == xDocument::Maxilla;
        QToolButton* const button = m_jaws[jaw] =
            page::Button(buttons, upper ? "btnMaxilla" : "btnMandible", xDocument::GetBoneType(jaw), true);
        button->setVisible(jaws.size() > 1);
        // Queued, so that ShowJaw runs from the event loop after the button has finished handling
        // its click.
        connect(
            button, &QToolButton::clicked, this, [this, jaw] { ShowJaw(jaw); }, Qt::QueuedConnection);
    }
    // A remembered jaw that these designs don't have is replaced by the first one. This needs at
    // least one design.
    if (!m_jaws.count(*lastJaw)) *lastJaw = jaws.front();
    m_items->addWidget(m_chart = new TSelectTeethWidget(true, this));
}

int SetupPanel::Jaw() const {
    return *lastJaw;
}

// The jaw is stored first because OnJawShown and what it calls read it back through Jaw.
void SetupPanel::ShowJaw(int jaw) {
    *lastJaw = jaw;
    for (const auto& [own, button] : m_jaws) button->setChecked(own == jaw);
    // What nobody sees must not be changed along with the others.
    std::vector<int> chosen = m_chart->GetSelection();
    std::erase_if(chosen, [jaw](int tooth) { return teeth::IsUpper(tooth) != (jaw == xDocument::Maxilla); });
    m_chart->SetSelection(chosen);
    m_chart->SetMaxillaMandibleOnly(jaw == xDocument::Maxilla);
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
    OnJawShown();
}

// Callers pass a changed copy of the marks, so a failed change leaves nothing to roll back in the
// panel.
bool SetupPanel::Change(const QString& what, const Act<SetupDesign>& act) {
    return Succeeded(m_workflow.Change(what, {act}), what);
}

TSetTeethMarkersPanel::TSetTeethMarkersPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
    : SetupPanel(workflow, parent), m_form(form) {
    lblHelp = page::Text(m_items, "lblHelp", {});
    lblHelp->setWordWrap(true);
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch();
    // OnToothChosen takes the front of the selection as the tooth that was clicked, and relies on
    // this mode.
    m_chart->SetSingleSelection();
    m_chart->SelectionChanged = [this] { OnToothChosen(); };
    m_chart->ToothMenu = [this](int tooth) { ShowMenu(tooth); };
    // Comes last because it leads to Follow, which writes to lblHelp and the chart. Called from
    // the base constructor, it wouldn't reach this class's OnJawShown.
    ShowJaw(Jaw());
}

TSetTeethMarkersPanel::~TSetTeethMarkersPanel() {
    // Keep captures this panel, and the tool may outlive it.
    if (Tool()) Tool()->Keep = {};
}

// Looked up at each use instead of being stored, since the step's tool can end or be replaced. The
// result may be null.
xSetTeethMarkersWidget* TSetTeethMarkersPanel::Tool() const {
    return FindStepTool<xSetTeethMarkersWidget>();
}

void TSetTeethMarkersPanel::OnJawShown() {
    Follow();
    const SetupDesign design = m_workflow.TakeJaw(Jaw());
    // The insert stands last, so a jaw is recorded only when it has teeth and no markers. Its
    // second member is true just the first time for that hash and jaw.
    if (!design.teeth.empty() && design.markers.empty() && looked->insert({m_workflow.GetHash(), Jaw()}).second)
        dispatch([this] { PlaceMarkers(); });
}

// Tries its sources in order: teeth already segmented in the project, the scan itself, the CT, and
// last the shape of the ridge. The CT and the ridge are tried only when the scan search ends with
// NoResult. After another failure, markers from the first source are still used, even if some
// teeth lack one.
void TSetTeethMarkersPanel::PlaceMarkers() {
    const SetupDesign design = m_workflow.TakeJaw(Jaw());
    xPolyData* const scan = design.Mesh(Roles::Model);
    if (!scan) return;
    const QString title = tr("Automatic Landmark Placement");
    // Takes over the waiting and hidden teeth too, so that SetMarkers gets them back unchanged
    // with the new markers.
    TeethMarks marks = design;
    marks.markers = MarkersAt(ToothSegmentation::TeethOf(ToothSegmentation::OfProject()), design);
    // With 14 teeth wanted and 12 markers found, the scan is searched; with all 14 found, that is
    // skipped.
    if (marks.markers.size() < design.teeth.size()) {
        const auto sight = RunWithProgress(title, [&](Job& job) {
            return LookAtScan({scan->Points(), scan->Triangles()}, ai::Models::OfProgram(), job);
        });
        std::vector<int> wanted;
        for (const auto& [tooth, kind] : design.teeth) wanted.push_back(tooth);
        const ai::Jaw jaw = Jaw() == xDocument::Maxilla ? ai::Jaw::Upper : ai::Jaw::Lower;
        std::vector<ai::ScanTooth> places;
        if (sight) {
            // The partial set is dropped before the scan's places are added, or a tooth could end
            // up with two markers.
            marks.markers.clear();
            places = PlacesOf(wanted, *sight, jaw);
        } else if (sight.error().kind == Failure::Kind::NoResult) {
            marks.markers = MarkersAt(FindInCt(), design);
            if (marks.markers.empty()) places = ai::PlacesOnRidge(wanted, FindArch(scan, design.up), design.up, jaw);
        }
        for (const auto& [tooth, place] : places) marks.markers.push_back({tooth, place});
        if (!sight && marks.markers.empty()) return (void)Succeeded(sight, title);  // he marks them himself
    }
    // Without markers no change is made, so no empty step is recorded.
    if (!marks.markers.empty()) Change(title, SetMarkers(Jaw(), marks));
    Follow();
}

// Gives an empty map both when there is no CT and when the search fails. The caller treats the two
// alike and goes on to the ridge.
std::map<int, MeshPtr> TSetTeethMarkersPanel::FindInCt() const {
    // Both images are needed: the raw volume supplies the voxels, size and spacing, the shown one
    // only its origin.
    vtkImageData* const shown = xDatasetResampleWidget::GetCt();
    const TRawData* const volume = m_form.Volume();
    if (!shown || !volume || !volume->HasImages()) return {};
    const ai::Ct ct{volume->GetMainImageArray().data(), volume->GetRawDims(), volume->GetRawSpacing()};
    const auto found = RunWithProgress(tr("Tooth segmentation..."), [&](Job& job) {
        return ai::FindCtTeeth(ct, ai::Models::OfProgram(),
                               Jaw() == xDocument::Maxilla ? ai::Jaw::Upper : ai::Jaw::Lower,
                               ml::vec3d(shown->GetOrigin()), job);
    });
    return found ? found->bodies : std::map<int, MeshPtr>();
}

void TSetTeethMarkersPanel::ShowMenu(int tooth) {
    TeethMarks marks = m_workflow.TakeJaw(Jaw());
    const bool marked = std::ranges::count(marks.markers, tooth, &ToothMarker::tooth) > 0;
    // A tooth that neither has a marker nor waits for one gets no menu.
    if (!marked && !std::ranges::count(marks.waiting, tooth)) return;
    QMenu menu(this);
    const bool hidden = std::ranges::count(marks.hidden, tooth) > 0;
    // Null for a tooth that only waits, as there is nothing to show or hide. It can't be mistaken
    // for the action taken, which is not null past the check below.
    const QAction* const show = marked ? menu.addAction(hidden ? tr("Show Marker") : tr("Hide Marker")) : nullptr;
    menu.addSeparator();
    const QAction* const remove = menu.addAction(tr("Delete Marker"));
    const QAction* const taken = menu.exec(QCursor::pos());
    if (!taken) return;
    // Taking the tooth off the hidden list first serves all three actions: showing needs no more,
    // hiding puts it back, and deleting leaves no hidden entry behind for a later marker.
    std::erase(marks.hidden, tooth);
    if (taken == show && !hidden) marks.hidden.push_back(tooth);
    if (taken == remove) Remove(marks, tooth);
    Change(taken == remove ? tr("Delete Marker") : tr("Marker Visibility"), SetMarkers(Jaw(), marks));
    Follow();
}

void TSetTeethMarkersPanel::Remove(TeethMarks& marks, int tooth) {
    std::erase(marks.waiting, tooth);
    std::erase_if(marks.markers, [=](const ToothMarker& marker) { return marker.tooth == tooth; });
}

/// A free place waits for a marker, or no longer; one that has it is looked at.
void TSetTeethMarkersPanel::OnToothChosen() {
    const int tooth = m_chart->GetSelection().front();
    TeethMarks marks = m_workflow.TakeJaw(Jaw());
    const auto marker = std::ranges::find(marks.markers, tooth, &ToothMarker::tooth);
    *selected = marker == marks.markers.end() || *selected == tooth ? 0 : tooth;
    // A nonzero selection means that the marker was found, so the iterator can be dereferenced
    // here. A second click on the same tooth has set it to 0, and the slices stay where they are.
    if (*selected) ViewInput::LeadSlicesTo(ml::vec3d(marker->place));
    if (marker == marks.markers.end()) {
        const bool waits = std::ranges::count(marks.waiting, tooth) > 0;
        // Clicking an unmarked tooth toggles it: the first click puts it on the waiting list, the
        // next takes it off. A marked tooth never gets here, so a click can't delete its marker.
        waits ? Remove(marks, tooth) : marks.waiting.push_back(tooth);
        Change(waits ? tr("Delete Marker") : tr("Add Marker"), SetMarkers(Jaw(), marks));
    }
    Follow();
}

void TSetTeethMarkersPanel::Follow() {
    const SetupDesign design = m_workflow.TakeJaw(Jaw());
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (!scan) return;
    // Restarted only when there is no tool or it works on another scan, as after a change of jaw.
    // Otherwise the running tool goes on and just gets new markers.
    if (!Tool() || Tool()->GetScanId() != scan->GetId()) StartStepTool<xSetTeethMarkersWidget>(scan);
    // The chart highlights the waiting teeth and the one looked at; marked teeth are passed
    // separately as present.
    std::vector<int> marked, chosen = design.waiting;
    for (const ToothMarker& marker : design.markers) marked.push_back(marker.tooth);
    if (!std::ranges::count(marked, *selected)) *selected = 0;
    if (*selected) chosen.push_back(*selected);
    m_chart->SetPresent(marked);
    m_chart->SetHidden(design.hidden);
    m_chart->SetSelection(chosen);
    lblHelp->setText(
        design.waiting.empty()
            ? tr("Click on Tooth Marker to add a Marker")
            : tr("Click on the scan where the middle of the top of tooth %1 is or is to be. Where there is no tooth, "
                 "click on the gum.")
                  .arg(ToothText(design.waiting.front())));
    if (!Tool()) return;
    Tool()->SetUp(design.up);
    Tool()->SetMarkers(design, *selected);
    // The job works on its own copy of the design, so later edits don't reach it. The tool is
    // looked up again when the result comes, since it may be gone by then.
    m_preview.Ask(
        [design](Job& job) {
            SetupDesign stood = design;
            std::vector<MeshPtr> teeth;
            // Without markers, or when StandMarked fails, the list is empty and the tool is given
            // an empty preview.
            if (stood.markers.empty() || !StandMarked(stood, job)) return teeth;
            // Only teeth without a planned mesh in the design as it was are previewed.
            for (const auto& [part, mesh] : stood.meshes)
                if (part.first == Body && !design.Mesh(Planned, part.second)) teeth.push_back(mesh);
            return teeth;
        },
        [this](const std::vector<MeshPtr>& teeth) {
            std::vector<xPolyData*> meshes;
            for (const MeshPtr& tooth : teeth) meshes.push_back(tooth.get());
            if (Tool()) Tool()->SetPreview(meshes);
        });
    // Edits made in the tool take the same way as those from the chart, under the step name the
    // tool gives. Follow then shows what the workflow holds, even if the change failed.
    Tool()->Keep = [this](const TeethMarks& marks, const QString& step) {
        Change(step, SetMarkers(Jaw(), marks));
        Follow();
    };
}
