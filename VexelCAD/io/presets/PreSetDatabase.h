#pragma once

#include <QFileInfo>
#include <map>
#include <memory>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerialize.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/ml/city_hash.h"

/// Sets of parameters that the user keeps by name, in a file of their own. A `Record` has a `GetName`, which no two
/// share, and lists its members in `Fields` under the names that the file knows: texts, numbers and flags. A record
/// read from a file that lacks some of them has its defaults there.
template <class Record>
class PreSetDatabase : private xSerialize {
public:
    using Id = unsigned long long;

    /// `name`: of the file, and of its element unless that is given.
    PreSetDatabase(QString folder, const QString& name, const QString& element = {})
        : m_folder(std::move(folder)), m_name(name), m_element(element.isEmpty() ? name : element) {}

    /// False without a file; then nothing changes. A damaged one is kept beside that which is saved next.
    bool Load() {
        auto project = std::make_unique<xLoadProject>(m_folder, m_name, TMode::CAD_UNKNOWN);
        project->SetExtension("db");
        const bool loaded = xSerialize::Load(project);
        m_isDamaged = !loaded && QFileInfo::exists(Path());
        return loaded;
    }
    bool Save() {
        if (m_isDamaged) {
            const QString kept = Path() + ".damaged";
            QFile::remove(kept);
            if (!QFile::rename(Path(), kept)) return false;
            m_isDamaged = false;
        }
        auto project = std::make_unique<xSaveProject>(m_folder, m_name, TMode::CAD_UNKNOWN, false);
        project->SetExtension("db");
        return xSerialize::Save(project, m_element);
    }

    static Id GetId(const QString& name) { return ml::city_hash64(name.toUtf8().toStdString()); }
    /// Null when there is none.
    const Record* Find(Id id) const {
        const auto found = m_entries.find(id);
        return found == m_entries.end() ? nullptr : &found->second.record;
    }
    bool Exists(const QString& name) const { return Find(GetId(name)); }
    /// By their names.
    std::vector<Id> GetIds() const {
        std::map<QString, Id> names;
        for (const auto& [id, entry] : m_entries) names[entry.record.GetName()] = id;
        std::vector<Id> ids;
        for (const auto& [name, id] : names) ids.push_back(id);
        return ids;
    }

    /// False when the name is taken.
    bool Add(const Record& record) {
        const QString now = xSerializeLibrary::GetTimeStamp();
        return m_entries.try_emplace(GetId(record.GetName()), Entry{record, now, now}).second;
    }
    /// Puts the record in the place of another one, whose name may change. False when the new name is taken.
    bool Update(Id id, const Record& record) {
        const Id next = GetId(record.GetName());
        if (next != id && m_entries.count(next)) return false;
        const auto old = m_entries.find(id);
        const QString now = xSerializeLibrary::GetTimeStamp(),
                      created = old == m_entries.end() ? now : old->second.created;
        m_entries.erase(id);
        m_entries[next] = {record, created, now};
        return true;
    }
    void Remove(Id id) { m_entries.erase(id); }

private:
    struct Entry {
        Record record;
        QString created, modified;
    };

    /// Calls visit(name, value of an entry) for each column of the file.
    static void VisitColumns(auto&& visit) {
        Record::Fields([&](const char* name, auto member) {
            visit(
                name, [member](auto& entry) -> auto& { return entry.record.*member; });
        });
        visit(
            "DateCreated", [](auto& entry) -> auto& { return entry.created; });
        visit(
            "DateModified", [](auto& entry) -> auto& { return entry.modified; });
    }

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject*) override {
        if (m_entries.empty()) return parent;
        VisitColumns([&](const char* name, auto&& value) {
            QDomElement column = xSerializeLibrary::AppendParentNode(document, parent, QString(name) + "Map",
                                                                     static_cast<int>(m_entries.size()));
            for (const auto& [id, entry] : m_entries)
                Write(document, column, name, value(entry)).setAttribute("Key", QString::number(id));
        });
        return parent;
    }
    static QDomElement Write(QDomDocument& document, QDomElement& column, const char* name, const auto& value) {
        if constexpr (requires { value.toUtf8(); })
            return xSerializeLibrary::WriteValue(document, column, name, value);
        else
            return xSerializeLibrary::WriteArray(document, column, name, &value, 1);
    }

    bool ReadOnElement(QDomElement& element, xLoadProject* project) override {
        bool known = false, sound = true;
        VisitColumns([&](const char* name, auto&& value) {
            if (element.tagName() != QString(name) + "Map") return;
            known = true;
            for (QDomElement cell = element.firstChildElement(name); !cell.isNull();
                 cell = cell.nextSiblingElement(name)) {
                bool numbered = false;
                const Id id = cell.attribute("Key").toULongLong(&numbered);
                sound = sound && numbered;
                if (!sound) return;
                auto& target = value(m_entries[id]);
                if constexpr (requires { target.toUtf8(); })
                    xSerializeLibrary::ReadValue(cell, target);
                else
                    xSerializeLibrary::ReadArray(cell, &target);
            }
        });
        return known ? sound : ReadData(element, project, false);
    }

    QString Path() const { return m_folder + '/' + m_name + ".dbpr"; }

    QString m_folder, m_name, m_element;
    bool m_isDamaged = false;
    std::map<Id, Entry> m_entries;
};
