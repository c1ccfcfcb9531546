#pragma once

#include <functional>
#include <optional>

#include "VexelView/report/PlanPictures.h"

/// One implant as the report shows it.
struct TImplantReportImplantData {
    QString number, otherNumber;  ///< in the numbering in force, and in the other one with its name
    QString manufacturer, model, size, sellingCode;
    QString abutmentModel, abutmentName, abutmentSellingCode;
    QString sleeve, sleeveTopHeight;
    QString note;
    int collisionStatus = 0;
    std::optional<double> nerveDistance;  ///< mm, to the nearest canal within 15 mm

    struct Density {
        std::vector<double> Profile;  ///< from the platform to the apex
        double Mean = 0, Deviation = 0;
    };
    Density outside, inside;  ///< around the body, and where it will stand
    double length = 0;        ///< mm, that the profiles cover

    std::array<ReportPicture, 3> crossSections;  ///< 1 mm mesial, through the axis, 1 mm distal
    ReportPicture tangentView, axialView;
};

/// A fixation pin.
struct TImplantReportPinData {
    QString number, manufacturer, model, size, sleeve;
    ReportPicture crossSection, axialView;
};

/// What the report tells about a plan. It is a snapshot: the plan may change afterwards.
struct ReportPlan {
    std::vector<TImplantReportImplantData> implants;
    std::vector<TImplantReportPinData> pins;
    ReportPicture panorama;
    PlanViews views;
};

/// Called with the percentage done; false cancels.
using ReportProgress = std::function<bool(int)>;

/// Nothing when it was cancelled. The window must have a panoramic curve.
std::optional<ReportPlan> ReadPlan(TMainForm& form, const ReportProgress& progress);
