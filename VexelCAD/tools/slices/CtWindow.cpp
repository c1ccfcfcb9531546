#include "VexelCAD/tools/slices/CtWindow.h"

#include <QStringList>
#include <algorithm>

#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "foundation/settings/xIni.h"

CtWindow::CtWindow(vtkImageData* image, const params::Number<float>& low, const params::Number<float>& high)
    : ct(image), lower(low.Value), upper(high.Value >= high.Max ? 1e6 : high.Value) {}

double CtWindow::GetDepth(const ml::vec3d& place) const {
    constexpr double ValuesPerMm = 500;  // where bone begins
    const auto value = GetCtValue(ct, place);
    return value ? (std::min(*value - lower, upper - *value) + 0.5) / ValuesPerMm : -1;
}

double CtWindow::GetLeastSpacing() const {
    return *std::min_element(ct->GetSpacing(), ct->GetSpacing() + 3);
}

xColor CtWindow::GetColor() {
    constexpr float Opacity = 0.25f;
    const QStringList rgb = ReadStringSetting("Segmentation", "Bone_Threshold_Color", "0, 255, 0").split(',');
    const auto part = [&](int i) { return static_cast<float>(std::clamp(rgb.value(i).toInt(), 0, 255)) / 255; };
    return {part(0), part(1), part(2), Opacity};
}

void CtWindow::SetRange(vtkImageData* ct, params::Number<float>& lower, params::Number<float>& upper) {
    for (params::Number<float>* const threshold : {&lower, &upper}) {
        threshold->Min = static_cast<float>(ct->GetScalarRange()[0]);
        threshold->Max = static_cast<float>(ct->GetScalarRange()[1]);
        threshold->Value = threshold->Clamped(threshold->Value);
        threshold->DoubleRowLayout = true;
    }
}
