/*
 * Shows one part of an implant with its name, its picture and four buttons. A click only emits a
 * signal, which for all but the change button carries the part's type. What the panel shows comes
 * back through update(), or through clear() when there is no part.
 */
#include "VexelView/pages/PartPanel.h"

#include <QBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/ScreenScale.h"
#include "stllib/chooser/MeshPicture.h"

TImplantWizardBaseObjectWidget::TImplantWizardBaseObjectWidget(const QString& title, TObjectType type, QWidget* parent)
    : QWidget(parent), m_type(type) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 4, 0, 4);
    column->setSpacing(4);
    auto* const header = new QHBoxLayout;
    header->setSpacing(2);
    column->addLayout(header);
    page::Section(header, "label_name", title);
    // The title takes all spare width, which keeps the buttons at the right edge.
    header->setStretch(0, 1);
    changeBtn = page::IconButton(header, "changeBtn", "ik_26_04", tr("Change %1").arg(title.toLower()), false);
    deleteBtn = page::IconButton(header, "deleteBtn", "TB_19", tr("Delete %1").arg(title.toLower()), false);
    visibilityBtn = page::IconButton(header, "visibilityBtn", "eye", tr("Show %1").arg(title.toLower()), true);
    lockBtn = page::IconButton(header, "lockBtn", "IK_RV_Locked", tr("Lock %1").arg(title.toLower()), true);

    auto* const body = new QHBoxLayout;
    column->addLayout(body);
    objectName = page::Text(body, "objectName", {});
    objectName->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    label_object_preview = new QLabel;
    label_object_preview->setObjectName("label_object_preview");
    label_object_preview->setFixedSize(adjustSz({72, 66}));
    body->addWidget(label_object_preview);

    connect(changeBtn, &QToolButton::clicked, this, &TImplantWizardBaseObjectWidget::changeClicked);
    connect(deleteBtn, &QToolButton::clicked, this, [this] { emit deleteClicked(m_type); });
    // A checkable button has already switched when clicked() arrives, so `on` is the new state.
    connect(visibilityBtn, &QToolButton::clicked, this, [this](bool on) { emit visibilityClicked(m_type, on); });
    connect(lockBtn, &QToolButton::clicked, this, [this](bool on) { emit lockClicked(m_type, on); });
    // Last, because it touches the labels and buttons made above.
    clear(false);
}

void TImplantWizardBaseObjectWidget::hideLockButton() {
    lockBtn->hide();
}

void TImplantWizardBaseObjectWidget::hideDeleteButton() {
    deleteBtn->hide();
}

void TImplantWizardBaseObjectWidget::update(const Shown& part) {
    objectName->setText(part.Text);
    // A locked part can't be changed or deleted, but its lock button stays enabled to unlock it.
    changeBtn->setEnabled(!part.Locked);
    deleteBtn->setEnabled(!part.Locked);
    visibilityBtn->setEnabled(true);
    // setChecked() doesn't emit clicked(), so showing a state sends no signal back.
    visibilityBtn->setChecked(part.Visible);
    lockBtn->setEnabled(true);
    lockBtn->setChecked(part.Locked);
    label_object_preview->setVisible(bool(part.Mesh));
    // The picture is drawn only for another mesh than last time.
    if (!part.Mesh || m_pictured == part.Mesh) return;
    m_pictured = part.Mesh;
    const double ratio = devicePixelRatioF();
    const auto triangles = stllib::readStl(part.Mesh->ToStl());
    // At a ratio of 2, a label of 72 x 66 gets 144 x 132 pixels, shown at 72 x 66. A mesh that
    // can't be read leaves the picture empty.
    QImage picture =
        triangles ? stllib::drawPart(*triangles, label_object_preview->size() * ratio, part.Colour) : QImage();
    picture.setDevicePixelRatio(ratio);
    label_object_preview->setPixmap(QPixmap::fromImage(picture));
}

void TImplantWizardBaseObjectWidget::clear(bool canChoose) {
    objectName->setText(tr("None"));
    // The pixmap and m_pictured stay, so the same mesh needs no new drawing when it returns.
    label_object_preview->hide();
    for (QToolButton* const button : {changeBtn, deleteBtn, visibilityBtn, lockBtn}) {
        button->setEnabled(false);
        button->setChecked(false);
    }
    changeBtn->setEnabled(canChoose);
}
