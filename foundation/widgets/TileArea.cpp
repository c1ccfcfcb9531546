/*
 * Fills a scrollable grid from left to right, using two grid rows for each row of tiles.
 */
#include "foundation/widgets/TileArea.h"

#include <QGridLayout>

#include "foundation/widgets/ScreenScale.h"

TileArea::TileArea(int columns) : m_columns(columns), m_grid(new QGridLayout) {
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    auto* const content = new QWidget;
    auto* const column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(m_grid);
    // Takes the spare height, so that few tiles stay at the top.
    column->addStretch();
    m_grid->setSpacing(adjustWidth(12));
    for (int i = 0; i < columns; ++i) m_grid->setColumnStretch(i, 1);
    setWidget(content);
}

void TileArea::Add(QWidget* tile, QWidget* below) {
    // With three columns the fifth tile has m_tiles 4, so it goes to row 2, column 1, and its
    // `below` to row 3.
    const int row = m_tiles / m_columns * 2, column = m_tiles % m_columns;
    m_grid->addWidget(tile, row, column);
    if (below) m_grid->addWidget(below, row + 1, column);
    ++m_tiles;
}
