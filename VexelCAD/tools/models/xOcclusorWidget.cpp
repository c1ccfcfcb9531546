/*
 * Carries the parts of an occlusor to the tool as a list of ids: For packs them, and the factory
 * set up by Register looks them up again when the tool is made.
 */
#include "VexelCAD/tools/models/xOcclusorWidget.h"

#include "VexelCAD/tools/models/xAddOcclusorWidget.h"

static const QString Parts = "Objects";

void xOcclusorWidget::Register() {
    xInputMode::RegisterTool(Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        // Comes before the parts are read, as adding needs none.
        if (parameters && parameters->GetProperty("Adding").toBool()) return std::make_unique<xAddOcclusorWidget>();
        std::vector<xVisualObject*> parts;
        for (const QVariant& id : parameters ? parameters->GetProperty(Parts).toList() : QVariantList())
            if (xVisualObject* const part = xDocument::GetInstance()->GetVisualObjectById(id.toInt()))
                parts.push_back(part);
        // Ids that no longer lead to an object were skipped; with none left there is no tool.
        return parts.empty() ? nullptr : std::make_unique<xOcclusorWidget>(parts);
    });
}

std::unique_ptr<xObject> xOcclusorWidget::For(const std::vector<xMeshLabel*>& parts) {
    QVariantList ids;
    for (const xMeshLabel* const part : parts) ids << part->GetId();
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty(Parts, ids);
    return parameters;
}
