/*
 * Connects the voxel tools with the menus and the input mode. Offering a tool gives it a title and
 * an icon, while registering it stores a factory that makes the widget when the tool is started,
 * so the kind must be the same in both places. The factories read the optional parameters of the
 * start through small helpers, or fall back on the selection. Some return null when there is
 * nothing to work on.
 */
#include "VexelCAD/tools/voxels/VoxelTools.h"

#include <QApplication>
#include <QMenu>

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/ExportToVolume.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/tools/voxels/xVolumeAddHandleWidget.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeBarConstructionWidget.h"
#include "VexelCAD/tools/voxels/xVolumeBrushWidget.h"
#include "VexelCAD/tools/voxels/xVolumeCutByAreaWidget.h"
#include "VexelCAD/tools/voxels/xVolumeEditWidget.h"
#include "VexelCAD/tools/voxels/xVolumeFillHoles2DWidget.h"
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"
#include "VexelCAD/tools/voxels/xVolumeLassoWidget.h"
#include "VexelCAD/tools/voxels/xVolumeMorphologyOperationsWidget.h"
#include "VexelCAD/tools/voxels/xVolumeOffsetByBrushWidget.h"
#include "VexelCAD/tools/voxels/xVolumeRemoveSmallComponentsWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSmoothWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSplitToComponentsWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"

namespace {

/// The volume that a tool is started for; null for tools that work on the selection.
xVolumeLabel* GetToolVolume(const std::unique_ptr<xObject>& parameters) {
    // Without parameters the QVariant is invalid, so the one check below covers that case as well.
    const QVariant id = parameters ? parameters->GetProperty("VolumeLabel") : QVariant();
    return id.isValid() ? GetVolumeLabelById(id.toInt()) : nullptr;
}

/// The only type of objects that a tool is for; empty for all.
std::optional<TCADObjectType> GetToolType(const std::unique_ptr<xObject>& parameters) {
    // An empty optional differs from a type whose number is 0, which is why the validity is
    // checked and not the value.
    const QVariant type = parameters ? parameters->GetProperty("objectType") : QVariant();
    return type.isValid() ? std::optional(static_cast<TCADObjectType>(type.toInt())) : std::nullopt;
}

// For widgets whose constructor takes an optional object type. The factory captures nothing, so
// the type is read anew at each start.
template <class Tool>
void RegisterTypeTool() {
    xInputMode::RegisterTool(Tool::Kind, [](const std::unique_ptr<xObject>& parameters) {
        return std::make_unique<Tool>(GetToolType(parameters));
    });
}

/// A tool for one volume, or else for the first that is selected.
template <class Tool>
void RegisterVolumeTool() {
    xInputMode::RegisterTool(Tool::Kind, [](const std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        xVolumeLabel* label = GetToolVolume(parameters);
        const auto selected = GetSelectedVolumes();
        // The volume from the parameters goes first. The selection is looked at when the tool
        // starts, not when it is registered.
        if (!label && !selected.empty()) label = selected.front();
        // Null when there is neither a given nor a selected volume; the widget is never made with
        // a null label.
        return label ? std::make_unique<Tool>(label) : nullptr;
    });
}

void AddExport(QMenu& menu, const xVisualObject& object) {
    // The entry is offered for volumes only; other objects leave the menu as it was.
    if (!dynamic_cast<const xVolumeLabel*>(&object)) return;
    // Keeps the id instead of a pointer, as the object may be gone by the time the entry is
    // chosen.
    QObject::connect(menu.addAction(QObject::tr("Export To Volume")), &QAction::triggered, qApp, [id = object.GetId()] {
        std::vector<xVolumeLabel*> labels = GetSelectedVolumes();
        xVolumeLabel* const own = GetVolumeLabelById(id);
        // With A and B selected, the entry on A exports both, but on C it exports C alone. When
        // the object no longer exists, the selection is taken as it is.
        if (own && !std::ranges::count(labels, own)) labels = {own};
        ExportToVolume(labels, QApplication::activeWindow());
    });
}

}  // namespace

// Needs a running application, as titles are translated and the menu entry connects to qApp.
void RegisterVoxelTools() {
    RegisterVolumeLabels();
    RegisterMeshTool<xVolumeEditWidget>(QObject::tr("Volume Editor"), "ik_volumeFromContact_128");
    // Shortens the calls below. Tools are offered for meshes as well unless the last argument is
    // false.
    const auto offer = [](TTool kind, const QString& title, const char* icon, bool forMeshes = true) {
        OfferEditTool({kind, title, icon, forMeshes, true});
    };
    // The same number is tied to the Pull brush in the table below; the two have to change
    // together.
    offer(TTool{31}, QObject::tr("Local Deformation"), "ik_local_deformation", false);
    offer(xDatasetResampleWidget::Kind, QObject::tr("Resample Image"), "sections", false);
    offer(xVolumeRemoveSmallComponentsWidget::Kind, QObject::tr("Remove Isolated Components"),
          "ik_removeIsolatedComponents_128", false);
    offer(xVolumeOffsetByBrushWidget::Kind, QObject::tr("Offset By Brush"), "ik_offsetByBrush_128", false);
    offer(xVolumeCutByAreaWidget::Kind, QObject::tr("Cut By Area"), "ik_cutByArea_128", false);
    offer(xVolumeFillHoles2DWidget::Kind, QObject::tr("Fill Holes"), "ik_fillHoles_128", false);
    offer(xVolumeMorphologyOperationsWidget::Kind, QObject::tr("Morphology Operations"), "ik_boundaryExtension_128",
          false);
    offer(xVolumeSplitToComponentsWidget::Kind, QObject::tr("Split To Components"), "ik_splitIsolatedComponents_128",
          false);
    // These two kinds share one widget class, as do the two handles below. Each kind needs its own
    // entry here and its own factory further down.
    offer(xVolumeImpressionWidget::CylinderKind, QObject::tr("Cylinder Extrusion"), "cylinder");
    offer(xVolumeImpressionWidget::SlotKind, QObject::tr("Slot Extrusion"), "ellipsoid");
    offer(xVolumeAddHandleWidget::SquareKind, QObject::tr("Add square handle"), "ik_addHandle_128", false);
    offer(xVolumeAddHandleWidget::RoundKind, QObject::tr("Add round handle"), "ik_addHandle_128", false);
    offer(xVolumeAddTextWidget::Kind, QObject::tr("Add Text"), "ik_addText_128");
    offer(xVolumeBarConstructionWidget::Kind, QObject::tr("Bar Construction"), "ik_customBar_128");

    using enum TVolumeBrushFilter;
    // One widget class serves all brushes, and the number of the tool decides on the filter. A new
    // brush needs a line here, or its number has no factory from this table.
    constexpr std::pair<int, TVolumeBrushFilter> Brushes[]{{27, Smooth},  {28, Add},     {29, Remove},  {30, Fill},
                                                           {31, Pull},    {32, Paint},   {33, Erase},   {34, Scrape},
                                                           {88, Paint2D}, {89, Erase2D}, {106, HUBrush}};
    for (const auto& [tool, filter] : Brushes)
        xInputMode::RegisterTool(TTool(tool), [filter = filter](const std::unique_ptr<xObject>& parameters) {
            // A null volume is passed on here, unlike in RegisterVolumeTool: this brush is made
            // even when the parameters name no volume.
            return std::make_unique<xVolumeBrushWidget>(filter, GetToolVolume(parameters));
        });
    xInputMode::RegisterTool(xVolumeLassoWidget::Kind, [](const std::unique_ptr<xObject>& parameters) {
        return std::make_unique<xVolumeLassoWidget>(GetToolVolume(parameters));
    });
    for (const auto& [tool, model] :
         {std::pair(xVolumeAddHandleWidget::SquareKind, xVolumeAddHandleWidget::Model::Square),
          {xVolumeAddHandleWidget::RoundKind, xVolumeAddHandleWidget::Model::Round}})
        xInputMode::RegisterTool(tool, [model = model](const std::unique_ptr<xObject>&) {
            return std::make_unique<xVolumeAddHandleWidget>(model);
        });
    xInputMode::RegisterTool(xDatasetResampleWidget::Kind, [](const std::unique_ptr<xObject>&) {
        // There has to be a CT to resample; without one no tool is made.
        return xDatasetResampleWidget::GetCt() ? std::make_unique<xDatasetResampleWidget>() : nullptr;
    });
    RegisterVolumeTool<xVolumeFillHoles2DWidget>();
    RegisterVolumeTool<xVolumeRemoveSmallComponentsWidget>();
    RegisterVolumeTool<xVolumeOffsetByBrushWidget>();
    xInputMode::RegisterTool(xVolumeCutByAreaWidget::Kind, [](const std::unique_ptr<xObject>& parameters) {
        // The check for null comes first and guards the access. With no parameters the flag is
        // false.
        return std::make_unique<xVolumeCutByAreaWidget>(parameters && parameters->GetProperty("SaveCutPart").toBool());
    });
    xInputMode::RegisterTool(xVolumeAddTextWidget::Kind, [](const std::unique_ptr<xObject>& parameters) {
        return std::make_unique<xVolumeAddTextWidget>(GetToolMesh(parameters));
    });
    xInputMode::RegisterTool(xVolumeBarConstructionWidget::Kind, [](const std::unique_ptr<xObject>& parameters) {
        // The cast gives null both for no mesh and for a mesh that isn't a bar, so the widget has
        // to cope with a null bar.
        return std::make_unique<xVolumeBarConstructionWidget>(dynamic_cast<xVolumeBar*>(GetToolMesh(parameters)));
    });
    // These three take a type of objects instead of one volume, so they start without a selected
    // volume too.
    RegisterTypeTool<xVolumeSmoothWidget>();
    RegisterTypeTool<xVolumeMorphologyOperationsWidget>();
    RegisterTypeTool<xVolumeSplitToComponentsWidget>();
    // Runs twice, once for each kind, and the captured flag tells the widget which of the two it
    // is.
    for (const bool slot : {false, true})
        xInputMode::RegisterTool(slot ? xVolumeImpressionWidget::SlotKind : xVolumeImpressionWidget::CylinderKind,
                                 [slot](const std::unique_ptr<xObject>& parameters) {
                                     // The widget gets a bare pointer, which may be null; the
                                     // parameters still belong to the caller.
                                     return std::make_unique<xVolumeImpressionWidget>(slot, parameters.get());
                                 });
    OfferObjectEntries(AddExport);
    OfferObjectTool({xVolumeBarConstructionWidget::Kind, QObject::tr("Edit Bar"), [](const xVisualObject& object) {
                         const auto* const bar = dynamic_cast<const xVolumeBar*>(&object);
                         // The order matters: the cast gives null for other objects, and only a
                         // bar has a Path to ask.
                         return bar && bar->Path.IsWhole();
                     }});
    RegisterVolumeBars();
}
