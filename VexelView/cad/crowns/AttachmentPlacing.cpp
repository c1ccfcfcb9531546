#include "VexelView/cad/crowns/AttachmentPlacing.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelView/cad/crowns/MillingPanels.h"
#include "VexelView/cad/workflows/AskForMesh.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace CrownWorkflow;

AttachmentPlacing::Choose AttachmentPlacing::FromLibrary, AttachmentPlacing::Primitive;

namespace {

xBarAttachmentsWidget* Tool() {
    return FindStepTool<xBarAttachmentsWidget>();
}

MeshPtr Placed(const MeshPtr& mesh, const ml::frame& place) {
    if (!mesh) return {};
    MeshPtr moved(MakePolyData());
    moved->DeepCopy(mesh.get());
    for (ml::vec3f& p : moved->Points()) p = place.Out(ml::vec3d(p));
    moved->PointsModified();
    FaceOutwards(*moved);
    return moved;
}

/// Files have them anywhere.
std::optional<AttachmentPlacing::Chosen> FromFile(QWidget*) {
    const MeshPtr mesh = AskForMesh(QObject::tr("Add Any Attachment"));
    if (!mesh) return {};
    const ml::vec3f middle(ml::vec3d(mesh->GetCenter()));
    for (ml::vec3f& p : mesh->Points()) p -= middle;
    mesh->PointsModified();
    return AttachmentPlacing::Chosen{mesh, {}, {}};
}

}  // namespace

AttachmentPlacing::AttachmentPlacing(Reconstruction<CrownDesign>& workflow, int jaw, const xMeshLabel& body,
                                     QWidget* window)
    : m_workflow(workflow), m_jaw(jaw), m_body(body.GetId()), m_window(window) {
    auto* const tool = StartStepTool<xBarAttachmentsWidget>(&body);
    if (!tool) return;
    auto& params = tool->Params();
    params.SetRoundnessEmit(Design().attachmentRoundness, false);
    const auto bind = [this](params::Button& button, const std::function<void()>& act) {
        button.InvokeCallback = [this, act] { dispatch(act); };
    };
    bind(params.AddAttachment, [this] { Add(FromFile, false); });
    bind(params.AddAttachmentWithElements, [this] { Add(FromLibrary, true); });
    bind(params.AddGeometricPrimitive, [this] { Add(Primitive, false); });
    params.SetAddAttachmentWithElementsVisible(bool(FromLibrary));
    params.SetAddGeometricPrimitiveVisible(bool(Primitive));
    params.SetSubtractAttachmentsVisible(!FinishedBodies().empty());
    for (auto* const button :
         {&params.RemoveLastAttachmentWithElements, &params.RemoveLastAttachment, &params.RemoveAllAttachments}) {
        const std::optional<bool> last = button == &params.RemoveAllAttachments
                                             ? std::nullopt
                                             : std::optional(button == &params.RemoveLastAttachmentWithElements);
        bind(*button, [this, what = button->Label, last] { Remove(what, last); });
    }
    bind(params.FromView, [this] { TurnToView(); });
    bind(params.SubtractAttachments, [this] { Finalize(); });
    Follow();
}

AttachmentPlacing::~AttachmentPlacing() {
    EndStepTool<xBarAttachmentsWidget>();
}

std::map<int, xBarAttachmentsWidget::Parts> AttachmentPlacing::Standing(const CrownDesign& design) const {
    std::map<int, xBarAttachmentsWidget::Parts> found;
    for (const auto& [number, how] : design.attachments) {
        if (!m_workflow.Find({Attachment, number}, m_jaw)) continue;
        for (const Role& role : {Attachment, AttachmentHousing, AttachmentMatrix})
            if (xMeshLabel* const part = m_workflow.Find({role, number}, m_jaw)) found[number].push_back(part);
    }
    return found;
}

std::vector<ManagedItem> AttachmentPlacing::List() {
    const CrownDesign design = Design();
    std::vector<ManagedItem> items;
    std::array<int, 2> count{};  // each kind begins at 1
    for (const auto& [number, parts] : Standing(design)) {
        const bool bought = design.attachments.at(number).bought;
        const QString kind = bought ? QObject::tr("Attachment") : QObject::tr("Primitive");
        items.push_back({QString("%1 %2").arg(kind).arg(++count[bought]), parts, [this, number, bought] {
                             Change(bought ? QObject::tr("Remove Attachment") : QObject::tr("Remove Primitive"),
                                    RemoveAttachment(m_jaw, number));
                         }});
    }
    return items;
}

void AttachmentPlacing::Follow() {
    auto* const tool = Tool();
    if (!tool) return;
    const CrownDesign design = Design();
    std::vector<xBarAttachmentsWidget::Parts> all;
    std::array<bool, 2> some{};  // by whether they were bought
    for (const auto& [number, parts] : Standing(design)) {
        all.push_back(parts);
        some[design.attachments.at(number).bought] = true;
    }
    tool->EndPlacing();
    tool->SetStanding(all);
    auto& params = tool->Params();
    params.SetRemoveLastAttachmentEnable(some[false]);
    params.SetRemoveLastAttachmentWithElementsEnable(some[true]);
    params.SetRemoveAllAttachmentsEnable(!all.empty());
    params.SetFromViewEnable(!all.empty());
    params.SetSubtractAttachmentsEnable(!all.empty());
}

ml::vec3d AttachmentPlacing::AxisOf(const BarAttachment& how, const xMeshLabel& object) {
    const ml::vec3d own(how.axis);
    ml::vec3d now;
    object.GetTransform()->TransformVector(own.data(), now.data());
    return normalized(now);
}

std::vector<vtkActor*> AttachmentPlacing::FinishedBodies() const {
    std::vector<vtkActor*> bodies;
    for (const auto& [part, mesh] : Design().meshes)
        if (const xMeshLabel* const body = part.first == Finished ? m_workflow.Find(part, m_jaw) : nullptr)
            bodies.push_back(body->GetActor());
    return bodies;
}

/// Stands as the one before it, or along the tool that mills.
void AttachmentPlacing::Add(const Choose& choose, bool bought) {
    if (Tool() && Tool()->IsPlacing()) return Follow();  // pressed again: rather not
    const std::optional<Chosen> chosen = choose(m_window);
    auto* const tool = Tool();
    if (!chosen || !tool) return;
    const CrownDesign design = Design();
    ml::vec3d axis(design.millingDirection);
    if (length(axis) == 0)
        for (const auto& [tooth, margin] : design.margins) axis += ml::vec3d(margin.direction);
    if (const auto standing = Standing(design); !standing.empty())
        axis = AxisOf(design.attachments.at(standing.rbegin()->first), *standing.rbegin()->second.front());
    std::vector<vtkActor*> bodies = FinishedBodies();
    if (const xMeshLabel* const body = xDocument::GetInstance()->GetMeshLabelById(m_body); body && bodies.empty())
        bodies.push_back(body->GetActor());
    std::vector<MeshPtr> shown;
    for (const MeshPtr& mesh : {chosen->body, chosen->housing, chosen->matrix})
        if (mesh) shown.push_back(mesh);
    tool->Place(shown, std::move(bodies), axis);
    tool->Fit = nullptr;
    if (AxisAt) tool->Fit = [at = AxisAt](const ml::vec3d& place) { return ml::frame::upright(place, at(place)); };
    tool->Placed = [this, chosen = *chosen, bought](const ml::frame& place) {
        dispatch([=, this] { Put(chosen, bought, place); });
    };
}

void AttachmentPlacing::Put(const Chosen& chosen, bool bought, const ml::frame& place) {
    auto* const tool = Tool();
    if (!tool) return;
    const auto& params = tool->Params();
    const bool subtract = bought ? chosen.subtract : params.Subtract.Value;
    Change(bought ? QObject::tr("Add Attachment With Sec. Elements") : QObject::tr("Add Geometric Primitive"),
           AddAttachment(m_jaw, {{subtract, params.Protect.Value, bought, ml::vec3f(place.z)},
                                 ::Placed(chosen.body, place),
                                 ::Placed(chosen.housing, place),
                                 ::Placed(chosen.matrix, place)}));
}

void AttachmentPlacing::Remove(const QString& what, std::optional<bool> lastBought) {
    Change(what, RemoveAttachments(m_jaw, lastBought));
}

void AttachmentPlacing::TurnToView() {
    const ml::vec3d to(TowardsViewer());
    const CrownDesign design = Design();
    {
        const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("From View"));
        for (const auto& [number, parts] : Standing(design))
            TurnTogether(parts, AxisOf(design.attachments.at(number), *parts.front()), to);
    }
    Follow();
}

void AttachmentPlacing::Finalize() {
    auto* const tool = Tool();
    if (!tool) return;
    const auto report = std::make_shared<AttachmentReport>();
    const QString what = QObject::tr("Attachment/Primitive Subtraction");
    if (!Change(what, SubtractAttachments(m_jaw, tool->Params().Roundness.Value, report))) return;
    QStringList told;
    if (!report->apart.isEmpty())
        told << QObject::tr("These attachments touch no crown, and stay as they are: %1").arg(report->apart.join(", "));
    if (!report->refused.isEmpty()) told << QObject::tr("Not joined: %1").arg(report->refused.join('\n'));
    told << DescribeHarm(*report);
    if (!told.isEmpty()) xError::ShowError(told.join('\n'), QObject::tr("Warning"));
}

/// Tells why it can't be done.
bool AttachmentPlacing::Change(const QString& what, const Act<CrownDesign>& act) {
    if (Tool()) Tool()->SetStanding({});  // their objects may go
    const bool done = Succeeded(m_workflow.Change(what, {act}), what);
    Follow();
    return done;
}
