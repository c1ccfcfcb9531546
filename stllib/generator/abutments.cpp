/*
 * Turns the parts that sit on an implant or on a multi-unit abutment. The hollow ones that enter
 * an implant share one path: TurnPlug starts an open ring at the bore, the outside is turned
 * upwards, and Bore comes down the channel and joins that first ring. The parts for the multi-unit
 * cone do the same with SeatOnCone, while the healing abutment is solid and closed at both ends.
 */
#include <algorithm>
#include <cmath>

#include "stllib/generator/connection.h"

namespace generic {

namespace {

/// Where a screw's head rests.
constexpr double kSeat = 1.2;

/// The profile of a gum that closes around the part.
void Emerge(Lathe& lathe, double from, double to, double height) {
    // The sine eases the radius into its final width. With a height of 2 the first ring lies at
    // 0.53 and has 26% of the widening; the sixth lands exactly on `to` at `height`.
    for (int i = 1; i <= 6; ++i) {
        const double t = i / 6., widened = std::sin(t * M_PI / 2);
        lathe.To(from + (to - from) * widened, height * (0.12 + 0.88 * t));
    }
}

/// The screw's channel, from the top edge down to where the part began.
void Bore(Lathe& lathe, const Fit& fit, double channel, double top) {
    // An outside hexagon leaves a pocket up to flatEnd + 0.1, so the seat has to lie above it: 0.7
    // + 0.8 = 1.5 instead of 1.2.
    const double seat = std::max(kSeat, fit.outside ? fit.flatEnd + 0.8 : 0.);
    lathe.To(channel, top);
    lathe.To(channel, seat + 0.4);
    lathe.To(fit.screw + 0.1, seat);
    // TurnPlug began at the same radius, fit.screw + 0.1, so this last band is a straight bore.
    lathe.EndJoined();
}

/// Bends what lies above `pivot` towards +x.
void Lean(Mesh& mesh, double pivot, double degrees) {
    constexpr double kBend = 1.0;  // height over which it bends
    const double angle = degrees * M_PI / 180;
    for (stllib::StlTriangle& triangle : mesh)
        for (stllib::StlPoint& point : triangle) {
            const double above = point[2] - pivot;
            if (above <= 0) continue;
            // The turn grows over the first millimetre and then stays constant: at 15 degrees, a
            // point 0.5 above the pivot turns by 7.5, and one 1 or more above by the full 15.
            // Equal points move equally, so the mesh stays closed.
            const double turn = angle * std::min(1., above / kBend);
            // x is kept because point[0] is overwritten before point[2] needs the old value.
            const double x = point[0];
            point[0] = static_cast<float>(x * std::cos(turn) + above * std::sin(turn));
            point[2] = static_cast<float>(pivot + above * std::cos(turn) - x * std::sin(turn));
        }
}

}  // namespace

Mesh Abutment(Connection connection, double diameter, double collar, double angle) {
    const Fit& fit = FitOf(connection);
    const double shoulder = diameter / 2, post = shoulder - 0.55, height = 6, top = collar + height;
    Lathe lathe;
    TurnPlug(lathe, fit);
    Emerge(lathe, fit.platform, shoulder, collar);
    lathe.To(post + 0.15, collar + 0.05);
    lathe.To(post, collar + 0.25);
    // A flat on one side keeps the crown from turning.
    const auto wall = [=](double z) {
        // The wall narrows by 0.09 per millimetre. The flat faces +x and bites where the cosine
        // exceeds 0.8; the test against 0.3 merely keeps the division away from zero and negative
        // cosines.
        const double r = post - 0.1 * (z - collar) * 0.9, flat = r * 0.8;
        return [=](double a) { return std::cos(a) > 0.3 ? std::min(r, flat / std::cos(a)) : r; };
    };
    for (double z = collar + 1; z < top - 0.3; z += 1) lathe.To(wall(z), z);
    lathe.To(wall(top - 0.25), top - 0.25);
    const double channel = std::min(1.15, post - 0.85);
    const auto edge = wall(top);
    // The rim must stay outside the channel. At diameter 4.8 the flat stands 1.048 from the axis
    // at the top; less 0.2 that is 0.85, inside the channel of 1.0, so the rim is held at 1.05
    // there.
    lathe.To([=](double a) { return std::max(edge(a) - 0.2, channel + 0.05); }, top);
    Bore(lathe, fit, channel, top);
    // Bending comes last so that the channel leans with the post. With the collar as pivot, the
    // plug and the gum profile keep their shape.
    if (angle != 0) Lean(lathe.triangles, collar, angle);
    return lathe.triangles;
}

Mesh HealingAbutment(Connection connection, double diameter, double height) {
    const Fit& fit = FitOf(connection);
    const double radius = diameter / 2;
    Lathe lathe;
    lathe.StartClosed(fit.screw * 0.8, -fit.flatEnd - 2);
    lathe.To(fit.screw, -fit.flatEnd - 1.8);
    if (fit.outside) {
        lathe.To(fit.screw, fit.flatEnd + 0.1);
        // A hexagon's corners stand 1.155 times as far out as its flats, so a round pocket of 1.18
        // clears them.
        lathe.To(fit.flat * 1.18, fit.flatEnd + 0.1);
        lathe.To(fit.flat * 1.18, 0);
    } else {
        lathe.To(fit.screw, -fit.seatEnd - 0.1);
        lathe.To(fit.seat - 0.05, -fit.seatEnd);
        lathe.To(fit.mouth - 0.02, 0);
    }
    lathe.To(fit.platform, 0);
    Emerge(lathe, fit.platform, radius, height - 0.6);
    // These rings round the edge as a quarter circle of radius 0.6, which starts where Emerge
    // ended, at full radius and height - 0.6.
    for (const double turn : {0.35, 0.7, 1.05, 1.35})
        lathe.To(radius - 0.6 + 0.6 * std::cos(turn), height - 0.6 + 0.6 * std::sin(turn));
    lathe.To(0.85, height);
    lathe.To(Hexagon(0.63), height - 0.1);
    lathe.To(Hexagon(0.63), height - 1.5);
    lathe.EndClosed(height - 1.6);
    return lathe.triangles;
}

Mesh MultiUnitAbutment(Connection connection, double collar) {
    const Fit& fit = FitOf(connection);
    Lathe lathe;
    TurnPlug(lathe, fit);
    Emerge(lathe, fit.platform, 2.4, collar);
    lathe.To(2.3, collar + 0.1);
    lathe.To(1.6, collar + 2.0);
    lathe.To(1.5, collar + 2.1);
    Bore(lathe, fit, 1.1, collar + 2.1);
    return lathe.triangles;
}

namespace {

/// The coded head of a scan body: a cylinder with a flat that shows how it is turned.
void ScanHead(Lathe& lathe, double radius, double from, double top) {
    const auto flattened = [=](double a) {
        // The flat lies at 0.62 of the radius and bites where the cosine exceeds 0.62; elsewhere
        // the cylinder remains.
        return std::cos(a) > 0.5 ? std::min(radius, 0.62 * radius / std::cos(a)) : radius;
    };
    lathe.To(radius, from);
    lathe.To(flattened, from);
    lathe.To(flattened, top - 0.15);
    lathe.To([=](double a) { return flattened(a) - 0.15; }, top);
}

}  // namespace

Mesh ScanBody(Connection connection) {
    const Fit& fit = FitOf(connection);
    Lathe lathe;
    TurnPlug(lathe, fit);
    lathe.To(fit.platform + 0.05, 3);
    lathe.To(2.25, 3.8);
    ScanHead(lathe, 2.25, 5.5, 10);
    Bore(lathe, fit, 1, 10);
    return lathe.triangles;
}

/// From the top edge down the screw's channel to the cone of a multi-unit abutment.
static Mesh SeatOnCone(Lathe& lathe, double channel, double top) {
    lathe.To(channel, top);
    lathe.To(channel, 2.9);
    lathe.To(0.8, 2.6);
    lathe.To(0.8, 2.15);
    // Joining the first ring makes the cone's inside, so callers must start at radius 2.32 and
    // height 0.1. That leaves 0.02 around the multi-unit abutment, whose cone begins at 2.3 at the
    // same height.
    lathe.To(1.62, 2.1);
    lathe.EndJoined();
    return lathe.triangles;
}

Mesh TemporaryCylinder() {
    Lathe lathe;
    lathe.StartOpen(2.32, 0.1);
    lathe.To(2.45, 0);
    lathe.To(2.45, 0.5);
    // Seven grooves, starting at 1.2 and then each 1.4 higher; the last ends at 10.9, just under
    // the top edge at 11.
    for (double z = 1.2; z < 10; z += 1.4) {
        lathe.To(2.15, z);
        lathe.To(2.15, z + 0.7);
        lathe.To(1.95, z + 0.8);
        lathe.To(1.95, z + 1.3);
    }
    lathe.To(2.1, 11);
    return SeatOnCone(lathe, 1.3, 11);
}

Mesh MultiUnitScanBody() {
    Lathe lathe;
    lathe.StartOpen(2.32, 0.1);
    lathe.To(2.4, 0);
    lathe.To(2.4, 3);
    ScanHead(lathe, 2.4, 4, 8.5);
    return SeatOnCone(lathe, 0.95, 8.5);
}

}  // namespace generic
