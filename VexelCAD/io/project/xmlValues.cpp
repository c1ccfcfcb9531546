/*
 * Turns numbers, texts and id maps into XML elements and back, and supplies the helpers that
 * geometry and block elements are built on. Numbers pass through WriteBytes as the Base64 of their
 * memory and return through ReadBytes and CopyBytes, which stops at the end of the target. Texts
 * are stored as they are or, by WriteValue, as the Base64 of their UTF-8 bytes. The version and
 * time of the root element are set here too.
 */
#include <QDateTime>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

namespace xSerializeLibrary {
namespace {

QDomElement AppendText(QDomDocument& document, QDomElement& parent, const QString& name, const QString& text) {
    QDomElement element = detail::Append(document, parent, name);
    element.appendChild(document.createTextNode(text));
    return element;
}

}  // namespace

namespace detail {

// A QDomElement is a handle to a shared node, so attributes and children that callers add to the
// returned copy end up in the document.
QDomElement Append(QDomDocument& document, QDomElement& parent, const QString& name) {
    QDomElement element = document.createElement(name);
    parent.appendChild(element);
    return element;
}

QDomElement WriteBytes(QDomDocument& document, QDomElement& parent, const QString& name, const void* values, int count,
                       std::size_t width) {
    // fromRawData doesn't copy, so `values` must stay alive until the Base64 text is made. On a
    // little-endian machine, the int 5 becomes "BQAAAA==". Size holds the number of values, not of
    // bytes.
    const auto bytes = QByteArray::fromRawData(static_cast<const char*>(values), count * static_cast<int>(width));
    QDomElement element = AppendText(document, parent, name, QString::fromLatin1(bytes.toBase64()));
    element.setAttribute("Size", count);
    return element;
}

// A null element has no text and gives no bytes. Characters outside the Base64 alphabet are
// skipped, so line breaks in the text do no harm.
QByteArray ReadBytes(const QDomElement& element) {
    return QByteArray::fromBase64(element.text().toLatin1());
}

void CopyBytes(const QByteArray& bytes, void* target, std::size_t size) {
    // The shorter side decides: for a target of 12 bytes, 16 bytes are cut to 12, and 4 fill only
    // the first 4. The test for 0 keeps memcpy away from the null pointer that an empty vector may
    // give.
    if (const std::size_t count = std::min(size, static_cast<std::size_t>(bytes.size())); count > 0)
        std::memcpy(target, bytes.constData(), count);
}

}  // namespace detail

bool ReadData(const QDomElement& element, const std::function<bool(QDomElement&)>& handler) {
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (!handler(child)) return false;
    }
    return true;
}

// Has to run before the root is appended, since an XML declaration must stand at the very start.
void CreateProcessingInstruction(QDomDocument& document) {
    document.appendChild(document.createProcessingInstruction("xml", "version=\"1.0\" encoding=\"utf-8\""));
}

void SetVersion(QDomElement& root) {
    root.setAttribute("Version", "4.1.0");
}
void SetTimestamp(QDomElement& root) {
    root.setAttribute("Timestamp", GetTimeStamp());
}
void SetStandard(QDomElement& root) {
    root.setAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    root.setAttribute("xmlns:xsd", "http://www.w3.org/2001/XMLSchema");
}

QString GetTimeStamp() {
    return QDateTime::currentDateTime().toString("yyyy-MM-ddTHH:mm:ss");
}

bool ReadVersion(const QDomElement& root, xLoadProject* project) {
    // Plain XML has no project to take the version, so this says false there even if the attribute
    // is present.
    if (!project || !root.hasAttribute("Version")) return false;
    project->ParseVersion(root.attribute("Version"));
    return true;
}

QDomElement AppendParentNode(QDomDocument& document, QDomElement& parent, const QString& name, int count) {
    QDomElement element = detail::Append(document, parent, name);
    element.setAttribute("Count", count);
    return element;
}

QDomElement WriteString(QDomDocument& document, QDomElement& parent, const QString& name, const QString& text) {
    return AppendText(document, parent, name, text);
}

bool ReadString(const QDomElement& element, QString& text) {
    text = element.text();
    return true;
}

QDomElement WriteValue(QDomDocument& document, QDomElement& parent, const QString& name, const QString& text) {
    return AppendText(document, parent, name, QString::fromLatin1(text.toUtf8().toBase64()));
}

bool ReadValue(const QDomElement& element, QString& text) {
    // Up to the first zero, as texts end.
    const QByteArray bytes = detail::ReadBytes(element);
    // The data of a QByteArray end in a zero, so the text stops there at the latest.
    text = bytes.isNull() ? QString() : QString::fromUtf8(bytes.constData());
    return true;
}

bool ReadValue(const QDomElement& element, std::optional<QString>& text) {
    // emplace puts an empty text in place first, so afterwards the optional holds a value even if
    // the element was empty.
    return ReadValue(element, text.emplace());
}

void WriteIds(QDomDocument& document, QDomElement& parent, const QString& name, const QMap<int, int>& ids) {
    if (ids.isEmpty()) return;
    // For the name "Node" and the map {3: 7}, this makes "Nodes" with a Count of 1, and below it
    // one "Node" with Key 3 and the value 7 as Base64.
    QDomElement all = AppendParentNode(document, parent, name + "s", ids.size());
    for (auto id = ids.begin(); id != ids.end(); ++id)
        WriteArray(document, all, name, &id.value(), 1).setAttribute("Key", id.key());
}

bool ReadIds(const QDomElement& element, QMap<int, int>& ids) {
    // Takes off the "s" that WriteIds added: "Nodes" looks for children called "Node" and passes
    // over others.
    const QString name = element.tagName().chopped(1);
    for (QDomElement entry = element.firstChildElement(name); !entry.isNull(); entry = entry.nextSiblingElement(name)) {
        int value = -1;
        ReadArray(entry, &value);
        // The map isn't cleared first: entries with other keys stay, and a repeated key takes the
        // last value. An entry without data is stored as -1.
        ids[entry.attribute("Key").toInt()] = value;
    }
    return true;
}

bool ReadId(const QDomElement& element, QMap<int, int>& ids) {
    bool isNumber = false;
    const int key = element.attribute("Key").toInt(&isNumber);
    // A missing or unreadable key is refused before the map is touched.
    if (!isNumber) return false;
    int value = -1;
    ReadArray(element, &value);
    ids[key] = value;
    return true;
}

}  // namespace xSerializeLibrary
