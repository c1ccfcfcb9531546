/*
 * Builds the reinforcement of a prosthesis and fits the two to each other. A plane gives the
 * height and, with the thickness, the layer for everything flat: the rings around the screws, the
 * slot and the bar. FinishNaturalProsthesis joins bars and connectors to the prosthesis and then
 * cuts the slot; FinishReinforcement joins the rings by a bar, opens the screw ways again and
 * tests the result against the slotted prosthesis. The steps hand their meshes on through the
 * design, so plane, rings and slot have to be there before the two finishing steps.
 */
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/stackedguides/NaturalGuides.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"

using ml::vec3d;

namespace StackedGuideWorkflow {

namespace {

constexpr double Same = 0.01;  // faces that coincide would leave folds

auto Refuse(const QString& why) {
    return Fail(Failure::Kind::BadInput, why.toStdString());
}

// The frame is read from the plane's mesh at each call, so a plane that was moved counts from the
// next step on. The mesh must exist, since it is dereferenced unchecked.
ml::frame Level(const StackedGuideDesign& design) {
    return FrameOf(*design.Mesh(ReinforcementPlane), design.up);
}

/// What of a body lies within the thickness of the plane.
Result<xPolyDataPtr> KeepLayer(const StackedGuideDesign& design, xPolyData* body, double less, const char* step,
                               Job& job) {
    // The layer lies evenly about the plane: a thickness of 2 with 0.01 less on each face keeps
    // what is between -0.99 and 0.99.
    const double half = design.reinforcementThickness / 2 - less;
    return stacked::KeepBetween(body, Level(design), -half, half, step, job);
}

// Overlaps are united in copies, which leaves the drawn bars in the design as they were. The
// copies are owned by one list and passed on as plain pointers in the other, so the owning list
// has to live until UniteAll is done.
Result<xPolyDataPtr> TakeBars(const StackedGuideDesign& design, int holder, Job& job) {
    std::vector<xPolyDataPtr> own;
    std::vector<xPolyData*> all;
    for (const int number : BarsOf(design, holder)) {
        xPolyDataPtr& bar = own.emplace_back(MakePolyData());
        bar->ShallowCopy(design.Mesh(BarRole(number), number));
        if (Status sound = UniteOverlaps(bar.get(), job); !sound) return tl::unexpected(sound.error());
        all.push_back(bar.get());
    }
    if (all.empty()) return Refuse(QObject::tr("At least one bar has to be added and defined."));
    return UniteAll(all, job);
}

}  // namespace

Status CreateReinforcementPlane(StackedGuideDesign& design, Job&) {
    constexpr double Over = 7;
    // A plane that is already there is kept, otherwise coming back to this step would undo where
    // the user had put it.
    if (!design.Mesh(ReinforcementPlane))
        design.Set(ReinforcementPlane, 0, RaisedPlane(design, LevelsOf(design).Platform + Over));
    return {};
}

Status CreateReinforcementRings(StackedGuideDesign& design, Job& job) {
    constexpr float Wall = 1;
    // The ways are widened by the wall here, and FinishReinforcement subtracts them without it,
    // which leaves a ring around each screw. The object owns the bodies that the list points to
    // and must outlive the union.
    const ScrewWays wide(design, Wall);
    std::vector<xPolyData*> all;
    for (const xPolyDataPtr& body : wide.bodies) all.push_back(body.get());
    if (all.empty()) return Refuse(QObject::tr("There are no implants whose screws go through the prosthesis."));
    const auto whole = UniteAll(all, job);
    if (!whole) return tl::unexpected(whole.error());
    auto rings = KeepLayer(design, whole->get(), 0, Reinforcement.name, job);
    if (!rings) return tl::unexpected(rings.error());
    design.Set(Reinforcement, 0, std::move(*rings));
    return {};
}

Status CreateReinforcementSlot(StackedGuideDesign& design, Job&) {
    if (design.reinforcementOutline.size() < 4)
        return Refuse(QObject::tr("Prosthesis outline curve has to be defined."));
    // The slot is larger than the rings by the tolerance on both faces: thickness 2 and tolerance
    // 0.1 make it reach from -1.1 to 1.1.
    const double half = design.reinforcementThickness / 2 + design.reinforcementTolerance;
    xPolyDataPtr slot = stacked::MakePrism(design.reinforcementOutline, Level(design), -half, half);
    if (!slot) return Refuse(QObject::tr("The curve doesn't enclose an area."));
    design.Set(ReinforcementSlot, 0, std::move(slot));
    return {};
}

Status InitializeProsthesisBars(StackedGuideDesign& design, Job& job) {
    // Old bars go first, so that running this step again doesn't pile new ones on top of them.
    if (Status gone = RemoveBars(BarsOf(design, ProsthesisHolder))(design, job); !gone) return gone;
    for (std::size_t i = 0; i < design.connectors.size(); ++i)
        if (Status added = AddBar(ProsthesisHolder)(design, job); !added) return added;
    return {};
}

// Two bodies come from one: DirudProsthesis has bars and connectors but no slot, while Prosthesis
// has the slot too, and wells where the design has them.
Status FinishNaturalProsthesis(StackedGuideDesign& design, Job& job) {
    const auto bars = TakeBars(design, ProsthesisHolder, job);
    if (!bars) return tl::unexpected(bars.error());
    const stacked::GuideLevels levels = LevelsOf(design);
    constexpr double High = 1000;
    // The bars start 0.03 above the gap, so a gap of 0.1 cuts them at 0.13 and their underside
    // doesn't coincide with a face at the gap.
    const auto above = stacked::KeepBetween(bars->get(), levels.Reduction, levels.Gap + 3 * Same, High, Bar.name, job);
    if (!above) return tl::unexpected(above.error());
    const auto connectors = PlaceAll(design);
    if (!connectors) return tl::unexpected(connectors.error());
    xPolyDataPtr whole = MakePolyData();
    whole->ShallowCopy(design.Mesh(Prosthesis));
    if (Status sound = UniteOverlaps(whole.get(), job); !sound) return sound;
    std::vector<stacked::NamedBody> added{{Bar.name, above->get()}};
    std::vector<xPolyDataPtr> rails;
    for (const stacked::PlacedConnector& one : *connectors) {
        auto made = xBRGPluginConnector::Make(one.Sizes, 0, job);
        if (!made) return tl::unexpected(made.error());
        made->MoveTo(one.Place);
        if (!Meet(made->Top.get(), above->get())) continue;  // the user wants no bar from there
        // The list for Join holds plain pointers, and rails keeps their bodies alive until then.
        // Moving the owner afterwards leaves the pointer valid, as the mesh itself stays where it
        // is.
        added.push_back({one.Name, made->Top.get()});
        rails.push_back(std::move(made->Top));
    }
    // Join works on the mesh in the design, so the copy with its overlaps united has to be stored
    // before it.
    design.Set(Prosthesis, 0, std::move(whole));
    if (Status joined = Join(design, PieceOf(Prosthesis), added, job); !joined) return joined;
    // Crumbs are dropped before the regions are counted, or a sliver from the cut would be taken
    // for a second piece.
    auto slotted = SolidChain(design.Mesh(Prosthesis), 1, job)
                       .Subtract(ReinforcementSlot.name, design.Mesh(ReinforcementSlot))
                       .DropSmall(ReinforcementSlot.name, Same)
                       .Take();
    if (!slotted) return tl::unexpected(slotted.error());
    if ((*slotted)->GetNumberOfRegions() > 1)
        if (Status meant = design.Confirm(
                QObject::tr(
                    "The slot for the reinforcement cuts the prosthesis into several pieces. Its outline tells how "
                    "far it reaches.\n\nDo you want to proceed anyway?")
                    .toStdString());
            !meant)
            return meant;
    // This has to read the joined body without the slot, which the last Set replaces. Both
    // openings are made before either is stored.
    auto plain = OpenForScrews(design, design.Mesh(Prosthesis), false, job);
    if (!plain) return tl::unexpected(plain.error());
    auto open = OpenForScrews(design, slotted->get(), design.hasWells, job);
    if (!open) return tl::unexpected(open.error());
    design.Set(DirudProsthesis, 0, std::move(*plain));
    design.Set(Prosthesis, 0, std::move(*open));
    return {};
}

Status InitializeReinforcementBar(StackedGuideDesign& design, Job& job) {
    if (Status gone = RemoveBars(BarsOf(design, ReinforcementHolder))(design, job); !gone) return gone;
    return AddBar(ReinforcementHolder)(design, job);
}

Status FinishReinforcement(StackedGuideDesign& design, Job& job) {
    const auto bars = TakeBars(design, ReinforcementHolder, job);
    if (!bars) return tl::unexpected(bars.error());
    // The bar is 0.01 thinner than the rings on each face, so it ends inside them and their faces
    // don't coincide.
    const auto flat = KeepLayer(design, bars->get(), Same, Bar.name, job);
    if (!flat) return tl::unexpected(flat.error());
    const ScrewWays screws(design);
    // The count is one union and one subtraction for each screw: four screws make five. The bar is
    // united first, because it leads through the rings and would otherwise close ways that had
    // already been cut.
    SolidChain chain(design.Mesh(Reinforcement), static_cast<int>(screws.ways.size()) + 1, job);
    chain.Unite(Bar.name, flat->get());
    for (const auto& [name, way] : screws.ways) chain.Subtract(name, way);
    auto whole = chain.DropSmall(Reinforcement.name, Same).Take();
    if (!whole) return tl::unexpected(whole.error());
    if ((*whole)->GetNumberOfRegions() > 1)
        return Refuse(QObject::tr("The bar doesn't join all rings. Lead it through each of them."));
    // The prosthesis has its slot by now, so a reinforcement that lies within the slot doesn't
    // touch it. This is tested before the mesh is moved into the design.
    const bool fits = !Meet(whole->get(), design.Mesh(Prosthesis));
    design.Set(Reinforcement, 0, std::move(*whole));
    if (fits) return {};
    return design.Confirm(
        QObject::tr("The reinforcement reaches beyond its slot in the prosthesis. Go back and draw its "
                    "outline wider, or lead the bar within it.\n\nDo you want to proceed anyway?")
            .toStdString());
}

}  // namespace StackedGuideWorkflow
