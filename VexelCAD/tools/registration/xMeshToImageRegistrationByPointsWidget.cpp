/*
 * Finds a move that lays a picture onto a scan, lets the user correct it, then carries it out. Fit
 * gets the move from marked pairs and the camera of the space view, FitBySmile from an automatic
 * search, and the Adjust button starts from no move at all. All three end in Refine, which swaps
 * the marking view for a PictureRefinement. From there Apply moves the picture, or EndRefinement
 * drops the correction and returns to the marks. Whether m_refinement is null tells the two states
 * apart, and the buttons, hint and borrowed looks follow from it.
 */
#include "VexelCAD/tools/registration/xMeshToImageRegistrationByPointsWidget.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/matching/PictureMatch.h"
#include "VexelCAD/tools/registration/FitByEdges.h"
#include "VexelCAD/tools/registration/MatchBySmile.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelCAD/tools/registration/PictureRefinement.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

namespace {

// The standard view from which the scan is first shown beside the picture. A top picture of a scan
// with a maxilla is compared from below, of another scan from above. Types without a case of their
// own count as seen from the front.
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

/// How far apart the marks are seen on average, once the picture is moved.
double Miss(const std::vector<ml::vec3f>& picture, const std::vector<ml::vec3f>& surface, const vec3d& front,
            vtkMatrix4x4* move) {
    // Only the offset across the line of sight counts, since a picture says nothing about depth.
    // TransformNormal gives a unit vector, so the length of the cross product is a distance: an
    // offset of (3, 4, 10) seen along (0, 0, 1) gives 5. Surplus marks in the longer list are
    // ignored, and both lists need at least one, or the mean divides by zero.
    vtkNew<vtkTransform> place;
    place->SetMatrix(move);
    vec3d look;
    place->TransformNormal(front.data(), look.data());
    const std::size_t count = std::min(picture.size(), surface.size());
    double sum = 0;
    for (std::size_t i = 0; i < count; ++i) {
        vec3d there(picture[i]);
        place->TransformPoint(there.data(), there.data());
        sum += length(cross(there - vec3d(surface[i]), look));
    }
    return sum / static_cast<double>(count);
}

}  // namespace

// Shared by all widgets of this class and empty until set. Calling an empty std::function throws,
// so test it before each use.
std::function<std::vector<ml::vec3f>(const xMeshLabel&)> xMeshToImageRegistrationByPointsWidget::FindLips;

xMeshToImageRegistrationByPointsWidget::xMeshToImageRegistrationByPointsWidget(xMeshLabel* picture)
    : MatchingWidget(picture) {
    Connect(m_params);
    m_params.ReOrientateWidget.ChangedCallback = [this](bool on, bool) {
        if (m_refinement) m_refinement->SetReOrientate(on);
    };
    Bind(m_params.Fit, [this] { Fit(); });
    Bind(m_params.Assisted, [this] { FitBySmile(); });
    // A new vtkMatrix4x4 is the identity, so the correction starts where the picture lies now.
    Bind(m_params.Adjust, [this] { Refine(vtkNew<vtkMatrix4x4>()); });
    Bind(m_params.Apply, [this] { Apply(); });
    Bind(m_params.Edit, [this] { EndRefinement(); });
    UpdateButtons();
}

// A running correction belongs to the former object and has to end first. That also sets
// m_refinement to null, so BorrowLooks then shows the new object instead of hiding it for the
// copies.
void xMeshToImageRegistrationByPointsWidget::ChooseOther() {
    if (m_refinement) EndRefinement();
    BorrowLooks();
    xMeshLabel* const other = GetOther();
    if (other && IsObjectAlive()) {
        other->UpdateCameraToMeshCenter(SpaceView(), SideOf(*m_object, *other), false);
        FacePicture();
    }
    m_pairs.SetObjects(other, &m_stand);
    UpdateButtons();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshToImageRegistrationByPointsWidget::FacePicture() {
    xViewWidget* const view = GetStandView();
    if (!view) return;
    const PicturePlane plane(m_stand);
    // The camera looks against the front of the picture. With its rotation disabled the picture
    // stays face-on while the user marks it.
    const vec3d look = -plane.front;
    m_stand.UpdateCameraToMeshCenter(view, look.data(), plane.up.data(), false);
    view->SetDisableCameraRotation(true);
}

/// While the placement is corrected, copies stand for all.
void xMeshToImageRegistrationByPointsWidget::BorrowLooks() {
    m_looks.clear();
    if (const xMeshLabel* const other = GetOther()) ShowOnly(m_refinement ? nullptr : other);
}

void xMeshToImageRegistrationByPointsWidget::UpdateButtons() {
    const bool left = !m_pairs.Get(PointPairs::Left).empty(), right = !m_pairs.Get(PointPairs::Right).empty();
    const bool other = GetOther(), marks = !m_refinement;
    const bool isFront = m_object->GetType() == TCADObjectType::FrontPicture;
    m_params.SetClearLastToPointVisible(marks);
    m_params.SetClearLastFromPointVisible(marks);
    m_params.SetClearPointsVisible(marks);
    m_params.SetFitVisible(marks);
    m_params.SetAssistedVisible(marks && (isFront || m_object->GetType() == TCADObjectType::TopPicture));
    m_params.SetAdjustVisible(marks && m_object->GetMatched());
    m_params.SetReOrientateWidgetVisible(!marks);
    m_params.SetApplyVisible(!marks);
    m_params.SetEditVisible(!marks);
    m_params.SetClearLastToPointEnable(left);
    m_params.SetClearLastFromPointEnable(right);
    m_params.SetClearPointsEnable(left || right);
    // One mark on each side enables the button, but Fit itself still asks for two pairs and
    // reports an error otherwise.
    m_params.SetFitEnable(other && left && right);
    m_params.SetAssistedEnable(other);
    SetHint(!other  ? QObject::tr("There is no other object to match with.")
            : marks ? QObject::tr("Turn the object at the left to how the picture shows it.") + ' ' +
                          QObject::tr("Place two corresponding points on both the model and the image, ideally on the "
                                      "left and right canine or molar. Choosing points that are farther apart will "
                                      "improve the accuracy of the scaling results.")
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
    // This only warns and goes on: with three marks on one side and two on the other, two pairs
    // are used.
    if (m_pairs.Get(PointPairs::Left).size() != m_pairs.Get(PointPairs::Right).size())
        xError::ShowError(QObject::tr("The number of points is inconsistent. The minimum of the two will be used."),
                          QObject::tr("Warning"));
    // The camera's present direction is taken as the one from which the picture was made, so how
    // the user has turned the scan affects the result.
    const auto [picture, surface] = GetMarks(*other);
    const auto match = ml::matching::MatchPicture(picture, PicturePlane(*m_object).front, surface,
                                                  vec3d(view->GetCamera()->GetDirectionOfProjection()));
    if (!match)
        return (void)xError::ShowError(QObject::tr("Failed to register selected points."), QObject::tr("Error"));
    vtkNew<vtkMatrix4x4> move;
    move->DeepCopy(match->Move.data());
    if (FindLips) {
        // The edges work on a copy, so the move found from the marks is still there to compare
        // with and to fall back on.
        vtkNew<vtkMatrix4x4> corrected;
        corrected->DeepCopy(move);
        FitByEdges(*m_object, FindLips(*m_object), *other, corrected);
        // The user's marks aren't exact, but not far away.
        constexpr double Careless = 1.5;  // mm
        const vec3d front = PicturePlane(*m_object).front;
        // The corrected move may miss the marks by a little more, but by less than 1.5 mm on
        // average. If the marks alone miss by 0.8, a corrected miss of 2.2 is taken and one of 2.3
        // or more is dropped.
        if (Miss(picture, surface, front, corrected) < Miss(picture, surface, front, move) + Careless)
            move->DeepCopy(corrected);
    }
    Refine(move);
}

void xMeshToImageRegistrationByPointsWidget::FitBySmile() {
    const xMeshLabel* const other = GetOther();
    if (!other || !IsObjectAlive()) return;
    vtkNew<vtkMatrix4x4> move;
    const auto shown = RunWithProgress(QObject::tr("Registering Landmarks"),
                                       [&](Job& job) { return MatchBySmile(*m_object, *other, move, job); });
    if (!shown) {
        // Cancelling is the user's own choice and ends without a message. In either case nothing
        // has changed yet.
        if (shown.error().kind != Failure::Kind::Cancelled)
            xError::ShowError(QObject::tr("Automatic matching failed! Match objects manually.") + "\n\n" +
                                  QString::fromStdString(shown.error().text),
                              QObject::tr("Warning"));
        return;
    }
    // Lips from FindLips take precedence; the outline that MatchBySmile returned serves when there
    // are none. No marks exist here to check the result against, so the edges have the last word.
    const std::vector<ml::vec3f> drawn = FindLips ? FindLips(*m_object) : std::vector<ml::vec3f>();
    FitByEdges(*m_object, drawn.empty() ? *shown : drawn, *other, move);
    Refine(move, true);
}

void xMeshToImageRegistrationByPointsWidget::Refine(vtkMatrix4x4* move, bool isAssisted) {
    xMeshLabel* const other = GetOther();
    if (!other || !IsObjectAlive()) return;
    // Set on every way in, so that a Fit or Adjust after an assisted attempt gets its own label
    // back.
    m_isAssisted = isAssisted;
    m_params.SetReOrientateWidgetEmit(false, false);
    ShowOneView();
    // m_parts owns the refinement and m_refinement only points to it. It must be set before
    // BorrowLooks, which reads it to decide what to show.
    m_refinement = m_parts.Own(std::make_unique<PictureRefinement>(*m_object, *other, move));
    BorrowLooks();
    m_stand.SetVisibility(false, false);
    m_parts.SetActive(&m_pairs, false);
    m_pairs.SetVisibility(false);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshToImageRegistrationByPointsWidget::EndRefinement() {
    // The pointer is already null when Remove runs, so nothing reaches the refinement through it
    // any more. The correction is lost, while the marks are only shown again.
    m_parts.Remove(std::exchange(m_refinement, nullptr));
    m_stand.SetVisibility(true, false);
    m_parts.SetActive(&m_pairs, true);
    BorrowLooks();
    ShowTwoViews();
    // Comes after ShowTwoViews because it needs the view of the picture's stand, and does nothing
    // without one.
    FacePicture();
    m_pairs.SetVisibility(true);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshToImageRegistrationByPointsWidget::Apply() {
    if (!m_refinement || !IsObjectAlive()) return;
    vtkNew<vtkMatrix4x4> move;
    // Asks the refinement for its move rather than reusing the one given to Refine, so the user's
    // corrections count.
    m_refinement->GetMove(move);
    MoveObject(move);
    Finish();
}
