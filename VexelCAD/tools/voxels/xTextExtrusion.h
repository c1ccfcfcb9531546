#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class xVisualObject;

/// Solid letters on the surface of an object, half in and half out of it, to be cut into it or added to it. All places
/// lie in the world.
class xTextExtrusion {
public:
    QString Text;
    float Size = 1.5f, Depth = 0.75f;  ///< in mm
    float Spacing = 0.4f;              ///< between letters

    /// The object has to live as long as this uses it. Null for none.
    void SetVisualObject(const xVisualObject* object) { m_object = object; }
    /// Lets the text run around the object, where a plane cuts it: the curve next to the point.
    void UpdateContour(const ml::vec3d& point, const ml::vec3d& normal);
    /// Lets it run along a curve, from its start.
    void UpdateContour(std::vector<ml::vec3f> curve);

    /// Makes the letters again. Around the object they begin at the anchor and run more or less in the direction.
    /// False, with an empty mesh, when there is no text, no object or no curve, or when the text is longer than that.
    bool Update(const ml::vec3d& anchor, const ml::vec3d& direction);
    xPolyData* GetMesh() const { return m_mesh.get(); }

private:
    struct Place {
        ml::vec3d point, along, out;
    };
    double StartAt(const ml::vec3d& anchor, const ml::vec3d& direction);
    ml::vec3d At(double way) const;
    Place GetPlace(double way, double width) const;

    const xVisualObject* m_object = nullptr;
    std::vector<ml::vec3f> m_curve;
    std::vector<double> m_ways;  ///< how far along the curve each point is, and its length at the end
    bool m_closed = false;
    const xPolyDataPtr m_mesh = MakePolyData();
};
