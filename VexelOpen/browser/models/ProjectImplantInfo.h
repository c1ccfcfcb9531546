/*
 * Holds one implant's texts as a plain value that QML reads by property name; the project loader
 * fills it and appends it to a QVariantList.
 */
#pragma once

#include <QString>

/// One planned implant with its abutment, as a project's row lists it.
struct ProjectImplantInfo {
    // Properties of a gadget have no change signals, so QML sees new values when the whole list is
    // replaced.
    Q_GADGET
    Q_PROPERTY(QString tooth MEMBER tooth)
    Q_PROPERTY(QString implantManufacturer MEMBER implantManufacturer)
    Q_PROPERTY(QString implantSize MEMBER implantSize)
    Q_PROPERTY(QString implantName MEMBER implantName)
    Q_PROPERTY(QString abutmentManufacturer MEMBER abutmentManufacturer)
    Q_PROPERTY(QString abutmentSize MEMBER abutmentSize)
    Q_PROPERTY(QString abutmentName MEMBER abutmentName)
    Q_PROPERTY(QString implantSellingCode MEMBER implantSellingCode)
    Q_PROPERTY(QString abutmentSellingCode MEMBER abutmentSellingCode)

public:
    QString tooth, implantManufacturer, implantSize, implantName, implantSellingCode;
    QString abutmentManufacturer, abutmentSize, abutmentName, abutmentSellingCode;
};
// QVariant::fromValue in ReadImplants depends on this.
Q_DECLARE_METATYPE(ProjectImplantInfo)
