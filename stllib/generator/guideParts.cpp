/*
 * Turns the sleeves and pins of surgical guides, and the analog of a pin. Sleeves and pin ways are
 * tubes: they start open at the bore, go up the outside and come back down by joining the first
 * ring. Pins and their analogs are solid, so they start and end closed.
 */
#include <algorithm>
#include <cmath>

#include "stllib/generator/Lathe.h"
#include "stllib/generator/parts.h"

namespace generic {

Mesh Sleeve(double outer, double inner, double length, double lipDiameter, double lipHeight) {
    const double r = outer / 2, bore = inner / 2, lip = lipDiameter / 2, neck = length - lipHeight, edge = 0.1;
    Lathe lathe;
    lathe.StartOpen(bore, edge);
    lathe.To(bore + edge, 0);
    lathe.To(r - edge, 0);
    lathe.To(r, edge);
    // Grooves hold it in the guide.
    for (double z = 0.8; z + 0.9 < neck; z += 1.2) {
        lathe.To(r, z);
        lathe.To(r - 0.12, z + 0.1);
        lathe.To(r - 0.12, z + 0.4);
        lathe.To(r, z + 0.5);
    }
    lathe.To(r, neck);
    lathe.To(lip, neck);
    lathe.To(lip, length - edge);
    lathe.To(lip - edge, length);
    lathe.To(bore + edge, length);
    lathe.To(bore, length - edge);
    lathe.EndJoined();
    return lathe.triangles;
}

Mesh PinWay(double outer, double inner, double length) {
    Lathe lathe;
    lathe.StartOpen(inner / 2, 0);
    lathe.To(outer / 2, 0);
    lathe.To(outer / 2, length);
    lathe.To(inner / 2, length);
    lathe.EndJoined();
    return lathe.triangles;
}

Mesh FixationPin(double diameter, double length) {
    const double r = diameter / 2, head = 2.5;
    Lathe lathe;
    lathe.StartClosed(0.08, -length);
    // The tip tapers over two diameters, so the length must exceed 2 * diameter + 0.4 for the
    // rings to keep rising.
    lathe.To(r, -length + 2 * diameter);
    lathe.To(r, -0.4);
    lathe.To(r + 0.15, 0);
    // The head stops at the sleeve; its ribs are for the fingers.
    const double wide = r + 1.3;
    // Twelve ribs over 48 sides leave four points for each: the cut is 0.24, 0.12, 0 and 0.12 deep
    // in turn. Another number of ribs or sides could miss the crests.
    const auto ribs = [=](double angle) { return wide - 0.12 * (1 + std::cos(12 * angle)); };
    lathe.To(wide - 0.3, 0);
    lathe.To(wide, 0.25);
    lathe.To(wide, 0.6);
    lathe.To(ribs, 0.7);
    lathe.To(ribs, head - 0.5);
    lathe.To(wide, head - 0.4);
    lathe.To(wide, head - 0.2);
    lathe.To(wide - 0.25, head);
    // The last ring already lies at this height, so the cap is flat.
    lathe.EndClosed(head);
    return lathe.triangles;
}

Mesh PinAnalog(double diameter) {
    const double r = diameter / 2;
    Lathe lathe;
    lathe.StartClosed(r - 0.1, -20);
    lathe.To(r, -19.9);
    lathe.To(r, -0.1);
    lathe.To(r - 0.1, 0);
    lathe.EndClosed(0);
    return lathe.triangles;
}

}  // namespace generic
