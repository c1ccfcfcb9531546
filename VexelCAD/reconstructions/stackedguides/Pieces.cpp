/*
 * Keeps the ways through each piece free while bodies are added to it, and checks the finished
 * pieces. The table of rows drives both: Join turns a row's flags into bodies through Ways and has
 * them cut out, and FindFaults tests by the same flags, so a row without ways isn't tested. Both
 * get their pins and sleeves from HeldBy, whose bare pointers lead into the design or into its own
 * holes; the Held has to outlive their use.
 */
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/stackedguides/Piece.h"
#include "VexelCAD/reconstructions/stackedguides/AbutmentIndexes.h"
#include "VexelCAD/reconstructions/stackedguides/Natural.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/PinHoleModel.h"
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"

using ml::vec3d;

namespace StackedGuideWorkflow {

namespace {

/// From the patient's right to the left, as the teeth stand.
int PlaceInArch(int tooth) {
    // The tens digit is the quadrant, 1 and 4 being on the right. 18 gives -8, 11 gives -1, 21
    // gives 1 and 28 gives 8; upper and lower teeth share places, as 16 and 46 do with -6.
    const bool right = tooth / 10 == 1 || tooth / 10 == 4;
    return right ? -(tooth % 10) : tooth % 10;
}

/// Bodies that are cut out of a piece, with what they are of.
class Ways {
public:
    // A failed step doesn't stop the next ones, so the list may be incomplete: State has to be
    // asked before All is used. Pins are taken for the whole set, sleeves only for the given
    // guide, or for all if it is null.
    Ways(const StackedGuideDesign& design, unsigned which, const OsteotomyGuide* guide, Job& job)
        : m_design(design), m_pins(HeldBy(design, true)), m_sleeves(HeldBy(design, false, guide)), m_job(job) {
        if (which & OffBase) AddBase();
        if (which & PillarWays) AddPillars();
        // Lock pins come with either flag, slots only with Sockets. One call for both keeps the
        // pins from being added twice.
        if (which & (LockWays | Sockets)) AddConnectors(which & Sockets);
        if (which & PinWays) AddBores(m_pins);
        if (which & SleeveWays) AddBores(m_sleeves);
    }

    const Status& State() const { return m_state; }
    const std::vector<stacked::NamedBody>& All() const { return m_ways; }

private:
    // m_ways borrows what m_own keeps alive. The pointer is taken before the move and stays good
    // when m_own grows, since only the handles move.
    void Own(const std::string& name, xPolyDataPtr body) {
        m_ways.push_back({name, body.get()});
        m_own.push_back(std::move(body));
    }
    void AddBores(const Held& held) {
        for (const stacked::Support& one : held.supports)
            for (xPolyData* const bore : one.Held.Bores) m_ways.push_back({one.Held.Name, bore});
    }
    void AddBase() {
        xPolyData* const base = m_design.Mesh(Base);
        if (!base) return;
        auto rooms = stacked::MakeRooms(m_pins.supports, GroundOf(m_design), LevelsOf(m_design), m_job);
        if (!rooms) return (void)(m_state = tl::unexpected(rooms.error()));
        // Counts on one room per support, in the same order, to name each after its pin.
        for (std::size_t i = 0; i < rooms->size(); ++i)
            Own("the support of " + m_pins.supports[i].Held.Name, std::move((*rooms)[i]));
        m_ways.push_back({Base.name, base});
    }
    void AddPillars() {
        constexpr double Radius = 4, Long = 100;
        // Asks neither create nor the guide, so an implant whose support isn't made gets its way
        // too.
        for (const int number : SitesOf(m_design, false)) {
            const StackedSite& site = m_design.sites.at(number);
            // A cylinder 8 wide and 200 long, centred on the sleeve's origin. Its outline begins
            // and ends on the axis, which closes the body.
            Own(site.name.toStdString(),
                bars::Revolve({{0, -Long}, {Radius, -Long}, {Radius, Long}, {0, Long}},
                              ml::frame::upright(site.sleeve.Origin, normalized(site.sleeve.Direction))));
        }
    }
    void AddConnectors(bool sockets) {
        for (const StackedConnector& one : m_design.connectors) {
            const auto placed = Place(m_design, one);
            if (!placed) return (void)(m_state = tl::unexpected(placed.error()));
            auto made = xBRGPluginConnector::Make(placed->Sizes, 0, m_job);
            if (!made) return (void)(m_state = tl::unexpected(made.error()));
            made->MoveTo(placed->Place);
            if (sockets) Own(placed->Name, std::move(made->Slot));
            Own(placed->Name, std::move(made->Pin));
        }
    }

    const StackedGuideDesign& m_design;
    // Kept as members because m_ways points to bores that their holes own.
    const Held m_pins, m_sleeves;
    std::vector<xPolyDataPtr> m_own;
    std::vector<stacked::NamedBody> m_ways;
    Status m_state;
    Job& m_job;
};

}  // namespace

const std::vector<PieceRow>& Pieces() {
    // The carrier's flags add up to 32 + 8 + 1 + 4 = 45, or 41 where WaysIn drops the pillars. The
    // prosthesis has none of its own; a natural set gives it 32 + 8 + 1 = 41, and with them its
    // checks.
    static const std::vector<PieceRow> rows{
        {Base, "BRG1", PinWays | LockWays | Sockets, {ReducedModel}},
        {PinGuide, "DG1", OffBase | LockWays | PinWays, {Base, Roles::Model}},
        {Platform, "ISG1", OffBase | LockWays | PinWays | SleeveWays, {Base, ReducedModel}},
        {Carrier, "MPG1", OffBase | LockWays | PinWays | PillarWays, {Base, ReducedModel}},
        {.role = ReducedModel, .isNamed = false},
        {BonePiece, "PRE OP"},
        {BoneModel, "POST OP"},
        {.role = ConnectorPins, .isNamed = false},
        {.role = Prosthesis, .on = {Carrier, Base}, .natural = OffBase | LockWays | PinWays},
        {.role = DirudProsthesis, .on = {Carrier, Base}, .natural = OffBase | LockWays | PinWays},
        {.role = Scallop, .ways = OffBase | LockWays | PinWays, .on = {Base}},
        {.role = Reinforcement, .isNamed = false},
        {BoneProsthesis},
        {.role = Indexes, .isNamed = false},
        {PinHoleModel::ToothModel}};
    return rows;
}

const PieceRow& PieceOf(const Role& role) {
    // The role must have a row, as the result of the search is used unasked.
    return *std::ranges::find(Pieces(), role, &PieceRow::role);
}

Status Join(StackedGuideDesign& design, const PieceRow& row, const std::vector<stacked::NamedBody>& added, Job& job,
            int body) {
    xPolyData* const piece = design.Mesh(row.role, body);
    // A body that the set doesn't have is no failure, so callers needn't ask first.
    if (!piece) return {};
    const Ways ways(design, row.WaysIn(design), GuideOf(design, {row.role, body}), job);
    if (!ways.State()) return ways.State();
    auto whole = stacked::JoinPiece(piece, row.role.name, added, ways.All(), job);
    if (!whole) return tl::unexpected(whole.error());
    // Comes last, because piece and the ways may refer to the design's meshes until the new body
    // is whole.
    design.Set(row.role, body, std::move(*whole));
    return {};
}

static QStringList FindFaults(const StackedGuideDesign& design, const PieceRow& row, int body) {
    constexpr double Speck = 0.5, Depth = 0.05, Tight = 0.08;  // mm2, mm, mm
    xPolyData* const piece = design.Mesh(row.role, body);
    const QString name = QObject::tr(row.role.name) + SitesText(design, {row.role, body});
    // An open mesh is reported alone; the other checks are left out.
    if (!xMeshLibrary::IsMeshClosed(piece)) return {QObject::tr("%1 isn't closed.").arg(name)};
    QStringList faults;
    const bool mayBeParted = row.role == Prosthesis && IsNatural(design);  // by its slot, as the user has agreed
    if (!mayBeParted && piece->GetNumberOfRegions() > 1)
        faults << QObject::tr("%1 consists of several pieces.").arg(name);
    constexpr double Thinnest = 0.5, Few = 0.01;  // mm, of all walls
    // Up to a hundredth of the walls may be thinner than 0.5 mm before it counts as a fault.
    if ((row.role == Base || row.role == Platform) && stacked::FindThin(piece, Thinnest) > Few)
        faults << QObject::tr(
                      "%1 runs out into thin edges, which break: the bone reduction level only grazes the ridge.")
                      .arg(name);
    const vec3d up = LevelsOf(design).Reduction.z;
    for (const Role& under : row.on) {
        xPolyData* const other = design.Mesh(under);
        const bool isPrinted = under == Base || under == Carrier;
        // Undercuts that the user allows excuse only the jaw models, not the printed base and
        // carrier.
        if (!other || (!isPrinted && design.blockout.AllowUndercuts)) continue;
        // On the jaw a guide may click in place.
        const double within = isPrinted ? Depth : Depth + design.blockout.Retention;
        // With a retention of 0.1 mm a guide may catch 0.15 mm deep on the jaw, but only 0.05 mm
        // on a printed piece. Closeness is tested against the base alone, and only if nothing
        // catches, so one contact isn't reported twice.
        if (stacked::FindCaught(piece, other, up, within) > Speck)
            faults << QObject::tr("%1 doesn't come off: %2 is in its way.").arg(name, QObject::tr(under.name));
        else if (under == Base && stacked::FindTight(piece, other, up, Tight) > Speck)
            faults << QObject::tr("%1 stands too close to %2, so that printed pieces jam.")
                          .arg(name, QObject::tr(under.name));
    }
    for (const auto& [ways, pins] : {std::pair(PinWays, true), {SleeveWays, false}}) {
        if (!(row.WaysIn(design) & ways)) continue;
        // Pins must pass through each piece with that flag, but only the base has to hold their
        // sleeves. Implant sleeves must be held wherever their ways are free.
        const bool holds = !pins || row.role == Base;
        const Held held = HeldBy(design, pins, pins ? nullptr : GuideOf(design, {row.role, body}));
        for (const stacked::Support& one : held.supports) {
            if (one.Held.Bores.empty()) continue;
            const auto [isFree, isHeld] = stacked::FindFit(piece, one.Held.Sleeve, one.Held.Bores);
            const QString site = QString::fromStdString(one.Held.Name);
            if (!isFree) faults << QObject::tr("%1 closes the way of %2.").arg(name, site);
            if (holds && !isHeld) faults << QObject::tr("%1 doesn't hold the sleeve of %2.").arg(name, site);
        }
    }
    return faults;
}

QStringList FindFaults(const StackedGuideDesign& design, const PieceRow& row) {
    QStringList faults;
    if (row.WaysIn(design))
        for (const int body : BodiesOf(design, row.role)) faults << FindFaults(design, row, body);
    return faults;
}

QStringList FindFaults(const StackedGuideDesign& design) {
    QStringList faults;
    for (const PieceRow& row : Pieces()) faults << FindFaults(design, row);
    return faults;
}

std::vector<int> SitesOf(const StackedGuideDesign& design, bool pins) {
    std::vector<int> numbers;
    for (const auto& [number, site] : design.sites)
        if (site.isPin == pins) numbers.push_back(number);
    // Pins keep the order of design.sites; the bars rely on implants following the arch.
    if (!pins) std::ranges::sort(numbers, {}, PlaceInArch);
    return numbers;
}

Held HeldBy(const StackedGuideDesign& design, bool pins, const OsteotomyGuide* guide) {
    constexpr double Outside = 20, Deep = 30;
    const double slack = pins ? design.pinTolerance : design.sleeveTolerance;
    Held held;
    for (const int number : SitesOf(design, pins)) {
        const StackedSite& site = design.sites.at(number);
        if (!site.create || (guide && std::ranges::count(guide->sites, number) == 0)) continue;
        stacked::Support& support = held.supports.emplace_back();
        support.Held.Name = site.name.toStdString();
        support.Held.Sleeve = site.sleeve;
        support.Shape = site.shape;
        support.IsWhole = !pins && design.keepsSleeves;
        if (site.parametric) {
            // Half the slack goes to each side: a hole of 2 with a slack of 0.1 gets the radius
            // 1.05. Bores from the design are taken as they are, without slack.
            const double radius = (site.holeDiameter + slack) / 2;
            const SleeveAxes axes(site.sleeve);
            held.holes.push_back(bars::Revolve({{0, -Outside}, {radius, -Outside}, {radius, Deep}, {0, Deep}},
                                               {site.sleeve.Origin, axes.x, axes.y, axes.z}));
            // Points into held.holes, so the support is of use only while those bodies live.
            support.Held.Bores = {held.holes.back().get()};
            continue;
        }
        // Further bores follow in steps of NextBore from the site's number. The first one missing
        // ends the search, so there must be no gaps.
        for (int bore = number; xPolyData* const mesh = design.Mesh(Bore, bore); bore += NextBore)
            support.Held.Bores.push_back(mesh);
    }
    return held;
}

Result<stacked::PlacedConnector> Place(const StackedGuideDesign& design, const StackedConnector& connector) {
    const TBRGPluginConnectorParams sizes(connector.size);
    // Worked out anew on each call from the stored point, so a connector follows changes of the
    // clearance surface and the levels.
    const auto place = stacked::PlaceConnector(connector.near, design.Mesh(Clearance), LevelsOf(design), sizes);
    if (!place)
        return Fail(
            Failure::Kind::BadInput,
            QObject::tr("There is no jaw beside this place. Click one on the side of the guide.").toStdString());
    return stacked::PlacedConnector{QObject::tr("Connector %1").arg(connector.number).toStdString(), sizes, *place};
}

Result<std::vector<stacked::PlacedConnector>> PlaceAll(const StackedGuideDesign& design) {
    // The first connector without a place fails the whole list. The order of design.connectors is
    // kept, and ProposeHolders takes the first free one by it.
    std::vector<stacked::PlacedConnector> all;
    for (const StackedConnector& one : design.connectors) {
        const auto placed = Place(design, one);
        if (!placed) return tl::unexpected(placed.error());
        all.push_back(*placed);
    }
    return all;
}

}  // namespace StackedGuideWorkflow
