#pragma once

#include <QString>
#include <QStringList>

/// Text fields that are reached by the name they carry in the patient lists. `Record` lists them as
/// `static constexpr std::pair<const char*, QString Record::*> keys[]`.
template <class Record>
class KeyedRecord {
public:
    /// Empty for an unknown key.
    QString returnValue(const QString& key) const {
        const QString Record::*field = Find(key);
        return field ? static_cast<const Record*>(this)->*field : QString();
    }
    /// An unknown key changes nothing.
    void setValue(const QString& key, const QString& value) {
        if (QString Record::*field = Find(key)) static_cast<Record*>(this)->*field = value;
    }

private:
    static QString Record::*Find(const QString& key) {
        for (const auto& [name, field] : Record::keys)
            if (key == QLatin1String(name)) return field;
        return nullptr;
    }
};
