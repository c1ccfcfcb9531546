#pragma once

#include <QCollator>
#include <QListWidgetItem>
#include <climits>
#include <optional>

/// Sorts by falling score, then by the text under Qt::UserRole as people sort it.
class STLListWidgetItem : public QListWidgetItem {
public:
    STLListWidgetItem() : STLListWidgetItem(QString()) {}
    explicit STLListWidgetItem(QString text, int type = Type);

    int GetSortValue() const { return sortValue; }
    void SetSortingValue(int value) { sortValue = value; }

    bool operator<(const QListWidgetItem& other) const override;
    void setData(int role, const QVariant& value) override;

private:
    /// Made once: comparing texts by the rules of a language is slow.
    const QCollatorSortKey& Key() const;

    int sortValue = INT_MIN;
    mutable std::optional<QCollatorSortKey> key;
};
