/*
 * Checks point by point that a shape still lies on a surface, and turns a mismatch into a message
 * for the user.
 */
#include "VexelCAD/reconstructions/abutments/SameShape.h"

#include <QObject>
#include <algorithm>

#include "VexelCAD/library/teeth/ToothText.h"

Status NeedSameShape(int tooth, xPolyData* shape, xPolyData* surface,
                     const std::function<bool(const ml::vec3f& p)>& mayDiffer) {
    constexpr float Same = 0.01f;  // mm
    const auto isThere = [&, tree = surface ? surface->polygon_tree() : nullptr](const ml::vec3f& p) {
        return tree->closest(p, Same * Same) || (mayDiffer && mayDiffer(p));
    };
    // The null checks come first, as isThere uses the surface's tree without asking. A missing
    // mesh is refused like a changed one.
    if (shape && surface && std::ranges::all_of(shape->Points(), isThere)) return {};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("Tooth %1: the abutment was changed after it was made, and its crown wouldn't fit. "
                            "Undo that, or shape it in the step before.")
                    .arg(ToothText(tooth))
                    .toStdString());
}
