#include "VexelCAD/tools/registration/xMeshToImageRegistrationByPointsWidget.h"

#include <vtkBoundingBox.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/matching/PictureMatch.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelCAD/tools/registration/PictureRefinement.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

namespace {

TViewOrientation SideOf(const xMeshLabel& picture, const xMeshLabel& scan) {
    switch (picture.GetType()) {
        case TCADObjectType::TopPicture:
            return scan.GetMaxilla() ? TViewOrientation::Bottom : TViewOrientation::Top;
        case TCADObjectType::LeftPicture:
            return TViewOrientation::Left;
        case TCADObjectType::RightPicture:
            return TViewOrientation::Right;
        default:
            return TViewOrientation::Front;
    }
}

}  // namespace

xMeshToImageRegistrationByPointsWidget::xMeshToImageRegistrationByPointsWidget(xMeshLabel* picture)
    : MatchingWidget(picture) {
    Connect(m_params);
    m_params.ReOrientateWidget.ChangedCallback = [this](bool on, bool) {
        if (m_refinement) m_refinement->SetReOrientate(on);
    };
    Bind(m_params.Fit, [this] { Fit(); });
    Bind(m_params.Adjust, [this] { Refine(vtkNew<vtkMatrix4x4>()); });
    Bind(m_params.Apply, [this] { Apply(); });
    Bind(m_params.Edit, [this] { EndRefinement(); });
    UpdateButtons();
    xDocument::GetInputMode()->xActiveCameraEventSource::Register(this);
}

xMeshToImageRegistrationByPointsWidget::~xMeshToImageRegistrationByPointsWidget() {
    if (const auto& input = xDocument::GetInputMode()) input->xActiveCameraEventSource::Unregister(this);
}

void xMeshToImageRegistrationByPointsWidget::ChooseOther() {
    if (m_refinement) EndRefinement();
    BorrowLooks();
    xMeshLabel* const other = GetOther();
    xView* const view = SpaceView();
    if (other && view && IsObjectAlive()) {
        other->UpdateCameraToMeshCenter(view, SideOf(*m_object, *other), false);
        StandBeside(*other, *view);
        vtkBoundingBox both;
        for (const xMeshLabel* const shown : {static_cast<const xMeshLabel*>(other), &std::as_const(m_stand)}) {
            double bounds[6];
            shown->GetTransformedBounds(bounds);
            both.AddBounds(bounds);
        }
        double bounds[6];
        both.GetBounds(bounds);
        xDocument::GetDocumentState()->SceneReset(bounds, view);
    }
    m_pairs.SetObjects(other, &m_stand);
    UpdateButtons();
    xDocument::GetDocumentState()->SceneRepaint();
}

/// While the placement is corrected, copies stand for all.
void xMeshToImageRegistrationByPointsWidget::BorrowLooks() {
    m_looks.clear();
    if (const xMeshLabel* const other = GetOther()) ShowOnly(m_refinement ? nullptr : other);
}

void xMeshToImageRegistrationByPointsWidget::StandBeside(const xMeshLabel& other, const xView& view) {
    const vec3d look(view.GetCamera()->GetDirectionOfProjection());
    const vec3d right = normalized(cross(look, vec3d(view.GetCamera()->GetViewUp()))), up = cross(right, look);
    m_stand.SetTransform(vtkNew<vtkTransform>());
    const PicturePlane own(m_stand);
    const double radius = other.GetRadius(), scale = 2.4 * radius / std::max(own.width, own.height);
    vec3d goal;
    other.GetCenter(goal.data(), false);
    goal += right * (1.1 * radius + scale * own.width / 2);
    vtkNew<vtkMatrix4x4> place;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            place->SetElement(
                row, column,
                scale * (right[row] * own.right[column] + up[row] * own.up[column] - look[row] * own.front[column]));
        double moved = 0;
        for (int column = 0; column < 3; ++column) moved += place->GetElement(row, column) * own.middle[column];
        place->SetElement(row, 3, goal[row] - moved);
    }
    m_stand.SetMatrix(place);
}

void xMeshToImageRegistrationByPointsWidget::OnActiveCameraChange(IxActiveCameraEvent*, xView* view) {
    const xMeshLabel* const other = GetOther();
    if (view != SpaceView() || !other || m_refinement || m_looks.empty()) return;
    StandBeside(*other, *view);
    m_pairs.Show();
}

void xMeshToImageRegistrationByPointsWidget::UpdateButtons() {
    const bool left = !m_pairs.Get(PointPairs::Left).empty(), right = !m_pairs.Get(PointPairs::Right).empty();
    const bool other = GetOther(), marks = !m_refinement;
    m_params.SetClearLastToPointVisible(marks);
    m_params.SetClearLastFromPointVisible(marks);
    m_params.SetClearPointsVisible(marks);
    m_params.SetFitVisible(marks);
    m_params.SetAdjustVisible(marks && m_object->GetMatched());
    m_params.SetReOrientateWidgetVisible(!marks);
    m_params.SetApplyVisible(!marks);
    m_params.SetEditVisible(!marks);
    m_params.SetClearLastToPointEnable(left);
    m_params.SetClearLastFromPointEnable(right);
    m_params.SetClearPointsEnable(left || right);
    m_params.SetFitEnable(other && left && right);
    SetHint(!other  ? QObject::tr("There is no other object to match with.")
            : marks ? QObject::tr("Turn the object at the left to how the picture shows it, mark the same places on "
                                  "both, and press Fit.")
                    : QObject::tr("Move the object by its handles until the red outline fits the picture, and press "
                                  "Apply."));
}

void xMeshToImageRegistrationByPointsWidget::Fit() {
    const xMeshLabel* const other = GetOther();
    const xView* const view = SpaceView();
    if (!other || !view || !IsObjectAlive()) return;
    if (m_pairs.Count() < 2)
        return (void)xError::ShowError(QObject::tr("At least two points must be selected for each mesh."),
                                       QObject::tr("Error"));
    if (m_pairs.Get(PointPairs::Left).size() != m_pairs.Get(PointPairs::Right).size())
        xError::ShowError(QObject::tr("The number of points is inconsistent. The minimum of the two will be used."),
                          QObject::tr("Warning"));
    const auto [picture, surface] = GetMarks(*other);
    const auto match = ml::matching::MatchPicture(picture, PicturePlane(*m_object).front, surface,
                                                  vec3d(view->GetCamera()->GetDirectionOfProjection()));
    if (!match)
        return (void)xError::ShowError(QObject::tr("Failed to register selected points."), QObject::tr("Error"));
    vtkNew<vtkMatrix4x4> move;
    move->DeepCopy(match->Move.data());
    Refine(move);
}

void xMeshToImageRegistrationByPointsWidget::Refine(vtkMatrix4x4* move) {
    xMeshLabel* const other = GetOther();
    if (!other || !IsObjectAlive()) return;
    m_params.SetReOrientateWidgetEmit(false, false);
    m_refinement = m_parts.Own(std::make_unique<PictureRefinement>(*m_object, *other, move));
    BorrowLooks();
    m_stand.SetVisibility(false, false);
    m_parts.SetActive(&m_pairs, false);
    m_pairs.SetVisibility(false);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshToImageRegistrationByPointsWidget::EndRefinement() {
    m_parts.Remove(std::exchange(m_refinement, nullptr));
    m_stand.SetVisibility(true, false);
    m_parts.SetActive(&m_pairs, true);
    BorrowLooks();
    const xMeshLabel* const other = GetOther();
    if (const xView* const view = SpaceView(); other && view) StandBeside(*other, *view);
    m_pairs.SetVisibility(true);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshToImageRegistrationByPointsWidget::Apply() {
    if (!m_refinement || !IsObjectAlive()) return;
    vtkNew<vtkMatrix4x4> move;
    m_refinement->GetMove(move);
    MoveObject(move);
    Finish();
}
