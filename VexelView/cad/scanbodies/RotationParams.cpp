#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"

xImplantLibraryEntryRotationParams::xImplantLibraryEntryRotationParams() {
    Title.Title = true;
    PolygonShape.Items = {120, 90, 72, 60, 45, 36, 30, 1};
    PolygonShape.ItemLabels = {tr("Triangle"), tr("Square"),  tr("Pentagon"),  tr("Hexagon"),
                               tr("Octagon"),  tr("Decagon"), tr("Dodecagon"), tr("Circular")};
    PolygonShape.ChangedCallback = [this](int, int) { ShowStep(); };
}

void xImplantLibraryEntryRotationParams::Update(const xImplantLibraryEntry& implant) {
    m_given = implant.implantRotationStep;
    if (!m_given && implant.rotationLockCount.value_or(0) > 0)
        m_given = 360.f / static_cast<float>(*implant.rotationLockCount);
    SetPolygonShapeVisible(!m_given);
    ShowStep();
}

void xImplantLibraryEntryRotationParams::ShowStep() {
    const bool isFree = !m_given && PolygonShape.Items[PolygonShape.Selected] == 1;
    SetCustomRotationStepVisible(isFree);
    SetRotationStepVisible(!isFree);
    SetRotationStepText(tr("Rotation Increment: ") + QString::number(std::abs(GetStep())) + QChar(0xb0));
}

double xImplantLibraryEntryRotationParams::GetStep() const {
    const int shape = PolygonShape.Items[PolygonShape.Selected];
    const double step = m_given ? *m_given : shape == 1 ? CustomRotationStep.Value : shape;
    return ReverseDirection.Value ? -step : step;
}
