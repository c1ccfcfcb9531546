#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkImageData;
class vtkPoints;
class xPolyData;

/// A sleeve in a guide. The origin is the middle of its outer end, and the direction leads from there to the implant.
struct GuideSleeve {
    ml::vec3d Origin, Direction, Across;
    double Diameter = 0;  ///< of the support around it
    double Height = 0;    ///< of the support, from the outer end inwards

    bool operator==(const GuideSleeve&) const = default;
};

/// The axes of a sleeve: z inwards, x and y across.
struct SleeveAxes {
    explicit SleeveAxes(const GuideSleeve& sleeve)
        : z(normalized(sleeve.Direction)), x(normalized(sleeve.Across - z * dot(sleeve.Across, z))), y(cross(z, x)) {}

    ml::vec3d z, x, y;
};

/// Shapes the body of a guide, a volume of floats above 0 inside, around its sleeves.
class SleeveCarver {
public:
    /// Changes the volume, which has to outlive this.
    explicit SleeveCarver(vtkImageData* volume);

    struct Shape {
        vtkPoints* Contour = nullptr;  ///< the support's outline in the sleeve's x and y; null: a circle
        double Offset = 0;             ///< grows the outline
        double Length = 0;
        double Angle = 0;  ///< in radians; the shape widens with the depth by 2 mm at most
    };

    /// Adds a column that stands on the plane of the outer end and reaches up to the body's surface on the far side, or
    /// to the lines of `border`, which may be null; at most as far as the length says.
    void AddSupport(const GuideSleeve& sleeve, const Shape& shape, xPolyData* surface, xPolyData* border);
    /// Clears the way to the sleeve: all within the outline before the plane of its outer end.
    void ClearAccess(const GuideSleeve& sleeve, const Shape& shape);
    /// Rounds off the places that were changed.
    void SmoothChanges();

private:
    class Frame;

    vtkImageData* m_volume;
    float* m_voxels;
    std::vector<unsigned char> m_changed;
};
