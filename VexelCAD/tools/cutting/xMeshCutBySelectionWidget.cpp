/*
 * Turns the marked area, one scalar per mesh point and negative where marked, into a cut or an
 * offset. `Run` chooses between the two by `m_offset` and ends the tool unless the work failed.
 * Both put their change in an undo step and compute inside a job that reports a `Status`; parts
 * are added to the document only after that job has succeeded.
 */
#include "VexelCAD/tools/cutting/xMeshCutBySelectionWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/xLaplacianDeformation.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MeshOutline.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/cutting/FillRims.h"

using ml::csg::classification;

namespace {

/// `line`: the points of the new border.
Status CloseAlong(xPolyData* mesh, const std::vector<ml::vec3f>& line, double scale, Job& job) {
    // The border comes as positions, not ids, so each is matched to the nearest point of this
    // mesh. That lets one line serve both sides of a cut.
    std::vector<char> marked(mesh->GetNumberOfPoints(), 0);
    const auto tree = mesh->point_tree();
    for (const ml::vec3f& p : line)
        if (const auto near = tree->closest(p)) marked[near.id] = 1;
    return CloseCut(mesh, std::move(marked), scale, job);
}

}  // namespace

xMeshCutBySelectionWidget::xMeshCutBySelectionWidget(xMeshLabel* object, TAreaSelectionMode mode,
                                                     const xObject* parameters)
    : xMeshEditWidget(object),
      m_offset(Asks(parameters, "Offset")),
      m_shown(object,
              [](xVisualObject& own) {
                  own.SetOpacity(1, false);
                  own.SetVisibility(true, false);
              }),
      m_area(object, this, mode) {
    m_parts.Add(m_area);
}

QString xMeshCutBySelectionWidget::GetLabel() const {
    return m_offset ? QObject::tr("Offset Areas") : QObject::tr("Cut By Brush");
}

void xMeshCutBySelectionWidget::Run(const Work& work) {
    const std::vector<float>& scalars = m_area.GetScalars();
    // Zero is the border itself and doesn't count as marked.
    const bool marked = std::ranges::any_of(scalars, [](float value) { return value < 0; });
    // A failed cut or offset leaves the tool open with its marks. With nothing marked, or the
    // object gone, the tool ends without changing anything.
    if (marked && IsObjectAlive() && !(m_offset ? Offset(work) : Cut(work))) return;
    finishedCallback ? finishedCallback() : Finish();
}

bool xMeshCutBySelectionWidget::Cut(const Work& work) {
    // Filled inside the edit but needed after it, when the part is added.
    const xPolyDataPtr part = MakePolyData();
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
    const bool cut = Edit([&](xPolyData& mesh, Job& job) -> Status {
        ml::vtk::poly::scalar_cutter cutter;
        if (const Status built = cutter.build<float>(&mesh, m_area.GetScalars(), 0); !built) return built;
        const auto kept = cutter.take(classification::above, true), taken = cutter.take(classification::below, true);
        const auto points = ml::vtk::range::points(kept.mesh);
        // The points from `split` on are those of the new border. They are copied because both
        // meshes are handed on before the line is used.
        const std::vector<ml::vec3f> line(points.begin() + kept.layout.points.split, points.end());
        ml::cut::deliver(taken.mesh, part.get(), true);
        ml::cut::deliver(kept.mesh, &mesh, true);
        // Without hole closing the rims of both sides stay open, the saved part's too. If
        // everything was marked, nothing is left to close.
        if (!work.closeHole || !mesh.HasPolys()) return {};
        // `ToOwn(1)` is one millimetre in the object's own units.
        if (const Status closed = CloseAlong(&mesh, line, ToOwn(1), job); !closed) return closed;
        return work.saveCutPart ? CloseAlong(part.get(), line, ToOwn(1), job) : Status();
    });
    // Added while `step` is still in scope, so it belongs to the same undo step as the cut.
    if (cut && work.saveCutPart) AddPart(m_object, part.get(), QObject::tr("Cut"));
    return cut;
}

bool xMeshCutBySelectionWidget::Offset(const Work& work) {
    std::vector<float> scalars = m_area.GetScalars();
    // What a workflow protects has to keep its fit.
    std::vector<unsigned char> kept = m_object->GetProtectionMask();
    // A mask that doesn't match the points one to one can't be used, so nothing is protected then.
    if (kept.size() != scalars.size()) kept.assign(scalars.size(), 0);
    constexpr float Beside = 1e-3f;
    // Takes protected points out of the area by making them positive: -0.4 becomes 0.4, and 0
    // becomes 0.001, so that none lies right on the border.
    for (std::size_t i = 0; i < kept.size(); ++i)
        if (kept[i]) scalars[i] = std::max(std::abs(scalars[i]), Beside);
    // A single protected point makes this false, so the short way below never has to look at the
    // mask.
    const bool whole = std::ranges::all_of(scalars, [](float value) { return value < 0; });
    const auto distance = static_cast<float>(ToOwn(work.offset)), width = static_cast<float>(ToOwn(work.transition));
    const auto push = [&](xPolyData& mesh, Job& job) -> Status {
        if (whole) {
            // With no unmarked surface around it there is nothing to blend into, so the transition
            // width plays no part.
            xMeshLibrary::MeshOffsetAlongNormals(&mesh, distance, work.boundaryProtection, 10);
            return {};
        }
        ml::vtk::poly::scalar_cutter cutter;
        if (const Status built = cutter.build<float>(&mesh, scalars, 0); !built) return built;
        const xPolyDataPtr area = MakePolyData(), moved = MakePolyData();
        // The area is only copied out; the mesh itself keeps its points and their order, on which
        // the loop below relies.
        ml::cut::deliver(cutter.take(classification::below, false).mesh, area.get(), false);
        std::vector<xPolyDataPtr> pieces;
        xMeshLibrary::ExtractMeshes(area.get(), pieces, false);
        // Pieces under a ten-thousandth of the surface are skipped: on 20000 square units, those
        // under 2.
        const double least = 1e-4 * mesh.ComputeArea();
        for (const xPolyDataPtr& piece : pieces) {
            if (job.IsCancelled()) return Cancelled();
            if (piece->ComputeArea() < least) continue;
            // Made anew for each piece, so that it starts from the points as the pieces before
            // left them.
            xLaplacianDeformation deformation(&mesh);
            if (!deformation.LaplacianMeshOffset(moved.get(), piece.get(), distance, width, work.boundaryProtection))
                return Fail(Failure::Kind::NoResult, QObject::tr("The area can't be offset.").toStdString());
            const auto from = moved->Points(), to = mesh.Points();
            // The transition can reach beyond the marked area, so protected points are held back
            // here once more.
            for (std::size_t i = 0; i < kept.size(); ++i)
                if (!kept[i]) to[i] = from[i];
            mesh.PointsModified();
        }
        return {};
    };
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Offset By Brush"));
    if (!work.separate) return Edit(push);

    const xPolyDataPtr area = MakePolyData(), rest = MakePolyData();
    const bool done = Compute([&](xPolyData& mesh, Job& job) -> Status {
        if (const Status pushed = push(mesh, job); !pushed) return pushed;
        // The scalars still fit after the push, as it moves points without renumbering them.
        return ml::cut::cut<float>(&mesh, scalars, 0, classification::below, area.get(), rest.get(), true);
    });
    if (!done) return false;
    // Empty when the whole surface was marked; then only the offset part is added.
    if (rest->HasPolys()) AddPart(m_object, rest.get(), QObject::tr("Cut"));
    AddPart(m_object, area.get(), QObject::tr("Offset"));
    return true;
}
