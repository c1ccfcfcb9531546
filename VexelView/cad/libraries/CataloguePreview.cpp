#include "VexelView/cad/libraries/CataloguePreview.h"

#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include <QMouseEvent>
#include <QPainter>
#include <QtMath>
#include <algorithm>

#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/library/mesh/xPolyData.h"

static const QColor background(0x11, 0x16, 0x20);

CataloguePreview::CataloguePreview(QWidget* parent) : QWidget(parent) {
    setObjectName("preview");
    setMinimumSize(300, 240);
}

void CataloguePreview::Show(const std::vector<Catalogue::Body>& bodies) {
    m_text.clear();
    m_actors.clear();
    for (const Catalogue::Body& body : bodies) {
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(body.mesh.get());
        mapper->ScalarVisibilityOff();
        const auto actor = m_actors.emplace_back(vtkSmartPointer<vtkActor>::New());
        actor->SetMapper(mapper);
        actor->GetProperty()->SetColor(body.color.red, body.color.green, body.color.blue);
        actor->GetProperty()->SetSpecular(0.3);
    }
    Draw();
}

void CataloguePreview::Show(const QString& text) {
    m_actors.clear();
    m_picture = {};
    m_text = text;
    update();
}

void CataloguePreview::Draw() {
    if (!m_actors.empty() && !size().isEmpty()) {
        const double turn = qDegreesToRadians(m_turn), tilt = qDegreesToRadians(m_tilt);
        const TCameraParams camera{
            .direction = {-std::cos(tilt) * std::cos(turn), -std::cos(tilt) * std::sin(turn), -std::sin(tilt)},
            .viewUp = {-std::sin(tilt) * std::cos(turn), -std::sin(tilt) * std::sin(turn), std::cos(tilt)}};
        const QSize pixels = size() * devicePixelRatioF();
        m_picture = RenderPicture(m_actors, camera, pixels.width(), pixels.height(), background, m_zoom);
    }
    update();
}

void CataloguePreview::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), background);
    if (!m_actors.empty()) return painter.drawImage(rect(), m_picture);
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(rect().adjusted(16, 16, -16, -16), Qt::AlignCenter | Qt::TextWordWrap, m_text);
}

void CataloguePreview::mousePressEvent(QMouseEvent* event) {
    m_last = event->pos();
}

void CataloguePreview::mouseMoveEvent(QMouseEvent* event) {
    const QPoint way = event->pos() - m_last;
    m_last = event->pos();
    m_turn -= way.x() * 0.5;
    m_tilt = std::clamp(m_tilt + way.y() * 0.5, -89.0, 89.0);
    Draw();
}

void CataloguePreview::wheelEvent(QWheelEvent* event) {
    m_zoom = std::clamp(m_zoom * std::exp(event->angleDelta().y() / 1000.0), 0.2, 10.0);
    Draw();
}
