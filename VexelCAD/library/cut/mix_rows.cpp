/*
 * Builds the attribute rows of a mesh whose points are partly taken over and partly mixed from up
 * to three old ones. A first pass copies a whole row for each point, a new one borrowing that of
 * its nearest source, so texts and ids are finished after it. A second pass overwrites the new
 * rows of the other numeric arrays with mixed values, and so has to come last.
 */
#include "VexelCAD/library/cut/mix_rows.h"

#include <vtkDataSetAttributes.h>
#include <vtkSetGet.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::vtk::array {
namespace {

// The weight of a is what u and v leave over: u = 0.3 and v = 0.1 give it 0.6, so a wins. Ties go
// to a, then to b.
int Nearest(const csg::mixed_point& p) {
    const double first = 1 - p.u - p.v;
    return first >= p.u && first >= p.v ? p.a : p.u >= p.v ? p.b : p.c;
}

template <class T>
void Mix(const T* source, T* target, int components, std::span<const csg::mixed_point> fresh) {
    alg::parallel_for(static_cast<long>(fresh.size()), [&](long i) {
        const csg::mixed_point& p = fresh[i];
        const T *a = source + static_cast<long>(p.a) * components, *b = source + static_cast<long>(p.b) * components,
                *c = source + static_cast<long>(p.c) * components;
        for (int k = 0; k < components; ++k) {
            const double start = static_cast<double>(a[k]);
            // The differences are taken in double, since b - a would wrap round in an unsigned
            // type. From 10 to 5 at u = 0.5 this gives 7.5, stored as 7 in a whole-number array.
            target[i * components + k] = static_cast<T>(start + p.u * (static_cast<double>(b[k]) - start) +
                                                        p.v * (static_cast<double>(c[k]) - start));
        }
    });
}

}  // namespace

void mix_rows(vtkDataSetAttributes* from, std::span<const int> kept, std::span<const csg::mixed_point> fresh,
              vtkDataSetAttributes* to) {
    buffer<int> rows(kept.size() + fresh.size());
    alg::parallel_copy(kept.data(), static_cast<long>(kept.size()), rows.data());
    for (std::size_t i = 0; i < fresh.size(); ++i) rows[kept.size() + i] = Nearest(fresh[i]);
    subset(from, rows, to);
    for (int i = 0; i < from->GetNumberOfArrays(); ++i) {
        vtkDataArray* const source = vtkArrayDownCast<vtkDataArray>(from->GetAbstractArray(i));
        vtkDataArray* const target = vtkArrayDownCast<vtkDataArray>(to->GetAbstractArray(i));
        if (!source || !target || source->GetNumberOfTuples() == 0 || source->GetDataType() == VTK_ID_TYPE) continue;
        const int components = source->GetNumberOfComponents();
        void* const begin = source->GetVoidPointer(0);
        // The pointer is asked for by value, not by row: 100 kept rows of 3 components put the
        // first mixed value at 300.
        void* const end = target->GetVoidPointer(static_cast<vtkIdType>(kept.size()) * components);
        switch (source->GetDataType()) {
            vtkTemplateMacro(Mix(static_cast<const VTK_TT*>(begin), static_cast<VTK_TT*>(end), components, fresh));
        }
    }
}

}  // namespace ml::vtk::array
