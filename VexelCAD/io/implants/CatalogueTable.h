#pragma once

#include <QStringList>
#include <vector>

/// The rows of a table that ships with the catalogues, without its header: texts between semicolons. It may be
/// enciphered. Found by its name in the first folder that has it; empty when there is none.
std::vector<QStringList> ReadCatalogueTable(const QString& name, const QStringList& folders);
/// Where such tables are: those of the installation, and those that came with the program.
QStringList CatalogueTableFolders();
