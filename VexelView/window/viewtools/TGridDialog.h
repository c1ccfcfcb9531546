#pragma once

#include <QDialog>
#include <functional>

#include "VexelCAD/views/picture/GridLines.h"

class QMenu;

/// How far apart the lines of the grid are, how thick, and in which colour. The views show it at once; OK keeps it for
/// other sessions.
class TGridDialog : public QDialog {
    Q_OBJECT
public:
    explicit TGridDialog(QWidget* parent);

    /// What a view offers about its grid. `middle` is where it looks.
    static void FillMenu(QMenu& menu, const std::function<QVector3D()>& middle);

    void accept() override;
    void reject() override;

private:
    const GridLines::Settings m_before = GridLines::GetSettings();
};
