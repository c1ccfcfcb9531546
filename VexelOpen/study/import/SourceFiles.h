#pragma once

#include <QStringList>
#include <vector>

#include "VexelOpen/study/import/OddNames.h"

/// A file that an import has found, and what its name says that it is.
struct SourceFile {
    enum class Kind {
        Image,       ///< perhaps; only its content tells
        Project,     ///< part of a planning or CAD project, or a mesh
        DataFolder,  ///< folder with the data of a project, taken as one
        Picture,     ///< saved from the planner
        Document,
        Changes,  ///< corrections of the patient's data
        Ignored,
    };
    QString path;
    QString root;  ///< the folder that was given
    Kind kind = Kind::Image;
};

/// All files of the sources, in the order of their names. Hidden ones, links to folders and what lies below
/// `except` are passed over.
/// Some are only there while `names` lives.
std::vector<SourceFile> FindSourceFiles(const QStringList& sources, const QString& except, OddNames& names);
