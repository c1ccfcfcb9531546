/*
 * Makes a phantom jaw scan whose implant poses are known exactly, so that tests can compare what
 * they find with `truth`. The same move is applied to the points and to the poses, which keeps
 * both in one frame. Parts of the scan can be left out to imitate what a scanner missed.
 */
#pragma once

#include <functional>
#include <map>
#include <numbers>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "testing/phantom/head.h"

/// A jaw with implants in known places, scanned with their scan bodies.
struct ScannedImplants {
    // By FDI tooth number, from the implant's frame, with its origin at the platform, to the
    // scan's.
    std::map<int, teeth::ToothPose> truth;
    xPolyDataPtr mesh = MakePolyData();

    explicit ScannedImplants(double noise, const teeth::ToothPose& turned = {},
                             const std::vector<int>& teeth = {36, 46}, int triangles = 200'000) {
        phantom::HeadOptions patient;
        patient.implants = teeth;
        const phantom::Head head(patient);
        phantom::ScanOptions options;
        // The first tooth decides for all, so they must belong to one jaw: 36 and 46 give the
        // lower, 16 would give the upper.
        options.jaw = teeth.front() < 30 ? phantom::Jaw::Upper : phantom::Jaw::Lower;
        options.noise = noise;
        options.triangles = triangles;
        const phantom::Mesh scan = head.Scan(options);
        vtkNew<vtkPoints> points;
        for (const auto& p : scan.points) points->InsertNextPoint(turned(ml::vec3d(p.data())).data());
        vtkNew<vtkCellArray> polys;
        for (const auto& t : scan.triangles) polys->InsertNextCell({t[0], t[1], t[2]});
        mesh->SetPoints(points);
        mesh->SetPolys(polys);
        for (const phantom::ImplantTruth& implant : head.Truth().implants) {
            const ml::vec3d x(implant.flat.data()), z(implant.axis.data());
            // The y axis is z × x, which makes the frame right-handed.
            truth[implant.fdi] = turned * teeth::ToothPose{x, cross(z, x), z, ml::vec3d(implant.platform.data())};
        }
    }
    /// What is left without what lies in a part of the scan body's frame.
    xPolyDataPtr Without(int tooth, const std::function<bool(const ml::vec3d&)>& hidden) const {
        // `hidden` is asked in the implant's frame, and only about the first corner of each
        // triangle, so the border of a gap is ragged by up to a triangle.
        const teeth::ToothPose back = truth.at(tooth).Inverse();
        vtkNew<vtkCellArray> kept;
        for (const ml::triangle_ids& t : mesh->Triangles())
            if (!hidden(back(ml::vec3d(mesh->Points()[t[0]])))) kept->InsertNextCell({t[0], t[1], t[2]});
        xPolyDataPtr rest = MakePolyData();
        // The points are shared with `mesh`, not copied; moving them would move both. Those that
        // no triangle uses any more stay as well.
        rest->SetPoints(mesh->GetPoints());
        rest->SetPolys(kept);
        return rest;
    }
    /// A place on the scan body, `out` of its axis and `up` from the platform.
    ml::vec3d On(int tooth, const ml::vec3d& place) const { return truth.at(tooth)(place); }
};

inline std::shared_ptr<xPolyData> GenericScanBody(std::size_t library = 0) {
    // A copy of the library's first leaf, so the meshes are loaded into this entry. The path is
    // relative, so the test has to run where `Resources` lies.
    xImplantLibraryEntry entry =
        *xImplantsDatabase({"Resources/cad_implant_libraries"}).GetImplantLibraries()[library].Leaves().front();
    (void)entry.LoadMeshes();
    return entry.Mesh(ImplantPart::Marker);
}
