/*
 * Keeps a vertical slider and the slice plane of a 2-D view in step, in both directions. When the
 * view calls the registered lambda, UpdateSlider derives range and value from the plane; when the
 * user drags, SliceChanged shifts the dataset's origin along the plane's normal and asks for a
 * redraw. Both measure with GetDepth and count in Steps, so a change to either has to suit the two
 * of them. An event filter on the view shows, places and hides the slider.
 */
#include "VexelView/cad/xViewSlider.h"

#include <QPainter>
#include <QSignalBlocker>
#include <QStyleOptionSlider>
#include <QWheelEvent>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/widgets/ScreenScale.h"

using ml::vec3d;

namespace {
constexpr int Steps = 10;  // in a millimetre
}

xViewSlider::xViewSlider(x2DViewWidget& view) : QSlider(Qt::Vertical, &view), m_view(view) {
    setObjectName("viewSlider");
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_NoMousePropagation);  // the view below would turn
    connect(this, &QSlider::valueChanged, this, &xViewSlider::SliceChanged);
    view.RegisterLambda(this, [this](vtkPlane*) { UpdateSlider(); });
    view.installEventFilter(this);
    Place();
    UpdateSlider();
}

// Projects the image's box onto the plane's normal: the lesser and the greater product of each
// axis add up to the ends, without visiting the eight corners. With the normal (0, 0, -1), z
// bounds of 0 to 50 and a plane at z = 20, it gives from -50, to 0 and at -20.
xViewSlider::Depth xViewSlider::GetDepth() const {
    const vec3d normal(m_view.GetPlane()->GetNormal());
    double bounds[6];
    m_view.GetDataset()->GetImage()->GetBounds(bounds);
    Depth depth{0, 0, dot(normal, vec3d(m_view.GetPlane()->GetOrigin()))};
    for (int axis = 0; axis < 3; ++axis) {
        const auto [least, most] = std::minmax({normal[axis] * bounds[2 * axis], normal[axis] * bounds[2 * axis + 1]});
        depth.from += least;
        depth.to += most;
    }
    return depth;
}

void xViewSlider::UpdateSlider() {
    const auto [from, to, at] = GetDepth();
    // Without this, setRange and setValue would call SliceChanged, which would move the origin to
    // the nearest tenth of a millimetre.
    const QSignalBlocker quiet(this);
    setRange(0, static_cast<int>(std::lround(Steps * (to - from))));
    setValue(static_cast<int>(std::lround(Steps * (at - from))));
}

void xViewSlider::SliceChanged(int value) {
    const auto [from, to, at] = GetDepth();
    xDataset& volume = *m_view.GetDataset();
    // Only the difference to the present depth is added, so the origin keeps its place within the
    // slice. With from -50, value 300 and at -22, it moves by -50 + 30 + 22 = 2 along the normal.
    volume.SetOrigin(volume.GetOrigin() +
                     vec3d(m_view.GetPlane()->GetNormal()) * (from + static_cast<double>(value) / Steps - at));
    if (const auto& input = xDocument::GetInputMode()) input->NotifyOriginChange(nullptr);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xViewSlider::Place() {
    const int width = adjustWidth(30), fromEdge = adjustWidth(74), height = m_view.height() / 2;
    setGeometry(m_view.width() - fromEdge, m_view.height() / 4, width, height);
    setVisible(m_view.underMouse() && height >= adjustHeight(60));
}

bool xViewSlider::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::Enter) Place();
    if (event->type() == QEvent::Leave) hide();
    // The view still has to handle these events itself.
    return false;
}

/// As in the view below: a notch is a slice.
void xViewSlider::wheelEvent(QWheelEvent* event) {
    event->ignore();
}

void xViewSlider::paintEvent(QPaintEvent* event) {
    QSlider::paintEvent(event);
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRect handle = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    QPainter painter(this);
    QFont small = font();
    small.setPixelSize(adjustHeight(11));
    painter.setFont(small);
    painter.setPen(Qt::white);
    // An integer division: 127 steps show as 12.
    const QString depth = QString::number(value() / Steps);
    // The number goes towards the middle of the slider, so it isn't cut off when the handle is at
    // an end.
    const bool below = handle.center().y() < height() / 2;
    const QRect place(0, below ? handle.bottom() : handle.top() - adjustHeight(14), width(), adjustHeight(14));
    const int wide = painter.fontMetrics().horizontalAdvance(depth) + adjustWidth(4);
    painter.fillRect(QRect((width() - wide) / 2, place.top(), wide, place.height()), QColor(0, 0, 0, 190));
    painter.drawText(place, Qt::AlignCenter, depth);
}
