#pragma once

#include <unordered_map>

#include "VexelView/items/TItem3D.h"

/// Marks where a tooth stands or is missing: a labelled point in the 3-D view, named by its tooth. An implant for that
/// tooth begins there.
class TToothMarker : public TItem3D {
    Q_OBJECT

public:
    explicit TToothMarker(PlannerHost& host);
    ~TToothMarker() override;

    void SetPositionAndText(const VolumePoint& position, const QString& text);

    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;
    void UpdateStatusInfo(Object3DMode mode) override;

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

private:
    class Label;

    std::unordered_map<const IxPlannerView*, std::unique_ptr<Label>> m_labels;
    int m_toothOrder = -1, m_toothType = -1;  // of the CAD module, which finds the tooth again by them
};
