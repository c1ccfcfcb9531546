/*
 * Decides by CT value which places a tool takes, and gives a signed depth rather than yes or no,
 * so that outlines can run between voxels.
 */
#include "VexelCAD/tools/slices/CtWindow.h"

#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"

CtWindow::CtWindow(vtkImageData* image, const params::Number<float>& low, const params::Number<float>& high)
    : ct(image), lower(low.Value), upper(high.Value >= high.Max ? 1e6 : high.Value) {}

double CtWindow::GetDepth(const ml::vec3d& place) const {
    constexpr double ValuesPerMm = 500;  // where bone begins
    const auto value = GetCtValue(ct, place);
    // The half lets both thresholds count themselves: with lower at 700, a value of 700 gives 0.5
    // / 500 = 0.001, inside, and 699 gives -0.001, outside. A place without a value is outside.
    return value ? (std::min(*value - lower, upper - *value) + 0.5) / ValuesPerMm : -1;
}

void CtWindow::Keep(const QString& settings) const {
    WriteFloatSetting(settings, "lower_threshold", lower);
    WriteFloatSetting(settings, "upper_threshold", upper);
}

xColor CtWindow::GetColor() {
    constexpr float Opacity = 0.25f;
    xColor color(getRGBFromString(ReadStringSetting("Segmentation", "Bone_Threshold_Color", "0, 255, 0")));
    color.alpha = Opacity;
    return color;
}

void CtWindow::SetRange(vtkImageData* ct, params::Number<float>& lower, params::Number<float>& upper) {
    for (params::Number<float>* const threshold : {&lower, &upper}) {
        threshold->Min = static_cast<float>(ct->GetScalarRange()[0]);
        threshold->Max = static_cast<float>(ct->GetScalarRange()[1]);
        // Thresholds kept from another CT, such as an upper one of 1e6, are pulled into the range
        // of this one.
        threshold->Value = threshold->Clamped(threshold->Value);
        threshold->DoubleRowLayout = true;
    }
}
