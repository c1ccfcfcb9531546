#pragma once

#include "VexelOpen/study/ImageDicomData.h"
#include "foundation/Result.h"

class QImage;
struct TStudy;
struct TDImage;
struct TSeries;

/// Reads one image file whole, or one frame of it. The record is left untouched on a failure.
/// No file, however damaged, ends the program or takes more memory than its image needs.
Status OpenDicomFile(const QString& path, ImageDicomData& record, int frame = -1);

/// The same without the samples.
Status OpenDicomHeader(const QString& path, ImageDicomData& record);

/// What the patient lists keep of a header.
void ParseDicomFileToObjects(const ImageDicomData& header, TStudy& study, TSeries& series, TDImage& image);

/// One frame through the record's window, or in its colours. Empty when there is no such frame.
QImage GetImage(const ImageDicomData& slice, int frame = 0);
