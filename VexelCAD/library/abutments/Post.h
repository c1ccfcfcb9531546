#pragma once

#include "VexelCAD/library/abutments/Rings.h"
#include "foundation/Result.h"

enum class TAbutmentKind : int { Waxup, Telescopic, Anatomical };
enum class TAbutmentShape : int { Standard, Cylindrical, Angular };

/// What the part of an abutment above its margin looks like. Lengths in mm, angles in degrees.
struct TAbutmentParams {
    TAbutmentKind Kind = TAbutmentKind::Waxup;
    bool FlatTop = true;
    float ShrinkValue = 0.75f;  ///< of a waxup abutment: how far its wall stands within the margin
    float Diameter = 1.1f;      ///< of a telescopic one: of the fillet between shoulder and wall
    float Height = 2.9f;        ///< above the highest place of the margin
    float Angle = 5;            ///< by which the wall tapers, both sides together; of an anatomical one: each side
    float BottomRadius = 0.5f;  ///< of an anatomical one: between its shoulder and its wall,
    float TopRadius = 0.5f;     ///< and of the edges that flat tops leave
    TAbutmentShape Shape = TAbutmentShape::Standard;
    float ShapeRotation = 0;     ///< of an angular one
    float TubeThickness = 0.2f;  ///< of the wall around the screw channel
    bool ExtendTube = true;      ///< the channel goes on through the crown
    bool operator==(const TAbutmentParams&) const = default;
};

namespace abutments {

/// The control rings above the margin, which itself isn't among them. `direction` is the one in which a crown comes
/// off. Fails when there is no room for them within the margin.
Result<Rings> StartPost(const Ring& margin, const ml::vec3f& direction, const TAbutmentParams& params);

/// Cuts an anatomical abutment off. With a height it is a bowl, or below 0 a dome, of that radius.
struct FlatTop {
    ml::vec3f origin, normal;  ///< out of the abutment
    float radius = 5, height = 0;
    bool operator==(const FlatTop&) const = default;
};

struct Post {
    Rings rings;  ///< of the surface, with the margin first
    ml::vec3f top;
    std::size_t wall, wallEnd;  ///< the rings between which the wall is straight
};
Post SamplePost(const Ring& margin, const Rings& controls, const ml::vec3f& direction, const TAbutmentParams& params);

}  // namespace abutments
