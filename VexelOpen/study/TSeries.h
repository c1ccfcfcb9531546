#pragma once

#include <utility>

#include "VexelOpen/study/KeyedRecord.h"

/// One series of a study, as the patient lists keep it.
struct TSeries : KeyedRecord<TSeries> {
    QString studyId;
    QString seriesId;
    QString dicomId;
    QString type;
    QString description;
    QString comment;
    QString code;
    QString date;
    QString modality;
    QString thickness;
    QString spacing;
    QString projectFile;
    QString bodyPart;
    QString protocol;
    QString imagesCount = "0";
    QString frames = "0";  ///< of a file that holds several

    /// Pictures saved from the planner are listed as a series of their own, which holds no scan.
    static constexpr char savedImages[] = "SavedImages";
    bool isScan() const { return seriesId != savedImages; }

    static constexpr std::pair<const char*, QString TSeries::*> keys[] = {
        {"study_instance_UID", &TSeries::studyId},
        {"series_instance_UID", &TSeries::seriesId},
        {"series_instance_UID_real", &TSeries::dicomId},
        {"series_type", &TSeries::type},
        {"series_description", &TSeries::description},
        {"series_comment", &TSeries::comment},
        {"series_datetime", &TSeries::date},
        {"series_modality", &TSeries::modality},
        {"series_thickness", &TSeries::thickness},
        {"series_spacing", &TSeries::spacing},
        {"project_filename", &TSeries::projectFile},
        {"body_part_examined", &TSeries::bodyPart},
        {"protocol_name", &TSeries::protocol},
        {"images_count", &TSeries::imagesCount},
    };
};
