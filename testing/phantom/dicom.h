#pragma once

#include <filesystem>
#include <string>

#include "foundation/Result.h"
#include "testing/phantom/volume.h"

namespace phantom {

enum class Syntax { Uncompressed, JpegLossless, Rle };

struct DicomOptions {
    Syntax syntax = Syntax::Uncompressed;
    std::string patientName = "Sample^Patient";  ///< UTF-8
    std::string characterSet = "ISO_IR 100";     ///< defined term(s), e.g. "ISO_IR 144" for a Cyrillic name
    std::string patientId = "QV-0001";
    std::string description = "CBCT both jaws";
    std::vector<int> missingSlices;  ///< counted from the lowest slice
    bool uneven = false;             ///< every other slice of the upper half is left out
    bool shuffled = false;           ///< file names and instance numbers in no order
    int series = 1;                  ///< number of this series in its study; another one has its own UIDs
};

/// Writes one file a slice into `folder`, which is made when it isn't there. Files of other series stay.
Status WriteDicom(const std::filesystem::path& folder, const Volume& volume, const DicomOptions& options = {});

}  // namespace phantom
