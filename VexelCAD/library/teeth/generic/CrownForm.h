#pragma once

#include <array>
#include <vector>

namespace generic_teeth {

/// Measures of one kind of crown, in millimetres. Places are fractions of the half width and half depth, x towards the
/// back of the arch and y to the cheek or lip.
struct CrownForm {
    /// How far the crown reaches to one side, from its neck to its top.
    using Outline = std::array<double, 7>;
    struct Cusp {
        double x, y;
        double drop;          ///< below the highest one, in millimetres
        double turn;          ///< degrees by which its ridges are turned, against the clock as seen from above
        double along;         ///< slope of its ridges towards its neighbours in the row
        double inner, outer;  ///< slopes towards the middle of the crown and away from it
    };
    /// A rim between the cusps at the mesial or distal end.
    struct Rim {
        double x, y, drop, across, along;
    };
    /// A groove on the side of the crown, which fades towards the neck.
    struct Groove {
        double x;
        bool outer;
        double depth, width, low;  ///< ends at this part of the height
    };

    double width, depth, height;
    Outline mesial, distal, outer, inner;
    double square;            ///< corners of the section: 0 an oval, 1 a rounded rectangle
    double skew;              ///< shifts the outer side to the front
    double scallop;           ///< how far the neck's line rises between the teeth
    std::vector<Cusp> cusps;  ///< none: an incisor
    std::vector<Rim> rims;
    std::vector<Groove> grooves;
    // Of front teeth.
    double hollow = 0;                          ///< depth of the fossa behind the edge
    double mesialCorner = 0, distalCorner = 0;  ///< how much the edge's ends are rounded off
    double ridge = 0;                           ///< of canines, in the middle of the outer side

    /// `place` 1 to 8 from the midline.
    static const CrownForm& Of(int place, bool upper);
};

}  // namespace generic_teeth
