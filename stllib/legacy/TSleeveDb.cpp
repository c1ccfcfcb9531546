/*
 * Loads the sleeves of implants and pins from ini files, grouped by manufacturer, and finds their
 * meshes in the library folder. Each ini group becomes a TSleeveInfo, Group splits its name into
 * manufacturer and model, and mergeSleeves adds the result to what is loaded. The full name stays
 * in originalName, which merging and references compare, while Find compares the model within its
 * manufacturer's group. SleeveUtil has the name parsing that all of this shares, and helpers for
 * lists.
 */
#include "stllib/legacy/TSleeveDb.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <cmath>

#include "stllib/legacy/iniGroup.h"
#include "stllib/legacy/packedMesh.h"

namespace stllib {

namespace {

// The group for sleeves whose names carry no manufacturer; sortCustomFirst looks for the same key.
const QString kCustom = QStringLiteral("CUSTOM");

/// The older text "true" and the number 1 both switch a flag on; a negative measure says the same.
bool IsSet(const QVariant& value) {
    return value.toString() == "true" || value.toInt() == 1;
}
float Marked(double measure, bool flag) {
    // abs keeps an already negative measure negative, so the mark can't cancel itself.
    return static_cast<float>(flag ? -std::abs(measure) : measure);
}

// Fills what both kinds share. Manufacturer and model stay unset until Group has split the name.
TSleeveInfo Common(const IniGroup& ini, bool isImplant) {
    TSleeveInfo sleeve;
    sleeve.originalName = ini.Name();
    sleeve.isImplant = isImplant;
    sleeve.sellingCode = ini.Text("selling_code");
    sleeve.stlFileGuid = ini.Text("stl_guid");
    sleeve.stlNegativeFileGuid = ini.Text("stl_negative_guid");
    sleeve.customSleeveSupport = ini.Flag("custom_sleeve_support");
    return sleeve;
}

float Float(const IniGroup& ini, const char* key) {
    return static_cast<float>(ini.Number(key));
}

TSleeveInfo ImplantSleeve(const IniGroup& ini) {
    TSleeveInfo sleeve = Common(ini, true);
    const bool isCylinder = IsSet(ini.Value("cylinder_hexagonGuide")),
               isDoubleCut = IsSet(ini.Value("double_cutGuide"));
    sleeve.dExternal = Float(ini, "dExtSleeve");
    sleeve.dInternal = Float(ini, "dIntSleeve");
    sleeve.dHexagon = Marked(ini.Number("hexagon_diameterGuide"), isCylinder);
    sleeve.lSleeve = Float(ini, "lSlSleeve");
    sleeve.lLip = Float(ini, "lip_heightGuide");
    sleeve.lCut = Marked(ini.Number("cut_sizeGuide"), isDoubleCut);
    sleeve.distanceFromImplant = Float(ini, "hSlSleeve");
    sleeve.reductionSystemSize = Float(ini, "reductionSystemSleeve");
    // Either sign or flag is enough. The flag has to be asked as well, because a measure of 0
    // can't carry it: -0 is not below 0.
    sleeve.cylinderShape = isCylinder || sleeve.dHexagon < 0;
    sleeve.doubleCut = isDoubleCut || sleeve.lCut < 0;
    sleeve.rotationAll = Float(ini, "rotation_allGuide");
    sleeve.rotationCut = Float(ini, "rotation_cutGuide");
    // Kept as text, with \"0\" when the key is missing.
    sleeve.drillSizes = ini.Text("drillLengthSleeve", "0");
    sleeve.lockDistance = ini.Flag("lock_sleeve_distance");
    return sleeve;
}

TSleeveInfo PinSleeve(const IniGroup& ini) {
    TSleeveInfo sleeve = Common(ini, false);
    sleeve.dExternal = Float(ini, "dExtSleevePin");
    sleeve.dInternal = Float(ini, "dIntSleevePin");
    // Pin sleeves have no hexagon; this field carries the diameter of their lip.
    sleeve.dHexagon = Float(ini, "dLipSleevePin");
    sleeve.lSleeve = Float(ini, "lSlSleevePin");
    sleeve.lLip = Float(ini, "lLipSleevePin");
    sleeve.distanceFromImplant = Float(ini, "lPinSleeve");
    return sleeve;
}

/// A name without two parts belongs to the user's own sleeves, when `takes` it.
template <class F>
SleeveMap Group(const std::vector<TSleeveInfo>& sleeves, F&& takes) {
    SleeveMap result;
    // A copy, since manufacturer and model are filled in before it is stored.
    for (TSleeveInfo sleeve : sleeves) {
        const QString name = QString::fromStdString(sleeve.originalName);
        const auto pair = SleeveUtil::parseSleeveNamePair(name);
        // A name that neither splits in two nor is taken gets dropped without a message.
        if (!pair && !takes(name)) continue;
        const QString manufacturer = pair ? pair->first : kCustom;
        sleeve.manufacturer = manufacturer.toStdString();
        // \"A__B\" gives manufacturer A and model B; a name without a pair goes under CUSTOM and
        // is its own model.
        sleeve.model = pair ? pair->second.toStdString() : sleeve.originalName;
        result[manufacturer].push_back(sleeve);
    }
    return result;
}

}  // namespace

TSleeveDb::TSleeveDb(const QString& databaseFolder, const QString& libraryFolder)
    : databaseFolder(databaseFolder), libraryFolder(libraryFolder) {
    // The standard file comes first, because merging favours what is already there.
    for (const char* file : {"sleeves.imp", "sleeves_custom.imp"})
        mergeSleeves(implantSleeves, parseImplantSleeves(QStringLiteral("%1/%2").arg(databaseFolder, file)));
    for (const char* file : {"sleeves.pin", "sleeves_custom.pin"})
        mergeSleeves(pinSleeves, parsePinSleeves(QStringLiteral("%1/%2").arg(databaseFolder, file)));
}

SleeveMap TSleeveDb::parseImplantSleeves(const QString& path) {
    // Implant sleeves without a manufacturer need the ending [CUSTOM]; pin sleeves are taken under
    // any name.
    return Group(ReadGroups<TSleeveInfo>(path, ImplantSleeve),
                 [](const QString& name) { return name.endsWith("[CUSTOM]"); });
}
SleeveMap TSleeveDb::parsePinSleeves(const QString& path) {
    return Group(ReadGroups<TSleeveInfo>(path, PinSleeve), [](const QString&) { return true; });
}

void TSleeveDb::mergeSleeves(SleeveMap& target, const SleeveMap& source) {
    // Indexing creates a missing manufacturer, so new groups come in whole and known ones are
    // merged by full name.
    for (const auto& [manufacturer, sleeves] : source)
        MergeByName(target[manufacturer], sleeves, &TSleeveInfo::originalName);
}

bool TSleeveDb::Find(const SleeveMap& sleeves, const QString& name, TSleeveInfo& out) {
    const auto pair = SleeveUtil::parseSleeveNamePair(name);
    // A name without two parts finds nothing here, so sleeves of the CUSTOM group can't be reached
    // this way. On failure `out` stays as it was.
    const auto group = pair ? sleeves.find(pair->first) : sleeves.end();
    if (group == sleeves.end()) return false;
    for (const TSleeveInfo& sleeve : group->second) {
        if (QString::fromStdString(sleeve.model) != pair->second) continue;
        out = sleeve;
        return true;
    }
    return false;
}

bool TSleeveDb::ReadMesh(const QString& folder, const std::string& guid, std::vector<char>& out) const {
    // The GUID comes from a text file and becomes part of a path.
    static const QRegularExpression plain(QStringLiteral("\\A[\\w{}-]+\\z"));
    const QString name = QString::fromStdString(guid);
    // Slashes and dots don't match, so the name can't lead out of its folder; an empty GUID fails
    // too. \\z refuses a trailing line break, which $ would let through.
    if (!plain.match(name).hasMatch()) return false;
    const QByteArray bytes = legacy::ReadPackedMesh(QStringLiteral("%1/%2/%3.stl").arg(libraryFolder, folder, name));
    if (bytes.isEmpty()) return false;
    // Assigned after both checks, so a failed read leaves the caller's buffer unchanged.
    out.assign(bytes.begin(), bytes.end());
    return true;
}

bool TSleeveDb::getImplantModelFile(const std::string& guid, std::vector<char>& out) const {
    return ReadMesh(QStringLiteral("Models/implant_models"), guid, out);
}
bool TSleeveDb::getImplantSleeveFile(const std::string& guid, std::vector<char>& out) const {
    return ReadMesh(QStringLiteral("Sleeves/implant_sleeves"), guid, out);
}
bool TSleeveDb::getPinSleeveFile(const std::string& guid, std::vector<char>& out) const {
    return ReadMesh(QStringLiteral("Sleeves/pin_sleeves"), guid, out);
}

namespace SleeveUtil {

SleeveList toList(const SleeveMap& sleeves) {
    return {sleeves.begin(), sleeves.end()};
}

SleeveList sortCustomFirst(SleeveList sleeves) {
    const auto custom =
        std::find_if(sleeves.begin(), sleeves.end(), [](const auto& group) { return group.first == kCustom; });
    // Rotating up to and including the custom group moves it to the front and keeps the others in
    // order: A, B, CUSTOM, C becomes CUSTOM, A, B, C.
    if (custom != sleeves.end()) std::rotate(sleeves.begin(), custom, custom + 1);
    return sleeves;
}

std::unique_ptr<std::pair<QString, QString>> parseSleeveNamePair(const QString& name) {
    const QStringList parts = name.split(QStringLiteral("__"));
    // Null means that there is no pair. \"A__B__C\" has three parts and is refused, while \"A__\"
    // passes with an empty model.
    return parts.size() == 2 ? std::make_unique<std::pair<QString, QString>>(parts[0], parts[1]) : nullptr;
}

SleeveMap getSleeveReferenceMap(const std::vector<std::string>& references, const SleeveMap& sleeves) {
    SleeveMap result;
    // Sleeves appear within their group in the order of the references. Unknown references are
    // skipped, and one that is listed twice adds its sleeve twice.
    for (const std::string& reference : references) {
        const auto pair = parseSleeveNamePair(QString::fromStdString(reference));
        const auto group = pair ? sleeves.find(pair->first) : sleeves.end();
        if (group == sleeves.end()) continue;
        for (const TSleeveInfo& sleeve : group->second)
            if (sleeve.originalName == reference) result[pair->first].push_back(sleeve);
    }
    return result;
}

bool valueInList(const std::string& value, const std::vector<std::string>& list) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

}  // namespace SleeveUtil
}  // namespace stllib
