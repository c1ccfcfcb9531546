/*
 * Puts together a small planner for tests and benchmarks. Load turns a phantom's voxels into the
 * volume; FourViews owns that volume and shows it in three slice views and, if asked, a 3-D one.
 * Views and crosshair controls get at each other through the ViewHost interface, which FourViews
 * answers from its own members. It builds the views first and the controls after them, and takes
 * them down the other way round. Callers show Window and call Fit before they read anything from
 * the screen.
 */
#pragma once

#include <QGridLayout>
#include <QWidget>
#include <memory>

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xCursorTool.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "testing/phantom/volume.h"

/// The least planning window: three slices and the 3-D view of one volume, tied together by the crosshair.
class FourViews : public ViewHost {
public:
    explicit FourViews(std::unique_ptr<TRawData> volume, bool with3D = true) : m_volume(std::move(volume)) {
        Window.setStyleSheet("background: #14181d");
        auto* const grid = new QGridLayout(&Window);
        grid->setContentsMargins(2, 2, 2, 2);
        grid->setSpacing(2);
        Axial = Add(TImageType::Axial);
        Coronal = Add(TImageType::Coronal);
        Sagittal = Add(TImageType::Sagittal);
        grid->addWidget(Axial, 0, 0);
        grid->addWidget(Coronal, 0, 1);
        grid->addWidget(Sagittal, 1, 0);
        if (with3D) {
            Space = new TPresenterWindow3D(*this, &Window);
            Space->CreatePresenterWindow(TImageType::View3D, m_volume.get());
            grid->addWidget(Space, 1, 1);
        }
        // The controls come after the views, because Windows() and FindPresenterWindow can answer
        // only once the view pointers are set.
        m_controls = std::make_unique<TControl3DCollection>(*this);
        m_controls->AddStandardControls();
        m_controls->LayoutChanged();
        m_controls->EnableCursorCross();
        Cross = m_controls->GetActiveWheelControl(nullptr);
        Tools.SetCursorWidget(std::make_unique<xCursorTool>(*this, *Cross));
    }
    ~FourViews() override {
        // The tool holds on to Cross, which comes from the controls, so it has to go before them.
        Tools.SetCursorWidget(nullptr);
        m_controls.reset();
        // Members die in reverse order, the volume before Window. Left to Window, the views would
        // outlive the volume they were given. A deleted child leaves its Qt parent, so nothing is
        // deleted twice.
        for (TPresenterWindow* const window : Windows()) delete window;
    }

    QList<TPresenterWindow*> Windows() const {
        QList<TPresenterWindow*> windows{Axial, Coronal, Sagittal};
        // Without the 3-D view the list has three entries, so the loops over it need no check for
        // null.
        if (Space) windows << Space;
        return windows;
    }
    void Fit() {
        for (TPresenterWindow* const window : Windows()) window->SetZoomToFitTarget();
        Draw();
    }

    TRawData* Volume() const override { return m_volume.get(); }
    TControl3DCollection* Controls() const override { return m_controls.get(); }
    TLayoutType GetLayoutType() const override { return _MPR_LAYOUT; }
    TDesktopView GetDesktopView() const override { return _MPR_3D_VIEW; }
    // Ignores the second argument and returns null when no view shows that type.
    IxPresenterWindow* FindPresenterWindow(TImageType type, bool) const override {
        for (TPresenterWindow* const window : Windows()) {
            if (window->GetImageType() == type) return window;
        }
        return nullptr;
    }
    void Draw() override {
        for (TPresenterWindow* const window : Windows()) window->DrawWidget(1);
    }

    QWidget Window;
    // These have no initial value, so nothing may call Windows() before the constructor has set
    // all three.
    TPresenterWindow2D *Axial, *Coronal, *Sagittal;
    TPresenterWindow3D* Space = nullptr;
    TCoordinateSystem* Cross;

private:
    TPresenterWindow2D* Add(TImageType type) {
        auto* const window = new TPresenterWindow2D(*this, &Window);
        window->CreatePresenterWindow(type, m_volume.get());
        return window;
    }

    std::unique_ptr<TRawData> m_volume;
    std::unique_ptr<TControl3DCollection> m_controls;
};

/// A phantom's volume as the planner holds it, without a copy.
inline std::unique_ptr<TRawData> Load(phantom::Volume volume) {
    auto voxels = std::make_shared<std::vector<std::int16_t>>(std::move(volume.voxels));
    VolumeSource source;
    // Points at the first voxel but shares ownership of the whole vector, which therefore lives as
    // long as any holder of the voxels.
    source.Voxels = std::shared_ptr<short[]>(voxels, voxels->data());
    source.Count = voxels->size();
    source.Dims = volume.grid.size;
    source.Spacing = volume.grid.spacing;
    source.Arrange = false;
    auto data = TRawData::Create(std::move(source));
    // Null when Create gives no volume.
    return data ? std::move(*data) : nullptr;
}
