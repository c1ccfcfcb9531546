/*
 * Finds where the wall that a crown needs around its inside would come through the wax, and unites
 * the crown with that wall there. CoverSeats first measures all crowned teeth with FindBare and
 * only collects walls, then asks one question for all of them, and only then changes crowns. A
 * refusal or a failed measurement therefore leaves the design as it was.
 */
#include "VexelCAD/reconstructions/waxups/CoverSeats.h"

#include <QStringList>

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"

using namespace CrownWorkflow;

namespace {

/// By how much comes through the wax what has such a wall around it.
float FindBare(xPolyData* wax, xPolyData* wall, const ml::vec3f& up, float thickness, bool isAbove) {
    // Heights count from the middle of the wall's border along `up`; what lies lower than Foot is
    // not judged, as the crown is led down to its margin there.
    constexpr float Foot = 0.7f;
    constexpr double Far = 25;
    const abutments::Frame frame(abutments::Middle(crowns::BorderOf(wall)), up);
    const auto surface = wax->polygon_tree();
    float most = 0;
    for (const ml::vec3f& p : wall->Points()) {
        const ml::vec3d place = frame.In(p);
        // The distance to the wax has no sign, so a point deep inside the wax gets a high value
        // too; the rays below tell the two apart. With a thickness of 0.6, a point 1.0 away gives
        // 0.4.
        const float bare = place.z > Foot ? std::sqrt(surface->closest(p).distance2) - thickness : 0;
        if (bare <= most) continue;
        const ml::vec3d from(p), aside = frame.x * place.x + frame.y * place.y;
        // The ray's direction is Far long, so the range 0 to 1 reaches 25 mm.
        const auto isCovered = [&](const ml::vec3d& way) { return bool(surface->first_hit({from, way * Far}, 0, 1)); };
        // Within 1 mm of the axis no side is outward; the zero vector then leaves only the look
        // upwards.
        const ml::vec3d out = length(aside) > 1 ? ml::normalized(aside) : ml::vec3d();
        // Under wax that ends above the margin nothing is beside the place, and the crown is led down around it.
        if (!isCovered(frame.z) || (length(out) > 0 && !isCovered(out) && (!isAbove || isCovered(-out)))) most = bare;
    }
    return most;
}

}  // namespace

Result<std::vector<int>> CoverSeats(CrownDesign& design, const SeatCover& how, Job& job) {
    constexpr float Spare = 0.1f, Seen = 0.3f;
    std::map<int, xPolyDataPtr> walls;
    std::vector<int> grown;
    QStringList changed;
    for (const int tooth : design.Crowned()) {
        const float thickness = design.BottomOf(tooth).MinimalThickness + Spare;
        auto wall = crowns::MakeMinimalThickness(design.Mesh(Bottom, tooth), design.DirectionOf(tooth), thickness, job);
        if (!wall) return OfTooth(tooth, wall.error());
        const float bare =
            FindBare(design.Mesh(Crown, tooth), wall->get(), design.DirectionOf(tooth), thickness, how.waxEndsAbove);
        if (bare > Seen) changed << ToothText(tooth);
        // With bare = 0.2 the crown grows without a question, unless sparesLittle holds for the
        // tooth; with 0.4 it grows in any case, once the user agrees.
        if (bare > Seen || (bare > 0 && !(how.sparesLittle && how.sparesLittle(tooth))))
            walls[tooth] = std::move(*wall);
    }
    if (!changed.isEmpty())
        if (Status agreed = design.Confirm(QObject::tr(how.question).arg(changed.join(", ")).toStdString()); !agreed)
            return tl::unexpected(agreed.error());
    for (const auto& [tooth, wall] : walls) {
        // The wall is an open surface, and uniting needs a closed body.
        if (Status closed = xMeshLibrary::FillAllHoles(wall.get(), {.taut = true}, job); !closed)
            return OfTooth(tooth, closed.error());
        auto wider =
            SolidChain(design.Mesh(Crown, tooth), 1, job).Unite(QObject::tr("Crown").toStdString(), wall.get()).Take();
        if (!wider) return OfTooth(tooth, wider.error());
        design.Set(Crown, tooth, std::move(*wider));
        grown.push_back(tooth);
    }
    return grown;
}
