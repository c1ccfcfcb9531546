/*
 * Reads a folder tree of older manufacturer records into one STLLibraryCollection and unpacks
 * meshes on demand. findVersion2Library locates the root; getCachedLibrary goes through its
 * folders twice, first for abutment files and then for implant files, while one Reader fills the
 * collection and the table of mesh paths. A reference between records is kept only if its target
 * has been read before, so the order of the passes matters. Mesh files are opened only when a task
 * from getSTLFile runs. The tasks hold a bare `this`, so the library must outlive them.
 */
#include "stllib/legacy/Version2Library.h"

#include <QDir>
#include <cmath>

#include "foundation/xml/CXml.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/legacy/packedMesh.h"
#include "stllib/legacy/rounded.h"
#include "stllib/store/merge.h"

namespace stllib::legacy {

namespace {

using impl::store::hashUuidToId;
using impl::store::stableHash64;

const QString kImplantFile = QStringLiteral("implant_manufacturers.cxml"),
              kAbutmentFile = QStringLiteral("abutment_manufacturers.cxml");

// Sorted by name, so that the order of reading, and with it which of two duplicates wins, doesn't
// hang on the file system. Links are left out, which also keeps the downward search from running
// in circles.
QStringList Folders(const QDir& dir) {
    return dir.entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks, QDir::Name);
}

// Empty when the key is missing. The text ends at the first null byte or at `length`, whichever
// comes first, so bytes without a terminator aren't overrun.
QString Text(CXml& node, const char* key) {
    char* bytes = nullptr;
    int length = 0;
    if (node.GetData(key, bytes, length) != 0 || !bytes) return {};
    return QString::fromLatin1(bytes, static_cast<int>(qstrnlen(bytes, static_cast<uint>(length)))).trimmed();
}

template <class T>
T Number(const CXml& node, const char* key) {
    // Starts at zero because the result of GetData isn't looked at: a key that sets nothing reads
    // as 0.
    T value{};
    node.GetData(key, value);
    if constexpr (std::is_integral_v<T>)
        return value;
    else
        return Rounded(value);
}

/// Some libraries have numbers there that no abutment can have.
double Size(const CXml& node, const char* key) {
    // The limit is on the magnitude: 1500 and -1500 both become 0, while exactly 1000 stays.
    const auto value = Number<double>(node, key);
    return std::abs(value) > 1000 ? 0 : value;
}

/// Calls `read` with each entry of a list.
template <class F>
void ForEachEntry(CXml& node, const char* list, F&& read) {
    // A missing list means no calls. Only the first four characters of a tag count, so OBJ_0 and
    // OBJ_12 are entries and a child with another tag is passed over.
    CXml* found = node.GetObjectPtr(list);
    for (CXml* entry = found ? found->GetChildObject() : nullptr; entry; entry = entry->GetNextObject())
        if (entry->GetTagName() && qstrncmp(entry->GetTagName(), "OBJ_", 4) == 0) read(*entry);
}

// An entry keeps its value under the same key as the list itself, hence `list` in both places.
QVariantList Names(CXml& node, const char* list) {
    QVariantList names;
    ForEachEntry(node, list, [&](CXml& entry) {
        const QString name = Text(entry, list);
        if (!name.isEmpty()) names.append(name);
    });
    return names;
}

/// The ids of the listed items that the library has.
Ids References(CXml& node, const char* list, const std::unordered_set<quint64>& known) {
    Ids ids;
    ForEachEntry(node, list, [&](CXml& entry) {
        // Hashed exactly as Item hashes an item's own GUID, or the ids would never meet. Text that
        // isn't a GUID gives the null UUID, which Add keeps out of `known`.
        const auto id = static_cast<quint64>(hashUuidToId(QUuid::fromString(Text(entry, list))));
        if (known.count(id)) ids.push_back(id);
    });
    return ids;
}

quint64 IdOf(const QString& name) {
    return static_cast<quint64>(stableHash64(name.toUtf8()));
}

// Fills the collection from one file at a time. Each kind of item has a set of known ids that does
// two jobs: it turns away duplicates and it tells References which targets exist. The sets span
// all folders, so one Reader has to serve the whole library. The collection and the mesh table
// belong to the caller.
class Reader {
public:
    Reader(STLLibraryCollection& out, QMultiHash<QUuid, QString>& meshes) : m_out(out), m_meshes(meshes) {}

    void ReadAbutments(CXml& file, const QDir& folder) {
        const quint64 manufacturer = Manufacturer(Text(file, "NAME"));
        // The secondary parts come first, since the abutments further down look up their
        // references in the sets filled here.
        ReadParts(file, "SCABOBJ", folder.filePath("secondary_abutment"), manufacturer, m_out.secondaryAbutments,
                  m_secondary);
        ReadParts(file, "SCSCOBJ", folder.filePath("secondary_scanabutment"), manufacturer,
                  m_out.secondaryScanAbutments, m_secondaryScan);
        ReadParts(file, "PRSCOBJ", folder.filePath("primary_scanabutment"), manufacturer, m_out.scanAbutments, m_scan);
        // The key is nested: the outer OBJECTS list holds models, and the one inside each model
        // holds its abutments.
        ForEachEntry(file, "OBJECTS", [&](CXml& entry) {
            auto model = Model<STLAbutmentModel>(entry, manufacturer);
            model.prefix = Text(entry, "PREFIX");
            model.type = Text(entry, "TYPE");
            model.custom = Text(entry, "CUSTOM");
            ForEachEntry(entry, "OBJECTS", [&](CXml& item) {
                auto abutment = Item<STLAbutment>(item, folder.filePath("primary_abutment"), model.id);
                abutment.angle = Number<double>(item, "ANGLE");
                abutment.rotationZ = Number<double>(item, "ROTATION_Z");
                abutment.diameter = Size(item, "DIAMETER");
                abutment.collarHeight = Size(item, "COLLAR_HEIGHT");
                abutment.secondaryAbutmentIds = References(item, "SCABREF", m_secondary);
                abutment.secondaryScanAbutmentIds = References(item, "SCREF", m_secondaryScan);
                Add(abutment, m_out.abutments, m_abutments);
            });
            // Moved only now, because the abutments above still needed the model's id as their
            // parent.
            m_out.abutmentModels.push_back(std::move(model));
        });
    }

    void ReadImplants(CXml& file, const QDir& folder) {
        const QString name = Text(file, "NAME");
        // Either the recorded name or the folder's name will do, in any case of letters.
        const auto is = [&](const char* text) {
            return name.compare(QLatin1String(text), Qt::CaseInsensitive) == 0 ||
                   folder.dirName().compare(QLatin1String(text), Qt::CaseInsensitive) == 0;
        };
        // Leaves before Manufacturer is called, so that these folders don't show up as
        // manufacturers without implants.
        if (is("Models") || is("Sleeves")) return;
        // Two layouts exist, told apart by the first entry: a MODELS list without an OBJ_0 counts
        // as absent, and OBJECTS is read instead.
        const char* list = file.GetObjectPtr("MODELS::OBJ_0") ? "MODELS" : "OBJECTS";
        const QString meshes = folder.filePath(QStringLiteral("implant"));
        if (is("Pins")) {
            // A record of its own, so that a second import replaces the pins of the first.
            const quint64 manufacturer = Manufacturer(name);
            ForEachEntry(file, list, [&](CXml& entry) {
                const auto model = Model<STLPinModel>(entry, manufacturer);
                m_out.pinModels.push_back(model);
                ForEachEntry(entry, "IMPLANTS",
                             [&](CXml& item) { Add(Screw<STLPin>(item, meshes, model.id), m_out.pins, m_pins); });
            });
            return;
        }
        const quint64 manufacturer = Manufacturer(name);
        ForEachEntry(file, list, [&](CXml& entry) {
            const auto model = Model<STLImplantModel>(entry, manufacturer);
            m_out.implantModels.push_back(model);
            ForEachEntry(entry, "IMPLANTS", [&](CXml& item) {
                auto implant = Screw<STLImplant>(item, meshes, model.id);
                // These sets are complete by now, as the abutment files of all folders were read
                // in the pass before.
                implant.abutmentIds = References(item, "ABREF", m_abutments);
                implant.scanAbutmentIds = References(item, "SCREF", m_scan);
                Add(implant, m_out.implants, m_implants);
            });
        });
    }

private:
    using Known = std::unordered_set<quint64>;

    // Finds or creates. A manufacturer with both an abutment and an implant file gets one record,
    // provided both give the same name, since the id comes from the name alone.
    quint64 Manufacturer(const QString& name) {
        const quint64 id = IdOf(name);
        const auto& all = m_out.manufacturers;
        if (std::any_of(all.begin(), all.end(), [&](const auto& known) { return known.id == id; })) return id;
        STLManufacturer manufacturer;
        manufacturer.id = id;
        manufacturer.name = name;
        m_out.manufacturers.push_back(manufacturer);
        return id;
    }

    template <class Record>
    Record Model(CXml& node, quint64 manufacturer) {
        Record model;
        model.name = Text(node, "NAME");
        model.pId = manufacturer;
        // The manufacturer's id is part of the hashed text, so equal model names of two
        // manufacturers stay apart: "42|Slim" against "77|Slim".
        model.id = IdOf(QString::number(manufacturer) + '|' + model.name);
        return model;
    }

    template <class Record>
    Record Item(CXml& node, const QString& meshes, quint64 parent) {
        Record item;
        item.name = Text(node, "NAME");
        item.uuid = QUuid::fromString(Text(node, "GUID"));
        // The id comes from the GUID and not from the name, because other records refer to an item
        // by GUID.
        item.id = static_cast<quint64>(hashUuidToId(item.uuid));
        item.pId = parent;
        item.color = Number<int>(node, "COLOR");
        item.connectorHeight = Number<float>(node, "CONNECTOR_HEIGHT");
        item.sellingCode = Text(node, "SELLING_CODE");
        // Entered before Add decides about duplicates, on purpose for the table: if two folders
        // list the same item, both paths are kept and getSTLFile can try each.
        m_meshes.insert(item.uuid, QStringLiteral("%1/%2.stl").arg(meshes, item.uuid.toString(QUuid::WithoutBraces)));
        return item;
    }

    // The part that implants and pins have in common; references to abutments are added by the
    // caller for implants only.
    template <class Record>
    Record Screw(CXml& node, const QString& meshes, quint64 parent) {
        auto screw = Item<Record>(node, meshes, parent);
        screw.diameter = Number<float>(node, "DIAMETER");
        screw.length = Number<float>(node, "LENGTH");
        screw.nonSymmetric = Number<int>(node, "NON_SYMMETRIC");
        screw.connectionSides = Number<int>(node, "CONNECTION_SIDES");
        screw.sleeveString = Text(node, "SLEEVE_STRING");
        screw.guideString = Text(node, "GUIDE_STRING");
        screw.modelString = Text(node, "MODEL_STRING");
        // Sleeves and extrusions are kept as names, not resolved to ids. A key appears in jsonData
        // only if its list has at least one name.
        const QVariantList sleeves = Names(node, "SLEEVEREF"), extrusions = Names(node, "MODELREF");
        if (!sleeves.isEmpty()) screw.jsonData.insert(QStringLiteral("sleeveReferenceNames"), sleeves);
        if (!extrusions.isEmpty()) screw.jsonData.insert(QStringLiteral("extrusionReferenceNames"), extrusions);
        return screw;
    }

    // For parts without a model: their parent is the manufacturer itself.
    template <class Record>
    void ReadParts(CXml& file, const char* list, const QString& meshes, quint64 manufacturer,
                   std::vector<Record>& parts, Known& known) {
        ForEachEntry(file, list, [&](CXml& entry) { Add(Item<Record>(entry, meshes, manufacturer), parts, known); });
    }

    /// An item without an identity has no mesh either, and one that two folders list is one item.
    template <class Record>
    void Add(const Record& item, std::vector<Record>& items, Known& known) {
        // The null test must come first, so that the id of the null UUID never enters `known`. The
        // insertion succeeds once per id, so the first item read wins.
        if (!item.uuid.isNull() && known.insert(item.id).second) items.push_back(item);
    }

    STLLibraryCollection& m_out;
    QMultiHash<QUuid, QString>& m_meshes;
    Known m_secondary, m_secondaryScan, m_scan, m_abutments, m_implants, m_pins;
};

// Holds a copy of the unpacked bytes. The path is empty, as the file on disk is packed and no use
// to a reader of plain STL.
class MeshInMemory : public STLFile {
public:
    explicit MeshInMemory(const QByteArray& bytes) : m_bytes(bytes.begin(), bytes.end()) {}
    std::vector<std::uint8_t> getFileContents() const override { return m_bytes; }
    std::string getFilePath() const override { return {}; }

private:
    std::vector<std::uint8_t> m_bytes;
};

// Looks one level down, not for files in `dir` itself; a single matching folder is enough.
bool HoldsManufacturers(const QDir& dir) {
    const QStringList folders = Folders(dir);
    return std::any_of(folders.begin(), folders.end(), [&](const QString& name) {
        return dir.exists(name + '/' + kImplantFile) || dir.exists(name + '/' + kAbutmentFile);
    });
}

}  // namespace

::Result<QString> findVersion2Library(const QString& folder) {
    // Goes down one whole level at a time. With candidates at depths 1 and 3, the one at depth 1
    // is returned and the other never seen; two at the same depth are an error. The loop ends at a
    // level without folders.
    for (QStringList level = {folder}; !level.isEmpty();) {
        QStringList found, next;
        for (const QString& path : level) {
            const QDir dir(path);
            if (HoldsManufacturers(dir)) found.append(path);
            for (const QString& name : Folders(dir)) next.append(dir.filePath(name));
        }
        if (found.size() == 1) return found.front();
        if (!found.isEmpty())
            return Fail(Failure::Kind::BadInput, "ZIP archive contains multiple nested STL library roots.");
        level = next;
    }
    return Fail(Failure::Kind::NotFound, "ZIP archive does not contain any STL manufacturer folders.");
}

std::shared_ptr<STLLibraryCollection> Version2Library::getCachedLibrary() {
    if (m_collection) return m_collection;
    // The table keeps several paths per GUID, so reading again after reloadLibrary would otherwise
    // add every path a second time.
    m_meshes.clear();
    auto collection = std::make_shared<STLLibraryCollection>();
    Reader reader(*collection, m_meshes);
    const QDir root(m_folder);
    const auto readAll = [&](const QString& file, void (Reader::*read)(CXml&, const QDir&)) {
        for (const QString& name : Folders(root)) {
            const QDir folder(root.filePath(name));
            CXml document;
            // A folder without this file, or with one that doesn't load, is skipped without an
            // error.
            if (folder.exists(file) && document.Load(folder.filePath(file).toUtf8().constData()) == 0)
                (reader.*read)(document, folder);
        }
    };
    // Implants refer to abutments, which any folder may hold.
    readAll(kAbutmentFile, &Reader::ReadAbutments);
    readAll(kImplantFile, &Reader::ReadImplants);
    // Reader appends to the lists directly, so the indexes are built once all records are in. Only
    // then is m_collection set, which is what isLibraryLoaded reports.
    collection->rebuildIndexes();
    m_collection = std::move(collection);
    return m_collection;
}

std::shared_ptr<CollectionTask> Version2Library::loadLibrary() {
    return std::make_shared<CollectionTask>([this] {
        Result<std::shared_ptr<STLLibraryCollection>> result;
        result.value = getCachedLibrary();
        // A root with nothing readable also succeeds, with an empty collection.
        result.success = true;
        return result;
    });
}

std::shared_ptr<CollectionTask> Version2Library::reloadLibrary() {
    // Happens at once, not when the task runs. Holders of the old collection keep it through their
    // shared pointer.
    m_collection.reset();
    return loadLibrary();
}

std::unordered_set<quint64> Version2Library::getCachedManufacturerIds() {
    std::unordered_set<quint64> ids;
    // The pointer returned here is gone before the loop body runs; m_collection keeps the list
    // alive.
    for (const STLManufacturer& manufacturer : getCachedLibrary()->manufacturers) ids.insert(manufacturer.id);
    return ids;
}

std::shared_ptr<STLFileTask> Version2Library::getSTLFile(const QUuid& uuid) {
    return std::make_shared<STLFileTask>([this, uuid] {
        Result<std::shared_ptr<STLFile>> result;
        // Called for its side effect of filling m_meshes.
        getCachedLibrary();
        // QMultiHash gives the latest insertion first, so the folder read last is tried first. A
        // missing or damaged mesh leads on to the next path.
        for (const QString& path : m_meshes.values(uuid)) {
            const QByteArray bytes = ReadPackedMesh(path);
            if (bytes.isEmpty()) continue;
            result.value = std::make_shared<MeshInMemory>(bytes);
            result.success = true;
            return result;
        }
        result.errorMessage = QStringLiteral("Null STL file");
        result.errorCode = QStringLiteral("NullResult");
        return result;
    });
}

}  // namespace stllib::legacy
