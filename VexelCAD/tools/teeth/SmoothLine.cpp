/*
 * Two places give just these two points; more give a spline sampled eight times per place, with
 * the last place itself added as its end.
 */
#include "VexelCAD/tools/teeth/SmoothLine.h"

#include "VexelCAD/library/curves/splines/SampleSpline.h"

std::vector<ml::vec3f> SmoothLine(const std::vector<ml::vec3d>& places) {
    std::vector<ml::vec3f> line;
    if (places.size() > 2) {
        const int count = 8 * static_cast<int>(places.size());
        for (const ml::vec3d& p : xMeshLibrary::SampleSpline(places, count, false, SplineCardinal, true))
            line.emplace_back(p);
    } else {
        line.emplace_back(places.front());
    }
    line.emplace_back(places.back());
    return line;
}
