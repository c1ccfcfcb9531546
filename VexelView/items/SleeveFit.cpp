// How near a sleeve may stand, and which drill fits.
#include <QStringList>
#include <algorithm>
#include <unordered_map>

#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/views/ViewPlane.h"
#include "plan/Kinds.h"

using namespace views;

namespace {

/// A place as the sleeve sees it: beside the axis, and above the implant's top.
struct Place {
    // In millimetres; X and Y are measured across the axis, with the implant's top as the origin.
    double X, Y, Height;
};

double FromAxis(const Place& a, const Place& b) {
    // Distance of the axis from the edge a-b seen along the axis, so heights play no part. `t` is
    // the foot of the perpendicular, held within the edge: from (3, -4) to (3, 4) it is 0.5 and
    // the distance 3. Two equal points give t = 0.
    const double x = b.X - a.X, y = b.Y - a.Y, length = x * x + y * y;
    const double t = length > 0 ? std::clamp(-(a.X * x + a.Y * y) / length, 0., 1.) : 0;
    return std::hypot(a.X + t * x, a.Y + t * y);
}

/// Whether a triangle reaches into a cylinder around the axis.
bool Reaches(const std::array<Place, 3>& corners, double radius, double height) {
    // Heights are compared first, as that is cheap and rules out what lies wholly below the
    // implant's top or above the cylinder.
    const auto [low, high] = std::minmax({corners[0].Height, corners[1].Height, corners[2].Height});
    if (high < 0 || low > height) return false;
    int turns = 0;
    for (int i = 0; i < 3; ++i) {
        const Place &a = corners[i], &b = corners[(i + 1) % 3];
        if (FromAxis(a, b) <= radius) return true;
        // Notes on which side of each edge the axis lies. A large triangle can surround the axis
        // with all its edges farther off than the radius; then the three signs agree.
        turns += a.X * b.Y > a.Y * b.X ? 1 : -1;
    }
    return std::abs(turns) == 3;  // the axis passes through it
}

/// Which of the places hang together.
class Pieces {
public:
    // Returns the representative of a piece; an id not met before becomes a piece of its own. Each
    // step also points the id straight at the result, which keeps later calls short. Parents are
    // themselves keys, so the recursion inserts nothing and `found` stays valid.
    int Of(int id) {
        const auto [found, fresh] = m_parent.try_emplace(id, id);
        return found->second == id ? id : found->second = Of(found->second);
    }
    void Join(int a, int b) { m_parent[Of(a)] = Of(b); }

private:
    std::unordered_map<int, int> m_parent;
};

}  // namespace

double TPin::CalculateMinimalSleeveDistance() const {
    // Returns how far above the implant's top the scan reaches in the sleeve's way, in
    // millimetres. -1 means that nothing could be measured or met, so callers must test the sign
    // before they use it as a length.
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(Host().Items3D());
    const TSurface* const scan = plan ? plan->FindSleeveIntersectionObject() : nullptr;
    if (!Body || !scan || !scan->GetPolyObjectVTK()) return -1;
    // The drill is chosen before a new implant shows its sleeve.
    const std::unique_ptr<TPolyObjectVTK> hidden = m_sleeve ? nullptr : MakeSleeve();
    const TPolyObjectVTK* const own = m_sleeve ? m_sleeve.get() : hidden.get();
    if (!own) return -1;
    const TPolyObjectVTK& surface = *scan->GetPolyObjectVTK();
    const ml::box3f& sleeve = own->Mesh().Bounds();
    const double radius = std::max(sleeve.max.x - sleeve.min.x, sleeve.max.y - sleeve.min.y) / 2;
    // The cylinder is 13 times as high as the sleeve: one of 4 mm looks 52 mm up. `mm` turns plan
    // units into millimetres, so dividing by it goes back.
    const double height = 13 * own->Mesh().Height(), mm = 1 / UnitsPerMm();

    // The cylinder's box in the scan's own coordinates.
    const VolumePoint top = GetTopOfImplantPoint();
    const auto inScan = [&](const VolumePoint& point) {
        const VolumeVector local = surface.Pose().ToLocal(point - surface.Pose().Position) * (1 / surface.UnitsPerMm());
        return ml::vec3f{float(local.v[0]), float(local.v[1]), float(local.v[2])};
    };
    const ml::vec3f first = inScan(top), last = inScan(top + Pose().Axis * (height / mm));
    ml::box3f box;
    for (int i = 0; i < 3; ++i) {
        // Widened by the radius on all sides, the box holds the cylinder however the axis is
        // tilted. It is a coarse choice for the tree; Reaches decides.
        box.min[i] = std::min(first[i], last[i]) - float(radius);
        box.max[i] = std::max(first[i], last[i]) + float(radius);
    }
    const auto points = surface.Mesh().Points();
    const auto place = [&](int id) {
        const VolumeVector way = surface.At({points[id].x, points[id].y, points[id].z}) - top;
        return Place{Dot(way, Pose().Up) * mm, Dot(way, Pose().Third()) * mm, Dot(way, Pose().Axis) * mm};
    };

    Pieces pieces;
    std::unordered_map<int, Place> reached;
    for (const int id : surface.Mesh().Tree().overlapping(box)) {
        const ml::triangle_ids& corners = surface.Mesh().Triangles()[id];
        const std::array<Place, 3> places{place(corners[0]), place(corners[1]), place(corners[2])};
        if (!Reaches(places, radius, height)) continue;
        for (int i = 0; i < 3; ++i) {
            reached[corners[i]] = places[i];
            // Triangles hang together through shared point ids. Those outside the cylinder aren't
            // joined, so parts of the scan that meet just out there count as separate pieces.
            pieces.Join(corners[i], corners[0]);
        }
    }
    // Only the nearest piece counts: the sleeve's way may also meet the other jaw.
    const auto away = [](const Place& p) { return std::hypot(p.X, p.Y, p.Height); };
    const auto nearest = std::ranges::min_element(
        reached, [&](const auto& a, const auto& b) { return away(a.second) < away(b.second); });
    if (nearest == reached.end()) return -1;
    const int piece = pieces.Of(nearest->first);
    // Starts at 0, so a piece that lies below the implant's top gives 0 and isn't mistaken for -1.
    double highest = 0;
    for (const auto& [id, at] : reached)
        if (pieces.Of(id) == piece) highest = std::max(highest, at.Height);
    return highest;
}

// Drills.

std::vector<double> TImplant::DrillLengths() const {
    std::vector<double> lengths;
    if (!SleeveInfo().HasSizes()) return lengths;  // where the drill stops isn't known
    // Empty or unreadable parts become 0 and are dropped: "16;;x;20" gives 16 and 20. The order of
    // the text is kept, and SetDrillLengthAutomatically relies on it.
    for (const QString& text : QString::fromStdString(SleeveInfo().drillSizes).split(';')) {
        if (const double mm = text.toDouble(); mm > 0) lengths.push_back(mm);
    }
    return lengths;
}

void TImplant::SetSleeveParameters(const TSleeveInfo& info) {
    // Must come first, as DrillLengths reads the sleeve through SleeveInfo().
    TPin::SetSleeveParameters(info);
    m_implant.DrillLength = 0;
    const std::vector<double> drills = DrillLengths();
    // A single drill is settled here, as the automatic choice does nothing for fewer than two.
    // Without drills the length stays 0 and the sleeve keeps its own distance.
    if (!drills.empty()) SetDrillLength(drills.front());
    SetDrillLengthAutomatically();
}

double TImplant::ShortestDrill() const {
    const TSleeveInfo& sleeve = SleeveInfo();
    const double height = Body ? Body->Mesh().Height() : Length();
    // The drill length at which the sleeve would stand at distance 0. A height of 10, a connector
    // of 0.5, a sleeve of 5 and a reduction of 1 give 15.5.
    return height - m_implant.Info.connectorHeight + double(sleeve.lSleeve) + double(sleeve.reductionSystemSize);
}

void TImplant::SetDrillLength(double mm) {
    m_implant.DrillLength = mm;
    // What the drill has beyond the shortest is the sleeve's distance: 20 with a shortest of 15.5
    // gives 4.5. This has to be set before SetPose. A length of 0 leaves the distance alone.
    if (mm != 0) m_plan.Sleeve.distanceFromImplant = float(mm - ShortestDrill());
    SetModified(true);
    SetPose(Pose());  // places the sleeve
    Host().SetIsSceneChanged();
}

void TImplant::SetDrillLengthAutomatically() {
    const std::vector<double> drills = DrillLengths();
    if (drills.size() < 2) return;
    const double clear = CalculateMinimalSleeveDistance();
    // Nothing was measured, so there is no height to clear and the first drill will do.
    if (clear < 0) return SetDrillLength(drills.front());
    // Takes the first drill that clears the scan, which is the shortest if the list ascends. With
    // a shortest of 15.5 and 3 to clear, it must exceed 18.5: of 16, 18, 20 and 22 that is 20. If
    // none does, the last one is used.
    const auto fits = std::ranges::find_if(drills, [&](double mm) { return mm > ShortestDrill() + clear; });
    SetDrillLength(fits == drills.end() ? drills.back() : *fits);
}

bool TImplant::SleeveHits(const TSurface& scan) const {
    const bool jaw = plan::Has(scan.GetName(), plan::Denture);
    // With a choice of drills, the present one is too short when the sleeve would stand lower than
    // the scan reaches: 15.5 + 5 is more than 20.
    if (DrillLengths().size() >= 2 && ShortestDrill() + CalculateMinimalSleeveDistance() > m_implant.DrillLength)
        return true;
    // The scans of a prosthesis lie in the sleeve's way; what counts is how deep it stands in them.
    return jaw ? CalculateMinimalSleeveDistance() > double(SleeveInfo().distanceFromImplant) : TPin::SleeveHits(scan);
}
