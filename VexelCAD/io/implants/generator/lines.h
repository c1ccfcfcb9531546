#pragma once

#include "VexelCAD/io/implants/generator/Library.h"
#include "stllib/generator/parts.h"

/// The lines of implants that the generic libraries have.
struct Size {
    double diameter, length;
};
struct Line {
    const char *folder, *name, *geometry, *connection;
    generic::Shape shape;
    generic::Connection fit;
    std::vector<Size> sizes;
};
extern const std::vector<Line> kLines;
inline constexpr double kCollar = 0.8;  // of their titanium bases

/// What holds for all sizes of a line.
void AddValues(Library& library, const Line& line);
