/*
 * Paints a text label beside each object, joined to a point on its surface, and lets the user drag
 * labels or open a list of actions below them. Each painting collects the labels and their
 * anchors; if these differ from the last time, a timer starts, and once they have held still Solve
 * spreads the labels and lets them glide to their new offsets. Mouse events are matched against
 * the same boxes, unless a tool has the better claim. m_places holds one entry per shown label in
 * the order of m_labels, and the loops that walk both rely on that.
 */
#include "VexelCAD/views/xInfoOverlayCAD.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/InfoLabelSize.h"
#include "foundation/widgets/ScreenScale.h"

using ml::vec3d;

// Shared by the overlays of all views. Either one can switch off both painting and hit tests.
bool xInfoOverlayCAD::sVisible = true, xInfoOverlayCAD::sAway = false;
xInfoOverlayCAD::Generator xInfoOverlayCAD::sGenerator;
std::map<int, QColor> xInfoOverlayCAD::sColors;

namespace {

constexpr TCADObjectType articulatorPart{196};  // there are many, and everybody knows them
// The anchors have to hold still for the first before the labels are spread; the second is how
// long the glide lasts.
constexpr int settle = 100, glide = 500;        // ms
// A label closer to its anchor than this, in pixels, gets no line.
constexpr double leastLine = 20;
// A shorter way of the mouse, counted as horizontal plus vertical pixels, is a click and doesn't
// pin a label.
constexpr double leastDrag = 2;
/// Enough to find a place on the surface, however many points it has.
constexpr std::size_t samples = 100;

QFont LabelFont() {
    QFont font("Roboto");
    font.setPixelSize(GetInfoLabelSize());
    font.setBold(true);
    return font;
}

QSizeF SizeOf(const QString& text) {
    // Has to measure with the font that Paint sets, as the boxes for drawing, spreading and hit
    // tests all come from here.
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
        // Spreads the samples from the first point to the last: of 1000 points it takes 0, 10, 20
        // and so on up to 999. A single point doesn't divide by zero, and without points the
        // centre remains the anchor.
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

xInfoOverlayCAD::xInfoOverlayCAD(xViewWidget& view, Find find) : m_view(view), m_find(std::move(find)) {
    m_settled.setSingleShot(true);
    m_settled.setInterval(settle);
    QObject::connect(&m_settled, &QTimer::timeout, &m_settled, [this] { Solve(); });
    m_glide.setStartValue(0.);
    m_glide.setEndValue(1.);
    m_glide.setDuration(glide);
    m_glide.setEasingCurve(QEasingCurve::InOutQuad);
    QObject::connect(&m_glide, &QVariantAnimation::valueChanged, &m_glide, [this](const QVariant& part) {
        // Pinned labels are passed over without a test: their start and target are equal, so they
        // stay put.
        for (auto& [id, label] : m_labels) label.offset = label.start + (label.target - label.start) * part.toDouble();
        m_view.update();
    });
}

void xInfoOverlayCAD::SetObjectInfoColor(const xVisualObject& object, std::optional<xColor> color) {
    // Without a colour the entry goes, and Paint falls back to white.
    color ? void(sColors[object.GetId()] = color->GetQColor()) : void(sColors.erase(object.GetId()));
}

void xInfoOverlayCAD::Collect() {
    const xDocument* const document = xDocument::GetInstance();
    // All start hidden, and only those that pass every test below are shown again.
    for (auto& [id, label] : m_labels) label.shown = false;
    for (const auto& object : document->GetVisualObjects()) {
        // Only overlays of slices are given a finder, so it also tells the two kinds of view
        // apart.
        const int where = m_find ? RenderInSlices : RenderInView;
        if (!object->GetVisibility() || !(object->GetRender() & where) || IsPicture(object->GetType()) ||
            object->GetType() == articulatorPart)
            continue;
        const QString text = object->GetInfoText();
        if (text.isEmpty() || !object->GetMesh()->HasPointsPolys()) continue;
        const auto [known, isNew] = m_labels.try_emplace(object->GetId());
        // Emptied places differ from any that Paint collects, so the timer starts and the new
        // label gets its offset. With equal places it would stay unplaced and unseen.
        if (isNew) m_places.clear();  // it may stand where another one was
        Label& label = known->second;
        // Strokes on a surface don't wait until it is cut anew.
        const auto* const worked = m_find ? dynamic_cast<const xMeshLabel*>(object.get()) : nullptr;
        if (worked && label.placed && (worked->GetFastMeshModify() || worked->GetFreezeMeshModify())) {
            label.shown = true;
            continue;
        }
        label.text = text;
        label.items = sGenerator ? sGenerator(*object) : std::vector<ObjectDropdownItem>();
        const auto changed =
            std::max<unsigned long long>(object->GetMesh()->GetMTime(), object->GetTransform()->GetMTime());
        // The search over the surface runs only after the mesh or its transform has changed, not
        // at each painting.
        if (std::exchange(label.changed, changed) != changed) label.anchor = AnchorOf(*object);
        // In slices the finder may have no place for the object, and then its label is hidden.
        const auto place = m_find ? m_find(*object, label.anchor) : label.anchor;
        label.shown = place.has_value();
        if (place) label.place = *place;
    }
    // Hidden objects keep their entries, so a pinned label comes back with its offset. Only
    // objects gone from the document lose them.
    std::erase_if(m_labels, [&](const auto& entry) { return !document->GetVisualObjectById(entry.first); });
}

std::vector<PanelPlace> xInfoOverlayCAD::Places() const {
    std::vector<PanelPlace> places;
    const double ratio = m_view.devicePixelRatioF();
    for (const auto& [id, label] : m_labels) {
        if (!label.shown) continue;
        // Display coordinates count device pixels from the bottom, the widget logical ones from
        // the top. With a ratio of 2 and a height of 600, (400, 198) becomes (200, 500).
        const vec3d at = m_view.WorldToDisplay(label.place);
        // A label that isn't pinned enters with a fixed offset instead of its present one.
        // Otherwise its own glide would change the places and start the spreading again.
        places.push_back({{at.x / ratio, m_view.height() - 1 - at.y / ratio},
                          SizeOf(label.text),
                          label.pinned ? label.offset : QPointF(24, 12),
                          label.pinned});
    }
    return places;
}

QRectF xInfoOverlayCAD::Box(const Label& label, int item) const {
    const double ratio = m_view.devicePixelRatioF();
    const vec3d at = m_view.WorldToDisplay(label.place);
    QRectF box(QPointF(at.x / ratio, m_view.height() - 1 - at.y / ratio) + label.offset, SizeOf(label.text));
    if (item < 0) return box;
    const double height = box.height();
    // The items share the width of the widest text, and at least that of the label. With a height
    // of 20, item 0 lies 21 pixels below the label and item 1 lies 42 below.
    for (const ObjectDropdownItem& other : label.items) box.setWidth(std::max(box.width(), SizeOf(other.text).width()));
    return box.translated(0, (item + 1) * (height + 1));
}

xInfoOverlayCAD::Hit xInfoOverlayCAD::HitAt(QPointF at) const {
    if (!sVisible || sAway || !xDocument::GetInstance()) return {};
    for (const auto& [id, label] : m_labels) {
        if (!label.shown || !label.placed) continue;
        // Item -1 is the label itself; its list counts only while open. The size is cast because
        // -1 compared with an unsigned number would end the loop at once.
        for (int item = -1; item < (id == m_open ? static_cast<int>(label.items.size()) : 0); ++item)
            if (Box(label, item).contains(at)) return {id, item};
    }
    return {};
}

bool xInfoOverlayCAD::BelongsToTool(const Hit& hit, QPointF at) const {
    const auto& input = xDocument::GetInputMode();
    // Without an active tool the label gets the mouse. With one, slices leave it to the tool, and
    // in 3D a label with a list keeps it, while one without yields where the view picks something
    // beneath.
    if (!input || !input->GetToolWidget(input->GetLastActiveLayer())) return false;
    if (m_view.IsOverTool() || !m_view.IsViewMode3D()) return true;
    if (!m_labels.at(hit.label).items.empty()) return false;
    const double ratio = m_view.devicePixelRatioF();
    vec3d point;
    return m_view.Pick(static_cast<int>(at.x() * ratio), static_cast<int>((m_view.height() - 1 - at.y()) * ratio), {},
                       point);
}

void xInfoOverlayCAD::Hover(const Hit& hit) {
    if (hit == m_hovered) return;
    // Stored only when coming from no label; between two labels the view's cursor is already the
    // one set here.
    if (m_hovered.label < 0 && m_view.testAttribute(Qt::WA_SetCursor)) m_cursor = m_view.cursor();
    m_hovered = hit;
    if (hit.label >= 0) {
        m_view.setCursor(hit.item < 0 ? Qt::SizeAllCursor : Qt::PointingHandCursor);
    } else {
        // A view that had no cursor of its own goes back to inheriting one.
        m_cursor ? m_view.setCursor(*m_cursor) : m_view.unsetCursor();
        m_cursor.reset();
    }
    m_view.update();
}

bool xInfoOverlayCAD::Process(const QEvent& event) {
    // During a press the hover stays, as a drag may lead out of the view.
    if (event.type() == QEvent::Leave && m_pressed.label < 0) Hover({});
    if (event.type() != QEvent::MouseButtonPress && event.type() != QEvent::MouseButtonDblClick &&
        event.type() != QEvent::MouseMove && event.type() != QEvent::MouseButtonRelease)
        return false;
    const auto& mouse = static_cast<const QMouseEvent&>(event);
    const QPointF at = mouse.localPos();
    const auto pressed = m_labels.find(m_pressed.label);
    if (event.type() == QEvent::MouseMove && pressed != m_labels.end()) {
        const QPointF way = at - m_pressedAt;
        // Items can't be dragged, and a label moves only after the least way, unless it is pinned
        // already. The event is used up all the same, so the view doesn't act on it.
        if (m_pressed.item >= 0 || (!pressed->second.pinned && way.manhattanLength() < leastDrag)) return true;
        m_glide.stop();
        pressed->second.pinned = true;
        // Reckoned from the offset at the press, so rounding doesn't add up. All three are set
        // alike, so that a later glide leaves the label here.
        pressed->second.offset = pressed->second.start = pressed->second.target = m_pressedOffset + way;
        m_view.update();
        return true;
    }
    if (event.type() == QEvent::MouseMove) {
        // With a button down and no label pressed, the drag belongs to the view.
        if (mouse.buttons() != Qt::NoButton) return false;
        const Hit hit = HitAt(at);
        Hover(hit.label >= 0 && !BelongsToTool(hit, at) ? hit : Hit());
        return false;
    }
    if (event.type() == QEvent::MouseButtonRelease) {
        if (m_pressed.label < 0 || mouse.button() != Qt::LeftButton) return false;
        Release(at);
        return true;
    }
    const Hit hit = mouse.buttons() == Qt::LeftButton ? HitAt(at) : Hit();
    // A press anywhere else closes the list, even if the event then goes on to the view.
    if (m_open >= 0 && hit.label != m_open) {
        m_open = -1;
        m_view.update();
    }
    if (hit.label < 0 || BelongsToTool(hit, at)) return false;
    m_pressed = hit;
    m_pressedAt = at;
    m_pressedOffset = m_labels[hit.label].offset;
    return true;
}

void xInfoOverlayCAD::Release(QPointF at) {
    // The press is cleared before anything else, as the action below may bring about further
    // events. The label may also have vanished since, hence the search.
    const Hit pressed = std::exchange(m_pressed, {});
    const auto label = m_labels.find(pressed.label);
    if (label == m_labels.end()) return;
    const bool clicked = (at - m_pressedAt).manhattanLength() < leastDrag;
    if (pressed.item >= 0) {
        m_open = -1;
        const std::vector<ObjectDropdownItem> items = label->second.items;  // the action may change what there is
        const bool stands = pressed.item < static_cast<int>(items.size());  // a tool may have ended since the press
        // The mouse has to be released on the item where it was pressed, so moving off it cancels
        // the action.
        if (stands && items[pressed.item].enabled && Box(label->second, pressed.item).contains(at))
            items[pressed.item].action();
    } else if (clicked) {
        // A click on the open label closes its list, and so does one on a label without items.
        m_open = m_open == pressed.label || label->second.items.empty() ? -1 : pressed.label;
    }
    m_view.update();
}

/// Where the labels glide to, now that nothing moves.
void xInfoOverlayCAD::Solve() {
    std::vector<PanelPlace> inside = m_places;
    const QRectF view = m_view.rect();
    // Labels with anchors outside the view neither move nor push others aside.
    std::erase_if(inside, [&](const PanelPlace& place) { return !view.contains(place.Anchor); });
    SpreadPanels(inside, m_view.size());
    auto solved = inside.begin();
    auto place = m_places.begin();
    bool moves = false;
    for (auto& [id, label] : m_labels) {
        if (!label.shown) continue;
        if (place == m_places.end()) return;  // the next picture asks again
        // The iterator advances even for a label that is skipped, as m_places has an entry for it,
        // while `inside` has none.
        if (!view.contains((place++)->Anchor)) continue;
        if (label.pinned) {
            // Pinned labels took part in the spreading as obstacles and have an entry to step
            // over, but keep their own offset.
            ++solved;
            continue;
        }
        label.target = (solved++)->Offset;
        // A label placed for the first time appears at its target at once; the others glide from
        // where they are.
        label.start = std::exchange(label.placed, true) ? label.offset : label.target;
        label.offset = label.start;
        moves = moves || (label.target - label.start).manhattanLength() > 2;
    }
    // If no label has more than 2 pixels to go, all stay where they are and the view is only
    // painted again.
    moves ? m_glide.start() : m_view.update();
}

void xInfoOverlayCAD::Paint(QPainter& painter) {
    if (!sVisible || sAway || !xDocument::GetInstance()) return;
    Collect();
    if (std::vector<PanelPlace> places = Places(); places != m_places) {
        m_places = std::move(places);
        m_glide.stop();
        // Starting it again puts off Solve, so while the camera moves the labels keep their
        // offsets and just follow their anchors.
        m_settled.start();
    }
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(LabelFont());
    const QColor itemColor = SchemeColor("SelectedItem", "41, 110, 179");
    const QColor hoverColor = SchemeColor("IconBackColor", "29, 58, 90");
    const QColor itemTextColor = SchemeColor("IconMainColor", "255, 255, 255");
    auto place = m_places.begin();
    const Label* open = nullptr;
    for (const auto& [id, label] : m_labels) {
        if (!label.shown) continue;
        const QPointF anchor = place->Anchor;
        // Steps to the next place before the tests below can skip the label, or all later ones
        // would take the wrong anchor.
        const QRectF box(anchor + label.offset, (place++)->Size);
        if (!label.placed || !QRectF(m_view.rect()).contains(anchor)) continue;
        // The point of the box nearest to the anchor. With the anchor inside the box both
        // coincide, and no line is drawn.
        const QPointF edge(std::clamp(anchor.x(), box.left(), box.right()),
                           std::clamp(anchor.y(), box.top(), box.bottom()));
        const auto own = sColors.find(id);
        const QColor color = own == sColors.end() ? QColor(Qt::white) : own->second;
        painter.setPen(QColor(color.red(), color.green(), color.blue(), 170));
        if (QLineF(anchor, edge).length() >= leastLine) {
            painter.drawLine(anchor, edge);
            painter.setBrush(color);
            painter.drawEllipse(anchor, 2, 2);
        }
        painter.setBrush(m_hovered == Hit{id} ? hoverColor : QColor(0, 0, 0, 128));
        painter.drawRoundedRect(box, 3, 3);
        painter.setPen(color);
        painter.drawText(box, Qt::AlignCenter, label.text);
        // Only remembered here and painted after the loop, so that the list lies over the other
        // labels.
        if (id == m_open) open = &label;
        if (label.items.empty()) continue;
        const QPointF tip(box.center().x(), box.bottom() - 1);
        painter.setBrush(color);
        painter.drawPolygon(QPolygonF({tip, tip + QPointF(-3, -3), tip + QPointF(3, -3)}));
    }
    for (int item = 0; open && item < static_cast<int>(open->items.size()); ++item) {
        const QRectF box = Box(*open, item);
        const bool enabled = open->items[item].enabled;
        painter.setPen(Qt::NoPen);
        painter.setBrush(enabled && m_hovered == Hit{m_open, item} ? hoverColor : itemColor);
        painter.drawRect(box);
        // Disabled items keep the text colour at about half its opacity, through an alpha of 0x80.
        painter.setPen(enabled ? itemTextColor : QColor::fromRgba((itemTextColor.rgb() & 0xffffff) | 0x80000000));
        painter.drawText(box, Qt::AlignCenter, open->items[item].text);
    }
    painter.restore();
}
