/*
 * Holds one row of the image list as strings; `keys` pairs each key with its member, so a new
 * field needs an entry there to have a key.
 */
#pragma once

#include <utility>

#include "VexelOpen/study/KeyedRecord.h"

/// One image file of a series.
struct TDImage : KeyedRecord<TDImage> {
    QString seriesId;
    QString fileName;
    QString number = "0";
    QString type;
    QString comment;
    QString date;

    static constexpr std::pair<const char*, QString TDImage::*> keys[] = {
        {"series_instance_UID", &TDImage::seriesId}, {"image_filename", &TDImage::fileName},
        {"image_instance_number", &TDImage::number}, {"image_type", &TDImage::type},
        {"image_comment", &TDImage::comment},        {"image_datetime", &TDImage::date},
    };
};
