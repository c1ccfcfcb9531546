/*
 * Turns a list into an XML file and back. `Read` goes through the file as a stream, passes over
 * the declared fields and appends a row for each element inside ROWDATA. `Write` puts out the
 * declarations and then a ROW element for each row that wasn't removed, with the row's pairs as
 * attributes. Neither leaves a half result: a failed read empties the list, and a new file takes
 * the old one's place only at the commit.
 */
#include "VexelOpen/study/database/ListFile.h"

#include <QFile>
#include <QSaveFile>
#include <QSet>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include "VexelOpen/study/database/DatabaseList.h"
#include "VexelOpen/study/database/ListFields.h"
#include "platform/flush.h"

namespace {

/// A row's attributes; names and ids, which repeat, share their memory.
DatabaseRow ReadRow(const QXmlStreamAttributes& attributes, QSet<QString>& known) {
    DatabaseRow row;
    // `insert` returns the string that is in the set already, and Qt strings share their data when
    // copied. Values of 100 characters or more stay out of the set, which would hold them until
    // the whole file is read.
    for (const QXmlStreamAttribute& attribute : attributes)
        row.setKeyValue(*known.insert(attribute.name().toString()), attribute.value().size() < 100
                                                                        ? *known.insert(attribute.value().toString())
                                                                        : attribute.value().toString());
    return row;
}

Failure Damaged(const QString& path, const QString& why) {
    return {Failure::Kind::BadFile, ("The patient list " + path + " is damaged: " + why).toStdString()};
}

}  // namespace

QString ListFile::Name(DatabaseListId list) {
    static const char* names[] = {"xmlStudiesList", "xmlSeriesList", "xmlImagesList", "xmlDoctorsList"};
    return QString(names[static_cast<int>(list)]) + ".xml";
}

Status ListFile::Read(const QString& folder, DatabaseListId id, DatabaseList& list) {
    list.clear();
    QFile file(folder + "/" + Name(id));
    // No file means no rows yet, which isn't a failure.
    if (!file.exists()) return {};
    if (!file.open(QIODevice::ReadOnly))
        return Fail(Failure::Kind::Io, ("The patient list " + file.fileName() + " can't be opened.").toStdString());
    QXmlStreamReader xml(&file);
    QSet<QString> known;
    bool inRows = false, hasRows = false;
    while (!xml.atEnd()) {
        const auto token = xml.readNext();
        // Both the start and the end of ROWDATA come by here, and the start alone switches the
        // rows on. An empty ROWDATA still counts as having been seen, so a list without rows is
        // valid, while a file without that element isn't.
        if (xml.name() == "ROWDATA") {
            inRows = token == QXmlStreamReader::StartElement;
            hasRows = true;
        } else if (inRows && token == QXmlStreamReader::StartElement) {
            list.Append(ReadRow(xml.attributes(), known));
        }
    }
    // A file that breaks off early ends the loop with an error, and the rows read until then are
    // dropped.
    if (!xml.hasError() && hasRows) return {};
    list.clear();
    return tl::unexpected(Damaged(file.fileName(), xml.hasError() ? xml.errorString() : "it has no rows."));
}

Status ListFile::Write(const QString& folder, DatabaseListId id, const DatabaseList& list) {
    QSaveFile file(folder + "/" + Name(id));
    bool ok = file.open(QIODevice::WriteOnly);
    if (ok) {
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
        QXmlStreamWriter xml(&file);
        xml.setAutoFormatting(true);
        xml.setAutoFormattingIndent(1);
        xml.writeStartDocument();
        xml.writeStartElement("DATAPACKET");
        xml.writeAttribute("Version", "2.0");
        WriteFields(xml, id);
        xml.writeStartElement("ROWDATA");
        list.ForEach("*", [&](const DatabaseRow& row) {
            xml.writeEmptyElement("ROW");
            for (const auto& [key, value] : row.pairs()) xml.writeAttribute(key, value);
        });
        // Also closes ROWDATA and DATAPACKET, which are still open.
        xml.writeEndDocument();
        // The order matters: the contents go out, the new file takes the name, and then the
        // folder, which holds that name, is flushed. If only the last step fails, the call reports
        // a failure although the new file is in place.
        ok = !xml.hasError() && file.flush() && file.commit() && platform::Flush(folder.toStdString());
    }
    if (ok) return {};
    return Fail(Failure::Kind::Io,
                ("The patient list " + file.fileName() + " can't be written: " + file.errorString()).toStdString());
}

// Drops what XML can't hold, such as control characters and halves of surrogate pairs, and
// carriage returns as well: "a\r\nb" becomes "a\nb".
QString ListFile::Clean(const QString& text) {
    QString clean;
    clean.reserve(text.size());
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        // Both halves are taken in one step, since the test below turns away each surrogate that
        // comes alone.
        if (c.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate()) {
            clean += c;
            clean += text[++i];
        } else if (c == '\n' || c == '\t' || (c >= ' ' && !c.isSurrogate() && c < QChar(0xFFFE))) {
            clean += c;
        }
    }
    return clean;
}
