#pragma once

#include <map>
#include <numbers>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "testing/phantom/head.h"

/// The lower jaw with implants in known places, scanned with their scan bodies.
struct ScannedImplants {
    std::map<int, teeth::ToothPose> truth;
    xPolyDataPtr mesh = MakePolyData();

    explicit ScannedImplants(double noise, const teeth::ToothPose& turned = {}, int triangles = 200'000) {
        phantom::HeadOptions patient;
        patient.implants = {36, 46};
        const phantom::Head head(patient);
        phantom::ScanOptions options;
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
            truth[implant.fdi] = turned * teeth::ToothPose{x, cross(z, x), z, ml::vec3d(implant.platform.data())};
        }
    }
    /// A place on the scan body, `out` of its axis and `up` from the platform.
    ml::vec3d On(int tooth, const ml::vec3d& place) const { return truth.at(tooth)(place); }
};

inline std::shared_ptr<xPolyData> GenericScanBody(std::size_t library = 0) {
    xImplantLibraryEntry entry =
        *xImplantsDatabase({"Resources/cad_implant_libraries"}).GetImplantLibraries()[library].Leaves().front();
    (void)entry.LoadMeshes();
    return entry.Mesh(ImplantPart::Marker);
}
