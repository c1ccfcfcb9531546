/*
 * Splits a scan into regions and leaves out those with a negligible area, handing back the very
 * same mesh when nothing has to go.
 */
#include "VexelCAD/reconstructions/engine/WithoutScraps.h"

#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"

MeshPtr WithoutScraps(const MeshPtr& scan) {
    constexpr float Scrap = 0.01f;  // of the jaw
    if (!scan || !scan->HasPointsPolys()) return scan;
    std::vector<long long> labels(scan->Triangles().size());
    std::vector<std::pair<int, float>> regions;
    xMeshLibrary::ExtractMeshRegions(scan.get(), labels.data(), regions, nullptr);
    std::vector<int> kept;
    // Measured by the first region: beside 2000 there, 25 stays and 15 goes.
    for (const auto& [region, area] : regions)
        if (area >= Scrap * regions.front().second) kept.push_back(region);
    if (kept.size() == regions.size()) return scan;
    xPolyDataPtr clean = MakePolyData();
    xMeshLibrary::ExtractMeshRegion(scan.get(), labels.data(), kept, clean.get(), true);
    clean->ClearNormals();
    return clean;
}
