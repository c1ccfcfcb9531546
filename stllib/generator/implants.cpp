/*
 * Turns implants and their analogs from the apex upwards. The thread comes from Lathe::Cut, fed
 * with functions for the core and the crests, and an implant's grooves are applied to it as a last
 * limit on the radius. Implant and Analog end with CutSocket, which gives them the connection that
 * abutments fit; the ball implant closes on its ball instead.
 */
#include <algorithm>
#include <cmath>

#include "stllib/generator/connection.h"

namespace generic {

namespace {

constexpr double kPitch = 0.8;

/// Three grooves along the tip let the implant cut its own thread.
double Flute(double r, double angle, double z, double bottom, double height, double floor) {
    if (z > bottom + height) return r;
    // The remainder folds the circle into three sectors of 120 degrees, measured from the middle
    // of each groove; 0.36 radians make a groove about 41 degrees wide.
    const double toGroove = std::remainder(angle, 2 * M_PI / 3);
    if (std::abs(toGroove) > 0.36) return r;
    const double runOut = std::clamp((z - bottom) / height, 0., 1.);
    // Dividing by the cosine makes the groove's floor flat. It rises with the square of the
    // height, up to 1.45 times `floor`, so the groove runs out gradually.
    const double wall = floor * (1 + 0.45 * runOut * runOut) / std::cos(toGroove);
    // The minimum only ever removes material: where the core is already thinner than the groove's
    // floor, it stays.
    return std::min(r, wall);
}

/// Smooth from 0 to 1.
double Ease(double t) {
    t = std::clamp(t, 0., 1.);
    return t * t * (3 - 2 * t);
}

}  // namespace

Mesh Implant(Shape shape, Connection connection, double diameter, double length) {
    const Fit& fit = FitOf(connection);
    const double radius = diameter / 2;
    const bool tapered = shape == Shape::Tapered;
    const double tip = radius * (tapered ? 0.58 : 0.74);         // of the outer surface at the apex
    const double taperLength = length * (tapered ? 0.75 : 0.3);  // from the apex up
    const double neck = std::min(1.8, 0.2 * length);
    const double round = 0.35 * tip;  // of the apex

    const auto outer = [=](double z) {
        // up * (2 - up) arrives at full width with no slope, so the taper flows into the straight
        // part. For a tapered 4 x 10 the tip is 1.16, and halfway up the taper the radius is 1.16
        // + 0.84 * 0.75 = 1.79.
        const double up = std::clamp((z + length) / taperLength, 0., 1.);
        return tip + (radius - tip) * up * (2 - up);
    };
    // Towards the apex the core tapers more than the crests: there the thread is deepest.
    const auto core = [=](double z) {
        // For a tapered implant of radius 2 the depth grows from 0.26 at the platform to 0.48 at
        // the apex.
        const double depth = radius * (0.13 + (tapered ? 0.11 : 0.06) * Ease(-z / length));
        return outer(z) - depth;
    };

    Lathe lathe;
    const double low = -length + round;
    const double base = core(low);
    // Two rings inside the core's radius round the apex; the thread then begins at `low`, where
    // its height is still zero.
    lathe.StartClosed(base - round, -length);
    lathe.To(base - 0.3 * round, -length + 0.3 * round);
    const double grooves = std::min(4., 0.4 * length);
    lathe.Cut({low, -neck, kPitch, core, outer,
               [=](double r, double angle, double z) { return Flute(r, angle, z, low, grooves, 0.62 * base); }});
    // Fine grooves hold the bone at the neck; a polished edge ends it.
    const int rings = static_cast<int>((neck - 0.5) / 0.3);
    for (int i = 0; i < rings; ++i) {
        const double z = -neck + 0.1 + 0.3 * i;
        lathe.To(radius, z);
        lathe.To(radius - 0.07, z + 0.1);
        lathe.To(radius - 0.07, z + 0.15);
        lathe.To(radius, z + 0.25);
    }
    lathe.To(radius, -0.12);
    // The bore goes 3.5 beyond the hexagon, but short implants limit it so that the apex stays
    // closed: at length 6 an internal hexagon gets 4.32 instead of 5.6.
    CutSocket(lathe, fit, radius - 0.12, std::min(fit.flatEnd + 3.5, 0.72 * length));
    return lathe.triangles;
}

Mesh BallImplant(double diameter, double length) {
    const double radius = diameter / 2, ball = 0.9, centre = kBallHeight - ball;
    const auto outer = [=](double z) { return radius * (0.45 + 0.55 * Ease((z + length) / (0.45 * length))); };
    const auto core = [=](double z) { return outer(z) - 0.17 * radius; };
    Lathe lathe;
    lathe.StartClosed(0.12 * radius, -length);
    // The empty last member means no grooves, so Cut leaves the thread's radius as it is.
    lathe.Cut({-length + 0.6, -0.8, kPitch, core, outer, {}});
    lathe.To(radius, -0.1);
    lathe.To(radius + 0.2, 0.6);
    lathe.To(Hexagon(radius + 0.15), 0.6);
    lathe.To(Hexagon(radius + 0.15), 2.0);
    lathe.To(0.65, 2.15);
    // The angle at which the ball is as wide as the neck, 0.65. The rows start there, measured
    // from the top, and stop one short of the pole, which EndClosed adds at kBallHeight.
    const double waist = std::asin(0.65 / ball);
    constexpr int kRows = 14;
    for (int i = 0; i < kRows; ++i) {
        const double from = M_PI - waist, angle = from * (1 - static_cast<double>(i) / kRows);
        lathe.To(ball * std::sin(angle), centre + ball * std::cos(angle));
    }
    lathe.EndClosed(kBallHeight);
    return lathe.triangles;
}

Mesh Analog(Connection connection, double length) {
    Lathe lathe;
    // A flat keeps it from turning, grooves from being pulled out.
    const auto flattened = [](double radius) {
        return [radius](double angle) {
            const double towards = std::cos(angle);
            // The flat stays 1.45 from the axis for both radii, so in its middle the grooves have
            // no depth.
            return towards > 0.2 ? std::min(radius, 1.45 / towards) : radius;
        };
    };
    lathe.StartClosed(1.5, -length);
    lathe.To(flattened(2.0), -length + 0.4);
    // At length 12 this gives grooves from -10.5, -8.3 and -6.1; the last ends at -4.7, below the
    // collar.
    for (double z = -length + 1.5; z < -4.5; z += 2.2) {
        lathe.To(flattened(2.0), z);
        lathe.To(flattened(1.6), z + 0.3);
        lathe.To(flattened(1.6), z + 1.1);
        lathe.To(flattened(2.0), z + 1.4);
    }
    lathe.To(flattened(2.0), -3.2);
    lathe.To(2.2, -3.1);
    lathe.To(2.2, -0.1);
    // The socket ends at -6.8, so the analog must be longer than that.
    CutSocket(lathe, FitOf(connection), 2.1, 6.5);
    return lathe.triangles;
}

}  // namespace generic
