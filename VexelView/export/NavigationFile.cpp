/*
 * Builds a JSON text with two lists: the implants with their position and two axes, and the marker
 * surfaces with their middles. An item counts only if it has a mesh and isn't deleted. Points go
 * from volume units to millimetres and then through the given frame; directions go through the
 * frame alone.
 */
#include "VexelView/export/NavigationFile.h"

#include <json/json.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/scene/TObject3DCollection.h"

namespace {

/// Readers expect texts, not numbers.
Json::Value Xyz(const ml::vec3d& v) {
    Json::Value value;
    // Rounded to float first, then printed with six decimals: 123.456789 becomes "123.456787".
    for (int a = 0; a < 3; ++a)
        value[std::string(1, "xyz"[a])] = QString::number(double(float(v[a])), 'f', 6).toStdString();
    return value;
}

}  // namespace

QByteArray NavigationJson(const TObject3DCollection& items, const TRawData& volume, const ExportFrame& frame) {
    Json::Value root;
    // Both keys exist even without entries, then as null. The first append turns the null into a
    // list.
    root["implants"] = root["markers"] = Json::nullValue;
    for (const TObject3D* const object : items.AllItems()) {
        const auto* const item = dynamic_cast<const TItem3D*>(object);
        const TPolyObjectVTK* const body = item && !item->IsDeleted() ? item->GetPolyObjectVTK() : nullptr;
        if (!body) continue;
        Json::Value entry;
        entry["name"] = item->GetDisplayText().toStdString();
        if (item->GetType() == _IMPLANT_OBJECT) {
            entry["position"] = Xyz(frame.Point(ml::vec3d(volume.Convert3D_mm(item->GetOrigin()).v)));
            entry["axis"]["x"] = Xyz(frame.Direction(ml::vec3d(item->Pose().Up.v)));
            entry["axis"]["z"] = Xyz(frame.Direction(ml::vec3d(item->Pose().Axis.v)));
            root["implants"].append(entry);
        } else if (item->GetSubType() == _STL_OBJECT || item->GetType() == _STL_OBJECT) {
            // Both texts must fit: a surface named "Other" and shown as "Marker 2" counts, one
            // named "Anatomy" doesn't.
            const bool marker = item->GetName().contains("other", Qt::CaseInsensitive) &&
                                item->GetDisplayText().contains("marker", Qt::CaseInsensitive);
            if (!marker) continue;
            // The middle of the bounding box, not the mean of the points. At takes it from the
            // mesh's own coordinates to the volume's.
            entry["center"] =
                Xyz(frame.Point(ml::vec3d(volume.Convert3D_mm(body->At(ml::vec3d(body->Mesh().Bounds().center()))).v)));
            root["markers"].append(entry);
        }
    }
    return QByteArray::fromStdString(Json::writeString(Json::StreamWriterBuilder(), root));
}
