#pragma once

#include <cmath>
#include <polyclipping/clipper.hpp>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// Curves as polygons on a grid of `scale` steps a unit, seen along z.
namespace ml::clipper {

inline ClipperLib::Path to_path(std::span<const vec3f> curve, double scale) {
    ClipperLib::Path path;
    path.reserve(curve.size());
    for (const vec3f& p : curve) path.emplace_back(std::llround(p.x * scale), std::llround(p.y * scale));
    return path;
}

inline std::vector<vec3f> from_path(const ClipperLib::Path& path, double scale, float z) {
    std::vector<vec3f> curve;
    curve.reserve(path.size());
    for (const auto& p : path)
        curve.emplace_back(static_cast<float>(static_cast<double>(p.X) / scale),
                           static_cast<float>(static_cast<double>(p.Y) / scale), z);
    return curve;
}

/// The first path with any points; an empty one when there is none.
inline ClipperLib::Path first_of(const ClipperLib::Paths& paths) {
    for (const auto& path : paths)
        if (!path.empty()) return path;
    return {};
}

}  // namespace ml::clipper
