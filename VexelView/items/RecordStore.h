#pragma once

#include <QString>

#include "VexelView/items/CatalogueRecords.h"

class QColor;
class xVarororAzerudiDocument;

/// Catalogue records in the planning project. `prefix` ends in "::". Meshes are kept with them, so that a plan doesn't
/// depend on the catalogue. Missing numbers leave a record as it is, missing texts become empty.
namespace records {

void Save(xVarororAzerudiDocument& document, const QString& prefix, const TImplantInfo& info);
void Save(xVarororAzerudiDocument& document, const QString& prefix, const TAbutmentInfo& info);
void Save(xVarororAzerudiDocument& document, const QString& prefix, const TPinInfo& info);
void Save(xVarororAzerudiDocument& document, const QString& prefix, const TSleeveInfo& info);
void Save(xVarororAzerudiDocument& document, const QString& prefix, const TModelInfo& info);

// Without the mesh, for lists.
void SaveTexts(xVarororAzerudiDocument& document, const QString& prefix, const TImplantInfo& info);
void SaveTexts(xVarororAzerudiDocument& document, const QString& prefix, const TAbutmentInfo& info);
/// As an embedded file.
void SaveMesh(xVarororAzerudiDocument& document, const QString& path, const ItemMeshPtr& mesh, const std::string& name);

// A failure names what couldn't be read.
Status Load(const xVarororAzerudiDocument& document, const QString& prefix, TImplantInfo& info);
Status Load(const xVarororAzerudiDocument& document, const QString& prefix, TAbutmentInfo& info);
Status Load(const xVarororAzerudiDocument& document, const QString& prefix, TPinInfo& info);
Status Load(const xVarororAzerudiDocument& document, const QString& prefix, TSleeveInfo& info);
Status Load(const xVarororAzerudiDocument& document, const QString& prefix, TModelInfo& info);

}  // namespace records
