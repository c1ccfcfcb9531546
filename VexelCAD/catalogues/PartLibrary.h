#pragma once

#include <QStringList>
#include <memory>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Libraries of prefabricated parts: a folder for each, below those of its manufacturer and its type.
namespace parts {

/// One body of a part.
struct Role {
    enum class Use {
        Needed,
        Optional,
        All,     ///< as many as there are
        Choice,  ///< one of several, or none: the user chooses
    };
    const char* name;  ///< of its element in the part's description
    TCADObjectType type;
    Use use;
    /// Of its file's name in a part without a description. The first role that fits counts.
    const char* pattern = nullptr;
    float opacity = 1;
};

/// A kind of library.
struct Sort {
    const char* title;
    const char* folder;  ///< of its libraries, among those of the installation, the cloud and the user
    QStringList levels;  ///< what the folders stand for, from above
    std::vector<Role> roles;
    const char* own = nullptr;  ///< the folder of what the user made, without further levels
};
extern const Sort Occlusors;  ///< plates that join printed models
extern const Sort Connectors;
extern const Sort Attachments;
extern const Sort Locators;

struct Part {
    struct File {
        const Role* role;
        QString path;
    };
    QString folder;
    QStringList names;  ///< of the folders, one for each level, and last of what was chosen, where there is a choice
    std::vector<File> files;
    bool scaling = true;  ///< whether the user may scale it
    bool own = false;
};
QStringList FoldersOf(const Sort& sort);
/// One for each choice. Folders that lack what a part needs are passed over. Reads no meshes.
Result<std::vector<Part>> Find(const Sort& sort, Job& job = Job::Silent());
Result<std::vector<Part>> Find(const Sort& sort, const QStringList& folders, const QString& own,
                               Job& job = Job::Silent());

struct Body {
    const Role* role;
    std::shared_ptr<xPolyData> mesh;  ///< as it lies in its file
};
Result<std::vector<Body>> Load(const Part& part);

/// What the user made of own meshes, as they are in files, one for each needed role. Fails with BadInput when the name
/// is empty or taken.
Result<Part> Add(const Sort& sort, const QString& name, const QStringList& meshes, bool scaling);
/// Both only for the user's own.
Status Rename(const Sort& sort, const Part& part, const QString& name);
Status Remove(const Part& part);

}  // namespace parts
