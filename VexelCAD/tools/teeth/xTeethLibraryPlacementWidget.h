#pragma once

#include "VexelCAD/library/teeth/OwnTeeth.h"
#include "VexelCAD/tools/repair/xMirrorSelectionWidget.h"

/// Mirrors the teeth of one side across a plane that begins at the midline and can be moved.
class xTeethLibraryPlacementWidget : public xMirrorSelectionWidget {
public:
    static constexpr TTool Kind{136};

    using xMirrorSelectionWidget::xMirrorSelectionWidget;

    /// Of one side, where they lie in the patient.
    void SetTeeth(const std::vector<xPolyData*>& teeth, const teeth::Midline& plane);
    /// As it stands now.
    teeth::Midline GetMidline();
    /// The user has placed the plane.
    std::function<void(const teeth::Midline& plane)> OnPlaced;

    QString GetLabel() const override { return QObject::tr("Teeth Library Placement"); }

private:
    void Mirror() override;
};
