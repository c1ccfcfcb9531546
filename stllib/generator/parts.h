#pragma once

#include <vector>

#include "stllib/store/stl.h"

/// The bodies of the generic catalogue, in millimetres. The axis is z, up towards the crown; an implant's platform lies
/// at 0, and what screws into it reaches below 0.
namespace generic {

using Mesh = std::vector<stllib::StlTriangle>;

enum class Connection { ConicalNarrow, Conical, InternalHex, ExternalHex };
/// How far the connection stands above the platform, and how far an abutment reaches into the implant.
double ConnectorHeight(Connection connection);
double Engagement(Connection connection);

enum class Shape { Tapered, Parallel };
Mesh Implant(Shape shape, Connection connection, double diameter, double length);
/// One piece, with a ball for a denture above the gum.
Mesh BallImplant(double diameter, double length);
inline constexpr double kBallHeight = 4.5;

/// `angle` in degrees leans the post, and with it the screw channel, towards +x.
Mesh Abutment(Connection connection, double diameter, double collar, double angle);
Mesh HealingAbutment(Connection connection, double diameter, double height);
Mesh MultiUnitAbutment(Connection connection, double collar);
Mesh ScanBody(Connection connection);

/// Fit on a multi-unit abutment's cone; 0 is its shoulder.
Mesh TemporaryCylinder();
Mesh MultiUnitScanBody();

Mesh Sleeve(double outer, double inner, double length, double lipDiameter, double lipHeight);
/// Where a guide leads a pin without one: as thin as can be seen.
Mesh PinWay(double outer, double inner, double length);
Mesh FixationPin(double diameter, double length);
/// What stands in a printed model for an implant.
Mesh Analog(Connection connection, double length = 12);
Mesh PinAnalog(double diameter);

}  // namespace generic
