#pragma once

#include <QString>
#include <QStringList>
#include <unordered_set>
#include <vector>

namespace stllib {

class STLLibraryCollection;

/// Finds implants by what people type: "4.0x10", "4 10", "4,2 x 11", "conical 3.5", a maker or an article number. Built
/// once for a collection, it answers each key stroke within a few milliseconds for tens of thousands of implants.
class ImplantSearch {
public:
    explicit ImplantSearch(const STLLibraryCollection& library);

    struct Found {
        std::unordered_set<quint64> implants, models, manufacturers;
    };
    /// A number that is still being typed finds those that begin with it.
    Found find(const QString& text) const;

private:
    struct Entry {
        quint64 implant, model, manufacturer;
        QString diameter, length;  ///< as short as they can be written: "4", "11.5"
        int words;                 ///< position of what else can be looked for
    };
    std::vector<Entry> m_entries;
    std::vector<QString> m_words;  ///< maker and line, shared by the implants of a line
    std::vector<QString> m_codes;  ///< name and article number, one an entry
};

}  // namespace stllib
