/*
 * Generates hinges, pin connectors, ball attachments and locators as STL files. Each function
 * builds its bodies around common coordinates, so the separate files fit together when loaded
 * unmoved, and the gaps between matching radii are the play of the joint. Occlusor and connector
 * also get an XML description, written after their meshes. WriteParts runs them all with their
 * sizes.
 */
#include <QDir>
#include <QXmlStreamWriter>

#include "VexelCAD/catalogues/generator/Solid.h"
#include "VexelCAD/catalogues/generator/generic.h"
#include "foundation/files/WriteFile.h"

namespace {

using ml::vec3d;

/// `list` holds what `files` names, element by element.
bool Describe(const QString& path, const char* root, const char* list,
              const std::vector<std::pair<const char*, const char*>>& files) {
    QByteArray text;
    QXmlStreamWriter xml(&text);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement(root);
    xml.writeStartElement(list);
    for (const auto& [element, file] : files) xml.writeTextElement(element, file);
    // Closes both the list and the root.
    xml.writeEndDocument();
    return WriteFile(path, text).has_value();
}

/// Two plates, to which the models of both jaws are joined, and a hinge behind them.
bool WriteOcclusor(const QString& folder) {
    constexpr double Plate = 14, Behind = 34;
    Solid upper, lower, pin;
    upper.Box({50, 40, 3}, {0, 0, Plate}).Box({14, 18, 3}, {0, 26, Plate}).Box({14, 5, 12}, {0, 32.5, 9});
    // The upper knuckle fills -7 to 7 and the lower ones begin at 8, which leaves 1 between them
    // on either side. The pin, with a radius of 2, has 0.15 of play in this bore and only 0.05 in
    // the lower ones.
    upper.Tube(2.15, 4.5, 14, {0, Behind, 0}, true);
    lower.Box({50, 40, 3}, {0, 0, -Plate});
    for (const double side : {-12., 12.}) {
        lower.Box({8, 18, 3}, {side, 26, -Plate}).Box({8, 5, 12}, {side, 32.5, -9});
        lower.Tube(2.05, 4.5, 8, {side, Behind, 0}, true);
    }
    // Reaches from -17 to 17, 1 beyond the lower knuckles at each end.
    pin.Rod(2, 34, {0, Behind, 0}, true);
    return upper.Write(folder + "/upper.stl") && lower.Write(folder + "/lower.stl") && pin.Write(folder + "/pin.stl") &&
           Describe(folder + "/Occlusor.xml", "Occlusor", "OcclusorAttachmentParts",
                    {{"Maxilla", "upper.stl"}, {"Mandible", "lower.stl"}, {"Part", "pin.stl"}});
}

/// A pin in a sleeve.
bool WriteConnector(const QString& folder, double radius) {
    Solid upper, lower;
    // With a radius of 2 the pin is 1 thick in radius and the bore 1.1. The sleeve is closed from
    // 5 upwards, and the pin ends at 4.5, short of that.
    upper.Tube(radius / 2 + 0.1, radius, 5, {0, 0, 2.6}).Rod(radius, 2, {0, 0, 6});
    lower.Rod(radius, 5, {0, 0, -2.5}).Rod(radius / 2, 5, {0, 0, 2});
    return upper.Write(folder + "/upper.stl") && lower.Write(folder + "/lower.stl") &&
           Describe(folder + "/Connector.xml", "Connector", "ConnectorAttachmentParts",
                    {{"Mandible", "lower.stl"}, {"Maxilla", "upper.stl"}, {"Scaling", "true"}});
}

/// A ball on a foot, which a ring in a housing holds.
bool WriteBall(const QString& folder, double radius) {
    Solid ball, housing, ring;
    // Puts the underside of the ball at 2.2 for any radius. The neck goes up to 3.3 and so ends
    // inside the ball.
    const vec3d middle(0, 0, 2.2 + radius);
    ball.Rod(1.9, 1, {0, 0, 0.5}).Rod(0.6 * radius, 2.6, {0, 0, 2}).Ball(radius, middle);
    // The ring is 0.05 wider than the ball inside, and its outer radius is the inner one of the
    // housing.
    ring.Tube(radius + 0.05, radius + 0.5, 1.6 * radius, middle);
    housing.Tube(radius + 0.5, radius + 1, 2 * radius, middle).Rod(radius + 1, 0.6, {0, 0, middle.z + radius + 0.2});
    return ball.Write(folder + "/patrix.stl") && housing.Write(folder + "/housing.stl") &&
           ring.Write(folder + "/matrix.stl");
}

/// A low collar, which a cap with an insert snaps onto.
bool WriteLocator(const QString& folder, double height) {
    Solid collar, cap, insert;
    // The tube begins 0.1 below the top of the rod, so that the two overlap and unite.
    collar.Rod(1.9, height, {0, 0, height / 2}).Tube(0.9, 1.9, 1.6, {0, 0, height + 0.7});
    // Sits 0.05 outside the collar's 1.9 and fills the space up to the cap's inner radius of 2.3.
    insert.Tube(1.95, 2.3, 1.5, {0, 0, height + 0.75});
    cap.Tube(2.3, 2.8, 1.9, {0, 0, height + 0.95}).Rod(2.8, 0.5, {0, 0, height + 2.1});
    return collar.Write(folder + "/locator.stl") && cap.Write(folder + "/cap.stl") &&
           insert.Write(folder + "/retention.stl");
}

}  // namespace

bool WriteParts(const QString& folder) {
    bool whole = WriteOcclusor(folder + "/occlusor_libraries/Generic/Hinge");
    // The number is a radius for pins and balls, so 1.8 mm goes with 0.9, but a height for
    // locators. After a failure the remaining calls are skipped.
    for (const auto& [name, size] : {std::pair("Small", 2.), {"Large", 3.}})
        whole = whole && WriteConnector(folder + "/connector_libraries/Generic/Pin " + name, size);
    for (const auto& [name, size] : {std::pair("1.8 mm", 0.9), {"2.2 mm", 1.1}})
        whole = whole && WriteBall(folder + "/attachment_libraries/Generic/Ball/" + name, size);
    for (const auto& [name, size] : {std::pair("1 mm", 1.), {"2 mm", 2.}, {"3 mm", 3.}})
        whole = whole && WriteLocator(folder + "/locator_libraries/Generic/Collar/" + name, size);
    return whole;
}
