#pragma once

#include <QString>

struct ImageDicomData;
struct LoadRequest;
struct TStudy;

/// What the planner is told about the patient and the study.
struct PlannerTexts {
    QString summary;  ///< for the corner of the views
    QString series;
    QString dicom;  ///< lines of KEY=value

    /// `study` is the patient as listed, null for files that aren't in the lists. Its corrections come before what
    /// the headers say. `listedSeries` is the series' description in the lists.
    static PlannerTexts Of(const LoadRequest& request, const TStudy* study, const QString& listedSeries,
                           const ImageDicomData& header);
};

/// Whether the series is one part of a double scan.
bool IsDoubleScan(const QString& seriesDescription);
