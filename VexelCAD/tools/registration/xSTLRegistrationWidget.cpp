/*
 * Finds the move that brings one object onto another, from the surfaces alone, from pairs of
 * points or from painted areas. The buttons hand a search to Match, which runs it on copies in the
 * world, checks the result against the whole surfaces and moves the object once the user accepts
 * the error. For marking, ChooseOther places m_stand in a view of its own, turned like the other
 * object, and ChooseMethod then switches between point pairs and two brushes. Left belongs to the
 * object that stays, right to the one that moves. m_left also tells which search Fit uses: it is
 * set while brushes are in use.
 */
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "VexelCAD/tools/registration/RegistrationError.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;
using ml::matching::Matrix;
using ml::matching::Scan;

/// Copies, where they lie in the world.
struct xSTLRegistrationWidget::Surfaces {
    Surfaces(const xMeshLabel& moving, const xMeshLabel& still, bool fromWithin) {
        moving.GetTransformedMesh(From.get());
        still.GetTransformedMesh(To.get());
        // An object that sits inside the other one meets its inner side, where the normals point
        // against its own. Reversing the triangles of this copy makes them agree.
        if (fromWithin) To->ReversePolys();
    }
    Scan Moving() const { return {From->Points(), From->Triangles()}; }
    Scan Still() const { return {To->Points(), To->Triangles()}; }

    const xPolyDataPtr From = MakePolyData(), To = MakePolyData();
};

namespace {

Failure Refused(const QString& text) {
    return {Failure::Kind::NoResult, text.toStdString()};
}

QString Nothing() {
    return QObject::tr("The surfaces show too little of the same, or are of different jaws.");
}

/// The side that a surface shows, and within that the way its arch opens: scans of one jaw can be turned alike by them.
struct Stance {
    vec3d Up, Back;

    // Goes over the triangles twice, because Back needs the finished Up and the centre. The cross
    // product is twice the area long, so larger triangles count for more; the factor drops out
    // when middle is divided by area.
    explicit Stance(const Scan& scan) {
        vec3d middle;
        double area = 0;
        const auto each = [&](const auto& add) {
            for (const ml::triangle_ids& ids : scan.Triangles) {
                const vec3d a(scan.Points[ids[0]]), b(scan.Points[ids[1]]), c(scan.Points[ids[2]]);
                add((a + b + c) / 3., cross(b - a, c - a));
            }
        };
        each([&](const vec3d& at, const vec3d& normal) {
            Up += normal;
            middle += at * length(normal);
            area += length(normal);
        });
        // The normals of a closed surface cancel out, so it shows no side. Written as a negation,
        // this also stops at an area of zero. Back is then still zero, by which IsKnown tells.
        if (!(length(Up) > 0.1 * area)) return;
        Up = normalized(Up);
        each([&](const vec3d& at, const vec3d& normal) {
            vec3d way = at - middle / area;
            way = way - Up * dot(way, Up);
            // Weighted by the squared distance, because the plain sum around the centre is zero.
            // Take an area of 2 at -10 and one of 1 at 20: plainly -20 + 20 = 0, but with the
            // square -2000 + 8000 = 6000. So Back points to where the surface reaches out farther.
            Back += way * (length2(way) * length(normal));
        });
        Back = length(Back) > 0 ? normalized(Back) : vec3d();
    }
    bool IsKnown() const { return length(Up) > 0.5 && length(Back) > 0.5; }
    void GetRows(vtkMatrix4x4* matrix) const {
        // Fills the rows of a rotation that takes side to x, Back to y and Up to z. In this order
        // the cross product gives a right-handed system; the other order would mirror. Just the
        // upper left 3 x 3 is written, so the matrix must come in as identity.
        const vec3d side = cross(Back, Up);
        for (int i = 0; i < 3; ++i) {
            matrix->SetElement(0, i, side[i]);
            matrix->SetElement(1, i, Back[i]);
            matrix->SetElement(2, i, Up[i]);
        }
    }
};

/// Out of the surface around a place.
vec3f NormalAt(const Scan& scan, const vec3f& place, float radius) {
    vec3f sum;
    float nearest = std::numeric_limits<float>::max();
    for (const vec3f& p : scan.Points) nearest = std::min(nearest, distance2(p, place));
    // Widens the radius to just beyond the nearest point, since the diameter in the panel can be 0
    // and a mark needn't lie on a point of the mesh.
    radius = std::max(radius, 1.01f * std::sqrt(nearest));
    for (const ml::triangle_ids& ids : scan.Triangles) {
        const vec3f& a = scan.Points[ids[0]];
        // A triangle counts by its first corner alone. The sum weighs by area, and z is returned
        // when nothing was in reach or the normals cancel.
        if (distance2(a, place) <= radius * radius) sum += cross(scan.Points[ids[1]] - a, scan.Points[ids[2]] - a);
    }
    return length(sum) > 0 ? normalized(sum) : vec3f(0, 0, 1);
}

/// Moves that bring the points together. One or two leave a turn open, of which all are tried.
std::vector<Matrix> Starts(const Scan& moving, const Scan& still, std::vector<vec3f> from, std::vector<vec3f> to,
                           float radius) {
    // The lists must be equally long and hold at least one pair. The result is empty when no fit
    // succeeds, which ByPoints reports.
    constexpr float far = 10;
    const std::size_t count = from.size();
    std::vector<float> weights(count, 1);
    const auto fit = [&] {
        return ml::registration::fit_landmarks(from, to, weights, ml::registration::freedom::rigid);
    };
    std::vector<Matrix> starts;
    if (count > 2) {
        if (const auto move = fit()) starts.push_back(*move);
        return starts;
    }
    // Each mark gets a companion 10 mm out along the surface normal, which settles the tilt that
    // one or two marks leave open. Its weight of 0.2 lets the marks themselves decide where both
    // disagree.
    for (std::size_t i = 0; i < count; ++i) {
        from.push_back(from[i] + far * NormalAt(moving, from[i], radius));
        to.push_back(to[i] + far * NormalAt(still, to[i], radius));
        weights.push_back(0.2f);
    }
    if (count == 2) {
        if (const auto move = fit()) starts.push_back(*move);
        return starts;
    }
    // Some direction across n. It is built with the x axis unless n runs close to it, where the
    // cross product would nearly vanish; then y serves.
    const auto aside = [](const vec3f& n) {
        return normalized(cross(n, std::abs(n.x) < 0.7f ? vec3f(1, 0, 0) : vec3f(0, 1, 0)));
    };
    // One mark and its normal still allow a turn around that normal. So a third point is fixed
    // beside the mark on the moving side, while its goal goes around the other normal in 24 steps
    // of 15 degrees: turn 6 puts it at 90 degrees.
    const vec3f up = normalized(from[1] - from[0]), goal = normalized(to[1] - to[0]), side = aside(goal);
    from.push_back(from[0] + far * aside(up));
    weights.push_back(1);
    constexpr int turns = 24;
    for (int turn = 0; turn < turns; ++turn) {
        // Drops the goal of the turn before. The weights were extended once, ahead of the loop, so
        // the three lists have three entries at each fit.
        to.resize(2);
        to.push_back(to[0] + far * ml::turned(side, goal, 2 * M_PI * turn / turns));
        if (const auto move = fit()) starts.push_back(*move);
    }
    return starts;
}

/// What the user painted, or what lies around his points.
struct Part {
    std::vector<vec3f> Points;
    std::vector<ml::triangle_ids> Triangles;

    // Painted points have negative scalars. There must be one scalar for each point of the scan,
    // in the same order.
    Part(const Scan& scan, const std::vector<float>& scalars)
        : Part(scan, [&](std::size_t id) { return scalars[id] < 0; }) {}
    Part(const Scan& scan, const std::vector<vec3f>& places, float radius)
        : Part(scan, [&](std::size_t id) {
              return std::ranges::any_of(
                  places, [&](const vec3f& place) { return distance2(place, scan.Points[id]) <= radius * radius; });
          }) {}
    template <class IsIn>
    requires std::is_invocable_v<IsIn, std::size_t> Part(const Scan& scan, const IsIn& isIn)
        : Points(scan.Points.begin(), scan.Points.end()) {
        // The points are all kept, so the ids in the triangles stay valid; just triangles are left
        // out. One stays when its three corners are in, so a part ends inside the painted edge.
        std::vector<char> in(Points.size());
        for (std::size_t i = 0; i < in.size(); ++i) in[i] = isIn(i);
        for (const ml::triangle_ids& ids : scan.Triangles)
            if (std::ranges::all_of(ids, [&](auto id) { return in[static_cast<std::size_t>(id)]; }))
                Triangles.push_back(ids);
    }
    operator Scan() const { return {Points, Triangles}; }
};

}  // namespace

xSTLRegistrationWidget::xSTLRegistrationWidget(xMeshLabel* object) : MatchingWidget(object) {
    Connect(m_params);
    m_params.Method.ChangedCallback = [this](int, int) { dispatch([this] { ChooseMethod(); }); };
    m_params.ToolSize.ChangedCallback = [this](float size, float) {
        // The panel shows diameters, while the brushes and the pairs take radii: a tool size of 10
        // mm gives 5. The pointers are null unless brushes are in use.
        for (xAreaSelectionWidget* const area : {m_left, m_right})
            if (area) area->SetToolSize(size / 2);
    };
    m_params.MatchingDiameter.ChangedCallback = [this](float diameter, float) { m_pairs.SetReach(diameter / 2); };
    Bind(m_params.Assisted, [this] {
        // Passed as sure, because this search already goes over the whole surfaces.
        Match(
            [](const Surfaces& both, Job& job) -> Found {
                if (const auto match = ml::matching::MatchParts(both.Moving(), both.Still(), {}, job)) return *match;
                return tl::unexpected(Refused(Nothing()));
            },
            true);
    });
    Bind(m_params.Fit, [this] {
        // Not sure: a few marks or areas may fit while the rest of the surfaces differs, so Match
        // checks that afterwards.
        Match([this](const Surfaces& both, Job& job) { return m_left ? ByAreas(both, job) : ByPoints(both, job); },
              false);
    });
    Bind(m_params.ClearToArea, [this] { m_left->ClearSelection(); });
    Bind(m_params.ClearFromArea, [this] { m_right->ClearSelection(); });
    Bind(m_params.ClearAreas, [this] {
        m_left->ClearSelection();
        m_right->ClearSelection();
    });
    Bind(m_params.InvertToArea, [this] { m_left->InvertSelection(); });
    Bind(m_params.InvertFromArea, [this] { m_right->InvertSelection(); });
    UpdateButtons();
}

void xSTLRegistrationWidget::ChooseOther() {
    m_looks.clear();
    xMeshLabel* const other = GetOther();
    if (other && IsObjectAlive()) {
        ShowOnly(other);
        StandBeside(*other);
    }
    // The pairs take their left marks on the other object and their right ones on m_stand. Then
    // ChooseMethod makes the brushes anew, since they belong to particular objects.
    m_pairs.SetObjects(other, &m_stand);
    m_pairs.SetReach(m_params.MatchingDiameter.Value / 2);
    ChooseMethod();
    SetHint(
        !other ? QObject::tr("There is no other object to match with.")
        : AreOppositeJaws(*m_object, *other)
            ? QObject::tr("These are different jaws, which show nothing of the same. Choose another scan of this jaw.")
            : QObject::tr("Press Assisted, or mark the same places on both objects and press Fit. The one that "
                          "moves stands at the right."));
    xDocument::GetDocumentState()->SceneRepaint();
}

void xSTLRegistrationWidget::SetCoping(bool on) {
    // The exchange stores the flag even when the function returns here, and StandBeside and Match
    // read it later.
    if (std::exchange(m_coping, on) == on || !GetOther() || !IsObjectAlive()) return;
    StandBeside(*GetOther());
    xDocument::GetDocumentState()->SceneRepaint();
}

void xSTLRegistrationWidget::StandBeside(const xMeshLabel& other) {
    xScene* const scene = xDocumentContext::Get().scene;
    xView* const view = scene ? scene->GetView(TViewMode::View3D) : nullptr;
    if (!view) return;
    const Surfaces both(*m_object, other, m_coping);
    vtkNew<vtkTransform> place;
    // With PostMultiply the steps apply in the order written: the object's own transform, its
    // centre to the origin, the turn, then out to the centre of the other object. Turning before
    // the shift to the origin would swing the object around the wrong place.
    place->PostMultiply();
    place->SetMatrix(m_object->GetTransform()->GetMatrix());
    vec3d middle, goal;
    m_object->GetCenter(middle.data(), false);
    other.GetCenter(goal.data(), false);
    place->Translate((-middle).data());
    const Stance own(both.Moving()), theirs(both.Still());
    // The first matrix takes the object's stance to the axes; the second, transposed and thereby
    // inverted, takes the axes to the stance of the other object. Where one of them is unknown,
    // the object keeps its turn and just the centres meet.
    if (own.IsKnown() && theirs.IsKnown()) {
        vtkNew<vtkMatrix4x4> turn, back;
        own.GetRows(turn);
        theirs.GetRows(back);
        back->Transpose();
        place->Concatenate(turn);
        place->Concatenate(back);
    }
    place->Translate(goal.data());
    m_stand.SetTransform(place);
    double bounds[6];
    other.GetTransformedBounds(bounds);
    if (IsUnderPanel()) {
        const vec3d right =
            cross(vec3d(view->GetCamera()->GetDirectionOfProjection()), vec3d(view->GetCamera()->GetViewUp()));
        // Adds a place to the left of the object to what the camera has to show, so that the
        // object moves right, out from under the panel. At a radius of 30 mm that place lies 81 mm
        // from the centre.
        const vec3d covered = goal - normalized(right) * (2.7 * other.GetRadius());
        for (int i = 0; i < 3; ++i) {
            bounds[2 * i] = std::min(bounds[2 * i], covered[i]);
            bounds[2 * i + 1] = std::max(bounds[2 * i + 1], covered[i]);
        }
    }
    scene->SceneReset(bounds, TViewMode::View3D);
    m_layout.UpdateCameras();
    m_stand.GetTransformedBounds(bounds);
    scene->SceneReset(bounds, TViewMode::Registration3D);
}

void xSTLRegistrationWidget::ChooseMethod() {
    // Goes through the addresses of the members, so that they are null once their brushes are
    // removed. What was painted is lost with them.
    for (xAreaSelectionWidget** const area : {&m_left, &m_right}) m_parts.Remove(std::exchange(*area, nullptr));
    xMeshLabel* const other = GetOther();
    const bool areas = m_params.Method.Selected == 1 && other;
    if (areas) {
        const auto make = [&](xMeshLabel* object) {
            auto area = std::make_unique<xAreaSelectionWidget>(object, this, TAreaSelectionMode::Brush);
            area->SetToolSize(m_params.ToolSize.Value / 2);
            return m_parts.Own(std::move(area));
        };
        m_left = make(other);
        // Painted on m_stand, so its scalars later go with the moving surface.
        m_right = make(&m_stand);
    }
    m_parts.SetActive(&m_pairs, !areas);
    UpdateButtons();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xSTLRegistrationWidget::UpdateButtons() {
    const bool points = m_params.Method.Selected == 0, other = GetOther();
    const bool left = !m_pairs.Get(PointPairs::Left).empty(), right = !m_pairs.Get(PointPairs::Right).empty();
    m_params.SetMatchingDiameterVisible(points);
    m_params.SetClearLastToPointVisible(points);
    m_params.SetClearLastFromPointVisible(points);
    m_params.SetClearPointsVisible(points);
    m_params.SetToolSizeVisible(!points);
    m_params.SetClearToAreaVisible(!points);
    m_params.SetClearFromAreaVisible(!points);
    m_params.SetClearAreasVisible(!points);
    m_params.SetInvertToAreaVisible(!points);
    m_params.SetInvertFromAreaVisible(!points);
    m_params.SetAssistedEnable(other);
    m_params.SetClearLastToPointEnable(left);
    m_params.SetClearLastFromPointEnable(right);
    m_params.SetClearPointsEnable(left || right);
    // Points need a mark on either side before Fit can be pressed. Painted areas are looked at
    // after the press, in ByAreas.
    m_params.SetFitEnable(other && (!points || (left && right)));
}

xSTLRegistrationWidget::Found xSTLRegistrationWidget::ByPoints(const Surfaces& both, Job& job) const {
    const auto [from, to] = GetMarks(*GetOther());
    const std::vector<Matrix> starts =
        Starts(both.Moving(), both.Still(), from, to, m_params.MatchingDiameter.Value / 2);
    if (starts.empty()) return tl::unexpected(Refused(QObject::tr("Failed to register selected points.")));
    // Fewer than three points don't fix the place by themselves, so the surfaces have to help even
    // with best fit switched off. The starts are refined first; if none holds, the search over the
    // surfaces begins from the first one.
    if (m_params.BestFit.Value || from.size() < 3) {
        if (const auto match = ml::matching::RefineMatch(both.Moving(), both.Still(), starts, job)) return *match;
        if (const auto match = ml::matching::MatchParts(both.Moving(), both.Still(), starts.front(), job))
            return *match;
        return tl::unexpected(
            Refused(QObject::tr("The surfaces don't lie on each other there. Mark the points more exactly.")));
    }
    // What lies around the points tells their place better than a click does.
    const float radius = m_params.MatchingDiameter.Value / 2;
    // The still part reaches twice as far, so that it covers the moving one when clicks are off.
    // At a diameter of 5 mm the parts reach 2.5 and 5 mm: what lies 2.5 mm from a mark and is
    // shifted by another 2.5 is still in.
    if (const auto match = ml::matching::RefineMatch(Part(both.Moving(), from, radius),
                                                     Part(both.Still(), to, 2 * radius), starts, job))
        return *match;
    // When the surroundings don't match, the fit of the points alone counts, if they end up close
    // enough. Distances of 1, 2 and 5 mm average 2.7 and pass; 1, 2 and 6 average 3 and are
    // refused.
    ml::matching::Match match{starts.front(), 0, 1};
    for (std::size_t i = 0; i < from.size(); ++i)
        match.Distance += distance(ml::registration::MovePoint(match.Move, from[i]), to[i]) / double(from.size());
    constexpr double apart = 3;  // mm
    if (match.Distance < apart) return match;
    return tl::unexpected(Refused(QObject::tr("The points don't fit together: they stay %1 mm apart on average. Check "
                                              "that both sides have the same order.")
                                      .arg(match.Distance, 0, 'f', 1)));
}

xSTLRegistrationWidget::Found xSTLRegistrationWidget::ByAreas(const Surfaces& both, Job& job) const {
    if (!m_left->IsSelectionValid() || !m_right->IsSelectionValid())
        return tl::unexpected(Refused(QObject::tr("Paint the same area on both objects.")));
    // Crosswise on purpose: the right brush painted the moving object, the left one the other.
    const Part from(both.Moving(), m_right->GetScalars()), to(both.Still(), m_left->GetScalars());
    const auto match = ml::matching::FindMatch(from, to, job);
    if (!match) return tl::unexpected(Refused(Nothing() + ' ' + QObject::tr("Paint larger areas.")));
    if (!m_params.BestFit.Value) return *match;
    // Refines over the whole surfaces from the match of the areas, and keeps that match when the
    // refinement fails.
    return ml::matching::RefineMatch(both.Moving(), both.Still(), std::span(&match->Move, 1), job).value_or(*match);
}

bool xSTLRegistrationWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift) return xMeshEditWidget::OnMouseWheel(steps, keys, view);
    const auto by = static_cast<float>(steps);
    // Acts on the size in use. The brush step of 0.5 mm is doubled, so one wheel step changes
    // either size by 1 mm.
    if (m_left)
        m_params.SetToolSizeEmit(m_params.ToolSize.Value + 2 * by * m_params.ToolSize.Step, true);
    else
        m_params.SetMatchingDiameterEmit(m_params.MatchingDiameter.Value + by * m_params.MatchingDiameter.Step, true);
    return true;
}

void xSTLRegistrationWidget::Match(const std::function<Found(const Surfaces&, Job&)>& find, bool isSure) {
    const xMeshLabel* const other = GetOther();
    if (!other || !IsObjectAlive()) return;
    const Surfaces both(*m_object, *other, m_coping);
    const ToolLock lock(m_toolLayer);
    const Found found = RunWithProgress(GetLabel(), [&](Job& job) -> Found {
        Found result = find(both, job);
        // Asks whether the whole surfaces agree near the found move. Just the success counts; the
        // refined move is dropped, so the user gets what the search found.
        if (result && !isSure)
            isSure = ml::matching::RefineMatch(both.Moving(), both.Still(), result->Move, job).has_value();
        // Comes last, so that whatever a cancelled search returned is reported as a cancel and not
        // as a match or a failure.
        if (job.IsCancelled()) return Cancelled();
        return result;
    });
    if (!Succeeded(found, GetLabel())) return;
    vtkNew<vtkMatrix4x4> move;
    move->DeepCopy(found->Move.data());
    // Nothing in the document has moved up to here, so declining leaves the object where it was.
    if (!ShowRegistrationErrorDialog(*m_object, *other, move, isSure)) return;
    MoveObject(move);
    double bounds[6];
    m_object->GetTransformedBounds(bounds);
    xDocumentContext::Get().scene->SceneReset(bounds, TViewMode::View3D);
    Finish();
}
