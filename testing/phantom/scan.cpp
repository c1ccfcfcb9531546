/*
 * Simulates the scan of a jaw as a triangle mesh. MakeScan describes gums and teeth, or the crowns
 * alone, as signed distances, has Surface mesh them, and then adds noise, holes, loose pieces and
 * colours in that order. The random draws hang on the head's seed, so the same head and options
 * repeat them. ToothSurface meshes a single tooth and also supplies the crowns.
 */
#include "testing/phantom/scan.h"

#include <tbb/parallel_for.h>

#include "testing/phantom/surface.h"

namespace phantom {
namespace {

constexpr double kRim = 9.5;  // how far a scan reaches over the crest
constexpr double kEnd = 55;   // and to the back

/// Crowns, gingiva and scan bodies of one jaw.
double Mouth(const Anatomy& head, Jaw jaw, Vec p, const Anatomy::Teeth& near) {
    // The lesser of two signed distances belongs to both solids joined together.
    return head.ToTeeth(jaw, p, near, std::min(head.Gum(jaw, p, near), head.ScanBodies(jaw, p)));
}

Mesh WithGingiva(const Anatomy& head, const ScanOptions& options) {
    const bool upper = options.jaw == Jaw::Upper;
    // The jaw is cut off flat at this height so that it becomes a closed solid. The box reaches .5
    // past the cut; for a lower jaw with opening 0 the cut is at -19.5 and the box starts at -20.
    const double base = upper ? 20.5 : -19.5 - head.Options().opening;
    Field field;
    field.low = {-40, -14, upper ? -3 : base - .5};
    field.high = {40, 66, upper ? base + .5 : 4};
    for (const ImplantTruth& implant : head.Truth().implants) {
        field.low.z = std::min(field.low.z, implant.platform[2] + implant.axis[2] * 11 - 1);
        field.high.z = std::max(field.high.z, implant.platform[2] + implant.axis[2] * 11 + 1);
    }
    field.near = [&head, &options, upper, base](Vec centre, double reach) -> Distance {
        // The teeth around the centre are looked up once and kept in the returned function, which
        // is then called for many points. It refers to the head, which must outlive it.
        return [&head, jaw = options.jaw, upper, base, near = head.Near(centre, reach + 3)](Vec p) {
            // The greater of two distances belongs to what the solids share, here the mouth on the
            // near side of the cut.
            return std::max(Mouth(head, jaw, p, near), upper ? p.z - base : base - p.z);
        };
    };
    for (const MarginTruth& margin : head.Truth().margins)
        if (const ToothShape* tooth = head.Find(margin.fdi); tooth->IsUpper() == upper)
            field.creases.push_back({margin.line, [tooth](Vec p) { return tooth->Distance(p); }});
    // An open scan loses triangles to the trimming below, so it starts with half as many again:
    // 90'000 for 60'000.
    Mesh mesh = Surface(field, options.closed ? options.triangles : static_cast<int>(options.triangles * 1.5));
    if (options.closed) return mesh;

    RemoveIf(mesh, [&](Vec p) {
        const Anatomy::Depth at = head.BelowCrest(options.jaw, p);
        // Takes away what lies too far back or too deep, and the flat cut itself. In the upper
        // jaw, points with `out` below -2 stay at any depth.
        return at.along > kEnd || (at.below > kRim && !(upper && at.out < -2)) || std::abs(p.z - base) < .3;
    });
    return mesh;
}

Mesh Crowns(const Anatomy& head, const ScanOptions& options) {
    Mesh all;
    int count = 0;
    // The count shares out the triangles. With no tooth in this jaw it is 0, but then the loop
    // below skips each tooth before dividing.
    for (const ToothShape& tooth : head.AllTeeth()) count += tooth.IsUpper() == (options.jaw == Jaw::Upper);
    for (const ToothShape& tooth : head.AllTeeth()) {
        if (tooth.IsUpper() != (options.jaw == Jaw::Upper)) continue;
        Append(all, ToothSurface(tooth, options.triangles / count, true));
    }
    return all;
}

void Colour(const Anatomy& head, Jaw jaw, Mesh& mesh) {
    // Both lists get their full length first, so that the threads only write to elements of their
    // own.
    mesh.texture.resize(mesh.points.size());
    mesh.colours.resize(mesh.points.size());
    tbb::parallel_for(std::size_t{0}, mesh.points.size(), [&](std::size_t i) {
        const Vec p{mesh.points[i][0], mesh.points[i][1], mesh.points[i][2]};
        const Anatomy::Teeth near = head.Near(p, 4);
        const double hard = head.ToTeeth(jaw, p, near, std::min(1.0, head.ScanBodies(jaw, p)));
        // On a crown `hard` is about 0 and the gum is farther off, so the difference is positive;
        // on the gum it is the other way round.
        const float u = static_cast<float>(Step(0, .2, head.Gum(jaw, p, near) - hard));
        const float v = static_cast<float>(.5 + .2 * std::sin(p.x * .9) * std::sin(p.y * .7 + p.z));
        mesh.texture[i] = {u, v};
        mesh.colours[i] = TextureColour(u, v);
    });
}

void MakeHoles(Mesh& mesh, unsigned seed, int count) {
    for (int n = 0; n < count && !mesh.points.empty(); ++n) {
        const auto& c = mesh.points[static_cast<std::size_t>(Random(seed, 900 + n) * mesh.points.size())];
        // A copy, because RemoveIf changes the points that `c` refers to.
        const Vec centre{c[0], c[1], c[2]};
        const double radius = 1 + Random(seed, 950 + n);
        RemoveIf(mesh, [&](Vec p) { return Length(p - centre) < radius; });
    }
}

void AddPieces(Mesh& mesh, unsigned seed, int count) {
    for (int n = 0; n < count; ++n) {
        const Vec centre{Mix(-20, 20, Random(seed, 700 + n)), Mix(20, 50, Random(seed, 730 + n)),
                         mesh.points[0][2] + Mix(-4, 4, Random(seed, 760 + n))};
        // The box leaves room around the ellipsoid, whose largest half-axis is 2. The mesh must
        // have a point already, since its first one sets the height.
        Field field{centre - Vec(3, 3, 3), centre + Vec(3, 3, 3), {}, {}};
        field.near = [centre](Vec, double) { return [centre](Vec p) { return Ellipsoid(p - centre, {2, 1.2, .6}); }; };
        Append(mesh, Surface(field, 200));
    }
}

void Shake(Mesh& mesh, unsigned seed, double deviation) {
    // Taken before any point moves, so that noise doesn't tilt the directions of later points.
    const std::vector<Vec> normals = Normals(mesh);
    for (std::size_t i = 0; i < mesh.points.size(); ++i) {
        const int n = static_cast<int>(i) * 2;
        // The Box-Muller formula makes a normally distributed number from two even ones, 2i and 2i
        // + 1 for point i. The 1e-9 keeps the logarithm finite; the largest shift is about 6.4
        // deviations.
        const double by = deviation * std::sqrt(-2 * std::log(Random(seed + 7, n) + 1e-9)) *
                          std::cos(2 * M_PI * Random(seed + 7, n + 1));
        const Vec off = normals[i] * by;
        mesh.points[i][0] += static_cast<float>(off.x);
        mesh.points[i][1] += static_cast<float>(off.y);
        mesh.points[i][2] += static_cast<float>(off.z);
    }
}

}  // namespace

Mesh ToothSurface(const ToothShape& tooth, int triangles, bool crownOnly) {
    const double r = std::max(tooth.Width(), tooth.Depth()) * .9;
    Field field;
    const Vec a = tooth.ToWorld({0, 0, tooth.Height()}), b = tooth.ToWorld({0, 0, crownOnly ? 0 : -tooth.RootLength()});
    field.low = Vec(std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)) - Vec(r, r, r);
    field.high = Vec(std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)) + Vec(r, r, r);
    field.near = [&tooth, crownOnly](Vec, double) -> Distance {
        if (!crownOnly) return [&tooth](Vec p) { return tooth.Distance(p); };
        return [&tooth](Vec p) {
            const Vec q = tooth.ToLocal(p);
            // Cuts the tooth off at the cervical line. With the line at 1, a point at height .5
            // gets at least .5 and so lies outside.
            return std::max(tooth.Surface(q), tooth.CervicalLine(q.x) - q.z);
        };
    };
    if (tooth.IsPrepared()) field.creases.push_back({tooth.MarginLine(), [&](Vec p) { return tooth.Distance(p); }});
    return Surface(field, triangles);
}

Mesh MakeScan(const Anatomy& head, const ScanOptions& options) {
    Mesh mesh = options.gingiva ? WithGingiva(head, options) : Crowns(head, options);
    const unsigned seed = head.Options().seed;
    if (options.noise > 0) Shake(mesh, seed, options.noise);
    // Holes come before the pieces, so none is torn into a piece, and they may use up the whole
    // mesh, hence the check below. Colours come last because they need one entry for each final
    // point.
    MakeHoles(mesh, seed, options.holes);
    if (!mesh.points.empty()) AddPieces(mesh, seed, options.loosePieces);
    Colour(head, options.jaw, mesh);
    return mesh;
}

}  // namespace phantom
