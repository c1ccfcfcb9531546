#pragma once

#include <QFrame>

#include "VexelCAD/document/observers/InputEvents.h"

class TActiveToolWidget;

/// The controls of a layer's tool at the upper left of the view that is its parent, with a button that ends the tool.
/// For tools that menus start on any page; without one it isn't there. Made while the CAD module is loaded, and gone
/// before it is unloaded.
class TToolPanel : public QFrame, private IxToolChangeEvent {
    Q_OBJECT

public:
    TToolPanel(QWidget* parent, TToolLayer layer);
    ~TToolPanel() override;

private:
    void OnToolBeginChange(IxToolChangeEvent*, TTool, TTool, TToolLayer) override {}
    void OnToolEndChange(IxToolChangeEvent*, TTool, TTool, TToolLayer layer) override;
    void OnToolChange(IxToolChangeEvent*, TTool, TTool, TToolLayer) override {}

    const TToolLayer m_layer;
    TActiveToolWidget* m_controls;
};
