/*
 * Reads image files into records and turns records into list entries or pictures. `OpenDicomFile`
 * and `OpenDicomHeader` take the same way through DicomFile, but the first also fills in the
 * samples, packed frame after frame as 16-bit greys or three bytes of colour. `GetImage` relies on
 * that layout to find a frame, while `ParseDicomFileToObjects` needs the header alone.
 */
#include "VexelOpen/study/dcmOpen.h"

#include <QImage>
#include <algorithm>

#include "VexelOpen/study/TDImage.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/dicom/DicomFile.h"
#include "foundation/study/TStudy.h"

namespace {

Status ReadPixels(const DicomFile& file, int frame, ImageDicomData& record) {
    // A negative frame means all. Of 10 frames, -1 reads from 0 with a count of 10, and 4 reads
    // from 4 with a count of 1.
    const int first = frame < 0 ? 0 : frame;
    const int count = frame < 0 ? file.format().frames : 1;
    // A file with no frames fails here as well, also when all are asked for.
    if (first >= file.format().frames) return Fail(Failure::Kind::BadInput, "The file has no such frame.");
    const bool isGrey = file.format().IsGrey();
    const std::size_t frameBytes = record.FrameSamples() * (isGrey ? 2 : 3);
    record.pixels.resize(frameBytes * static_cast<std::size_t>(count));
    // Tells how many frames the record holds, not the file. A frame read alone is therefore frame
    // 0 for `GetImage`.
    record.dimensions[2] = count;
    DicomFile::Frames frames(file);
    for (int i = 0; i < count; ++i) {
        std::uint8_t* out = record.pixels.data() + static_cast<std::size_t>(i) * frameBytes;
        const Status read =
            isGrey ? frames.Grey(first + i, reinterpret_cast<std::int16_t*>(out)) : frames.Colours(first + i, out);
        if (!read) return read;
    }
    return {};
}

}  // namespace

Status OpenDicomFile(const QString& path, ImageDicomData& record, int frame) {
    const Result<DicomFile> file = DicomFile::Open(path);
    if (!file) return tl::unexpected(file.error());
    // Filled apart from the caller's record, because a later frame may fail when earlier ones are
    // already read.
    ImageDicomData whole = file->header();
    if (Status read = ReadPixels(*file, frame, whole); !read) return read;
    record = std::move(whole);
    return {};
}

Status OpenDicomHeader(const QString& path, ImageDicomData& record) {
    const Result<DicomFile> file = DicomFile::Open(path);
    if (!file) return tl::unexpected(file.error());
    record = file->header();
    return {};
}

void ParseDicomFileToObjects(const ImageDicomData& header, TStudy& study, TSeries& series, TDImage& image) {
    study.setValue("patient_id_num", header.patientId);
    study.setValue("patient_name", header.patientName);
    study.setValue("patient_sex", header.patientSex);
    study.setValue("patient_dob", header.patientBirthDate);
    study.setValue("study_instance_UID_real", header.studyInstanceUid);
    study.setValue("study_description", header.studyDescription);
    study.setValue("study_modalities", header.modality);
    study.setValue("study_inst_name", header.institutionName);
    study.setValue("study_ref_phy_name", header.referringPhysician);
    study.setValue("study_datetime", header.studyDateText);
    study.setValue("study_accession_no", header.accessionNumber);

    series.description = header.seriesDescription;
    series.modality = header.modality;
    series.dicomId = header.seriesInstanceUid;
    // Without an id the series number takes its place, less its leading zeros, so that "007" and
    // "7" are the same series. A number of zeros alone ends up empty.
    if (series.dicomId.isEmpty()) {
        series.dicomId = header.seriesNumber;
        while (series.dicomId.startsWith('0')) series.dicomId.remove(0, 1);
    }
    series.date = header.seriesDateText;
    series.spacing = header.spacingBetweenSlicesText;
    series.thickness = header.sliceThicknessText;
    series.bodyPart = header.bodyPartExamined;
    series.protocol = header.protocolName;
    // A record that was read for a single frame says 1 here, whatever the file holds.
    series.frames = QString::number(header.dimensions[2]);

    image.number = header.instanceNumber;
    image.comment = header.imageComments;
}

QImage GetImage(const ImageDicomData& slice, int frame) {
    const std::size_t samples = slice.FrameSamples();
    const std::size_t frameBytes = samples * (slice.samplesPerPixel == 3 ? 3 : 2);
    const std::size_t start = static_cast<std::size_t>(std::max(frame, 0)) * frameBytes;
    // The whole frame has to be there. With 2000 bytes a frame and 6000 in all, frame 2 ends
    // exactly at 6000 and frame 3 is refused. A record read without samples gives an empty image
    // too.
    if (samples == 0 || start + frameBytes > slice.pixels.size()) return {};

    // A width that isn't positive and a centre of 0 count as not given. With both replaced the
    // window runs from -1000 to 3000, and a value of 1000 becomes 2000 * 255 / 4000, cut to 127.
    const double width = slice.windowWidth > 0 ? slice.windowWidth : 4000;
    const double centre = slice.windowCenter != 0 ? slice.windowCenter : 1000;
    const int low = static_cast<int>(centre - 0.5 * width);
    const int high = static_cast<int>(centre + 0.5 * width);
    const double scale = 255 / width;
    QImage image(slice.dimensions[0], slice.dimensions[1], QImage::Format_RGB32);
    const std::uint8_t* colours = slice.pixels.data() + start;
    // `start` counts bytes and a grey sample has two. Both pointers run on from line to line,
    // since the samples have no padding, whereas each line of the picture is asked for by its
    // number.
    const std::int16_t* greys = slice.Grey() + start / 2;
    for (int y = 0; y < slice.dimensions[1]; ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < slice.dimensions[0]; ++x) {
            // Colours pass by the window and the inversion.
            if (slice.samplesPerPixel == 3) {
                line[x] = qRgb(colours[0], colours[1], colours[2]);
                colours += 3;
                continue;
            }
            const int value = *greys++;
            // The limits are cut to whole numbers, so the range can be wider than the window.
            // Centre 10.2 and width 2.5 give 8 to 11 and a scale of 102; the value 11 would come
            // to 306 and is held at 255.
            const int grey = value < low    ? 0
                             : value > high ? 255
                                            : std::min(255, static_cast<int>((value - low) * scale));
            line[x] = slice.isInverted ? qRgb(255 - grey, 255 - grey, 255 - grey) : qRgb(grey, grey, grey);
        }
    }
    return image;
}
