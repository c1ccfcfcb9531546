#pragma once

#include "VexelView/views/TPresenterWindow.h"

class QMenu;

/// The window of the 3-D view.
class TPresenterWindow3D : public TPresenterWindow {
    Q_OBJECT

public:
    using TPresenterWindow::TPresenterWindow;

    bool CreatePresenterWindow(TImageType type, TRawData* volume) override;
    xViewWidget3D* Widget3D() const;

    void SetWidgetOrigin(const VolumePoint&) override;
    void SetWidgetPosition3D(const VolumePoint& origin, const VolumeVector&, const VolumeVector&,
                             const VolumeVector&) override {
        SetWidgetOrigin(origin);
    }
    void RotateWidget(double, const VolumeVector&) override { UpdateScout(); }
    void UpdateScout() override;
    void DrawWidget(int mode) override;

    /// The standard views, which a click on the small head offers.
    QMenu* OrientationMenu();
    void SetCubeIndicatorPosition() override;

protected:
    bool HasSliceToChoose() const override;

private:
    /// Along a panoramic curve the thin slab stands where the cross-section does, seen from its side.
    void PutSlabOnSection();

    QMenu* m_menu = nullptr;
};
