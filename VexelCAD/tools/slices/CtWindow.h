#pragma once

#include <vtkImageData.h>
#include <vtkSmartPointer.h>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/tools/params/elements.h"

/// What the CT shows between two values, which count themselves. For any number of threads.
struct CtWindow {
    vtkSmartPointer<vtkImageData> ct;
    double lower = 0, upper = 0;

    /// The upper one leaves nothing out at the end of its range.
    CtWindow(vtkImageData* ct, const params::Number<float>& lower, const params::Number<float>& upper);

    /// How far a place is inside, roughly in mm; below 0 outside.
    double GetDepth(const ml::vec3d& place) const;
    /// For other sessions, whose CT may have brighter places.
    void Keep(const QString& settings) const;

    /// That of the settings.
    static xColor GetColor();
    /// The range of the CT's values for both, which keep their own where it allows.
    static void SetRange(vtkImageData* ct, params::Number<float>& lower, params::Number<float>& upper);
    /// The thresholds of a tool's panel push each other along, so that the lower one stays below.
    template <class Panel>
    static void Connect(Panel& panel, const std::function<void()>& changed) {
        panel.LowerThreshold.ChangedCallback = [&panel, changed](float lower, float) {
            if (lower > panel.UpperThreshold.Value) panel.SetUpperThresholdEmit(lower, false);
            changed();
        };
        panel.UpperThreshold.ChangedCallback = [&panel, changed](float upper, float) {
            if (upper < panel.LowerThreshold.Value) panel.SetLowerThresholdEmit(upper, false);
            changed();
        };
    }
};
