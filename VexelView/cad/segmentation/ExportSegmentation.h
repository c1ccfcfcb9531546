#pragma once

class QWidget;
struct SegmentationDesign;

/// Asks for a file and writes the scan with its labels, for use outside the program: the points (.pts), the tooth of
/// each (.seg), and the coloured mesh (.off). Says so when they can't be written.
void ExportSegmentation(const SegmentationDesign& design, QWidget* parent);
