#pragma once

#include <optional>
#include <vector>

#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/viewtools/TImageToolbar.h"

class TPresenterWindow3D;
class xViewWidget3D;
struct PlanKind;

/// The toolbar of the 3-D view: how the volume looks, a button for each kind of object that the plan has, how the
/// places of the slices are shown, and the grid.
class T3DToolbar : public TImageToolbar {
    Q_OBJECT

public:
    T3DToolbar(TMainForm& form, TPresenterWindow3D& window);

    void UpdateToolbar() override;

    /// Measures what the volume shows now. A click on the result takes it away.
    void ShowVolumeMeasurement();

private:
    void AddKind(const PlanKind& kind);
    void AddGrid();
    void AddTemplate(const QString& icon, const QString& name, const QString& text);
    void AddScout(const QString& icon, const QString& text, int mode);
    void hideDICOMClick();
    xViewWidget3D* View3D() const;

    TButton* dicomButton;
    std::vector<std::pair<const PlanKind*, TButton*>> kinds;
    std::optional<PlanStep> fading;  // while the button of a kind is held
    TButton* volumeMeasurementButton;
};
