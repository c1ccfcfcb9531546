/*
 * Turns a model design into cuts and then into the printable mesh. MakeAnalogHoles and
 * MakeStampOuts each give a list of cuts; GetBase builds the body, and GetModel finishes it with
 * the same kind of list, dropping a cut that fails. Both keep recent results in function-level
 * statics, found again by the key from Tell, so a repeated call with equal values skips the work.
 * What fails for one tooth is written into the design's problems, while a cancelled job ends the
 * call.
 */
#include "VexelCAD/reconstructions/models/ModelParts.h"

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/dies/AnalogHole.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/models/RecentResults.h"

using xModelBuilder::ModelBase;

namespace {

constexpr std::size_t Kept = 6;

// The key under which a result is found again. A value that shapes the result but isn't told here
// would bring back an outdated mesh.
Ingredients Tell(const ModelBuilderDesign& design, const std::vector<modelparts::Cut>& cuts, bool isBase) {
    Ingredients all;
    all.Add(modelparts::Surface(design)).Add(ml::vec3d(design.up));
    all.Add(design.height).Add(design.adjustHeight).Add(design.shellThickness);
    // Drainage counts only with a shell, so switching it on a solid model leaves the key as it
    // was.
    all.Add(design.shell && design.drain).Add(design.drainHeight).Add(design.drainChannels);
    all.Add(design.drainAside).Add(design.drainAhead).Add(design.drainTurn);
    // These values join only the finished model's key, so turning the grid, for example, reuses
    // the base.
    if (!isBase) {
        all.Add(design.shell).Add(design.shell && design.grid).Add(design.gridSquareSize).Add(design.gridRotation);
        all.Add(design.gridThickness).Add(design.gridHeight);
    }
    // A base is found again even when its through cuts differ, so it must not depend on them.
    for (const auto& cut : cuts)
        if (!isBase || !cut.isThrough) all.Add(cut.isPin).Add(cut.isThrough).Add(cut.wall).Add(cut.body.get());
    return all;
}

}  // namespace

// Marked here for translation but translated in Note, which passes failure texts through tr.
const char* const modelparts::NoAnalog = QT_TR_NOOP("the implant's library has no analog.");

xPolyData* modelparts::Surface(const ModelBuilderDesign& design) {
    xPolyData* const gum = design.Mesh(ModelBuilderWorkflow::Gum);
    return gum ? gum : design.Mesh(Roles::Model);
}

void modelparts::Note(ModelBuilderDesign& design, const QString& what, const Failure& failure) {
    if (!design.problems.isEmpty()) design.problems += '\n';
    design.problems += what + ": " + QObject::tr(failure.text.c_str());
}

// The extrusions borrow the bodies, so the cuts must outlive them. The names matter too: GetModel
// finds a failed cut by them.
std::vector<xModelBuilder::Extrusion> modelparts::Extrusions(const std::vector<Cut>& cuts) {
    std::vector<xModelBuilder::Extrusion> extrusions;
    for (const Cut& cut : cuts)
        extrusions.push_back({.Name = cut.name.toStdString(),
                              .Body = cut.body.get(),
                              .IsPin = cut.isPin,
                              .IsThrough = cut.isThrough,
                              .Wall = cut.wall});
    return extrusions;
}

/// From the implant's frame into the patient.
static xPolyDataPtr Placed(xPolyDataPtr body, const xMarkerRegistration& found) {
    // Moves the points of the given body itself, so callers pass one made for this purpose.
    xMeshLibrary::TransformPoints(body->GetPoints(), found.transform->Matrix().data(), false);
    body->PointsModified();
    return body;
}

// A cylinder along the implant's z axis; `from` and `to` are heights in the implant's frame,
// before placing.
static xPolyDataPtr MakeChannel(const xMarkerRegistration& found, double diameter, double from, double to) {
    const double radius = diameter / 2;
    return Placed(MakeRoundBody({{}, {0, 0, 1}}, std::array<std::array<double, 2>, 2>{{{radius, from}, {radius, to}}}),
                  found);
}

/// Whether the way that a library leaves free for its analog goes out of the model below.
static bool IsOpenBelow(xPolyData* retention) {
    if (!retention) return false;
    std::vector<xPolyDataPtr> borders;
    xMeshLibrary::BoundaryEdges(retention, borders);
    // Bounds 4 and 5 are the lowest and highest z. For a retention from -10 to 0 the middle is -5:
    // a border loop at -10 counts as open below, one at 0 doesn't.
    const double middle = (retention->GetBounds()[4] + retention->GetBounds()[5]) / 2;
    return borders.size() > 1 &&
           std::ranges::any_of(borders, [&](const xPolyDataPtr& border) { return border->GetBounds()[5] < middle; });
}

xPolyDataPtr modelparts::MakeBottomAccess(const ModelBuilderDesign& design, int tooth) {
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    const TAnalogLibraryEntryParams params = design.AnalogOf(tooth);
    const auto analog = found ? found->implant->Mesh(ImplantPart::Analog) : nullptr;
    // An unregistered tooth leaves `analog` null, so the test stops before `found` is used.
    if (!analog || !params.BottomAccess || IsOpenBelow(found->implant->Mesh(ImplantPart::Retention).get()))
        return nullptr;
    const double* const bounds = analog->GetBounds();
    // Reaches down from the analog's bottom by the analog's own height: from -12 to -2 gives a
    // channel from -22 to -12.
    return MakeChannel(*found, params.BottomAccessDiameter, 2 * bounds[4] - bounds[5], bounds[4]);
}

std::vector<modelparts::Cut> modelparts::MakeAnalogHoles(ModelBuilderDesign& design) {
    constexpr double Access = 15;  // higher than the gum
    constexpr double Below = 60, IntoHole = 0.5;
    std::vector<Cut> cuts;
    for (const auto& [tooth, found] : design.implants) {
        if (!found.IsRegistered() || !design.teeth.count(tooth)) continue;
        const QString name = QObject::tr("Implant Analog") + ' ' + ToothText(tooth);
        const auto& analog = found.implant->Mesh(ImplantPart::Analog);
        const auto& retention = found.implant->Mesh(ImplantPart::Retention);
        const TAnalogLibraryEntryParams params = design.AnalogOf(tooth);
        const bool isOpenBelow = IsOpenBelow(retention.get());
        // The retention shapes the hole where there is one, but without an analog no hole is made.
        xPolyDataPtr hole =
            analog ? MakeAnalogHole((retention ? retention : analog).get(), params.GetGap(), Access) : nullptr;
        if (!hole) {
            Note(design, name, {Failure::Kind::NotFound, NoAnalog});
            continue;
        }
        // Read in the implant's frame, before the next line gives the hole away and moves it into
        // the patient.
        const double end = hole->GetBounds()[4];
        cuts.push_back({name, MeshPtr(Placed(std::move(hole), found)), false, false, params.ProtectionThickness});
        if (const auto above = design.extrusions.find(tooth); above != design.extrusions.end())
            cuts.push_back({name, MeshPtr(Placed(MakeMarginLineExtrusion(above->second), found)), true, true});
        if (!isOpenBelow && !params.BottomAccess) continue;
        // A retention open below is made again, reaching deeper. Otherwise a straight channel
        // overlaps the hole by 0.5 so that the two join: with `end` at -12 it runs from -72 to
        // -11.5.
        xPolyDataPtr way = isOpenBelow ? Placed(MakeAnalogHole(retention.get(), params.GetGap(), Access, Below), found)
                                       : MakeChannel(found, params.BottomAccessDiameter, end - Below, end + IntoHole);
        cuts.push_back({name, MeshPtr(std::move(way)), true, true, params.ProtectionThickness});
    }
    return cuts;
}

Result<std::vector<modelparts::Cut>> modelparts::MakeStampOuts(ModelBuilderDesign& design, Job& job) {
    constexpr int Samples = 150;
    std::vector<Cut> cuts;
    if (!design.stampOut) return cuts;
    for (const auto& [part, crown] : design.meshes) {
        if (part.first != ModelBuilderWorkflow::Restoration) continue;
        const QString name = QObject::tr("Restoration") + ' ' + ToothText(part.second);
        xPolyDataPtr body = MakePolyData();
        // The growing below works on this body, so the design's crown keeps its shape.
        body->ShallowCopy(crown.get());
        if (design.stampOutOffset > 0)
            if (const auto grown = xVolumeLibrary::MeshVolumeOffset(body.get(), design.stampOutOffset, true, 0, false,
                                                                    Samples, true, {}, job);
                !grown) {
                // Cancelling ends everything; with another failure just this crown is noted and
                // left out.
                if (grown.error().kind == Failure::Kind::Cancelled) return Cancelled();
                Note(design, name, grown.error());
                continue;
            }
        cuts.push_back({name, MeshPtr(std::move(body)), true, true});
    }
    return cuts;
}

Result<std::shared_ptr<const ModelBase>> modelparts::GetBase(const ModelBuilderDesign& design,
                                                             const std::vector<Cut>& cuts, Job& job) {
    static RecentResults<ModelBase> known(Kept);
    xPolyData* const scan = Surface(design);
    return known.Get(Tell(design, cuts, true), [&] {
        return xModelBuilder::CreateBase(scan, Extrusions(cuts), ModelWorkflow::ShapeOf(design, scan), job);
    });
}

// `cuts` is changed: on success it holds those that the model really has. Each round returns or
// removes one cut, so the loop ends.
Result<MeshPtr> modelparts::GetModel(ModelBuilderDesign& design, const ModelBase& base, std::vector<Cut>& cuts,
                                     Job& job) {
    static RecentResults<xPolyDataPtr> known(Kept);
    const auto shape = ModelWorkflow::ShapeOf(design, Surface(design));
    while (true) {
        const auto model = known.Get(Tell(design, cuts, false),
                                     [&] { return xModelBuilder::FinishModel(base, Extrusions(cuts), shape, job); });
        if (model) {
            // The kept result is shared by later calls, so the caller gets a deep copy to change
            // freely.
            MeshPtr own(MakePolyData());
            own->DeepCopy(model->get()->get());
            return own;
        }
        const Failure& failure = model.error();
        // A failure belongs to a cut when its text starts with the name, a colon and a space. The
        // colon keeps a name ending in 1 from matching one ending in 11.
        const auto guilty = std::ranges::find_if(cuts, [&](const Cut& cut) {
            return failure.kind != Failure::Kind::Cancelled && failure.text.starts_with(cut.name.toStdString() + ": ");
        });
        if (guilty == cuts.end()) return tl::unexpected(failure);
        // Cuts off the name and the two characters after it, since Note puts the name in front
        // again. The size is that of the std::string, as in the text. This must come before the
        // erase, which ends `guilty`.
        Note(design, guilty->name, {failure.kind, failure.text.substr(guilty->name.toStdString().size() + 2)});
        cuts.erase(guilty);
    }
}
