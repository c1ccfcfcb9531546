#pragma once

#include <QByteArray>
#include <QRegularExpression>

struct TStudy;

/// The words that tell who a patient is: his name, his numbers and his day of birth, in the ways people write them.
class Identity {
public:
    explicit Identity(const TStudy& study);

    /// The text with an X in place of each such word, so that what named the same thing still does.
    QString Without(QString text) const;
    /// The same for bytes that nobody knows: texts of any length, otherwise the header, whose length stays.
    QByteArray Without(const QByteArray& bytes) const;

private:
    QRegularExpression m_words;
};
