#pragma once

#include <QComboBox>

#include "VexelCAD/gui/params/ElementBinding.h"

class QLabel;

/// A choice of a parameter object, under its caption.
class TToolCombobox : public QWidget, public ToolElement {
public:
    TToolCombobox(QObject* params, const TToolMethods& methods, QWidget* parent);

private:
    void OnParameterAllChanged();
    void OnParameterChanged();

    QLabel* m_caption;
    QComboBox* m_items;
};
