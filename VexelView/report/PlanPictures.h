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
    QString Left, Right;  ///< what lies there, in a word or a letter
};
/// For a place of this many pixels of the report's page, with a ruler of 10 mm.
QImage Drawn(const ReportPicture& picture, QSizeF pixels);

/// The volume along a plane around its origin, with the bodies that the plan places there. `size` in mm.
ReportPicture CutPicture(const TMainForm& form, const ViewPlane& plane, QSizeF size);

/// How an implant is cut: upright pictures with its axis in their middle.
struct ImplantPlanes {
    ViewPlane Across;         ///< from tongue or palate to cheek
    ViewPlane Along;          ///< along the arch
    ViewPlane Level;          ///< across the axis
    bool MesialLeft = false;  ///< in Along
};
ImplantPlanes PlanesOf(const TImplant& implant, const TCPRCurve& curve);

/// The panorama of the curve with implants, their numbers and nerves.
ReportPicture PanoramaPicture(const TMainForm& form, const TCPRCurve& curve);
