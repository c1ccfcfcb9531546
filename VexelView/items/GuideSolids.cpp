/*
 * Builds the bodies that a guide or a printed model needs around an axis, as prisms of round or
 * flattened section between two heights. Guide and ModelTool turn library sizes into calls of
 * Round, and Pieces appends the closed prisms to one mesh without joining them. Where the library
 * brings its own mesh, Thicker widens that instead.
 */
#include "VexelView/items/GuideSolids.h"

#include <cmath>

#include "VexelView/items/CatalogueRecords.h"
#include "VexelView/items/Shapes.h"

using ml::vec3d;

namespace {

/// Closed pieces, gathered into one mesh.
class Pieces {
public:
    /// A prism between two heights. `cut`: how far from the centre it is flattened, on one side, or when negative on
    /// both; 0 leaves it round.
    void Round(double radius, double low, double high, double cut = 0, double turn = 0) {
        // Limits for y before the turn. With radius 2, a cut of 1.5 gives y from -2 to 1.5, one
        // flat; -1.5 gives -1.5 to 1.5, two flats.
        const double above = cut == 0 ? radius : std::abs(cut), below = cut < 0 ? cut : -radius;
        Prism(low, high, turn,
              [=](double a) { return vec3d(radius * std::cos(a), std::clamp(radius * std::sin(a), below, above), 0); });
    }
    ItemMeshPtr Mesh() const {
        return m_triangles.empty() ? nullptr : std::make_shared<const ItemMesh>(m_points, m_triangles);
    }

private:
    void Prism(double low, double high, double turn, const RingBody::Corner& profile) {
        // A size of 0 leaves no height and so no piece; when nothing was added, Mesh returns null.
        if (high <= low) return;
        const double c = std::cos(turn * M_PI / 180), s = std::sin(turn * M_PI / 180);
        RingBody body(96);
        for (const double z : {low, high}) {
            body.Ring([&](double a) {
                const vec3d p = profile(a);
                return vec3d(c * p.x - s * p.y, s * p.x + c * p.y, z);
            });
        }
        const ItemMeshPtr piece = body.Capped();
        // A piece counts its points from 0, so its triangles are moved on by the number already
        // here, which must be read before the new points are added.
        const long long first = (long long)(m_points.size());
        m_points.insert(m_points.end(), piece->Points().begin(), piece->Points().end());
        for (const auto& [p, q, r] : piece->Triangles()) m_triangles.push_back({first + p, first + q, first + r});
    }

    std::vector<ml::vec3f> m_points;
    std::vector<ml::triangle_ids> m_triangles;
};

/// Flats keep their distance from what they guide.
double WithTolerance(double cut, double tolerance) {
    // With a tolerance of 0.12 a single flat goes from 1.5 to 1.62. Two flats go from -1.5 to
    // -1.56, which widens 3 to 3.12. 0 stays 0, as it means round.
    return cut == 0 ? 0 : cut < 0 ? cut - tolerance / 2 : cut + tolerance;
}

}  // namespace

/// A body that is thicker by as much as what holds it needs.
static ItemMeshPtr Thicker(const ItemMesh& mesh, double tolerance, double raised = 0) {
    const ml::vec3f centre = mesh.Bounds().center(), size = mesh.Bounds().max - mesh.Bounds().min;
    // The wider side grows by the tolerance, the other in proportion: 6 by 4 with 0.12 gets scale
    // 1.02 and becomes 6.12 by 4.08. Height isn't scaled.
    const float width = std::max(size.x, size.y), scale = width > 0 ? float(width + tolerance) / width : 1;
    std::vector<ml::vec3f> points(mesh.Points().begin(), mesh.Points().end());
    for (ml::vec3f& p : points) {
        p.x = centre.x + (p.x - centre.x) * scale;
        p.y = centre.y + (p.y - centre.y) * scale;
        p.z += float(raised);
    }
    return std::make_shared<ItemMesh>(points, std::vector(mesh.Triangles().begin(), mesh.Triangles().end()));
}

ItemMeshPtr solids::Guide(const TSleeveInfo& sleeve, const GuideShape& shape, GuidePart part) {
    Pieces pieces;
    // A distance of 9, a sleeve of 5 and a lip of 1 give seat 9, top 14 and lip 13.
    const double seat = sleeve.distanceFromImplant, top = seat + sleeve.lSleeve, lip = top - sleeve.lLip;
    const double radius = sleeve.dExternal / 2, gap = shape.Tolerance / 2;
    const bool both = part == GuidePart::Whole || part == GuidePart::Extrusion;
    if (both && sleeve.negativeMesh) return Thicker(*sleeve.negativeMesh, shape.Tolerance, shape.IsPin ? 0 : seat);
    if (both || part == GuidePart::Collar) {
        // The seat of the sleeve's flange. It is round for those with corners too: a drill makes it.
        const double flange = std::abs(double(sleeve.dHexagon)) / 2;
        pieces.Round(std::max(radius, flange) + gap, lip, shape.Height);
    }
    // The body ends 0.05 inside the collar, so the two overlap instead of meeting in one plane.
    if (both || part == GuidePart::Body) {
        // For implants it reaches 5 mm further, so that nothing stays where the drill goes.
        pieces.Round(radius + gap, shape.IsPin ? 0 : -5, lip + 0.05, WithTolerance(sleeve.lCut, shape.Tolerance),
                     sleeve.rotationAll + sleeve.rotationCut);
    }
    if (part == GuidePart::Whole || part == GuidePart::Support) pieces.Round(shape.SupportDiameter / 2, seat, top);
    return pieces.Mesh();
}

ItemMeshPtr solids::ModelTool(const TModelInfo& model, double tolerance, bool isPin, ModelPart part) {
    if (model.mesh) return Thicker(*model.mesh, tolerance);
    Pieces pieces;
    const auto wanted = [&](ModelPart one) { return part == ModelPart::Whole || part == one; };
    const double r1 = model.d1 / 2, r2 = model.d2 / 2, gap = tolerance / 2, cut = model.cutSize;
    if (wanted(ModelPart::TopExtrusion)) pieces.Round(model.supportR / 2, 0, model.supportLength);
    if (wanted(ModelPart::Analog)) {
        pieces.Round(r1, -model.l1, 0);
        // Without this test a second length of 0 would still leave a disc of 0.03, the overlap
        // with the piece above.
        if (model.l2 > 0) pieces.Round(r2, -model.l1 - model.l2, -model.l1 + 0.03, cut, model.rotationCut);
    }
    if (wanted(ModelPart::AnalogExtrusion)) {
        const double sides = cut == 0 ? 0 : cut < 0 ? cut - gap : cut + gap;
        // The next piece runs all the way up, so when both are round and equally wide this one
        // would add nothing.
        if (cut != 0 || r1 != r2) pieces.Round(r1 + gap, -model.l1, model.supportLength);
        pieces.Round(r2 + gap, -model.l1 - model.l2, model.supportLength, sides, model.rotationCut);
    }
    if (wanted(ModelPart::BottomExtrusion)) {
        pieces.Round(model.bottomExtrusionR / 2 + (isPin ? gap : 0), -model.baseLength, 0);
    }
    return pieces.Mesh();
}
