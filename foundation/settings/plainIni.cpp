/*
 * Reads and writes the [General] part of INI files as plain texts, without QSettings. Read decodes
 * the bytes, picks the lines with a key and undoes quotes, escapes and the doubled @ sign; Write
 * applies the same rules in reverse. The two directions have to change together, or texts won't
 * survive the round trip.
 */
#include "foundation/settings/plainIni.h"

#include <QFile>
#include <QSaveFile>
#include <QTextCodec>

namespace {

// Bytes that aren't valid UTF-8, or that end within a character, are all taken as Latin-1, where
// each byte is a character.
QString Decoded(const QByteArray& bytes) {
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    return state.invalidChars == 0 && state.remainingChars == 0 ? text : QString::fromLatin1(bytes);
}

bool IsHexDigit(QChar c) {
    return c.unicode() < 128 && isxdigit(c.toLatin1());
}

/// Quotes vanish, and escapes give way to what they stand for.
QString Unescaped(const QString& text) {
    static const QString letters = "nrt0", meanings = QString("\n\r\t") + QChar(0);
    QString plain;
    for (int i = 0; i < text.size(); ++i) {
        if (text[i] == '"') continue;
        if (text[i] != '\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        const QChar c = text[++i];
        if (c == 'x') {
            int end = i + 1;
            while (end < text.size() && end < i + 5 && IsHexDigit(text[end])) ++end;
            // At most four digits are taken, so the number fits a QChar. Without a digit the
            // result is the null character.
            plain += QChar(text.mid(i + 1, end - i - 1).toUShort(nullptr, 16));
            i = end - 1;
        } else {
            const int letter = letters.indexOf(c);
            plain += letter < 0 ? c : meanings[letter];
        }
    }
    return plain;
}

// A hex digit right after a numeric escape is escaped too, or Unescaped would count it as part of
// the number: "éa" becomes \xe9\x61, as \xe9a would be read as one character.
QString Escaped(const QString& text) {
    QString escaped;
    bool afterNumber = false;
    for (const QChar c : text) {
        const bool isNumber = c < ' ' || c > '~' || (afterNumber && IsHexDigit(c));
        if (isNumber)
            escaped += "\\x" + QString::number(c.unicode(), 16);
        else
            escaped += (c == '"' || c == '\\' ? "\\" : "") + QString(c);
        afterNumber = isNumber;
    }
    return escaped;
}

}  // namespace

QMap<QString, QString> plainIni::Read(const QString& path) {
    // Whatever lies beyond the first 1 MiB is ignored.
    constexpr qint64 longest = 1 << 20;
    QFile file(path);
    QMap<QString, QString> values;
    if (!file.open(QIODevice::ReadOnly)) return values;
    bool isGeneral = true;
    for (const QString& line : Decoded(file.read(longest)).split('\n')) {
        const QString text = line.trimmed();
        if (text.startsWith('[')) isGeneral = text.compare("[General]", Qt::CaseInsensitive) == 0;
        const int equals = text.indexOf('=');
        // Requires at least one character before the equals sign, which also skips section headers
        // without one and empty lines.
        if (!isGeneral || equals < 1 || text.startsWith(';')) continue;
        QString value = Unescaped(text.mid(equals + 1).trimmed());
        // A text that begins with @ is stored with two, so "@@a" gives "@a". This has to be tested
        // before the mark of an object.
        if (value.startsWith("@@"))
            value.remove(0, 1);
        else if (value.startsWith('@') && value.endsWith(')'))
            continue;  // an object
        // When a key occurs twice, the later line wins.
        values[text.left(equals).trimmed()] = value;
    }
    return values;
}

Status plainIni::Write(const QString& path, const QMap<QString, QString>& values) {
    QByteArray text = "[General]\n";
    // The quotes keep spaces at both ends of a value, because Read trims before it removes them.
    for (auto value = values.begin(); value != values.end(); ++value)
        text += (value.key() + "=\"" + (value->startsWith('@') ? "@" : "") + Escaped(*value) + "\"\n").toLatin1();
    // The text goes to a temporary file that takes the place of the old one at commit, so a
    // failure before that leaves the old file as it was.
    QSaveFile file(path);
    // Access is limited to the owner before the first byte is written.
    if (file.open(QIODevice::WriteOnly) && file.setPermissions(QFile::ReadOwner | QFile::WriteOwner) &&
        file.write(text) == text.size() && file.commit())
        return {};
    return Fail(Failure::Kind::Io, ("The file " + path + " can't be written: " + file.errorString()).toStdString());
}
