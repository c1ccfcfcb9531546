#pragma once

#include <array>
#include <random>

#include "VexelCAD/library/curves/registration/xIterativeClosestPointTransform.h"

/// One run of a registration: the landmarks, which move onto the target step by step, and their pairs.
class xIterativeClosestPointTransform::Iteration {
public:
    explicit Iteration(xIterativeClosestPointTransform& settings);

    void MatchCentroids();
    void DrawLandmarks();
    void FindPairs();
    void WeighPairs();
    /// The step that the pairs ask for, without making it; false when they don't say.
    bool Fit();
    /// Moves the landmarks by that step and returns how far they went.
    float Move();
    /// Goes on by the planes of the target's surface, as long as that brings the surfaces closer. The last steps of
    /// pairing points are small ones, and surfaces slide along each other too slowly by them.
    void Polish();
    const std::array<double, 16>& Matrix() const { return m_matrix; }
    /// The part of the landmarks that is nearer to the target than the distance.
    double PartBelow(float distance) const;

private:
    /// The triangles around a target point, side by side: most landmarks keep their partner from step to step.
    struct surroundings {
        int center = -1;
        std::vector<ml::vec3f> corners;
    };

    /// Where the whole transform so far brings them.
    void PlaceLandmarks();
    float WeightByNormals(std::size_t i, float distance, bool mostAreNear);
    void DropOutliers();
    double MeanGap2() const;
    bool Apply(const std::optional<std::array<double, 16>>& step);
    int Nearest(std::size_t i);
    bool CanPolish() const;
    int BestOfNearest(const ml::vec3f& point, const ml::vec3f& normal) const;
    ml::vec3f OnSurface(const ml::vec3f& point, int nearest, surroundings& known) const;

    xIterativeClosestPointTransform& m_self;
    std::span<const ml::vec3f> m_source, m_target, m_sourceNormals, m_targetNormals;
    std::shared_ptr<const ml::topology::point_poly_connectivity> m_around;  // the target's points
    std::span<const ml::triangle_ids> m_triangles;
    float m_spacing;  // of the target's points, roughly
    std::vector<int> m_order;
    std::mt19937 m_random;
    std::size_t m_count;

    // For each landmark.
    std::vector<int> m_ids;
    std::vector<ml::vec3f> m_points, m_normals, m_goals;
    std::vector<int> m_pairs;
    std::vector<surroundings> m_known;
    /// Where it was when its partner was last searched, and how far from that.
    struct search {
        ml::vec3f place;
        float distance = std::numeric_limits<float>::max();
    };
    std::vector<search> m_searches;
    float m_tolerance = 0;  ///< by how much a partner may be further than the nearest point
    std::vector<float> m_distances, m_weights, m_badness;
    std::vector<unsigned char> m_isFar;

    std::array<double, 16> m_matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, m_step{};
};
