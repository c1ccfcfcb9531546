/*
 * Reads a text twice: a streaming pass that builds no tree checks form and depth, and only a text
 * that passes it is made into a document.
 */
#include "VexelCAD/io/ReadXml.h"

#include <QFile>
#include <QXmlDefaultHandler>

QT_WARNING_PUSH
QT_WARNING_DISABLE_DEPRECATED

namespace {

// The limit applies to open elements and, separately, to opening brackets in a text with a DTD.
constexpr int kDeepest = 256;

/// Stops the parser that documents are made with where it would go too deep.
class DepthLimit : public QXmlDefaultHandler {
public:
    explicit DepthLimit(const QXmlInputSource& source) : m_source(source) {}

    bool startElement(const QString&, const QString&, const QString&, const QXmlAttributes&) override {
        // Element 256 inside the others still passes. The next one returns false, which ends the
        // parse and brings errorString() to fatalError().
        return ++m_depth <= kDeepest;
    }
    bool endElement(const QString&, const QString&, const QString&) override {
        --m_depth;
        return true;
    }
    /// Groups in a grammar are nested too, and nobody reports those.
    bool startDTD(const QString&, const QString&, const QString&) override {
        // Counts brackets in the whole text, not just in the grammar, so it may refuse more than
        // necessary.
        return m_source.data().count('(') <= kDeepest;
    }
    bool fatalError(const QXmlParseException& problem) override {
        m_error = QString("%1, line %2").arg(problem.message()).arg(problem.lineNumber());
        return false;
    }
    QString errorString() const override { return "it is nested too deeply"; }
    const QString& Error() const { return m_error; }

private:
    const QXmlInputSource& m_source;
    QString m_error;
    int m_depth = 0;
};

}  // namespace

std::optional<QDomDocument> ReadXml(const QByteArray& text, QString* error) {
    QXmlInputSource source;
    source.setData(text);
    DepthLimit limit(source);
    QXmlSimpleReader reader;
    reader.setContentHandler(&limit);
    reader.setLexicalHandler(&limit);
    reader.setErrorHandler(&limit);
    QDomDocument document;
    if (reader.parse(&source) && document.setContent(text, error)) return document;
    // An error from setContent stays, since the first pass reported none then.
    if (error && !limit.Error().isEmpty()) *error = limit.Error();
    return std::nullopt;
}

std::optional<QDomDocument> ReadXmlFile(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? ReadXml(file.readAll()) : std::nullopt;
}

QT_WARNING_POP
