#pragma once

#include <QWidget>
#include <string>

#include "VexelView/items/ItemMesh.h"
#include "VexelView/scene/ObjectTypes.h"

class QLabel;
class QToolButton;

/// One part of the selected implant: what it is, its picture, and buttons to change, delete, hide and lock it.
class TImplantWizardBaseObjectWidget : public QWidget {
    Q_OBJECT

public:
    TImplantWizardBaseObjectWidget(const QString& title, TObjectType type, QWidget* parent = nullptr);

    TObjectType Type() const { return m_type; }
    /// Only implants can be locked.
    void hideLockButton();
    void hideDeleteButton();
    struct Shown {
        QString Text;
        QColor Colour;
        ItemMeshPtr Mesh;  ///< null: no picture
        bool Visible = true, Locked = false;
    };
    void update(const Shown& part);
    /// There is no such part. `canChoose`: but the user can add one.
    void clear(bool canChoose);

signals:
    void changeClicked();
    void deleteClicked(TObjectType type);
    void visibilityClicked(TObjectType type, bool visible);
    void lockClicked(TObjectType type, bool locked);

private:
    const TObjectType m_type;
    QToolButton *changeBtn, *deleteBtn, *visibilityBtn, *lockBtn;
    QLabel *objectName, *label_object_preview;
    ItemMeshPtr m_pictured;
};
