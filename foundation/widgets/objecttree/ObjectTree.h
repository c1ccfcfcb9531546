#pragma once

#include <QTreeView>
#include <functional>
#include <map>
#include <optional>

class QStandardItem;
class QStandardItemModel;

/// Objects by kind, each with its colour, how opaque it is, and an eye that shows or hides it. An eye beside a kind
/// does so with all its objects. Several rows can be selected; the key Delete removes what they stand for. Where the
/// objects come from, and what becomes of them, is for those who derive from it.
class ObjectTree : public QTreeView {
    Q_OBJECT

public:
    enum Column { Name, Opacity, Eye };
    enum Role { OpacityValue = Qt::UserRole + 1, Mark, OwnRole };

    /// Of all rows that aren't folded away.
    int VisibleItemsHeight() const;

    /// Folds all but the rows whose text has this in it, and selects one of them: the next one when asked again.
    void FindAndExpandItem(const QString& text);
    void ClearStoredSearchItemText() { m_searched.clear(); }
    /// Until the rows are built anew.
    void SortModel(bool az);
    std::optional<bool> IsSortedAZ() const { return m_sorted; }
    virtual void DeleteSelected() = 0;

signals:
    void HeightChanged();

protected:
    explicit ObjectTree(QWidget* parent);

    /// Takes all rows away and calls `fill`. What the user has folded stays so.
    void Rebuild(const std::function<void()>& fill);
    static QList<QStandardItem*> Line(const QString& text);
    /// While the rows are built: folds those below this one as they were before.
    void Fold(const QStandardItem& item, bool usuallyOpen);
    void Select(const QModelIndex& row);
    /// Calls it with the name, the bar and the eye of each row that stands for one object.
    using Cells = std::function<void(QStandardItem& name, QStandardItem& opacity, QStandardItem& eye)>;
    void ForEachObject(const Cells& update);
    static void SetEye(QStandardItem& eye, bool shown);
    static void SetOpacity(QStandardItem& cell, double opacity);
    /// A small picture at the end of the name.
    static void SetMark(QStandardItem& name, const QString& icon);

    virtual void ToggleVisibility(const QModelIndex& row) = 0;
    virtual void ShowMenu(const QModelIndex& row, QPoint place) = 0;
    // A drag over the bar: one step.
    virtual void BeginFade(const QModelIndex& row) = 0;
    virtual void Fade(double opacity) = 0;
    virtual void EndFade() = 0;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    QStandardItemModel* const m_model;

private:
    int CountOpenRows(const QStandardItem* parent) const;
    /// How many of the objects below a row are shown, and how many there are.
    std::pair<int, int> Update(QStandardItem* parent, const Cells& update);
    double OpacityAt(int x) const;

    std::map<QString, bool> m_open;  ///< before the rows were built anew, by the names down to them
    bool m_fading = false;
    QString m_searched;
    int m_match = 0;
    std::optional<bool> m_sorted;
};
