#pragma once

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/dicom/PixelFormat.h"

class DicomElements;

/// Everything that the program reads from a header; sizes as the pixels have them.
ImageDicomData ReadHeader(const DicomElements& elements, const PixelFormat& format);
