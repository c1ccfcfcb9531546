#pragma once

#include "VexelView/pages/JawChart.h"

/// The nine slots for fixation pins around one jaw, "Pin A" to "Pin I".
class TPinView : public JawChart {
    Q_OBJECT

public:
    explicit TPinView(JawboneType jaw, QObject* parent = nullptr);

protected:
    std::vector<Place> Build(JawboneType jaw) override;
    void Paint(const Place& place, ItemStatus look) override;
};
