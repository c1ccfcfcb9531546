/*
 * Builds the names of the working folders. Most lie below the home folder, which is looked up at
 * each call, so a changed home shows in the next result; getUserTempDir starts from the platform's
 * configuration folder instead.
 */
#include "foundation/paths/folders.h"

#include <QDir>

#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "platform/folders.h"

namespace {

QString BelowHome(const char* name) {
    // The home folder already ends in a slash, and absolutePath removes the doubled one: "/data/"
    // and "stldb" give "/data/stldb", without a slash at the end.
    return QDir(HOMEDIR + '/' + name).absolutePath();
}

std::string Asset(const char* name) {
    // One level deeper, as in "/data/stlcaddb/cad_cross_sections".
    return QDir(QString::fromStdString(getCADAssetDir()) + '/' + name).absolutePath().toStdString();
}

}  // namespace

QString getUserTempDir() {
    return platform::ConfigFolder() + '/' + getEditionFolder() + '/';
}

std::string getSTLLibraryDir() {
    return BelowHome("stldb").toStdString();
}
QString getSTLApiDir() {
    return BelowHome("stlcache");
}
QString getTempDecsDir() {
    return QDir(HOMEDIR).filePath("tmp/decs");
}

std::string getCADAssetDir() {
    return BelowHome("stlcaddb").toStdString();
}
std::string getCADUserLibrariesDir() {
    return BelowHome("caduserdb").toStdString();
}
std::string getCADImplantAssetDir() {
    return Asset("cad_implant_libraries");
}
std::string getCADAnalogAssetDir() {
    return Asset("cad_analog_libraries");
}
std::string getCADTeethAssetDir() {
    return Asset("cad_teeth_libraries");
}
std::string getCADCrossSectionAssetDir() {
    return Asset("cad_cross_sections");
}
