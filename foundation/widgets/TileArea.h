#pragma once

#include <QScrollArea>

class QGridLayout;

/// Tiles in rows, which scroll when there are many.
class TileArea : public QScrollArea {
public:
    explicit TileArea(int columns);
    /// `below`, if any, stands under it.
    void Add(QWidget* tile, QWidget* below = nullptr);

private:
    const int m_columns;
    int m_tiles = 0;
    QGridLayout* m_grid;
};
