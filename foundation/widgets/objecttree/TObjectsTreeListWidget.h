#pragma once

#include <QFrame>

class QLineEdit;
class QToolButton;
class ObjectTree;

/// The object tree in its panel, at the upper right of the view that is its parent. It is as high as its rows need, up
/// to half of the view, and folds into its title: until the user says otherwise, where it would cover what the view
/// shows. Without objects it isn't there. Beside the title an object is searched by its name, and the rows are sorted.
class TObjectsTreeListWidget : public QFrame {
    Q_OBJECT

public:
    /// `right`: what it leaves free at the view's side.
    TObjectsTreeListWidget(QWidget* parent, ObjectTree* tree, int right = 0);

    ObjectTree* Tree() const { return m_tree; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void UpdateHeight();
    void ShowOptions();

    QToolButton* m_title;
    QLineEdit* m_search;
    QToolButton* m_options;
    ObjectTree* m_tree;
    const int m_right;
    bool m_chosen = false;  ///< the user has folded or opened it
};
