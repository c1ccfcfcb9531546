/*
 * Gives the tests a planning window whose measurements are driven by real mouse clicks. Drawing
 * picks a mode, turns places in the scene into widget pixels, clicks them and hands back the
 * newest item. The window also plays the host: bookmarks and questions are kept in lists for the
 * test to check, and nothing waits for a user.
 */
#pragma once

#include "VexelView/items/tests/PlanWindow.h"
#include "VexelView/measure/Measurements.h"
#include "VexelView/measure/Measuring.h"
#include "VexelView/measure/TItem2DCollection.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "testing/kit/screen.h"

/// A planning window on the synthetic patient in which the mouse can measure.
class MeasureWindow : public PlanWindow {
public:
    explicit MeasureWindow(phantom::Grid grid = {{220, 200, 160}, {0.5, 0.5, 0.5}, {0, 42, 2}}, bool with3D = false,
                           QSize size = {1366, 900})
        : PlanWindow(grid, with3D), Measured(*this) {
        RegisterMeasuring(*this);
        kit::Show(Window, size);
        Fit();
        kit::Settle();
    }
    // Members are destroyed after this body, so the tool is gone before the measurements are;
    // OnItemDestroyed allows for that.
    ~MeasureWindow() override { Tools.SetMeasurementsWidget(nullptr); }

    /// What the mouse needs to hit a place of the view's scene.
    static QPoint Pixel(const xViewWidgetBase& view, const VolumePoint& at) {
        // Display rows count from the bottom, widget rows from the top: in a view 600 high, row 0
        // becomes 599.
        const DisplayPoint p = view.SceneToDisplay(at);
        return {int(std::lround(p.v[0])), int(view.height() - 1 - std::lround(p.v[1]))};
    }
    /// Picks the kind in the menu, then clicks the points.
    TItem2D* Draw(TItem2DCollection::Mode mode, xViewWidgetBase& view, const std::vector<VolumePoint>& clicks) {
        // No right click follows, so a region or sculpting outline, which needs one to end, is
        // clicked by the test itself.
        Measured.SetMode(mode);
        for (const VolumePoint& at : clicks) kit::Click(view, Pixel(view, at));
        kit::Settle();
        return Last();
    }
    using PlanWindow::Draw;
    // Hidden, deleted items count too; an empty list gives null.
    TItem2D* Last() const { return dynamic_cast<TItem2D*>(Measured.AllItems().value(Measured.GetItemCount() - 1)); }

    TObject3DCollection* Items2D() const override { return const_cast<TItem2DCollection*>(&Measured); }
    TObject3D* GetCurrentCPR() const override { return FindCurrentCPR(Items); }
    void OnItemDestroyed(TObject3D* item) override {
        if (Tools.MeasurementsTool()) Tools.MeasurementsTool()->DeleteFromItem(item);
    }
    bool HasBookmark(const QString& name) const override { return Bookmarks.contains(name); }
    void SaveBookmark(const QString& name) override { Bookmarks << name; }
    void RenameBookmark(const QString& from, const QString& to) override {
        if (const int at = Bookmarks.indexOf(from); at >= 0) Bookmarks[at] = to;
    }
    bool Ask(const QString&, const QString& question) override {
        Questions << question;
        return true;
    }
    bool ShowObjectPopup(TObject3D* object, QPoint) override {
        // Instead of opening a menu, takes MenuChoice as the picked entry.
        if (object->popupTriggered(MenuChoice) == TObject3D::PopupResult::DeleteObject) Measured.DeleteItem(object);
        Draw();
        return true;
    }

    QStringList Bookmarks, Questions;
    QString MenuChoice;
    TItem2DCollection Measured;
};
