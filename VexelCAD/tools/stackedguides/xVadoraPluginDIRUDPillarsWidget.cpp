/*
 * Gives each added body handles of its own, which only slide it along its axis and turn it about
 * that axis.
 */
#include "VexelCAD/tools/stackedguides/xVadoraPluginDIRUDPillarsWidget.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/ml/frame.h"

void xVadoraPluginDIRUDPillarsWidget::Add(xMeshLabel* body, const ml::vec3d& axis) {
    // Bit 4 is the third axis of the handles, which Orientate lays along `axis`.
    constexpr int Along = 4;
    auto* const handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(body));
    handles->SetTranslationOptions(Along);
    handles->SetRotationOptions(Along);
    ml::vec3d middle;
    body->GetCenter(middle.data(), true);
    handles->Orientate(ml::frame::upright({}, axis).x, axis, middle);
    xDocument::GetDocumentState()->SceneRepaint();
}
