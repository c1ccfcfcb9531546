#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// A piece of surface, and the same piece spread out in a plane, where lengths stay about as they are.
class FlatPatch {
public:
    using Flat = std::array<float, 2>;  ///< a place in the plane

    /// Null for a piece without a border, or with several.
    static std::shared_ptr<const FlatPatch> On(xPolyDataPtr patch);

    xPolyData* GetMesh() const { return m_mesh.get(); }
    /// Where its points come to lie, and how far along the surface they are from the border.
    const std::vector<Flat>& GetPlaces() const { return m_places; }
    const std::vector<float>& GetToBorder() const { return m_toBorder; }
    Flat GetMiddle() const { return m_middle; }

    struct Under {
        Flat flat{};
        float toBorder = -1;
    };
    /// Below the point of the surface that is nearest.
    Under Find(const ml::vec3f& place) const;

    struct Over {
        ml::vec3f place, normal;
        float toBorder;
    };
    /// Back from the plane; nothing beside the piece.
    std::optional<Over> Lift(const Flat& flat) const;

private:
    xPolyDataPtr m_mesh, m_plane = MakePolyData();
    std::vector<Flat> m_places;
    std::vector<float> m_toBorder;
    Flat m_middle{};
};
