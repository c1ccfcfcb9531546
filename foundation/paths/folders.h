#pragma once

#include <QString>
#include <string>

// All of these only build names; none creates a folder.

/// The user's data folder of this edition, with a separator at its end.
QString getUserTempDir();

std::string getSTLLibraryDir();
QString getSTLApiDir();
QString getTempDecsDir();

std::string getCADAssetDir();
std::string getCADUserLibrariesDir();
std::string getCADImplantAssetDir();
std::string getCADAnalogAssetDir();
std::string getCADTeethAssetDir();
std::string getCADCrossSectionAssetDir();
