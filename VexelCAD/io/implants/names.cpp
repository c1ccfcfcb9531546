/*
 * Reads a platform size, a connection type and a descriptor out of the free texts of an implant
 * entry. GetPlatformSize tries its patterns through FirstMatch, while GetAbutmentConnectionType
 * looks for the words of the Tags table, whose order decides between several hits. What can't be
 * told becomes "N/A" or Connection::None.
 */
#include <QDir>
#include <QRegularExpression>

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

// Makers write an implant's platform and connection into its texts, each in their own way.

namespace {

using Connection = xImplantLibraryEntry::TAbutmentConnectionType;

// The order matters: "Internal Conical" is Conical because that row stands before Internal.
constexpr std::pair<Connection, const char*> Tags[] = {
    {Connection::MultiUnit, "Multi-Unit"}, {Connection::Conical, "Conical"},   {Connection::Hex, "Hex"},
    {Connection::Trilobe, "Trilobe"},      {Connection::Internal, "Internal"}, {Connection::External, "External"}};

// The last text that matches wins. Texts are lowered first, so patterns must be in lower case.
QString FirstMatch(const QStringList& texts, const QString& pattern) {
    const QRegularExpression search(pattern);
    for (auto text = texts.rbegin(); text != texts.rend(); ++text)
        if (const auto match = search.match(text->toLower()); match.hasMatch()) return match.captured().remove(' ');
    return {};
}

}  // namespace

QString GetAbutmentConnectionTypeTag(Connection type) {
    for (const auto& [known, tag] : Tags)
        if (known == type) return tag;
    return "N/A";
}

QString xImplantLibraryEntry::GetImplantLibraryEntryDescriptor() const {
    return (QStringList(GetName()) + keywords.mid(std::max(0, keywords.size() - 2))).join(" : ");
}

QString xImplantLibraryEntry::GetPlatformSize(bool shortForm) const {
    static const QString Number = "\\d+(\\.\\d+)?";
    // A pattern goes through the whole list before the next one is tried. "4.1 x 10 mm" becomes
    // "4.1x10", then "4.1mm" in the short form or "4.1x10mm" in the long one. The last pattern
    // wants a decimal point, so a bare "10" is no size.
    for (const QString& pattern :
         {Number + "\\s*x\\s*" + Number + "(\\s*mm)?", Number + "\\s*mm", QString("\\d+\\.\\d+")}) {
        QString size = FirstMatch(displayInformations, pattern).remove("mm");
        if (shortForm) size = size.section('x', 0, 0);
        if (!size.isEmpty()) return size + "mm";
    }
    return "N/A";
}

Connection xImplantLibraryEntry::GetAbutmentConnectionType() const {
    QStringList texts = displayInformations;
    texts.prepend(GetName());
    const auto names = [&](const char* tag) {
        return texts.contains(tag, Qt::CaseInsensitive) || !texts.filter(tag, Qt::CaseInsensitive).isEmpty();
    };
    for (const auto& [type, tag] : Tags) {
        if (!names(tag)) continue;
        // A hexagon is in the implant or on it.
        return type == Connection::Hex ? names("external") ? Connection::External : Connection::Internal : type;
    }
    return Connection::None;
}
