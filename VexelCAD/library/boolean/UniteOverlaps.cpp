/*
 * Splits a closed mesh along its own crossings, drops what lies inside and joins the rest into a
 * new surface. The arrangement finds the crossings and splits the triangles, patches classifies
 * the parts, and assemble builds the result, which is tidied and cleaned before it replaces the
 * mesh. These classes take two meshes, so an empty one serves as the second.
 */
#include "VexelCAD/library/boolean/UniteOverlaps.h"

#include <vtkPointData.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/assemble.h"
#include "VexelCAD/library/boolean/carry.h"
#include "VexelCAD/library/boolean/codes.h"
#include "VexelCAD/library/boolean/mend.h"
#include "VexelCAD/library/boolean/tidy.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/xPolyData.h"

using namespace ml::csg::exact;

Status UniteOverlaps(xPolyData* mesh, Job& job) {
    const auto tree = mesh->polygon_tree();
    const bool overlaps = xMeshLibrary::IsSelfIntersecting(mesh, *tree, job);
    // A cancelled search stops early, so its answer means nothing until this is checked.
    if (job.IsCancelled()) return Cancelled();
    if (!overlaps) return {};
    surface view;
    // These are views of the mesh's own data, so it must not change until the result is finished.
    view.points.single = mesh->Points();
    view.triangles = mesh->Triangles();
    const auto data = prepare(view, [&] { return tree; }), nothing = prepare({});
    if (!data) return tl::unexpected(data.error());
    if (!nothing) return tl::unexpected(nothing.error());
    if (!data->closed) return Fail(Failure::Kind::BadInput, "The surface has holes.");
    // The second pass runs only when the first gives an empty or open surface; errors from build
    // or classify end the function at once.
    for (const bool corners : {false, true}) {
        const space in(view, {});
        arrangement divided(in);
        if (Status done = divided.build(*data, *nothing, own_crossings::all, job); !done) return done;
        patches parts(divided, *data, *nothing);
        if (Status done = parts.classify(false, true, corners, job); !done) return done;
        const assembly made = assemble(divided, parts, {ml::csg::op::merge}, -1);
        if (!made.closed || made.mesh->GetNumberOfPolys() == 0) continue;
        vtkNew<vtkPolyData> none;
        carry_point_data(mesh, none, divided, made);
        const xPolyDataPtr united = MakePolyData();
        united->SetPoints(made.mesh->GetPoints());
        united->SetPolys(made.mesh->GetPolys());
        united->GetPointData()->ShallowCopy(made.mesh->GetPointData());
        ml::csg::tidy(united.get(), made.layout.polygon_offsets, made.layout.point_offsets[2]);
        xMeshLibrary::CleanPolysWithoutTolerance(united.get(), united.get(), true);
        if (!xMeshLibrary::IsMeshClosed(united.get())) continue;
        // The first write to the mesh, after the last check that can fail.
        mesh->ShallowCopy(united.get());
        ml::csg::set_fit(mesh);  // tiny crossings that come from rounding would only come again
        return {};
    }
    return Fail(Failure::Kind::NoResult, "The surface crosses itself.");
}
