#include "VexelView/export/PlanMeshes.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <memory>
#include <optional>

#include "VexelView/export/NavigationFile.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/files/WriteFile.h"

namespace {

/// Of the plan, or made for the file.
using ExportBodies = std::vector<std::shared_ptr<const TPolyObjectVTK>>;

/// A kind of body: the word for the file of a single one, and for the file of all.
struct Group {
    const char *One, *All;
    std::function<ExportBodies(const TPin&)> Bodies;
};

/// Bodies of the plan, as far as they are shown.
ExportBodies Shown(std::initializer_list<const TPolyObjectVTK*> bodies) {
    ExportBodies shown;
    for (const TPolyObjectVTK* const body : bodies) {
        if (body && body->GetVisibility()) shown.emplace_back(std::shared_ptr<void>(), body);
    }
    return shown;
}

const TImplant* AsImplant(const TPin& pin) {
    const auto* const implant = dynamic_cast<const TImplant*>(&pin);
    return implant && implant->GetType() == _IMPLANT_OBJECT ? implant : nullptr;
}

ExportBodies Part(const TPin& pin, TObjectType part) {
    const TImplant* const implant = AsImplant(pin);
    return implant ? Shown({implant->GetPartPolyObject(part)}) : ExportBodies();
}

ExportBodies Axes(const TPin& pin) {
    const TImplant* const implant = AsImplant(pin);
    if (!implant || Part(pin, _ABUTMENT_OBJECT).empty()) return {};
    const auto [top, body] = implant->GetCenterlines();
    return top && body ? Shown({top, body}) : ExportBodies();
}

ExportBodies Made(std::shared_ptr<const TPolyObjectVTK> body) {
    return body ? ExportBodies{std::move(body)} : ExportBodies();
}

/// Guides and model tools are exported in pieces, for items that show theirs.
Group Guide(const char* one, const char* all, solids::GuidePart part) {
    return {one, all,
            [part](const TPin& pin) { return pin.GetGuidePolyObject() ? Made(pin.MakeGuide(part)) : ExportBodies(); }};
}
Group Model(const char* one, const char* all, solids::ModelPart part, bool pins = false) {
    return {one, all, [part, pins](const TPin& pin) {
                const bool wanted = pin.GetModelToolPolyObject() && (pin.GetType() == _PIN_OBJECT) == pins;
                return wanted ? Made(pin.MakeModelTool(part)) : ExportBodies();
            }};
}

const std::vector<Group>& Groups() {
    using solids::GuidePart, solids::ModelPart;
    static const std::vector<Group> groups{
        {"_Implant", "_Implants",
         [](const TPin& pin) {
             const TImplant* const implant = AsImplant(pin);
             return implant ? Shown({implant->GetPolyObjectVTK(), implant->GetPartPolyObject(_ABUTMENT_OBJECT)})
                            : ExportBodies();
         }},
        {"_Pin", "_Pins",
         [](const TPin& pin) {
             return pin.GetType() == _PIN_OBJECT ? Shown({pin.GetPolyObjectVTK()}) : ExportBodies();
         }},
        {"_PrimaryScanAbutment", "_PrimaryScanAbutments",
         [](const TPin& pin) { return Part(pin, _PRIMARY_SCAN_ABUTMENT_OBJECT); }},
        {"_SecondaryScanAbutment", "_SecondaryScanAbutments",
         [](const TPin& pin) { return Part(pin, _SECONDARY_SCAN_ABUTMENT_OBJECT); }},
        {"_Sleeve", "_Sleeves", [](const TPin& pin) { return Shown({pin.GetSleevePolyObject()}); }},
        Guide("_Guide_Support", "_Guide_Supports", GuidePart::Support),
        Guide("_Guide_Extrusion", "_Guide_Extrusions", GuidePart::Extrusion),
        Model("_Model_Analog", "_Model_Analogs", ModelPart::Analog),
        Model("_Model_TopExtrusion", "_Model_TopExtrusions", ModelPart::TopExtrusion),
        Model("_Model_BottomExtrusion", "_Model_BottomExtrusions", ModelPart::BottomExtrusion),
        Model("_Model_PinExtrusion", "_Model_PinExtrusions", ModelPart::BottomExtrusion, true),
        Model("_Model_AnalogsExtrusion", "_Model_AnalogExtrusions", ModelPart::AnalogExtrusion),
        {"_Prosthesis_Axis", "_Prosthesis_Axes", Axes},
    };
    return groups;
}

/// A plan's names are free text; files have rules.
QString FileWord(const QString& name) {
    return QString(name).replace(QRegularExpression("[\\\\/:*?\"<>|\\x00-\\x1f]"), "-").trimmed();
}

QByteArray Stl(const ExportBodies& bodies, const TRawData& volume) {
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& body : bodies) {
        const auto first = int(points.size());
        const ItemMesh placed = body->InPatient(volume);
        points.insert(points.end(), placed.Points().begin(), placed.Points().end());
        for (ml::triangle_ids ids : placed.Triangles()) {
            for (auto& id : ids) id += first;
            triangles.push_back(ids);
        }
    }
    return ItemMesh(points, triangles).ToStl();
}

}  // namespace

std::vector<PlanFile> PlanFiles(const TObject3DCollection& items, const TRawData& volume, MeshSet set) {
    std::vector<const TObject3D*> shown;
    for (const TObject3D* const item : items.AllItems()) {
        if (!item->IsDeleted() && item->IsVisible()) shown.push_back(item);
    }
    std::vector<PlanFile> files;
    QSet<QString> taken;
    const auto add = [&](QString suffix, ExportBodies bodies) {
        if (bodies.empty()) return;
        while (taken.contains(suffix)) suffix += '_';
        taken.insert(suffix);
        if (set == MeshSet::Grouped && bodies.size() == 1 && bodies[0]->Mesh().Colors())
            files.push_back(
                {suffix + ".ply", [body = bodies[0], &volume] { return body->InPatient(volume).ToFile(); }});
        else
            files.push_back({suffix + ".stl", [bodies = std::move(bodies), &volume] { return Stl(bodies, volume); }});
    };
    if (set != MeshSet::Anatomy) {
        for (const Group& group : Groups()) {
            ExportBodies all;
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
            add(word, Shown({nerve->GetPolyObject()}));
        } else if (item->GetSubType() == _STL_OBJECT || item->GetType() == _STL_OBJECT) {
            const auto* const body = dynamic_cast<const TItem3D*>(item);
            if (body) add(word + (item->GetType() == _TOOTH_OBJECT ? "_waxup" : ""), Shown({body->GetPolyObjectVTK()}));
        }
    }
    if (set == MeshSet::Grouped && !files.empty())
        files.push_back({"_Navigation_Export.json", [&] { return NavigationJson(items, volume); }});
    return files;
}

Result<int> WriteFiles(const QString& stem, const std::vector<PlanFile>& files,
                       const std::function<bool()>& overwrite) {
    std::optional<bool> replace;
    int written = 0;
    for (const PlanFile& one : files) {
        const QString path = stem + one.Suffix;
        if (QFileInfo::exists(path)) {
            if (!replace) replace = overwrite();
            if (!*replace) continue;
        }
        if (const Status done = WriteFile(path, one.Content()); !done) return tl::unexpected(done.error());
        ++written;
    }
    return written;
}
