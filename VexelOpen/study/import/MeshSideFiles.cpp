/*
 * Gathers the files that have to travel with an OBJ or PLY mesh. Candidates come from lines inside
 * the mesh or its materials, and from pictures that share the mesh's base name. They all pass
 * through one Finder, which looks for each beside the file that named it and keeps those that
 * exist below the root, in order of discovery.
 */
#include "VexelOpen/study/import/MeshSideFiles.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace {

/// What follows the keyword on a line; empty for any other line.
QString ValueOf(const QString& line, const QString& keyword) {
    const QString trimmed = line.trimmed();
    // The keyword must be a whole word: "map_Kd skin.png" yields "skin.png", while "map_Kdx
    // skin.png" yields nothing.
    if (!trimmed.startsWith(keyword, Qt::CaseInsensitive) || trimmed.size() <= keyword.size() ||
        !trimmed[keyword.size()].isSpace())
        return {};
    QString value = trimmed.mid(keyword.size()).trimmed();
    // The size check keeps a lone quote mark from counting as both ends.
    for (const QChar quote : {'"', '\''})
        if (value.size() > 1 && value.startsWith(quote) && value.endsWith(quote)) return value.mid(1, value.size() - 2);
    return value;
}

class Finder {
public:
    // The closing slash keeps a root "/data/a" from also admitting "/data/ab".
    explicit Finder(const QString& root) : m_root(QDir(root).canonicalPath() + "/") {}

    void Add(const QString& name, const QString& beside) {
        if (name.isEmpty()) return;
        const QFileInfo file(QFileInfo(beside).dir(), name);
        // Canonical paths have links and ".." resolved, so the prefix test sees where the file
        // really lies. The list keeps the unresolved path.
        if (!file.isFile() || !file.canonicalFilePath().startsWith(m_root)) return;
        const QString path = QDir::cleanPath(file.absoluteFilePath());
        if (!files.contains(path)) files << path;
    }
    /// Files named on lines that begin with the keyword; the text ends at a line `end`.
    void AddNamed(const QString& text, const QString& keyword, const QString& end = {}) {
        QFile file(text);
        if (!file.open(QIODevice::ReadOnly)) return;
        // A binary body may go on long without a line break, so each read is capped.
        constexpr qint64 longestLine = 4096;
        while (!file.atEnd()) {
            const QString line = QString::fromLocal8Bit(file.readLine(longestLine));
            if (!end.isEmpty() && line.trimmed().compare(end, Qt::CaseInsensitive) == 0) return;
            // An end line means a PLY header, where "comment TextureFile skin.png" is peeled
            // twice: first "comment", then the keyword.
            const bool isComment = !end.isEmpty();
            Add(ValueOf(isComment ? ValueOf(line, "comment") : line, keyword), text);
        }
    }

    QStringList files;

private:
    QString m_root;
};

}  // namespace

QStringList MeshSideFiles(const QString& mesh, const QString& root) {
    const QFileInfo info(mesh);
    const QString suffix = info.suffix().toLower();
    const QString name = info.completeBaseName();
    if (suffix != "obj" && suffix != "ply") return {};
    Finder finder(root);
    if (suffix == "obj") {
        finder.Add(name + ".mtl", mesh);
        finder.AddNamed(mesh, "mtllib");
        // Loops over a copy because AddNamed appends to the list being read.
        for (const QString& material : QStringList(finder.files)) finder.AddNamed(material, "map_Kd");
    } else {
        finder.AddNamed(mesh, "TextureFile", "end_header");
    }
    for (const char* picture : {".jpg", ".jpeg", ".png"}) finder.Add(name + picture, mesh);
    return finder.files;
}
