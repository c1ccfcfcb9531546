/*
 * Makes the meshes of the parts that sit on or in an implant, mostly by turning a profile around
 * the z axis, in mm. Heights count from the platform of the implant at 0, and what goes into the
 * implant is below it. The base and its screw share the constants for the seat and the head, so a
 * change to one of these moves both parts and the lean that a driver is allowed.
 */
#include "VexelCAD/io/implants/generator/bodies.h"

#include <algorithm>
#include <cmath>

#include "stllib/generator/connection.h"

namespace generic {

namespace {

constexpr double kHeadRadius = 1.1, kSeat = 0.6, kHeadHeight = 2;  // of the screw, and where its head rests
constexpr double kBore = kHeadRadius + 0.05, kSocket = 0.6;        // its socket is measured across the flats
constexpr double kPostHeight = 4.5;

void TurnFreePlug(Lathe& lathe, const Fit& fit) {
    // This plug goes only 0.35 into the implant and has round sections throughout, so nothing in
    // it stops the base from turning.
    constexpr double Deep = 0.35;
    lathe.StartOpen(fit.screw + 0.1, -Deep);
    lathe.To(fit.seat - 0.05, -Deep);
    lathe.To(fit.mouth - 0.01, 0);
    lathe.To(fit.platform, 0);
}

}  // namespace

Mesh TitaniumBase(Connection connection, double diameter, double collar, bool isLocked) {
    const Fit& fit = FitOf(connection);
    const double shoulder = diameter / 2, post = std::max(kHeadRadius + 0.4, shoulder - 0.6);
    const double top = collar + kPostHeight;
    // The radius of a circle cut by a plane at x = post - 0.25. With a diameter of 4.5 the post is
    // 1.65, the plane lies at 1.4, and the flat spans about 32 degrees to each side. The test on
    // the cosine keeps out the far side and a division by zero.
    const auto flattened = [=](double angle) {
        return std::cos(angle) > 0.3 ? std::min(post, (post - 0.25) / std::cos(angle)) : post;
    };
    Lathe lathe;
    isLocked ? TurnPlug(lathe, fit) : TurnFreePlug(lathe, fit);
    lathe.To(shoulder, 0.6 * collar);
    lathe.To(shoulder, collar);
    lathe.To(post, collar);
    lathe.To(flattened, collar + 0.5);
    lathe.To(flattened, top);
    lathe.To(kBore, top);
    lathe.To(kBore, kSeat);
    // The cone on which the screw's head rests. Screw has its own cone between the same two
    // heights.
    lathe.To(fit.screw + 0.1, kSeat - 0.2);
    lathe.EndJoined();
    return lathe.triangles;
}

double SteepestDriver(double collar) {
    constexpr double Degree = 3.14159265358979 / 180;
    // The corner of the hexagon is what touches the bore first. The depth runs from the top of the
    // screw's head to the top of the post: 0.8 + 4.5 - 0.6 - 2 = 2.7 for a collar of 0.8.
    const double corner = kSocket / std::cos(30 * Degree), depth = collar + kPostHeight - kSeat - kHeadHeight;
    int steepest = 0;
    // With that depth, 9 degrees reach 1.129 and 10 degrees 1.180. The bore is 1.15, so the answer
    // is 9.
    const auto reach = [=](int lean) { return depth * std::tan(lean * Degree) + corner / std::cos(lean * Degree); };
    while (reach(steepest + 1) <= kBore) ++steepest;
    return steepest;
}

Mesh ScanBodyOf(Connection connection) {
    constexpr float From = 4, Shorter = 0.8f;
    Mesh body = ScanBody(connection);
    if (connection == Connection::Conical) return body;
    // Only what lies above 4 is squeezed, so the part that fits the implant keeps its form. A
    // point at 10 comes to 8.8, the height that the description of the library gives as click
    // centre for such lines.
    for (auto& triangle : body)
        for (auto& point : triangle)
            if (point[2] > From) point[2] = From + Shorter * (point[2] - From);
    return body;
}

Mesh Screw(Connection connection) {
    const Fit& fit = FitOf(connection);
    const double end = -fit.flatEnd - 3;
    Lathe lathe;
    lathe.StartClosed(fit.screw * 0.7, end);
    lathe.To(fit.screw - 0.02, end + 0.4);
    lathe.To(fit.screw - 0.02, kSeat - 0.2);
    lathe.To(kHeadRadius, kSeat);
    lathe.To(kHeadRadius, kSeat + kHeadHeight);
    lathe.To(Hexagon(kSocket), kSeat + kHeadHeight);
    lathe.To(Hexagon(kSocket), kSeat + 0.7);
    lathe.EndClosed(kSeat + 0.6);
    return lathe.triangles;
}

}  // namespace generic
