#pragma once

#include <QDialog>

#include "VexelView/cad/workflows/PictureImport.h"

class QToolButton;
class TImageOrientationWidget;

/// Saved pictures as tiles. Each is chosen by a click, and below it stands from which side it shows the patient.
class TImportImageFromPlannerUpdatedWidget : public QDialog {
    Q_OBJECT
public:
    /// Files that can't be read are left out.
    TImportImageFromPlannerUpdatedWidget(const QStringList& files, QWidget* parent);

    bool HasPictures() const { return !m_tiles.empty(); }
    /// None when cancelled.
    std::vector<PictureImport::Picture> showDialog();

private:
    struct Tile {
        QString file;
        QToolButton* picture;
        TImageOrientationWidget* side;
    };
    std::vector<Tile> m_tiles;
};
