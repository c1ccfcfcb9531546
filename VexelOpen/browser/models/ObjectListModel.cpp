/*
 * Serves a flat list of QObjects to views and reports a change of the one watched property as a
 * change of its row. Set, Add and Remove alter the list between Qt's begin and end calls. They
 * also connect or disconnect the objects, whose signals lead to Refresh.
 */
#include "VexelOpen/browser/models/ObjectListModel.h"

#include <QMetaProperty>

QVariant ObjectListModel::data(const QModelIndex& index, int role) const {
    if (index.row() < 0 || index.row() >= m_objects.size()) return {};
    QObject* const object = m_objects[index.row()];
    if (role == ObjectRole) return QVariant::fromValue(object);
    return role == PropertyRole ? object->property(m_property) : QVariant();
}

void ObjectListModel::Set(const QObjectList& objects) {
    if (m_objects == objects) return;
    beginResetModel();
    for (QObject* object : m_objects) object->disconnect(this);
    m_objects = objects;
    for (QObject* object : m_objects) Follow(object);
    endResetModel();
}

void ObjectListModel::Add(QObject* object) {
    if (m_objects.contains(object)) return;
    beginInsertRows({}, m_objects.size(), m_objects.size());
    m_objects.append(object);
    Follow(object);
    endInsertRows();
}

void ObjectListModel::Remove(QObject* object) {
    const int row = m_objects.indexOf(object);
    if (row < 0) return;
    // Otherwise a later signal would reach Refresh for an object without a row, where indexOf
    // gives -1.
    object->disconnect(this);
    beginRemoveRows({}, row, row);
    m_objects.removeAt(row);
    endRemoveRows();
}

void ObjectListModel::Follow(QObject* object) {
    const QMetaObject* const type = object->metaObject();
    // The property is known only by name at run time, so both ends are looked up in the
    // meta-objects. Refresh has to stay a slot for this.
    const QMetaMethod refresh = metaObject()->method(metaObject()->indexOfSlot("Refresh()"));
    connect(object, type->property(type->indexOfProperty(m_property)).notifySignal(), this, refresh);
}

void ObjectListModel::Refresh() {
    const QModelIndex row = index(m_objects.indexOf(sender()));
    emit dataChanged(row, row, {PropertyRole});
}
