/*
 * Fills a database of cross-sections with nine named shapes. Simple ones are given by two
 * diameters through Usual. The others are outlines that Drawn samples from a function of the
 * angle, which Drop and Lobes supply.
 */
#include "VexelCAD/catalogues/generator/generic.h"

#include <QDir>
#include <cmath>
#include <functional>
#include <numbers>

#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"

namespace {

using Shape = TCrossSectionShape;

xParametricCrossSection Usual(Shape shape, float across, float upwards) {
    return {.shape = shape, .minorDiameter = across, .majorDiameter = upwards};
}

/// From its distance from the middle in each direction; 0 is to the right, and angles grow to the left.
xParametricCrossSection Drawn(const std::function<double(double angle)>& reach) {
    constexpr int Steps = 120;
    bars::Outline outline;
    for (int i = 0; i < Steps; ++i) {
        const double angle = 2 * std::numbers::pi * i / Steps, r = reach(angle);
        outline.push_back({r * std::cos(angle), r * std::sin(angle)});
    }
    // The first point is repeated at the end, which makes 121 points and closes the outline.
    outline.push_back(outline.front());
    return {.shape = Shape::Custom, .objects = {outline}};
}

/// Round, and drawn out to a blunt tip in that direction.
xParametricCrossSection Drop(double tip) {
    // The fraction is 1 at the tip and 0 opposite, and the sixth power keeps the tip narrow: 2.2
    // at the tip, about 1.31 at a right angle to it and 1.3 opposite.
    return Drawn([=](double angle) { return 1.3 + 0.9 * std::pow((1 + std::cos(angle - tip)) / 2, 6); });
}

xParametricCrossSection Lobes(int count, double depth) {
    constexpr double up = std::numbers::pi / 2;
    // The first lobe points up. Three with a depth of 0.35 reach 1.95 at 90, 210 and 330 degrees
    // and sink to 1.25 between them. The count must be whole for the ends to meet, and the depth
    // below 1.6 to keep the distance positive.
    return Drawn([=](double angle) { return 1.6 + depth * std::cos(count * (angle - up)); });
}

}  // namespace

bool WriteConnectorSections(const QString& folder) {
    constexpr double up = std::numbers::pi / 2;
    const std::pair<const char*, xParametricCrossSection> sections[]{{"Circle", Usual(Shape::Circle, 3, 3)},
                                                                     {"Square", Usual(Shape::Square, 3, 3)},
                                                                     {"Oval", Usual(Shape::Ellipse, 2.5f, 3.5f)},
                                                                     {"Rectangle", Usual(Shape::Square, 2.5f, 3.5f)},
                                                                     {"Drop Down", Drop(-up)},
                                                                     {"Drop Up", Drop(up)},
                                                                     {"Triangle", Lobes(3, 0.16)},
                                                                     {"Trilobe", Lobes(3, 0.35)},
                                                                     {"Bilobe", Lobes(2, 0.45)}};
    // Everything in the folder goes, so that no section of an earlier run is left among the new
    // ones. This has to come before the database is opened on it.
    QDir(folder).removeRecursively();
    xCrossSectionsDatabase database(folder);
    for (const auto& [name, section] : sections)
        if (!database.AddCrossSection(name, section)) return false;
    return true;
}
