#pragma once

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/gui/params/ElementBinding.h"
#include "foundation/widgets/panels/TCollapsibleWidget.h"

/// A part of a panel that opens under its header: by a click, or while one of its tools is switched on.
class TToolCollapsible : public TCollapsibleWidget, public ToolElement, private IxToolChangeEvent {
public:
    TToolCollapsible(QObject* params, const TToolMethods& methods, std::vector<std::unique_ptr<QWidget>> children,
                     QWidget* parent);
    ~TToolCollapsible() override;

    void toggleContent() override;

private:
    void OnToolBeginChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) override;
    void OnToolEndChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) override;
    void OnToolChange(IxToolChangeEvent*, TTool, TTool, TToolLayer) override {}
    bool IsMine(TTool tool) const;
    void Open(bool on);

    std::vector<TTool> m_tools;
    TToolLayer m_layer;
};
