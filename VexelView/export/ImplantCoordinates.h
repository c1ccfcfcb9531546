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

/// Writes where drills for the planned implants enter, go and end, for machines that work in the scan's frame.
Status ExportImplantCoordsToTXT(const TObject3DCollection& items, const TRawData& volume, const ScanFrame& scan,
                                bool mandible, const QString& path);
