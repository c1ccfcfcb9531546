#pragma once

#include "VexelCAD/document/observers/InputEvents.h"

class xInputMode;

/// Keeps the region that was marked for a surgical guide while its tool is off, and in the project. On a
/// surface that was made anew it goes where it was. Lives as long as the module is loaded.
class GuideRegion : private IxToolChangeEvent {
public:
    explicit GuideRegion(xInputMode& input);
    ~GuideRegion() override;
    GuideRegion(const GuideRegion&) = delete;
    GuideRegion& operator=(const GuideRegion&) = delete;

    /// Also while the tool is on.
    void Keep();
    /// Lets projects be read that hold a region.
    static void Register();

private:
    void OnToolBeginChange(IxToolChangeEvent*, TTool now, TTool before, TToolLayer layer) override;
    void OnToolEndChange(IxToolChangeEvent*, TTool now, TTool before, TToolLayer layer) override;
    void OnToolChange(IxToolChangeEvent*, TTool, TTool, TToolLayer) override {}

    xInputMode& m_input;
};
