#pragma once

#include <QDateTime>
#include <QStringList>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/project/CadFiles.h"
#include "foundation/Job.h"

/// A file that holds these voxels, as long as nobody writes into it.
struct VoxelFile {
    QString Path;
    std::string Sum;
    qint64 Size = -1;
    QDateTime Changed;

    /// What is at the path now.
    static VoxelFile At(const QString& path, const std::string& sum);
    bool Holds(const std::string& sum) const;
};

/// Everything that one save writes, as it was at one moment. It can be written on any thread.
struct PlanRecord {
    xVarororAzerudiDocument Main;     ///< views, measurements, the volume's grid
    xVarororAzerudiDocument Objects;  ///< implants, pins, curves, meshes
    xVarororAzerudiDocument Summary;  ///< for lists and other viewers
    QByteArray Order;                 ///< for production
    std::span<const short> Voxels;
    std::shared_ptr<const void> Owner;  ///< of the voxels, when they are a copy
    std::string VoxelSum;
    cadfiles::Snapshot Cad;  ///< null: the files that are there stay
};

/// What a project's files hold.
struct PlanDocuments {
    xVarororAzerudiDocument Main, Objects;
    std::vector<std::string> MainTags, ObjectTags;  ///< the topmost ones, in order
    std::string VoxelSum;                           ///< of those on which the plan was made, when the project tells
    QStringList Problems;                           ///< what is missing or damaged, in sentences for the user
};

/// Writes all files of the project `name`, checks them and puts them in place together; after a failure the old ones
/// are there. `known` saves writing voxels that are on the disk already and tells of the new file afterwards.
/// `brief`: the project won't outlive this session, and may share its voxels with another one.
Status WritePlan(const QString& folder, const QString& name, PlanRecord record, VoxelFile& known, bool brief = false,
                 Job& job = Job::Silent());

/// Reads as much as there is.
PlanDocuments ReadPlan(const QString& folder, const QString& name);
