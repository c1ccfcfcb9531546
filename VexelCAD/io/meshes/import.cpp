/*
 * Reads a list of mesh files and makes one mesh of them. A file that can be read becomes a Part,
 * with the transform from its side file if there is one; a file that can't only adds to the
 * failures. The parts are then placed in common coordinates, given colours of one layout and
 * joined. Joining comes last because it takes points and colours as it finds them and may move the
 * content out of its part.
 */
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include <QFileInfo>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {
namespace {

struct Part {
    MeshFile file;
    vtkSmartPointer<vtkTransform> transform;
};

/// Brings all parts into the coordinates of the first one that a side file places, and returns its place. When every
/// part has a side file they belong together already.
vtkSmartPointer<vtkTransform> Place(std::vector<Part>& parts) {
    const auto isPlaced = [](const Part& part) { return part.transform != nullptr; };
    const auto reference = std::find_if(parts.begin(), parts.end(), isPlaced);
    if (reference == parts.end()) return nullptr;
    // When only some parts are placed, one with its own transform goes through that first and
    // then, like those without, through the reference's with the flag set. Parts without a side
    // file are thus taken to lie in the space the transforms lead to. The reference is skipped
    // because the result is in its coordinates.
    if (!std::all_of(parts.begin(), parts.end(), isPlaced))
        for (Part& part : parts) {
            if (&part == &*reference) continue;
            if (part.transform) part.file.mesh->TransformPoints(part.transform, false);
            part.file.mesh->TransformPoints(reference->transform, true);
        }
    return reference->transform;
}

// Null when the mesh has no array of that name or one of another type, so such a part counts as
// uncoloured.
vtkUnsignedCharArray* Colors(const Part& part) {
    return vtkArrayDownCast<vtkUnsignedCharArray>(part.file.mesh->GetPointData()->GetArray(xArrayNames::Colors));
}

/// Gives all parts colours of one layout when any has some: red, green and blue, and alpha if one part needs it.
void UnifyColors(const std::vector<Part>& parts, const std::array<unsigned char, 3>& standard) {
    int components = 0;
    for (const Part& part : parts)
        if (auto* const colors = Colors(part)) components = std::max(components, colors->GetNumberOfComponents());
    if (components == 0) return;
    for (const Part& part : parts) {
        const vtkSmartPointer<vtkUnsignedCharArray> old = Colors(part);
        if (old && old->GetNumberOfComponents() == components) continue;
        const long count = static_cast<long>(part.file.mesh->GetNumberOfPoints());
        const auto fresh =
            MakeArray<vtkUnsignedCharArray>(xArrayNames::Colors, components, static_cast<std::size_t>(count));
        unsigned char* const to = fresh->GetPointer(0);
        const unsigned char* const from = old ? old->GetPointer(0) : nullptr;
        ml::alg::parallel_for(count, [&](long i) {
            // Old colours are read in steps of 3 and written in steps of `components`. With alpha,
            // point 2 comes from bytes 6 to 8 and goes to bytes 8 to 10, and byte 11 becomes 255,
            // which is opaque.
            std::copy_n(from ? from + 3 * i : standard.data(), 3, to + components * i);
            if (components == 4) to[4 * i + 3] = 255;
        });
        // VTK replaces an array of the same name, so the old colours go and the part keeps one
        // colour array.
        part.file.mesh->GetPointData()->AddArray(fresh);
    }
}

MeshFile Join(std::vector<Part>& parts) {
    // A single part is handed over as it is, without the merging of points below.
    if (parts.size() == 1) return std::move(parts[0].file);
    std::vector<vtkPolyData*> meshes;
    MeshFile all;
    for (const Part& part : parts) {
        meshes.push_back(part.file.mesh.get());
        // The first texture and the first cam5File found are kept, while one part with removed
        // points is enough to mark the whole.
        if (!all.texture) all.texture = part.file.texture;
        if (all.cam5File.isEmpty()) all.cam5File = part.file.cam5File;
        all.invalidPointsRemoved = all.invalidPointsRemoved || part.file.invalidPointsRemoved;
    }
    all.mesh = MakePolyData();
    ml::vtk::poly::concat(meshes, all.mesh.get(), true);
    ml::vtk::poly::merge_points(all.mesh.get(), all.mesh.get(), true);
    return all;
}

}  // namespace

Result<ImportedMesh> ImportMeshFiles(const QStringList& paths, const ImportOptions& options, Job& job) {
    ImportedMesh imported;
    std::vector<Part> parts;
    int done = 0;
    for (const QString& path : paths) {
        if (job.IsCancelled()) return Cancelled();
        if (imported.name.isEmpty()) imported.name = QFileInfo(path).completeBaseName();
        if (Result<MeshFile> file = ReadMeshFile(path, options.weld)) {
            if (file->invalidPointsRemoved)
                imported.failures.push_back(
                    {Failure::Kind::BadFile, QFileInfo(path).fileName().toStdString() +
                                                 " contained invalid points, which have been removed. It can have "
                                                 "holes now."});
            parts.push_back({std::move(*file), ReadPositionFile(path)});
        } else {
            imported.failures.push_back(file.error());
        }
        // The extra step leaves a share for placing and joining: three files report 0.25, 0.5 and
        // 0.75. Files that failed count too.
        job.Report(static_cast<double>(++done) / (paths.size() + 1));
    }
    // Without a readable file the result is still a value and not an error; its failures hold the
    // reasons.
    if (parts.empty()) return imported;
    imported.transform = Place(parts);
    UnifyColors(parts, options.color);
    imported.content = Join(parts);
    if (imported.content.cam5File.isEmpty()) imported.content.cam5File = LoadCAM5File(paths);
    return imported;
}

}  // namespace xFileUtils
