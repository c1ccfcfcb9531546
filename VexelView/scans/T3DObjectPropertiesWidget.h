#pragma once

#include <QWidget>

#include "VexelView/scene/ObjectTypes.h"

class QToolButton;
class TMainForm;
class TObject3D;

/// The buttons beside an object of the plan: moved by hand together with others, shown or hidden, and its menu.
class T3DObjectPropertiesWidget : public QWidget {
    Q_OBJECT

public:
    explicit T3DObjectPropertiesWidget(TMainForm& form, QWidget* parent = nullptr);

    /// `part` is one of an implant's; _BASE_OBJECT stands for the whole object, which must outlive this.
    void setObject3D(TObject3D* object, TObjectType part = _BASE_OBJECT);
    /// The object may have changed.
    void refreshState();

private:
    bool IsShown() const;
    void Toggle(bool visible);
    void ToggleMove(bool moves);

    TMainForm& m_form;
    TObject3D* m_object = nullptr;
    TObjectType m_part = _BASE_OBJECT;
    QToolButton *m_move, *m_eye, *m_menu;
};
