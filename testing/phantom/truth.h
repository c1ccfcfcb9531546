#pragma once

#include <array>
#include <string>
#include <vector>

namespace phantom {

/// Millimetres in patient coordinates: x to the patient's left, y to the back, z up.
using Point = std::array<double, 3>;
using Line = std::vector<Point>;

enum class Jaw { Upper, Lower };

struct ToothTruth {
    int fdi = 0;
    Point cervix{};             ///< where the axis passes from the root into the crown
    Point axis{};               ///< unit vector from the root to the crown
    Point distal{}, outward{};  ///< unit vectors of the crown: away from the midline, and to cheek or lip
    Point tip{};                ///< highest point of the crown along the axis
    std::vector<Point> apices;  ///< the ends of the roots
    double width = 0;           ///< mesiodistal, at its widest
    double crownHeight = 0, rootLength = 0;
};

/// A place without a tooth.
struct GapTruth {
    int fdi = 0;
    Point crest{};     ///< on the bone
    Point axis{};      ///< unit vector out of the bone, where the tooth's axis would be
    double width = 0;  ///< shortest way between the neighbouring teeth; 0 if one of them is missing too
};

struct CanalTruth {
    Line centre;  ///< from the mandibular foramen to the mental foramen
    double radius = 0;
};

struct MarginTruth {
    int fdi = 0;
    Line line;  ///< closed; the last point isn't the first one again
};

struct ImplantTruth {
    int fdi = 0;
    Point platform{};  ///< middle of the shoulder, where the scan body sits
    Point axis{};      ///< unit vector out of the bone
    Point flat{};      ///< unit vector from the axis to the scan body's flat
    double diameter = 0, length = 0;
    double scanBodyHeight = 0, scanBodyDiameter = 0;
    bool isCoded = false, hasSlot = false;  ///< a healing abutment stands there instead
};

struct Truth {
    std::vector<ToothTruth> teeth;  ///< quadrant by quadrant, from the midline back
    std::vector<GapTruth> gaps;
    CanalTruth leftCanal, rightCanal;
    Line upperArch, lowerArch;  ///< through the middle of the crowns at their contacts, from right to left
    Point occlusalPoint{}, occlusalNormal{};
    std::vector<MarginTruth> margins;
    std::vector<ImplantTruth> implants;
    std::array<Point, 2> rod{};  ///< middles of the rod's end faces, 10.00 mm apart
    double rodRadius = 0;
    Point ball{};
    double ballRadius = 0;
};

std::string ToJson(const Truth& truth);

}  // namespace phantom
