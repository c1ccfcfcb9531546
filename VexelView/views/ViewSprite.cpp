#include "VexelView/views/ViewSprite.h"

#include <vtkActor2D.h>
#include <vtkFloatArray.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkTexture.h>
#include <vtkTexturedActor2D.h>

#include <QFont>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

struct ViewSprite::Text {
    QString String;
    QFont Font;
    QColor Color;
    bool operator==(const Text&) const = default;
};

ViewSprite::ViewSprite()
    : m_actor(vtkSmartPointer<vtkTexturedActor2D>::New()),
      m_image(vtkSmartPointer<vtkImageData>::New()),
      m_corners(vtkSmartPointer<vtkPoints>::New()),
      m_text(std::make_unique<Text>()) {
    m_corners->SetNumberOfPoints(4);
    vtkNew<vtkFloatArray> coordinates;
    coordinates->SetNumberOfComponents(2);
    for (const auto& [u, v] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) coordinates->InsertNextTuple2(u, v);
    vtkNew<vtkCellArray> faces;
    faces->InsertNextCell({0, 1, 2, 3});
    vtkNew<vtkPolyData> quad;
    quad->SetPoints(m_corners);
    quad->SetPolys(faces);
    quad->GetPointData()->SetTCoords(coordinates);
    vtkNew<vtkPolyDataMapper2D> mapper;
    mapper->SetInputData(quad);
    vtkNew<vtkTexture> texture;
    texture->SetInputData(m_image);
    texture->SetColorModeToDirectScalars();
    texture->InterpolateOff();
    m_actor->SetMapper(mapper);
    static_cast<vtkTexturedActor2D*>(m_actor.Get())->SetTexture(texture);
    m_actor->PickableOff();
    m_actor->VisibilityOff();
}

ViewSprite::~ViewSprite() = default;
vtkActor2D* ViewSprite::Actor() const {
    return m_actor;
}

void ViewSprite::SetImage(const QImage& image) {
    // VTK's pictures start with their lowest row.
    const QImage pixels = image.convertToFormat(QImage::Format_RGBA8888).mirrored();
    m_width = pixels.width();
    m_height = pixels.height();
    m_image->SetDimensions(m_width, m_height, 1);
    m_image->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    for (int y = 0; y < m_height; ++y) {
        std::memcpy(m_image->GetScalarPointer(0, y, 0), pixels.constScanLine(y), std::size_t(m_width) * 4);
    }
    m_image->Modified();
    SetPosition(m_x, m_y);
}

void ViewSprite::SetText(const QString& text, const QFont& font, const QColor& color) {
    const Text wanted{text, font, color};
    if (m_width > 0 && wanted == *m_text) return;
    *m_text = wanted;
    const QFontMetrics metrics(font);
    const QStringList lines = text.split('\n');
    const int rim = std::max(1, font.pixelSize() / 9);
    int width = 0;
    for (const QString& line : lines) width = std::max(width, metrics.horizontalAdvance(line));
    QImage image(width + 2 * rim + 1, metrics.height() * lines.size() + 2 * rim, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath path;
    for (int i = 0; i < lines.size(); ++i)
        path.addText(rim, rim + metrics.ascent() + i * metrics.height(), font, lines[i]);
    painter.strokePath(path, QPen(QColor(0, 0, 0, 170), 2 * rim, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(path, color);
    painter.end();
    SetImage(image);
}

void ViewSprite::SetPosition(double x, double y) {
    m_x = x, m_y = y;
    const double left = std::round(x), low = std::round(y);
    double corner[3], far[3];
    m_corners->GetPoint(0, corner);
    m_corners->GetPoint(2, far);
    if (corner[0] == left && corner[1] == low && far[0] == left + m_width && far[1] == low + m_height) return;
    m_corners->SetPoint(0, left, low, 0);
    m_corners->SetPoint(1, left + m_width, low, 0);
    m_corners->SetPoint(2, left + m_width, low + m_height, 0);
    m_corners->SetPoint(3, left, low + m_height, 0);
    m_corners->Modified();
}

void ViewSprite::SetVisible(bool visible) {
    m_actor->SetVisibility(visible && m_width > 0);
}

QFont ViewFont(int pixels, bool bold) {
    QFont font(QStringLiteral("Roboto"));
    font.setPixelSize(std::max(1, int(std::lround(pixels * xViewWidgetParams::sPixelRatio))));
    font.setWeight(bold ? QFont::Medium : QFont::Normal);
    return font;
}
