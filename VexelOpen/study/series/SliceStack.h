#pragma once

#include <QStringList>
#include <vector>

#include "VexelOpen/study/series/Vec.h"
#include "foundation/Result.h"

struct ImageDicomData;

/// One slice that a file holds.
struct Slice {
    const ImageDicomData* header = nullptr;
    int file = 0;
    int frame = 0;
    Vec position{};  ///< centre of its first pixel, mm
};

/// Slices in their order in space and the even stack that the volume is made of.
struct SliceStack {
    /// What one level of the volume shows: a slice, a mixture of two neighbours, or nothing where too many
    /// slices are missing.
    struct Level {
        int first = -1;
        int second = -1;
        double share = 0;  ///< of the second
    };
    std::vector<Slice> slices;
    std::vector<Level> levels;
    Vec origin{};                ///< centre of the first voxel
    std::array<Vec, 3> steps{};  ///< from one voxel to the next along a row, a column, the stack
    QStringList warnings;

    /// Fails with a sentence when the headers don't tell the true shape.
    static Result<SliceStack> Build(std::vector<Slice> slices, int maxSlices);
};

/// Direction in which slices follow each other.
Vec NormalOf(const ImageDicomData& header);
/// Whether two slices can belong to one volume.
bool SameShape(const ImageDicomData& a, const ImageDicomData& b);
