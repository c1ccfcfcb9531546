/*
 * Holds one doctor and translates both fields to and from their keys; unknown keys read as empty
 * and are ignored when set.
 */
#pragma once

#include <QString>
#include <QUuid>

struct TDoctorInfo {
    QUuid id;
    QString name;

    QString returnValue(const QString& key) const {
        if (key == "doctor_uuid") return id.toString();
        return key == "doctor_name" ? name : QString();
    }
    void setValue(const QString& key, const QString& value) {
        if (key == "doctor_uuid") id = QUuid(value);
        if (key == "doctor_name") name = value;
    }
};
