/*
 * Stores catalogue records as tagged values of a document and reads them back. Each kind of record
 * has one function template that lists its keys and fields; handed a Writer it saves, handed a
 * Reader it loads. The RECORD macro makes the public Save and Load from such a list, and Load
 * afterwards lets Complete tidy the record. Trouble while reading is gathered in Reader::Outcome
 * and returned at the end, so a record may have been changed even though its Load failed.
 */
#include "VexelView/items/RecordStore.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/crypto/CryptoUtil.h"

namespace {

/// Files number the pins that the program letters.
std::string PinName(std::string name, char from, char to) {
    // There are nine letters for the nine digits. Saving turns "Pin C" into "Pin 3" ('C' - 'A' +
    // '1'), loading turns it back. "Pin J" would be the tenth and stays as it is, like names of
    // any other form.
    if (name.size() == 5 && name.starts_with("Pin ") && name[4] >= from && name[4] < from + 9)
        name[4] = char(name[4] - from + to);
    return name;
}

/// Writes or reads the fields of a record by one list, so that both can't differ.
class Writer {
public:
    // With `meshes` false, Sha and Mesh write nothing, while the other fields are written as
    // usual. The document is held by reference and must outlive the writer.
    Writer(xVarororAzerudiDocument& document, const QString& prefix, bool meshes = true)
        : m_document(document), m_prefix(prefix), m_meshes(meshes) {}

    void operator()(const char* key, const std::string& text) { m_document.SetData(m_prefix + key, text.c_str()); }
    // The template below would take a bool as well, but a plain overload wins. So a flag is stored
    // as 0 or 1, and Reader fetches it as an int.
    void operator()(const char* key, bool flag) { m_document.SetData(m_prefix + key, int(flag)); }
    template <class Number>
    void operator()(const char* key, Number number) {
        m_document.SetData(m_prefix + key, number);
    }
    // The leading :: is needed, as this member hides the free function of the same name.
    void PinName(const char* key, const std::string& name) { (*this)(key, ::PinName(name, 'A', '1')); }
    /// An empty one would name a file that isn't there.
    void Guid(const char* key, const std::string& text) {
        if (!text.empty()) (*this)(key, text);
    }
    /// Others check the mesh beside it by FILE_SHA. The library's own file differs, as it doesn't turn about its
    /// middle.
    void Sha(const std::string& library, const ItemMeshPtr& mesh) {
        // Without a mesh beside it, there is nothing for FILE_SHA to check.
        if (!m_meshes) return;
        std::string sum = library;
        if (mesh && !library.empty()) {
            const QByteArray bytes = mesh->ToFile();
            // The sum is taken over the bytes of ToFile(), which Mesh stores as FileStream; change
            // one and the other must follow. If hashing fails, FILE_SHA is empty. A record without
            // a library sum gets no sum for its mesh either.
            sum = CryptoUtil::dataToSha256({bytes.begin(), bytes.end()}).value_or("");
        }
        (*this)("FILE_SHA", sum);
        (*this)("LIBRARY_SHA", library);
    }
    void Mesh(const char* key, const ItemMeshPtr& mesh, const std::string& name) {
        // No tag is written for a missing mesh, not even an empty one: Reader::Mesh takes the
        // absence of FileStream as "no mesh".
        if (!mesh || !m_meshes) return;
        const QByteArray bytes = mesh->ToFile();
        const QString path = m_prefix + key;
        m_document.SetData(path + "::FileStream", bytes.constData(), bytes.size());
        m_document.SetData(path + "::FileName",
                           QString::fromStdString(name.empty() ? "mesh" + std::string(mesh->FileSuffix()) : name));
        m_document.SetData(path + "::FileSize", bytes.size());
    }

private:
    xVarororAzerudiDocument& m_document;
    QString m_prefix;
    bool m_meshes;
};

// The counterpart of Writer. It needs a member for each call the field lists make, or they won't
// compile with both. Reading goes on after a damaged field, and of several failures the last one
// remains in Outcome.
class Reader {
public:
    Reader(const xVarororAzerudiDocument& document, const QString& prefix) : m_document(document), m_prefix(prefix) {}

    void operator()(const char* key, std::string& text) { m_document.GetData(m_prefix + key, text); }
    void operator()(const char* key, bool& flag) {
        // Starts from the present value, so that a missing tag leaves the flag unchanged.
        int value = flag;
        m_document.GetData(m_prefix + key, value);
        flag = value != 0;
    }
    template <class Number>
    void operator()(const char* key, Number& number) {
        m_document.GetData(m_prefix + key, number);
        // No part of a jaw has such a size, and its mesh would never be ready.
        if (std::is_floating_point_v<Number> && std::abs(double(number)) > 10000)
            Outcome = Fail(Failure::Kind::BadFile, std::string(key) + " is damaged.");
    }
    void PinName(const char* key, std::string& name) {
        (*this)(key, name);
        name = ::PinName(name, '1', 'A');
    }
    void Guid(const char* key, std::string& text) { (*this)(key, text); }
    // LIBRARY_SHA comes first, because FILE_SHA beside it is the sum of the stored mesh and
    // differs from the catalogue's. Records without that tag have just FILE_SHA to offer.
    void Sha(std::string& library, const ItemMeshPtr&) {
        (*this)(m_document.TagExists(m_prefix + "LIBRARY_SHA") ? "LIBRARY_SHA" : "FILE_SHA", library);
    }
    void Mesh(const char* key, ItemMeshPtr& mesh, const std::string& name) {
        QByteArray bytes;
        const TagPath path = m_prefix + key + "::FileStream";
        // Unlike a missing number, a missing mesh clears what the record held. A damaged one
        // leaves the old mesh in place and is reported.
        if (!m_document.TagExists(path)) {
            mesh = nullptr;
            return;
        }
        m_document.GetData(path, bytes);
        if (auto read = ItemMesh::FromFile(bytes)) {
            mesh = *read;
        } else {
            Outcome = Fail(Failure::Kind::BadFile, "The mesh of " + name + " is damaged.");
        }
    }
    Status Outcome;

private:
    const xVarororAzerudiDocument& m_document;
    QString m_prefix;
};

// Info is const when a Writer visits and plain when a Reader does, hence the template parameter.
// The keys are the tags in stored plans: correcting a spelling such as IMPLANT_CONECTOR_HEIGHT
// would leave the field unread in existing ones.
template <class Visitor, class Info>
void Implant(Visitor& at, Info& info) {
    at("IMPLANT_ORIGINAL_NAME", info.entryName);
    at("MODEL_NAME", info.modelName);
    at("MANUFACTURER_NAME", info.manufacturerName);
    at("FILE_NAME", info.fileName);
    at("NAME", info.name);
    at("SAME_MANUFACTURER_IMPLANTS", info.sameManufacturerImplants);
    at("GUID", info.guid);
    at("ORIENTATION", info.orientation);
    at("IMPLANT_CONECTOR_HEIGHT", info.connectorHeight);
    at("IMPLANT_SELLING_CODE", info.sellingCode);
    at("DIAMETER", info.diameter);
    at("LENGTH", info.length);
    at("COLOR", info.color);
    at("NON_SYMMETRIC", info.nonSymmetric);
    at.Sha(info.fileSha, info.mesh);
    at("CONNECTION_SIDES", info.connectionSides);
    // Stands after FILE_NAME on purpose, as Reader::Mesh puts the name just read into its failure
    // message.
    at.Mesh("STLFile", info.mesh, info.fileName);
}

template <class Visitor, class Info>
void Abutment(Visitor& at, Info& info) {
    at("MANUFACTURER_NAME", info.manufacturerName);
    at("MODEL_NAME", info.modelName);
    at("FILE_NAME", info.fileName);
    at("NAME", info.name);
    at("GUID", info.guid);
    at("COLOR", info.color);
    at("ANGLE", info.angle);
    at("CONNECTION_HEIGHT", info.connectionHeight);
    at("ABUTMENT_SELLING_CODE", info.sellingCode);
    at("ROTATION_Z", info.rotationZ);
    at.Mesh("STLFile", info.mesh, info.fileName);
}

template <class Visitor, class Info>
void Pin(Visitor& at, Info& info) {
    at.PinName("NAME", info.name);
    at("FILENAME", info.stlFile);
    at("MANUFACTURER_NAME", info.manufacturer);
    at("MODEL_NAME", info.model);
    at("COLOR", info.color);
    // Keys and fields don't pair up by name here: GUID holds fileName, while FILENAME holds
    // stlFile.
    at("GUID", info.fileName);
    at("DIAMETER", info.diameter);
    at("LENGTH", info.length);
    at.Mesh("STLFile", info.mesh, info.fileName);
}

template <class Visitor, class Info>
void Sleeve(Visitor& at, Info& info) {
    at("SLEEVE_ORIGINAL_NAME", info.name);
    at("SLEEVE_MANUFACTURER", info.manufacturer);
    at("SLEEVE_MODEL", info.model);
    at("SLEEVE_SELLING_CODE", info.sellingCode);
    at("SLEEVE_DRILL_SIZES", info.drillSizes);
    at("SLEEVE_DEXTERNAL", info.dExternal);
    at("SLEEVE_DINTERNAL", info.dInternal);
    at("SLEEVE_DHEXAGON", info.dHexagon);
    at("SLEEVE_LSLEEVE", info.lSleeve);
    at("SLEEVE_LLIP", info.lLip);
    at("SLEEVE_LCUT", info.lCut);
    at("SLEEVE_DISTANCE_FROM_IMPLANT", info.distanceFromImplant);
    at("SLEEVE_ORIGINAL_DISTANCE_FROM_IMPLANT", info.originalDistanceFromImplant);
    at("SLEEVE_REFERENCED_SLEEVE", info.referencedSleeve);
    at("SLEEVE_REDUCTION_SYSTEM_SIZE", info.reductionSystemSize);
    at("SLEEVE_CYLINDER_SHAPE", info.cylinderShape);
    at("SLEEVE_CUSTOM_SUPPORT", info.customSupport);
    at("SLEEVE_LOCK_DISTANCE", info.lockDistance);
    at("ROTATION_ALL", info.rotationAll);
    at("ROTATION_CUT", info.rotationCut);
    at("CONNECTION_INDEX", info.connectionIndex);
    // The ids go through Guid so that Writer can leave out empty ones; Reader treats them as
    // ordinary texts.
    at.Guid("SLEEVE_STL_FILEGUID", info.stlFileGuid);
    at.Guid("SLEEVE_STL_NEGATIVE_FILEGUID", info.stlNegativeFileGuid);
    // Both meshes carry the sleeve's name as FileName; it is the key that keeps them apart.
    at.Mesh("SLEEVE_STL_FILE", info.mesh, info.name);
    at.Mesh("SLEEVE_STL_NEGATIVE_FILE", info.negativeMesh, info.name);
}

template <class Visitor, class Info>
void Model(Visitor& at, Info& info) {
    at("name", info.name);
    at("d1Model", info.d1);
    at("d2Model", info.d2);
    at("l1Model", info.l1);
    at("l2Model", info.l2);
    at("cutSizeModel", info.cutSize);
    at("bottomExtrusionRModel", info.bottomExtrusionR);
    at("support_lenght", info.supportLength);
    at("supportRModel", info.supportR);
    at("base_lenght", info.baseLength);
    at("rotation_cutModel", info.rotationCut);
    at.Guid("STL_FILEGUID", info.stlFileGuid);
    at.Mesh("STL_FILE", info.mesh, info.name);
}

/// Earlier versions gave a sleeve without sizes those of a usual one, 5 mm above the implant. A real sleeve of that
/// size has a name, and stands there only when its catalogue says so.
void ForgetInventedSizes(TSleeveInfo& sleeve) {
    // The values are small whole numbers, which a float holds exactly, so == is reliable.
    const bool usual = !sleeve.mesh && sleeve.dExternal == 6 && sleeve.dInternal == 5 && sleeve.lSleeve == 3;
    const float own = sleeve.originalDistanceFromImplant;
    // Any one sign of invention is enough: no name, no original distance, or a distance of 5 where
    // the record itself says otherwise. With sizes 6, 5 and 3, a named sleeve at 5 whose original
    // distance is 9 loses its sizes and goes to 9; if the original distance is 5 too, it is kept.
    if (!usual || !(sleeve.name.empty() || own <= 0 || (sleeve.distanceFromImplant == 5 && own != 5))) return;
    sleeve.dExternal = sleeve.dInternal = sleeve.lSleeve = 0;
    // A negative original distance ends as 0.
    sleeve.distanceFromImplant = std::max(0.F, own);
}

// Needs the whole record, mesh included, so it runs after the field list. The invented sizes must
// go first, or Measure would start from them.
void Complete(TSleeveInfo& sleeve) {
    ForgetInventedSizes(sleeve);
    sleeve.Measure();
}
// Other records need no tidying. For a sleeve the plain overload above is preferred to this
// template.
template <class Info>
void Complete(Info&) {}

}  // namespace

// `Fields` is the name of a field list above. The same list serves both functions, so a field
// added there is saved and loaded at once.
#define RECORD(Type, Fields)                                                                           \
    void records::Save(xVarororAzerudiDocument& document, const QString& prefix, const Type& info) {   \
        Writer writer(document, prefix);                                                               \
        Fields(writer, info);                                                                          \
    }                                                                                                  \
    Status records::Load(const xVarororAzerudiDocument& document, const QString& prefix, Type& info) { \
        Reader reader(document, prefix);                                                               \
        Fields(reader, info);                                                                          \
        Complete(info);                                                                                \
        return reader.Outcome;                                                                         \
    }
RECORD(TImplantInfo, Implant)
RECORD(TAbutmentInfo, Abutment)
RECORD(TPinInfo, Pin)
RECORD(TSleeveInfo, Sleeve)
RECORD(TModelInfo, Model)
#undef RECORD

void records::SaveTexts(xVarororAzerudiDocument& document, const QString& prefix, const TImplantInfo& info) {
    // The third argument switches off sums and meshes; the list itself is the same as for Save.
    Writer writer(document, prefix, false);
    Implant(writer, info);
}

void records::SaveTexts(xVarororAzerudiDocument& document, const QString& prefix, const TAbutmentInfo& info) {
    Writer writer(document, prefix, false);
    Abutment(writer, info);
}

void records::SaveMesh(xVarororAzerudiDocument& document, const QString& path, const ItemMeshPtr& mesh,
                       const std::string& name) {
    // With an empty key the tags become path + "::FileStream" and so on, so `path` must not end in
    // "::" as a prefix does.
    Writer(document, path).Mesh("", mesh, name);
}
