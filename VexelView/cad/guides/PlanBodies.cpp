/*
 * Puts the planned parts into the CAD document to look at, and takes them out when the object
 * goes. The constructor passes the meshes of each sleeve to Add, which makes a labelled object and
 * notes its id; the destructor deletes by these ids. The document must therefore outlive this
 * object.
 */
#include "VexelView/cad/guides/PlanBodies.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"

PlanBodies::PlanBodies(xDocument& document, const std::vector<PlannedSleeve>& sleeves) : m_document(document) {
    constexpr TCADObjectType implant{22}, pin{33}, support{34}, sleeve{35}, upper{37}, lower{38}, abutment{52},
        implantAxis{209}, abutmentAxis{210};
    for (const PlannedSleeve& planned : sleeves) {
        Add(planned, planned.IsPin ? pin : implant, planned.Body.get(), xColor(0.62f, 0.71f, 0.78f));
        Add(planned, sleeve, planned.Sleeve.get(), xColor(0.85f, 0.7f, 0.25f));
        // These parts, like the bores below, start hidden.
        for (const auto& [type, part] : {std::pair(abutment, planned.Abutment.get()),
                                         {abutmentAxis, planned.AbutmentAxis.get()},
                                         {implantAxis, planned.ImplantAxis.get()},
                                         {support, planned.Column.get()}})
            Add(planned, type, part, xColor::Palette(type), false);
        for (const xPolyDataPtr& bore : planned.Bores) {
            // The first bore counts as the upper one, which relies on the order in which Describe
            // adds them.
            const TCADObjectType type = bore == planned.Bores.front() ? upper : lower;
            Add(planned, type, bore.get(), xColor::Palette(type), false);
        }
    }
}

PlanBodies::~PlanBodies() {
    // Looks each object up again, since it may have left the document already.
    for (const int id : m_ids)
        if (xVisualObject* const object = m_document.GetVisualObjectById(id))
            m_document.DeleteVisualObject(object, false);
}

void PlanBodies::Add(const PlannedSleeve& planned, TCADObjectType type, xPolyData* mesh, const xColor& color,
                     bool shown) {
    if (!mesh) return;
    const QString name = xDocument::GetObjectTypes().value(static_cast<int>(type));
    auto label = std::make_shared<xMeshLabel>(name, type, m_document.GetFirstAvailableObjectId(), mesh);
    label->SetInfoText(QString::fromStdString(planned.Support.Name));
    label->SetColor(color, false);
    label->SetPickable(false, false);
    label->SetVisibility(shown, false);
    label->SetDisableSave(true);
    m_ids.push_back(label->GetId());
    // Must happen before the next call asks for a free id, or that could be the same one.
    m_document.AddVisualObject(label, false);
}
