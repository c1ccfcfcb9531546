#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

/// The voxels of a study as its loader hands them over. They stay shared: the planner makes no copy,
/// and whoever lets go last frees them.
struct VolumeSource {
    std::shared_ptr<short[]> Voxels;  ///< x fastest, then rows, then slices
    std::uint64_t Count = 0;          ///< how many there really are
    std::array<int, 3> Dims{};
    std::array<double, 3> Spacing{1, 1, 1};                    ///< mm
    std::array<double, 9> Cosines{1, 0, 0, 0, 1, 0, 0, 0, 1};  ///< rows: along a row, down a column, slice normal
    /// Millimetre position of each slice: all x, then all y, then all z. Needed to arrange.
    std::vector<double> Positions;
    int WindowLevel = 600;
    int WindowWidth = 1200;
    /// Sort the slices, fill gaps and turn the grid into the patient's axes. A saved project's volume is arranged
    /// already.
    bool Arrange = true;
};

/// What the user's settings say about a new volume.
struct VolumeSettings {
    int BoneHU = 1000;
    int OverrideDefaultWL = 1;  ///< 1: the window below, 2: the whole range of values, else the study's own
    int DefaultWW = 4000;
    int DefaultWL = 1000;
    bool IgnoreXYPatientCoords = false;
    bool OpenedFromProject = false;

    /// As the program's settings have them.
    static VolumeSettings Read();
};
