#pragma once

#include <QDialog>
#include <QStringList>

#include "VexelView/pages/JawChart.h"

/// Asks for teeth by their places in the jaws.
class TMaxillaMandible : public QDialog {
    Q_OBJECT

public:
    /// In the order in which they were chosen; empty when the user cancelled. Without a curve that tells the jaw both
    /// are shown. `taken` can't be chosen.
    static QStringList getImplantPositionDialog(JawboneType jaw, const QStringList& taken, QWidget* parent);

private:
    TMaxillaMandible(JawboneType jaw, const QStringList& taken, QWidget* parent);
    void accept() override;

    QStringList m_chosen;
};
