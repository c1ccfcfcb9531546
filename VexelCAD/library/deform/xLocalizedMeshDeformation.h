#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/ml/vec3.h"

class xPolyData;

/// Deforms a mesh near some points that are dragged, while others are held; masks have one byte a point. The rest is
/// elastic as far as the dragged points reach it without crossing held ones. A drag may come in many steps, each of
/// which goes on from the one before. Not for two threads at once.
class xLocalizedMeshDeformation {
public:
    using Points = std::vector<ml::vec3d>;
    using Mask = std::vector<unsigned char>;

    struct TOptions {
        double sparsityWeight = 10000;  ///< how strongly points resist small moves
        double threshold = 0;           ///< from this move on they don't; 0: a hundredth of the mesh's size
        double rho = 0;                 ///< how fast the steps follow; 0: by the mesh
        double constraintWeight = 1e8;  ///< of dragged and held points
        int iterations = 5;             ///< for each step of a drag
    };

    xLocalizedMeshDeformation();
    ~xLocalizedMeshDeformation();

    /// Prepares drags that keep the surface as rigid as possible. False for unusable input, or without dragged points.
    bool Initialize(xPolyData* mesh, const Mask& movingMask, const Mask& fixedMask, const TOptions& options);
    /// Prepares a quick preview instead: each point follows the dragged ones by its weight, from 0 to 1.
    bool InitializeInfluencePreview(xPolyData* mesh, const Mask& movingMask, const Mask& fixedMask,
                                    const std::vector<double>& influenceWeights);
    bool IsInitialized() const { return m_initialized; }

    /// Takes one target for each of GetMovingIds(). Previews change only what moves, so give them the same output each
    /// time. False, and nothing written, when something doesn't fit.
    bool Deform(const Points& targets, Points& output);
    /// Back to rest, for a new drag.
    void ResetCurrentToRest();

    bool SetInfluenceWeights(const std::vector<double>& weights);
    /// Previews push points of middling weight out along their normals, or in for negative amounts.
    void SetCompressionBulge(double amount, double scale);

    const Points& GetRestPositions() const { return m_rest; }
    const std::vector<int>& GetMovingIds() const { return m_movingIds; }  ///< ascending
    const std::vector<int>& GetActivePreviewIds() const { return m_activeIds; }
    double GetThreshold() const { return m_threshold; }
    double GetRho() const { return m_rho; }

    /// Pulls short offsets to zero; from the threshold on they stay.
    static ml::vec3d ShrinkOffset(const ml::vec3d& offset, double area, double stiffness, double threshold, double rho);
    static Mask BuildElasticMask(std::size_t count, const Mask& movingMask, const Mask& fixedMask);

private:
    struct solver;

    bool InitializeInternal(xPolyData* mesh, const Mask& movingMask, const Mask& fixedMask);
    bool ReadMesh(xPolyData* mesh);
    void FindRegions();
    bool BuildSolver();
    void ComputeRotations();
    bool SolveCoordinates(const Points& targets);
    void ApplyShrinkageAndDualUpdate();
    void ReadNormals(xPolyData* mesh);
    bool DeformWithInfluencePreview(const Points& targets, Points& output);
    double ComputeVolumetricOffsetLimit() const;

    TOptions m_options;
    double m_threshold = 0, m_rho = 0, m_meanEdgeLength = 0;
    double m_bulgeAmount = 0, m_bulgeScale = 0;
    bool m_initialized = false, m_previewPrimed = false;
    Points m_rest, m_current, m_normals;
    std::vector<double> m_areas;  ///< of the surface around each point; all together 1
    xMeshLibrary::TWeightedPointConnectivity m_connectivity;
    Mask m_moving, m_fixed, m_elastic;
    std::vector<unsigned char> m_hops;  ///< from the dragged points to near elastic ones; 0 for others
    std::vector<int> m_movingIds, m_activeIds, m_deactivatedIds;
    std::vector<double> m_influence;  ///< empty unless previews are shown
    std::unique_ptr<solver> m_solver;
};
