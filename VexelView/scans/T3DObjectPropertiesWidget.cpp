/*
 * Gives one object of the plan, or one part of an implant, a row of buttons to move it, show or
 * hide it and open its menu. setObject3D chooses what the row stands for, ToggleMove and Toggle
 * write to the plan, and refreshState reads the plan back into the buttons. The buttons keep no
 * state of their own that counts, so refreshState has to follow changes made elsewhere.
 */
#include "VexelView/scans/T3DObjectPropertiesWidget.h"

#include <QBoxLayout>
#include <QSignalBlocker>
#include <QToolButton>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Icons.h"

T3DObjectPropertiesWidget::T3DObjectPropertiesWidget(TMainForm& form, QWidget* parent) : QWidget(parent), m_form(form) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(4);
    m_move = page::IconButton(row, "moveButton", "move", tr("Move in the views, together with others"), true);
    m_eye = page::IconButton(row, "leftButton", "eye", tr("Show or hide"), true);
    m_menu = page::IconButton(row, "rightButton", "TB_65_large", tr("More"), false);
    connect(m_move, &QToolButton::clicked, this, &T3DObjectPropertiesWidget::ToggleMove);
    connect(m_eye, &QToolButton::clicked, this, &T3DObjectPropertiesWidget::Toggle);
    // The menu may delete the object, and this with it.
    connect(m_menu, &QToolButton::clicked, &m_form, [this] {
        // Taken now, as the button may no longer exist when the menu opens.
        const QPoint below = m_menu->mapToGlobal(QPoint(0, m_menu->height()));
        // Captures the form and a QPointer instead of this, so nothing of the row is touched
        // later; if the object has gone, no menu opens.
        m_form.dispatch([&form = m_form, object = QPointer(m_object), below] {
            if (object) form.ShowObjectPopup(object, below);
        });
    });
}

void T3DObjectPropertiesWidget::setObject3D(TObject3D* object, TObjectType part) {
    m_object = object;
    m_part = part;
    // The menu is for the whole object, so rows for other parts of an implant go without it.
    m_menu->setVisible(part == _BASE_OBJECT || part == _IMPLANT_OBJECT);
    // What was made to fit the plan stays in its place.
    const auto* const mesh = dynamic_cast<const TSurface*>(object);
    // The cast gives null for anything but a surface, and the move button is then hidden.
    m_move->setVisible(mesh && mesh->GetType() != _TOOTH_OBJECT && !mesh->isTrackedObject());
    refreshState();
}

static TItem3DCollection& Plan(const TMainForm& form) {
    // Unchecked cast: it holds only while the form's collection really is a TItem3DCollection.
    return static_cast<TItem3DCollection&>(*form.Item3DCollection);
}

void T3DObjectPropertiesWidget::refreshState() {
    m_move->setChecked(Plan(m_form).IsInSelection(m_object));
    m_eye->setChecked(IsShown());
    m_eye->setIcon(ThemedIcon(IsShown() ? "eye" : "eye-off"));
}

bool T3DObjectPropertiesWidget::IsShown() const {
    const auto* const implant = dynamic_cast<const TImplant*>(m_object);
    // A part of an implant has its own visibility; everything else goes by the object as a whole.
    // Without an object the answer is no.
    return implant && m_part != _BASE_OBJECT ? implant->GetPartVisibility(m_part) : m_object && m_object->IsVisible();
}

void T3DObjectPropertiesWidget::ToggleMove(bool moves) {
    auto* const item = dynamic_cast<TItem3D*>(m_object);
    if (!item) return;
    // The selection is that of the plan and can hold several items, which is how this one moves
    // together with others.
    moves ? Plan(m_form).AddToSelection(*item) : Plan(m_form).RemoveFromSelection(*item);
    m_form.OnItemChange(nullptr, false);
}

void T3DObjectPropertiesWidget::Toggle(bool visible) {
    if (!m_object) return;
    // Made before the visibility changes and kept until the method ends, so the step spans the
    // whole change.
    const PlanStep step(*m_object, tr("Show or hide"));
    auto* const implant = dynamic_cast<TImplant*>(m_object);
    if (implant && m_part != _BASE_OBJECT) {
        implant->SetPartVisibility(visible, m_part);
    } else {
        m_object->SetVisible(visible);
    }
    refreshState();
    m_form.SetIsSceneChanged();
}
