#pragma once

#include <functional>

#include "foundation/widgets/TileArea.h"

/// Designs or the ways to one, as large buttons with pictures. The one that is pointed at is described.
class DesignTiles : public TileArea {
    Q_OBJECT
public:
    struct Tile {
        QString name, text, picture, about;
    };
    /// `described` also gets an empty text: nothing is pointed at.
    DesignTiles(const std::vector<Tile>& tiles, int columns, std::function<void(int tile)> chosen,
                std::function<void(const QString& about)> described);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const std::function<void(const QString&)> m_described;
};
