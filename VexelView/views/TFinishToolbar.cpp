/*
 * Builds a bar with a single text button; whoever creates it connects the click and places the
 * bar.
 */
#include "VexelView/views/TFinishToolbar.h"

#include <QHBoxLayout>

#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"

TFinishToolbar::TFinishToolbar(const QString& text, QWidget* parent)
    : QWidget(parent), finishButton(new TButton(this)) {
    setObjectName("finishToolbar");
    // Without this a subclass of QWidget does not paint the background from its style sheet.
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet("#finishToolbar { background-color: rgba(13, 17, 23, 80%); border-radius: 3px; }");
    finishButton->setObjectName("finishButton");
    finishButton->setProperty("viewerTextButton", true);
    finishButton->setText(text);
    finishButton->setHintText(text);
    finishButton->setToolButtonStyle(Qt::ToolButtonTextOnly);
    finishButton->setFixedSize(adjustSz({120, 30}));
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(finishButton);
    // Gives the bar its final size before it is shown, as TPresenterWindow::LayOut centres it by
    // its width.
    adjustSize();
}
