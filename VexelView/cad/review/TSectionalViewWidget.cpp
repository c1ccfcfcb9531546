/*
 * A floating panel with a two-dimensional view of the section that `m_plane` cuts. The plane is
 * shared: `m_tool` works on it in the space view, the sliders turn it, and `m_view` shows the
 * result. On showing, a plane that isn't initialized yet is laid through existing measurements of
 * this view or, without any, set to face the camera; a later showing keeps the plane as it is. The
 * modes belong to the tool, and `ShowModes` copies them to the buttons. The panel's size is kept
 * in the settings.
 */
#include "VexelView/cad/review/TSectionalViewWidget.h"

#include <QGridLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QSizeGrip>
#include <QSlider>
#include <QToolButton>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/tools/review/xSectionalView.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/review/ReviewTools.h"
#include "VexelView/cad/review/TSectionalViewSettings.h"
#include "VexelView/cad/review/TeethRows.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

using ml::vec3d;

TSectionalViewWidget::TSectionalViewWidget(xViewLayout& views)
    : QFrame(views.GetWidget()),
      m_space(*views.GetViewWidget(TViewMode::View3D)),
      m_tool(m_plane, m_space),
      m_view(Named(new xSectionalView(m_plane, this), "cadViewSectional")) {
    StyleReviewFrame(*this, "sectionalView");
    views.AddView(m_view);
    m_tool.GetRows = FindTeethRows;
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(adjustWidth(8), adjustHeight(4), adjustWidth(4), adjustHeight(4));
    auto* const title = new QHBoxLayout;
    column->addLayout(title);
    page::Section(title, "lblSectionalView", tr("Sectional View"));
    const auto button = [&](const char* name, const char* icon, const QString& hint, bool checkable, auto press) {
        QToolButton* const made = page::IconButton(title, name, icon, hint, checkable);
        connect(made, &QToolButton::clicked, this, press, Qt::QueuedConnection);
        return made;
    };
    m_place = button("btnPlace", "ik_objectPlacement", tr("Toggle Placement Mode"), true, [this] {
        // The click has already flipped the button, but the tool decides. `ShowModes` sets both
        // buttons from what it reports, which also covers one mode ending the other.
        m_tool.SetPlacementMode(!m_tool.GetPlacementMode());
        ShowModes();
    });
    m_redraw = button("btnRedraw", "ik_draw_plane", tr("Redraw Plane"), true, [this] {
        m_tool.SetRedrawMode(!m_tool.GetRedrawMode());
        ShowModes();
    });
    button("btnReset", "TB_03", tr("Reset"), false, [this] {
        // Placement ends first; then the plane faces the camera again, and the view's own camera
        // is fitted to the new plane.
        m_tool.SetPlacementMode(false);
        ShowModes();
        InitializePlane();
        m_view->ResetCamera();
    });
    button("btnSettings", "TB_29", tr("Settings"), false, [this] { TSectionalViewSettings(*m_view).exec(); });
    button("btnCloseSection", "IKD_32_01", tr("Close"), false, [this] { hide(); });

    auto* const grid = new QGridLayout;
    column->addLayout(grid, 1);
    grid->addWidget(m_view, 0, 0);
    grid->addWidget(AddSlider(Qt::Vertical, xSectionalViewPlane::TRotate::Across), 0, 1);
    grid->addWidget(AddSlider(Qt::Horizontal, xSectionalViewPlane::TRotate::ViewUp), 1, 0);
    grid->addWidget(new QSizeGrip(this), 1, 1);
    grid->setRowStretch(0, 1);
    grid->setColumnStretch(0, 1);
    hide();
}

TSectionalViewWidget::~TSectionalViewWidget() {
    KeepSize();
    // The view refers to `m_plane`. Left to the base class it would be deleted as a child only
    // after the members are gone.
    delete m_view;
}

/// It turns the plane by as much as it is dragged, and springs back.
QSlider* TSectionalViewWidget::AddSlider(Qt::Orientation way, xSectionalViewPlane::TRotate about) {
    auto* const slider = Named(new QSlider(way), way == Qt::Vertical ? "sldVertical" : "sldHorizontal");
    slider->setRange(-180, 180);
    slider->setFocusPolicy(Qt::NoFocus);
    // The value counts from where the drag began, the plane is turned by the difference: moves to
    // 10 and then 25 turn it by 10 and by 15 degrees. `last` lives inside this handler, so the
    // release tells it by the property that the next drag starts from zero.
    connect(slider, &QSlider::sliderMoved, this, [this, about, last = 0, slider](int value) mutable {
        if (slider->property("begun").toBool() == false) last = 0;
        slider->setProperty("begun", true);
        m_plane.Rotate(about, (value - last) * M_PI / 180);
        last = value;
    });
    connect(slider, &QSlider::sliderReleased, this, [slider] {
        slider->setProperty("begun", false);
        // The slider is no longer held, so this doesn't emit `sliderMoved` and the plane stays as
        // it was turned.
        slider->setValue(0);
    });
    return slider;
}

// Lays the plane through the point the camera looks at. The normal is the reverse of the viewing
// direction, so it points to the viewer.
void TSectionalViewWidget::InitializePlane() {
    xCameraInterface& camera = *m_space.GetCamera();
    m_plane.SetSpline();
    m_plane.Update(ml::vec3d(camera.GetFocalPoint()), -ml::vec3d(camera.GetDirectionOfProjection()),
                   ml::vec3d(camera.GetViewUp()));
}

// Finds the plane in which measurements were made from their points and annotations, and returns
// false when there are none for this view. The plane goes through the first place and the one
// farthest from it; the place farthest off that line tells how it is turned about it.
bool TSectionalViewWidget::FindMeasuredPlane() {
    std::vector<vec3d> places;
    for (const xMeasure& measure : xMeasures::GetAll()) {
        if (measure.viewMode != TViewMode::Sectional) continue;
        for (const ml::vec3f& point : measure.points) places.emplace_back(point);
        places.emplace_back(measure.annotationPoint.data());
    }
    if (places.empty()) return false;
    const auto way = [&](const vec3d& place) { return place - places.front(); };
    const vec3d along =
        normalized(way(*std::ranges::max_element(places, {}, [&](const vec3d& p) { return ml::length2(way(p)); })));
    vec3d normal;
    // `along` has length one, so the length of the cross product is the distance from the line in
    // mm. For places (0,0,0), (10,0,0) and (4,3,0) it is (0,0,3): the last is 3 mm off.
    for (const vec3d& place : places)
        if (const vec3d one = cross(along, way(place)); ml::length2(one) > ml::length2(normal)) normal = one;
    xCameraInterface& camera = *m_space.GetCamera();
    const vec3d look(camera.GetDirectionOfProjection());
    constexpr double Flat = 0.1;  // mm: less leaves open how it was turned about their line
    // With all places nearly on one line, the plane is turned about it to face the viewer as far
    // as it can. For a line along x and a look of (0.6,0,-0.8) this gives (0,0,0.8).
    if (ml::length(normal) < Flat) normal = along * dot(along, look) - look;
    m_plane.SetSpline();
    // A cross product may point either way; the side that faces the viewer is taken, as in
    // `InitializePlane`.
    m_plane.Update(places.front(), dot(normal, look) > 0 ? -normal : normal, vec3d(camera.GetViewUp()));
    return true;
}

void TSectionalViewWidget::ShowModes() {
    m_place->setChecked(m_tool.GetPlacementMode());
    m_redraw->setChecked(m_tool.GetRedrawMode());
}

static const QString sizes = "WidgetSizes", widthKey = "SectionalViewWidth", heightKey = "SectionalViewHeight";

/// For other sessions.
void TSectionalViewWidget::KeepSize() const {
    // Before the first showing the size is only a default, which would overwrite the one kept
    // earlier.
    if (!m_positioned) return;
    WriteIntegerSetting(sizes, widthKey, width());
    WriteIntegerSetting(sizes, heightKey, height());
}

void TSectionalViewWidget::showEvent(QShowEvent* event) {
    QFrame::showEvent(event);
    if (!std::exchange(m_positioned, true)) {
        const QSize area = parentWidget()->size();
        // In an area of 800 by 600 this is 400 by 360; in a large one the fixed measures set the
        // limit.
        const QSize usual(std::min(area.width() / 2, adjustWidth(500)),
                          std::min(area.height() * 6 / 10, adjustHeight(500)));
        // The kept size may come from a larger window, so it is cut to the present area. The panel
        // then starts in the lower right corner.
        resize(std::min(area.width(), ReadIntegerSetting(sizes, widthKey, usual.width())),
               std::min(area.height(), ReadIntegerSetting(sizes, heightKey, usual.height())));
        move(area.width() - width(), area.height() - height());
    }
    // Asked before the plane is set, as it counts as initialized afterwards. When the panel is
    // opened again, the camera isn't reset and the user's view of the section stays.
    const bool fresh = !m_plane.IsInitialized();
    if (fresh && !FindMeasuredPlane()) InitializePlane();
    m_tool.SetVisibility(true);
    if (fresh) m_view->ResetCamera();
    xDocument::GetDocumentState()->SceneRepaint();
}

void TSectionalViewWidget::hideEvent(QHideEvent* event) {
    QFrame::hideEvent(event);
    KeepSize();
    m_tool.SetVisibility(false);
    // Hiding may end a mode of the tool, so the buttons are set anew.
    ShowModes();
}

void TSectionalViewWidget::mousePressEvent(QMouseEvent* event) {
    m_grabbed = event->pos();
}

void TSectionalViewWidget::mouseMoveEvent(QMouseEvent* event) {
    // Keeps the grabbed point under the mouse: a panel at (100,50), grabbed at (10,10) with the
    // mouse now at (15,10), moves to (105,50).
    const QPoint to = mapToParent(event->pos() - m_grabbed);
    const QSize room = parentWidget()->size() - size();
    // `std::clamp` needs a lower bound that isn't above the upper. A panel larger than its parent
    // would make the room negative, so it is held at zero instead.
    move(std::clamp(to.x(), 0, std::max(room.width(), 0)), std::clamp(to.y(), 0, std::max(room.height(), 0)));
}
