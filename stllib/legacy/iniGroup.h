/*
 * Reads INI files into lists of records and joins two such lists. ReadGroups opens the file and
 * hands `read` one IniGroup per top-level group, which fetches typed values with a fallback for
 * missing keys.
 */
#pragma once

#include <QSettings>
#include <QString>
#include <QVariant>
#include <algorithm>
#include <string>
#include <vector>

namespace stllib {

/// One group of an INI file: one record.
class IniGroup {
public:
    IniGroup(const QSettings& file, const QString& name) : m_file(file), m_name(name) {}

    std::string Name() const { return m_name.toStdString(); }
    QVariant Value(const char* key, const QVariant& fallback = {}) const {
        return m_file.value(m_name + '/' + key, fallback);
    }
    double Number(const char* key, double fallback = 0) const { return Value(key, fallback).toDouble(); }
    bool Flag(const char* key) const { return Value(key, false).toBool(); }
    std::string Text(const char* key, const char* fallback = "") const {
        return Value(key, QString(fallback)).toString().toStdString();
    }

private:
    // Belongs to ReadGroups and ends with it, so `read` must return values and not keep the
    // IniGroup.
    const QSettings& m_file;
    QString m_name;
};

template <class Record, class F>
std::vector<Record> ReadGroups(const QString& path, F&& read) {
    std::vector<Record> records;
    const QSettings file(path, QSettings::IniFormat);
    // A missing file has no groups and gives an empty list.
    for (const QString& name : file.childGroups()) records.push_back(read(IniGroup(file, name)));
    return records;
}

/// The union, sorted by name as bytes; where both have a name, the target's record stays.
template <class Record>
void MergeByName(std::vector<Record>& target, const std::vector<Record>& source, std::string Record::*name) {
    target.insert(target.end(), source.begin(), source.end());
    // Stability matters: the target's records were in front, and unique keeps the first of equals.
    // Target {B} and source {A, B} become A and the target's B.
    std::stable_sort(target.begin(), target.end(), [&](const Record& a, const Record& b) { return a.*name < b.*name; });
    const auto same = [&](const Record& a, const Record& b) { return a.*name == b.*name; };
    target.erase(std::unique(target.begin(), target.end(), same), target.end());
}

}  // namespace stllib
