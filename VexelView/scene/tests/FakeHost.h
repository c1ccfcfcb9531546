/*
 * Replaces the planning window and its slice windows in tests, without any display. FakeWindow is
 * window and view in one, stores what the controls set and counts or sums the calls whose effect
 * it doesn't model. FakeHost owns three such windows, finds them by type and forwards undo calls
 * to a real TUndoList. Tests read and set the public fields directly.
 */
#pragma once

#include <map>
#include <memory>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/TUndoList.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/scene/PlannerHost.h"
#include "VexelView/scene/TControl3DCollection.h"

/// A slice window of 100 x 100 pixels with one view. One pixel is one volume unit.
class FakeWindow : public IxPresenterWindow, public IxPlannerView {
public:
    explicit FakeWindow(TImageType type) : Type(type) {}

    TImageType GetImageType() const override { return Type; }
    bool IsShown() const override { return true; }
    // The interface hands out a mutable view from a const method, hence the cast; window and view
    // are the same object.
    IxPlannerView* GetMainWidgetVTK() const override { return const_cast<FakeWindow*>(this); }
    IxPlannerView* GetWidgetVTK(int) const override { return GetMainWidgetVTK(); }
    // The comparison converts this to its view base first, which matters because the class has two
    // bases. A foreign view gives -1, so a search through the windows goes on.
    int GetWidgetIndexVTK(const IxPlannerView* view) const override { return view == this ? 0 : -1; }
    void SetWidgetOrigin(const VolumePoint& origin) override { Origin = origin; }
    void SetWidgetPosition3D(const VolumePoint& origin, const VolumeVector& normal, const VolumeVector& viewUp,
                             const VolumeVector& tangent) override {
        Origin = origin, Normal = normal, ViewUp = viewUp, Tangent = tangent;
    }
    // Sums the angles and leaves the normal and the other directions as they are, so a test can
    // read the turn by itself.
    void RotateWidget(double angle, const VolumeVector&) override { Rotated += angle; }
    void DrawWidget(int) override { ++Draws; }
    void SetInteractive(bool interactive) override { Interactive = interactive; }
    void SetWindowWL(Contrast contrast) override { Shown = contrast; }
    Contrast GetWindowWL() const override { return Shown; }

    IxPresenterWindow* GetPresenterWindow() const override { return const_cast<FakeWindow*>(this); }
    VolumePoint GetWidgetOrigin() const override { return Origin; }
    VolumeVector GetWidgetNormal() const override { return Normal; }
    VolumeVector GetWidgetViewUp() const override { return ViewUp; }
    VolumeVector GetWidgetTangent() const override { return Tangent; }
    DisplayPoint ProjectToPlane(const VolumePoint& p) const override {
        // The volume's centre falls on the middle pixel. With a Tangent of (1, 0, 0), a point at x
        // = 70 is shown at 50 + 20 = 70.
        const VolumeVector arm = p - VolumePoint{{50, 50, 50}};
        return {{50 + planner::ScalarProd(arm, Tangent), 50 + planner::ScalarProd(arm, ViewUp), 0}};
    }
    DisplayPoint WorldToDisplay(const VolumePoint& p) const override { return ProjectToPlane(p); }
    VolumePoint DisplayToWorld(double x, double y) const override {
        const VolumePoint inPlane = VolumePoint{{50, 50, 50}} + Tangent * (x - 50) + ViewUp * (y - 50);
        // First a point in the plane through the centre, then a shift along the normal onto the
        // plane through Origin: with a normal along z and Origin at z = 12, z goes from 50 to 12.
        return inPlane + Normal * planner::Plane_Point_Distance(inPlane, Normal, Origin);
    }
    QSize DisplaySize() const override { return {100, 100}; }
    TFilterMode GetFilterMode() const override { return Filter; }
    void Render(int) override {}

    TImageType Type;
    VolumePoint Origin;
    VolumeVector Normal, ViewUp, Tangent;
    TFilterMode Filter = TFilterMode::MPR;
    Contrast Shown{4000, 1000};
    double Rotated = 0;
    int Draws = 0;
    bool Interactive = false;
};

/// A planning window without widgets: three slices of a volume, an undo list and lists of what was told.
class FakeHost : public PlannerHost {
public:
    FakeHost() {
        for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal}) {
            Windows[type] = std::make_unique<FakeWindow>(type);
        }
    }

    TRawData* Volume() const override { return Raw.get(); }
    TControl3DCollection* Controls() const override { return Cross; }
    TObject3DCollection* Items3D() const override { return Items; }
    TLayoutType GetLayoutType() const override { return Layout; }
    TDesktopView GetDesktopView() const override { return _MPR_VIEW; }
    IxPresenterWindow* FindPresenterWindow(TImageType type, bool) const override {
        const auto window = Windows.find(type);
        // Types other than the three slices give null, so code under test also meets a layout
        // without a CPR or 3D window.
        return window == Windows.end() ? nullptr : window->second.get();
    }
    void OnItemDestroyed(TObject3D*) override { ++Destroyed; }
    void OnChangeItemCount() override { ++CountChanges; }
    void DeleteBookmark(const QString& name) override { LostBookmarks << name; }
    int StartUndoOperation(TUndoObject* object, const QString& name, int kind) override {
        return Undo.StartUndoOperation(object, name, kind);
    }
    bool EndUndoOperation(int number, int kind) override { return Undo.EndUndoOperation(number, kind); }

    // Unlike FindPresenterWindow, at() throws for a type that has no window.
    FakeWindow& Window(TImageType type) { return *Windows.at(type); }

    std::map<TImageType, std::unique_ptr<FakeWindow>> Windows;
    std::unique_ptr<TRawData> Raw;
    // Cross and Items are borrowed: the test creates them, sets the pointers and keeps them alive
    // while the host is used.
    TControl3DCollection* Cross = nullptr;
    TObject3DCollection* Items = nullptr;
    TLayoutType Layout = _MPR_LAYOUT;
    TUndoList Undo;
    int Destroyed = 0, CountChanges = 0;
    QStringList LostBookmarks;
};
