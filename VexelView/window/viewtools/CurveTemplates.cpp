/*
 * Adds menu entries that save the current panoramic curve as a jaw's template, load it back, or
 * scale the curve. Each jaw has one XML file under the local settings, which a later save for that
 * jaw writes to again. The entries are created once, and their visibility is worked out each time
 * the menu is about to show, from the page's mouse mode, the curve and the template file.
 */
#include "VexelView/window/viewtools/CurveTemplates.h"

#include <QDir>
#include <QFileInfo>
#include <QMenu>

#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/settings/xIni.h"

static QString PathOf(const QString& jaw) {
    return LOCAL_SETTINGS_PATH + "3D_Templates/" + jaw + ".xml";
}

static void Save(TMainForm& form, const QString& jaw) {
    const TCPRCurve* const curve = FindCurrentCPR(*form.Item3DCollection);
    if (!curve) return;
    // The first save on a machine finds no template folder, so it is made here.
    QDir().mkpath(QFileInfo(PathOf(jaw)).path());
    if (const Status saved = SaveCPRShapeData(*curve, PathOf(jaw)); !saved)
        form.ReportError(QString::fromStdString(saved.error().text));
}

static void Load(TMainForm& form, const QString& jaw) {
    TCPRCurve* curve = FindCurrentCPR(*form.Item3DCollection);
    // A template can be loaded into a plan without a curve; one is then added to receive the
    // points.
    if (!curve) curve = AddCprCurve(form, jaw + "_CPR");
    if (!curve) return;
    // Opened before the points change and kept until the function returns, so that the load falls
    // within it.
    const PlanStep step(*curve, QObject::tr("Edit Curve"));
    const Status loaded = LoadCPRShapeData(*curve, PathOf(jaw));
    if (!loaded) return form.ReportError(QString::fromStdString(loaded.error().text));
    StartCPRDrawing(form);  // rarely it fits as it is
}

/// About its middle.
static void Scale(TMainForm& form, double factor) {
    // The curve must exist and have points, for the dereference here and the division below. The
    // menu shows the entry only for a curve of two points or more.
    TCPRCurve& curve = *FindCurrentCPR(*form.Item3DCollection);
    std::vector<VolumePoint> points = curve.Points();
    VolumeVector sum;
    for (const VolumePoint& point : points) sum = sum + (point - VolumePoint{});
    // Points are averaged as vectors from the origin. With x at 0, 10 and 20 the middle is 10, and
    // a factor of 1.05 moves them to -0.5, 10 and 20.5.
    const VolumePoint middle = VolumePoint{} + sum * (1. / double(points.size()));
    for (VolumePoint& point : points) point = middle + (point - middle) * factor;
    const PlanStep step(curve, QObject::tr("Edit Curve"));
    curve.SetPoints(std::move(points));
    StartCPRDrawing(form);  // SetPoints ends it
}

void AddCurveTemplates(QMenu& menu, TMainForm& form) {
    const struct {
        QString Jaw, Save, Load;
    } jaws[] = {
        {"Maxilla", QObject::tr("Save Pano as Maxilla Template"), QObject::tr("Pano from Maxilla Template")},
        {"Mandible", QObject::tr("Save Pano as Mandible Template"), QObject::tr("Pano from Mandible Template")},
    };
    for (const auto& jaw : jaws) {
        // The name is copied, because the table is gone by the time an entry is chosen.
        QAction* const save = menu.addAction(jaw.Save, &form, [&form, name = jaw.Jaw] { Save(form, name); });
        QAction* const load = menu.addAction(jaw.Load, &form, [&form, name = jaw.Jaw] { Load(form, name); });
        QObject::connect(&menu, &QMenu::aboutToShow, save, [&form, save, load, name = jaw.Jaw] {
            const bool drawing = form.GetPage().mouse == PlannerPage::Mouse::DrawsCurve;
            const TCPRCurve* const curve = FindCurrentCPR(*form.Item3DCollection);
            save->setVisible(drawing && curve && curve->GetPointCount() > 1);
            load->setVisible(drawing && QFileInfo::exists(PathOf(name)));
        });
    }
    // The factors are inverses, so enlarging once and shrinking once restores the size, apart from
    // rounding.
    for (const auto& [text, factor] :
         {std::pair(QObject::tr("Enlarge Pano"), 1.05), {QObject::tr("Shrink Pano"), 1 / 1.05}}) {
        QAction* const scale = menu.addAction(text, &form, [&form, factor = factor] { Scale(form, factor); });
        QObject::connect(&menu, &QMenu::aboutToShow, scale, [&form, scale] {
            const TCPRCurve* const curve = FindCurrentCPR(*form.Item3DCollection);
            scale->setVisible(form.GetPage().mouse == PlannerPage::Mouse::DrawsCurve && curve &&
                              curve->GetPointCount() > 1);
        });
    }
}
