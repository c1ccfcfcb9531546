#pragma once

#include <QPointer>
#include <QWidget>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/document/observers/VexelCADEvents.h"
#include "VexelCAD/gui/params/ElementBinding.h"
#include "VexelCAD/gui/params/PanelGenerator.h"

/// The panel of a parameter object, or of whichever tool is switched on. It holds controls only while it is visible,
/// and builds them anew when the tool or its parameters change.
class TActiveToolWidget : public QWidget,
                          private IxVexelCADEvent,
                          private IxToolChangeEvent,
                          private IxToolParamsChangeEvent {
    Q_OBJECT
public:
    /// Shows the tool of the default layer.
    explicit TActiveToolWidget(QWidget* parent);
    /// Shows the object's elements and those that it appends.
    TActiveToolWidget(QObject* params, QWidget* parent);
    ~TActiveToolWidget() override;

    /// Only these tools are shown; none given: all.
    void SetEnabledFor(std::vector<TTool> tools) { m_enabledFor = std::move(tools); }
    void SetToolLayer(TToolLayer layer) { m_layer = layer; }
    /// At both sides of the controls, when the property "inline" is set. It counts from the next build on.
    void SetMargin(int margin) { m_margin = margin; }

public slots:
    /// False when there is nothing to show.
    bool LoadActiveTool();
    void ClearActiveTool();

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void OnVexelCADLoaded() override;
    void OnVexelCADUnloaded() override;
    void OnVexelCADWidgetsLoaded() override {}
    void OnVexelCADProjectLoaded() override {}
    void OnToolBeginChange(IxToolChangeEvent*, TTool, TTool, TToolLayer layer) override {
        if (layer == m_layer) ClearActiveTool();
    }
    void OnToolEndChange(IxToolChangeEvent*, TTool, TTool, TToolLayer layer) override {
        if (layer == m_layer) LoadActiveTool();
    }
    void OnToolChange(IxToolChangeEvent*, TTool, TTool, TToolLayer) override {}
    void OnToolParamsChange(IxToolParamsChangeEvent*, TToolLayer layer) override {
        if (layer == m_layer) LoadActiveTool();
    }
    void OnToolParamsChange(IxToolParamsChangeEvent*, TTool tool, TToolLayer layer) override {
        if (layer == m_layer && IsNamed(tool)) LoadActiveTool();
    }
    void OnToolParamsClear(IxToolParamsChangeEvent*, TToolLayer layer) override {
        if (layer == m_layer) ClearActiveTool();
    }
    void OnToolParamsClear(IxToolParamsChangeEvent*, TTool tool, TToolLayer layer) override {
        if (layer == m_layer && IsNamed(tool)) ClearActiveTool();
    }
    bool IsNamed(TTool tool) const;
    TWidgetParams Elements() const;

    QPointer<QObject> m_params;
    const bool m_followsTools;
    xPanelGenerator::Widgets m_created;
    QVBoxLayout* m_items;
    std::vector<TTool> m_enabledFor;
    TToolLayer m_layer = TToolLayer::Default;
    int m_margin = 6;
};

/// A panel inside another one, as an element of its parameter object.
class TNestedToolWidget : public QWidget, public ToolElement {
public:
    TNestedToolWidget(QObject* params, const TToolMethods& methods, QWidget* parent);
};
