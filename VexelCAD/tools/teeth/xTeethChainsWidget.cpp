#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"

#include <vtkMatrix4x4.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/tools/base/EditTools.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

ToothPose PoseOf(vtkTransform* transform) {
    return ToothPose::FromMatrix(transform->GetMatrix()->GetData());
}

void Place(xMeshLabel& object, const ToothPose& pose) {
    vtkNew<vtkMatrix4x4> matrix;
    matrix->DeepCopy(pose.Matrix().data());
    object.SetMatrix(matrix);
}

/// The direction that a rotation turns around, as long as it has degrees.
vec3d TurnOf(const ToothPose& pose) {
    const vec3d axis{pose.y.z - pose.z.y, pose.z.x - pose.x.z, pose.x.y - pose.y.x};
    const double angle = std::atan2(ml::length(axis), pose.x.x + pose.y.y + pose.z.z - 1);
    return ml::normalized(axis) * (angle * 180 / std::numbers::pi);
}

}  // namespace

xTeethChainsWidget::xTeethChainsWidget(xMeshLabel* tooth)
    : xMeshEditWidget(tooth),
      m_hand(tooth->GetName(), TCADObjectType::Model, -1, tooth->GetMesh(), false, RenderInView),
      m_handles(&m_hand) {
    m_parts.Add(m_handles);
    m_handles.OnTransformStart = [this] { Begin(); };
    m_handles.OnTransformChanged = [this](vtkTransform* step) {
        m_moved = PoseOf(step) * m_moved;
        Follow();
    };
    m_handles.OnTransformEnd = [this] {
        m_dragging = false;
        Align();
        if (m_bite && m_params.KeepOcclusion.Value) CloseBite();
    };
    m_params.KeepOcclusion.ChangedCallback = [this](bool on, bool) {
        if (!on || !m_bite) return;
        const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel(), TUndoEvent::Refresh);
        Record();
        CloseBite();
    };
    xDocument::GetUndoManager()->RegisterLambda(this, [this] {
        if (!m_dragging && IsObjectAlive()) Align();
    });
    SetHint(QObject::tr("Drag the arrows, the rings or the ball. The other teeth make room."));
    SetTeeth({});
}

xTeethChainsWidget::~xTeethChainsWidget() {
    xDocument::GetUndoManager()->UnregisterLambda(this);
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(&m_hand), false);
}

void xTeethChainsWidget::SetTeeth(std::vector<Tooth> teeth) {
    if (teeth.empty()) teeth.push_back({11, m_object->GetId(), {0, 0, 1}});
    m_held.clear();
    m_active = -1;
    std::vector<xPolyDataPtr> meshes;
    std::vector<teeth::PlacedMesh> placed;
    int upper = 0;
    for (const Tooth& tooth : teeth) {
        xMeshLabel* const label = m_document->GetMeshLabelById(tooth.object);
        if (!label || !label->GetMesh()->HasPoints()) continue;
        if (label == m_object) m_active = static_cast<int>(m_held.size());
        m_held.push_back({label, label->track_lifetime(), {}});
        meshes.push_back(MakePolyData());
        label->GetTransformedMesh(meshes.back().get());
        placed.push_back({tooth.number, meshes.back().get(), tooth.up});
        upper += teeth::IsUpper(tooth.number);
    }
    m_row = teeth::RowOf(placed);
    for (std::size_t i = 0; i < m_held.size(); ++i)
        m_held[i].axes = PoseOf(m_held[i].label->GetTransform()).Inverse() * m_row[i].pose;
    // The handles, and the tooth itself, are taken hold of where it stands.
    if (m_active >= 0)
        m_hand.UpdateMesh(teeth::PlacedTooth(placed[m_active].mesh, m_row[m_active].pose.Inverse()).get(), false);
    m_bite.reset();
    const bool both = upper > 0 && upper < static_cast<int>(m_held.size());
    if (both) m_bite.emplace(m_row, placed);
    m_params.KeepOcclusion.Visible = m_params.MoveOpposingTeeth.Visible = both;
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    Align();
}

void xTeethChainsWidget::Align() {
    for (std::size_t i = m_held.size(); i-- > 0;) {
        if (!m_held[i].alive) {
            m_held.erase(m_held.begin() + static_cast<long>(i));
            m_row.erase(m_row.begin() + static_cast<long>(i));
            m_active -= m_active > static_cast<int>(i);
            m_bite.reset();
            continue;
        }
        m_row[i].pose = PoseOf(m_held[i].label->GetTransform()) * m_held[i].axes;
    }
    if (m_active >= 0) Place(m_hand, m_row[m_active].pose);
}

void xTeethChainsWidget::Begin() {
    m_dragging = true;
    m_moved = {};
    // The step of the handles gets the teeth, too.
    xUndoManager& history = *xDocument::GetUndoManager();
    if (!history.Merge()) return;
    Record();
    history.Pop();
}

void xTeethChainsWidget::Record() {
    for (const Held& tooth : m_held)
        xDocument::GetUndoManager()->Add(tooth.label, std::make_unique<xVisualObjectTransformUndo>(tooth.label));
}

void xTeethChainsWidget::CloseBite() {
    if (m_active < 0) return;
    std::vector<teeth::RowTooth> row = m_row;
    m_bite->Close(row, !teeth::IsUpper(row[m_active].number));
    PlaceAll(row);
    Align();
}

void xTeethChainsWidget::PlaceAll(std::span<const teeth::RowTooth> row) {
    for (std::size_t i = 0; i < row.size(); ++i) Place(*m_held[i].label, row[i].pose * m_held[i].axes.Inverse());
    xDocument::GetDocumentState()->SceneRefresh();
}

void xTeethChainsWidget::Follow() {
    if (m_active < 0) return;
    std::vector<teeth::RowTooth> row = m_row;
    const teeth::RowTooth& held = m_row[m_active];
    const vec3d turn = TurnOf(m_moved), way = m_moved(held.Centre()) - held.Centre();
    const bool turns = ml::length(turn) > 1e-6;
    const vec3d& most = turns ? turn : way;
    teeth::ToothMove move{.tooth = held.number,
                          .kind = !turns                ? teeth::ToothMove::Kind::Shift
                                  : m_params.Bend.Value ? teeth::ToothMove::Kind::Bend
                                                        : teeth::ToothMove::Kind::Turn,
                          .amount = {dot(most, held.pose.x), dot(most, held.pose.y), dot(most, held.pose.z)},
                          .falloff = m_params.RotationFactor.Value,
                          .mirrored = m_params.SingleSidedMirrored.Value,
                          .opposing = m_bite && m_params.MoveOpposingTeeth.Value};
    for (const teeth::RowTooth& tooth : m_row)
        if (tooth.number != held.number &&
            distance(tooth.Centre(), held.Centre()) < m_params.TranslationRotationReach.Value)
            move.following.push_back(tooth.number);
    teeth::MoveTooth(row, move);
    PlaceAll(row);
}

void RegisterTeethTools() {
    RegisterMeshTool<xTeethChainsWidget>();
}
