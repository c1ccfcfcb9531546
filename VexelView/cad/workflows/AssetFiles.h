#pragma once

#include <QStringList>

#include "foundation/Job.h"

/// Turns the files of libraries, in a folder and all below it, into the enciphered forms that the program loads, and
/// back. The originals stay. Both return the files that couldn't be turned.
namespace AssetFiles {

/// What becomes of meshes; other files are always enciphered as with Xstl.
enum class Form : int { Xstl = 0, Estl = 1, Expdc = 2 };

QStringList Encrypt(const QString& folder, Form form, Job& job = Job::Silent());
QStringList Decrypt(const QString& folder, Job& job = Job::Silent());

}  // namespace AssetFiles
