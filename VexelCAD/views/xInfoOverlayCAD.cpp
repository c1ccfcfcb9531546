#include "VexelCAD/views/xInfoOverlayCAD.h"

#include <QPainter>
#include <algorithm>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/ScreenScale.h"

using ml::vec3d;

bool xInfoOverlayCAD::sVisible = true;

namespace {

constexpr int settle = 100, glide = 500;  // ms
constexpr double leastLine = 20;
/// Enough to find a place on the surface, however many points it has.
constexpr std::size_t samples = 100;

QFont LabelFont() {
    QFont font("Roboto");
    font.setPixelSize(adjustHeight(12));
    font.setBold(true);
    return font;
}

QSizeF SizeOf(const QString& text) {
    const QFontMetricsF metrics(LabelFont());
    return {metrics.horizontalAdvance(text) + adjustWidth(12), metrics.height() + adjustHeight(6)};
}

/// A point of the surface near the object's middle, which itself may lie in the open, as in an arch.
vec3d AnchorOf(const xVisualObject& object) {
    vec3d centre;
    object.GetCenter(centre.data(), false);
    const auto points = object.GetMesh()->Points();
    const std::size_t count = std::min(samples, points.size());
    vec3d anchor = centre;
    double nearest = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < count; ++i) {
        const vec3d own(points[i * (points.size() - 1) / std::max<std::size_t>(count - 1, 1)]);
        vec3d point;
        object.GetTransform()->TransformPoint(own.data(), point.data());
        if (const double far = distance(point, centre); far < nearest) {
            nearest = far;
            anchor = point;
        }
    }
    return anchor;
}

}  // namespace

xInfoOverlayCAD::xInfoOverlayCAD(xViewWidget& view) : m_view(view) {
    m_settled.setSingleShot(true);
    m_settled.setInterval(settle);
    QObject::connect(&m_settled, &QTimer::timeout, &m_settled, [this] { Solve(); });
    m_glide.setStartValue(0.);
    m_glide.setEndValue(1.);
    m_glide.setDuration(glide);
    m_glide.setEasingCurve(QEasingCurve::InOutQuad);
    QObject::connect(&m_glide, &QVariantAnimation::valueChanged, &m_glide, [this](const QVariant& part) {
        for (auto& [id, label] : m_labels) label.offset = label.start + (label.target - label.start) * part.toDouble();
        m_view.update();
    });
}

void xInfoOverlayCAD::Collect() {
    const xDocument* const document = xDocument::GetInstance();
    for (auto& [id, label] : m_labels) label.shown = false;
    for (const auto& object : document->GetVisualObjects()) {
        if (!object->GetVisibility() || !(object->GetRender() & RenderInView) || IsPicture(object->GetType())) continue;
        const QString text = object->GetInfoText();
        if (text.isEmpty() || !object->GetMesh()->HasPointsPolys()) continue;
        Label& label = m_labels[object->GetId()];
        label.shown = true;
        label.text = text;
        const auto changed =
            std::max<unsigned long long>(object->GetMesh()->GetMTime(), object->GetTransform()->GetMTime());
        if (std::exchange(label.changed, changed) != changed) label.anchor = AnchorOf(*object);
    }
    std::erase_if(m_labels, [&](const auto& entry) { return !document->GetVisualObjectById(entry.first); });
}

std::vector<PanelPlace> xInfoOverlayCAD::Places() const {
    std::vector<PanelPlace> places;
    const double ratio = m_view.devicePixelRatioF();
    for (const auto& [id, label] : m_labels) {
        if (!label.shown) continue;
        const vec3d at = m_view.WorldToDisplay(label.anchor);
        places.push_back({{at.x / ratio, m_view.height() - 1 - at.y / ratio}, SizeOf(label.text), {24, 12}});
    }
    return places;
}

/// Where the labels glide to, now that nothing moves.
void xInfoOverlayCAD::Solve() {
    std::vector<PanelPlace> inside = m_places;
    const QRectF view = m_view.rect();
    std::erase_if(inside, [&](const PanelPlace& place) { return !view.contains(place.Anchor); });
    SpreadPanels(inside, m_view.size());
    auto solved = inside.begin();
    auto place = m_places.begin();
    bool moves = false;
    for (auto& [id, label] : m_labels) {
        if (!label.shown) continue;
        if (place == m_places.end()) return;  // the next picture asks again
        if (!view.contains((place++)->Anchor)) continue;
        label.target = (solved++)->Offset;
        label.start = std::exchange(label.placed, true) ? label.offset : label.target;
        label.offset = label.start;
        moves = moves || (label.target - label.start).manhattanLength() > 2;
    }
    moves ? m_glide.start() : m_view.update();
}

void xInfoOverlayCAD::Paint(QPainter& painter) {
    if (!sVisible || !xDocument::GetInstance()) return;
    Collect();
    if (std::vector<PanelPlace> places = Places(); places != m_places) {
        m_places = std::move(places);
        m_glide.stop();
        m_settled.start();
    }
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(LabelFont());
    auto place = m_places.begin();
    for (const auto& [id, label] : m_labels) {
        if (!label.shown) continue;
        const QPointF anchor = place->Anchor;
        const QRectF box(anchor + label.offset, (place++)->Size);
        if (!label.placed || !QRectF(m_view.rect()).contains(anchor)) continue;
        const QPointF edge(std::clamp(anchor.x(), box.left(), box.right()),
                           std::clamp(anchor.y(), box.top(), box.bottom()));
        painter.setPen(QColor(255, 255, 255, 170));
        if (QLineF(anchor, edge).length() >= leastLine) {
            painter.drawLine(anchor, edge);
            painter.setBrush(Qt::white);
            painter.drawEllipse(anchor, 2, 2);
        }
        painter.setBrush(QColor(0, 0, 0, 128));
        painter.drawRoundedRect(box, 3, 3);
        painter.setPen(Qt::white);
        painter.drawText(box, Qt::AlignCenter, label.text);
    }
    painter.restore();
}
