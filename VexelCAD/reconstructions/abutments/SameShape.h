#pragma once

#include <functional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Result.h"

/// Crowns are made for abutments as they were shaped. One that a brush has changed since wouldn't fit: refuses unless
/// all points of `shape` lie on `surface`, but for those that `mayDiffer`. Either may be null.
Status NeedSameShape(int tooth, xPolyData* shape, xPolyData* surface,
                     const std::function<bool(const ml::vec3f& p)>& mayDiffer = {});
