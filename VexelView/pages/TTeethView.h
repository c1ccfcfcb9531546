#pragma once

#include "VexelView/pages/JawChart.h"

/// The teeth of one jaw. Each place is named like its tooth.
class TTeethView : public JawChart {
    Q_OBJECT

public:
    explicit TTeethView(JawboneType jaw, QObject* parent = nullptr);

protected:
    std::vector<Place> Build(JawboneType jaw) override;
    void Paint(const Place& place, ItemStatus look) override;
};
