/*
 * Keeps rows in a vector and finds them by position through two hashes, one by all ids together
 * and one by the first id. Positions have to stay valid, so a removed row is emptied where it
 * stands and its place isn't used again before `clear`. Edits come in through `Apply`, which
 * removes rows, changes the one it finds or appends a new one.
 */
#include "VexelOpen/study/database/DatabaseList.h"

#include <algorithm>

namespace {

constexpr QChar separator('\n');  // no id holds one

}  // namespace

const std::vector<QString>& DatabaseList::Ids(DatabaseListId list) {
    static const std::vector<QString> ids[] = {
        {"study_instance_UID"},
        {"study_instance_UID", "series_instance_UID"},
        {"study_instance_UID", "series_instance_UID", "image_filename"},
        {"doctor_uuid"},
    };
    return ids[static_cast<std::size_t>(list)];
}

void DatabaseList::clear() {
    m_rows.clear();
    m_keys.clear();
    m_groups.clear();
}

QString DatabaseList::Key(const DatabaseRow& row) const {
    QString key;
    // The separator after each id keeps "ab", "c" apart from "a", "bc": the keys are "ab\nc\n" and
    // "a\nbc\n".
    for (const QString& id : Ids(m_id)) key += row.value(id) + separator;
    return key;
}

// Needs all ids of the list in the order of `Ids`; a part of them makes a key that no row has.
const DatabaseRow* DatabaseList::Find(const std::vector<QString>& ids) const {
    QString key;
    for (const QString& id : ids) key += id + separator;
    const auto found = m_keys.find(key);
    return found == m_keys.end() ? nullptr : &m_rows[*found];
}

void DatabaseList::Append(DatabaseRow row) {
    const std::size_t place = m_rows.size();
    const QString key = Key(row);
    if (!m_keys.contains(key)) m_keys.insert(key, place);
    m_groups[row.value(Ids(m_id).front())].push_back(place);
    m_rows.push_back(std::move(row));
}

void DatabaseList::Apply(const DatabaseChange::Edit& edit) {
    if (edit.remove) return Remove(edit.row);
    const auto found = m_keys.find(Key(edit.row));
    if (found == m_keys.end()) return Append(edit.row);
    // Only the attributes that the edit names are overwritten, the others keep their values.
    for (const auto& [key, value] : edit.row.pairs()) m_rows[*found].setKeyValue(key, value);
}

void DatabaseList::Remove(const DatabaseRow& ids) {
    const auto group = m_groups.find(ids.value(Ids(m_id).front()));
    if (group == m_groups.end()) return;
    const auto matches = [&](std::size_t place) {
        const auto& pairs = ids.pairs();
        return std::all_of(pairs.begin(), pairs.end(),
                           [&](const auto& pair) { return m_rows[place].value(pair.first) == pair.second; });
    };
    auto& places = *group;
    const auto removed = std::stable_partition(places.begin(), places.end(), std::not_fn(matches));
    for (auto place = removed; place != places.end(); ++place) {
        // The key is made from the row's ids, so it has to go before the row is emptied.
        m_keys.remove(Key(m_rows[*place]));
        m_rows[*place] = {};
    }
    places.erase(removed, places.end());
    if (places.empty()) m_groups.erase(group);
}
