#pragma once

#include <QPair>
#include <QString>
#include <QVector>

/// One record of a patient list: attributes by name, in the order in which they were set.
class DatabaseRow {
public:
    /// Empty when the row lacks the attribute.
    QString value(const QString& key) const {
        for (const auto& pair : m_pairs)
            if (pair.first == key) return pair.second;
        return {};
    }
    void setKeyValue(const QString& key, const QString& value) {
        for (auto& pair : m_pairs)
            if (pair.first == key) {
                pair.second = value;
                return;
            }
        m_pairs.append({key, value});
    }
    const QVector<QPair<QString, QString>>& pairs() const { return m_pairs; }
    bool isEmpty() const { return m_pairs.isEmpty(); }

private:
    QVector<QPair<QString, QString>> m_pairs;
};
