#pragma once

#include <QListWidget>

#include "VexelCAD/gui/params/ElementBinding.h"

class QLabel;

/// Rows of a parameter object, of which one is selected. They can carry buttons that hide and remove them.
class TToolList : public QWidget, public ToolElement {
public:
    TToolList(QObject* params, const TToolMethods& methods, QWidget* parent);

private:
    void OnParameterAllChanged();
    void OnParameterChanged();
    QWidget* RowWidget(int row, const QString& label, bool shown);

    QLabel* m_caption;
    QListWidget* m_rows;
};
