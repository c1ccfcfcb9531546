/*
 * Shows one slice view or a grid of cross-sections and derives the place of each view from a
 * single main plane. The main plane, the optional path and the spacing are the shared state: a new
 * origin or spacing is stored there first, then UpdateCrossSections asks PlaneOf for every view's
 * origin. CreatePresenterWindow has to come first, because it makes the first view and sets the
 * volume that the other methods work on. Contrast, slab and zoom are simply passed to all views.
 * Bookmarks are split: grid sizes are listed here, the rest is kept by the first view.
 */
#include "VexelView/views/TPresenterWindow2D.h"

#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TImplantLayoutSlider.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidget2D.h"
#include "foundation/settings/xIni.h"

xViewWidgetBase* TPresenterWindow2D::CreateView(TImageType type) {
    return new xViewWidget2D(this, type, m_volume, Host());
}

bool TPresenterWindow2D::CreatePresenterWindow(TImageType type, TRawData* volume) {
    if (!m_views.empty() || type == TImageType::View3D || type > TImageType::CPR) return false;
    m_volume = volume;
    // Indexed by the value of the image type, so the order of the colours must follow the order of
    // the enum.
    const QColor colors[] = {Qt::red, Qt::blue, Qt::green, Qt::white, Qt::white};
    m_baseColor = colors[static_cast<int>(type)];
    m_views.push_back(CreateView(type));
    MainWidget()->SetColor(m_baseColor);
    m_plane = MainWidget()->GetWidgetPlane();
    SetColor(m_baseColor);
    CreateToolbars(true);
    LayOut();
    return true;
}

// The grid.

bool TPresenterWindow2D::CreateCrossSection(int columns, int rows) {
    // Checked before anything is cleared, so a refused size leaves the present grid as it was. 6 x
    // 5 = 30 views still pass, 7 x 5 = 35 don't.
    if (m_views.empty() || columns < 1 || rows < 1 || columns * rows > MaxViews) return false;
    // Cuts an existing grid back to its first view, which returns to the main plane. This also
    // drops the path, so when one grid replaces another the path has to be set again afterwards.
    ClearCrossSections();
    xViewWidgetBase* const first = m_views[0];
    const int count = columns * rows;
    double window, level;
    first->GetScalarRange(window, level);
    // The first view is kept and serves as the model: the new ones take over its plane, filter and
    // contrast, so the whole grid starts out looking the same.
    for (int i = 1; i < count; ++i) {
        xViewWidgetBase* const view = CreateView(first->GetImageType());
        view->SetWidgetPosition3D(first->GetWidgetPlane());
        view->SetFilterMode(first->GetFilterMode(), first->GetFilterThickness());
        view->SetScalarRange(window, level);
        view->SetColor(Qt::white);
        m_views.push_back(view);
    }
    SetGrid(columns, rows);
    for (xViewWidgetBase* const view : m_views) {
        view->CubeIndicatorEnabled = count == 1;
        view->UpdateCubeIndicator();
    }
    // The order matters where one view has two roles, since the last colour set wins. With a
    // single view only the base colour is applied.
    if (count > 1) first->SetColor(Qt::yellow);
    MainWidget()->SetColor(m_baseColor);
    if (count > 1) m_views.back()->SetColor(Qt::cyan);
    LayOut();
    // Qt doesn't show a child that is added to a window already on screen until it is told to.
    for (xViewWidgetBase* const view : m_views) view->show();
    UpdateCrossSections();
    SetZoomToFitTarget();
    UpdateToolbar();
    // New child widgets are stacked above their older siblings and would cover the toolbars.
    if (ObjectToolbar()) ObjectToolbar()->raise();
    if (ZapperToolbar()) ZapperToolbar()->raise();
    return true;
}

void TPresenterWindow2D::ClearCrossSections() {
    // With a single view there is nothing to remove, and path and plane stay untouched.
    if (m_views.size() < 2) return;
    while (m_views.size() > 1) {
        delete m_views.back();
        m_views.pop_back();
    }
    SetGrid(1, 1);
    m_path.reset();
    m_views[0]->SetWidgetPosition3D(m_plane);
    m_views[0]->SetColor(m_baseColor);
    m_views[0]->CubeIndicatorEnabled = true;
    LayOut();
    UpdateToolbar();
}

ViewPlane TPresenterWindow2D::PlaneOf(int index) const {
    // The view at index size / 2 has offset 0 and so lies on the main plane. Five views with
    // spacing 2 get -4, -2, 0, 2, 4; four views get -4, -2, 0, 2, one more before the main view
    // than after it.
    const double offset = (index - int(m_views.size() / 2)) * m_spacing;
    if (m_path && offset != 0) {
        // The main section may lie beside the path: its neighbours keep that distance.
        ViewPlane plane = m_path->GetCrossImageVectors(m_plane.Origin, offset);
        // Only the step along the path is added to the main origin. If the nearest path point is
        // (0,0,0), the main section lies at (0,3,0) and the path leads to (2,0,0) at this offset,
        // the neighbour lands at (2,3,0).
        plane.Origin = m_plane.Origin + (plane.Origin - m_path->GetCrossImageVectors(m_plane.Origin, 0).Origin);
        return plane;
    }
    ViewPlane plane = m_plane;
    plane.Origin = plane.Origin + plane.Normal * offset;
    return plane;
}

void TPresenterWindow2D::UpdateCrossSections() {
    // Moves origins only. Each view keeps its orientation, so sections turned by
    // RotateCPRCrossSections stay turned.
    for (std::size_t i = 0; i < m_views.size(); ++i) m_views[i]->SetWidgetOrigin(PlaneOf(int(i)).Origin);
}

void TPresenterWindow2D::SetCrossSectionFunction(std::shared_ptr<const CrossSectionPath> path) {
    m_path = std::move(path);
    // The main view's present plane becomes the centre for the new path. No view moves here; the
    // sections take their new places with the next UpdateCrossSections.
    m_plane = MainWidget()->GetWidgetPlane();
}

void TPresenterWindow2D::SetSpacing(double spacing) {
    m_spacing = spacing;
    // Kept in volume units but stored in millimetres, which takes the volume's scale; without a
    // volume nothing is written.
    if (m_volume) WriteFloatSetting({}, "CrossSectionSpacing", m_volume->ConvertScalar3D_mm({spacing}).mm);
    UpdateCrossSections();
}

void TPresenterWindow2D::RotateCPRCrossSections(double tilt, double turn, const VolumeVector* axis) {
    if (!m_path) return;
    for (std::size_t i = 0; i < m_views.size(); ++i) {
        const double offset = (int(i) - int(m_views.size() / 2)) * m_spacing;
        // Starts from the path's own plane and not from the view's present one, so the angles are
        // absolute: calling twice with the same values doesn't add up.
        ViewPlane plane = m_path->GetCrossImageVectors(m_plane.Origin, offset);
        const int side = planner::GetBLOrientation(plane.Origin, plane.Tangent, plane.ViewUp, plane.Normal);
        // Takes over only the orientation; the section stays where it is, also when it lies beside
        // the path.
        plane.Origin = m_views[i]->GetWidgetOrigin();
        plane.Rotate(-side * tilt, plane.Tangent);
        // Comes after the tilt, so without a given axis the turn is about the view-up read from
        // the plane at that point.
        plane.Rotate(side * turn, axis ? *axis : plane.ViewUp);
        m_views[i]->SetWidgetPosition3D(plane);
    }
}

// The plane of all views.

void TPresenterWindow2D::SetWidgetOrigin(const VolumePoint& origin) {
    m_plane.Origin = origin;
    UpdateCrossSections();
}

void TPresenterWindow2D::SetWidgetPosition3D(const VolumePoint& origin, const VolumeVector& normal,
                                             const VolumeVector& viewUp, const VolumeVector& tangent) {
    // A plane given from outside replaces the path, and the grid becomes parallel again.
    m_path.reset();
    m_plane = {origin, normal, viewUp, tangent};
    // Gives all views the same orientation and origin first; UpdateCrossSections then spreads the
    // origins, as it sets nothing else.
    for (xViewWidgetBase* const view : m_views) view->SetWidgetPosition3D(m_plane);
    UpdateCrossSections();
}

void TPresenterWindow2D::RotateWidget(double angle, const VolumeVector& axis) {
    for (xViewWidgetBase* const view : m_views) view->RotateWidget(angle, axis);
    m_path.reset();
    // Read back after the views have turned, so that later offsets run along the new normal.
    m_plane = MainWidget()->GetWidgetPlane();
}

void TPresenterWindow2D::PanToCenterPosition3D() {
    for (xViewWidgetBase* const view : m_views) {
        if (view->isVisible() && view->GetImageType() != TImageType::CPR) view->PanToPosition3D(nullptr);
    }
}

void TPresenterWindow2D::SetZoomToFitTarget() {
    for (xViewWidgetBase* const view : m_views) view->SetZoomToFitTarget();
}

void TPresenterWindow2D::DrawWidget(int) {
    for (xViewWidgetBase* const view : m_views) view->Render(1);
    // Checked on each draw, because layout, grid and window size decide whether and where the
    // slider appears.
    UpdateImplantLayoutSlider();
}

void TPresenterWindow2D::UpdateImplantLayoutSlider() {
    const TLayoutType layout = Host().GetLayoutType();
    const bool upright = GetImageType() == TImageType::Coronal || GetImageType() == TImageType::CrossSection;
    if (!upright || IsCrossSection() || (layout != _IMPLANT_LAYOUT && layout != _WIZARD_STL_LIBRARY)) {
        // The QPointer turns null with the deletion, so a later draw under fitting conditions
        // makes a new slider.
        delete m_slider;
        return;
    }
    // Looked up anew at each use, since the active control may change or be absent while the
    // slider lives.
    const auto control = [this] {
        TControl3DCollection* const controls = Host().Controls();
        return controls ? controls->GetActiveWheelControl(MainWidget()) : nullptr;
    };
    if (!m_slider) {
        m_slider = new TImplantLayoutSlider(this);
        const auto turn = [control, this](double degrees) {
            TCoordinateSystem* const cross = control();
            if (!cross) return;
            // The slider works in degrees, the control in radians: 90 becomes about 1.571.
            cross->RotateAroundViewUp(degrees * M_PI / 180);
            Host().Draw();
        };
        connect(m_slider, &TImplantLayoutSlider::valueChanged, this, turn);
        connect(m_slider, &TImplantLayoutSlider::resetSignal, this, [turn, this] {
            turn(0);
            ShowRotation(0);
        });
        // Starts at the control's present rotation, cut to whole degrees: 0.5 rad is 28.6 and
        // shows as 28.
        ShowRotation(control() ? int(control()->GetViewUpRotation() * 180 / M_PI) : 0);
        m_slider->show();
    }
    // Left of the crosshair's lower handle.
    const QRect place(10, height() - 28, width() / 2 - 44, 22);
    // In a window of 800 x 600 the slider lies at (10, 572) and is 356 wide. Draws that change
    // nothing leave the geometry alone.
    if (m_slider->geometry() != place) m_slider->setGeometry(place);
}

void TPresenterWindow2D::ShowRotation(int degrees) {
    if (m_slider) m_slider->setValue(degrees);
}

// Window, level and slab.

IxPresenterWindow::Contrast TPresenterWindow2D::GetWindowWL() const {
    Contrast contrast{};
    if (MainWidget()) MainWidget()->GetScalarRange(contrast.Width, contrast.Level);
    return contrast;
}

void TPresenterWindow2D::SetWindowWL(Contrast contrast) {
    for (xViewWidgetBase* const view : m_views) view->SetScalarRange(contrast.Width, contrast.Level);
}

void TPresenterWindow2D::SetThickness(double thickness) {
    for (xViewWidgetBase* const view : m_views) view->SetThickness(thickness);
}

void TPresenterWindow2D::SetFilterMode(TFilterMode mode, double thickness) {
    for (xViewWidgetBase* const view : m_views) view->SetFilterMode(mode, thickness);
}

// The slice slider.

CrossSectionPath::Place TPresenterWindow2D::PlaceOnPath(const xViewWidgetBase* view) const {
    // All three conditions must hold; otherwise the default place with length 0 tells the callers
    // to measure through the volume instead.
    const bool along = m_path && view->GetImageType() == TImageType::CrossSection && Host().IsCPRLayout();
    return along ? m_path->GetPlace(view->GetWidgetOrigin()) : CrossSectionPath::Place{};
}

double TPresenterWindow2D::GetSlicePosition(const xViewWidgetBase* view) const {
    if (const auto place = PlaceOnPath(view); place.Length > 0)
        return m_volume->ConvertScalar3D_mm({place.Position}).mm;
    double enter[3], leave[3];
    const VolumePoint origin = view->GetWidgetOrigin();
    const VolumeVector normal = view->GetWidgetNormal();
    // Off the path, the position is the distance along the normal from where the line through the
    // origin enters the volume. An entry at z = 0 and an origin at z = 40 with normal (0,0,1) give
    // 40 units, then converted to millimetres.
    planner::GetEdgePoints(normal, origin, m_volume->Get3DDims().data(), enter, leave);
    return m_volume->ConvertScalar3D_mm({views::Dot(origin - VolumePoint::From(enter), normal)}).mm;
}

double TPresenterWindow2D::GetSourceDataSize(const xViewWidgetBase* view) const {
    // Makes the same choice between path and volume as GetSlicePosition, so that position and
    // range of the slider fit together.
    if (const auto place = PlaceOnPath(view); place.Length > 0) return m_volume->ConvertScalar3D_mm({place.Length}).mm;
    return m_volume->ConvertScalar3D_mm({views::Depth(m_volume->Get3DDims(), view->GetWidgetNormal())}).mm;
}

int TPresenterWindow2D::GetSliceNumber(const xViewWidgetBase* view) const {
    const VoxelPoint voxel = m_volume->ClipRawToRawDomain(m_volume->Convert3D_Raw(view->GetWidgetOrigin()));
    // Rounds to the nearest slice, with a small margin so that a value just under a half through
    // rounding errors still goes up: 12.4999995 gives 13. The voxel has been clipped to the volume
    // before.
    const auto nearest = [&](int axis) { return int(std::floor(voxel.v[axis] + 0.5 + 1e-6)); };
    switch (view->GetImageType()) {
        case TImageType::Axial:
            return nearest(2);
        case TImageType::Coronal:
        case TImageType::CrossSection:
            return nearest(1);
        case TImageType::Sagittal:
            return nearest(0);
        default:
            return 0;
    }
}

// Bookmarks.

int TPresenterWindow2D::GetBookmarkIndex(int id) const {
    const auto found =
        std::find_if(m_bookmarks.begin(), m_bookmarks.end(), [id](const auto& state) { return state.StateId == id; });
    // An unknown id gives the size of the list, which callers must test for. Of several equal ids
    // the first is found.
    return int(found - m_bookmarks.begin());
}

void TPresenterWindow2D::SaveBookmark(int id) {
    m_bookmarks.append({id, Columns(), Rows()});
    m_views[0]->SaveBookmark(id);
}

void TPresenterWindow2D::LoadBookmark(int id) {
    const int index = GetBookmarkIndex(id);
    if (index == m_bookmarks.size()) return;
    m_views[0]->LoadBookmark(id);
    // The first view lies before the main one; a bookmark of the project knows only where the first lay.
    m_plane = m_views[0]->GetWidgetPlane();
    const double offset = double(m_views.size() / 2) * m_spacing;
    // Goes from the first view to the main one, the reverse of PlaneOf(0): five views with spacing
    // 2 need an offset of +4.
    m_plane.Origin =
        m_path ? m_path->GetCrossImageVectors(m_plane.Origin, offset).Origin : m_plane.Origin + m_plane.Normal * offset;
    Contrast contrast{};
    m_views[0]->GetScalarRange(contrast.Width, contrast.Level);
    // Only the first view has loaded the bookmark, so its contrast is handed on to the others.
    SetWindowWL(contrast);
    UpdateCrossSections();
}

void TPresenterWindow2D::DeleteBookmark(int id) {
    const int index = GetBookmarkIndex(id);
    if (index < m_bookmarks.size()) m_bookmarks.removeAt(index);
    m_views[0]->DeleteBookmark(id);
}

void TPresenterWindow2D::DeleteAllBookmarks() {
    m_bookmarks.clear();
    for (xViewWidgetBase* const view : m_views) view->DeleteAllBookmarks();
}

void TPresenterWindow2D::SaveBookmarksToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    const QString base = prefix + "PRESENTER_WINDOW::";
    document.SetData(base + "BOOKMARKS_COUNT", int(m_bookmarks.size()));
    for (int i = 0; i < m_bookmarks.size(); ++i) {
        // Keys are numbered by place in the list, not by id, so they run without gaps from 0 as
        // loading expects.
        m_bookmarks[i].SaveToXML(document, base + QStringLiteral("BOOKMARK_%1::").arg(i));
    }
    m_views[0]->SaveBookmarksToXML(document, base);
}

void TPresenterWindow2D::LoadBookmarksFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    const QString base = prefix + "PRESENTER_WINDOW::";
    int count = 0;
    document.GetData(base + "BOOKMARKS_COUNT", count);
    for (int i = 0; i < count; ++i) {
        const QString key = base + QStringLiteral("BOOKMARK_%1::").arg(i);
        // Stops at the first missing entry, so a count that is too high adds no empty bookmarks.
        // Entries read are appended to those already held.
        if (!document.TagExists(key + "STATEID")) break;
        TPresenterWindowState state;
        state.LoadFromXML(document, key);
        m_bookmarks.append(state);
    }
    m_views[0]->LoadBookmarksFromXML(document, base);
}
