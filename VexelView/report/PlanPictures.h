#pragma once

#include <QColor>
#include <QImage>
#include <QPainterPath>
#include <QString>
#include <vector>

#include "VexelView/views/ViewPlane.h"

class TCPRCurve;
class TImplant;
class TMainForm;

/// Grey values with lines of the plan over them. Millimetres of the patient from the upper left corner.
struct ReportPicture {
    struct Line {
        QPainterPath Path;
        QColor Color;
        double Width = 0.25;  ///< millimetres on paper
    };
    struct Label {
        QPointF At;
        QString Text;
    };
    QImage Image;
    QSizeF Size;
    std::vector<Line> Lines;
    std::vector<Label> Labels;
    QString Left, Right;                    ///< what lies there, in a word or a letter
    std::vector<VolumePoint> Columns = {};  ///< of a panorama: where it has its picture from
};
/// For a place of this many pixels of the report's page, with a ruler of 10 mm.
QImage Drawn(const ReportPicture& picture, QSizeF pixels);

/// What the plan places in a plane, in mm from the plane's origin.
std::vector<ReportPicture::Line> PlanLines(const TMainForm& form, const ViewPlane& plane);
/// The volume along a plane around its origin, with the bodies that the plan places there. Sizes in mm.
ReportPicture CutPicture(const TMainForm& form, const ViewPlane& plane, QSizeF size, double pixel = 0.08);
/// The brightest that lies before or behind the plane.
ReportPicture ScoutPicture(const TMainForm& form, const ViewPlane& plane, QSizeF size, double pixel);

/// How an implant is cut: upright pictures with its axis in their middle.
struct ImplantPlanes {
    ViewPlane Across;         ///< through cheek and tongue or palate
    ViewPlane Along;          ///< along the arch
    bool MesialLeft = false;  ///< in Along
};
ImplantPlanes PlanesOf(const TImplant& implant, const TCPRCurve& curve);

/// Which panorama: its slab in mm, and how far towards the cheek from the curve.
struct PanoramaCut {
    TFilterMode Mode = TFilterMode::MIP;
    double Thickness = 5;
    double Offset = 0;
};
/// The panorama of the curve with implants, their numbers and nerves.
ReportPicture PanoramaPicture(const TMainForm& form, const TCPRCurve& curve, const PanoramaCut& cut = {});
