#pragma once

#include <QString>
#include <array>
#include <memory>
#include <span>

#include "foundation/Result.h"

/// Writes the images of a CT series, one file each.
class DicomSeriesWriter {
public:
    using Vector = std::array<double, 3>;

    /// What all the images say. Lengths are in mm.
    struct Series {
        QString imageType;  ///< such as ORIGINAL\\PRIMARY\\AXIAL
        QString patientName, patientId, patientBirth;
        QString studyUid;  ///< empty for a study of its own
        QString description;
        Vector right, down;  ///< where the columns and the rows of an image go on
        int columns, rows;
        double columnSpacing, rowSpacing, sliceSpacing, thickness;
        double slope = 1, intercept = 0;  ///< make Hounsfield units of what is stored
        double windowCenter, windowWidth;
    };

    explicit DicomSeriesWriter(const Series& series);
    ~DicomSeriesWriter();

    /// `corner` is the middle of the first value. Numbers begin with 1.
    Status Write(std::span<const short> values, const Vector& corner, int number, const QString& folder);

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};
