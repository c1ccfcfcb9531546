/*
 * Makes the slice tools known in two places: to the input mode, which creates a tool by its kind,
 * and to the edit tools, with title and icon. One template serves them all, so a tool needs a
 * static Kind and a constructor that takes a volume label or null.
 */
#include "VexelCAD/tools/slices/SliceTools.h"

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/slices/xBrushWidget.h"
#include "VexelCAD/tools/slices/xDeleteRegionWidget.h"
#include "VexelCAD/tools/slices/xDrawWidget.h"
#include "VexelCAD/tools/slices/xEditWidget.h"
#include "VexelCAD/tools/slices/xInterpolateWidget.h"
#include "VexelCAD/tools/slices/xShapeWidget.h"
#include "VexelCAD/tools/slices/xSplineContouringWidget.h"
#include "VexelCAD/tools/slices/xThresholdWidget.h"

namespace {

/// For one volume, or else for those that are selected.
template <class Tool>
void Register(const QString& title, const char* icon) {
    // The volume is looked up by its id when the tool is made, not when it is registered. Without
    // parameters, or without that property, the variant is invalid and the tool gets null.
    xInputMode::RegisterTool(Tool::Kind, [](const std::unique_ptr<xObject>& parameters) {
        const QVariant id = parameters ? parameters->GetProperty("VolumeLabel") : QVariant();
        return std::make_unique<Tool>(id.isValid() ? GetVolumeLabelById(id.toInt()) : nullptr);
    });
    OfferEditTool({Tool::Kind, title, icon, false, true});
}

}  // namespace

void RegisterSliceTools() {
    Register<xBrushWidget>(QObject::tr("Brush"), "ik_contouringBrush");
    Register<xDrawWidget>(QObject::tr("Draw"), "ik_contouringDraw");
    Register<xShapeWidget>(QObject::tr("Shape"), "ik_geometricPrimitives");
    Register<xSplineContouringWidget>(QObject::tr("Spline On A Plane"), "ik_contouringSpline");
    Register<xThresholdWidget>(QObject::tr("Threshold"), "ik_windowLevel");
    Register<xEditWidget>(QObject::tr("Edit"), "ik_editObject");
    Register<xInterpolateWidget>(QObject::tr("Interpolate"), "ik_interpolate_128");
    Register<xDeleteRegionWidget>(QObject::tr("Delete region"), "ik_removeIsolatedComponents_128");
}
