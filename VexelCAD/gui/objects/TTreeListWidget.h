#pragma once

#include <QTreeView>
#include <optional>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "foundation/dispatch/dispatch.h"

class QStandardItem;
class QStandardItemModel;
class xVisualObject;

/// The document's objects by kind, each with its colour, how opaque it is, and an eye that shows or hides it. An eye
/// beside a kind does so with all its objects. Several workflows have a row each, over their kinds. Several rows can be
/// selected; the key Delete removes their objects. Below them are the measurements. Made while the CAD module is
/// loaded, and gone before it is unloaded.
class TTreeListWidget : public QTreeView,
                        public qv::enable_dispatch_t,
                        private IxObjectsChangeEvent,
                        private IxReconstructionNameChangeEvent {
    Q_OBJECT

public:
    enum Column { Name, Opacity, Eye };
    enum Role { ObjectId = Qt::UserRole + 1, OpacityValue, MeasureId };

    explicit TTreeListWidget(QWidget* parent = nullptr);
    ~TTreeListWidget() override;

    /// Builds the rows anew.
    void LoadObjects();
    /// Brings what the rows show of their objects up to date.
    void UpdateCheckStates();
    /// Of all rows that aren't folded away.
    int VisibleItemsHeight() const;

    /// Folds all but the rows whose text has this in it, and selects one of them: the next one when asked again.
    void FindAndExpandItem(const QString& text);
    void ClearStoredSearchItemText() { m_searched.clear(); }
    /// Until the rows are built anew.
    void SortModel(bool az);
    std::optional<bool> IsSortedAZ() const { return m_sorted; }
    void DeleteSelected();

signals:
    void HeightChanged();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Later(void (TTreeListWidget::*update)());
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override;
    void OnObjectGroupsChange(IxObjectsChangeEvent*) override;
    void OnReconstructionNameChange(IxReconstructionNameChangeEvent*, xReconstructionBase*) override;
    /// How many of the objects below a row are shown, and how many there are.
    std::pair<int, int> UpdateRows(QStandardItem* parent) const;
    int CountOpenRows(const QStandardItem* parent) const;

    /// What a row and those below it stand for.
    std::vector<int> NumbersOf(const QModelIndex& row, Role role) const;
    std::vector<xVisualObject*> ObjectsOf(const QModelIndex& row) const;
    bool ShowMenuOfMeasures(const QModelIndex& row, QPoint place);
    void ToggleVisibility(const QModelIndex& row);
    double OpacityAt(int x) const;
    std::vector<xVisualObject*> SelectedObjects() const;

    QStandardItemModel* m_model;
    bool m_waiting = false;
    int m_dragged = -1;  ///< the object whose opacity follows the mouse
    double m_opacityBefore = 1;
    QString m_searched;
    int m_match = 0;
    std::optional<bool> m_sorted;
};
