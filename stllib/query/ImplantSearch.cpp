/*
 * Answers a typed text from lists made once in lower case. The constructor joins each implant with
 * its line and maker; find() splits the text into numbers and words, and an implant must satisfy
 * both. `m_entries` and `m_codes` run in step, while `m_words` has one text a model, to which the
 * entries point by position.
 */
#include "stllib/query/ImplantSearch.h"

#include <QRegularExpression>

#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/query/sizeName.h"

namespace stllib {

namespace {

/// "4.0" and "4,0" are "4"; a dot at the end is still being typed.
QString Shortest(QString number) {
    number.replace(',', '.');
    // Zeros go only behind a dot: "4.20" becomes "4.2", but "10" stays "10".
    if (number.contains('.'))
        while (number.endsWith('0')) number.chop(1);
    if (number.endsWith('.')) number.chop(1);
    return number;
}

struct Query {
    QStringList numbers, words;
};

Query Parse(const QString& text) {
    // A part wholly made of sizes gives numbers: "4.0x10" gives 4 and 10, and "4x" gives 4 while
    // the length is still missing. Else it is a word, even with digits in it, as "m3".
    static const QRegularExpression sizes(
        QStringLiteral(R"(^[øØ⌀]?\d+(?:[.,]\d*)?(?:[x×*/-](?:\d+(?:[.,]\d*)?)?)*(?:mm)?$)"));
    static const QRegularExpression number(QStringLiteral(R"(\d+(?:[.,]\d*)?)"));
    Query query;
    for (const QString& part : text.toLower().split(' ', Qt::SkipEmptyParts)) {
        if (part == "x" || part == "×" || part == "mm") continue;
        if (!sizes.match(part).hasMatch()) {
            query.words.append(part);
            continue;
        }
        for (auto found = number.globalMatch(part); found.hasNext();)
            query.numbers.append(Shortest(found.next().captured()));
    }
    return query;
}

}  // namespace

ImplantSearch::ImplantSearch(const STLLibraryCollection& library) {
    std::unordered_map<quint64, std::pair<int, quint64>> lines;
    for (const STLImplantModel& model : library.implantModels) {
        const auto maker = library.index.manufacturerById.find(model.pId);
        const QString name =
            maker == library.index.manufacturerById.end() ? QString() : library.manufacturers[maker->second].name;
        lines[model.id] = {static_cast<int>(m_words.size()), model.pId};
        m_words.push_back((name + ' ' + model.name).toLower());
    }
    m_entries.reserve(library.implants.size());
    for (const STLImplant& implant : library.implants) {
        const auto line = lines.find(implant.pId);
        // An implant whose model is unknown can't be found. The skip comes before both lists grow,
        // so their positions stay equal.
        if (line == lines.end()) continue;
        const bool isMeasured = implant.diameter > 0 && implant.length > 0;
        const NamedSize named =
            isMeasured ? NamedSize{implant.diameter, implant.length, {}} : parseSizeName(implant.name);
        m_entries.push_back({implant.id, implant.pId, line->second.second, QString::number(named.diameter),
                             QString::number(named.length), line->second.first});
        m_codes.push_back((implant.name + ' ' + implant.sellingCode).toLower());
    }
}

ImplantSearch::Found ImplantSearch::find(const QString& text) const {
    const Query query = Parse(text);
    const QStringList& numbers = query.numbers;
    const auto fits = [&](std::size_t i) {
        const Entry& entry = m_entries[i];
        for (const QString& word : query.words)
            if (!m_words[static_cast<std::size_t>(entry.words)].contains(word) && !m_codes[i].contains(word))
                return false;
        if (numbers.isEmpty()) return true;
        // One number may begin the diameter or the length. From four characters on it may also be
        // part of a name or article number.
        if (numbers.size() == 1)
            return entry.diameter.startsWith(numbers[0]) || entry.length.startsWith(numbers[0]) ||
                   (numbers[0].size() > 3 && m_codes[i].contains(numbers[0]));
        // The first of two is complete, the second may still be typed: "4 1" finds 4 x 10 and 4 x
        // 11.5, but not 4.2 x 10. Three numbers find nothing.
        return numbers.size() == 2 && entry.diameter == numbers[0] && entry.length.startsWith(numbers[1]);
    };
    Found found;
    for (std::size_t i = 0; i < m_entries.size(); ++i) {
        if (!fits(i)) continue;
        found.implants.insert(m_entries[i].implant);
        found.models.insert(m_entries[i].model);
        found.manufacturers.insert(m_entries[i].manufacturer);
    }
    return found;
}

}  // namespace stllib
