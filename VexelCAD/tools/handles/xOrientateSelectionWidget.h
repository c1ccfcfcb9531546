#pragma once

#include "VexelCAD/tools/base/xWidget.h"

/// Turns the own axes of meshes: those of the given objects, or else of what is selected, also when that changes.
class xOrientateSelectionWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{26};

    explicit xOrientateSelectionWidget(std::vector<int> objects);
    ~xOrientateSelectionWidget() override;

    QString GetLabel() const override { return QObject::tr("Orientate"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void LoadWidgets();
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override { LoadWidgets(); }
    void OnObjectsSelectionChange(IxObjectsChangeEvent*) override { LoadWidgets(); }
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override {
        if (property == TVisualObjectProperty::Locked) LoadWidgets();
    }

    const std::vector<int> m_objects;
    std::vector<const void*> m_rings;  ///< parts
    QObject m_params;                  ///< none; the panel has the hint alone
};
