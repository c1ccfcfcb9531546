#pragma once

#include <QColor>
#include <functional>
#include <optional>

#include "VexelView/document/xVarororAzerudiDocument.h"

class TMainForm;

/// How the user wants the 3-D pictures.
struct ReportLook {
    QString VolumeTemplate;
    QColor Background = Qt::black;
    int Zoom = 50;  ///< 0 to 100
};

/// Called with the percentage done; false cancels.
using ReportProgress = std::function<bool(int)>;

/// What the implant report tells of the plan: a row for each implant and pin, and all pictures. Nothing when it was
/// cancelled. The window must have a panoramic curve.
std::optional<xVarororAzerudiDocument> CreateImplantReport(TMainForm& form, const ReportLook& look,
                                                           const ReportProgress& progress);
