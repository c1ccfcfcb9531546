#pragma once

#include "VexelView/window/viewtools/TImageToolbar.h"

class TPresenterWindow3D;
class xViewWidget3D;

/// The toolbar of the 3-D view: how the volume looks, and how the places of the slices are shown.
class T3DToolbar : public TImageToolbar {
    Q_OBJECT

public:
    T3DToolbar(TMainForm& form, TPresenterWindow3D& window);

    void UpdateToolbar() override;

    /// Measures what the volume shows now. A click on the result takes it away.
    void ShowVolumeMeasurement();

private:
    void AddTemplate(const QString& icon, const QString& name, const QString& text);
    void AddScout(const QString& icon, const QString& text, int mode);
    void hideDICOMClick();
    xViewWidget3D* View3D() const;

    TButton* dicomButton;
    TButton* volumeMeasurementButton;
};
