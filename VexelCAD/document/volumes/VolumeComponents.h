#pragma once

#include <vtkSmartPointer.h>

#include <vector>

#include "VexelCAD/document/volumes/VoxelExtent.h"

class vtkImageData;

/// The pieces of a body of voxels, which is where values aren't below 0. Pieces hang together through the faces of
/// their voxels; the largest one comes first.
class VolumeComponents {
public:
    /// The volume has to outlive this and mustn't change.
    explicit VolumeComponents(vtkImageData* volume);

    int GetCount() const { return static_cast<int>(m_pieces.size()); }
    long GetVoxels(int piece) const { return m_pieces[piece].voxels; }
    /// One piece as a volume of its own on the same grid, with `margin` mm around it.
    vtkSmartPointer<vtkImageData> Extract(int piece, double margin) const;
    VoxelExtent GetExtent(int piece) const { return m_pieces[piece].extent; }
    /// Takes a piece out of a volume like the one that was given.
    void Remove(int piece, vtkImageData* from) const;

private:
    /// Voxels of one piece in a row: from `begin` to before `end`.
    struct Run {
        int row, begin, end, piece;
    };
    struct Piece {
        long voxels = 0;
        VoxelExtent extent;
    };
    template <class Visit>
    void EachRun(int piece, Visit&& visit) const;

    vtkImageData* m_volume;
    std::vector<Run> m_runs;
    std::vector<Piece> m_pieces;
};
