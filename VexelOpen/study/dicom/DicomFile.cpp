#include "VexelOpen/study/dicom/DicomFile.h"

#include "VexelOpen/study/dicom/DicomElements.h"
#include "VexelOpen/study/dicom/DicomHeader.h"
#include "VexelOpen/study/dicom/FrameReader.h"
#include "VexelOpen/study/dicom/GreySamples.h"

Result<DicomFile> DicomFile::Open(const QString& path) {
    Result<DicomElements> elements = DicomElements::Read(path);
    if (!elements) return tl::unexpected(elements.error());
    Result<PixelFormat> format = PixelFormat::Of(*elements);
    if (!format) return tl::unexpected(format.error());
    DicomFile file;
    file.m_header = ReadHeader(*elements, *format);
    file.m_format = std::move(*format);
    file.m_elements = std::make_shared<DicomElements>(std::move(*elements));
    return file;
}

bool DicomFile::isCompressed() const {
    return m_elements->pixels().encapsulated;
}

struct DicomFile::Frames::Data {
    explicit Data(const DicomFile& file)
        : pixels(static_cast<std::size_t>(file.format().Pixels())),
          reader(*file.m_elements, file.format()),
          samples(file.format(), file.header()) {}

    std::size_t pixels;
    FrameReader reader;
    GreySamples samples;
    std::vector<std::uint8_t> bytes;
};

DicomFile::Frames::Frames(const DicomFile& file) : m(std::make_unique<Data>(file)) {}
DicomFile::Frames::~Frames() = default;

Status DicomFile::Frames::Grey(int frame, std::int16_t* values) {
    if (Status read = m->reader.Read(frame, m->bytes); !read) return read;
    m->samples.Convert(m->bytes.data(), m->pixels, values);
    return {};
}

Status DicomFile::Frames::Colours(int frame, std::uint8_t* triples) {
    if (Status read = m->reader.Read(frame, m->bytes); !read) return read;
    std::copy_n(m->bytes.begin(), m->pixels * 3, triples);
    return {};
}
