/*
 * Lets the user put balls on the guides as landmarks, shape them all together and remove them,
 * beside the strips and the gum tools of the same step. The settings, the pre-set library and the
 * mouse all end in Change, which writes one step to the workflow and then brings the buttons up to
 * date. The placing tool is ended before each such change and started again afterwards where
 * needed. Much is dispatched, because it ends a tool or replaces widgets that are still calling.
 */
#include "VexelView/cad/splints/LandmarksPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/tools/barparts/PlacingTool.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/PreSetLibrary.h"
#include "VexelView/cad/splints/StripsPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/panels/TCollapsibleWidget.h"

using namespace TryInGuide;
using DentureWorkflow::Base;

class xTryInRxGuideLandmarksParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddLandmark, QObject::tr("Add Landmark"), 0)
    PARAM_BUTTON(RemoveLastLandmark, QObject::tr("Remove Last Landmark"), 1)
    PARAM_BUTTON(RemoveAllLandmarks, QObject::tr("Remove All Landmarks"), 2)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 3)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 4, 1.5f, 6, 0.1f, 4)
    PARAM_SWITCH(Subtract, QObject::tr("Subtract"), true, 5)
};

namespace {

/// A ball follows the mouse over the guides until it is put down.
class xTryInRxGuideLandmarksWidget : public PlacingTool {
public:
    static constexpr TTool Kind{192};

    // The mesh it is started on isn't used: the tool gets its bodies later, through Place or
    // SetStanding.
    explicit xTryInRxGuideLandmarksWidget(xMeshLabel*)
        : PlacingTool(TCADObjectType{153},
                      QObject::tr("Click the places on the guides, one after the other. Those that "
                                  "stand can be dragged.")) {}

    QString GetLabel() const override { return QObject::tr("Landmarks"); }
    TWidgetParams GetParams() override { return {}; }
};

// The landmark settings with a name added. The base comes first, so a pre-set can be filled from
// the current settings and passed to whatever takes them.
struct TTryInRxGuideLandmarksPreSetParams : TTryInLandmarks {
    QString Name;

    const QString& GetName() const { return Name; }
    static void Fields(auto&& field) {
        using Own = TTryInRxGuideLandmarksPreSetParams;
        field("Name", &Own::Name);
        field("Diameter", &Own::Diameter);
        field("Subtract", &Own::Subtract);
        field("Roundness", &Own::Roundness);
    }
};

class LandmarksPanel : public QWidget, private qv::enable_dispatch_t {
public:
    // The pre-sets read the current settings through the first callback and hand over a chosen one
    // through the second. Show sets the numbers without calling back, so Shape has to be called by
    // hand, and all three values make one change, not three.
    LandmarksPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent),
          m_workflow(workflow),
          m_preSets(
              "TryInRxGuideLandmarksPreSetDatabase",
              [this] {
                  return Own{Get(), {}};
              },
              [this](const Own& chosen) {
                  Show(chosen);
                  Shape();
              },
              "TryInRxGuideLandmarksPreSetdatabase") {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        auto* const section = m_section = Named(new TCollapsibleWidget, "grpLandmarks");
        section->setHeaderText(QObject::tr("Manage Radiopaque Landmarks"));
        column->addWidget(section);
        // Opening the section offers the standing balls for dragging, closing it ends the tool.
        QObject::connect(section, &TCollapsibleWidget::manuallyToggled, this,
                         [this](bool shows) { dispatch([this, shows] { shows ? OfferHandles() : EndPlacing(); }); });
        auto* const content = new QWidget;
        auto* const items = new QVBoxLayout(content);
        items->setContentsMargins(0, 0, 0, 0);
        items->addWidget(m_controls[0] = new TActiveToolWidget(&m_params, content));
        page::Section(items, "lblPreSets", QObject::tr("Pre-Set Library"));
        items->addWidget(m_controls[1] = new TActiveToolWidget(&m_preSets.Params, content));
        section->addToolWidget(content);
        column->addWidget(m_strips = new QToolButton);
        m_strips->setObjectName("btnStrips");
        m_strips->setText(QObject::tr("Manage Soft Tissue Strips"));
        m_strips->setCheckable(true);
        // The old strips panel goes first in either case. The upper jaw is clicked before a new
        // one is made, so that it is built for the jaw it needs.
        QObject::connect(m_strips, &QToolButton::toggled, this, [this, column](bool on) {
            EndPlacing();
            delete std::exchange(m_laying, nullptr);
            if (auto* const upper = findChild<QToolButton*>("btnMaxilla"); upper && on) upper->click();  // it has them
            if (on) column->insertWidget(column->indexOf(m_strips) + 1, m_laying = new StripsPanel(m_workflow, this));
        });
        column->addWidget(WorkflowPanels::Open("DentureGingiva", workflow, form, this), 1);
        // The strips can't stay open beside the lower jaw. Unchecking the button runs the handler
        // above, which deletes their panel.
        if (auto* const lower = findChild<QToolButton*>("btnMandible"))
            QObject::connect(lower, &QToolButton::clicked, m_strips, [this] { m_strips->setChecked(false); });

        // Comes before the callbacks are set, so that filling in the stored values can't change
        // the design. The cast relies on this step belonging to try-in designs only.
        Show(static_cast<const TryInDesign&>(*workflow.Take().front()));
        m_preSets.Show();
        const auto shape = [this] { dispatch([this] { Shape(); }); };
        for (params::Number<float>* const value : {&m_params.Diameter, &m_params.Roundness}) {
            // One step of undo for each drag.
            value->ChangedCallback = [value, shape](float, float) {
                // During a drag nothing is written until the release. A value typed in isn't
                // pressed, so going from 4 to 4.1 that way is written at once.
                if (!value->Pressed) shape();
            };
            value->ReleasedCallback = shape;
        }
        m_params.Subtract.ChangedCallback = [shape](bool, bool) { shape(); };
        m_params.AddLandmark.InvokeCallback = [this] {
            dispatch([this] {
                // The button works both ways: while a ball is being placed a second click stops
                // that and offers the standing ones. It has to be asked before EndPlacing, which
                // takes the tool away.
                const bool ends = FindTool() && FindTool()->IsPlacing();
                EndPlacing();
                ends ? OfferHandles() : Place();
            });
        };
        // Removal starts at a number: with five landmarks, 5 takes the last one, and 1, below,
        // takes them all.
        m_params.RemoveLastLandmark.InvokeCallback = [this] { dispatch([this] { Remove(Last()); }); };
        m_params.RemoveAllLandmarks.InvokeCallback = [this] { dispatch([this] { Remove(1); }); };
        Follow();
    }
    ~LandmarksPanel() override {
        // The tool's callback points to this panel, so it ends first. The controls are deleted by
        // hand because QWidget would delete them only after the members, m_params among them, are
        // gone.
        EndPlacing();
        for (QWidget* const controls : m_controls) delete controls;  // they read the parameters as long as they live
    }

private:
    using Own = TTryInRxGuideLandmarksPreSetParams;
    static xTryInRxGuideLandmarksWidget* FindTool() { return FindStepTool<xTryInRxGuideLandmarksWidget>(); }
    static void EndPlacing() { EndStepTool<xTryInRxGuideLandmarksWidget>(); }

    // Filled by position, so the order has to be that of the fields in TTryInLandmarks.
    TTryInLandmarks Get() const { return {m_params.Diameter.Value, m_params.Roundness.Value, m_params.Subtract.Value}; }
    void Show(const TTryInLandmarks& shape) {
        m_params.SetDiameterEmit(shape.Diameter, false);
        m_params.SetRoundnessEmit(shape.Roundness, false);
        m_params.SetSubtractEmit(shape.Subtract, false);
    }
    // Numbers run through both jaws. With 1 and 3 above and 2 below this gives 3, and the next
    // landmark becomes 4. Without any it is 0, which Follow uses to disable the buttons.
    int Last() const {
        int last = 0;
        for (const auto& design : m_workflow.Take())
            last = std::max(last, SetupWorkflow::LastReference(static_cast<const SetupDesign&>(*design), Landmark));
        return last;
    }
    void Follow() {
        m_params.SetRemoveLastLandmarkEnable(Last() > 0);
        m_params.SetRemoveAllLandmarksEnable(Last() > 0);
    }
    void Change(const QString& what, const Act<TryInDesign>& act) {
        Succeeded(m_workflow.Change(what, {Workflow<TryInDesign>::Any(act)}), what);
        Follow();
    }
    void Shape() {
        // Remembered before the tool is ended. If one was running, the balls are offered for
        // dragging again, even if a new one was just being placed.
        const bool holds = FindTool();
        EndPlacing();
        Change(QObject::tr("Radiopaque Landmarks"), ShapeLandmarks(Get()));
        if (holds) OfferHandles();
    }
    void Remove(int from) {
        EndPlacing();
        Change(QObject::tr("Remove Landmark"), RemoveLandmarks(from));
        OfferHandles();
    }
    /// Those that stand can be moved.
    void OfferHandles() {
        std::vector<PlacingTool::Parts> standing;
        // Numbers without a ball are skipped, so gaps do no harm.
        for (int number = 1; number <= Last(); ++number)
            if (xMeshLabel* const ball = m_workflow.Find({Landmark, number})) standing.push_back({ball});
        // The tool has to be started on a mesh, so it needs at least one ball, and it stays off
        // while the section is closed.
        if (standing.empty() || !m_section->contentShowing()) return;
        if (auto* const tool = StartStepTool<xTryInRxGuideLandmarksWidget>(standing.front().front()))
            tool->SetStanding(standing);
    }

    void Place() {
        std::vector<xMeshLabel*> guides;
        std::vector<vtkActor*> bodies;
        for (const auto& design : m_workflow.Take())
            if (xMeshLabel* const guide = m_workflow.Find({Base, 0}, design->jaw); guide && guide->GetVisibility()) {
                guides.push_back(guide);
                bodies.push_back(guide->GetActor());
            }
        auto* const tool = guides.empty() ? nullptr : StartStepTool<xTryInRxGuideLandmarksWidget>(guides.front());
        if (!tool) return;
        // The ball at the mouse shows the diameter only; roundness and subtraction come with the
        // change itself.
        tool->Place({MakeLandmark({}, m_params.Diameter.Value)}, std::move(bodies), {0, 0, 1});
        // Put ends the very tool that is calling here, so it has to wait until the call has
        // returned.
        tool->Placed = [this](const ml::frame& place) { dispatch([this, at = place.origin] { Put(at); }); };
    }
    void Put(const ml::vec3d& at) {
        int jaw = -1;
        float nearest = std::numeric_limits<float>::max();
        // The click doesn't tell the jaw, so the guide nearest to it decides. Squared distances do
        // for comparing: 0.01 to the upper guide and 900 to the lower one give the upper jaw.
        for (const auto& design : m_workflow.Take())
            if (xPolyData* const guide = design->Mesh(Base))
                if (const float away = guide->polygon_tree()->closest(ml::vec3f(at)).distance2; away < nearest) {
                    nearest = away;
                    jaw = design->jaw;
                }
        EndPlacing();
        Change(QObject::tr("Add Landmark"), AddLandmark(jaw, Last() + 1, at));
        // Starts over, so that several can be put down in a row.
        Place();
    }

    xReconstruction& m_workflow;
    // Stands before m_preSets, whose callbacks use it, so it is made earlier and destroyed later.
    xTryInRxGuideLandmarksParams m_params;
    PreSetLibrary<Own> m_preSets;
    QWidget* m_controls[2];
    QToolButton* m_strips;
    TCollapsibleWidget* m_section;
    // Null as long as the strips aren't shown.
    QWidget* m_laying = nullptr;
};

}  // namespace

void RegisterLandmarksPanel() {
    // Makes the tool known, as the panel starts it by its type.
    RegisterMeshTool<xTryInRxGuideLandmarksWidget>();
    WorkflowPanels::Register("TryInModelation", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) {
        return new LandmarksPanel(workflow, form, parent);
    });
}

#include "LandmarksPanel.moc"
