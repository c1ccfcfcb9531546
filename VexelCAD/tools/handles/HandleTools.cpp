#include "VexelCAD/tools/handles/HandleTools.h"

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"

void RegisterHandleTools() {
    using Tool = xTransformSelectionWidget;
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        for (const char* const key : {"MeshLabel", "VolumeLabel"})
            if (const QVariant id = parameters ? parameters->GetProperty(key) : QVariant(); id.isValid())
                if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id.toInt()))
                    return std::make_unique<Tool>(object);
        return nullptr;
    });
    OfferEditTool({Tool::Kind, QObject::tr("Transform"), "ik_scanOrientering", true, true});
    OfferObjectTool({Tool::Kind, QObject::tr("Transform"),
                     [](const xVisualObject& object) { return !object.GetLocked() && object.CanBeTransformed(); }});
}
