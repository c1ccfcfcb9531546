#pragma once

#include <QHash>
#include <vector>

#include "VexelOpen/study/DatabaseChange.h"

/// One list in memory, found by its ids without walking it.
class DatabaseList {
public:
    explicit DatabaseList(DatabaseListId id) : m_id(id) {}

    /// Names of the attributes that tell rows apart, the widest group first.
    static const std::vector<QString>& Ids(DatabaseListId list);

    void clear();
    bool isEmpty() const { return m_groups.isEmpty(); }
    /// Also takes rows whose ids are there already; the first one is then the one that is found.
    void Append(DatabaseRow row);
    /// Applies an edit; the same edit twice gives the same list.
    void Apply(const DatabaseChange::Edit& edit);

    /// The first row with these ids, or null.
    const DatabaseRow* Find(const std::vector<QString>& ids) const;
    /// Calls `visit(row)` for every row, or for those whose first id is `group` unless that is "*".
    template <class Visit>
    void ForEach(const QString& group, Visit visit) const {
        if (group == "*") {
            for (const DatabaseRow& row : m_rows)
                if (!row.isEmpty()) visit(row);
            return;
        }
        const auto found = m_groups.find(group);
        if (found == m_groups.end()) return;
        for (const std::size_t row : *found) visit(m_rows[row]);
    }

private:
    QString Key(const DatabaseRow& row) const;
    void Remove(const DatabaseRow& ids);

    DatabaseListId m_id;
    std::vector<DatabaseRow> m_rows;  ///< empty ones were removed
    QHash<QString, std::size_t> m_keys;
    QHash<QString, std::vector<std::size_t>> m_groups;  ///< by the first id
};
