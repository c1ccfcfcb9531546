#pragma once

#include <QPointer>
#include <map>

#include "VexelView/items/IxBoneDensity.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/measure/TDensitySectors.h"

class TMainForm;

/// Reads the bone around a window's implants from its volume.
class BoneDensity : public IxBoneDensity {
public:
    explicit BoneDensity(TMainForm& form) : m_form(form) {}

    bool IsShown() const override;
    Statistic Measure(const TImplant& implant) override;
    void ShowDialog() override;

    /// A table for each implant, named by it: "file_36.csv".
    Status Export(const QString& file) const;

private:
    struct Known {
        ItemPose Pose;
        double Diameter = 0, Thickness = 0;
        Statistic Found;
    };
    TDensitySectors Around(const TImplant& implant) const;

    TMainForm& m_form;
    std::map<const TImplant*, Known> m_known;
};
