#pragma once

#include <QHash>
#include <memory>
#include <mutex>

#include "VexelOpen/study/database/DatabaseList.h"
#include "foundation/Result.h"

/// The image lists of all studies, each in the folder of its study. A list is read when somebody asks for it, so
/// what a start or an import costs doesn't depend on how many images there are in all.
///
/// Any thread may read; a change must be alone.
class ImageLists {
public:
    using List = std::shared_ptr<DatabaseList>;

    /// Forgets all lists and uses those of this database folder.
    void Open(const QString& folder);

    /// Empty when the study has no images; fails when its list is damaged.
    Result<List> Of(const QString& study) const;
    /// Ids of the studies with images.
    QStringList Studies() const;

    /// The lists that a change touches, by study. Fails when one is damaged.
    using Lists = QHash<QString, List>;
    Result<Lists> ListsFor(const DatabaseChange& change) const;
    /// Changes them in memory.
    void Apply(const DatabaseChange& change, const Lists& lists);
    /// Writes the changed lists. What each was before stays in the folder of copies.
    Status Write();

    /// Takes the rows of the one list for all studies that older databases have.
    Status TakeOver(const DatabaseList& whole);

    /// The copies begin anew: from now on they tell what the lists are at this moment.
    Status BeginCopies();
    /// Which copies take the place of which lists, when everything is to be as it was then. An empty copy stands for a
    /// list that wasn't there.
    std::vector<std::pair<QString, QString>> Copies() const;

private:
    QString Folder(const QString& study) const { return m_folder + "/Storage/" + study; }
    Status Copy(const QString& study) const;
    void Forget() const;

    struct Entry {
        List list;
        bool isChanged = false;
    };
    QString m_folder;
    mutable std::mutex m_mutex;
    mutable QHash<QString, Entry> m_lists;
};
