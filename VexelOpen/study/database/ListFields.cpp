/*
 * Writes the declarations that stand before the rows of a list file: a METADATA element with one
 * FIELD for each entry of a fixed table. The table alone decides what is declared; the rows aren't
 * looked at, and nothing here holds them to a type or width. The caller has the enclosing element
 * open already and writes the rows afterwards.
 */
#include "VexelOpen/study/database/ListFields.h"

#include <QXmlStreamWriter>
#include <vector>

namespace {

// All parts are text because they are written as they stand. An empty width or subtype means that
// the attribute is left out, so most entries can end after the type.
struct Field {
    const char* name;
    const char* type;
    const char* width = "";
    const char* subtype = "";
};

const std::vector<Field>& Fields(DatabaseListId list) {
    // The list's number is the index, so the order has to be that of DatabaseListId: studies,
    // series, images, doctors. `DatabaseList::Ids` and `ListFile::Name` count on the same order.
    // The entry for doctors is empty, which gives a FIELDS element without content.
    static const std::vector<Field> fields[] = {
        {
            {"study_instance_UID", "string", "200"},
            {"study_instance_UID_real", "string", "200"},
            {"patient_name", "string", "27"},
            {"patient_id_num", "string", "100"},
            {"patient_dob", "dateTime"},
            {"patient_address", "string", "6"},
            {"patient_sex", "string", "6"},
            {"study_description", "string", "22"},
            {"study_datetime", "dateTime"},
            {"study_accession_no", "string", "7"},
            {"study_code", "string", "5"},
            {"study_modalities", "string", "2"},
            {"study_inst_name", "string", "24"},
            {"study_ref_phy_name", "string", "13"},
            {"study_comment", "bin.hex", "", "Text"},
            {"images_count", "i4"},
            {"created_at", "dateTime"},
        },
        {
            {"study_instance_UID", "string", "200"},
            {"series_instance_UID", "string", "200"},
            {"series_instance_UID_real", "string", "200"},
            {"series_type", "i4"},
            {"series_description", "string", "20"},
            {"series_code", "string", "3"},
            {"series_datetime", "dateTime"},
            {"series_modality", "string", "20"},
            {"series_thickness", "string", "20"},
            {"series_spacing", "string", "20"},
            {"images_count", "i4"},
            {"project_filename", "string", "255"},
            {"series_comment", "string", "255"},
        },
        {
            {"series_instance_UID", "string", "200"},
            {"image_filename", "string", "255"},
            {"image_instance_number", "i4"},
            {"image_type", "i4"},
            {"image_comment", "string", "8"},
            {"image_datetime", "dateTime"},
        },
        {},
    };
    return fields[static_cast<int>(list)];
}

}  // namespace

void WriteFields(QXmlStreamWriter& xml, DatabaseListId list) {
    xml.writeStartElement("METADATA");
    xml.writeStartElement("FIELDS");
    for (const Field& field : Fields(list)) {
        xml.writeEmptyElement("FIELD");
        xml.writeAttribute("attrname", field.name);
        xml.writeAttribute("fieldtype", field.type);
        // "patient_name" gets WIDTH 27 and no SUBTYPE, "study_comment" gets SUBTYPE Text and no
        // WIDTH, and "created_at" gets neither.
        if (*field.width) xml.writeAttribute("WIDTH", field.width);
        if (*field.subtype) xml.writeAttribute("SUBTYPE", field.subtype);
    }
    // Closes FIELDS, so that PARAMS stands beside it within METADATA. The empty elements need no
    // end of their own.
    xml.writeEndElement();
    xml.writeEmptyElement("PARAMS");
    xml.writeEndElement();
}
