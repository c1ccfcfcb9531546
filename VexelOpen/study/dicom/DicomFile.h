#pragma once

#include <memory>
#include <vector>

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/dicom/PixelFormat.h"

class DicomElements;

/// An image file whose header has been read and found sound; its frames are read on demand.
class DicomFile {
public:
    static Result<DicomFile> Open(const QString& path);

    const ImageDicomData& header() const { return m_header; }
    const PixelFormat& format() const { return m_format; }
    bool isCompressed() const;

    /// Reads frames one after the other. Each thread needs its own; the file must outlive it.
    class Frames;

private:
    std::shared_ptr<const DicomElements> m_elements;
    PixelFormat m_format;
    ImageDicomData m_header;
};

class DicomFile::Frames {
public:
    explicit Frames(const DicomFile& file);
    ~Frames();
    /// `count` of the file's pixels as the program's values.
    Status Grey(int frame, std::int16_t* values);
    /// Red, green and blue of each pixel.
    Status Colours(int frame, std::uint8_t* triples);

private:
    struct Data;
    std::unique_ptr<Data> m;
};
