/*
 * Holds the fixed tables of sizes and names for the generic catalogue: implant lines, connections,
 * guide sleeves and pins. The measures are in the form that the functions of parts.h take, so a
 * new row must also respect what those shapes need, such as a lip lower than its sleeve. The rows
 * are filled by position, so the order of a struct's fields is part of its table. Being inline,
 * each table exists once in the program however many sources include it.
 */
#pragma once

#include <string>
#include <vector>

#include "stllib/generator/parts.h"

/// What the generic catalogue offers. Lengths are millimetres.
namespace generic {

struct ImplantLine {
    const char* name;
    // The shape sets how far and how long the body tapers: a tapered tip is 0.58 of the radius, a
    // parallel one 0.74.
    Shape shape;
    std::vector<double> diameters, lengths;
    /// The connection of the thinnest implant; the others have `connection`.
    Connection narrowest, connection;
};
inline const std::vector<ImplantLine> kImplantLines = {
    {"Conical Tapered",
     Shape::Tapered,
     {3.0, 3.5, 4.0, 4.5, 5.0},
     {8, 10, 11.5, 13, 15},
     Connection::ConicalNarrow,
     Connection::Conical},
    {"Internal Hex Tapered",
     Shape::Tapered,
     {3.75, 4.2, 5.0, 6.0},
     {8, 10, 11.5, 13, 16},
     Connection::InternalHex,
     Connection::InternalHex},
    {"Internal Hex Parallel",
     Shape::Parallel,
     {3.75, 4.2, 5.0},
     {6, 8, 10, 11.5, 13},
     Connection::InternalHex,
     Connection::InternalHex},
    {"External Hex Parallel",
     Shape::Parallel,
     {4.1, 5.0},
     {8, 10, 11.5, 13, 15},
     Connection::ExternalHex,
     Connection::ExternalHex},
};
inline const std::vector<double> kBallDiameters = {2.0, 2.4, 2.8}, kBallLengths = {10, 13, 15};

// The abutment's diameter has to exceed twice the platform radius of its Fit, or the gum profile
// would narrow instead of widening: for Conical Narrow it is 4.0 against 2.7.
struct ConnectionParts {
    Connection connection;
    const char* name;
    double abutmentDiameter;
};
inline const std::vector<ConnectionParts> kConnections = {{Connection::ConicalNarrow, "Conical Narrow", 4.0},
                                                          {Connection::Conical, "Conical", 4.8},
                                                          {Connection::InternalHex, "Internal Hex", 4.8},
                                                          {Connection::ExternalHex, "External Hex", 5.0}};
inline const std::vector<double> kCollars = {1, 2, 3, 4};
// Degrees, as Abutment takes them; upright is 0 and isn't listed.
inline const std::vector<double> kAngles = {15, 25};

struct GuideSleeve {
    const char* name;
    // Outer, inner and lip are diameters, which Sleeve halves. The lip must be wider than the
    // outer wall, and its height is part of the length: 5 with a lip of 0.6 leaves a neck of 4.4.
    double outer, inner, length, lip, lipHeight;
    double aboveImplant;         ///< from the platform to the sleeve
    // Lies below the sleeve's inner diameter, so that the implant has play: 3.6 in a bore of 4.0.
    double widest;               ///< implant that passes through
    bool customSupport = false;  ///< its guide's support follows its shape
};
// S5 and S5 Slim share their measures; the name and the last flag tell them apart.
inline const std::vector<GuideSleeve> kGuideSleeves = {{"S4", 5.0, 4.0, 5, 6.2, 0.6, 9, 3.6},
                                                       {"S5", 6.0, 5.0, 5, 7.2, 0.6, 9, 4.6},
                                                       {"S6", 7.2, 6.2, 5, 8.4, 0.6, 9, 6.0},
                                                       {"S5 Slim", 6.0, 5.0, 5, 7.2, 0.6, 9, 4.6, true}};

struct PinSize {
    const char* sleeve;
    double diameter;
    // Measured from the head's underside to the tip, as FixationPin turns them; the head comes on
    // top.
    std::vector<double> lengths;
};
inline const std::vector<PinSize> kPins = {{"P15", 1.5, {16, 20, 24}}, {"P20", 2.0, {18, 22, 26}}};

/// Those that guides which stack on a pinned base ask for, by the names of their sleeves.
struct StackedPinSize {
    const char* sleeve;
    double diameter, length;
    bool hasSleeve;  ///< otherwise the guide itself leads the pin
};
inline const char* const kStackedMaker = "VeruraZEDOZ";
// Each length comes once with a sleeve and once without. Diameter and lengths also occur under P20
// above.
inline const std::vector<StackedPinSize> kStackedPins = {{"Sleeveless - Long pin", 2.0, 22, false},
                                                         {"Sleeveless - Short pin", 2.0, 18, false},
                                                         {"Metal sleeve - Long pin", 2.0, 22, true},
                                                         {"Metal sleeve - Short pin", 2.0, 18, true}};

}  // namespace generic
