#pragma once

#include <array>

#include "VexelView/core/Coordinates.h"

class TRawData;
class xVarororAzerudiDocument;

/// How the images and the plan were moved since the study was read, in its millimetres. Unlike the transform of the
/// teeth setup it is never set back.
class StudyPlace {
public:
    using Matrix = std::array<double, 16>;  ///< row by row

    static StudyPlace& Of(const TRawData& volume);

    const Matrix& Plan() const { return m_plan; }
    /// From places in the study's files to those in the images now.
    const Matrix& Images() const { return m_images; }
    /// False when the images were mirrored: then no body fits the files, and the two below change nothing.
    bool IsKnown() const;
    MmPoint ToFiles(const MmPoint& p) const;
    MmPoint FromFiles(const MmPoint& p) const;

    /// The plan was moved with the images, by a step in the patient's millimetres.
    void Move(const Matrix& step);
    /// The images alone were mirrored.
    void Mirror(const TRawData& volume, int axis);

    void Save(xVarororAzerudiDocument& document) const;
    /// Older projects know the transform of the teeth setup alone.
    void Load(const xVarororAzerudiDocument& document, const Matrix& sinceTeethSetup);

private:
    static constexpr Matrix Identity{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    Matrix m_plan = Identity, m_images = Identity;
};
