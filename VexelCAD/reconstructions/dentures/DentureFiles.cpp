/*
 * Turns a denture design into named meshes for manufacture and into the texts that go with them.
 * Find decides from the parts that a design holds which files there are, and MakeInfo lists those
 * with a type, followed by an entry for each tooth. MakePoints and MakeTopMargin write lines of
 * points as plain text instead. Laid chooses a pose and Moved applies it to everything in the
 * design that has a place or a direction. The tooth libraries tell which teeth are bought, and
 * these get no file of their own.
 */
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"

#include <QDateTime>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/dentures/DentureGuide.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/teeth/Standing.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"

using namespace DentureWorkflow;
using SetupWorkflow::Body, SetupWorkflow::LibraryOf;

namespace {

/// Other programs read them, whatever numbering the user has.
QString Join(const std::vector<int>& teeth) {
    QStringList names;
    for (const int tooth : teeth) names << QString::number(tooth);
    return names.join('-');
}

/// Those that one body stands for.
std::vector<int> TeethIn(const DentureDesign& design, int first) {
    if (!design.Mesh(MockupWorkflow::Merged)) return {first};
    // In a merged design a body is stored under its first tooth, and those after it without a mesh
    // belong to it. For the teeth 37, 36, 35, 34 with meshes at 37 and 35, this gives 37 and 36
    // for the first body and 35 and 34 for the second.
    std::vector<int> own;
    for (const int tooth : MockupWorkflow::TeethOf(design)) {
        if (tooth != first && (own.empty() || design.Mesh(DentureWorkflow::Tooth, tooth))) {
            if (!own.empty()) break;
            continue;
        }
        own.push_back(tooth);
    }
    return own;
}

// The margins of all caps share one list, whose order is kept. A tooth without any gives an empty
// line, which the callers leave out.
std::vector<ml::vec3f> MarginOf(const DentureDesign& design, int tooth) {
    std::vector<ml::vec3f> line;
    for (const ToothMarker& point : design.capMargins)
        if (point.tooth == tooth) line.push_back(point.place);
    return line;
}

/// A line for each point, between two that name the section. Too few points make none.
void AddSection(QByteArray& text, const QByteArray& name, std::span<const ml::vec3f> points, std::size_t least = 3) {
    if (points.size() < least) return;
    text += "BEGIN_" + name + '\n';
    for (const ml::vec3f& place : points) {
        const ml::vec3f p = studyframe::PlaceInFile(place);
        // Six decimals with a point, whatever the user's language is: 1.5 becomes 1.500000.
        for (const int k : {0, 1, 2}) text += QByteArray::number(p[k], 'f', 6) + (k < 2 ? ' ' : '\n');
    }
    text += "END_" + name + '\n';
}

}  // namespace

DentureDesign DentureFiles::Laid(DentureDesign design) {
    // An imported design goes back by the pose it was placed with. Otherwise an upper denture is
    // turned upside down about its own centre, so it stays where it is. In the remaining cases the
    // pose does nothing and Moved returns the design as it came.
    xPolyData* const middle = design.Mesh(Bottom) ? design.Mesh(Bottom) : design.Mesh(Finished);
    teeth::ToothPose way;
    if (design.isImported)
        way = design.placed.Inverse();
    else if (middle && design.jaw == xDocument::Maxilla)
        way = teeth::Rotation({1, 0, 0}, 180, ml::vec3d(middle->GetCenter()));
    return Moved(std::move(design), way);
}

DentureDesign DentureFiles::Moved(DentureDesign design, const teeth::ToothPose& way) {
    if (way == teeth::ToothPose()) return design;
    const studyframe::Matrix matrix = way.Matrix();
    // The opposing jaw is the one mesh that keeps its place.
    for (auto& [part, mesh] : design.meshes)
        if (!(part.first == SetupWorkflow::OtherJaw)) mesh = studyframe::Moved(mesh, matrix);
    const auto move = [&](ml::vec3f& p) { p = ml::vec3f(way(ml::vec3d(p))); };
    for (auto* const line : {&design.contour, &design.border, &design.topMargin, &design.blockout.CustomOffsetArea})
        std::ranges::for_each(*line, move);
    for (auto* const places : {&design.capMargins, &design.markers, &design.guides})
        for (ToothMarker& point : *places) move(point.place);
    // These markers hold a direction in their place, so they are only turned. The shift of the
    // pose would falsify them, as it would the two directions below.
    for (ToothMarker& own : design.directions) own.place = ml::vec3f(way.Turn(ml::vec3d(own.place)));
    design.up = way.Turn(design.up);
    design.blockout.UndercutDir = way.Turn(design.blockout.UndercutDir);
    return design;
}

QString DentureFiles::JawName(const DentureDesign& design) {
    return design.jaw == xDocument::Maxilla ? "Maxilla" : "Mandible";
}

// Adds to `bought` without resetting it, so a caller can sum over several designs and has to begin
// with 0.
std::vector<DentureFile> DentureFiles::Find(const DentureDesign& design, int& bought) {
    std::vector<DentureFile> files;
    const auto add = [&](const QString& name, const Role& role, const char* type = "", const QString& part = {}) {
        // A part that the design doesn't hold is passed over, so the calls below needn't check for
        // it.
        if (const MeshPtr mesh = design.Shared(role)) files.push_back({name, mesh, type, part});
    };
    // A design with a top part yields only these files. They have no type, so MakeInfo doesn't
    // list them.
    if (design.Mesh(Top)) {
        const QString jaw = JawName(design);
        add(jaw + "_TopCaps_Reduced", Caps);
        add(jaw + "_BasePockets_Reduced", Pockets);
        add(jaw + "_TopCaps", CapsWhole);
        add(jaw + "_BasePockets", PocketsWhole);
        add(jaw + "_BaseBottom", Bottom);
        add(jaw + "_BaseTop", Top);
        return files;
    }
    const QString all = Join(MockupWorkflow::TeethOf(design));
    const bool isGuide = design.Mesh(DentureGuide::Guide);
    if (isGuide) {
        add(all + "-splintguide_cad", DentureGuide::Splint);
        add(all + "-prostheticguide_cad", DentureGuide::Guide);
    }
    // Without separate teeth and without a guide, the finished body is all there is.
    if (!design.ToothReductionCoping && !isGuide) {
        add(all + "-prostheticmonoblock_cad", Finished, "ProstheticMonoblock",
            "Teeth " + all + " - Prosthetic monoblock");
        return files;
    }
    add(all + "-prostheticbase_cad", Finished, "AdaptedProstheticBase", "Teeth " + all + " - Denture base (adapted)");
    if (!isGuide)
        add(all + "-prostheticmonoblock_cad", DentureGuide::Anatomy, "ProstheticMonoblock",
            "Teeth " + all + " - Prosthetic monoblock");
    const xTeethDatabase known(xTeethDatabase::Folders());
    for (const auto& [part, mesh] : design.meshes) {
        if (!(part.first == DentureWorkflow::Tooth)) continue;
        const std::vector<int> teeth = TeethIn(design, part.second);
        const xTeethLibrary* const library = LibraryOf(known, design.sources, part.second);
        const QString own = Join(teeth);
        // The size is asked first, so teeth that are merged to a bridge are made even if their
        // library is a prefabricated one. Only a single tooth can count as bought, and one without
        // a known library is made.
        if (teeth.size() > 1)
            files.push_back({own + "-bridge_slm_cad", mesh, "MergedBridgeSLM", "Teeth " + own + " - Merged Bridge"});
        else if (library && library->prefabricated)
            ++bought;
        else
            files.push_back(
                {own + "-prosthetictooth_cad", mesh, "ProstheticTooth", "Tooth " + own + " - Denture Tooth"});
    }
    return files;
}

bool DentureFiles::HasBoughtTeeth(const DentureDesign& design) {
    // A merged design is answered before any library is looked up.
    if (design.Mesh(MockupWorkflow::Merged)) return false;
    const xTeethDatabase known(xTeethDatabase::Folders());
    return std::ranges::any_of(MockupWorkflow::TeethOf(design), [&](int tooth) {
        const xTeethLibrary* const library = LibraryOf(known, design.sources, tooth);
        return library && library->prefabricated;
    });
}

// Every tooth has to come from a library with the expected beginning of its name, and all of them
// from the same one, also across the designs. One tooth without a library is enough for a no, and
// so are designs without teeth, as the set stays empty then.
bool DentureFiles::AreGenuine(const std::vector<DentureDesign>& designs) {
    const xTeethDatabase known(xTeethDatabase::Folders());
    std::set<QString> libraries;
    for (const DentureDesign& design : designs)
        for (const int tooth : MockupWorkflow::TeethOf(design)) {
            const xTeethLibrary* const library = LibraryOf(known, design.sources, tooth);
            if (!library || !library->name.startsWith("ruthinium", Qt::CaseInsensitive)) return false;
            libraries.insert(library->guid);
        }
    return libraries.size() == 1;
}

QByteArray DentureFiles::MakeInfo(const std::vector<DentureDesign>& designs, const QString& stem,
                                  ConstructionFormat format) {
    ConstructionWriter writer(format);
    QDomElement list = writer.Add(writer.root, "Teeth"), files = writer.Add(writer.root, "ConstructionFileList");
    const xTeethDatabase known(xTeethDatabase::Folders());
    int count = 0, bought = 0;
    for (const DentureDesign& design : designs) {
        for (const DentureFile& file : Find(design, bought)) {
            if (!*file.type) continue;  // guides are only printed
            // Monoblocks and adapted bases count as a base, teeth and bridges don't. This decides
            // which of the two elements about base and bridge is written below.
            const bool base = !QString(file.type).contains("Tooth") && !QString(file.type).contains("Bridge");
            QDomElement own = writer.Add(files, "ConstructionFile");
            writer.Text(own, "Filename", stem + '_' + file.name + ".stl");
            writer.Text(own, "PartType", file.type);
            writer.Text(own, "PartName", file.part);
            writer.Text(own, "SLMOptimized", "true");
            if (base) writer.Text(own, "HasVirtualGingivaDesign", "true");
            writer.Text(own, "IsScrewRetained", "false");
            writer.Text(own, base ? "ProstheticBaseIsUnderBridge" : "IsOnAdaptedProstheticBase",
                        base ? "false" : "true");
            writer.Text(own, "SaveTime", QDateTime::currentDateTime().toString("yyyyMMddHHmm"));
            ++count;
        }
        // The axis and the margin of the base belong to the whole denture, so they are written
        // once for each design, with its first tooth.
        bool first = true;
        for (const SetupWorkflow::NeckLine& line : SetupWorkflow::FindNeckLines(design)) {
            QDomElement own = writer.Add(list, "Tooth");
            writer.Text(own, "Number", QString::number(line.tooth));
            writer.Text(own, "ReconstructionType", "ProstheticTooth");
            writer.Text(own, "ImplantType", "None");
            writer.Text(own, "CutbackPerformed", "false");
            if (const xTeethLibrary* const library = LibraryOf(known, design.sources, line.tooth)) {
                writer.Text(own, "ProstheticToothSetIdentifier", library->guid);
                writer.Text(own, "ProstheticToothSetNameForDisplay", library->name);
            }
            // The pocket's axis is written only together with its margin, so a tooth without cap
            // markers has neither.
            if (const auto margin = MarginOf(design, line.tooth); !margin.empty()) {
                writer.Curve(own, "ProstheticBasePocketMargin", margin);
                writer.Point(own, "AxisProstheticBasePocket",
                             ml::vec3f(TeethLibraryWorkflow::DirectionOf(design, line.tooth)));
            }
            writer.Point(own, "Axis", ml::vec3f(line.stands.z));
            writer.Point(own, "Center", ml::vec3f(ml::vec3d(design.Mesh(Body, line.tooth)->GetCenter())));
            if (!std::exchange(first, false)) continue;
            // A direction of length 0 means that none was set, and then the design's upward
            // direction is taken.
            const ml::vec3d& off = design.blockout.UndercutDir;
            writer.Point(own, "AxisProstheticBase", ml::vec3f(ml::length(off) > 0 ? off : design.up));
            if (design.border.size() > 3) writer.Curve(own, "ProstheticBaseMargin", design.border);
        }
    }
    // Counts only the files that were listed, so bought teeth and files without a type aren't in
    // it.
    writer.Text(writer.root, "ConstructionFileCount", QString::number(count));
    return writer.Take();
}

QByteArray DentureFiles::MakePoints(const DentureDesign& design) {
    // The map sorts by the American number, so the sections follow that order and not the order of
    // the meshes: 37 is 18 there and comes before 36, which is 19.
    std::map<int, int> teeth;  // by their American numbers
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Body) teeth[teeth::AmericanNumberOf(part.second)] = part.second;
    QByteArray text;
    for (const auto& [number, tooth] : teeth) AddSection(text, QByteArray::number(number), MarginOf(design, tooth));
    AddSection(text, "Q", design.border);
    text += "SE233322854322\n";
    for (const auto& [number, tooth] : teeth) {
        const ml::vec3d middle(design.Mesh(Body, tooth)->GetCenter());
        // The axis is given as two points on either side of the body's middle. With a direction of
        // length 1 they are 1 apart.
        const ml::vec3d half = TeethLibraryWorkflow::DirectionOf(design, tooth) * 0.5;
        const std::array<ml::vec3f, 2> axis{ml::vec3f(middle - half), ml::vec3f(middle + half)};
        // Two points are a complete axis, but the usual minimum of three would drop them.
        AddSection(text, 'M' + QByteArray::number(number), axis, 2);
    }
    return text;
}

QByteArray DentureFiles::MakeTopMargin(const DentureDesign& design) {
    QByteArray text;
    // With fewer than three points the text stays empty.
    AddSection(text, "TopMargin", design.topMargin);
    return text;
}
