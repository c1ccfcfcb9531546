/*
 * Turns a patient's names, numbers and day of birth into one regular expression and puts X where
 * it matches. The constructor collects the words, leaves out those too short to mean him, and
 * joins the rest, longest first. Both forms of Without share that expression: text gets a single X
 * for each match, other bytes get as many as the match is long.
 */
#include "VexelOpen/study/anonymous/Identity.h"

#include <QDate>
#include <QTextCodec>

#include "foundation/study/TStudy.h"

namespace {

/// Short words stand for a name only where they stand alone: "An" isn't in "Mandible".
QString Pattern(const QString& word) {
    const QString exact = QRegularExpression::escape(word);
    constexpr ushort firstWithoutSpaces = 0x2E80;  // writings in which names follow other words directly
    // Words that begin with a digit need borders at any length: the birthday 1.2.1970 must not be
    // found inside 11.2.1970.
    if (word.size() >= 4 && !word.front().isDigit()) return exact;
    return word.front().unicode() >= firstWithoutSpaces ? exact : "(?<![\\p{L}\\p{N}])" + exact + "(?![\\p{L}\\p{N}])";
}

bool IsText(const QByteArray& bytes) {
    QTextCodec::ConverterState state;
    QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    // A zero byte is valid UTF-8, so it is looked for separately; remainingChars tells of a
    // character cut off at the end.
    return state.invalidChars == 0 && state.remainingChars == 0 && !bytes.contains('\0');
}

}  // namespace

Identity::Identity(const TStudy& study) {
    QStringList words;
    for (const QString& word : study.patient_name.split(QRegularExpression("[^\\p{L}\\p{M}\\p{N}]+")))
        if (word.size() > 1 || (!word.isEmpty() && word.front().unicode() > 0x2E80)) words << word;
    // Shorter numbers are those of teeth and sizes, too.
    for (const QString& number :
         {study.patient_id_num, study.study_instance_UID, study.study_instance_UID_real, study.study_accession_no})
        if (number.trimmed().size() > 3) words << number.trimmed();
    const QDate birth = QDate::fromString(study.patient_dob, "yyyyMMdd");
    for (const char* form : {"yyyyMMdd", "yyyy-MM-dd", "yyyy/M/d", "yyyy/MM/dd", "dd.MM.yyyy", "d.M.yyyy", "dd/MM/yyyy",
                             "MM/dd/yyyy", "M/d/yyyy"})
        if (birth.isValid()) words << birth.toString(form);
    // The longest first: a name may begin another one.
    std::sort(words.begin(), words.end(), [](const QString& a, const QString& b) { return a.size() > b.size(); });
    QStringList patterns;
    for (const QString& word : words) patterns << Pattern(word);
    // An empty pattern would match between all letters and fill the text with X, while (?!)
    // matches nowhere.
    m_words.setPattern(patterns.isEmpty() ? "(?!)" : patterns.join('|'));
    m_words.setPatternOptions(QRegularExpression::CaseInsensitiveOption |
                              QRegularExpression::UseUnicodePropertiesOption);
}

QString Identity::Without(QString text) const {
    return text.replace(m_words, "X");
}

QByteArray Identity::Without(const QByteArray& bytes) const {
    if (IsText(bytes)) return Without(QString::fromUtf8(bytes)).toUtf8();
    constexpr int header = 256;
    // Latin-1 makes one character of each byte, so positions in the string are those in the data.
    QString start = QLatin1String(bytes.constData(), std::min(header, bytes.size()));  // with its zeros
    for (auto found = m_words.globalMatch(start); found.hasNext();) {
        const auto match = found.next();
        // The length stays the same, so the positions of later matches still hold.
        start.replace(match.capturedStart(), match.capturedLength(), QString(match.capturedLength(), 'X'));
    }
    return start.toLatin1() + bytes.mid(header);
}
