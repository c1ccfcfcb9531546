/*
 * Offers four buttons for the side from which a picture was taken. Each button's id in the group
 * is the number of its TCADObjectType, so setSelected and GetSelected convert between type and
 * button without a table of their own.
 */
#include "VexelView/cad/workflows/TImageOrientationWidget.h"

#include <QButtonGroup>
#include <QHBoxLayout>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"

TImageOrientationWidget::TImageOrientationWidget(int size, QWidget* parent)
    : QWidget(parent), m_buttons(new QButtonGroup(this)) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addStretch();
    for (const auto& [name, text, icon, type] :
         {std::tuple("btnLeft", tr("Left"), "Head_Left", TCADObjectType::LeftPicture),
          {"btnFront", tr("Front"), "Head_Front", TCADObjectType::FrontPicture},
          {"btnRight", tr("Right"), "Head_Right", TCADObjectType::RightPicture},
          {"btnTop", tr("Top"), "Head_Top", TCADObjectType::TopPicture}}) {
        QToolButton* const button = page::Button(row, name, text, true);
        button->setIcon(ThemedIcon(icon));
        button->setIconSize(adjustSz({size / 2, size / 2}));
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setFixedSize(adjustSz({size, size}));
        m_buttons->addButton(button, static_cast<int>(type));
    }
    row->addStretch();
    // One button is checked from the start, so that GetSelected has a type to return; checkedId
    // would give -1 otherwise.
    setSelected(TCADObjectType::FrontPicture);
}

void TImageOrientationWidget::setSelected(TCADObjectType type) {
    // The group gives null for a type without a button, and the selection stays as it was.
    if (QAbstractButton* const button = m_buttons->button(static_cast<int>(type))) button->setChecked(true);
}

TCADObjectType TImageOrientationWidget::GetSelected() const {
    return TCADObjectType(m_buttons->checkedId());
}
