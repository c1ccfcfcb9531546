#pragma once

#include <algorithm>
#include <vector>

/// What is selected, in the order of selecting. An entry that is added again moves to the end. Entries aren't owned and
/// may have left the document meanwhile.
template <class T>
class xISelection {
public:
    void Add(T* entry) {
        if (!entry) return;
        Remove(entry);
        m_entries.push_back(entry);
    }
    void Add(const std::vector<T*>& entries) {
        for (T* entry : entries) Add(entry);
    }
    void Remove(T* entry) { std::erase(m_entries, entry); }
    bool Contains(const T* entry) const {
        return std::find(m_entries.begin(), m_entries.end(), entry) != m_entries.end();
    }
    /// Whether both hold the same entries, in whatever order.
    bool HasSameEntries(const xISelection& other) const {
        return m_entries.size() == other.m_entries.size() &&
               std::all_of(m_entries.begin(), m_entries.end(), [&](T* entry) { return other.Contains(entry); });
    }
    const std::vector<T*>& GetEntries() const { return m_entries; }
    bool IsEmpty() const { return m_entries.empty(); }

private:
    std::vector<T*> m_entries;
};

class xReconstructionBase;
class xVisualObject;
using xSelection = xISelection<xVisualObject>;
using xReconstructionsSelection = xISelection<xReconstructionBase>;
