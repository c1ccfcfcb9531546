#pragma once

#include <QByteArray>
#include <QString>
#include <memory>

class DcmSpecificCharacterSet;
class QTextCodec;

/// The library behind texts and compressed pixels prints a line for each odd file unless it is told not to.
void SilenceDicomLibrary();

/// Decodes the texts of one file by the character sets that its header names.
class DicomText {
public:
    explicit DicomText(const QByteArray& characterSets);
    ~DicomText();

    QString Decode(const QByteArray& bytes);

private:
    void ChooseConverter();

    QByteArray m_sets;
    bool m_chosen = false;  ///< for the first text that needs it
    std::unique_ptr<DcmSpecificCharacterSet> m_converter;
    bool m_isJapanese = false;
    const QTextCodec* m_codec = nullptr;  ///< in place of the converter
};
