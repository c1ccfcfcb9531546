#pragma once

#include "VexelCAD/tools/params/elements.h"

/// Values that several tools share.
enum class TProperty { ToolSize, ToolStrength, VolumeBrushDiameter, VolumeBrushStrength, HandleAngle, CutDepth };

/// Lets an element begin with what the last tool left there, until the CAD module is unloaded. Declare it after the
/// panel, and before what reads values of the tool's own.
class SharedValue {
public:
    SharedValue(params::Number<float>& element, TProperty property);
    ~SharedValue();
    SharedValue(const SharedValue&) = delete;
    SharedValue& operator=(const SharedValue&) = delete;

private:
    const params::Number<float>& m_element;
    const TProperty m_property;
};
