/*
 * Joins bodies to a mesh piece and frees its ways, and measures how the piece stands to other
 * meshes and how thick it is. FindCaught, FindTight and FindThin share one method: SamplesOf parts
 * the surface into small triangles, each sends rays from its centre, and its area counts if they
 * meet the condition. FindFit sends its rays from the axis of the sleeve instead. The rays go
 * along or against the normals, so a piece's triangles have to face outwards.
 */
#include "VexelCAD/library/stackedguides/Piece.h"

#include <numbers>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/curves/shape/InsideTests.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"

using ml::vec3d;

namespace stacked {

namespace {

// Stands for one small triangle: its centre, its normal of length one and its area.
struct Sample {
    vec3d place, normal;
    double area;
};

/// Parts a triangle until none is longer than the finest wall that counts.
void AddSamples(std::vector<Sample>& samples, const vec3d& a, const vec3d& b, const vec3d& c) {
    constexpr double Longest = 1;
    const double ab = distance(a, b), bc = distance(b, c), ca = distance(c, a);
    // Turns the corners round until ab is the longest side; with ab = 1, bc = 2 and ca = 3 the
    // next call gets c, a, b. Their cyclic order stays, and with it the direction of the normal.
    if (ab < bc || ab < ca) return bc < ca ? AddSamples(samples, c, a, b) : AddSamples(samples, b, c, a);
    // Halving the longest side, rather than any other, keeps the parts from becoming slivers.
    if (ab > Longest) {
        const vec3d middle = (a + b) / 2;
        AddSamples(samples, a, middle, c);
        return AddSamples(samples, middle, b, c);
    }
    const vec3d across = cross(b - a, c - a);
    // The cross product is twice the area long. A triangle without area has no normal, and would
    // divide by zero here.
    if (const double twice = length(across); twice > 0) samples.push_back({(a + b + c) / 3, across / twice, twice / 2});
}

std::vector<Sample> SamplesOf(xPolyData* body) {
    std::vector<Sample> samples;
    const auto points = body->Points();
    for (const auto& [a, b, c] : body->Triangles())
        AddSamples(samples, vec3d(points[a]), vec3d(points[b]), vec3d(points[c]));
    return samples;
}

/// With every side moved inwards.
xPolyDataPtr Shrunk(xPolyData* body, double by) {
    const auto points = body->Points();
    std::vector<vec3d> out(points.size());
    for (const auto& corners : body->Triangles()) {
        const vec3d a(points[corners[0]]), b(points[corners[1]]), c(points[corners[2]]);
        const vec3d across = cross(b - a, c - a);
        // A corner takes a side's normal only while its shift has less than half a step in that
        // direction. So two triangles of one flat side count once, and the corner of a box gets
        // the sum of three normals, which moves each of its sides by the whole distance.
        if (const double twice = length(across); twice > 0)
            for (const int k : corners)
                if (dot(out[k], across) < twice / 2) out[k] += across / twice;
    }
    auto shrunk = MakePolyData();
    // The points are overwritten below, so they have to be the copy's own.
    shrunk->DeepCopy(body);
    const auto moved = shrunk->Points();
    for (std::size_t i = 0; i < out.size(); ++i) moved[i] = ml::vec3f(vec3d(moved[i]) - out[i] * by);
    shrunk->PointsModified();
    return shrunk;
}

/// Walls that a way left when it was cut lie on its own: cutting along them again gains nothing and can fail.
bool IsFree(xPolyData* piece, xPolyData* way) {
    constexpr double OnWall = 0.01;
    const auto inner = Shrunk(way, OnWall);
    // Without the shrinking, walls that coincide would count as a collision. Where no walls cross,
    // the way can still lie wholly within the piece, hence the second test; its first point then
    // answers for a way that is in one part.
    return !xMeshLibrary::AreColliding(inner.get(), nullptr, piece) &&
           xMeshLibrary::AreMeshPointsInsideAnotherMesh(inner.get(), piece).front() == 0;
}

}  // namespace

// The bodies come before the ways, so that the ways are cut through them, too. Each body has to
// reach what is joined so far: one that only touches a later body fails, so their order matters.
Result<xPolyDataPtr> JoinPiece(xPolyData* piece, const std::string& name, const std::vector<NamedBody>& added,
                               const std::vector<NamedBody>& ways, Job& job) {
    constexpr double Crumb = 0.02;
    xPolyDataPtr whole = MakePolyData();
    whole->ShallowCopy(piece);
    for (const NamedBody& one : added) {
        auto joined = SolidChain(std::move(whole), 1, job).Unite(one.Name, one.Body).Take();
        if (!joined) return joined;
        whole = std::move(*joined);
        // Counted after each body, so that the message can name the one that stands apart.
        if (whole->GetNumberOfRegions() > 1)
            return Fail(Failure::Kind::BadInput, one.Name + " doesn't reach the " + name + ". Place it elsewhere.");
    }
    for (const NamedBody& way : ways) {
        if (IsFree(whole.get(), way.Body)) continue;
        // Crumbs go before the parts are counted, or a tiny leftover would pass for a piece that
        // falls apart.
        auto free = SolidChain(std::move(whole), 2, job).Subtract(way.Name, way.Body).DropSmall(name, Crumb).Take();
        if (!free) return free;
        whole = std::move(*free);
        if (whole->GetNumberOfRegions() > 1)
            return Fail(Failure::Kind::BadInput, "The " + name + " falls apart where " + way.Name +
                                                     " needs its way through it. Go back and make the guide or its "
                                                     "outline wider there.");
    }
    return whole;
}

// Each sample starts beneath its own surface and looks along `up` for the other mesh. Contact
// shallower than the start is thus forgiven. Only hits are asked for, never inside or outside,
// which is why the other mesh may be open.
double FindCaught(xPolyData* piece, xPolyData* other, const vec3d& up, double within) {
    constexpr double Far = 60, Off = 2e-5;
    const auto own = piece->polygon_tree(), tree = other->polygon_tree();
    double caught = 0;
    for (const auto& [place, normal, area] : SamplesOf(piece)) {
        // Looks twice as deep as it will go, as it then goes half way to the opposite wall and so
        // stays within the piece. With 0.05, a wall 0.06 thick is entered by 0.03, and one of 0.1
        // or more by 0.05.
        const auto behind = own->first_hit({place, -normal}, Off, 2 * within);  // an edge runs out there
        const double depth = behind ? behind.t / 2 : within;
        if (tree->first_hit({place - normal * depth, up}, 0, Far)) caught += area;
    }
    return caught;
}

double FindTight(xPolyData* piece, xPolyData* other, const vec3d& up, double gap) {
    constexpr double Upright = 0.3;
    const auto tree = other->polygon_tree();
    double tight = 0;
    // Upright are walls whose normal is less than about 17 degrees off the horizontal, given an
    // `up` of length one.
    for (const auto& [place, normal, area] : SamplesOf(piece))
        if (std::abs(dot(normal, up)) < Upright && tree->first_hit({place, normal}, 0, gap)) tight += area;
    return tight;
}

// Gives a share from 0 to 1 of the surface that has an opposite wall, not of the whole surface: 30
// mm2 thin out of 120 mm2 with such a wall is 0.25.
double FindThin(xPolyData* piece, double least) {
    constexpr double Off = 1e-4, Thickest = 15, Opposite = -0.9;  // elsewhere it is an edge
    const auto tree = piece->polygon_tree();
    const auto points = piece->Points();
    const auto triangles = piece->Triangles();
    double thin = 0, all = 0;
    for (const auto& [place, normal, area] : SamplesOf(piece)) {
        const auto behind = tree->first_hit({place, -normal}, Off, Thickest);
        if (!behind) continue;
        const auto& [a, b, c] = triangles[behind.id];
        const vec3d other = cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a]));
        // The surface behind has to face the other way to within about 26 degrees. Multiplying by
        // the length spares normalizing, and a division by zero.
        if (dot(other, normal) > Opposite * length(other)) continue;
        all += area;
        if (behind.t < least) thin += area;
    }
    return all > 0 ? thin / all : 0;
}

SleeveFit FindFit(xPolyData* piece, const GuideSleeve& sleeve, const std::vector<xPolyData*>& bores) {
    constexpr int Around = 72;
    constexpr double Tolerance = 0.02, Widest = 10;
    const SleeveAxes axes(sleeve);
    const auto body = piece->polygon_tree();
    // Starts unheld, against the default of the struct, since the heights below can only add a
    // hold.
    SleeveFit fit{.Held = false};
    for (const double height : {0.2, 0.5, 0.8}) {
        int walls = 0;
        for (int i = 0; i < Around; ++i) {
            const double turn = 2 * std::numbers::pi * i / Around;
            const ml::rtree::ray out{sleeve.Origin + axes.z * (height * sleeve.Height),
                                     axes.x * std::cos(turn) + axes.y * std::sin(turn)};
            double wanted = 0;
            // The farthest bore wall counts, as the widest bore decides how much room is cut out:
            // with hits at 2.5 and 4 it is 4.
            for (xPolyData* const bore : bores)
                if (const auto hit = bore->polygon_tree()->first_hit(out, 0, Widest)) wanted = std::max(wanted, hit.t);
            const auto own = body->first_hit(out, 0, Widest);
            // Directions in which the piece is open, or no bore is met, speak neither for nor
            // against the fit.
            if (!own || !wanted) continue;
            // With the bore at 2.5, a wall at 2.45 stands in the way, one at 2.51 is free and
            // holds, and one at 2.6 is free but too far off to hold. A single ray is enough to
            // lose Free.
            fit.Free &= own.t > wanted - Tolerance;
            walls += own.t < wanted + Tolerance;
        }
        // More than half of the directions, so at least 37 of 72, have to hold, but one height
        // suffices.
        fit.Held |= 2 * walls > Around;
    }
    return fit;
}

}  // namespace stacked
