/*
 * Gathers the surfaces that a new reconstruction may begin with into one vector, m_scans, whose
 * positions are the numbers that the combo boxes hold. The constructor fills it from designs,
 * loose project objects, the plan, bars and scan bodies; Find can run again later and appends what
 * is new. Entries are never erased or moved, since a number held by a list would then mean another
 * surface. The kind of an entry comes from where it was found, from its object type or, where that
 * doesn't tell, from the shape of its mesh. Meshes and preview objects are made on demand and kept
 * in the entry.
 */
#include "VexelView/cad/workflows/SourceScans.h"

#include <QComboBox>
#include <ranges>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/engine/WithoutScraps.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

// KindOf leads each of these types back to the same kind, so what is stored in the project under
// one of them is found again as that kind: UpperMarker gives 162, and KindOf turns 162 into
// UpperMarker. A type that is changed here needs its case there.
TCADObjectType SourceScans::TypeOf(Kind kind) {
    switch (kind) {
        case LowerJaw:
            return ScanImport::LowerJaw;
        case UpperJaw:
            return ScanImport::UpperJaw;
        case LowerMarker:
            return TCADObjectType{163};
        case UpperMarker:
            return TCADObjectType{162};
        case UpperWaxup:
            return TCADObjectType{158};
        case LowerDenture:
            return TCADObjectType{228};
        case UpperDenture:
            return TCADObjectType{229};
        default:
            return TCADObjectType{12};
    }
}

// The order of these calls is the order of the entries, and Fill keeps it among the fitting ones
// and among the others. A design's scan therefore stands before a loose object of the same kind,
// and a jaw with its bar after both.
SourceScans::SourceScans(TMainForm& form, xDocument& document) : m_form(form), m_document(document) {
    FindDesigns();
    Find();
    FindBars();
    FindScanBodies();
}

/// Planned ones lie where the implants are meant to be, which isn't where they are: only the user can choose them.
void SourceScans::FindScanBodies() {
    // Makes one entry for each jaw, in which its scan bodies are merged; a jaw without any gets
    // none.
    for (const bool upper : {false, true}) {
        std::vector<MeshPtr> bodies;
        std::vector<xPolyData*> meshes;
        QStringList names;
        for (xVisualObject* const object : m_document.GetUnarrangedVisualObjects()) {
            const auto* const label = dynamic_cast<const xMeshLabel*>(object);
            const int type = static_cast<int>(object->GetType());
            if (!label || (type != 78 && type != 79) || label->GetMaxilla() != upper) continue;
            names << label->GetName();
            // MergePolys wants bare pointers, so bodies has to keep the meshes alive until the
            // merge is done.
            meshes.push_back(bodies.emplace_back(PatientMesh(*label)).get());
        }
        if (bodies.empty()) continue;
        names.sort();
        // A single body named 14 gives "Scan Abutment 14"; 16, 11 and 14 give "Scan Abutments 11 -
        // 16", the first and last after sorting as text.
        const QString name = names.size() == 1
                                 ? QObject::tr("Scan Abutment") + ' ' + names.front()
                                 : QObject::tr("Scan Abutments") + ' ' + names.front() + " - " + names.back();
        // The kind stays empty, so no list takes this entry as a fitting one and chooses it by
        // itself. Fill shows it only in the lists for markers.
        Scan& own = m_scans.emplace_back(Scan{name, {}, nullptr});
        own.mesh = MeshPtr(MakePolyData());
        xMeshLibrary::MergePolys(meshes, own.mesh.get(), true, false);
        own.areBodies = true;
    }
}

/// Of each jaw in which crowns or implants stand.
void SourceScans::FindDesigns() {
    for (const auto& known : m_document.GetReconstructions()) {
        const auto* const workflow = dynamic_cast<const xReconstruction*>(known.get());
        const bool areCrowns = dynamic_cast<const Reconstruction<CrownDesign>*>(workflow);
        // Model builder designs are left out, as is whatever isn't an xReconstruction.
        if (!workflow || workflow->GetElementName() == ModelBuilderWorkflow::Table.element) continue;
        const auto designs = workflow->Take();
        for (const auto& design : designs) {
            const bool isUpper = design->jaw == xDocument::Maxilla;
            // A design can give two entries: its waxup here and its jaw scan below. The waxup
            // doesn't depend on crowns or implants.
            if (const MeshPtr waxup = design->Shared(DigitalWaxup::Waxup)) {
                const QString name = designs.size() > 1 ? known->GetName() + " - " + xDocument::GetBoneType(design->jaw)
                                                        : known->GetName();
                Scan& own = m_scans.emplace_back(Scan{name, isUpper ? UpperWaxup : Waxup, waxup.get()});
                own.mesh = waxup;
                own.design = known.get();
                // The cast isn't checked at run time: a design that holds a mesh under this role
                // has to be a SetupDesign. GetWaxup needs it to take the outside.
                own.waxup = std::static_pointer_cast<const SetupDesign>(design);
            }
            MeshPtr scan = design->Shared(Roles::JawScan);  // without scan bodies
            if (!scan) scan = design->Shared(Roles::Model);
            if (!scan || (!areCrowns && design->implants.empty())) continue;
            Scan& own = m_scans.emplace_back(Scan{known->GetName(), isUpper ? UpperJaw : LowerJaw, known.get()});
            own.mesh = scan;
            own.design = known.get();
            // Pontics have no stump or implant in the scan, so they aren't noted. Teeth that are
            // noted also mark the entry as a design's: Fill then offers it only when designs are
            // asked for, and HasOther passes over it.
            for (const auto& [tooth, kind] : design->teeth)
                if (kind.type != Tooth::Type::Pontic) own.teeth[tooth];
        }
    }
}

/// Jaws with their finished bars, over which a denture is made.
void SourceScans::FindBars() {
    for (const auto& known : m_document.GetReconstructions()) {
        const auto* const workflow = dynamic_cast<const xReconstruction*>(known.get());
        if (!workflow || workflow->GetCurrent().GetElementName() != BarWorkflow::Table().element) continue;
        // Each jaw is tried by itself; one for which MakeJawWithBar gives no mesh adds no entry.
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
            if (const MeshPtr mesh = BarWorkflow::MakeJawWithBar(BarWorkflow::TakeJaw(workflow->GetCurrent(), jaw))) {
                Scan& own = m_scans.emplace_back(Scan{QObject::tr("%1: jaw with its bar").arg(known->GetName()),
                                                      jaw == xDocument::Maxilla ? UpperJaw : LowerJaw, mesh.get()});
                own.mesh = mesh;
                own.hasBar = true;
                own.design = known.get();
            }
    }
}

static std::optional<SourceScans::Kind> ByTeeth(double up) {
    // `up` is the vertical part of the direction in which the teeth face: 0.35 means a lower jaw,
    // -0.35 an upper one, and 0.1 is too flat to tell.
    constexpr double clearly = 0.2;
    return up > clearly    ? std::optional(SourceScans::LowerJaw)
           : up < -clearly ? std::optional(SourceScans::UpperJaw)
                           : std::nullopt;
}

/// A closed scan of a jaw shows as much room on either side, but its teeth have more surface than its base.
static std::optional<SourceScans::Kind> ByRelief(auto& mesh) {
    // A triangle counts as wall when its normal rises or falls by no more than 0.2 of its length,
    // about 11.5 degrees. Walls say nothing about up or down and are left out.
    constexpr double wall = 0.2, clearly = 0.08;
    constexpr float narrowest = 30, widest = 110, highest = 45;  // of a jaw, in mm
    double above = 0, below = 0;
    ml::box3f room;
    for (const auto& ids : mesh.Triangles()) {
        const ml::vec3d corner(mesh.Points()[ids[0]]);
        const ml::vec3d part =
            cross(ml::vec3d(mesh.Points()[ids[1]]) - corner, ml::vec3d(mesh.Points()[ids[2]]) - corner);
        // The length of the cross product is twice the area. The factor drops out of the ratio
        // below.
        const double size = length(part);
        if (std::abs(part.z) > wall * size) (part.z > 0 ? above : below) += size;
        room.add(ml::vec3f(corner));
    }
    const ml::vec3f size = room.max - room.min;
    // What can't be a jaw by its measures gets no kind, however its surface is spread.
    if (size.x < narrowest || size.x > widest || size.z > highest) return {};
    // With 580 above and 420 below this is 0.16, a lower jaw; 520 and 480 give 0.04, which is
    // undecided. If there were only walls, 0 / 0 is not a number, fails both comparisons and also
    // leaves the kind open.
    const double more = (above - below) / (above + below);
    return more > clearly    ? std::optional(SourceScans::LowerJaw)
           : more < -clearly ? std::optional(SourceScans::UpperJaw)
                             : std::nullopt;
}

static std::optional<SourceScans::Kind> ByTeeth(double up, auto& mesh) {
    // The direction of an open scan decides first. Relief is measured only when that is undecided.
    const auto open = ByTeeth(up);
    return open ? open : ByRelief(mesh);
}

/// What the user calls something else is none.
std::optional<SourceScans::Kind> SourceScans::KindOf(const xMeshLabel& label) {
    switch (static_cast<int>(label.GetType())) {
        case 156:
        case 167:
            return UpperJaw;
        case 157:
        case 168:
            return LowerJaw;
        case 50:
        case 151:
        case 158:
        case 169:
            return UpperWaxup;
        case 75:  // of planned teeth
            return label.GetMaxilla() ? UpperWaxup : Waxup;
        case 12:
        case 49:
        case 159:
        case 170:
            return Waxup;
        case 53:
        case 163:
        case 174:
            return LowerMarker;
        case 162:
        case 173:
            return UpperMarker;
        case 19:
        case 228:
        case 230:
            return LowerDenture;
        case 229:
        case 231:
        case 232:
            return UpperDenture;
        // These types don't say which jaw they show, so the shape has to.
        case static_cast<int>(TCADObjectType::Model):
        case static_cast<int>(TCADObjectType::ModelAntagonist):
            return ByTeeth(xModelBuilder::FindUp(label.GetMesh())[2], *label.GetMesh());
        default:
            return {};
    }
}

// Can be called again after each import: known sources are skipped and new entries go to the end.
// The result thus tells how many of the last entries are new, which is what FindLast takes as its
// count.
int SourceScans::Find() {
    constexpr TCADObjectType nerve{98};
    const std::size_t before = m_scans.size();
    const auto isKnown = [this](const void* source) {
        return std::ranges::any_of(m_scans, [source](const Scan& scan) { return scan.source == source; });
    };
    // What was brought into the project, or made there, is nearer to what the user is at than the plan's scans. Those
    // come before finished work.
    for (xVisualObject* const object : m_document.GetUnarrangedVisualObjects())
        if (const auto* const label = dynamic_cast<const xMeshLabel*>(object);
            label && !IsPicture(label->GetType()) && label->GetType() != nerve && !isKnown(label))
            m_scans.push_back({label->GetDisplayText(), KindOf(*label), label, nullptr, label});
    // Two passes over the plan's surfaces: first those with a negative CadDesign, then the others.
    for (const bool finished : {false, true})
        for (TSurface* const object : planmesh::All(m_form))
            if (!isKnown(object) && (object->Record.CadDesign >= 0) == finished)
                m_scans.push_back({object->GetDisplayText(),
                                   ByTeeth(planmesh::Facing(object->GetPolyObjectVTK()->Mesh())[2],
                                           object->GetPolyObjectVTK()->Mesh()),
                                   object, object});
    // Only takes kinds away and removes no entry, so the count below holds.
    DropPieces();
    return static_cast<int>(m_scans.size() - before);
}

/// As high as the jaw is, along its own axis: the box of a turned jaw also holds much of the other one.
static bool IsLevelWith(xPolyData* jaw, const ml::vec3f& place) {
    // Measures along the jaw's own up direction: the place is level when its height lies strictly
    // between the lowest and the highest point of the jaw.
    const ml::vec3f up(xModelBuilder::FindUp(jaw));
    if (length(up) == 0) return true;  // a closed one doesn't tell
    const auto height = [&up](const ml::vec3f& p) { return dot(p, up); };
    const auto [low, high] = std::ranges::minmax(jaw->Points() | std::views::transform(height));
    return height(place) > low && height(place) < high;
}

/// A piece of a scan, such as part of a waxup, may face either way. What lies within a larger jaw isn't the other one.
void SourceScans::DropPieces() {
    // Compares only the plan's surfaces that were taken for a jaw. Their boxes are kept by scan
    // number, and a surface without a mesh gets none.
    std::map<int, ml::box3f> boxes;
    for (int i = 0; i <= Last(); ++i) {
        if (!m_scans[i].object || (m_scans[i].kind != UpperJaw && m_scans[i].kind != LowerJaw)) continue;
        if (const MeshPtr mesh = GetMesh(i))
            for (const ml::vec3f& p : mesh->Points()) boxes[i].add(p);
    }
    const auto size = [](const ml::box3f& box) { return ml::length(box.max - box.min); };
    // A surface loses its kind when a larger one of another kind holds the middle of its box and
    // is level with it. It stays in the lists, but among those that don't fit.
    for (const auto& [i, box] : boxes)
        for (const auto& [other, larger] : boxes)
            if (m_scans[i].kind != m_scans[other].kind && size(larger) > size(box) &&
                larger.overlaps({box.center(), box.center()}) && IsLevelWith(GetMesh(other).get(), box.center()))
                m_scans[i].kind.reset();
}

int SourceScans::FindLast(int count, Kind kind) const {
    // Goes from the newest entry back through the last `count` ones. The fallback may be of
    // another kind, so a caller to whom that matters has to ask IsOf.
    for (int i = Last(); i > Last() - count; --i)
        if (m_scans[i].kind == kind) return i;
    return Last();
}

void SourceScans::Fill(QComboBox& list, Kind kind, bool designs) const {
    const bool isNew = list.count() == 0;
    const int chosen = isNew ? -1 : list.currentData().toInt();
    // Refilling must not look like a choice of the user, as the dialog answers each change of a
    // list.
    const QSignalBlocker quiet(&list);
    const bool isForMarkers = kind == LowerMarker || kind == UpperMarker;
    list.clear();
    int fitting = 0;
    // Fitting entries come first. For LowerJaw and the kinds upper, lower, unknown the list reads
    // 1, 0, 2 and then None with -1; a new list starts on scan 1.
    for (const bool fits : {true, false})
        for (std::size_t i = 0; i < m_scans.size(); ++i) {
            if ((m_scans[i].kind == kind) != fits || (m_scans[i].areBodies && !isForMarkers) ||
                (!m_scans[i].teeth.empty() && !(designs && fits)))
                continue;
            list.addItem(m_scans[i].name, static_cast<int>(i));
            fitting += fits;
        }
    list.addItem(QObject::tr("None"), -1);
    // None is found by its -1 like a scan, so a list that the user set to None stays there even
    // when something fitting has turned up.
    const int known = isNew ? -1 : list.findData(chosen);
    list.setCurrentIndex(known >= 0 ? known : fitting ? 0 : list.count() - 1);
}

bool SourceScans::HasOther(Kind kind, const std::vector<int>& than) const {
    for (int i = 0; i <= Last(); ++i)
        if (m_scans[i].kind == kind && m_scans[i].teeth.empty() && !std::ranges::count(than, i)) return true;
    return false;
}

MeshPtr SourceScans::GetMesh(int scan) {
    if (scan < 0) return {};
    Scan& one = m_scans[scan];
    // An entry without a mesh comes from a project object or from a surface of the plan. The
    // latter is brought into the coordinates of the CAD project, for which the volume is needed.
    if (!one.mesh)
        one.mesh = one.label ? PatientMesh(*one.label) : MeshPtr(planmesh::InCad(*one.object, *m_form.Volume()));
    return one.mesh;
}

bool SourceScans::IsIn(int scan, xPolyData& design) {
    const MeshPtr mesh = GetMesh(scan);
    const auto isSame = [&](xPolyData& one) {
        return one.GetNumberOfPolys() == design.GetNumberOfPolys() && HaveSamePoints(one, design, 1e-3f);
    };
    // Scraps are cut away only when the scan has more triangles than the design; with fewer it
    // can't be the same one.
    return mesh &&
           (isSame(*mesh) || (mesh->GetNumberOfPolys() > design.GetNumberOfPolys() && isSame(*WithoutScraps(mesh))));
}

/// Copies keep the order of the points, also when several became one waxup, and their mesh when they are moved.
static bool Holds(xPolyData& mesh, xPolyData& part) {
    const auto isSame = [](const ml::vec3f& a, const ml::vec3f& b) { return distance2(a, b) < 1e-4f; };
    // Looks for the part's points as one unbroken run, each less than 0.01 from its counterpart. A
    // part without points is not held.
    return !std::ranges::search(mesh.Points(), part.Points(), isSame).empty();
}

std::vector<TSurface*> SourceScans::GetOriginals(int scan) {
    if (scan < 0) return {};
    const Scan& one = m_scans[scan];
    // A surface of the plan is its own original; merged bodies, bars and scans of designs have
    // none. For a project object the surfaces of the plan are compared with its points.
    if (!one.label) return one.object ? std::vector{one.object} : std::vector<TSurface*>();
    std::vector<TSurface*> originals;
    for (TSurface* const surface : planmesh::All(m_form))
        if (Holds(*one.label->GetMesh(), *planmesh::InCad(*surface, *m_form.Volume()))) originals.push_back(surface);
    return originals;
}

MeshPtr SourceScans::GetWaxup(int scan) {
    const MeshPtr outside =
        scan >= 0 && m_scans[scan].waxup ? MeshPtr(DigitalWaxup::TakeOutside(*m_scans[scan].waxup)) : nullptr;
    // Where there is no outside to take, the whole mesh serves.
    return outside ? outside : GetMesh(scan);
}

const xVisualObject* SourceScans::GetLook(int scan, Kind kind) {
    if (scan < 0 || m_scans[scan].label) return scan < 0 ? nullptr : m_scans[scan].label;
    Scan& one = m_scans[scan];
    const TCADObjectType type = TypeOf(kind);
    // The preview object is kept and made anew only when another kind is asked for. The entry owns
    // it, so a pointer from an earlier call ends with that change.
    if (const MeshPtr mesh = one.look && one.look->GetType() == type ? nullptr : GetMesh(scan)) {
        one.look = std::make_shared<xMeshLabel>(one.name, type, -1, mesh.get(), true);
        one.look->SetPaletteColor(false);
    }
    return one.look.get();
}
