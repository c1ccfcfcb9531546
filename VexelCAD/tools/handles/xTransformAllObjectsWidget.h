#pragma once

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

/// Moves and turns several objects as one, by handles around them all. Ends when one of them goes, and by Escape.
class xTransformAllObjectsWidget : public xWidget, private IxObjectsChangeEvent {
public:
    explicit xTransformAllObjectsWidget(std::vector<xVisualObject*> objects);
    ~xTransformAllObjectsWidget() override;

    xMeshLabelTransformWidget& GetHandles() { return m_handles; }

    QString GetLabel() const override { return QObject::tr("Modify All Objects Placement"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnStarted() override { m_handles.ShowAll(); }
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsSelectionChange(IxObjectsChangeEvent*) override {}
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty) override {}
    void OnObjectGroupsChange(IxObjectsChangeEvent*) override {}

    std::vector<xVisualObject*> m_objects;
    std::vector<int> m_ids;
    xTransformSelectionParams m_params;
    xMeshLabel m_box;  ///< around them; neither shown nor in the document
    xMeshLabelTransformWidget m_handles;
};
