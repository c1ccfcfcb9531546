#pragma once

#include <QAbstractListModel>
#include <QSortFilterProxyModel>

#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/ProjectDataModel.h"

/// Objects of the database in a list for QML: each row gives the object and one of its properties, by
/// which views sort or filter.
class ObjectListModel : public QAbstractListModel {
    Q_OBJECT
public:
    enum Role { ObjectRole = Qt::UserRole + 1, PropertyRole };

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_objects.size(); }
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override { return {{ObjectRole, m_role}, {PropertyRole, m_property}}; }

protected:
    /// `property` has a change signal.
    ObjectListModel(const char* role, const char* property, QObject* parent)
        : QAbstractListModel(parent), m_role(role), m_property(property) {}

    void Set(const QObjectList& objects);
    void Add(QObject* object);
    void Remove(QObject* object);

private slots:
    void Refresh();

private:
    void Follow(QObject* object);

    const QByteArray m_role, m_property;
    QObjectList m_objects;
};

/// The planning projects of the chosen study.
class ProjectListModel : public ObjectListModel {
public:
    explicit ProjectListModel(QObject* parent = nullptr)
        : ObjectListModel("projectObject", "lastModifiedDateTime", parent) {}
    void setProjects(const std::vector<ProjectDataModel*>& projects) { Set({projects.begin(), projects.end()}); }
    void addProject(ProjectDataModel* project) { Add(project); }
    void removeProject(ProjectDataModel* project) { Remove(project); }
};

/// The same, the one that was saved last first.
class ProjectProxyModel : public QSortFilterProxyModel {
public:
    explicit ProjectProxyModel(ProjectListModel* projects) {
        setSortRole(ObjectListModel::PropertyRole);
        setSourceModel(projects);
        sort(0, Qt::DescendingOrder);
    }
};

/// The other files of the chosen study.
class FileListModel : public ObjectListModel {
public:
    explicit FileListModel(QObject* parent = nullptr) : ObjectListModel("fileObject", "type", parent) {}
    void setFiles(const std::vector<FileItemModel*>& files) { Set({files.begin(), files.end()}); }
    void addFile(FileItemModel* file) { Add(file); }
    void removeFile(FileItemModel* file) { Remove(file); }
};

/// The files of one type.
class FileProxyModel : public QSortFilterProxyModel {
public:
    FileProxyModel(FileListModel* files, const QString& type) {
        setFilterRole(ObjectListModel::PropertyRole);
        setFilterFixedString(type);
        setSourceModel(files);
    }
};
