#include "VexelView/export/PlanMeshes.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QSaveFile>
#include <QSet>
#include <optional>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/scene/TObject3DCollection.h"

namespace {

/// A kind of body: the word for the file of a single one, and for the file of all.
struct Group {
    const char *One, *All;
    std::function<std::vector<const TPolyObjectVTK*>(const TPin&)> Bodies;
};

std::vector<const TPolyObjectVTK*> Shown(std::initializer_list<const TPolyObjectVTK*> bodies) {
    std::vector<const TPolyObjectVTK*> shown;
    for (const TPolyObjectVTK* const body : bodies) {
        if (body && body->GetVisibility()) shown.push_back(body);
    }
    return shown;
}

const TImplant* AsImplant(const TPin& pin) {
    const auto* const implant = dynamic_cast<const TImplant*>(&pin);
    return implant && implant->GetType() == _IMPLANT_OBJECT ? implant : nullptr;
}

std::vector<const TPolyObjectVTK*> Part(const TPin& pin, TObjectType part) {
    const TImplant* const implant = AsImplant(pin);
    return implant ? Shown({implant->GetPartPolyObject(part)}) : std::vector<const TPolyObjectVTK*>{};
}

const std::vector<Group>& Groups() {
    static const std::vector<Group> groups{
        {"_Implant", "_Implants",
         [](const TPin& pin) {
             const TImplant* const implant = AsImplant(pin);
             return implant ? Shown({implant->GetPolyObjectVTK(), implant->GetPartPolyObject(_ABUTMENT_OBJECT)})
                            : std::vector<const TPolyObjectVTK*>{};
         }},
        {"_Pin", "_Pins",
         [](const TPin& pin) {
             return pin.GetType() == _PIN_OBJECT ? Shown({pin.GetPolyObjectVTK()})
                                                 : std::vector<const TPolyObjectVTK*>{};
         }},
        {"_PrimaryScanAbutment", "_PrimaryScanAbutments",
         [](const TPin& pin) { return Part(pin, _PRIMARY_SCAN_ABUTMENT_OBJECT); }},
        {"_SecondaryScanAbutment", "_SecondaryScanAbutments",
         [](const TPin& pin) { return Part(pin, _SECONDARY_SCAN_ABUTMENT_OBJECT); }},
        {"_Sleeve", "_Sleeves", [](const TPin& pin) { return Shown({pin.GetSleevePolyObject()}); }},
    };
    return groups;
}

/// A plan's names are free text; files have rules.
QString FileWord(const QString& name) {
    return QString(name).replace(QRegularExpression("[\\\\/:*?\"<>|\\x00-\\x1f]"), "-").trimmed();
}

QByteArray Stl(const MeshFile& file, const TRawData& volume) {
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const TPolyObjectVTK* const body : file.Bodies) {
        const auto first = int(points.size());
        for (const ml::vec3f& p : body->Mesh().Points()) {
            const MmPoint mm = volume.Convert3D_mm(body->At({p.x, p.y, p.z}));
            points.push_back({float(mm.v[0]), float(mm.v[1]), float(mm.v[2])});
        }
        for (ml::triangle_ids ids : body->Mesh().Triangles()) {
            for (auto& id : ids) id += first;
            triangles.push_back(ids);
        }
    }
    return ItemMesh(points, triangles).ToStl();
}

}  // namespace

std::vector<MeshFile> MeshFiles(const TObject3DCollection& items, MeshSet set) {
    std::vector<const TObject3D*> shown;
    for (const TObject3D* const item : items.AllItems()) {
        if (!item->IsDeleted() && item->IsVisible()) shown.push_back(item);
    }
    std::vector<MeshFile> files;
    QSet<QString> taken;
    const auto add = [&](QString suffix, std::vector<const TPolyObjectVTK*> bodies) {
        if (bodies.empty()) return;
        while (taken.contains(suffix)) suffix += '_';
        taken.insert(suffix);
        files.push_back({suffix, std::move(bodies)});
    };
    if (set != MeshSet::Anatomy) {
        for (const Group& group : Groups()) {
            std::vector<const TPolyObjectVTK*> all;
            for (const TObject3D* const item : shown) {
                const auto* const pin = dynamic_cast<const TPin*>(item);
                if (!pin) continue;
                auto bodies = group.Bodies(*pin);
                if (set == MeshSet::Separate)
                    add('_' + FileWord(item->GetDisplayText()) + group.One, std::move(bodies));
                else
                    all.insert(all.end(), bodies.begin(), bodies.end());
            }
            add(group.All, std::move(all));
        }
    }
    for (const TObject3D* const item : shown) {
        const QString word = '_' + FileWord(item->GetDisplayText());
        if (const auto* const nerve = dynamic_cast<const TNerve*>(item)) {
            if (nerve->GetPolyObject()) add(word, {nerve->GetPolyObject()});
        } else if (item->GetSubType() == _STL_OBJECT || item->GetType() == _STL_OBJECT) {
            const auto* const body = dynamic_cast<const TItem3D*>(item);
            if (body && body->GetPolyObjectVTK())
                add(word + (item->GetType() == _TOOTH_OBJECT ? "_waxup" : ""), {body->GetPolyObjectVTK()});
        }
    }
    return files;
}

Result<int> WriteMeshes(const QString& stem, const std::vector<MeshFile>& files, const TRawData& volume,
                        const std::function<bool()>& overwrite) {
    std::optional<bool> replace;
    int written = 0;
    for (const MeshFile& one : files) {
        const QString path = stem + one.Suffix + ".stl";
        if (QFileInfo::exists(path)) {
            if (!replace) replace = overwrite();
            if (!*replace) continue;
        }
        const QByteArray bytes = Stl(one, volume);
        QSaveFile file(path);
        if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush() || !file.commit())
            return Fail(Failure::Kind::Io, ("Error writing file:" + path + '\n' + file.errorString()).toStdString());
        ++written;
    }
    return written;
}
