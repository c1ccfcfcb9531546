#pragma once

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::csg {

/// Moves each element to its new place and drops those whose place is -1; an element is a run of `width` values.
template <class T>
void keep_moved(buffer<T>& elements, const buffer<int>& places, long left, int width = 1) {
    buffer<T> kept(left * width);
    alg::parallel_for(static_cast<long>(places.size()), [&](long i) {
        for (int k = 0; places[i] >= 0 && k < width; ++k)
            kept[static_cast<long>(places[i]) * width + k] = elements[i * width + k];
    });
    elements.swap(kept);
}

}  // namespace ml::csg
