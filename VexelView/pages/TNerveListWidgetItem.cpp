/*
 * Lays out one row of the nerve list, with the picture on the left and the name above the length
 * on the right. SetNerve() fills the whole row, updateName() changes the name alone, and
 * setSelected() colours the row by its own style sheet.
 */
#include "VexelView/pages/TNerveListWidgetItem.h"

#include <QBoxLayout>
#include <QLabel>

#include "VexelView/items/TNerve.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

TNerveListWidgetItem::TNerveListWidgetItem(QWidget* parent)
    : QWidget(parent),
      label_image(Named(new QLabel, "label_image")),
      label_nerve_name(Named(new QLabel, "label_nerve_name")),
      label_lenght(Named(new QLabel, "label_lenght")) {
    setObjectName("NerveListWidgetItem");
    // Clicks fall through to the list underneath, which can then report the entry as clicked.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    // Without this a subclass of QWidget doesn't paint the border and background that
    // setSelected() gives it.
    setAttribute(Qt::WA_StyledBackground);
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(3, 0, 9, 0);
    row->setSpacing(9);
    label_image->setFixedWidth(adjustWidth(61));
    label_image->setAlignment(Qt::AlignCenter);
    row->addWidget(label_image);
    auto* const texts = new QVBoxLayout;
    texts->setSpacing(0);
    row->addLayout(texts, 1);
    auto* const length = new QHBoxLayout;
    length->setSpacing(6);
    length->addWidget(Named(new QLabel(tr("Lenght:")), "label_3"), 1);
    length->addWidget(label_lenght, 3);
    texts->addStretch();
    texts->addWidget(label_nerve_name);
    texts->addLayout(length);
    texts->addStretch();
}

void TNerveListWidgetItem::SetNerve(const TNerve& nerve, const QPixmap& picture) {
    updateName(nerve.GetName());
    // One decimal: 34.26 is shown as "34.3", and as "34.3, not confirmed" for a proposed nerve.
    const QString length = QString::number(nerve.GetLength().mm, 'f', 1);
    label_lenght->setText(nerve.IsProposed() ? tr("%1, not confirmed").arg(length) : length);
    label_image->setPixmap(picture);
}

void TNerveListWidgetItem::updateName(const QString& name) {
    label_nerve_name->setText(name);
}

void TNerveListWidgetItem::setSelected(bool selected) {
    const QColor text = SchemeColor(&TColorScheme::TextColor), marked = SchemeColor(&TColorScheme::SelectedItem);
    // The selector is the object name from the constructor, so both must change together.
    setStyleSheet(QString("#NerveListWidgetItem {border: 1px solid %1; background: %2;}"
                          "QLabel {color: %3; background: transparent;}")
                      .arg(SchemeColor(&TColorScheme::DisabledColor).name(), selected ? marked.name() : "transparent",
                           text.name()));
}
