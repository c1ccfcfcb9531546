/*
 * Appends the data arrays of one attribute set to those of another, either whole or as chosen
 * tuples of each. The two array functions check and size the output through prepare and then copy.
 * The two set functions go through join_all, which pairs up the arrays and keeps a joined one only
 * when the array function returns true. An array whose partner is missing, or differs in type or
 * component count, is therefore absent from the result.
 */
#include <vtkDataArray.h>
#include <vtkDataSetAttributes.h>
#include <vtkSmartPointer.h>

#include <set>

#include "VexelCAD/library/remesh/point_union.h"

namespace ml::vtk::array {
namespace {

// Nothing is changed in `out` when this returns false. The component count is set before the tuple
// count, because the storage depends on both.
bool prepare(vtkDataArray* first, vtkDataArray* second, vtkDataArray* out, vtkIdType count) {
    if (first->GetDataType() != second->GetDataType() || out->GetDataType() != first->GetDataType() ||
        first->GetNumberOfComponents() != second->GetNumberOfComponents())
        return false;
    out->SetName(first->GetName());
    out->SetNumberOfComponents(first->GetNumberOfComponents());
    out->SetNumberOfTuples(count);
    return true;
}

/// join(a, b, out) joins two arrays.
template <class Join>
void join_all(vtkDataSetAttributes* first, vtkDataSetAttributes* second, vtkDataSetAttributes* out, Join&& join) {
    std::set<vtkDataArray*> done;
    const auto add = [&](vtkDataArray* a, vtkDataArray* b, int role) {
        // An array that is active in a role is met again by name in the second loop; the set keeps
        // it from being joined twice.
        if (!a || !done.insert(a).second || !b) return;
        // CreateDataArray hands over one reference, and Take adopts it without adding another.
        const auto both = vtkSmartPointer<vtkDataArray>::Take(vtkDataArray::CreateDataArray(a->GetDataType()));
        if (!join(a, b, both.Get())) return;
        // The output holds its own reference, and an array of the same name that it had before is
        // replaced.
        const int place = out->AddArray(both);
        if (role >= 0) out->SetActiveAttribute(place, role);
    };
    // Roles come first, so that a joined array is made active in the role its sources had.
    for (const int role :
         {vtkDataSetAttributes::NORMALS, vtkDataSetAttributes::SCALARS, vtkDataSetAttributes::TCOORDS,
          vtkDataSetAttributes::VECTORS, vtkDataSetAttributes::TENSORS, vtkDataSetAttributes::GLOBALIDS})
        add(first->GetAttribute(role), second->GetAttribute(role), role);
    for (int i = 0; i < first->GetNumberOfArrays(); ++i)
        if (vtkDataArray* const a = first->GetArray(i); a && a->GetName()) add(a, second->GetArray(a->GetName()), -1);
}

}  // namespace

bool concat(vtkDataArray* first, vtkDataArray* second, vtkDataArray* out) {
    const vtkIdType own = first->GetNumberOfTuples(), more = second->GetNumberOfTuples();
    if (!prepare(first, second, out, own + more)) return false;
    out->InsertTuples(0, own, 0, first);
    out->InsertTuples(own, more, 0, second);
    return true;
}

bool subset_concat(vtkDataArray* first, vtkDataArray* second, std::span<const int> ids1, std::span<const int> ids2,
                   vtkDataArray* out) {
    if (!prepare(first, second, out, static_cast<vtkIdType>(ids1.size() + ids2.size()))) return false;
    vtkIdType place = 0;
    // Ids may repeat and come in any order: {4, 0} and {2} give tuples 4 and 0 of the first, then
    // 2 of the second.
    for (const int id : ids1) out->SetTuple(place++, id, first);
    for (const int id : ids2) out->SetTuple(place++, id, second);
    return true;
}

void concat(vtkDataSetAttributes* first, vtkDataSetAttributes* second, vtkDataSetAttributes* out) {
    join_all(first, second, out, [](auto* a, auto* b, auto* both) { return concat(a, b, both); });
}

void subset_concat(vtkDataSetAttributes* first, vtkDataSetAttributes* second, std::span<const int> ids1,
                   std::span<const int> ids2, vtkDataSetAttributes* out) {
    join_all(first, second, out, [&](auto* a, auto* b, auto* both) { return subset_concat(a, b, ids1, ids2, both); });
}

}  // namespace ml::vtk::array
