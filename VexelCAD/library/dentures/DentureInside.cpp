/*
 * Cuts the denture where the given distances pass through 0, weighs both parts by how much of
 * their area faces the gum, and turns the better one over, as a surface of the jaw looks the
 * opposite way.
 */
#include "VexelCAD/library/dentures/DentureInside.h"

#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"

Result<xPolyDataPtr> dentures::TakeJawFromDenture(xPolyData* denture, std::span<const float> sides,
                                                  const ml::vec3d& up) {
    using ml::csg::classification;
    const auto fail = [] {
        return Fail(Failure::Kind::BadInput, "The line has to run around the whole side that lies on the gum.");
    };
    ml::vtk::poly::scalar_cutter cutter;
    if (sides.size() != denture->Points().size()) return fail();
    if (Status cut = cutter.build(denture, sides, 0); !cut) return tl::unexpected(cut.error());
    xPolyDataPtr jaw;
    double most = 0;  // mm2 that face the gum
    for (const classification side : {classification::below, classification::above}) {
        if (cutter.empty(side)) return fail();
        xPolyDataPtr part = MakePolyData();
        if (Status made = part->Adopt(cutter.take(side, false).mesh); !made) return tl::unexpected(made.error());
        const auto points = part->Points();
        // Sums the triangles' areas as seen along `up`, which has to be of length 1: 10 mm2 facing
        // the gum add 10, facing away they take 10 off, and upright walls add nothing.
        double down = 0;
        for (const auto& [a, b, c] : part->Triangles())
            down -= dot(ml::vec3d(cross(points[b] - points[a], points[c] - points[a])), up) / 2;
        // Starting from 0, a part that faces away more than towards the gum is never taken. If
        // that holds for both, `jaw` stays null and the call fails.
        if (down > most) most = down, jaw = std::move(part);
    }
    if (!jaw) return fail();
    xMeshLibrary::ExtractBiggestMesh(jaw.get(), jaw.get(), nullptr, false);
    // Comes before the normals are computed, so that these follow the new direction.
    jaw->ReversePolys();
    jaw->ComputeNormals(false);
    return jaw;
}
