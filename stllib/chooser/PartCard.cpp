#include "stllib/chooser/PartCard.h"

#include <QLabel>
#include <QPainter>
#include <QToolButton>
#include <QVBoxLayout>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"
#include "stllib/chooser/MeshPicture.h"

namespace stllib {

PartCard::PartCard(const QString& title, QWidget* parent)
    : QFrame(parent),
      visibility(new QToolButton(this)),
      m_title(new QLabel(title)),
      m_name(new QLabel),
      m_space(new QWidget) {
    setProperty("fullBorder", true);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(10, 8, 10, 8);
    auto* head = new QHBoxLayout;
    head->addWidget(m_title, 1);
    head->addWidget(visibility);
    rows->addLayout(head);
    visibility->setObjectName("visibilityButton");
    visibility->setCheckable(true);
    visibility->setIcon(ThemedIcon("eye"));
    visibility->setIconSize(adjustSz({18, 18}));
    visibility->setToolTip(tr("Show in the plan"));
    visibility->setAccessibleName(tr("Show in the plan: %1").arg(title));
    QSizePolicy room = visibility->sizePolicy();
    room.setRetainSizeWhenHidden(true);  // titles stand in one line
    visibility->setSizePolicy(room);
    visibility->hide();
    rows->addWidget(m_space, 1);
    rows->addWidget(m_name);
    m_title->setProperty("hintText", true);
    for (QLabel* label : {m_title, m_name}) label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_space->setMinimumHeight(60);
    m_space->setAttribute(Qt::WA_TransparentForMouseEvents);
}

void PartCard::Show(const QString& name, const QColor& colour, Mesh mesh) {
    m_name->setText(name);
    m_name->setToolTip(name);
    m_hint = mesh ? QString() : tr("No mesh");
    m_colour = colour;
    m_mesh = std::move(mesh);
    m_picture = {};
    update();
}

void PartCard::Clear(const QString& hint) {
    Show({}, {}, nullptr);
    m_hint = hint;
}

void PartCard::paintEvent(QPaintEvent* event) {
    QFrame::paintEvent(event);
    QPainter painter(this);
    const QRect space = m_space->geometry();
    if (!m_mesh) {
        painter.setPen(SchemeColor(&TColorScheme::DisabledColor));
        painter.drawText(space, Qt::AlignCenter | Qt::TextWordWrap, m_hint);
        return;
    }
    PartView view;
    view.highest = 14;  // so that longer implants look longer
    const QSize pixels = space.size() * devicePixelRatioF();
    if (m_picture.size() != pixels) m_picture = drawPart(*m_mesh, pixels, m_colour, view);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(space, m_picture);
}

}  // namespace stllib
