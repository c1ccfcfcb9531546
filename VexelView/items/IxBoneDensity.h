#pragma once

class TImplant;

/// The density of the bone around implants, in Hounsfield units.
class IxBoneDensity {
public:
    virtual ~IxBoneDensity() = default;

    struct Statistic {
        double Mean = 0, Deviation = 0;
    };

    virtual bool IsShown() const = 0;
    /// Slow after the implant moved.
    virtual Statistic Measure(const TImplant& implant) = 0;
    /// Asks how far around implants it counts, shows it and writes tables of it.
    virtual void ShowDialog() = 0;
};
