/*
 * Measures how far the points of a surface lie from the scan and shows that as colours. Without a
 * scan, the values and the colour table are passed on empty.
 */
#include "VexelView/cad/workflows/FillingColors.h"

#include <vtkColorTransferFunction.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/parallel.h"

void ShowFillings(xMeshLabel& surface, const xMeshLabel* scan, float offset) {
    std::vector<float> distances;
    vtkNew<vtkColorTransferFunction> colors;
    if (scan) {
        const auto tree = scan->GetMesh()->polygon_tree();
        const auto points = surface.GetMesh()->Points();
        distances.resize(points.size());
        // The list has its full size already and each turn writes its own element, so no lock is
        // needed. The tree gives squared distances, hence the root.
        ml::alg::parallel_for(static_cast<long>(points.size()),
                              [&](long i) { distances[i] = std::sqrt(tree->closest(points[i]).distance2); });
        // Colours between the two points are mixed: with an offset of 0.1, a distance of 0.55 lies
        // halfway. Beyond 1 it stays red.
        colors->AddRGBPoint(offset, 0, 0.7, 0.2);
        colors->AddRGBPoint(1, 0.9, 0, 0);
    }
    surface.ShowValues(distances, colors);
    xDocument::GetDocumentState()->SceneRepaint();
}
