#include "VexelCAD/tools/smile/xSmileDesignLipLineWidget.h"

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

xSmileDesignLipLineWidget::xSmileDesignLipLineWidget(xMeshLabel* picture)
    : xMeshEditWidget(picture, false), m_stand(picture, -1, true, RenderInView), m_curve(&m_stand, this) {
    constexpr double FaceWidth = 160;  // mm
    const ml::vec3d own(picture->GetMesh()->GetCenter());
    ml::vec3d there;
    picture->GetTransform()->TransformPoint(own.data(), there.data());
    // The width has to be measured without a transform, or the scale would build on an earlier
    // one.
    m_stand.SetTransform(vtkNew<vtkTransform>());
    // A picture 80 wide is scaled by 2. The lower bound keeps a width of zero from dividing.
    const double size = FaceWidth / std::max(PicturePlane(m_stand).width, 1e-3);
    vtkNew<vtkTransform> place;
    // The last call acts first on a point: the picture's centre goes to the origin, is scaled
    // there and then moves to where the centre stands in the scene. So the size changes around the
    // centre.
    place->Translate(there.data());
    place->Scale(size, size, size);
    place->Translate((-own).data());
    m_stand.SetTransform(place);
    m_stand.SetVisibility(true, false);
    m_stand.SetOpacity(1, false);
    for (const auto& object : m_document->GetVisualObjects())
        m_looks.push_back(std::make_unique<BorrowedLook>(object.get(), HideObject));
    m_curve.SetShowControlPointsWhenClosed(true);
    m_actors.Add(m_tube, xGlobalSettings::CurveEditHoverColor);
    m_parts.Add(m_stand, m_curve, m_actors);
    Bind(m_params.ClearLipLine, [this] {
        m_curve.SetControlPoints({}, false);
        KeepChange();
    });
    SetHint(QObject::tr("Draw along the inner edge of the lips, once around the mouth."));
    // The destructor turns rotation on again.
    if (auto* const view = dynamic_cast<xViewWidget*>(SpaceView())) view->SetDisableCameraRotation(true);
}

xSmileDesignLipLineWidget::~xSmileDesignLipLineWidget() {
    m_stand.UndoRender();
    if (auto* const view = dynamic_cast<xViewWidget*>(SpaceView())) view->SetDisableCameraRotation(false);
}

void xSmileDesignLipLineWidget::FacePicture() const {
    const PicturePlane plane(m_stand);
    // The camera looks against the direction in which the picture faces.
    const vec3d look = -plane.front;
    if (xView* const view = SpaceView()) m_stand.UpdateCameraToMeshCenter(view, look.data(), plane.up.data(), false);
}

void xSmileDesignLipLineWidget::SetLipLine(const Line& line) {
    std::vector<vec3d> places;
    for (const vec3f& p : line) {
        const vec3d own(p);
        m_stand.GetTransform()->TransformPoint(own.data(), places.emplace_back().data());
    }
    // One or two points stay an open line; from three on it is closed.
    m_curve.SetControlPoints(std::move(places), line.size() > 2);
    // Read back from the curve rather than copied from the argument. The way through the
    // transforms may round the numbers, and the exact comparison in KeepChange would take that for
    // an edit.
    m_kept = GetLipLine();
}

xSmileDesignLipLineWidget::Line xSmileDesignLipLineWidget::GetLipLine() const {
    Line line;
    for (const vec3d& p : m_curve.GetControlPoints()) {
        vec3d own;
        m_stand.GetInverseTransform()->TransformPoint(p.data(), own.data());
        line.emplace_back(own);
    }
    return line;
}

/// Whoever keeps the line records it, too; once is enough.
void xSmileDesignLipLineWidget::KeepChange() {
    xDocument::GetUndoManager()->Remove(this, false);
    Line line = GetLipLine();
    // A release that changed nothing ends here, after the undo entries have been removed.
    if (line == m_kept) return;
    m_kept = line;
    if (Keep) Keep(line);
}

bool xSmileDesignLipLineWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_draws) return m_parts.OnMouseMove(x, y, lastX, lastY, keys, view);
    constexpr double Step = 0.5;
    vec3d place;
    // Places closer than 0.5 to the last one are dropped, and so are moves beside the picture. The
    // stroke goes on when the mouse comes back.
    if (view->Pick(x, y, {m_stand.GetActor()}, place) &&
        (m_stroke.empty() || distance(place, m_stroke.back()) > Step)) {
        m_stroke.push_back(place);
        ShowStroke();
    }
    return true;
}

bool xSmileDesignLipLineWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    // A stroke begins only while there are no control points, so an existing line is never drawn
    // over. The pick comes last and gives the first place of the stroke.
    m_draws = m_curve.GetControlPoints().empty() && keys == TModifierKeys::None && view->IsViewMode3D() &&
              view->Pick(x, y, {m_stand.GetActor()}, place);
    if (!m_draws) return m_parts.OnMouseLeftBeginDrag(x, y, keys, view);
    m_stroke = {place};
    return true;
}

bool xSmileDesignLipLineWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (std::exchange(m_draws, false))
        EndStroke();
    else if (!m_parts.OnMouseLeftEndDrag(x, y, keys, view))
        return false;
    KeepChange();
    return true;
}

void xSmileDesignLipLineWidget::ShowStroke() {
    shapes::SetTube(m_tube, std::vector<vec3f>(m_stroke.begin(), m_stroke.end()), false, 0.25);
    m_tube->Modified();
    xDocument::GetDocumentState()->SceneRefresh();
}

/// A short one was a click, which sets the first of several points.
void xSmileDesignLipLineWidget::EndStroke() {
    constexpr double Shortest = 10, Spacing = 5;
    const std::vector<vec3d> stroke = std::exchange(m_stroke, {});
    // Starts with the gap between the two ends, since the closed line will run across it. A click
    // has one place and a length of 0, so it becomes a single open point.
    double way = distance(stroke.back(), stroke.front());
    for (std::size_t i = 1; i < stroke.size(); ++i) way += distance(stroke[i], stroke[i - 1]);
    std::vector<vec3d> points{stroke.front()};
    const bool closed = way > Shortest;
    if (closed) {
        vtkNew<vtkPoints> drawn, even;
        for (const vec3d& p : stroke) drawn->InsertNextPoint(p.data());
        // Repeating the first place makes the sampling cover the closing piece, too.
        drawn->InsertNextPoint(stroke.front().data());
        // A length of 100 gives 20 points, and one of 12 would give 2 but is raised to 6.
        const int count = std::max(6, static_cast<int>(std::lround(way / Spacing)));
        // One sample more than needed is asked for, because the last falls on the first again. The
        // loop below leaves it out, so the closed curve has no double point.
        xMeshLibrary::SamplePolyLine(drawn, count + 1, even, false);
        points.clear();
        for (int i = 0; i < count; ++i) points.emplace_back(even->GetPoint(i));
    }
    m_tube->Initialize();
    m_tube->Modified();
    m_curve.SetControlPoints(std::move(points), closed);
}
