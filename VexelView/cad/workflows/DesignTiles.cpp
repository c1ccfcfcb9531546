/*
 * Makes a button of each tile and reports through two callbacks which one was clicked, by its
 * index in `tiles`, and which one is pointed at. The description travels as the property "about"
 * on the button, where the event filter reads it.
 */
#include "VexelView/cad/workflows/DesignTiles.h"

#include <QEvent>
#include <QToolButton>

#include "VexelView/cad/workflows/DesignPicture.h"
#include "foundation/widgets/ScreenScale.h"

DesignTiles::DesignTiles(const std::vector<Tile>& tiles, int columns, std::function<void(int)> chosen,
                         std::function<void(const QString&)> described)
    : TileArea(columns), m_described(std::move(described)) {
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    for (int i = 0; i < static_cast<int>(tiles.size()); ++i) {
        const Tile& tile = tiles[i];
        QToolButton* const button =
            MakeDesignButton(tile.name, tile.text, tile.picture, adjustSz({150, 100}), Qt::ToolButtonTextUnderIcon);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        // Room for the icon, one line of text and a margin: 100, 16 and 26 would make 142.
        button->setMinimumHeight(button->iconSize().height() + button->fontMetrics().height() + adjustHeight(26));
        button->setProperty("about", tile.about);
        button->installEventFilter(this);
        Add(button);
        // The press must be over before the button goes.
        connect(
            button, &QToolButton::clicked, this, [chosen, i] { chosen(i); }, Qt::QueuedConnection);
    }
}

bool DesignTiles::eventFilter(QObject* watched, QEvent* event) {
    // Focus counts like the mouse, so the keyboard brings up descriptions too. Losing focus clears
    // nothing, but the mouse leaving does, even if the button still has the focus. `m_described`
    // is called untested and must hold a function.
    if (event->type() == QEvent::Enter || event->type() == QEvent::FocusIn)
        m_described(watched->property("about").toString());
    else if (event->type() == QEvent::Leave)
        m_described({});
    return TileArea::eventFilter(watched, event);
}
