/*
 * Cuts a mesh along a closed curve drawn on it. Each change of the curve starts a background job
 * that finds the enclosed points; its result lands in `m_enclosed`, negative inside, and is shown
 * as an overlay. `Cut` needs that result to tell which side of the curve goes, and refuses to work
 * without it. Both sides are then straightened, closed, saved or exported as the panel and
 * settings ask.
 */
#include "VexelCAD/tools/cutting/xMeshCutBySplineWidget.h"

#include <vtkPoints.h>

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QRegularExpression>
#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/cut/xProjectCurveToMesh.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/StraightenMesh.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/cutting/FillRims.h"
#include "VexelCAD/tools/cutting/xMeshCutBySelectionWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using ml::vec3f;
using ml::csg::classification;

namespace {

/// Most marked points lie on this side.
bool Holds(const ml::csg::cut_result& side, const std::vector<float>& enclosed) {
    // Points that didn't get to this side have a negative id and aren't counted. The majority must
    // be a real one: 3 of 5 will do, 2 of 4 won't, and a side without points never holds the area.
    int inside = 0, all = 0;
    for (std::size_t i = 0; i < enclosed.size(); ++i)
        if (side.ids[i] >= 0) {
            ++all;
            inside += enclosed[i] < 0;
        }
    return 2 * inside > all;
}

// One side of the cut. `Take` has to come before `Close`, which needs the lines it records.
struct Side {
    xPolyDataPtr mesh = MakePolyData();
    std::vector<std::vector<long long>> lines;  ///< where the cut ran

    void Take(const ml::vtk::poly::curve_cutter& cutter, classification side) {
        const auto taken = cutter.take(side, true);
        mesh->ShallowCopy(taken.mesh);
        const auto ids = cutter.lines(taken, side);
        for (int i = 0; i < ids.size(); ++i) {
            lines.emplace_back(ids[i].begin(), ids[i].end());
            // A closed line ends on the point it began with; 4, 9, 7, 4 is kept as 4, 9, 7. A line
            // of one point stays as it is.
            if (lines.back().size() > 1 && lines.back().front() == lines.back().back()) lines.back().pop_back();
        }
    }
    Status Close(double scale, Job& job) {
        // The lines hold ids of this very mesh, so no search by position is needed, but nothing
        // may renumber the points between `Take` and here.
        std::vector<char> marked(mesh->GetNumberOfPoints(), 0);
        for (const auto& line : lines)
            for (const long long p : line) marked[p] = 1;
        return CloseCut(mesh.get(), std::move(marked), scale, job);
    }
};

/// Asks for a file and writes both parts as they were cut, and beside them the whole, in the object's frame.
void ExportSplit(const QString& name, xPolyData* kept, xPolyData* taken) {
    QString proposed = name;
    // Keeps only what is harmless in a file name: "Jaw 1.2" becomes "Jaw12".
    proposed.remove(QRegularExpression("[^a-zA-Z0-9_]"));
    const QString title = QObject::tr("Save split mesh");
    // The dialog doesn't ask about overwriting, since the names written are derived from the
    // chosen one. The question below covers all three.
    const QString chosen =
        QFileDialog::getSaveFileName(QApplication::activeWindow(), title, QDir::home().filePath(proposed + ".stl"),
                                     "(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (chosen.isEmpty()) return;
    const QFileInfo file(chosen);
    // `baseName` ends at the first dot and `completeSuffix` starts after it, so "a.b.stl" gives
    // "a_dome.b.stl" and no piece of the name is lost.
    const QString end = '.' + (file.completeSuffix().isEmpty() ? QString("stl") : file.completeSuffix());
    const xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::MergePolys({kept, taken}, whole.get(), true, false);
    std::vector<std::pair<QString, xPolyData*>> files;
    for (const auto& [part, mesh] : {std::pair("_dome", kept), {"_vessels", taken}, {"", whole.get()}})
        files.emplace_back(file.dir().filePath(file.baseName() + part + end), mesh);
    const bool exists = std::ranges::any_of(files, [](const auto& one) { return QFileInfo::exists(one.first); });
    if (exists && xError::ShowError(QObject::tr("Overwrite existing files?"), title, true, true) != 0) return;
    // Stops at the first failure; files already written stay.
    for (const auto& [path, mesh] : files)
        if (!Succeeded(xFileUtils::STLWrite(path, mesh), title)) return;
}

}  // namespace

xMeshCutBySplineWidget::xMeshCutBySplineWidget(xMeshLabel* object, const xObject* parameters)
    : xMeshEditWidget(object),
      m_shown(object,
              [](xVisualObject& own) {
                  own.SetOpacity(1, false);
                  own.SetVisibility(true, false);
              }),
      m_curve(object, this),
      m_overlay(object) {
    m_parts.Add(m_overlay, m_curve);
    m_params.SetCloseHoleVisible(Asks(parameters, "CloseHole"));
    m_params.SetSaveCutPartVisible(Asks(parameters, "SaveCutPart"));
    // Inverting only changes how the result is shown and used, so nothing is computed again.
    m_params.InvertCuttingArea.ChangedCallback = [this](bool, bool) { ShowArea(); };
    m_params.ClearCurve.InvokeCallback = [this] { m_curve.SetControlPoints({}, false); };
    // Fewer than three points can't enclose an area. The tool stays open so that more can be
    // added.
    Bind(m_params.Cut, [this] {
        if (m_curve.GetControlPoints().size() < 3)
            xError::ShowError(QObject::tr("At least three points have to be defined!"), QObject::tr("Warning"));
        else
            Cut();
    });
    m_curve.CurveChanged = [this] { UpdateArea(); };
    // Called once by hand to set the first hint and an empty overlay.
    UpdateArea();
}

std::vector<vec3f> xMeshCutBySplineWidget::ClosedPath() const {
    std::vector<vec3f> path = m_curve.GetPath(true);
    // The cutter and the preview work in the mesh's own frame, so the path is brought there.
    for (vec3f& p : path) p = ToOwn(ml::vec3d(p));
    return path;
}

void xMeshCutBySplineWidget::UpdateArea() {
    SetHint(m_curve.GetClosed() ? QObject::tr("Draw beside the curve to replace a part of it, or press Cut.")
                                : QObject::tr("Click points around the part that goes, then press Cut."));
    const std::vector<vec3f> path = ClosedPath();
    // Clearing the result along with the preview keeps `Cut` from using an area that belongs to an
    // earlier curve.
    if (m_curve.GetControlPoints().size() < 3 || path.size() < 3) {
        m_preview.Drop();
        m_enclosed.clear();
        return ShowArea();
    }
    // Copied once, on first need, and shared by all later previews.
    if (!m_copy) m_object->GetMesh((m_copy = MakePolyData()).get());
    m_preview.Ask(
        [mesh = m_copy, path](Job& job) {
            // What the curve doesn't touch counts as lying on its right, so only its left side is exact.
            std::vector<float> sides[2];
            std::ptrdiff_t sizes[2]{};
            // The curve may have been drawn either way round, so the area is computed for both
            // directions.
            for (const int reversed : {0, 1}) {
                vtkNew<vtkPoints> loop;
                for (std::size_t i = 0; i < path.size(); ++i)
                    loop->InsertNextPoint(path[reversed ? path.size() - 1 - i : i].data());
                std::vector<float>& side = sides[reversed];
                side.assign(mesh->GetNumberOfPoints(), -1);
                // An empty result means failure or cancelling, and `Cut` takes it as no area at
                // all.
                if (!xMeshLibrary::CurveToScalars(mesh.get(), loop, side, job)) return std::vector<float>();
                // Turns the sign so that the enclosed points are the negative ones, as the overlay
                // and `Holds` expect.
                for (float& value : side) value = -value;
                sizes[reversed] = std::ranges::count_if(side, [](float value) { return value < 0; });
            }
            // The side with fewer points is taken as the enclosed one: with 9700 and 300 the
            // comparison yields 1, the reversed run. A tie keeps the direction as drawn.
            return sides[sizes[1] < sizes[0]];
        },
        [this](std::vector<float> scalars) {
            m_enclosed = std::move(scalars);
            ShowArea();
        });
}

void xMeshCutBySplineWidget::ShowArea() {
    // Works on a copy, so `m_enclosed` stays as the curve gave it; `Cut` applies the inversion by
    // itself.
    std::vector<float> shown = m_enclosed;
    if (m_params.InvertCuttingArea.Value)
        for (float& value : shown) value = -value;
    // Without a result every point gets 1, that is unmarked. As this comes after the inversion,
    // inverting doesn't mark the whole object then.
    shown.resize(m_object->GetMesh()->GetNumberOfPoints(), 1);
    m_overlay.Show(shown);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshCutBySplineWidget::Cut() {
    const bool closeHole = m_params.CloseHole.Visible && m_params.CloseHole.Value;
    const bool savePart = m_params.SaveCutPart.Visible && m_params.SaveCutPart.Value;
    std::vector<vec3f> path = ClosedPath();
    // The cutter gets a loop whose last point repeats the first; `ClosedPath` leaves that to the
    // caller.
    if (!path.empty()) path.push_back(path.front());
    Side kept, taken;
    const bool exports = ReadIntegerSetting("Custom", "EXPORT_SPLIT_MESH", 0) != 0;
    const xPolyDataPtr first = MakePolyData(), second = MakePolyData();
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
    const bool cut = Edit([&](xPolyData& mesh, Job& job) -> Status {
        if (m_enclosed.empty())
            return Fail(Failure::Kind::NoResult,
                        QObject::tr("The curve encloses no part of the object.").toStdString());
        ml::vtk::poly::curve_cutter cutter;
        if (const Status built = cutter.build(&mesh, path, job); !built) return built;
        // Only what lies on the left is exactly what the curve encloses; other pieces are on the right.
        if (!Holds(cutter.take(classification::below, false), m_enclosed)) {
            // Reversing the path swaps left and right, so the cutter has to be built again. From
            // here on `below` is the enclosed part.
            std::ranges::reverse(path);
            if (const Status built = cutter.build(&mesh, path, job); !built) return built;
        }
        const bool invert = m_params.InvertCuttingArea.Value;
        // The direction is settled by now, so inverting merely swaps which side is taken.
        taken.Take(cutter, invert ? classification::above : classification::below);
        kept.Take(cutter, invert ? classification::below : classification::above);
        if (exports) {
            // Deep copies, because straightening and closing change the meshes in place and the
            // export wants them as they were cut.
            first->DeepCopy(kept.mesh.get());
            second->DeepCopy(taken.mesh.get());
        }
        for (Side* const side : {&kept, &taken}) {
            // The kept side comes first in the list, so leaving the loop here skips only work on a
            // part nobody asked for.
            if (side == &taken && !savePart) break;
            // Straightening comes before closing, so that the fill is made for the final border.
            if (m_params.EdgesStraighten.Value)
                xMeshLibrary::StraightenMeshOnPoints(side->mesh.get(), side->lines, 1, 10, m_object->GetTransform());
            if (closeHole)
                if (const Status closed = side->Close(ToOwn(1), job); !closed) return closed;
        }
        // The object's mesh is replaced last, when nothing can fail any more.
        mesh.ShallowCopy(kept.mesh.get());
        return {};
    });
    // After a failure the tool stays open with its curve.
    if (!cut) return;
    // The cut is already done here, so cancelling the file dialog doesn't take it back.
    if (exports) ExportSplit(m_object->GetDisplayText(), first.get(), second.get());
    if (savePart) AddPart(m_object, taken.mesh.get(), QObject::tr("Cut"));
    finishedCallback ? finishedCallback() : Finish();
}
