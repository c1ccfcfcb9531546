#pragma once

#include <QString>
#include <array>

#include "foundation/Result.h"

class TObject3DCollection;
class TRawData;

/// The frame of a surface scan that was matched to the volume; matrices row by row.
struct ScanFrame {
    std::array<double, 16> UserMatrix, RegistrationMatrix;
    std::array<double, 3> Translation{};
};

/// The jaw that the plan is for: 1 the upper one, -1 the lower one. The panoramic curve tells it, or the teeth of the
/// implants. 0 when neither does.
int FindPlannedJaw(const TObject3DCollection& items);

/// Writes where drills for the planned implants enter, go and end, for machines that work in the scan's frame. An
/// unknown jaw is left out.
Status ExportImplantCoordsToTXT(const TObject3DCollection& items, const TRawData& volume, const ScanFrame& scan,
                                int jaw, const QString& path);
