/*
 * Renders an entry's bodies into a picture and paints that with labels and a title over it. Show
 * builds actors and rows anew, Draw makes a camera from the angles and the zoom and renders, and
 * paintEvent just copies the result, so whatever alters an actor or the view must call Draw. Mouse
 * and wheel go through Turn, which also tells the listener. What is set in the rows is kept by
 * name in m_looks and outlives the actors.
 */
#include "VexelView/cad/libraries/CataloguePreview.h"

#include <vtkPlane.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QSlider>
#include <QToolButton>
#include <QVBoxLayout>
#include <QtMath>
#include <algorithm>

#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

static const QColor background(0x11, 0x16, 0x20);

CataloguePreview::CataloguePreview(QWidget* parent, const Catalogue::View& view)
    : QWidget(parent), m_title(view.title), m_isLying(view.isLying), m_tilt(view.tilt), m_zoom(view.zoom) {
    setObjectName("preview");
    setMinimumSize(250, 200);
}

// Calls Draw and not Turn: previews that follow each other through Turned would otherwise call one
// another without end.
void CataloguePreview::LookLike(const CataloguePreview& other) {
    m_turn = other.m_turn, m_tilt = other.m_tilt, m_zoom = other.m_zoom;
    Draw();
}

// An empty std::function throws when called, hence the test.
void CataloguePreview::Turn() {
    Draw();
    if (Turned) Turned();
}

void CataloguePreview::Show(const std::vector<Catalogue::Body>& bodies) {
    m_text.clear();
    m_actors.clear();
    m_labels.clear();
    // Deletes the sliders and buttons of the previous entry along with their connections, which
    // hold pointers to actors that are gone by now.
    delete m_rows;
    m_rows = new QWidget(this);
    auto* const rows = new QVBoxLayout(m_rows);
    rows->setContentsMargins(8, 8, 8, 0);
    rows->setSpacing(2);
    // Bodies of one name share a row. The pointer leads into `bodies` and is good during this call
    // only.
    struct Named {
        const Catalogue::Body* first;
        std::vector<vtkActor*> actors;
    };
    std::vector<Named> named;
    for (const Catalogue::Body& body : bodies) {
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(body.mesh.get());
        // When on, the point array "Colors" decides; otherwise the colour set on the actor below.
        mapper->SetScalarVisibility(body.isColored);
        mapper->SetScalarModeToUsePointFieldData();
        mapper->SelectColorArray("Colors");
        if (body.lowest) {
            vtkNew<vtkPlane> lowest;
            // VTK keeps the side to which the normal points: with a lowest of 2, what lies below z
            // = 2 is cut away.
            lowest->SetNormal(0, 0, 1);
            lowest->SetOrigin(0, 0, *body.lowest);
            mapper->AddClippingPlane(lowest);
        }
        const auto actor = m_actors.emplace_back(vtkSmartPointer<vtkActor>::New());
        actor->SetMapper(mapper);
        actor->GetProperty()->SetColor(body.color.red, body.color.green, body.color.blue);
        actor->GetProperty()->SetSpecular(0.3);
        actor->GetProperty()->SetAmbient(0.2);  // what faces upwards gets little light
        actor->GetProperty()->SetDiffuse(0.8);
        actor->GetProperty()->SetOpacity(body.opacity);
        if (!body.label.isEmpty()) {
            ml::vec3d middle;
            body.mesh->GetCenter(middle.data());
            m_labels.emplace_back(body.label, middle);
        }
        if (body.name.isEmpty()) continue;
        // A linear search keeps the rows in the order in which the names first appear, which a map
        // wouldn't.
        auto same = std::ranges::find(named, body.name, [](const Named& known) { return known.first->name; });
        if (same == named.end()) same = named.insert(same, {&body, {}});
        same->actors.push_back(actor);
    }
    // If bodies of one name differ in opacity, the first one's holds for all of them.
    for (const auto& [first, actors] : named) AddRow(first->name, first->opacity, actors);
    m_rows->adjustSize();
    m_rows->show();
    Draw();
}

void CataloguePreview::AddRow(const QString& name, double opacity, const std::vector<vtkActor*>& actors) {
    // An existing look wins over `opacity`, which counts only when the name is met for the first
    // time. References into a std::map survive later insertions, so the lambdas may hold on to
    // this one.
    Look& look = m_looks.try_emplace(name, Look{true, opacity}).first->second;
    const auto show = [&look, actors] {
        for (vtkActor* const actor : actors) {
            actor->SetVisibility(look.visible);
            actor->GetProperty()->SetOpacity(look.opacity);
        }
    };
    // The actors are new and still have the opacity of their bodies, not the one the user set
    // earlier.
    show();
    auto* const row = new QHBoxLayout;
    static_cast<QVBoxLayout*>(m_rows->layout())->addLayout(row);
    auto* const visible = page::IconButton(row, "btnVisible", "visibility_a", QObject::tr("Toggle Visibility"), true);
    visible->setChecked(look.visible);
    auto* const slider = Named(new QSlider(Qt::Horizontal), "sldTransparency");
    slider->setToolTip(QObject::tr("Transparency"));
    slider->setFixedWidth(70);
    slider->setRange(0, 100);
    // The slider shows transparency, the look holds opacity: 0.3 puts it at 70. It is set before
    // connecting, so this doesn't render.
    slider->setValue(qRound((1 - look.opacity) * 100));
    row->addWidget(slider);
    row->addWidget(new QLabel(name), 1);
    connect(visible, &QToolButton::toggled, this, [this, &look, show](bool on) {
        look.visible = on;
        show();
        Draw();
    });
    connect(slider, &QSlider::valueChanged, this, [this, &look, show](int value) {
        look.opacity = 1 - value / 100.;
        show();
        Draw();
    });
}

void CataloguePreview::Show(const QString& text) {
    m_actors.clear();
    // Set to null as well, or the next Show would delete the rows a second time. Labels may stay,
    // for they are painted only along with actors.
    delete std::exchange(m_rows, nullptr);
    m_picture = {};
    m_text = text;
    update();
}

void CataloguePreview::Draw() {
    if (!m_actors.empty() && !size().isEmpty()) {
        const double turn = qDegreesToRadians(m_turn), tilt = qDegreesToRadians(m_tilt);
        // The direction of view, from the eye to the bodies. With no turn and a tilt of 90 degrees
        // it is (0, 0, -1), straight down; with a tilt of 0 it is level.
        const ml::vec3d way(-std::cos(tilt) * std::cos(turn), -std::cos(tilt) * std::sin(turn), -std::sin(tilt));
        ml::vec3d up(-std::sin(tilt) * std::cos(turn), -std::sin(tilt) * std::sin(turn), std::cos(tilt));
        // Perpendicular to both, so the picture is rolled by a quarter and the z axis runs
        // sideways.
        if (m_isLying) up = cross(way, up);
        const TCameraParams camera{.direction = {way.x, way.y, way.z}, .viewUp = {up.x, up.y, up.z}};
        // Rendered in device pixels to stay sharp: 250 x 200 at a ratio of 2 gives 500 x 400.
        const QSize pixels = size() * devicePixelRatioF();
        // Goes in as points in space and is read by paintEvent as places in the picture, so it has
        // to be filled afresh before each rendering.
        m_labelPlaces.clear();
        for (const auto& [text, place] : m_labels) m_labelPlaces.push_back(place);
        m_picture =
            RenderPicture(m_actors, camera, pixels.width(), pixels.height(), background, m_zoom, &m_labelPlaces);
    }
    update();
}

void CataloguePreview::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), background);
    painter.setPen(palette().color(QPalette::WindowText));
    if (!m_actors.empty()) {
        painter.drawImage(rect(), m_picture);
        for (std::size_t i = 0; i < m_labels.size(); ++i) {
            // From device pixels back to the widget's own units, in which the painter works.
            const ml::vec3d place = m_labelPlaces[i] / devicePixelRatioF();
            QRect around(0, 0, 60, 20);
            around.moveCenter({qRound(place.x), qRound(place.y)});
            // A black copy, one pixel off, keeps the white text legible on bright bodies.
            painter.setPen(Qt::black);
            painter.drawText(around.translated(1, 1), Qt::AlignCenter, m_labels[i].first);
            painter.setPen(Qt::white);
            painter.drawText(around, Qt::AlignCenter, m_labels[i].first);
        }
        painter.setPen(palette().color(QPalette::WindowText));
        return painter.drawText(rect().adjusted(8, 8, -8, -8), Qt::AlignRight | Qt::AlignBottom, m_title);
    }
    painter.drawText(rect().adjusted(16, 16, -16, -16), Qt::AlignCenter | Qt::TextWordWrap, m_text);
}

void CataloguePreview::mousePressEvent(QMouseEvent* event) {
    m_last = event->pos();
}

void CataloguePreview::mouseMoveEvent(QMouseEvent* event) {
    const QPoint way = event->pos() - m_last;
    m_last = event->pos();
    // Half a degree per pixel, so 100 pixels turn by 50 degrees. The tilt stops short of the
    // poles, beyond which the bodies would stand on their heads.
    m_turn -= way.x() * 0.5;
    m_tilt = std::clamp(m_tilt + way.y() * 0.5, -89.0, 89.0);
    Turn();
}

void CataloguePreview::wheelEvent(QWheelEvent* event) {
    // The exponential makes equal steps undo each other: 120 enlarges by about 1.13 and -120 takes
    // that back, unless a limit was reached.
    m_zoom = std::clamp(m_zoom * std::exp(event->angleDelta().y() / 1000.0), 0.2, 10.0);
    Turn();
}
