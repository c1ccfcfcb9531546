#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/topology.h"
#include "foundation/Job.h"

class vtkPoints;

/// A working copy of a mesh whose holes can be picked and filled one by one, and which can be remeshed. Points keep
/// their ids while holes are filled; new ones follow. What fails, or finds no hole, changes nothing.
///
/// There are two lists of holes, each as it was when it was collected: one for filling plainly, and the X one for
/// fillings that callers shape themselves.
class xOpenMesh {
public:
    explicit xOpenMesh(xPolyData* source);
    void GetPolyData(xPolyData* target) const;

    void InitializeFillHoles() { m_holes = Collect(); }
    void InitializeXFillHoles() { m_xHoles = Collect(); }
    void ClearFillHoles() { m_holes = {}; }
    void ClearXFillHoles() { m_xHoles = {}; }
    /// Multiplies areas when a filling's triangles are chosen, for meshes that are placed larger or smaller.
    void xFillHoleSetAreaScalingFactor(float factor) { m_areaScale = factor; }
    /// Whether there are as many holes in the X list.
    bool SameHoleInfo(const std::vector<int>& holes) const { return m_xHoles.size() == static_cast<int>(holes.size()); }

    struct HoleInfo {
        unsigned long edgeCount = 0;
        double diagonal = 0, perimeter = 0;
        ml::vec3f centroid;
    };
    int GetHoleCount() const { return m_holes.size(); }
    HoleInfo GetHoleInfo(int hole) const { return Measure(m_holes[hole]); }

    Status FillAllHoles(bool keepLargest, Job& job = Job::Silent()) const;
    Status FillHole(int index, Job& job = Job::Silent()) const;
    /// The first hole whose figures differ from these by less than the tolerances.
    Status FillHole(int edgeCount, float perimeter, int countTolerance, float perimeterTolerance,
                    Job& job = Job::Silent()) const;
    Status FillHole(vtkPoints* loop, int countTolerance, float perimeterTolerance, Job& job = Job::Silent()) const;
    /// One hole for each line of the mesh.
    Status FillHoles(xPolyData* curves, int countTolerance, float perimeterTolerance, Job& job = Job::Silent()) const;
    /// The first hole whose centre is nearer than the tolerance.
    Status FillHole(const float* center, float distanceTolerance, Job& job = Job::Silent()) const;

    /// Of the X list the first hole with about that many edges and that centre. Without `fair` only triangles between
    /// its points are added. `triangles`, which may be null, gets them.
    Status XFillHole(int edgeCount, int countTolerance, const float* center, float distanceTolerance, bool fair,
                     std::vector<std::array<int, 3>>* triangles, Job& job = Job::Silent()) const;
    /// Fills the holes of the X list that begin at a point whose mask byte is 0.
    Status XFillAllHolesProtection(const std::vector<unsigned char>& protection, Job& job = Job::Silent()) const;

    /// These may renumber points: collect the holes again. Masks have one byte a point, or are empty; they come back
    /// for the new points.
    Status CollapseShortBoundaryEdges(double maxLength) const;
    Status CollapseShortBoundaryEdges(double maxLength, std::vector<unsigned char>& protection) const;
    Status IsotropicRemesh(double targetLength, std::vector<unsigned char>& protection, bool splitCollapseOnly,
                           bool projectToSurface, int iterations, bool smooth, Job& job = Job::Silent()) const;
    Status EqualizeValence(double, std::vector<unsigned char>& protection, bool, bool projectToSurface, int iterations,
                           bool smooth, Job& job = Job::Silent()) const;
    Status Decimate(double ratio, std::vector<unsigned char>& protection, bool toFaceCount, double maxAspectRatio,
                    double maxEdgeLength, Job& job = Job::Silent()) const;

private:
    using rims = ml::topology::id_lists;
    struct recipe {
        bool refine = true, byArea = false;
        float areaScale = 1;
    };
    rims Collect() const;
    HoleInfo Measure(std::span<const int> rim) const;
    Status Fill(const rims& from, const std::vector<int>& holes, const recipe& how,
                std::vector<std::array<int, 3>>* triangles, Job& job) const;

    xPolyDataPtr m_mesh;
    rims m_holes, m_xHoles;
    float m_areaScale = 1;
};
