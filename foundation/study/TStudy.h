#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <QUuid>
#include <QVariant>

/// One patient's study as the browser lists it. The texts are named as in the patient database.
struct TStudy {
    /// The text under a key of the database; empty for an unknown key.
    QString returnValue(const QString& key) const;
    /// Ignores an unknown key.
    void setValue(const QString& key, const QString& value);
    bool isCloudStudy() const { return studyType == 2 || studyType == 3; }

    QString study_instance_UID;  ///< also the name of the study's folder
    QString patient_name;
    QString patient_id_num;
    QString patient_dob;  ///< yyyyMMdd
    QString patient_address;
    QString patient_sex;
    QString study_description;
    QString study_datetime;
    QString study_accession_no;
    QString study_code;
    QString study_modalities;
    QString study_inst_name;
    QString study_ref_phy_name;
    QString study_comment;
    QString images_count = "0";
    QString study_instance_UID_real;
    QString import_date;
    QString created_at;
    QString is_cloned = "false";
    QString original_path_for_clones;
    QUuid doctor_uuid;

    bool isRemote = false;
    bool isMine = true;
    bool selectedForDelete = false;
    QString ownerName;
    QStringList sharedWith;
    QString studyStatus;
    QString doctorName;
    QDateTime lastModified;
    int studyType = 1;  ///< where it is kept: 2 and 3 mean in the cloud
    int productionType = 0;
    bool hasNotifications = false;
    bool isShared = false;
    int notificationCount = 0;
    qint64 remoteId = -1;
    QVariant statusColor;
    QString orderStatus;
};
