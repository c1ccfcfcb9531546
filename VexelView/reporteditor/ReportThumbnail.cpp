/*
 * Shows one picture or a whole stack of the report's list and lets the user drag it out with the
 * mouse. resizeEvent prepares the scaled picture and places the buttons, and paintEvent layers
 * picture, shown part, caption, outdated bar and frame. A drag runs from press through move to
 * release and ends in Dropped with a global position; what the drop means is left to the receiver.
 * The widget changes nothing in the report itself.
 */
#include "VexelView/reporteditor/ReportThumbnail.h"

#include <QMouseEvent>
#include <QPainter>
#include <QToolButton>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

ReportThumbnail::ReportThumbnail(const TListItem& item, int count, QWidget* parent)
    : QWidget(parent), m_item(item), m_count(count) {
    setObjectName("reportImage");
    setAccessibleName(item.Caption());
    setToolTip(item.Outdated.isEmpty() ? tr("Drag it onto the page") : item.Outdated);
    setCursor(Qt::OpenHandCursor);
    setFixedHeight(adjustHeight(150));
    m_remove = Corner("removeImage", QStringLiteral("✕"), tr("Remove"));
    connect(m_remove, &QToolButton::clicked, this, &ReportThumbnail::Removed);
    // A single picture has no stack button, so m_more stays null and resizeEvent has to test it.
    if (count < 2) return;
    m_more = Corner("showStack", QStringLiteral("..."), tr("Choose images of the stack"));
    connect(m_more, &QToolButton::clicked, this, &ReportThumbnail::StackAsked);
}

QToolButton* ReportThumbnail::Corner(const char* name, const QString& text, const QString& hint) {
    auto* const button = Named(new QToolButton(this), name);
    button->setText(text);
    button->setToolTip(hint);
    button->setAccessibleName(hint);
    button->setCursor(Qt::ArrowCursor);
    button->setStyleSheet(
        "QToolButton { background: rgba(10, 14, 19, 75%); color: white; border-radius: 3px; padding: 0; }"
        "QToolButton:hover { background: rgb(41, 110, 179); }");
    button->setFixedSize(adjustSz({22, 22}));
    return button;
}

void ReportThumbnail::SetShown(bool shown, const QRectF& part) {
    // Called for each thumbnail after a change in the report, so an unchanged state asks for no
    // repaint.
    if (m_shown == shown && m_part == part) return;
    m_shown = shown;
    m_part = part;
    update();
}

void ReportThumbnail::resizeEvent(QResizeEvent*) {
    // Scaled from the full picture each time, since scaling the last result again would lose
    // detail. Four pixels less in each direction leave room for the frame.
    m_picture =
        QPixmap::fromImage(m_item.Picture.scaled(size() - QSize(4, 4), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    m_remove->move(width() - m_remove->width() - 5, 5);
    if (m_more) m_more->move(width() - m_more->width() - 5, height() - m_more->height() - 5);
}

void ReportThumbnail::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    const QPointF corner((width() - m_picture.width()) / 2, (height() - m_picture.height()) / 2);
    painter.drawPixmap(corner, m_picture);
    // The part is in pixels of the full picture. If that is 800 wide and drawn 200 wide, the scale
    // is 0.25 and an edge at 400 is drawn 100 from the corner. A stack gets no such rectangle, as
    // it stands for several pictures.
    if (m_count == 1 && !m_part.isEmpty()) {
        const double scale = double(m_picture.width()) / m_item.Picture.width();
        const QRectF part = m_part.intersected(m_item.Picture.rect());
        painter.setPen(Qt::lightGray);
        painter.drawRect(QRectF(corner + part.topLeft() * scale, part.size() * scale).adjusted(0, 0, -1, -1));
    }
    const QString count = m_count > 1 ? QStringLiteral(" (%1)").arg(m_count) : QString();
    // The caption is cut short so that it doesn't run under the remove button.
    const QString caption =
        fontMetrics().elidedText(m_item.Caption() + count, Qt::ElideRight, width() - m_remove->width() - 20);
    const QRect line(0, 0, fontMetrics().horizontalAdvance(caption) + 14, fontMetrics().height() + 8);
    painter.fillRect(line, QColor(10, 14, 19, 190));
    painter.setPen(Qt::white);
    painter.drawText(line, Qt::AlignCenter, caption);
    if (!m_item.Outdated.isEmpty()) {
        const QRect mark(0, height() - line.height(), width(), line.height());
        painter.fillRect(mark, QColor(190, 35, 25, 215));
        painter.drawText(mark, Qt::AlignCenter, tr("Outdated"));
    }
    painter.setPen(QPen(m_shown ? QColor(106, 184, 247) : QColor(74, 88, 106), m_shown ? 2 : 1));
    painter.drawRect(rect().adjusted(1, 1, -1, -1));
}

// The picture follows the mouse until it is let go.

void ReportThumbnail::mousePressEvent(QMouseEvent* event) {
    m_press = event->pos();
}

void ReportThumbnail::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton)) return;
    if (!m_dragged) {
        // Below 6 pixels of movement a press still counts as a click and no drag begins.
        if ((event->pos() - m_press).manhattanLength() < 6) return;
        // The label is a child of the window, not of the thumbnail, which would clip it at its own
        // edges.
        m_dragged = new QLabel(window());
        m_dragged->setAttribute(Qt::WA_TransparentForMouseEvents);
        m_dragged->setPixmap(m_picture.scaled(adjustSz({150, 110}), Qt::KeepAspectRatio, Qt::SmoothTransformation));
        m_dragged->setStyleSheet("border: 1px solid rgb(106, 184, 247);");
        m_dragged->adjustSize();
        m_dragged->show();
    }
    const QPoint place = window()->mapFromGlobal(event->globalPos());
    m_dragged->move(place - QPoint(m_dragged->width() / 2, m_dragged->height() / 2));
}

void ReportThumbnail::mouseReleaseEvent(QMouseEvent* event) {
    if (!m_dragged) return;
    // The QPointer turns null with the deletion, so the next press starts a fresh drag. A release
    // without a label was a plain click and has returned above.
    delete m_dragged;
    emit Dropped(event->globalPos());
}
