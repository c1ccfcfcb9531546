#pragma once

#include <QString>

#include "foundation/Result.h"

namespace stllib {

/// A catalogue as makers hand it out: one JSON file, and meshes beside it or in a folder below.
struct CatalogueFolder {
    QString catalogueFile;
    QString stlFolder;
};

/// Looks for it in the folder, then in the folders below.
::Result<CatalogueFolder> findCatalogue(const QString& folder);

}  // namespace stllib
