/*
 * Joins the header, the pixel format and the frame reader into one image file. Open reads the
 * elements, derives the format from them and then the header from both, and stops at the first of
 * the first two steps that fails. Frames reads one frame at a time into a buffer of its own and
 * hands it on as grey values or as colour triples.
 */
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
    // Has to come before the two moves below, which empty what it reads from.
    file.m_header = ReadHeader(*elements, *format);
    file.m_format = std::move(*format);
    file.m_elements = std::make_shared<DicomElements>(std::move(*elements));
    return file;
}

bool DicomFile::isCompressed() const {
    return m_elements->pixels().encapsulated;
}

// The buffer is reused from frame to frame, which is why each thread needs its own Frames.
struct DicomFile::Frames::Data {
    explicit Data(const DicomFile& file)
        : file(file),
          pixels(static_cast<std::size_t>(file.format().Pixels())),
          reader(*file.m_elements, file.format()) {}

    /// Frames may have a scale of their own.
    GreySamples SamplesOf(int frame) const {
        const ImageDicomData& header = file.header();
        double slope = header.rescaleSlope, intercept = header.rescaleIntercept;
        // A frame may override slope and intercept separately; what it lacks comes from the
        // header.
        if (header.dimensions[2] > 1) {
            if (const auto own = file.m_elements->frameNumbers(frame, 0x00281053); !own.empty()) slope = own[0];
            if (const auto own = file.m_elements->frameNumbers(frame, 0x00281052); !own.empty()) intercept = own[0];
        }
        return {file.format(), header, slope, intercept};
    }

    const DicomFile& file;
    std::size_t pixels;
    FrameReader reader;
    std::vector<std::uint8_t> bytes;
};

DicomFile::Frames::Frames(const DicomFile& file) : m(std::make_unique<Data>(file)) {}
DicomFile::Frames::~Frames() = default;

// The caller provides room for one value per pixel of a single frame.
Status DicomFile::Frames::Grey(int frame, std::int16_t* values) {
    if (Status read = m->reader.Read(frame, m->bytes); !read) return read;
    m->SamplesOf(frame).Convert(m->bytes.data(), m->pixels, values);
    return {};
}

Status DicomFile::Frames::Colours(int frame, std::uint8_t* triples) {
    if (Status read = m->reader.Read(frame, m->bytes); !read) return read;
    // Counts on the reader to have left three bytes per pixel in the buffer.
    std::copy_n(m->bytes.begin(), m->pixels * 3, triples);
    return {};
}
