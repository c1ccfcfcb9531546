/*
 * Lists the mesh files that a plan gives for a chosen set, and writes them. PlanFiles first walks
 * the groups, which merge like bodies of all pins into one file, then the single surfaces and
 * canals. Each entry is a suffix and a function that makes the bytes, so nothing is converted
 * until WriteFiles calls it. Those functions refer to the volume and to bodies of the plan without
 * owning them, so both must stay alive and in place until the files are written.
 */
#include "VexelView/export/PlanMeshes.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <algorithm>
#include <memory>
#include <optional>

#include "VexelView/export/NavigationFile.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"
#include "plan/Kinds.h"

namespace {

/// Of the plan, or made for the file.
using ExportBodies = std::vector<std::shared_ptr<const TPolyObjectVTK>>;

/// A kind of body, and the word for its file.
struct Group {
    const char* Word;
    std::function<ExportBodies(const TPin&)> Bodies;
};

/// Bodies of the plan.
ExportBodies Known(std::initializer_list<const TPolyObjectVTK*> bodies) {
    ExportBodies known;
    for (const TPolyObjectVTK* const body : bodies) {
        // A shared pointer with an empty owner: it points at the plan's body but never deletes it.
        // Bodies from Made are owned, and so both kinds fit in one list. Nulls are dropped, so
        // callers needn't check for them.
        if (body) known.emplace_back(std::shared_ptr<void>(), body);
    }
    return known;
}

ExportBodies Made(std::shared_ptr<const TPolyObjectVTK> body) {
    return body ? ExportBodies{std::move(body)} : ExportBodies();
}

const TImplant* AsImplant(const TPin& pin) {
    const auto* const implant = dynamic_cast<const TImplant*>(&pin);
    return implant && implant->GetType() == _IMPLANT_OBJECT ? implant : nullptr;
}

Group Part(const char* word, TObjectType part) {
    return {word, [part](const TPin& pin) {
                const TImplant* const implant = AsImplant(pin);
                // An implant without this part yields a null, which Known turns into an empty
                // list.
                return implant ? Known({implant->GetPartPolyObject(part)}) : ExportBodies();
            }};
}

/// They serve the laboratory, which designs what stands on the implants.
const std::vector<Group>& ScanAbutments() {
    static const std::vector<Group> groups{Part("_PrimaryScanAbutments", _PRIMARY_SCAN_ABUTMENT_OBJECT),
                                           Part("_SecondaryScanAbutments", _SECONDARY_SCAN_ABUTMENT_OBJECT)};
    return groups;
}

ExportBodies Axes(const TPin& pin) {
    const TImplant* const implant = AsImplant(pin);
    // What is hidden doesn't lean.
    if (!implant || !implant->GetPartVisibility(_ABUTMENT_OBJECT)) return {};
    const auto [top, body] = implant->GetCenterlines();
    // Both lines or neither: with one missing the implant adds nothing.
    return top && body ? Known({top, body}) : ExportBodies();
}

const std::vector<Group>& ImplantsAndPins() {
    static const std::vector<Group> groups{
        {"_Implants",
         [](const TPin& pin) {
             const TImplant* const implant = AsImplant(pin);
             return implant ? Known({implant->GetPolyObjectVTK(), implant->GetPartPolyObject(_ABUTMENT_OBJECT)})
                            : ExportBodies();
         }},
        {"_Pins", [](const TPin& pin) {
             return pin.GetType() == _PIN_OBJECT ? Known({pin.GetPolyObjectVTK()}) : ExportBodies();
         }}};
    return groups;
}

/// What a guide or a model is made with, in pieces.
const std::vector<Group>& Tools() {
    using solids::GuidePart, solids::ModelPart;
    const auto guide = [](const char* word, GuidePart part) {
        // No check of the type here: each TPin is asked, and one that returns null adds nothing.
        return Group{word, [part](const TPin& pin) { return Made(pin.MakeGuide(part)); }};
    };
    const auto model = [](const char* word, ModelPart part, bool ofPins = false) {
        return Group{word, [part, ofPins](const TPin& pin) {
                         // The flag lets one part fill two files: BottomExtrusion goes to
                         // _Model_BottomExtrusions for implants and to _Model_PinExtrusions for
                         // pins.
                         const bool wanted = ofPins ? pin.GetType() == _PIN_OBJECT : AsImplant(pin) != nullptr;
                         return wanted ? Made(pin.MakeModelTool(part)) : ExportBodies();
                     }};
    };
    static const std::vector<Group> groups{guide("_Guide_Supports", GuidePart::Support),
                                           guide("_Guide_Extrusions", GuidePart::Extrusion),
                                           model("_Model_Analogs", ModelPart::Analog),
                                           model("_Model_TopExtrusions", ModelPart::TopExtrusion),
                                           model("_Model_BottomExtrusions", ModelPart::BottomExtrusion),
                                           model("_Model_PinExtrusions", ModelPart::BottomExtrusion, true),
                                           model("_Model_AnalogExtrusions", ModelPart::AnalogExtrusion)};
    return groups;
}

bool IsSurface(const TObject3D& item) {
    return item.GetSubType() == _STL_OBJECT || item.GetType() == _STL_OBJECT;
}

bool IsGuide(const TObject3D& item) {
    return IsSurface(item) && plan::Has(item.GetName(), plan::WithGuides);
}

/// Whether this surface or canal belongs to the set.
bool IsIn(MeshSet set, const TObject3D& item) {
    const auto* const object = dynamic_cast<const TSurface*>(&item);
    switch (set) {
        case MeshSet::Anatomy:
            // What isn't a TSurface, such as a canal, belongs to the anatomy. A tooth does only
            // while it is visible, other surfaces unless they are tracked objects.
            return !object || (item.GetType() == _TOOTH_OBJECT ? item.IsVisible() : !object->isTrackedObject());
        case MeshSet::Guide:
            return IsGuide(item);
        case MeshSet::CadCam:
            return item.GetName() == "Anatomy";
        case MeshSet::All:
            break;
    }
    return true;
}

/// A plan's names are free text; files have rules.
QString FileWord(const QString& name) {
    // Works on a copy, so the plan's name stays as it is. "Crown 1/2" becomes "Crown 1-2"; control
    // characters are replaced as well, and blanks at the ends go.
    return QString(name).replace(QRegularExpression("[\\\\/:*?\"<>|\\x00-\\x1f]"), "-").trimmed();
}

QByteArray Stl(const ExportBodies& bodies, const TRawData& volume, const ExportFrame& frame) {
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& body : bodies) {
        // Triangles count their points from 0 in each body. If the bodies before had 100 points,
        // ids 0, 1, 2 of this one become 100, 101, 102. The offset must be taken before the points
        // are added.
        const auto first = int(points.size());
        const ItemMesh placed = frame.Place(body->InPatient(volume));
        points.insert(points.end(), placed.Points().begin(), placed.Points().end());
        for (ml::triangle_ids ids : placed.Triangles()) {
            for (auto& id : ids) id += first;
            triangles.push_back(ids);
        }
    }
    return ItemMesh(points, triangles).ToStl();
}

}  // namespace

std::vector<const TSurface*> FindGuides(const TObject3DCollection& items) {
    std::vector<const TSurface*> guides;
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const object = dynamic_cast<const TSurface*>(item);
        // Unlike ObjectsIn this asks for a mesh too, so a guide without one doesn't switch on the
        // tools in PlanFiles.
        if (object && !object->IsDeleted() && object->GetPolyObjectVTK() && IsGuide(*object)) guides.push_back(object);
    }
    return guides;
}

std::vector<const TObject3D*> ObjectsIn(MeshSet set, const TObject3DCollection& items) {
    std::vector<const TObject3D*> objects;
    for (const TObject3D* const item : items.AllItems())
        if (!item->IsDeleted() && IsSurface(*item) && IsIn(set, *item)) objects.push_back(item);
    return objects;
}

std::vector<PlanFile> PlanFiles(const TObject3DCollection& items, const TRawData& volume, MeshSet set,
                                const ExportFrame& frame) {
    std::vector<const TObject3D*> present;
    for (const TObject3D* const item : items.AllItems()) {
        if (!item->IsDeleted()) present.push_back(item);
    }
    std::vector<PlanFile> files;
    QSet<QString> taken;
    const auto add = [&](QString suffix, ExportBodies bodies) {
        // Groups without bodies leave no file and don't use up their word.
        if (bodies.empty()) return;
        while (taken.contains(suffix)) suffix += '_';
        // Compared without the ending, so a .ply and a .stl don't share a word either. Two
        // surfaces shown as "Crown" become _Crown and _Crown_.
        taken.insert(suffix);
        // STL files made here hold points and triangles only, so a single coloured body goes to
        // PLY in the full set. Merged bodies and the other sets stay STL.
        if (set == MeshSet::All && bodies.size() == 1 && bodies[0]->Mesh().Colors())
            files.push_back({suffix + ".ply", [body = bodies[0], &volume, frame] {
                                 return frame.Place(body->InPatient(volume)).ToFile();
                             }});
        else
            files.push_back(
                {suffix + ".stl", [bodies = std::move(bodies), &volume, frame] { return Stl(bodies, volume, frame); }});
    };
    const auto gather = [&](const Group& group) {
        ExportBodies all;
        // The bodies themselves, such as sleeves and tools, are made now; only their conversion to
        // file bytes waits.
        for (const TObject3D* const item : present) {
            const auto* const pin = dynamic_cast<const TPin*>(item);
            const ExportBodies bodies = pin ? group.Bodies(*pin) : ExportBodies();
            all.insert(all.end(), bodies.begin(), bodies.end());
        }
        add(group.Word, std::move(all));
    };
    const bool whole = set == MeshSet::All;
    // The groups come before the single items, so they get their words unchanged: a surface shown
    // as "Pins" becomes _Pins_ if the plan has pins.
    if (whole) std::for_each(ImplantsAndPins().begin(), ImplantsAndPins().end(), gather);
    if (whole || set == MeshSet::CadCam) std::for_each(ScanAbutments().begin(), ScanAbutments().end(), gather);
    if (whole) {
        // Without a guide there are only the sleeves that the user looks at.
        const bool guided = !FindGuides(items).empty() || ReadIntegerSetting("Custom", "GUIDES", 0) != 0;
        // With a guide the sleeves are made anew from each pin and owned by the list; otherwise
        // they are the plan's own bodies.
        gather({"_Sleeves", [guided](const TPin& pin) {
                    return guided ? Made(pin.MakeSleeve()) : Known({pin.GetSleevePolyObject()});
                }});
        if (guided) std::for_each(Tools().begin(), Tools().end(), gather);
        gather({"_Prosthesis_Axes", Axes});
    }
    for (const TObject3D* const item : present) {
        const QString word = '_' + FileWord(item->GetDisplayText());
        // Here each implant's axis gets a file of its own, while the full set merges them. It has
        // to come before IsIn, which lets only items named "Anatomy" through for this set.
        if (const auto* const pin = dynamic_cast<const TPin*>(item); pin && set == MeshSet::CadCam)
            add(word + "_Prosthesis_Axis", Axes(*pin));
        if (!IsIn(set, *item)) continue;
        if (const auto* const nerve = dynamic_cast<const TNerve*>(item)) {
            add(word, Known({nerve->GetPolyObject()}));
        } else if (IsSurface(*item)) {
            const auto* const body = dynamic_cast<const TItem3D*>(item);
            // A surface whose mesh is missing gives an empty list, and add then skips it.
            if (body) add(word + (item->GetType() == _TOOTH_OBJECT ? "_waxup" : ""), Known({body->GetPolyObjectVTK()}));
        }
    }
    // A plan without a single mesh file gets no JSON either. The text is built when the file is
    // written, so the collection must live until then too.
    if (whole && !files.empty())
        files.push_back({"_Navigation_Export.json", [&, frame] { return NavigationJson(items, volume, frame); }});
    return files;
}

Result<int> WriteFiles(const QString& stem, const std::vector<PlanFile>& files,
                       const std::function<bool()>& overwrite) {
    std::optional<bool> replace;
    int written = 0;
    for (const PlanFile& one : files) {
        const QString path = stem + one.Suffix;
        if (QFileInfo::exists(path)) {
            // Asked once at most, at the first file that exists; the answer holds for the rest.
            if (!replace) replace = overwrite();
            // A no skips only the files that exist. Of five files with two already there, three
            // are written and the result is 3.
            if (!*replace) continue;
        }
        // The bytes are made only now, so skipped files cost nothing. The first failure ends the
        // run, and files written before it stay.
        if (const Status done = WriteFile(path, one.Content()); !done) return tl::unexpected(done.error());
        ++written;
    }
    return written;
}
