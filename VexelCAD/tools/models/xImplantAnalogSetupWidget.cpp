/*
 * Fills the space view with the joined channels and with one label per tooth. The two setters
 * don't depend on each other and can be called in either order; each asks for a scene refresh
 * itself.
 */
#include "VexelCAD/tools/models/xImplantAnalogSetupWidget.h"

#include <vtkAppendPolyData.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/Tubes.h"

xImplantAnalogSetupWidget::xImplantAnalogSetupWidget(xMeshLabel*) : xWidget(false) {
    m_actors.Add(m_channels, xColor(0.71f, 0.72f, 0.91f, 0.5f));
    m_parts.Add(m_actors, m_labels);
}

void xImplantAnalogSetupWidget::ShowChannels(const std::vector<xPolyDataPtr>& channels) {
    vtkNew<vtkAppendPolyData> all;
    for (const xPolyDataPtr& channel : channels) all->AddInputData(channel.get());
    shapes::Join(m_channels, all);
    xDocument::GetDocumentState()->SceneRefresh();
}

// If chosen isn't among the keys of places, all labels are white.
void xImplantAnalogSetupWidget::SetTeeth(const std::map<int, ml::vec3d>& places, int chosen) {
    std::vector<ToolLabels::Label> labels;
    for (const auto& [tooth, place] : places)
        labels.push_back({ToothText(tooth), place, tooth == chosen ? xColor(0.22f, 0.87f, 0.13f) : xColor(1, 1, 1)});
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}
