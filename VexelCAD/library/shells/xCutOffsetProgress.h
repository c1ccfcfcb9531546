#pragma once

#include "VexelCAD/library/volume/TSeed.h"
#include "foundation/Job.h"
#include "foundation/jobs/xProgress.h"

class vtkImageData;
class xPolyData;

/// Cuts a shell along a mesh. The shell is what a volume of distances holds between two offsets; with an upper offset
/// of 0 it is all that is 0 or less. From a start voxel on one side of the mesh the shell is kept, as far as it can be
/// reached without crossing the mesh; beyond it values rise above the upper offset, so that the surface at that value
/// ends at the mesh.
/// All that is passed in must outlive the run. After an abort the volume is no longer of use.
class xCutOffsetProgress : public xProgress {
public:
    /// `smoothing` rounds the cut, from 0 to 10. `fold` first replaces values by their distance from the middle
    /// between the offsets, and shifts the offsets by it. A `start` with index -1 is searched for and set.
    xCutOffsetProgress(xPolyData* mesh, vtkImageData* volume, float& lower, float& upper, int smoothing, bool fold,
                       TSeed& start)
        : m_mesh(mesh),
          m_volume(volume),
          m_lower(lower),
          m_upper(upper),
          m_smoothing(smoothing),
          m_fold(fold),
          m_start(start) {}

    void Execute() override;
    void Abort() override { m_job.Cancel(); }

    /// A voxel at the edge of what remains, beside the cut; a further cut can start there. Index -1 when the mesh
    /// didn't cut the shell, which then is as it was.
    const TSeed& GetLastInsideSeed() const { return m_lastInside; }

private:
    xPolyData* m_mesh;
    vtkImageData* m_volume;
    float& m_lower;
    float& m_upper;
    int m_smoothing;
    bool m_fold;
    TSeed& m_start;
    TSeed m_lastInside{Unset()};
    Job m_job;

    static TSeed Unset() {
        TSeed seed;
        for (int& i : seed.index) i = -1;
        return seed;
    }
};
