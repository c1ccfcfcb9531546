/*
 * Decides by what angle an implant may be turned on its connection, and shows the controls that
 * fit. Update takes what the library says; where that is silent, the user picks the connection's
 * shape, whose item value is the angle itself.
 */
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"

namespace {

constexpr int Unknown = 0;

}  // namespace

xImplantLibraryEntryRotationParams::xImplantLibraryEntryRotationParams() {
    Title.Title = true;
    // The values are degrees, 360 divided by the number of corners: 60 for the hexagon. Order and
    // count must match the labels below.
    PolygonShape.Items = {Unknown, 120, 90, 72, 60, 45, 36, 30, 1};
    PolygonShape.ItemLabels = {tr("Choose the connection's shape"),
                               tr("Triangle"),
                               tr("Square"),
                               tr("Pentagon"),
                               tr("Hexagon"),
                               tr("Octagon"),
                               tr("Decagon"),
                               tr("Dodecagon"),
                               tr("Circular")};
    PolygonShape.ChangedCallback = [this](int, int) {
        ShowStep();
        // Going back to the unknown entry updates the display but isn't reported as a shape.
        if (const int shape = PolygonShape.Items[PolygonShape.Selected]; shape != Unknown && OnPolygonShape)
            OnPolygonShape(static_cast<xImplantLibraryEntry::TPolygonShape>(shape));
    };
}

void xImplantLibraryEntryRotationParams::Update(const xImplantLibraryEntry& implant) {
    m_given = implant.implantRotationStep;
    // An explicit step wins over the lock count. A count below 1 means free rotation; otherwise 6
    // locks give 360 / 6 = 60 degrees. This line comes first because the next one fills m_given.
    m_isFree = !m_given && implant.rotationLockCount && *implant.rotationLockCount < 1;
    if (!m_given && implant.rotationLockCount && !m_isFree)
        m_given = 360.f / static_cast<float>(*implant.rotationLockCount);
    SetPolygonShapeVisible(!m_given && !m_isFree);
    SetPolygonShapeSelectedItemEmit(implant.isPolygonShapeChosen ? static_cast<int>(implant.polygonShape) : Unknown,
                                    false);
    ShowStep();
}

void xImplantLibraryEntryRotationParams::ShowStep() {
    // The sign just carries the direction, so the text and the checks use the size. With no shape
    // chosen it's 0, and rotating is disabled.
    const double step = std::abs(GetStep());
    SetCustomRotationStepVisible(m_isFree);
    SetRotationStepVisible(!m_isFree && step > 0);
    SetRotationStepText(tr("Rotation Increment: ") + QString::number(step) + QChar(0xb0));
    SetRotateEnable(m_isFree || step > 0);
}

// Reversed, a step of 60 becomes -60.
double xImplantLibraryEntryRotationParams::GetStep() const {
    const double step = m_given    ? *m_given
                        : m_isFree ? CustomRotationStep.Value
                                   : PolygonShape.Items[PolygonShape.Selected];
    return ReverseDirection.Value ? -step : step;
}
