#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace smile {

/// How a photograph lies in the patient, as it is seen from the middle of the mouth.
struct PictureFrame {
    ml::vec3f middle;
    ml::vec3f horizontal{1, 0, 0}, vertical{0, 0, 1};
    std::array<float, 4> bounds{};  ///< how far it reaches to the right, to the left, up and down

    bool operator==(const PictureFrame&) const = default;
};

}  // namespace smile

/// A guide over a photograph of the patient, by which teeth are arranged. In space it is a thin plane.
struct xSmileDesignHelperPrimitive {
    /// The numbers are stored in projects.
    enum class TPrimitiveType : int { HorizontalLine = 0, VerticalLine = 1, Curve = 2, ProportionGrid = 3 };

    TPrimitiveType type = TPrimitiveType::HorizontalLine;
    std::vector<ml::vec3f> points;  ///< that the user moves: three of a curve, or the one on which it stands
    smile::PictureFrame picture;
    ml::vec3f horizontal{1, 0, 0}, vertical{0, 0, 1};  ///< its own: it can be turned
    std::array<float, 2> scaling{16.18f, 26.18f};      ///< from a grid's middle to its inner and outer lines
    ml::vec3f planeOrigin;                             ///< the planes' middles are as near to it as can be
    float planeEdge = 0;                               ///< and they are as long as this
    std::array<float, 3> color{};                      ///< red, green, blue
    float opacity = 1;
    bool visible = true;

    /// It lies on another photograph from now on, as straight as that.
    void SetDirections(const smile::PictureFrame& frame);
    /// What is drawn over the photograph.
    std::vector<std::vector<ml::vec3f>> GetLines() const;
    xPolyDataPtr MakePlanes() const;

    /// The mouse went from one place to another. Lines only move across themselves, and stay on the photograph.
    void Translate(const ml::vec3f& from, const ml::vec3f& to);
    /// Only grids become wider.
    void Scale(const ml::vec3f& from, const ml::vec3f& to);
    void Rotate(const ml::vec3f& from, const ml::vec3f& to);

    bool operator==(const xSmileDesignHelperPrimitive&) const = default;
};

namespace smile {

/// Those that every design begins with: two curves along the teeth, the middle and both sides of the smile, and a grid
/// of proportions. `jaws`: where they lie in the patient.
std::vector<xSmileDesignHelperPrimitive> CreateSmileDesignHelperPrimitives(const PictureFrame& frame,
                                                                           const std::vector<xPolyData*>& jaws);

}  // namespace smile
