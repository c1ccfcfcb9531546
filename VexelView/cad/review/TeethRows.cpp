/*
 * Derives curves along the dental arch from the tooth meshes of each reconstruction in the
 * document. Each half of the 32 tooth places is walked on its own: the centers of the teeth found
 * there are joined in order, sampled as a spline and paired with an up direction computed from the
 * same centers.
 */
#include "VexelView/cad/review/TeethRows.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

using ml::vec3d;

namespace {

/// Its crown, or what else stands for it.
const xMeshLabel* FindTooth(const xReconstruction& workflow, int tooth) {
    // The first role with a non-empty mesh holds the place until a crown turns up, and nothing but
    // another crown replaces a crown.
    const xMeshLabel* found = nullptr;
    for (const Role& role : workflow.GetTable().GetRoles())
        if (const xMeshLabel* const object = workflow.Find({role, tooth});
            object && object->GetMesh()->HasPointsPolys() && (!found || role.type == TCADObjectType::Crown))
            found = object;
    return found;
}

/// Across the arch, as the head stands. Two teeth don't tell.
vec3d UpOf(const std::vector<vec3d>& middles) {
    vec3d up;
    // Triangles fan out from the first middle, and each adds a normal as long as twice its area,
    // so nearly straight rows stay below 1 and fall back to z.
    for (std::size_t i = 2; i < middles.size(); ++i) up += cross(middles[i - 1] - middles[0], middles[i] - middles[0]);
    if (ml::length(up) < 1) return {0, 0, 1};
    return up.z < 0 ? -normalized(up) : normalized(up);
}

}  // namespace

std::vector<xSectionalViewPlaneWidget::Row> FindTeethRows() {
    constexpr double Step = 0.1;  // mm
    std::vector<xSectionalViewPlaneWidget::Row> rows;
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const workflow = dynamic_cast<const xReconstruction*>(known.get());
        for (const int first : {0, 16}) {
            std::vector<vec3d> middles;
            double length = 0;
            for (int place = first; workflow && place < first + 16; ++place) {
                const xMeshLabel* const tooth = FindTooth(*workflow, teeth::NumberOf(place));
                if (!tooth) continue;
                vec3d middle;
                tooth->GetCenter(middle.data(), true);
                if (!middles.empty()) length += ml::distance(middle, middles.back());
                middles.push_back(middle);
            }
            // A lone tooth has length 0 and gives no row, nor does a failed cast.
            if (length < 1) continue;
            auto& row = rows.emplace_back();
            row.up = UpOf(middles);
            // A row of 50 mm asks for about 500 samples.
            row.places =
                xMeshLibrary::SampleSpline(middles, static_cast<int>(length / Step), false, SplineCardinal, true);
        }
    }
    return rows;
}
