/*
 * Holds the table of implant lines and writes the part of a description that is the same for all
 * sizes of a line. The generators of the libraries, analogs and markers all loop over this table,
 * so a new entry appears in each of their outputs.
 */
#include "VexelCAD/io/implants/generator/lines.h"

#include "VexelCAD/io/implants/generator/bodies.h"

using generic::Connection;

// The order and number of sizes matter: the markers pair the first size with their first head
// diameter, and so on, and they have four heads. A fifth size would need another one there.
const std::vector<Line> kLines = {{"generic_conical",
                                   "Conical Tapered",
                                   "conical",
                                   "Conical",
                                   generic::Shape::Tapered,
                                   Connection::Conical,
                                   {{3.5, 11.5}, {4.0, 11.5}, {4.5, 11.5}, {5.0, 10}}},
                                  {"generic_internal_hex",
                                   "Internal Hex Parallel",
                                   "internal",
                                   "Internal Hex",
                                   generic::Shape::Parallel,
                                   Connection::InternalHex,
                                   {{3.75, 11.5}, {4.2, 11.5}, {5.0, 10}}}};

// Writes into whatever element is open, so the caller opens it before and closes it after. The
// values are not tied to a size.
void AddValues(Library& library, const Line& line) {
    library.Add("GeometryType", line.geometry);
    library.Add("IsWithRotationLock", "true");
    library.Add("IsScrewRetained", "true");
    // Count and step belong together: 6 positions of 60 degrees make a full turn.
    library.Add("RotationLockCount", 6);
    library.Add("ImplantRotationStep", 60);
    library.AddVector("AxisOcclusal", 0, 0, 1);
    library.AddVector("AxisAsymmetric", 1, 0, 0);
    library.AddVector("AxisScrewChannel", 0, 0, 1);
    library.Add("AngulatedScrewChannelDiameter", 2.6);
    library.Add("AxisScrewChannelMinUserAngle", 0);
    // Computed from the same collar that the bases are built with, so it follows their geometry.
    // It is 9 degrees for a collar of 0.8.
    library.Add("AxisScrewChannelMaxUserAngle", generic::SteepestDriver(kCollar));
    library.AddLimit("HeightAbutmentLimit", 4, 14);
    library.AddLimit("HeightAbutmentPostLimit", 3, 10);
    library.AddLimit("GingivalMarginDiameterLimit", 4, 12);
    library.AddLimit("GingivalMarginHeightLimit", 0.5, 6);
    library.AddLimit("AngulationAbutmentLimit", 0, 30);
    library.AddLimit("AbutmentExtrusionMaxAngulation", 0, 60);
    library.Open("ScrewAccessParameters");
    // The numbers are the value, its least, its most and the step.
    library.AddRange("TopDiameter", 2.6, 2.6, 3.4, 0.05);
    library.AddRange("BottomDiameter", 3.2, 3, 3.6, 0.05);
    library.AddRange("TransitionHeight", 8, 1, 10, 0.1);
    library.AddRange("HorizontalOffset", 0.5, 0, 1, 0.1);
    library.Close();
}
