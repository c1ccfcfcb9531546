/*
 * Runs a mesh tool's edits and computations, and takes points and lengths between the world and
 * the object's frame. Edit changes the object through Apply, while Compute works on a copy under a
 * tool lock. The tool listens for changes of the document's objects from its construction to its
 * destruction and finishes when its own object is removed.
 */
#include "VexelCAD/tools/base/xMeshEditWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/tools/base/CarryColors.h"
#include "VexelCAD/tools/base/OwnLength.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

xMeshEditWidget::xMeshEditWidget(xMeshLabel* object, bool undo)
    : xWidget(undo), m_object(object), m_id(object->GetId()), m_alive(object->track_lifetime()) {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xMeshEditWidget::~xMeshEditWidget() {
    // The document state may already be gone when the tool ends.
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

bool xMeshEditWidget::Edit(const std::function<Status(xPolyData& mesh, Job& job)>& edit) {
    if (!m_alive) return false;
    xPolyData* const before = m_object->GetMesh();
    return Apply(m_object, [&](xPolyData& mesh, Job& job) -> Status {
        xMeshLibrary::CopyArray(before, &mesh, xArrayNames::Colors);
        if (const Status edited = edit(mesh, job); !edited) return edited;
        if (!mesh.HasPointsPolys())
            return Fail(Failure::Kind::NoResult, QObject::tr("Nothing of the object would be left.").toStdString());
        CarryColors(before, &mesh);
        return {};
    });
}

bool xMeshEditWidget::Compute(const std::function<Status(xPolyData& mesh, Job& job)>& work) const {
    const xPolyDataPtr mesh = MakePolyData();
    m_object->GetMesh(mesh.get());
    xMeshLibrary::CopyArray(m_object->GetMesh(), mesh.get(), xArrayNames::Colors);
    // Held until the return value is made, so the layer stays taken while the work runs and its
    // result is reported.
    const ToolLock lock(m_toolLayer);
    return Succeeded(RunWithProgress(GetLabel(), [&](Job& job) { return work(*mesh, job); }), GetLabel());
}

double xMeshEditWidget::ToOwn(double millimetres) const {
    return OwnLength(*m_object, millimetres);
}

vec3f xMeshEditWidget::ToWorld(const vec3f& own) const {
    vec3f world;
    m_object->GetTransform()->TransformPoint(own.data(), world.data());
    return world;
}

vec3f xMeshEditWidget::ToOwn(const vec3d& world) const {
    vec3d own;
    // Computed in doubles and rounded to floats only at the end.
    m_object->GetInverseTransform()->TransformPoint(world.data(), own.data());
    return vec3f(own);
}

void xMeshEditWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    // Compared by the id kept since construction, so the object that is going away is not touched.
    if (event == TVisualObjectEvent::Removed && id == m_id) Finish();
}
