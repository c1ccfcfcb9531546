/*
 * Lets the user set the direction from which finished bodies are milled, then mill them along
 * drawn curves or give them attachments. Both panels put a step tool on the first finished mesh of
 * the jaw; the tool answers through a callback, and the panel turns the answer into a change of
 * the workflow. The direction that the first panel stores gives the second one the place and the
 * axis for its milling tool. What a cut refused or harmed comes back in a shared report, which is
 * told to the user after the change.
 */
#include "VexelView/cad/crowns/MillingPanels.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/crowns/MillingSteps.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/xError.h"

using CrownWorkflow::Finished;

namespace {

xCrownBridgeMillingSubtractionWidget* Tool() {
    return FindStepTool<xCrownBridgeMillingSubtractionWidget>();
}

}  // namespace

xMeshLabel* BodiesPanel::Body() const {
    for (const auto& [part, mesh] : Design().meshes)
        if (part.first == Finished) return m_workflow.Find(part, Jaw());
    return nullptr;
}

// The mesh is stored under the number of the body, not of the tooth, so all teeth of a bridge
// become done together.
bool BodiesPanel::IsDone(const CrownDesign& design, int tooth) const {
    return design.Mesh(Finished, design.BodyOf(tooth));
}

MillingDirectionPanel::MillingDirectionPanel(CrownReconstruction& workflow, QWidget* parent)
    : BodiesPanel(workflow, parent) {
    QToolButton* const take = page::Button(m_items, "btnMillingDirection", tr("Set Milling Direction From View"));
    // Queued, so the change begins only after the button has finished with its click.
    connect(
        take, &QToolButton::clicked, this, [this] { SetDirection(TowardsViewer()); }, Qt::QueuedConnection);
    m_items->addStretch();
    ShowTeeth();
    ShowDirection();
}

void MillingDirectionPanel::SetDirection(const ml::vec3f& direction) {
    // The jaw is taken when the button is pressed. The act compares it itself: a design of the
    // other jaw passes unchanged, with a default Status.
    Change(tr("Milling Direction"), {[=, jaw = Jaw()](CrownDesign& design, Job& job) -> Status {
               return design.jaw == jaw ? CrownWorkflow::SetMillingDirection(direction)(design, job) : Status();
           }});
    ShowDirection();
}

void MillingDirectionPanel::ShowDirection() {
    xMeshLabel* const body = Body();
    if (!body) return;
    body->SetUndercutDirection(ml::vec3d(Design().millingDirection).data());
    auto* const arrow = StartStepTool<xVolumeUndercutWidget>(body);
    if (!arrow) return;
    // The direction is read from the arrow at once and travels by value. The change itself is
    // dispatched, because SetDirection ends in ShowDirection, which starts the tool again, and
    // that must not happen inside the tool's own callback.
    arrow->Dragged = [this, arrow] { dispatch([this, d = ml::vec3f(arrow->GetDirection())] { SetDirection(d); }); };
}

MillingPanel::MillingPanel(CrownReconstruction& workflow, QWidget* parent) : BodiesPanel(workflow, parent) {
    auto* const row = new QHBoxLayout;
    m_items->addLayout(row);
    m_mills = page::Button(row, "btnMillingSubtraction", tr("Milling Subtraction"), true);
    m_attaches = page::Button(row, "btnAttachments", tr("Attachments"), true);
    for (const QToolButton* const button : {m_mills, m_attaches})
        connect(
            button, &QToolButton::clicked, this, [this, button] { Start(button == m_attaches); }, Qt::QueuedConnection);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xCrownBridgeMillingSubtractionWidget::Kind, xBarAttachmentsWidget::Kind});
    m_items->addWidget(controls);
    m_items->addStretch();
    ShowTeeth();
    const auto hasSome = [](const CrownDesign& design) { return !design.attachments.empty(); };
    Start(std::ranges::any_of(workflow.Take(), hasSome));  // after an undo the user goes on with them
}

void MillingPanel::OnToothChosen() {
    // The mode stays as it was. For another tooth of the same jaw Start returns early, so a curve
    // that is being drawn survives the choice.
    Start(m_attaches->isChecked());
}

void MillingPanel::Start(bool attaches) {
    // A click on the button that is already on would switch it off, so both are set here from the
    // mode and exactly one stays pressed.
    m_mills->setChecked(!attaches);
    m_attaches->setChecked(attaches);
    const xMeshLabel* const body = Body();
    const bool isOn = attaches ? FindStepTool<xBarAttachmentsWidget>() != nullptr : Tool() != nullptr;
    // A running tool is kept if it is of the wanted mode and stands on this jaw. If it was ended
    // elsewhere, isOn is false and it starts again.
    if (!body || (m_started == Jaw() && isOn)) return;
    // Destroyed before its successor is built; a plain assignment would build the new one first,
    // and both would exist for a moment. In milling mode it stays empty.
    m_placing.reset();
    m_started = Jaw();
    if (attaches)
        m_placing = std::make_unique<AttachmentPlacing>(m_workflow, Jaw(), *body, window());
    else
        StartMilling(*body);
}

void MillingPanel::StartMilling(const xMeshLabel& body) {
    auto* const tool = StartStepTool<xCrownBridgeMillingSubtractionWidget>(&body);
    if (!tool) return;
    const CrownDesign design = Design();
    const ml::vec3d up(design.millingDirection);
    ml::box3f box;
    // Starts below any real height, so the first point replaces it. The height is measured along
    // the milling direction and over all finished bodies of the jaw, not only the one that carries
    // the tool.
    double top = -1e9;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Finished)
            for (const ml::vec3f& p : mesh->Points()) {
                box.add(p);
                top = std::max(top, dot(ml::vec3d(p), up));
            }
    const ml::vec3d middle = (ml::vec3d(box.min) + ml::vec3d(box.max)) * 0.5;
    tool->Subtracted = [this](const milling::path& way, const TMillingSubtractorParams& params) {
        Subtract(way, params);
    };
    // Moves the middle of the box along up until it lies 0.01 above the highest point. With up =
    // (0, 0, 1), a middle at height 5 and top = 8, it moves by 8 + 0.01 - 5 = 3.01 to 8.01. This
    // needs a direction of unit length. The last argument is the diagonal of the box.
    tool->Begin(middle + up * (top + 0.01 - dot(middle, up)), up, length(ml::vec3d(box.max) - ml::vec3d(box.min)));
}

void MillingPanel::Subtract(const milling::path& way, const TMillingSubtractorParams& params) {
    const auto report = std::make_shared<CrownWorkflow::MillingReport>();
    if (!Change(tr("Milling Subtraction"), {CrownWorkflow::MillAlong(Jaw(), way, params, report)})) return;
    QStringList told;
    if (report->cut.isEmpty())
        told << tr("Milling subtraction has not been performed due to the milling mesh boundary intersections.");
    else if (!report->refused.isEmpty())
        told << tr(
            "Milling subtraction has been performed only partially due to the milling mesh boundary "
            "intersections.");
    if (!report->refused.isEmpty()) told << tr("Not milled: %1").arg(report->refused.join(", "));
    told << DescribeHarm(*report);
    if (!told.isEmpty()) xError::ShowError(told.join('\n'), tr("Warning"));
    // The tool is looked up anew after the change. Its curve is cleared only if something was cut;
    // otherwise it remains, and the user can correct it.
    if (auto* const tool = Tool(); tool && !report->cut.isEmpty()) tool->Clear();
}

QStringList DescribeHarm(const CrownWorkflow::MillingReport& report) {
    QStringList told;
    if (!report.sharp.isEmpty())
        told
            << QObject::tr("Edges stay sharp, since a wall is too thin to round them: %1").arg(report.sharp.join(", "));
    if (!report.thinned.isEmpty())
        told << QObject::tr("Thinner than the minimal thickness now: %1").arg(report.thinned.join(", "));
    return told;
}
