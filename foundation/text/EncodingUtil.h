#pragma once

#include <QByteArray>
#include <QString>
#include <initializer_list>
#include <string>

class QTextCodec;

/// Texts whose encoding nobody wrote down.
namespace EncodingUtil {

enum Encoding { Utf8, Cp437, Cp850, Cp852, Cp1250, Cp1251, Cp1252, Cp866, Koi8R, Local8Bit };

/// Null when there is no such codec.
QTextCodec* codecFor(Encoding encoding);

/// Bytes that hold the replacement character don't count as valid.
bool isValidUtf8(const QByteArray& bytes);
int replacementCount(const QString& text);
bool roundTripEqual(QTextCodec* codec, const QByteArray& bytes, const QString& text);

QString decode(const QByteArray& bytes, Encoding encoding);
QByteArray encode(const QString& text, Encoding encoding);

/// UTF-8 if the bytes are that, else the candidate that damages the text least.
QString decodeAuto(const QByteArray& bytes, std::initializer_list<Encoding> candidates);
QString DecodeUtf8OrLatin1(const std::string& bytes);

}  // namespace EncodingUtil
