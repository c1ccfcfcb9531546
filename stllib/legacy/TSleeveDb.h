#pragma once

#include <QString>
#include <map>
#include <memory>
#include <vector>

#include "stllib/legacy/records.h"

namespace stllib {

/// Sleeves by manufacturer.
using SleeveMap = std::map<QString, std::vector<TSleeveInfo>>;

/// Reads the guide sleeves and the pins' sleeves once. Missing files hold none. The user's own files only add.
class TSleeveDb {
public:
    /// `libraryFolder` holds the meshes that sleeves and models name by GUID.
    TSleeveDb(const QString& databaseFolder, const QString& libraryFolder);

    const SleeveMap& getImplantSleeves() const { return implantSleeves; }
    const SleeveMap& getPinSleeves() const { return pinSleeves; }
    /// By "manufacturer__model". `out` stays as it is when there is none.
    bool getImplantSleeve(const QString& name, TSleeveInfo& out) const { return Find(implantSleeves, name, out); }
    bool getPinSleeve(const QString& name, TSleeveInfo& out) const { return Find(pinSleeves, name, out); }

    // False, with `out` as it was, when there is no such mesh or it is damaged.
    bool getImplantModelFile(const std::string& guid, std::vector<char>& out) const;
    bool getImplantSleeveFile(const std::string& guid, std::vector<char>& out) const;
    bool getPinSleeveFile(const std::string& guid, std::vector<char>& out) const;

    static SleeveMap parseImplantSleeves(const QString& path);
    static SleeveMap parsePinSleeves(const QString& path);
    static void mergeSleeves(SleeveMap& target, const SleeveMap& source);

private:
    static bool Find(const SleeveMap& sleeves, const QString& name, TSleeveInfo& out);
    bool ReadMesh(const QString& folder, const std::string& guid, std::vector<char>& out) const;

    SleeveMap implantSleeves;
    SleeveMap pinSleeves;
    QString databaseFolder;
    QString libraryFolder;
};

namespace SleeveUtil {

using SleeveList = std::vector<std::pair<QString, std::vector<TSleeveInfo>>>;

SleeveList toList(const SleeveMap& sleeves);
/// Moves the user's own sleeves to the front.
SleeveList sortCustomFirst(SleeveList sleeves);
/// Manufacturer and model, or null for a name that doesn't have these two parts.
std::unique_ptr<std::pair<QString, QString>> parseSleeveNamePair(const QString& name);
/// The sleeves of these full names.
SleeveMap getSleeveReferenceMap(const std::vector<std::string>& references, const SleeveMap& sleeves);
bool valueInList(const std::string& value, const std::vector<std::string>& list);

}  // namespace SleeveUtil
}  // namespace stllib
