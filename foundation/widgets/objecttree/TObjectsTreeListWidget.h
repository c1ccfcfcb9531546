#pragma once

#include <QFrame>
#include <QPointer>

class QLineEdit;
class QToolButton;
class ObjectTree;
class PanelDrag;

/// The object tree in its panel, at the upper right of the view that is its parent until the user drags it elsewhere by
/// its title. It is as high as its rows need, up to half of the view or as far as the user has drawn its lower edge,
/// and folds into its title: until the user says otherwise, where it would cover what the view shows. Without objects
/// it isn't there. Beside the title an object is searched by its name, and the rows are sorted. A button takes it out
/// of that view, so that it lies over all views, and back.
class TObjectsTreeListWidget : public QFrame {
    Q_OBJECT

public:
    /// `area` holds all views. `free`: what it leaves at the view's right side and top.
    TObjectsTreeListWidget(QWidget* view, ObjectTree* tree, QWidget* area = nullptr, QSize free = {0, 0});

    ObjectTree* Tree() const { return m_tree; }
    /// A toolbar at the top of the view, which grows with its buttons: the panel lies below it where both don't fit.
    void KeepClearOf(QWidget* toolbar);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void UpdateHeight();
    /// Draws the lower edge down. The height is kept for other sessions.
    void Stretch(int pixels);
    void ShowOptions();
    /// Over the view or the whole area, as the user last chose.
    void ChooseParent();

    QToolButton* m_title;
    QLineEdit* m_search;
    QToolButton* m_move;
    QToolButton* m_options;
    ObjectTree* m_tree;
    QWidget* m_edge;
    PanelDrag* m_drag;
    QWidget *const m_view, *const m_area;
    const QSize m_free;
    QPointer<QWidget> m_toolbar;
    bool m_chosen = false;  ///< the user has folded or opened it
};
