/*
 * Converts between bytes and QString through Qt's codecs and guesses the encoding where it isn't
 * known. Both guessing functions try strict UTF-8 first, since text in another encoding seldom
 * passes that test by chance. After that, decodeAuto rates the given candidates by how much they
 * damage the text, while DecodeUtf8OrLatin1 settles for Latin-1.
 */
#include "foundation/text/EncodingUtil.h"

#include <QDebug>
#include <QTextCodec>
#include <limits>

namespace EncodingUtil {

QTextCodec* codecFor(Encoding encoding) {
    // Indexed by the value of Encoding, so the order must match the enum. Local8Bit has no name
    // here, as it is handled before the lookup.
    static constexpr const char* names[] = {"UTF-8",  "CP437",  "CP850", "CP852", "CP1250",
                                            "CP1251", "CP1252", "CP866", "KOI8-R"};
    if (encoding == Local8Bit) return QTextCodec::codecForLocale();
    // As an unsigned number, a negative value becomes huge and fails the range check like one that
    // is too large.
    const auto index = static_cast<std::size_t>(encoding);
    return index < std::size(names) ? QTextCodec::codecForName(names[index]) : nullptr;
}

bool isValidUtf8(const QByteArray& bytes) {
    // A byte order mark has to survive the way there and back.
    QTextCodec::ConverterState state(QTextCodec::IgnoreHeader);
    const QString text = codecFor(Utf8)->toUnicode(bytes.constData(), bytes.size(), &state);
    // Malformed bytes show up as replacement characters, and encoding again catches anything else
    // that changed.
    return replacementCount(text) == 0 && text.toUtf8() == bytes;
}

int replacementCount(const QString& text) {
    return text.count(QChar::ReplacementCharacter);
}

bool roundTripEqual(QTextCodec* codec, const QByteArray& bytes, const QString& text) {
    return codec && codec->fromUnicode(text) == bytes;
}

QString decode(const QByteArray& bytes, Encoding encoding) {
    if (encoding == Utf8) return QString::fromUtf8(bytes);
    if (encoding == Local8Bit) return QString::fromLocal8Bit(bytes);
    const QTextCodec* codec = codecFor(encoding);
    return codec ? codec->toUnicode(bytes) : QString();
}

QByteArray encode(const QString& text, Encoding encoding) {
    if (encoding == Utf8) return text.toUtf8();
    if (encoding == Local8Bit) return text.toLocal8Bit();
    const QTextCodec* codec = codecFor(encoding);
    return codec ? codec->fromUnicode(text) : QByteArray();
}

QString decodeAuto(const QByteArray& bytes, std::initializer_list<Encoding> candidates) {
    if (isValidUtf8(bytes)) {
        qDebug() << "Detected valid UTF-8";
        return QString::fromUtf8(bytes);
    }
    QString best;
    // Higher than any real count, so the first candidate with a codec is taken whatever its
    // damage.
    int fewest = std::numeric_limits<int>::max();
    bool bestIsExact = false;
    for (const Encoding candidate : candidates) {
        QTextCodec* codec = codecFor(candidate);
        if (!codec) continue;
        const QString text = codec->toUnicode(bytes);
        const int damaged = replacementCount(text);
        const bool exact = roundTripEqual(codec, bytes, text);
        // Fewer replacement characters win. On a tie, a candidate replaces the best one just if it
        // converts back to the same bytes and the best doesn't; otherwise the earlier one stays.
        // With counts of 2, 1 and 1, the second wins unless only the third is exact.
        if (damaged > fewest || (damaged == fewest && (bestIsExact || !exact))) continue;
        best = text;
        // No later candidate could do better than this.
        if (damaged == 0 && exact) break;
        qDebug() << "Selected Codec" << candidate;
        fewest = damaged;
        bestIsExact = exact;
    }
    // Reached with an empty text if no candidate had a codec, for example with an empty list.
    // Empty input has already returned as valid UTF-8.
    return best.isEmpty() ? QString::fromLocal8Bit(bytes) : best;
}

QString DecodeUtf8OrLatin1(const std::string& bytes) {
    if (bytes.empty()) return {};
    const QByteArray array = QByteArray::fromStdString(bytes);
    // Latin-1 has a character for every byte, so this fallback can't fail.
    return isValidUtf8(array) ? QString::fromUtf8(array) : QString::fromLatin1(array.constData(), array.size());
}

}  // namespace EncodingUtil
