/*
 * Places the document's views by a table of arrangements and passes requests for the whole scene
 * on to them. The table gives cells as fractions of the area; Arrange turns them into rectangles,
 * hides views without a cell, and runs after a resize, a switch of layout or full screen, and the
 * arrival of a view. Views in m_views are placed here, while those in m_others only receive the
 * requests. ForEach decides which views a request reaches.
 */
#include "VexelCAD/views/xViewLayout.h"

#include <QPainter>
#include <QResizeEvent>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/xDentalCurveViewWidget.h"

namespace {

// Gap is what a cell gives up at an inner boundary; Border is the strip inside the cell that the
// view leaves free for its frame.
constexpr int Gap = 2, Border = 2;

/// A view's frame has the colour by which the others mark its slice.
QColor FrameColor(TViewMode mode, bool underMouse) {
    const int bright = underMouse ? 255 : 170;
    switch (mode) {
        case TViewMode::Sagittal:
            return {0, bright, 0};
        case TViewMode::Coronal:
            return {0, 0, bright};
        case TViewMode::Axial:
            return {bright, 0, 0};
        default:
            return underMouse ? Qt::lightGray : Qt::darkGray;
    }
}

/// Parts of a side: the space between its cells is left out.
struct Part {
    // `first` and `count` are in units of which `of` make up the whole side.
    int first, count, of;
    std::pair<int, int> In(int length, int gap) const {
        // The end is computed from the side, not from a rounded width, so neighbours share one
        // boundary and no pixel is lost to rounding. Both sides of a boundary give up the gap: the
        // middle third of 300 with gap 2 begins at 102 and is 200 - 102 - 2 = 96 long.
        const int begin = length * first / of + (first > 0 ? gap : 0);
        return {begin, length * (first + count) / of - begin - (first + count < of ? gap : 0)};
    }
};
// One view's share of the area; `column` divides its width and `row` its height.
struct Cell {
    TViewMode mode;
    Part column, row;
};

const std::vector<Cell>& CellsOf(TViewLayout layout) {
    using M = TViewMode;
    // The same parts serve both axes: as a row, `left` is the upper half and `right` the lower
    // one, so {left, right} is the lower left quarter.
    constexpr Part all{0, 1, 1}, left{0, 1, 2}, right{1, 1, 2}, wide{0, 2, 3}, narrow{2, 1, 3};
    constexpr Part first{0, 1, 3}, second{1, 1, 3}, third{2, 1, 3}, high{0, 2, 3};
    static const std::map<int, std::vector<Cell>> cells{
        {xViewLayouts::View3D, {{M::View3D, all, all}}},
        {xViewLayouts::Coronal, {{M::Coronal, all, all}}},
        {xViewLayouts::Sagittal, {{M::Sagittal, all, all}}},
        {xViewLayouts::Axial, {{M::Axial, all, all}}},
        {xViewLayouts::Panorama, {{M::DentalCurve, all, all}}},
        {xViewLayouts::Stacked,
         {{M::View3D, left, all}, {M::Axial, right, first}, {M::Coronal, right, second}, {M::Sagittal, right, third}}},
        {xViewLayouts::Quarters,
         {{M::View3D, left, left}, {M::Coronal, right, left}, {M::Sagittal, right, right}, {M::Axial, left, right}}},
        {xViewLayouts::SpaceOverPanorama,
         {{M::View3D, wide, high},
          {M::DentalCurve, wide, third},
          {M::Coronal, narrow, first},
          {M::Sagittal, narrow, second},
          {M::Axial, narrow, third}}},
        {xViewLayouts::CoronalOverPanorama,
         {{M::View3D, left, high}, {M::Coronal, right, high}, {M::DentalCurve, all, third}}},
        {xViewLayouts::SlicesOnly, {{M::Axial, left, all}, {M::Coronal, right, left}, {M::Sagittal, right, right}}},
        {xViewLayouts::Large3D,
         {{M::View3D, wide, all},
          {M::Coronal, narrow, first},
          {M::Sagittal, narrow, second},
          {M::Axial, narrow, third}}},
        {xViewLayouts::TwoSlices, {{M::View3D, wide, all}, {M::Coronal, narrow, left}, {M::Axial, narrow, right}}},
        {xViewLayouts::Registration, {{M::View3D, left, all}, {M::Registration3D, right, all}}},
        {xViewLayouts::RegistrationAtPanel, {{M::View3D, wide, all}, {M::Registration3D, narrow, all}}},
        {xViewLayouts::SmileSetup, {{M::View3D, left, all}, {M::SmileDesign, right, all}}}};
    // The function returns a reference, so the empty answer for unknown numbers has to be static
    // too.
    static const std::vector<Cell> none;
    const auto found = cells.find(static_cast<int>(layout));
    return found == cells.end() ? none : found->second;
}

}  // namespace

std::vector<TViewMode> xViewLayouts::GetVisibleWidgets(TViewLayout layout) {
    std::vector<TViewMode> modes;
    for (const Cell& cell : CellsOf(layout)) modes.push_back(cell.mode);
    return modes;
}

QRect xViewLayouts::GetPlace(TViewLayout layout, TViewMode mode, QSize area, int gap) {
    for (const Cell& cell : CellsOf(layout)) {
        if (cell.mode != mode) continue;
        const auto [x, width] = cell.column.In(area.width(), gap);
        const auto [y, height] = cell.row.In(area.height(), gap);
        return {x, y, width, height};
    }
    // Arrange hides a view whose place is empty.
    return {};
}

/// Keeps the views in their places and draws their frames.
class xViewLayout::Area : public QWidget {
public:
    // Runs while xViewLayout is still being built: the reference may be stored here, but its other
    // members don't exist yet.
    Area(QWidget* parent, xViewLayout& layout) : QWidget(parent), m_layout(layout) {
        setObjectName("cadViews");
        setMinimumSize(200, 150);
    }

protected:
    void resizeEvent(QResizeEvent*) override { m_layout.Arrange(); }
    // Fills a rectangle that is larger than the view by the border. The view covers the middle,
    // and the rest remains as its frame.
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        for (const auto& [mode, view] : m_layout.m_views) {
            if (view && view->isVisible())
                painter.fillRect(view->geometry().adjusted(-Border, -Border, Border, Border),
                                 FrameColor(mode, view->underMouse()));
        }
    }
    // The frame's brightness depends on the mouse, so entering or leaving a view repaints the
    // area. False lets the view have the event as well.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
        return false;
    }

private:
    xViewLayout& m_layout;
};

xViewLayout::xViewLayout(QWidget* parent, xDataset* dataset) : m_area(new Area(parent, *this)), m_dataset(dataset) {
    Take(TViewMode::View3D, new x3DViewWidget(m_area));
    for (const TViewMode mode : {TViewMode::Sagittal, TViewMode::Coronal, TViewMode::Axial})
        Take(mode, new x2DViewWidget(mode, dataset, m_area));
    if (const auto& input = xDocument::GetInputMode()) input->xResliceChangeEventSource::Register(this);
    Arrange();
}

// Enters a view under its mode without placing it; callers follow with Arrange. An earlier view of
// that mode has to be destroyed before, since the entry is simply overwritten. A mode that isn't
// in the table of names makes at() throw.
void xViewLayout::Take(TViewMode mode, xViewWidget* view) {
    static const std::map<TViewMode, const char*> names{{TViewMode::View3D, "cadView3D"},
                                                        {TViewMode::Sagittal, "cadViewSagittal"},
                                                        {TViewMode::Coronal, "cadViewCoronal"},
                                                        {TViewMode::Axial, "cadViewAxial"},
                                                        {TViewMode::DentalCurve, "cadViewPanorama"},
                                                        {TViewMode::Registration3D, "cadViewRegistration"},
                                                        {TViewMode::SmileDesign, "cadViewSmile"}};
    m_views[mode] = view;
    view->setObjectName(names.at(mode));
    view->installEventFilter(m_area);
    // Dress is still empty while the constructor runs, so the first four views don't pass through
    // it.
    if (Dress) Dress(*view);
}

void xViewLayout::CreateViewWidget(TViewMode mode) {
    // For a new mode the lookup inserts an empty entry, which Take fills before Arrange uses it.
    if (m_views[mode]) return;
    Take(mode, new x3DViewWidget(m_area, mode));
    Arrange();
}

// Doesn't arrange the remaining views: SetDentalCurve follows with Arrange, and
// xMementoViewLayout::Restore with SetViewLayout.
void xViewLayout::DestroyViewWidget(TViewMode mode) {
    const auto found = m_views.find(mode);
    if (found == m_views.end()) return;
    // The entry goes before the view does, because the view's destructor still announces Closed
    // and listeners shouldn't find it here any more.
    const QPointer<xViewWidget> view = found->second;
    m_views.erase(found);
    // Otherwise Arrange would hide all the views in favour of one that no longer exists.
    if (m_alone == mode) m_alone.reset();
    delete view;
}

/// Some tools work on the voxels' own slices.
void xViewLayout::OnEnableDisableRotations(IxResliceChangeEvent*, bool enabled) {
    if (!m_dataset) return;
    m_dataset->EnableRotations(enabled);
    SceneRefresh({});
}

void xViewLayout::SetDentalCurve(const xDentalCurve& curve, double height, const QColor& color) {
    // Curve and height are given to the view when it is made, so a new curve means a new view.
    DestroyViewWidget(TViewMode::DentalCurve);
    Take(TViewMode::DentalCurve, new xDentalCurveViewWidget(curve, height, *m_dataset, m_area));
    // Kept for the axial slice, to which Arrange hands the points while the panorama is shown.
    m_dentalCurve = curve.GetPoints();
    m_dentalCurveColor = color;
    Arrange();
}

xViewLayout::~xViewLayout() {
    // Undoes the constructor's registration, so that no event reaches a layout that is gone.
    if (const auto& input = xDocument::GetInputMode()) input->xResliceChangeEventSource::Unregister(this);
    // Deletes the views as children of the area while this object's members still exist. The
    // pointer is null if the parent has already deleted the area.
    delete m_area;
}

// Also ends full screen. Listeners are told last, with the new and the former layout, when the
// views are already in place.
void xViewLayout::SetViewLayout(TViewLayout layout) {
    // While updates are off the request is dropped, not kept for later.
    if (!m_enabled) return;
    const TViewLayout before = std::exchange(m_layout, layout);
    m_alone.reset();
    Arrange();
    if (const auto& input = xDocument::GetInputMode()) input->NotifyViewLayoutChange(nullptr, layout, before);
}

void xViewLayout::ToggleFullScreen(TViewMode mode) {
    // Axial twice returns to the arrangement; Axial and then Coronal shows Coronal alone.
    m_alone = m_alone == mode ? std::nullopt : std::optional(mode);
    Arrange();
}

// Derives places and visibility anew from m_layout and m_alone. In a 900 x 600 area with Large3D
// the coronal cell begins at (602, 0) and measures 298 x 198, and the view inside its border
// begins at (604, 2) and measures 294 x 194.
void xViewLayout::Arrange() {
    for (const auto& [mode, view] : m_views) {
        QRect place = xViewLayouts::GetPlace(m_layout, mode, m_area->size(), Gap);
        if (m_alone) place = *m_alone == mode ? m_area->rect() : QRect();
        const bool shown = !place.isEmpty();
        // The size is set before the view is shown, since showing it causes a repaint.
        if (shown) view->setGeometry(place.adjusted(Border, Border, -Border, -Border));
        view->setVisible(shown);
    }
    // The axial slice shows the curve only beside a shown panorama; an empty list takes it away.
    // isHidden, unlike isVisible, gives the right answer even before the area itself is on screen.
    const auto panorama = m_views.find(TViewMode::DentalCurve);
    if (panorama != m_views.end())
        if (auto* const axial = dynamic_cast<x2DViewWidget*>(GetViewWidget(TViewMode::Axial)))
            axial->ShowCurve(panorama->second->isHidden() ? std::vector<ml::vec3d>() : m_dentalCurve,
                             m_dentalCurveColor);
    m_area->update();
}

// Goes by the mode that the view itself reports. Views of the arrangement come before those added
// by AddView, so they win when both have the same mode.
xViewWidget* xViewLayout::GetViewWidget(TViewMode mode) const {
    const std::vector<xViewWidget*> all = GetAll();
    const auto found = std::find_if(all.begin(), all.end(), [&](auto* view) { return view->GetViewMode() == mode; });
    return found == all.end() ? nullptr : *found;
}

// Skips pointers that became null because their widgets were deleted elsewhere.
std::vector<xViewWidget*> xViewLayout::GetAll() const {
    std::vector<xViewWidget*> views;
    for (const auto& [mode, view] : m_views)
        if (view) views.push_back(view);
    for (const auto& view : m_others)
        if (view) views.push_back(view);
    return views;
}

std::vector<xView*> xViewLayout::GetViews() const {
    const std::vector<xViewWidget*> all = GetAll();
    return {all.begin(), all.end()};
}

xView* xViewLayout::FindView(vtkProp* actor) const {
    for (xView* const view : GetViews())
        if (view->FindRenderer(actor)) return view;
    return nullptr;
}

bool xViewLayout::RemoveActor(vtkProp* actor) {
    bool removed = false;
    // The call stands before `removed ||`, so that the actor is also taken from the views after
    // the first one that had it.
    for (xView* const view : GetViews()) removed = view->RemoveActor(actor) || removed;
    return removed;
}

// Calls f for the views that the target selects: one view, or those of one mode, which may be
// several with added views. A null view, or a target that holds neither, selects all.
template <class F>
void xViewLayout::ForEach(const TViewTarget& target, F&& f) const {
    const xView* const* const wanted = std::get_if<xView*>(&target);
    const TViewMode* const wantedMode = std::get_if<TViewMode>(&target);
    for (xViewWidget* const view : GetAll())
        if ((!wanted || !*wanted || *wanted == view) && (!wantedMode || *wantedMode == view->GetViewMode())) f(*view);
}

void xViewLayout::SceneRepaint(bool resetCamera, const TViewTarget& target,
                               const std::function<void(xView*, TViewEvent)>& callback) {
    ForEach(target, [&](xViewWidget& view) { view.OnSceneRepaint(resetCamera, callback); });
}
void xViewLayout::SceneRefresh(const TViewTarget& target) {
    ForEach(target, [](xViewWidget& view) { view.OnSceneRefresh(); });
}
void xViewLayout::SceneReset(double zoom, const TViewTarget& target) {
    ForEach(target, [&](xViewWidget& view) { view.OnResetView(zoom); });
}
void xViewLayout::SceneReset(const double* bounds, const TViewTarget& target) {
    ForEach(target, [&](xViewWidget& view) { view.OnResetView(bounds); });
}
void xViewLayout::SceneLock(bool lock, const TViewTarget& target) {
    // Qt gives a disabled widget no mouse or key events, while it can still be drawn.
    ForEach(target, [&](xViewWidget& view) { view.setEnabled(!lock); });
}
void xViewLayout::SetSceneRenderQuality(TRenderQuality quality, const TViewTarget& target) {
    ForEach(target, [&](xViewWidget& view) { view.SetRenderQuality(quality); });
}
// Turning updates off stops the painting of the area with its child views, and makes SetViewLayout
// ignore requests. Views added by AddView stand elsewhere and aren't affected.
void xViewLayout::SetUpdateEnabled(bool enabled) {
    m_enabled = enabled;
    m_area->setUpdatesEnabled(enabled);
}
