#pragma once

#include <QString>

#include "foundation/Job.h"
#include "foundation/Result.h"

class TObject3DCollection;
class TRawData;
class TSurface;

/// A plan for a system that guides the drill while it works: the images, the implants, the canals and the bone.
struct NavidentCase {
    const TObject3DCollection& items;
    const TRawData& volume;
    const TSurface* bone = nullptr;
    QString id = {};            ///< the project's name; empty: the patient's number
    int level = 0, window = 0;  ///< of the grey values, as the axial view shows them

    /// Everything in the millimetres of that system, which begin half a voxel behind the middle of the first one.
    Status WriteTo(const QString& folder, Job& job = Job::Silent()) const;
    /// The same folder packed and enciphered, as that system opens it.
    Status Pack(const QString& file, const QString& password, Job& job = Job::Silent()) const;
};
