/*
 * Cuts away what lies under a polygon drawn on the view, or with Invert what lies beside it, and
 * can keep the cut part as a new object. Cut brings the polygon and its measures into the mesh's
 * own coordinates; then a closed mesh goes to CutBody, which uses a prism, and an open one to
 * CutSurface, which cuts where a function is zero. Floor tells both how deep a limited cut goes.
 * The edit and the new part share one undo step.
 */
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"
#include "VexelCAD/tools/base/CarryColors.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/cutting/xMeshCutBySelectionWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;
using ml::vec3f;
using ml::csg::classification;

namespace {

const QString group = "MESH_CUT_BY_AREA", key = "PredefinedMaterialCutOut";

/// Where a bar fits its implants and screws nothing may go.
Status KeepsFit(const xMeshLabel& object, const std::vector<vec3f>& before, xPolyData& after) {
    constexpr TCADObjectType MergedBar{83};
    constexpr float Same = 0.001f;
    const auto& fits = const_cast<xMeshLabel&>(object).GetProtectionMask();
    // Only a mask with one entry for each point of the mesh before the cut can be checked; with
    // any other size the check is passed over.
    if (object.GetType() != MergedBar || fits.size() != before.size()) return {};
    const auto tree = after.polygon_tree();
    // A protected point must still have surface within 0.001 of its old place. The search takes
    // the squared distance.
    for (std::size_t i = 0; i < before.size(); ++i)
        if (fits[i] && !tree->closest(before[i], Same * Same))
            return Fail(Failure::Kind::BadInput, QObject::tr("Select different cutting area!").toStdString());
    return {};
}

}  // namespace

xMeshCutByAreaWidget::xMeshCutByAreaWidget(xMeshLabel* object, const xObject* parameters) : xMeshEditWidget(object) {
    m_parts.Add(m_polygon);
    m_params.SetSaveCutPartVisible(Asks(parameters, "SaveCutPart"));
    m_params.SetRoundnessVisible(Asks(parameters, "CutRoundness"));
    m_params.SetDepthVisible(Asks(parameters, "UseDepth"));
    m_params.SetMaterialCutOutVisible(Asks(parameters, "UseDepth"));
    // The parameters can switch this on even if the stored setting is off.
    m_params.MaterialCutOut.Value = Asks(parameters, key) || ReadIntegerSetting(group, key, 0) != 0;
    m_params.Depth.Enable = m_params.MaterialCutOut.Value;
    m_params.MaterialCutOut.ChangedCallback = [this](bool now, bool) {
        WriteIntegerSetting(group, key, now);
        m_params.SetDepthEnable(now);
    };
    m_params.Invert.ChangedCallback = [this](bool now, bool) { m_polygon.SetInverted(now); };
    m_params.Deselect.InvokeCallback = [this] { m_polygon.Clear(); };
    SetHint(QObject::tr("Click corners around what goes. The right button takes back the last one."));
    Bind(m_params.Cut, [this] { Cut(); });
    m_polygon.Changed = [this] { m_params.SetCutEnable(m_polygon.GetPoints().size() > 2); };
    // Changed runs only once the polygon changes, so the button has to start disabled here.
    m_params.SetCutEnable(false);
}

xMeshCutByAreaWidget::~xMeshCutByAreaWidget() = default;

void xMeshCutByAreaWidget::Cut() {
    if (m_polygon.GetPoints().size() < 3) return;
    const bool savePart = m_params.SaveCutPart.Visible && m_params.SaveCutPart.Value;
    // Zero means no limit: the cut goes right through.
    const double depth = m_params.Depth.Visible && m_params.MaterialCutOut.Value ? ToOwn(m_params.Depth.Value) : 0;
    vtkNew<vtkPoints> corners;
    for (const vec3d& p : m_polygon.GetPoints()) corners->InsertNextPoint(ToOwn(p).data());
    vec3f origin = ToOwn(m_polygon.GetPlaneOrigin());
    // Moving a single point also shifts it, so the direction is taken between two moved points,
    // and normalized because the scale may differ.
    vec3f normal = normalized(ToOwn(m_polygon.GetPlaneOrigin() + m_polygon.GetPlaneNormal()) - origin);
    // Between two parts that stay there is the whole offset.
    const double offset = ToOwn(m_params.Offset.Value) * (savePart ? 0.5 : 1);
    const auto take = [&](xPolyData& mesh, bool outside, Job& job) -> Status {
        vtkNew<xPolygonOnPlaneFunction> area;
        // The two sides get opposite signs. With an offset of 0.4 and a saved part they are cut at
        // -0.2 and 0.2, which leaves 0.4 between them.
        area->SetPolygon(corners, origin.data(), normal.data(), false, static_cast<float>(outside ? -offset : offset));
        return xMeshLibrary::IsMeshClosed(&mesh) ? CutBody(mesh, *area, depth, outside, job)
                                                 : CutSurface(mesh, *area, depth, outside);
    };
    const bool invert = m_params.Invert.Value;
    const xPolyDataPtr part = MakePolyData(), whole = MakePolyData();
    // Copied before the edit, as the source of the part's colours.
    if (savePart) xMeshLibrary::CopyMesh(m_object->GetMesh(), whole.get(), false, true);
    bool missed = false;  // nothing lies under the area, or with "Invert" beside it
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
    const bool cut = Edit([&](xPolyData& mesh, Job& job) -> Status {
        Status parted;
        if (savePart) {
            part->DeepCopy(&mesh);
            // The part is what the main cut removes, so it is taken with the opposite side and
            // before the mesh changes.
            parted = take(*part, !invert, job);
            if (job.IsCancelled()) return Cancelled();
            // An empty part is not added as an object below.
            if (!parted) part->Initialize();
        }
        const long long triangles = mesh.GetNumberOfPolys();
        const auto points = mesh.Points();
        const std::vector<vec3f> before(points.begin(), points.end());
        const Status taken = take(mesh, invert, job);
        if (const Status kept = taken ? KeepsFit(*m_object, before, mesh) : Status(); !kept) return kept;
        // An unchanged number of triangles counts as a miss. The edit is then given up as
        // cancelled, and the flag tells this from a real cancel, so that the tool still finishes.
        missed = taken && mesh.GetNumberOfPolys() == triangles;
        if (missed) return Cancelled();
        // Small areas may lose all to the offset. Without one the part that the user wants to keep would be lost.
        return !taken || parted || offset > 0 ? taken : parted;
    });
    if (!cut && !missed) return;
    if (cut && part->HasPolys()) {
        CarryColors(whole.get(), part.get());
        AddPart(m_object, part.get(), QObject::tr("Cut"));
    }
    // An owner that has set a callback decides what comes next; otherwise the tool ends itself.
    finishedCallback ? finishedCallback() : Finish();
}

double xMeshCutByAreaWidget::Floor(xPolyData& mesh, const xPolygonOnPlaneFunction& area, double depth) const {
    const vec3d normal(m_polygon.GetPlaneNormal());
    const vec3d own = vec3d(ToOwn(m_polygon.GetPlaneOrigin() + normal)) - vec3d(ToOwn(m_polygon.GetPlaneOrigin()));
    const vec3d up = normalized(own);
    const double far = mesh.GetLength() + 1;
    const auto tree = mesh.polygon_tree();
    std::vector<vec3d> corners;
    for (const vec3f& corner : ml::vtk::range::points(area.GetPolygon())) {
        vec3d& p = corners.emplace_back(corner);
        // The polygon is stored in the coordinates of its plane, and the inverse brings its
        // corners back to those of the mesh.
        area.GetTransform()->GetInverse()->TransformPoint(p.data(), p.data());
    }
    constexpr int Steps = 20;  // on each side
    double highest = -1e30;
    for (std::size_t i = 0; i < corners.size(); ++i)
        for (int step = 0; step < Steps; ++step) {
            const vec3d p = corners[i] + (corners[(i + 1) % corners.size()] - corners[i]) * (double(step) / Steps);
            // The ray starts far above and looks down, to meet the upper side of the mesh first.
            if (const auto hit = tree->first_hit({p + up * (2 * far), -up}))
                highest = std::max(highest, dot(hit.point, up));
        }
    // The depth counts from the highest hit: 12 with a depth of 3 gives 9. When no ray hits, -1e30
    // goes back, which both callers treat as no limit.
    return highest > -1e30 ? highest - depth : highest;
}

/// A closed body stays closed: the cut gets walls.
Status xMeshCutByAreaWidget::CutBody(xPolyData& mesh, xPolygonOnPlaneFunction& area, double depth, bool outside,
                                     Job& job) const {
    vec3d center(mesh.GetCenter());
    // More than twice the diagonal of the mesh, so that a prism around its center passes right
    // through in any direction.
    const double height = 2 * mesh.GetLength() + 10;
    if (depth > 0) {
        const vec3d up = normalized(vec3d(ToOwn(m_polygon.GetPlaneOrigin() + m_polygon.GetPlaneNormal())) -
                                    vec3d(ToOwn(m_polygon.GetPlaneOrigin())));
        // Lifts the prism until its underside lies on the floor: with a floor at 9 and a height of
        // 50 the center goes to 34, and the prism reaches from 9 to 59. Sideways the center stays.
        if (const double floor = Floor(mesh, area, depth); floor > -1e30)
            center += up * (floor + height / 2 - dot(center, up));
    }
    const xPolyDataPtr prism = MakePolyData(), curves = MakePolyData(), kept = MakePolyData();
    area.GetCutMesh(prism.get(), vec3f(center).data(), static_cast<float>(height), true);
    // The intersection keeps what lies within the prism, the difference what lies outside it.
    const auto [done, why] = xMeshLibrary::Boolean(&mesh, prism.get(), kept.get(), curves.get(),
                                                   outside ? BooleanIntersection : BooleanDifference, false, {}, false,
                                                   true, nullptr, false, 0, job);
    // Asked first, so that a cancel isn't reported as a failed cut.
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    // Rounding follows the curves where prism and mesh met; without them there is nothing to
    // round.
    if (m_params.Roundness.Visible && m_params.Roundness.Value > 0 && curves->HasLines())
        if (const Status done = xMeshLibrary::RoundMeshAlongCurves(
                kept.get(), curves.get(), static_cast<float>(ToOwn(m_params.Roundness.Value)), nullptr, nullptr, job);
            !done)
            return done;
    // The caller's mesh changes only here, after each step has succeeded.
    mesh.ShallowCopy(kept.get());
    return {};
}

/// A scan has no inside: it is cut along the polygon, and what is cut stays open.
Status xMeshCutByAreaWidget::CutSurface(xPolyData& mesh, xPolygonOnPlaneFunction& area, double depth,
                                        bool outside) const {
    const vec3d up = normalized(vec3d(ToOwn(m_polygon.GetPlaneOrigin() + m_polygon.GetPlaneNormal())) -
                                vec3d(ToOwn(m_polygon.GetPlaneOrigin())));
    const double floor = depth > 0 ? Floor(mesh, area, depth) : -1e30;
    const auto points = mesh.Points();
    std::vector<double> values(points.size());
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            vec3d p(points[i]);
            // The larger value wins, so a point is below zero only if it is within the area and
            // above the floor. With -2 from the area and a floor at 9, height 11 gives -2, but
            // height 5 gives 4.
            values[i] = std::max(area.EvaluateFunction(p.data()), floor - dot(p, up));
        },
        64);
    // Cutting the outside keeps the negative values, which are those within the area; otherwise
    // the rest is kept.
    const auto kept = outside ? classification::below : classification::above;
    return ml::cut::cut<double>(&mesh, values, 0, kept, &mesh, nullptr, true);
}
