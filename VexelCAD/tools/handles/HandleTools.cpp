/*
 * Registers three tools with the input mode and offers two of them in menus. Each factory reads
 * from the start parameters which objects its tool is to hold. The one for transforming tries
 * several objects as one, then a single named object, then the unarranged ones, and returns null
 * if it finds none to hold.
 */
#include "VexelCAD/tools/handles/HandleTools.h"

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/handles/xOrientateSelectionWidget.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelCAD/tools/handles/xTransformReferencePlanesWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"

// Serves both as a filter for the factory below and as the condition under which the menus offer a
// tool.
static bool IsFree(const xVisualObject& object) {
    return !object.GetLocked() && object.CanBeTransformed();
}

void RegisterHandleTools() {
    using Tool = xTransformSelectionWidget;
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        const QVariantList ids = parameters ? parameters->GetProperty("Objects").toList() : QVariantList();
        const bool ofWorkflow = parameters && parameters->GetProperty("OfWorkflow").toBool();
        std::vector<xVisualObject*> together;
        // Ids without an object and objects that aren't free are passed over. Reconstructions are
        // too, unless a workflow asks. Of three ids with one locked, two remain and move together;
        // a single one left over isn't used, and the keys below decide.
        for (const QVariant& id : ids)
            if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id.toInt());
                object && IsFree(*object) && (ofWorkflow || !GetReconstructionOf(*object)))
                together.push_back(object);
        if (together.size() > 1) return std::make_unique<xTransformAllObjectsWidget>(together);
        xVisualObject* chosen = nullptr;
        // The mesh goes first. The volume counts only if the mesh key is absent or its id finds no
        // object.
        for (const char* const key : {"MeshLabel", "VolumeLabel"})
            if (const QVariant id = parameters ? parameters->GetProperty(key) : QVariant(); id.isValid() && !chosen)
                chosen = xDocument::GetInstance()->GetVisualObjectById(id.toInt());
        if (!parameters || !parameters->GetProperty("UnarrangedOnly").toBool()) {
            if (!chosen) return nullptr;
            auto tool = std::make_unique<Tool>(chosen);
            const TCADObjectType type = chosen->GetType();
            const bool isScan = type == TCADObjectType::Model || type == TCADObjectType::ModelAntagonist;
            if (isScan && GetReconstructionOf(*chosen)) tool->KeepSize();  // a design is made to its measure
            return tool;
        }
        std::vector<int> others;
        for (xVisualObject* const object : xDocument::GetInstance()->GetUnarrangedVisualObjects()) {
            if (!IsFree(*object)) continue;
            // Hidden objects are listed as well, but only a visible one can be held at the start.
            // An object named by the parameters keeps its place as the chosen one.
            others.push_back(object->GetId());
            if (!chosen && object->GetVisibility()) chosen = object;
        }
        if (!chosen) return nullptr;
        auto tool = std::make_unique<Tool>(chosen);
        tool->ChooseByHovering(std::move(others));
        return tool;
    });
    RegisterMeshTool<xTransformReferencePlanesWidget>();
    using Axes = xOrientateSelectionWidget;
    xInputMode::RegisterTool(Axes::Kind, [](std::unique_ptr<xObject>& parameters) {
        std::vector<int> objects;
        if (parameters)
            for (const QVariant& id : parameters->GetProperty("Objects").toList()) objects.push_back(id.toInt());
        // The mesh only stands in for an empty list; a given list is used as it is.
        if (xMeshLabel* const mesh = GetToolMesh(parameters); mesh && objects.empty()) objects = {mesh->GetId()};
        return std::make_unique<Axes>(std::move(objects));
    });
    OfferObjectTool({Axes::Kind, QObject::tr("Orientate"), [](const xVisualObject& object) {
                         // The cast keeps the offer to meshes, so other free objects such as
                         // volumes don't get it.
                         return IsFree(object) && dynamic_cast<const xMeshLabel*>(&object);
                     }});
    OfferEditTool({Tool::Kind, QObject::tr("Transform"), "ik_scanOrientering", true, true});
    OfferObjectTool({Tool::Kind, QObject::tr("Transform"), IsFree});
}
