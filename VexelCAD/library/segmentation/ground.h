#pragma once

#include <array>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// No crown reaches so far from its mark. In mm.
inline constexpr float crownReach = 12.6f;

/// The scan with even triangles, and how it bends.
struct ToothGround {
    struct Neighbour {
        int id;
        float bend;  ///< of the surface between the two, in 1/mm; positive in a groove
        /// `beside`: a papilla, from which even the faintest groove has to part the crown.
        double Weight(bool beside) const;
    };
    std::vector<ml::vec3f> points;
    std::vector<int> offsets;
    std::vector<Neighbour> neighbours;  ///< of point i from offsets[i] on
    std::vector<ml::vec3f> normals;
    std::vector<float> areas;
    ml::rtree::points tree;

    /// Where each point of the scan lies here.
    struct Place {
        std::array<int, 3> corners;
        std::array<float, 3> shares;
    };
    std::vector<Place> places;
    ml::topology::id_lists scan;  ///< the neighbours of its points

    std::span<const Neighbour> Around(int i) const {
        return {neighbours.data() + offsets[i], neighbours.data() + offsets[i + 1]};
    }
    void Measure(xPolyData& mesh);
    void Place(xPolyData& mesh, std::span<const ml::vec3f> scanned);
    void Mark(const ToothMark& mark, std::vector<int>& fixed) const;
    std::vector<int> Fix(std::span<const ToothMark> marks) const;
    ml::vec3f FindUp(std::span<const ToothMark> marks) const;
    /// `found` tells to whom points seem to belong without that. Marks the surroundings of papillae; empty without any.
    std::vector<unsigned char> FixPapillae(std::span<const ToothMark> marks, const std::vector<int>& found,
                                           std::vector<int>& fixed) const;
    void FixPapilla(const ToothMark& left, const ToothMark& right, const ml::vec3f& up, const std::vector<int>& found,
                    std::vector<int>& fixed, std::vector<unsigned char>& beside) const;
};
