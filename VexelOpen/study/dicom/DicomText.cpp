/*
 * Decodes the text values of a header to QString by the character sets that the file names. Decode
 * returns plain ASCII at once; the first other text makes ChooseConverter settle on a Qt codec or
 * DCMTK's converter, which then serves all later calls. If neither is found or the conversion
 * fails, the bytes are tried as UTF-8 and then taken as Latin-1.
 */
#include "VexelOpen/study/dicom/DicomText.h"

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dcspchrs.h>
#include <dcmtk/oflog/oflog.h>

#include <QTextCodec>
#include <algorithm>

namespace {

bool IsPlain(const QByteArray& bytes) {
    // The escape character counts as not plain, so texts that switch sets reach a converter.
    return std::all_of(bytes.begin(), bytes.end(), [](char c) { return c >= ' ' && c < 127; });
}

/// For files that name no set, or one that nobody knows.
QString Guess(const QByteArray& bytes) {
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    // Latin-1 has a character for every byte, so this last resort can't fail.
    return state.invalidChars == 0 && state.remainingChars == 0 ? text : QString::fromLatin1(bytes);
}

/// Japanese, where half-width katakana may stand as single bytes that the codec doesn't take.
QString DecodeJapanese(const QTextCodec& codec, const QByteArray& bytes) {
    const auto isKatakana = [](char c) {
        return static_cast<std::uint8_t>(c) > 0xA0 && static_cast<std::uint8_t>(c) < 0xE0;
    };
    QString text;
    for (auto start = bytes.begin(); start != bytes.end();) {
        const auto end = std::find_if(start, bytes.end(), isKatakana);
        text += codec.toUnicode(start, static_cast<int>(end - start));
        start = end;
        // Both ranges run in the same order: 0xB1 becomes 0xFF61 + 0x10 = 0xFF71.
        for (; start != bytes.end() && isKatakana(*start); ++start)
            text += QChar(0xFF61 + static_cast<std::uint8_t>(*start) - 0xA1);
    }
    return text;
}

}  // namespace

DicomText::DicomText(const QByteArray& characterSets) : m_sets(characterSets.toUpper()) {}
DicomText::~DicomText() = default;

void SilenceDicomLibrary() {
    // A static is initialised once, even with several threads, so later calls cost nothing.
    static const bool once = (OFLog::configure(OFLogger::OFF_LOG_LEVEL), true);
    (void)once;
}

void DicomText::ChooseConverter() {
    // Set before the attempt, so that a set nobody knows isn't looked up for each text.
    m_chosen = true;
    // The library's converter lacks the Japanese sets that switch within a text.
    for (const QByteArray& set : m_sets.split('\\'))
        if (const QByteArray name = set.trimmed();
            name.endsWith("IR 13") || name.endsWith("IR 87") || name.endsWith("IR 159")) {
            m_codec = QTextCodec::codecForName("ISO-2022-JP");
            m_isJapanese = true;
            return;
        }
    SilenceDicomLibrary();
    m_converter = std::make_unique<DcmSpecificCharacterSet>();
    if (m_converter->selectCharacterSet(m_sets.constData(), "ISO_IR 192").good()) return;
    // Decode takes a null converter as a sign to guess, unless the codec below is found.
    m_converter.reset();
    m_codec = QTextCodec::codecForName(m_sets);
}

QString DicomText::Decode(const QByteArray& bytes) {
    if (IsPlain(bytes)) return QString::fromLatin1(bytes);
    if (!m_chosen && !m_sets.isEmpty()) ChooseConverter();
    if (m_codec) return m_isJapanese ? DecodeJapanese(*m_codec, bytes) : m_codec->toUnicode(bytes);
    OFString utf8;
    const auto length = static_cast<size_t>(bytes.size());
    if (!m_converter || m_converter->convertString(bytes.constData(), length, utf8, "\\^=").bad()) return Guess(bytes);
    return QString::fromUtf8(utf8.c_str(), static_cast<int>(utf8.length()));
}
