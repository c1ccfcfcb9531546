/*
 * Finds prefabricated parts in library folders, loads their meshes and manages those the user
 * made. Find goes down one folder level for each entry of Sort::levels, and ReadPart turns a
 * folder at the bottom into one part, into several where there is a choice, or into none when a
 * needed file is lacking. The files come from an XML description or, failing that, are guessed by
 * name. Parts point to the roles inside their Sort, and roles are compared by address, so the Sort
 * must outlive its parts and stay in place.
 */
#include "VexelCAD/catalogues/PartLibrary.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QDomDocument>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <algorithm>

#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/RemoveFolder.h"
#include "VexelCAD/io/meshes/LibraryMesh.h"
#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/folders.h"

namespace parts {

using Use = Role::Use;

// No role has a pattern here, so a folder whose description names no files gives no part. The same
// holds for connectors.
const Sort Occlusors{QT_TRANSLATE_NOOP("QObject", "Occlusor Library"),
                     "occlusor_libraries",
                     {"Manufacturer", "Occlusor Type"},
                     {{"Maxilla", TCADObjectType{128}, Use::Needed},
                      {"Mandible", TCADObjectType{128}, Use::Needed},
                      {"Part", TCADObjectType{128}, Use::All}}};
// The needed roles come first because Add matches its meshes to the roles by position. The last
// entry gives this sort a folder for the user's own parts.
const Sort Connectors{QT_TRANSLATE_NOOP("QObject", "Connector Library"),
                      "connector_libraries",
                      {"Manufacturer", "Connector Type"},
                      {{"Maxilla", TCADObjectType{167}, Use::Needed},
                       {"Mandible", TCADObjectType{168}, Use::Needed},
                       {"Platform", TCADObjectType{128}, Use::Optional},
                       {"Protection", TCADObjectType{128}, Use::Optional, nullptr, 0.5f}},
                      "connector_library"};
const Sort Attachments{QT_TRANSLATE_NOOP("QObject", "Attachment Library"),
                       "attachment_libraries",
                       {"Manufacturer", "Attachment Type", "Attachment Subtype"},
                       {{"Attachment", TCADObjectType{153}, Use::Needed, "patrix"},
                        {"Housing", TCADObjectType{154}, Use::Choice, "housing", 0.5f},
                        {"Matrix", TCADObjectType{155}, Use::Choice, "matrix", 0.5f}}};
// The order of the roles matters when names are guessed: "Cap_Support.stl" fits both the pattern
// of CapSupport and that of Cap, and the first one wins. With Cap in front, supports would be
// taken for caps.
const Sort Locators{QT_TRANSLATE_NOOP("QObject", "Locator Library"),
                    "locator_libraries",
                    {"Manufacturer", "Locator Type", "Locator Subtype"},
                    {{"Locator", TCADObjectType{88}, Use::Needed, "\\blocator"},
                     {"CapSupport", TCADObjectType{92}, Use::Optional, "\\bcap.*support", 0.5f},
                     {"Cap", TCADObjectType{91}, Use::Choice, "\\bcap", 0.5f},
                     {"RetentionSupport", TCADObjectType{90}, Use::Optional, "\\bretention.*support", 0.5f},
                     {"Retention", TCADObjectType{89}, Use::Choice, "\\bretention", 0.5f}}};

namespace {

Status Refuse(Failure::Kind kind, const char* text) {
    return Fail(kind, QCoreApplication::translate("QObject", text).toStdString());
}

QFileInfoList Below(const QString& folder) {
    return QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
}

/// The first description in the folder that holds anything.
QDomDocument ReadDescription(const QString& folder) {
    // A file that can't be read or parsed doesn't end the search; the next one by name is tried.
    // If none is left, the empty document has no root, ReadFiles finds nothing in it, and the
    // names are guessed.
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.xml", "*.xxml"}, QDir::Files, QDir::Name)) {
        QByteArray text;
        const bool isRead = file.suffix().toLower() == "xxml" ? xFileUtils::LoadEncryptedData(file.filePath(), text, "")
                                                              : xFileUtils::LoadData(file.filePath(), text);
        if (const auto document = isRead ? ReadXml(text) : std::nullopt) return *document;
    }
    return {};
}

void ReadFiles(const Sort& sort, const QDomElement& root, Part& part) {
    for (const Role& role : sort.roles) {
        // Finds the elements at any depth, so it doesn't matter which lists they are wrapped in.
        const QDomNodeList named = root.elementsByTagName(role.name);
        for (int i = 0; i < named.size(); ++i) {
            // A description names files of its own folder.
            const QString file = QFileInfo(named.at(i).toElement().text().trimmed()).fileName();
            if (!file.isEmpty()) part.files.push_back({&role, part.folder + '/' + file});
        }
    }
    // Without this element the part keeps its default and may be scaled. An empty text, "0" or
    // "False" forbids it.
    if (const QDomNodeList scaling = root.elementsByTagName("Scaling"); !scaling.isEmpty()) {
        const QString text = scaling.at(0).toElement().text().trimmed().toLower();
        part.scaling = !text.isEmpty() && text != "0" && text != "false";
    }
}

/// Also those in folders right below.
void GuessFiles(const Sort& sort, Part& part) {
    QFileInfoList files = QDir(part.folder).entryInfoList(QDir::Files, QDir::Name);
    for (const QFileInfo& below : Below(part.folder))
        files << QDir(below.filePath()).entryInfoList(QDir::Files, QDir::Name);
    for (const QFileInfo& file : files)
        for (const Role& role : sort.roles) {
            if (!role.pattern) continue;
            const QRegularExpression fits(QString(role.pattern) + ".*stl\\b",
                                          QRegularExpression::CaseInsensitiveOption);
            if (!fits.match(file.fileName()).hasMatch()) continue;
            part.files.push_back({&role, file.filePath()});
            // A file gets one role at most.
            break;
        }
}

/// The part with each of the files that a choice is among, and last without.
std::vector<Part> Choose(std::vector<Part> parts, const Role& role) {
    std::vector<Part> chosen;
    for (const Part& part : parts) {
        const auto isOne = [&](const Part::File& file) { return file.role == &role; };
        // Starts from the part without files of this role, so that each variant holds one of them
        // or none.
        Part without = part;
        std::erase_if(without.files, isOne);
        for (const Part::File& file : part.files) {
            if (!isOne(file)) continue;
            Part with = without;
            with.files.push_back(file);
            // The empty name that ReadPart has appended. A second choice is added after a comma,
            // as in "housing1, matrix1".
            QString& name = with.names.last();
            name += (name.isEmpty() ? "" : ", ") + QFileInfo(file.path).completeBaseName();
            chosen.push_back(std::move(with));
        }
        chosen.push_back(std::move(without));
    }
    return chosen;
}

// Gives no part, one, or one for each combination of choices. The description comes first;
// guessing steps in only when it named no file, and what it said about scaling still holds then.
std::vector<Part> ReadPart(const Sort& sort, const QString& folder, const QStringList& names, bool own) {
    Part part{folder, names, {}, true, own};
    const QDomDocument description = ReadDescription(folder);
    ReadFiles(sort, description.documentElement(), part);
    if (part.files.empty()) GuessFiles(sort, part);
    bool hasChoice = false;
    for (const Role& role : sort.roles) {
        const auto has = [&](const Part::File& file) { return file.role == &role; };
        if (role.use == Use::Needed && std::none_of(part.files.begin(), part.files.end(), has)) return {};
        hasChoice = hasChoice || role.use == Use::Choice;
        // The other uses, needed and optional, keep just their first file.
        if (role.use == Use::All || role.use == Use::Choice) continue;
        const auto first = std::find_if(part.files.begin(), part.files.end(), has);
        if (first != part.files.end())
            part.files.erase(std::remove_if(first + 1, part.files.end(), has), part.files.end());
    }
    if (!hasChoice) return {part};
    part.names << QString();
    std::vector<Part> all{part};
    // Each role with a choice multiplies the parts: two housings and one matrix give (2 + 1) * (1
    // + 1) = 6, the last of them with neither.
    for (const Role& role : sort.roles)
        if (role.use == Use::Choice) all = Choose(std::move(all), role);
    // The name is still empty where nothing was chosen. It can be replaced only now, as Choose
    // takes an empty one to mean that no comma is needed.
    for (Part& one : all)
        if (one.names.last().isEmpty()) one.names.last() = QCoreApplication::translate("QObject", "None");
    return all;
}

QString OwnFolder(const Sort& sort) {
    return sort.own ? QString::fromStdString(getCADUserLibrariesDir()) + '/' + sort.own : QString();
}

// Hands back the name as ValidateFileName left it, which is the one that callers must use for the
// folder.
Result<QString> CheckName(const Sort& sort, QString name) {
    xFileUtils::ValidateFileName(name);
    if (name.isEmpty()) return tl::unexpected(Refuse(Failure::Kind::BadInput, "Invalid name!").error());
    if (QFile::exists(OwnFolder(sort) + '/' + name))
        return tl::unexpected(
            Refuse(Failure::Kind::BadInput, "Saved object with the given name already exists!").error());
    return name;
}

}  // namespace

QStringList FoldersOf(const Sort& sort) {
    return LibraryFolders(sort.folder) << QString::fromStdString(getCADUserLibrariesDir()) + '/' + sort.folder;
}

Result<std::vector<Part>> Find(const Sort& sort, Job& job) {
    return Find(sort, FoldersOf(sort), OwnFolder(sort), job);
}

Result<std::vector<Part>> Find(const Sort& sort, const QStringList& folders, const QString& own, Job& job) {
    struct Place {
        QString folder;
        QStringList names;
    };
    std::vector<Place> places;
    for (const QString& folder : folders) places.push_back({folder, {}});
    // Replaces the folders by those right below them, once for each level, and collects their
    // names on the way. With three levels, a folder A/B/C below a library gets the names A, B and
    // C; branches that end earlier drop out.
    for (int level = 0; level < sort.levels.size(); ++level) {
        std::vector<Place> next;
        for (const Place& place : places)
            for (const QFileInfo& below : Below(place.folder))
                next.push_back({below.filePath(), place.names + QStringList(below.fileName())});
        places = std::move(next);
    }
    // Places from this index on are the user's own, which is how ReadPart is told below.
    const std::size_t installed = places.size();
    // Own parts lie right below their folder, so a fixed title takes the place of the
    // manufacturer.
    if (!own.isEmpty())
        for (const QFileInfo& below : Below(own))
            places.push_back(
                {below.filePath(), {QCoreApplication::translate("QObject", "Custom Connectors"), below.fileName()}});
    std::vector<Part> found;
    for (std::size_t i = 0; i < places.size(); ++i) {
        // Asked once for each folder. Cancelling drops what was found so far.
        if (job.IsCancelled()) return Cancelled();
        job.Report(double(i) / places.size());
        for (Part& part : ReadPart(sort, places[i].folder, places[i].names, i >= installed))
            found.push_back(std::move(part));
    }
    return found;
}

Result<std::vector<Body>> Load(const Part& part) {
    std::vector<Body> bodies;
    for (const Part::File& file : part.files) {
        const auto mesh = xFileUtils::LibraryMeshLoad(file.path);
        // One mesh that fails fails the whole part, so callers don't get an incomplete set of
        // bodies.
        if (!mesh) return tl::unexpected(mesh.error());
        bodies.push_back({file.role, *mesh});
    }
    return bodies;
}

// The meshes must come in the order of the sort's first roles, and there can't be more of them
// than roles. The sort needs a folder for own parts.
Result<Part> Add(const Sort& sort, const QString& name, const QStringList& meshes, bool scaling) {
    const auto free = CheckName(sort, name);
    if (!free) return tl::unexpected(free.error());
    const QString own = OwnFolder(sort);
    const auto fail = [] {
        return tl::unexpected(
            Refuse(Failure::Kind::Io, "Failed to add the custom connector to the library. Copying of the files failed.")
                .error());
    };
    // Complete before it is seen.
    if (!QDir().mkpath(own)) return fail();
    // Lies beside its later place, so that a rename is enough to put it there. The early returns
    // below leave it to QTemporaryDir to delete what was half made.
    QTemporaryDir made(own + "/.new");
    if (!made.isValid()) return fail();
    QDomDocument document;
    document.appendChild(document.createProcessingInstruction("xml", "version=\"1.0\" encoding=\"utf-8\""));
    QDomElement root = document.createElement("CustomConnector"),
                list = document.createElement("ConnectorAttachmentParts");
    document.appendChild(root);
    root.appendChild(list);
    list.setAttribute("Count", meshes.size());
    const auto write = [&](const QString& element, const QString& text) {
        QDomElement one = document.createElement(element);
        one.appendChild(document.createTextNode(text));
        list.appendChild(one);
    };
    for (int i = 0; i < meshes.size(); ++i) {
        // Named after the role, as in "maxilla.stl".
        const QString file = QString(sort.roles[i].name).toLower() + ".stl";  // both may have been called the same
        if (!QFile::copy(meshes[i], made.filePath(file))) return fail();
        write(sort.roles[i].name, file);
    }
    // Stands in the same list as the meshes but isn't part of its Count.
    write("Scaling", scaling ? "true" : "false");
    if (!WriteFile(made.filePath("Connector.xml"), document.toByteArray(1))) return fail();
    const QString folder = own + '/' + *free;
    // The step that makes the part visible under its name, and so the last one after the files are
    // written.
    if (!QDir().rename(made.path(), folder)) return fail();
    // The folder has moved, so nothing is left to delete at the old path.
    made.setAutoRemove(false);
    // Read back from the disk with the names that Find would give it, so the caller gets the same
    // part as from a later search.
    const std::vector<Part> added =
        ReadPart(sort, folder, {QCoreApplication::translate("QObject", "Custom Connectors"), *free}, true);
    if (added.empty()) return fail();
    return added.front();
}

Status Rename(const Sort& sort, const Part& part, const QString& name) {
    const auto free = CheckName(sort, name);
    if (!free) return tl::unexpected(free.error());
    // Tests for an own part before it touches the disk. The given part keeps its old folder and
    // file paths, so it has to be found anew afterwards.
    if (part.own && QDir().rename(part.folder, OwnFolder(sort) + '/' + *free)) return {};
    return Refuse(Failure::Kind::Io, "Failed to rename!");
}

Status Remove(const Part& part) {
    // The test comes first, so that a part of an installed library is refused before anything is
    // deleted.
    if (part.own && xFileUtils::RemoveFolder(part.folder)) return {};
    return Refuse(Failure::Kind::Io, "The object can't be removed from the library.");
}

}  // namespace parts
