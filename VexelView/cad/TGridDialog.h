#pragma once

#include <QDialog>

#include "VexelCAD/views/picture/GridLines.h"

/// How far apart the lines of the grid are, how thick, and in which colour. The views show it at once; OK keeps it for
/// other sessions.
class TGridDialog : public QDialog {
    Q_OBJECT
public:
    explicit TGridDialog(QWidget* parent);

    /// What the user has kept.
    static void ReadSettings(GridLines::Settings& grid);

    void accept() override;
    void reject() override;

private:
    const GridLines::Settings m_before = GridLines::GetSettings();
};
