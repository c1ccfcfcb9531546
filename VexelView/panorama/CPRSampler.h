#pragma once

#include <array>
#include <vector>

#include "VexelView/panorama/xCPR.h"

/// One column of a panorama in voxel indices: the place of its middle row, and the steps to the next row and through
/// the slab.
struct CPRSection {
    std::array<float, 3> Middle, Up, Through;
};

/// How the samples through a slab become one value.
struct CPRProjection {
    TFilterMode Mode = TFilterMode::MPR;
    int Half = 0;                ///< samples to each side of the surface
    std::vector<float> Weights;  ///< of every value from -32768 up; empty: all count the same
    float Inner = 1, Outer = 1;  ///< weights of the two sides of the slab
    short Outside = 0;           ///< for what lies outside the volume; such values don't count in a slab

    /// `values`: the samples from step `first` to `last`.
    short operator()(const float* values, int first, int last) const;
};

/// Fills a picture whose size is set, on all cores.
void SampleSections(const xCPR::Input& volume, const std::vector<CPRSection>& sections, const CPRProjection& project,
                    CPRImage& image);
