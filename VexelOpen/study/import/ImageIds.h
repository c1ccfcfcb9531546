#pragma once

#include <QString>

struct ImageDicomData;

/// Names under which an image is filed. They follow from what its header says, so the same image always gets
/// the same ones; but nothing of the header's text gets into a path.
struct ImageIds {
    QString study;
    QString series;
    QString fileName;

    /// `targetStudy` may be empty; `scanType` keeps the parts of a double scan apart.
    static ImageIds Of(const ImageDicomData& header, const QString& path, const QString& targetStudy,
                       const QString& scanType);
};
