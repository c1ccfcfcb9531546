/*
 * Times how fast a large ball surface is read from STL, text STL, PLY and OBJ by the program's own
 * reader, by VTK and, for PLY and OBJ, by Assimp. The benchmarks are registered during static
 * initialization, but the files are written only when a path is first asked for, into one
 * temporary folder that the runs share. Each pass compares the number of triangles it got with a
 * lower bound, so a reader that fails or stops early shows as an error and not as a fast time.
 */
#include <assimp/postprocess.h>
#include <assimp/scene.h>
#include <benchmark/benchmark.h>
#include <vtkOBJReader.h>
#include <vtkPLYReader.h>
#include <vtkPLYWriter.h>
#include <vtkSTLReader.h>

#include <QFile>
#include <QTemporaryDir>
#include <assimp/Importer.hpp>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/tests/shapes.h"

/// Import of a surface of 2 million triangles, with points of equal coordinates united.
namespace {

// The line has to stay below 100 characters, because snprintf returns the length the text needs
// and the array takes that many bytes from the buffer.
QByteArray Text(const char* format, double a, double b, double c) {
    char text[100];
    return {text, std::snprintf(text, sizeof text, format, a, b, c)};
}

class Files {
public:
    Files() {
        const xPolyDataPtr mesh = MakeBall(707, 30, {}, 1.5f);
        Write("a.stl", xFileUtils::LoadSTLToStreamData(mesh.get()));
        QByteArray obj, stl = "solid a\n";
        for (const vec3f& p : mesh->Points()) obj += Text("v %.6f %.6f %.6f\n", p.x, p.y, p.z);
        for (const auto& [a, b, c] : mesh->Triangles()) {
            // OBJ counts points from 1, so the triangle 0 1 2 becomes "f 1 2 3"; adding 1. also
            // makes the double that %.0f needs.
            obj += Text("f %.0f %.0f %.0f\n", a + 1., b + 1., c + 1.);
            stl += "facet normal 0 0 1\nouter loop\n";
            for (const long long id : {a, b, c}) {
                const vec3f& p = mesh->Points()[id];
                stl += Text("vertex %.6f %.6f %.6f\n", p.x, p.y, p.z);
            }
            stl += "endloop\nendfacet\n";
        }
        Write("a.obj", obj);
        Write("text.stl", stl + "endsolid\n");
        vtkNew<vtkPLYWriter> ply;
        ply->SetInputData(mesh.get());
        ply->SetFileName(Path("a.ply").c_str());
        ply->Write();
    }
    std::string Path(const char* name) const { return m_folder.filePath(name).toStdString(); }

private:
    void Write(const char* name, const QByteArray& bytes) {
        QFile file(m_folder.filePath(name));
        if (!file.open(QFile::WriteOnly) || file.write(bytes) != bytes.size()) std::abort();
    }
    QTemporaryDir m_folder;
};
std::string PathOf(const char* name) {
    // Made by the first call and kept until the program ends, when QTemporaryDir removes the
    // folder with its files.
    static const Files files;
    return files.Path(name);
}

void Check(benchmark::State& state, long long triangles) {
    if (triangles < 1900000) state.SkipWithError("not everything was read");
}

void Ours(benchmark::State& state, const char* name) {
    // Asked for ahead of the loop, so that writing the files isn't timed here.
    const QString path = QString::fromStdString(PathOf(name));
    for (auto _ : state) {
        const auto file = xFileUtils::ReadMeshFile(path);
        Check(state, file ? file->mesh->GetNumberOfPolys() : 0);
    }
}

template <class Reader>
void Vtk(benchmark::State& state, const char* name) {
    for (auto _ : state) {
        // A new reader for each pass, since a VTK reader whose settings haven't changed doesn't
        // read again on Update.
        vtkNew<Reader> reader;
        reader->SetFileName(PathOf(name).c_str());
        reader->Update();
        Check(state, reader->GetOutput()->GetNumberOfPolys());
    }
}

void Assimp(benchmark::State& state, const char* name) {
    for (auto _ : state) {
        Assimp::Importer importer;
        const aiScene* const scene = importer.ReadFile(PathOf(name), aiProcess_JoinIdenticalVertices);
        Check(state, scene && scene->mNumMeshes ? scene->mMeshes[0]->mNumFaces : 0);
    }
}

[[maybe_unused]] const bool registered = [] {
    const auto add = [](const char* name, auto* run, const char* file, int times) {
        // Wall time, as the CPU time of the main thread would leave out work done on other
        // threads.
        auto* const test = benchmark::RegisterBenchmark(name, run, file)->Unit(benchmark::kMillisecond)->UseRealTime();
        if (times > 0) test->Iterations(times);
    };
    add("import_stl/ours", Ours, "a.stl", 0);
    add("import_stl/vtkSTLReader", Vtk<vtkSTLReader>, "a.stl", 1);
    add("import_stl_text/ours", Ours, "text.stl", 0);
    add("import_stl_text/vtkSTLReader", Vtk<vtkSTLReader>, "text.stl", 1);
    add("import_ply/ours", Ours, "a.ply", 0);
    add("import_ply/vtkPLYReader", Vtk<vtkPLYReader>, "a.ply", 1);
    add("import_ply/assimp", Assimp, "a.ply", 1);
    add("import_obj/ours", Ours, "a.obj", 0);
    add("import_obj/vtkOBJReader", Vtk<vtkOBJReader>, "a.obj", 1);
    add("import_obj/assimp", Assimp, "a.obj", 1);
    return true;
}();

}  // namespace
