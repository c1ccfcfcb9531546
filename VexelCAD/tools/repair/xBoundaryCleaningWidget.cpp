/*
 * Shows where a smooth curve runs inside the border of a mesh, and cuts the mesh along it on
 * Apply. Each change of the offset asks for a new preview, computed in a job on a copy of the
 * mesh, while the actual cut works on the mesh itself inside an edit. Both turn the offset from mm
 * into the object's own units first.
 */
#include "VexelCAD/tools/repair/xBoundaryCleaningWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/cut/solids/PrepareExtrudeBoundary.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"

using ml::vec3f;

xBoundaryCleaningWidget::xBoundaryCleaningWidget(xMeshLabel* object) : xMeshEditWidget(object), m_copy(MakePolyData()) {
    m_parts.Add(m_actors);
    m_actors.Add(m_tube, xColor(1, 0, 0));
    m_object->GetMesh(m_copy.get());
    m_params.CleanFactor.ChangedCallback = [this](float, float) { UpdatePreviewCurve(); };
    SetHint(QObject::tr("Set how far inside the border the red curve runs, then press Apply."));
    Bind(m_params.Apply, [this] { CleanBoundary(); });
    UpdatePreviewCurve();
}

void xBoundaryCleaningWidget::UpdatePreviewCurve() {
    const auto offset = static_cast<float>(ToOwn(m_params.CleanFactor.Value));
    m_preview.Ask(
        [mesh = m_copy, offset](Job&) {
            // Captures the copy and the offset by value, so the job needs nothing of the widget.
            // An empty line means that there is no curve at this offset.
            std::vector<vec3f> line;
            const xPolyDataPtr curve = MakePolyData();
            if (!xMeshLibrary::PrepareExtrudeBoundaryCurve(mesh.get(), curve.get(), {offset}, nullptr)) return line;
            xMeshLibrary::ProjectPointsToMesh(mesh.get(), nullptr, curve->GetPoints());
            const auto points = curve->Points();
            const auto lines = curve->Lines();
            if (!lines.empty())
                for (const long long p : lines[0]) line.push_back(points[p]);
            return line;
        },
        [this](std::vector<vec3f> line) {
            // The job worked in the object's own frame; the tube is drawn in the world.
            for (vec3f& p : line) p = ToWorld(p);
            shapes::SetTube(m_tube, line, false, 0.15);
            xDocument::GetDocumentState()->SceneRefresh();
        });
}

void xBoundaryCleaningWidget::CleanBoundary() {
    const auto offset = static_cast<float>(ToOwn(m_params.CleanFactor.Value));
    const bool cleaned = Edit([&](xPolyData& mesh, Job&) -> Status {
        // The result goes into a mesh of its own and replaces the edited one only on success.
        // Otherwise the edit fails and the tool stays open for another offset.
        const xPolyDataPtr trimmed = MakePolyData();
        if (xMeshLibrary::PrepareExtrudeBoundary(&mesh, trimmed.get(), {offset}, nullptr)) {
            mesh.ShallowCopy(trimmed.get());
            return {};
        }
        return Fail(Failure::Kind::NoResult,
                    QObject::tr("The object has no border that can be refined at this offset.").toStdString());
    });
    if (cleaned) Finish();
}
