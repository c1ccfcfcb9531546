#pragma once

#include <QString>

#include "VexelView/views/ViewPlane.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class TRawData;

/// Slices of the volume parallel to a plane, as a series of their own in the patient's study.
struct SeriesRequest {
    ViewPlane Plane;
    double Thickness = 0, Spacing = 1;  ///< mm; a slab shows its mean
    double Range = 1;                   ///< part of the volume's depth, around the plane
    QString Description, StudyUid;
};

/// How many slices that gives.
int SliceCount(const TRawData& volume, const SeriesRequest& request);
/// Writes a file a slice into a new folder. After a failure or a cancel there is none.
Status WriteSeries(const TRawData& volume, const SeriesRequest& request, const QString& folder, Job& job);
