#pragma once

#include <QString>
#include <QVector>

#include "VexelView/scene/ObjectTypes.h"

class TObject3D;

/// A line under an object of the plan: the whole object (_BASE_OBJECT) or one of an implant's parts.
struct ObjectSubitemModel {
    QString text;
    TObjectType part = _BASE_OBJECT;
};

/// An object as the list shows it.
struct ObjectModel {
    QString name;
    TObject3D* object = nullptr;
    QVector<ObjectSubitemModel> subitems;
};
