#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/slices/BoxRegion.h"

class xBoxRegionParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(IndividualSliceMode, QObject::tr("Individual Slice Mode"), false, 0)
};

/// The base of tools that change a volume within a box. Delete selects all, Tab goes from the slice to space and back,
/// Return does the work and Escape takes the box away.
class xBoxRegionWidget : public xWidget {
public:
    ~xBoxRegionWidget() override;

    bool IgnoreUndoWidget() const override { return true; }
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

protected:
    /// Works on the given volume, or else on the first that is selected.
    explicit xBoxRegionWidget(const xVolumeLabel* label);
    /// Once the tool's panel is there. `settings` is the section that keeps the mode.
    void SetSliceSwitch(xBoxRegionParams& params, const QString& settings);
    /// Null when there is none.
    xVolumeLabel* GetTarget() const;
    virtual void Accept() = 0;
    /// Adds what the box holds of the slice to the target, or takes it out.
    void DrawSlice(bool adds, const std::function<double(const ml::vec3d&)>& depth);

    const int m_fixed;  ///< the number of the only volume to work on, or -1
    BoxRegion m_box;

private:
    xBoxRegionParams* m_params = nullptr;
};
