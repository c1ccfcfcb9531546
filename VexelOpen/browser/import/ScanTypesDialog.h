#pragma once

#include <QDialog>

#include "foundation/Result.h"

class QComboBox;
class QToolButton;

/// What comes with a case from outside: the user says what each scan shows, and which files to take.
class ScanTypesDialog : public QDialog {
    Q_OBJECT
public:
    struct File {
        QString path;
        QImage picture;
    };
    ScanTypesDialog(const QList<File>& scans, const QList<File>& documents, QWidget* parent);

    /// Copies of the chosen files, below `folder` and named as studies take them.
    Status Copy(const QString& folder) const;

private:
    struct Tile {
        QToolButton* button;
        QComboBox* kind;  ///< null: it isn't a scan
        QString path;
    };
    void Add(const File& file, bool isScan, class TileArea& area);
    void Check(const Tile& scan);
    void Import();

    QList<Tile> m_tiles;
};

/// Asks about the scans, pictures and documents below `folder`, and copies the chosen ones to `target`.
Status ChooseScans(const QString& folder, const QString& target, QWidget* parent);
