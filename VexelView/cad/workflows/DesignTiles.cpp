#include "VexelView/cad/workflows/DesignTiles.h"

#include <QEvent>
#include <QGridLayout>
#include <QToolButton>

#include "VexelView/cad/workflows/DesignPicture.h"
#include "foundation/widgets/ScreenScale.h"

DesignTiles::DesignTiles(const std::vector<Tile>& tiles, int columns, std::function<void(int)> chosen,
                         std::function<void(const QString&)> described)
    : m_described(std::move(described)) {
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* const content = new QWidget;
    auto* const grid = new QGridLayout(content);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(10);
    for (int i = 0; i < static_cast<int>(tiles.size()); ++i) {
        const Tile& tile = tiles[i];
        QToolButton* const button =
            MakeDesignButton(tile.name, tile.text, tile.picture, adjustSz({150, 100}), Qt::ToolButtonTextUnderIcon);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        button->setProperty("about", tile.about);
        button->installEventFilter(this);
        grid->addWidget(button, i / columns, i % columns);
        // The press must be over before the button goes.
        connect(
            button, &QToolButton::clicked, this, [chosen, i] { chosen(i); }, Qt::QueuedConnection);
    }
    for (int i = 0; i < columns; ++i) grid->setColumnStretch(i, 1);
    grid->setRowStretch(grid->rowCount(), 1);
    setWidget(content);
}

bool DesignTiles::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Enter || event->type() == QEvent::FocusIn)
        m_described(watched->property("about").toString());
    else if (event->type() == QEvent::Leave)
        m_described({});
    return QScrollArea::eventFilter(watched, event);
}
