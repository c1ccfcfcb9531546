#pragma once

#include <QPointer>
#include <QWidget>

#include "VexelView/items/TSurface.h"

class QLabel;
class T3DObjectPropertiesWidget;
class TMainForm;

/// A surface of the plan as a tile: its name, a picture, and the buttons to show and change it.
class T3DObjectWidget : public QWidget {
    Q_OBJECT

public:
    T3DObjectWidget(TMainForm& form, TSurface& object, QWidget* parent = nullptr);

    TSurface* Object() const { return m_object; }
    void setSelected(bool selected);
    /// For lists that only choose.
    void hidePropertiesWidget();
    /// Shows the object as it is now.
    void updatePreview();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    void clicked();

private:
    QPointer<TSurface> m_object;
    QLabel *label_name, *label_image;
    T3DObjectPropertiesWidget* m_buttons;
    std::tuple<const ItemMesh*, QRgb, QSize> m_drawn;  // what the picture shows
};
