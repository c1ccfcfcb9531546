#pragma once

#include <QStringList>
#include <map>
#include <optional>
#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"

/// A denture as another program has written it into a folder, in that program's frame. Its surfaces stay in their
/// files.
struct ForeignDenture {
    struct Tooth {
        int number = 0;
        std::vector<ml::vec3f> pocket;          ///< where the base ends on it
        std::optional<ml::vec3f> origin, axis;  ///< of the way out of its pocket
        std::optional<ml::vec3f> off;           ///< the way off the jaw; one of its teeth tells it
    };
    /// A body, as construction infos list them.
    struct File {
        QString path, type;
        std::vector<int> teeth;
        std::optional<teeth::ToothPose> turn;
    };
    std::vector<Tooth> teeth;
    std::vector<File> files;
    std::map<QString, QString> surfaces;  ///< the files of those that make up the base, such as "BaseTop"

    Tooth* Find(int number);
    Tooth& Add(int number);

    /// Of the folder's construction infos or, without any, of its files with points and surfaces.
    static std::vector<ForeignDenture> Read(const QString& folder);
    /// The files that tell of teeth: construction infos or, without any, points.
    static QStringList DescriptionsIn(const QString& folder);
    /// What the files have in common in their names.
    static QString NameOf(const QString& folder);
};
