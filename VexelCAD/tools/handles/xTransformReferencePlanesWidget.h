#pragma once

#include <map>

#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Moves and turns reference planes, or lines, each by handles of its own while it is selected and shown.
class xTransformReferencePlanesWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{161};

    /// For all objects of this one's type. It gets selected when none of them is.
    explicit xTransformReferencePlanesWidget(xMeshLabel* plane);
    ~xTransformReferencePlanesWidget() override;

    QString GetLabel() const override { return QObject::tr("Transform Reference Planes"); }
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnStarted() override {
        for (const auto& [id, handles] : m_handles) handles->ShowAll();
    }
    void UpdateTransformWidgetVisibilities();
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override {
        UpdateTransformWidgetVisibilities();
    }
    void OnObjectsSelectionChange(IxObjectsChangeEvent*) override { UpdateTransformWidgetVisibilities(); }
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override {
        if (property == TVisualObjectProperty::Visibility) UpdateTransformWidgetVisibilities();
    }

    const TCADObjectType m_type;
    std::map<int, xMeshLabelTransformWidget*> m_handles;  ///< by the numbers of their objects
};
