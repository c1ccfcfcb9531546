/*
 * Finds the drawing or font code of an icon by name in a table that is read from a text file on
 * first use. Load hands each line to Parse, which can copy an entry read earlier, so a name must
 * stand above the lines that refer to it. FindIcon then shortens the requested name step by step
 * until an entry matches.
 */
#include "foundation/widgets/IconTable.h"

#include <QCoreApplication>
#include <QDebug>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

namespace {

using Table = QHash<QString, IconEntry>;

/// A line is a name and one of: a code of the icon font, a drawing "<...>" with its size before it
/// unless that is 32x32, or another name, with "mirror" or "flip" before it for its mirror images.
bool Parse(const QString& text, const Table& table, IconEntry& entry) {
    static const QRegularExpression drawing(R"(^(?:(\d+)x(\d+)\s+)?(<.*)$)");
    if (const auto match = drawing.match(text); match.hasMatch()) {
        if (!match.captured(1).isEmpty()) entry.size = {match.captured(1).toInt(), match.captured(2).toInt()};
        entry.drawing = match.captured(3).toUtf8();
        return true;
    }
    const QStringList words = text.split(' ', Qt::SkipEmptyParts);
    bool isCode = false;
    entry.glyph = words.value(0).toUInt(&isCode, 16);
    // Ordinary words can be valid hex too: "add" reads as 0xADD. Only codes above 0xE000 count;
    // the rest are looked up as names.
    if (isCode && entry.glyph > 0xE000) return true;
    const auto other = table.find(words.value(words.size() - 1));
    if (other == table.end()) return false;
    entry = *other;
    // Toggled rather than set, so the mirror image of a mirrored entry is the original again.
    entry.mirrored ^= words[0] == "mirror";
    entry.flipped ^= words[0] == "flip";
    return true;
}

Table Load() {
    Table table;
    QFile file(QCoreApplication::applicationDirPath() + "/../Resources/icons.txt");
    if (!file.open(QIODevice::ReadOnly)) qWarning() << "Icon table not found:" << file.fileName();
    while (!file.atEnd()) {
        const QString line = QString::fromUtf8(file.readLine()).simplified();
        const int gap = line.indexOf(' ');
        if (gap < 0 || line.startsWith('#')) continue;
        IconEntry entry;
        if (Parse(line.mid(gap + 1), table, entry))
            table.insert(line.left(gap), entry);
        else
            qWarning() << "Icon table, line not understood:" << line;
    }
    return table;
}

}  // namespace

const IconEntry* FindIcon(const QString& nameOrPath) {
    // The table never changes after loading, so the returned pointers stay valid.
    static const Table table = Load();
    static const QRegularExpression ending("(_\\d+|_aa?|_b|_d|_e|_h|_dis|_invert|(?<=\\d)b|-?up|-?down)$",
                                           QRegularExpression::CaseInsensitiveOption);
    QString name = QFileInfo(nameOrPath).fileName();
    name.remove(QRegularExpression("\\.(png|svg|ico)$"));
    while (!name.isEmpty()) {
        if (const auto found = table.find(name); found != table.end()) return &*found;
        // One ending goes per round, and the longer name is tried first: "save_32_dis", then
        // "save_32", then "save".
        const QString shorter = QString(name).remove(ending);
        if (shorter == name) break;
        name = shorter;
    }
    return nullptr;
}
