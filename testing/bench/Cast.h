#pragma once

#include <vtkSTLReader.h>

#include <cstdlib>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/volume/tests/arch.h"

/// The scan of a jaw, as it comes from a file: the STL file that QUVERO_CAST names, or else a synthetic one with holes
/// and noise.
inline xPolyData* Cast() {
    static const xPolyDataPtr cast = [] {
        const char* const file = std::getenv("QUVERO_CAST");
        if (!file) return MakeArch({.triangles = 100'000, .holes = 12, .noise = 0.01});
        vtkNew<vtkSTLReader> reader;
        reader->SetFileName(file);
        reader->Update();
        xPolyDataPtr mesh = MakePolyData();
        xMeshLibrary::CopyMesh(reader->GetOutput(), mesh.get(), false, false);
        return mesh;
    }();
    return cast.get();
}

/// One that nothing is known about yet: neither neighbours nor search trees, nor that it is sound.
inline xPolyDataPtr Fresh(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    xMeshLibrary::CopyMesh(mesh, copy.get(), false, false);
    return copy;
}
