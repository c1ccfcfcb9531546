#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "VexelOpen/study/dicom/PixelFormat.h"

class DicomElements;
class QIODevice;

/// Reads and unpacks the frames of one file, one at a time.
class FrameReader {
public:
    /// The elements must outlive the reader.
    FrameReader(const DicomElements& elements, const PixelFormat& format);
    ~FrameReader();

    /// Samples in the byte order of this machine, colours as RGB triples; `bytes` keeps its memory between calls.
    Status Read(int frame, std::vector<std::uint8_t>& bytes);

private:
    Status ReadPlain(int frame, std::vector<std::uint8_t>& bytes);
    Result<std::vector<std::uint8_t>> Packed(int frame);

    const DicomElements& m_elements;
    PixelFormat m_format;
    std::unique_ptr<QIODevice> m_device;
};
