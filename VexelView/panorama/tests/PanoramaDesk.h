/*
 * Builds a window around a volume so that tests can drive the panorama as a user would, without
 * the full application. The desk is itself the host that its windows, 3D objects and controls call
 * back into: it answers which window shows what, redraws them, and passes undo steps to its own
 * list. Construction goes from volume to windows to collections to cursor tool, and the destructor
 * takes them down from the other end. The free functions at the bottom turn phantom data, given in
 * millimetres, into a volume and into points in that volume's units.
 */
#pragma once

#include <QGridLayout>
#include <QWidget>
#include <memory>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/TUndoList.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/panorama/TPresenterWindowCPR.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xCursorTool.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "testing/phantom/head.h"

/// The least panoramic window: panorama on top; axial view, cross-section and tangent view below it.
class PanoramaDesk : public ViewHost {
public:
    explicit PanoramaDesk(std::unique_ptr<TRawData> volume, bool with3D = false) : m_volume(std::move(volume)) {
        Window.setStyleSheet("background: #14181d");
        auto* const grid = new QGridLayout(&Window);
        grid->setContentsMargins(2, 2, 2, 2);
        grid->setSpacing(2);
        Panorama = new TPresenterWindowCPR(*this, &Window);
        Panorama->CreatePresenterWindow(TImageType::CPR, m_volume.get());
        // The first argument is the type the window is created with, the second the image its
        // widget then shows: the coronal window carries the cross-section, the sagittal one the
        // tangent view.
        Axial = Add(TImageType::Axial, TImageType::Axial);
        Cross = Add(TImageType::Coronal, TImageType::CrossSection);
        Tangent = Add(TImageType::Sagittal, TImageType::Tangent);
        grid->addWidget(Panorama, 0, 0, 1, 3);
        grid->addWidget(Axial, 1, 0);
        grid->addWidget(Cross, 1, 1);
        grid->addWidget(Tangent, 1, 2);
        if (with3D) {
            Space = new TPresenterWindow3D(*this, &Window);
            Space->CreatePresenterWindow(TImageType::View3D, m_volume.get());
            grid->addWidget(Space, 0, 2);
            // Adding the panorama again moves it within the grid: it now spans two columns and
            // leaves the third to the 3D window.
            grid->addWidget(Panorama, 0, 0, 1, 2);
        }

        // The collections come after the windows, and the dental control has to be enabled before
        // it can be looked up. The cursor tool is built from that control and so comes last.
        m_items = std::make_unique<TObject3DCollection>(*this);
        m_controls = std::make_unique<TControl3DCollection>(*this);
        RegisterPanorama(*this, *m_items, *m_controls);
        m_controls->AddStandardControls();
        m_controls->EnableDentalControl();
        m_controls->LayoutChanged();
        Dental = static_cast<TDentalCoordinate*>(m_controls->GetObject3D(_DENTAL_COORDINATE_OBJECT));
        Tools.SetCursorWidget(std::make_unique<xCursorTool>(*this, *Dental));
    }
    ~PanoramaDesk() override {
        // The cursor tool goes first because it was built from the dental control. The windows are
        // deleted here, while m_volume is still alive; left to their parent Window they would go
        // only after the volume whose pointer they were given.
        Tools.SetTool(TActiveTool::None);
        Tools.SetCursorWidget(nullptr);
        m_controls.reset();
        m_items.reset();
        for (TPresenterWindow* const window : Windows()) delete window;
    }

    QList<TPresenterWindow*> Windows() const {
        QList<TPresenterWindow*> windows{Panorama, Axial, Cross, Tangent};
        if (Space) windows << Space;
        return windows;
    }
    xViewWidgetCPR& View() const { return *Panorama->Panorama(); }

    TRawData* Volume() const override { return m_volume.get(); }
    TObject3DCollection* Items3D() const override { return m_items.get(); }
    TControl3DCollection* Controls() const override { return m_controls.get(); }
    // m_items is null while the constructor makes the windows and again once the destructor has
    // reset it, so a call at those times gets null.
    TObject3D* GetCurrentCPR() const override { return m_items ? FindCurrentCPR(*m_items) : nullptr; }
    TLayoutType GetLayoutType() const override { return _CPR_DENTAL_LAYOUT; }
    TDesktopView GetDesktopView() const override { return _CPR_CROSS_AXIAL_VIEW; }
    bool IsCPRLayout() const override { return true; }
    // Gives the first match in the order of Windows(), or null; the second argument plays no part.
    IxPresenterWindow* FindPresenterWindow(TImageType type, bool) const override {
        for (TPresenterWindow* const window : Windows()) {
            if (window->GetImageType() == type) return window;
        }
        return nullptr;
    }
    void Draw() override {
        for (TPresenterWindow* const window : Windows()) window->DrawWidget(1);
    }
    bool ShowObjectPopup(TObject3D* object, QPoint) override {
        // No menu opens: the first entry's command runs at once, so a right click in a test has an
        // immediate effect. The object must offer at least one entry.
        object->popupTriggered(object->SetupPopup(nullptr).first().Command);
        return true;
    }
    int StartUndoOperation(TUndoObject* object, const QString& name, int kind) override {
        return Undo.StartUndoOperation(object, name, kind);
    }
    bool EndUndoOperation(int number, int kind) override { return Undo.EndUndoOperation(number, kind); }

    QWidget Window;
    TPresenterWindowCPR* Panorama;
    TPresenterWindow2D *Axial, *Cross, *Tangent;
    TPresenterWindow3D* Space = nullptr;
    TDentalCoordinate* Dental;
    TUndoList Undo;

private:
    TPresenterWindow2D* Add(TImageType window, TImageType view) {
        auto* const added = new TPresenterWindow2D(*this, &Window);
        added->CreatePresenterWindow(window, m_volume.get());
        added->MainWidget()->SetImageType(view);
        added->MainWidget()->ResetPlane();
        return added;
    }

    std::unique_ptr<TRawData> m_volume;
    std::unique_ptr<TObject3DCollection> m_items;
    std::unique_ptr<TControl3DCollection> m_controls;
};

/// A phantom's volume as the planner holds it, in the phantom's millimetres, without a copy.
inline std::unique_ptr<TRawData> Load(phantom::Volume volume) {
    auto voxels = std::make_shared<std::vector<std::int16_t>>(std::move(volume.voxels));
    VolumeSource source;
    // This pointer addresses the samples but shares ownership of the whole vector, so the voxels
    // live as long as the source or anything that keeps the pointer.
    source.Voxels = std::shared_ptr<short[]>(voxels, voxels->data());
    source.Count = voxels->size();
    source.Dims = volume.grid.size;
    source.Spacing = volume.grid.spacing;
    source.Arrange = false;
    // One axis after the other: with 150 slices, entries 0 to 149 are the x of each slice's first
    // voxel, 150 to 299 the y and 300 to 449 the z.
    for (int axis = 0; axis < 3; ++axis) {
        for (int k = 0; k < source.Dims[2]; ++k) source.Positions.push_back(volume.grid.At(0, 0, k)[axis]);
    }
    auto data = TRawData::Create(std::move(source));
    // A volume that could not be created comes back as null.
    return data ? std::move(*data) : nullptr;
}

inline VolumePoint In(const TRawData& volume, const phantom::Point& mm) {
    return volume.Convertmm_3D({{mm[0], mm[1], mm[2]}});
}

/// Every n-th point of the phantom's arch.
inline std::vector<VolumePoint> ArchPoints(const TRawData& volume, const phantom::Line& arch, std::size_t step = 1) {
    // With a step of 10 it takes points 0, 10, 20 and so on; the arch's last point is included
    // only if its index is a multiple of the step. The step must not be 0.
    std::vector<VolumePoint> points;
    for (std::size_t i = 0; i < arch.size(); i += step) points.push_back(In(volume, arch[i]));
    return points;
}
