#pragma once

#include <QPointer>
#include <QScrollArea>

#include "VexelCAD/gui/edit/TModelEditWidgetParams.h"

/// The editing tools for one object of the document, as a panel for any window. Its tools end with it.
class TModelEditPanel : public QScrollArea {
    Q_OBJECT
public:
    TModelEditPanel(xVisualObject* object, TModelEditWidgetParams::Options options, QWidget* parent);

    TModelEditWidgetParams& GetParams() { return m_params; }

protected:
    void showEvent(QShowEvent* event) override;

private:
    void Reveal();

    TModelEditWidgetParams m_params;
    QPointer<QWidget> m_opened;  ///< the section of the open tool
};
