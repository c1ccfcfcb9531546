/*
 * Makes the body of a drilling guide from a jaw's surface or from a prosthesis, and finishes it
 * with texts and cuts. Both ways of making one raise columns at the sleeves in a volume of voxels,
 * clear the ways to them, turn the volume into a mesh and leave the bores to solid operations at
 * the end. A sleeve without enough material under it ends the work before a column is carved. The
 * result is tested sleeve by sleeve after the bores, and again after the finishing, since both
 * take material away.
 */
#include "VexelCAD/library/guides/SurgicalGuide.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/guides/VolumeMask.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"

using ml::vec3d;

namespace {

// How far outwards from a sleeve's outer end its way is cleared, among the voxels in Carve and as
// a solid in MakeAccess.
constexpr double AccessLength = 20;
constexpr float LeastGap = 0.05f;  ///< between a guide and the jaw, where its offset doesn't ask for less
constexpr float CoreDepth = 0.5f;  ///< how deep in a prosthesis the columns of its sleeves end

/// Room for the supports in the volume around a body with these bounds.
void MakeRoom(std::array<float, 6>& margins, const double* b, xPolyData* surface,
              const std::vector<GuideSupport>& supports) {
    for (const GuideSupport& support : supports) {
        const GuideSleeve& sleeve = support.Sleeve;
        const vec3d end = sleeve.Origin + normalized(sleeve.Direction) * SupportHeight(surface, sleeve);
        for (int k = 0; k < 3; ++k) {
            // A sleeve of diameter 6 takes 5 to each side of its axis. If it stands at x = 1 and
            // the body begins at x = 0, the lower margin has to be 1 - 5 = -4 away, which makes it
            // 4.
            const double radius = sleeve.Diameter / 2 + 2;
            const double low = std::min(sleeve.Origin[k], end[k]) - radius;
            const double high = std::max(sleeve.Origin[k], end[k]) + radius;
            // Margins come in pairs of low and high for each axis, like the bounds. They only grow
            // here, so what the caller asked for is kept and the sleeve that sticks out furthest
            // decides.
            margins[2 * k] = std::max(margins[2 * k], static_cast<float>(b[2 * k] - low));
            margins[2 * k + 1] = std::max(margins[2 * k + 1], static_cast<float>(high - b[2 * k + 1]));
        }
    }
}

/// To look around in a sleeve.
struct Around : SleeveAxes {
    explicit Around(const GuideSleeve& sleeve) : SleeveAxes(sleeve), origin(sleeve.Origin) {}

    vec3d Side(int step) const {
        // One step is 15 degrees, and step 0 looks along x.
        const double angle = 2 * M_PI * step / Steps;
        return x * std::cos(angle) + y * std::sin(angle);
    }

    static constexpr int Steps = 24;
    vec3d origin;
};

/// Whether the body lies under most of the sleeve's support.
bool IsOver(const ml::rtree::triangles& body, const GuideSleeve& sleeve, double reach) {
    const Around frame(sleeve);
    // The rays run along the axis from a circle of half the support's radius. At least 13 of the
    // 24 have to meet the body; exactly half isn't enough.
    int met = 0;
    for (int i = 0; i < Around::Steps; ++i)
        met += bool(body.first_hit({frame.origin + frame.Side(i) * (sleeve.Diameter / 4), frame.z}, 0, reach));
    return 2 * met > Around::Steps;
}

/// Why a finished guide doesn't hold a sleeve; null when it does.
const char* FaultAt(const ml::rtree::triangles& guide, const GuideSleeve& sleeve) {
    // The look outwards stays shorter than AccessLength, since material further out than that
    // isn't cleared and would count as a block.
    constexpr double Beyond = 15, Wall = 0.5;
    constexpr int Levels = 3;
    const Around frame(sleeve);
    // The ray starts 15 before the outer end and stops at the inner end, so the range has to
    // contain both lengths. A single hit on the axis is enough to fail.
    if (guide.first_hit({frame.origin - frame.z * Beyond, frame.z}, 0, Beyond + sleeve.Height))
        return "something blocks the way of the drill.";
    int held = 0;
    for (int level = 1; level <= Levels; ++level) {
        // The levels lie at a quarter, half and three quarters of the height, which keeps the rays
        // away from the edges at both ends.
        const vec3d at = frame.origin + frame.z * (sleeve.Height * level / (Levels + 1));
        for (int i = 0; i < Around::Steps; ++i) {
            // From the axis, the first hit is the inside of the wall and the second its outside,
            // which relies on the nearest hit coming first. The wall has to begin within the
            // radius and be thicker than 0.5. Of the 72 rays, at least 37 have to find it so.
            const auto walls = guide.hits({at, frame.Side(i)}, 0, sleeve.Diameter);
            held += walls.size() > 1 && walls[0].t < sleeve.Diameter / 2 && walls[1].t - walls[0].t > Wall;
        }
    }
    // A neighbouring tooth may stand where a part of the wall would be.
    return 2 * held > Levels * Around::Steps ? nullptr : "it has too little of a wall around the sleeve.";
}

std::string Join(const std::vector<std::string>& names) {
    std::string all;
    for (const std::string& name : names) all += (all.empty() ? "" : ", ") + name;
    return all;
}

Result<xPolyDataPtr> Checked(Result<xPolyDataPtr> guide, const std::vector<GuideSupport>& supports) {
    // An error from the steps before passes through as it is, so callers can hand over a chain's
    // result without looking at it first.
    if (!guide) return guide;
    const auto tree = (*guide)->polygon_tree();
    for (const GuideSupport& support : supports)
        if (const char* const fault = FaultAt(*tree, support.Sleeve))
            return Fail(Failure::Kind::NoResult, "The guide can't hold the sleeve of " + support.Name + ": " + fault);
    return guide;
}

/// A sleeve's column, from its outer end inwards.
struct Column {
    // Points into the recipe's list of supports, which has to stay as it is while columns are in
    // use.
    const GuideSupport* Support;
    double Length;
};

/// Puts columns, which end at a surface, into a body of voxels, and frees the ways to all sleeves.
Result<xPolyDataPtr> Carve(GuideBody& body, xPolyData* ends, const std::vector<Column>& columns,
                           const GuideRecipe& design, bool keepAll, Job& job) {
    SleeveCarver carver(body.Volume);
    for (const Column& column : columns) {
        const GuideSupport& support = *column.Support;
        const SleeveCarver::Shape shape{support.Outline, support.Wall, column.Length, support.Angle};
        carver.AddSupport(support.Sleeve, shape, ends, nullptr);
    }
    // Goes through the supports of the whole recipe, not just the columns of this body: the way to
    // a sleeve held by another piece may lead through this one.
    const auto clear = [&] {
        for (const GuideSupport& support : design.Supports)
            carver.ClearAccess(support.Sleeve, {support.Outline, support.Wall, AccessLength, design.AccessAngle});
    };
    // The ways come after all columns, because a column added later could stand in the way to a
    // neighbour.
    clear();
    carver.SmoothChanges();
    if (job.IsCancelled()) return Cancelled();

    auto* const voxels = static_cast<float*>(body.Volume->GetScalarPointer());
    // The lowest value is looked up after the carving, as the carving changes the voxels.
    const float outside = *std::min_element(voxels, voxels + body.Volume->GetNumberOfPoints());
    xVolumeLibrary::CloseUndercutVolume(body.Volume.Get(), outside, true, true);
    // The undercut step has worked on the volume since the ways were first cleared, so they are
    // cleared once more where the tops are protected.
    if (design.ProtectTops) clear();
    // The mask comes last, so that no later step changes the voxels it has set before they become
    // a mesh.
    if (body.Mask) xVolumeLibrary::ApplyVolumeMask(body.Volume, body.Mask);

    xPolyDataPtr made = MakePolyData();
    if (const Status built = xVolumeLibrary::MeshVolumeReconstruct(made.get(), body.Volume, 0, false, nullptr, keepAll,
                                                                   xVolumeLibrary::Inside::Above, job);
        !built)
        return tl::unexpected(built.error());
    return made;
}

// Remeshes in place. The relaxing moves points, so a gap to the scan has to be made after this and
// not before.
Status EvenOut(xPolyData* mesh, float side, Job& job) {
    using enum ml::csg::remesh_operation_t;
    constexpr std::array operations{split_long_edges, collapse_short_edges, flip_edges, relax_area_weighted};
    std::vector<unsigned char> none;
    return ml::vtk::poly::remesh(mesh, mesh, none, operations,
                                 {.target_edge_length = side, .relaxation_iterations = 10, .relaxation_factor = 0.2f},
                                 false, job);
}

/// A body for each area may be a piece of its own; what a bore leaves over is smaller.
constexpr double SmallestPiece = 0.02;
// Has to be asked before anything is cut, as pieces that a bore splits off would count as regions
// too.
double ShareToKeep(xPolyData* guide) {
    return guide->GetNumberOfRegions() > 1 ? SmallestPiece : 1;
}

Result<xPolyDataPtr> Drill(xPolyDataPtr guide, const std::vector<GuideSupport>& supports, Job& job) {
    // Two steps for each bore, the cut and the dropping of small pieces, and one more: two sleeves
    // with three bores each make 13.
    int steps = 1;
    for (const GuideSupport& support : supports) steps += 2 * static_cast<int>(support.Bores.size());
    // Read before the guide is moved into the chain, which leaves the pointer empty.
    const double share = ShareToKeep(guide.get());
    SolidChain chain(std::move(guide), steps, job);
    for (const GuideSupport& support : supports)
        for (xPolyData* const bore : support.Bores) {
            const std::string step = "The sleeve of " + support.Name;
            if (!xMeshLibrary::IsMeshClosed(bore))
                return Fail(Failure::Kind::BadInput, step + " has a body that isn't closed.");
            chain.Subtract(step, bore).DropSmall(step, share);
        }
    // The steps of the chain aren't checked one by one; how they went shows in what it gives back
    // here.
    return Checked(chain.Take(), supports);
}

/// The way to a sleeve, which widens outwards as far as in other guides.
xPolyDataPtr MakeAccess(const GuideSleeve& sleeve, double angle) {
    constexpr double Widest = 2;
    // A slope of 0.2 would widen the way by 4 over its length of 20, so it is held at 2.
    const double slope = std::tan(angle), wider = std::min(Widest, slope * AccessLength);
    std::vector<std::pair<double, double>> profile{{-AccessLength, wider}, {0, 0}};
    // Where the limit applies, a ring is put in at the height at which it is reached: with a slope
    // of 0.2 at -10, between -20 and 0, so that the heights keep rising. With an angle of 0 the
    // test fails, and nothing is divided by 0.
    if (wider < slope * AccessLength) profile.insert(profile.begin() + 1, {-wider / slope, wider});
    return MakeSleeveSpace(sleeve, profile);
}

/// How far a column has to reach to end in the middle of the material under it.
double ReachInto(const ml::rtree::triangles& body, const GuideSleeve& sleeve) {
    const Around frame(sleeve);
    double sum = 0;
    int met = 0;
    for (int i = 0; i < Around::Steps; ++i) {
        const auto walls = body.hits({frame.origin + frame.Side(i) * (sleeve.Diameter / 4), frame.z}, 0, 1000);
        if (walls.empty()) continue;
        ++met;
        // An odd number of hits on a closed body means that the ray started inside it, so the
        // first hit is already the far side and counts whole. Otherwise the middle between entry
        // and exit counts: hits at 8 and 12 give 10.
        sum += walls.size() % 2 ? walls[0].t : (walls[0].t + walls[1].t) / 2;
    }
    // Rays that meet nothing don't lower the mean. Without a single hit, the sleeve's own height
    // is left.
    return std::max(sleeve.Height, met ? sum / met : 0);
}

}  // namespace

double SupportHeight(xPolyData* surface, const GuideSleeve& sleeve) {
    // A number here, which hides the type of the same name in this function.
    constexpr int Around = 20;
    const auto [z, x, y] = SleeveAxes(sleeve);
    const auto tree = surface->polygon_tree();
    std::vector<double> distances;
    // Step -1 is the ray along the axis itself, the others start on the rim. It goes first, so
    // that its distance is at the front of the list if it hits.
    for (int i = -1; i < Around; ++i) {
        const double angle = 2 * M_PI * i / Around, radius = i < 0 ? 0 : sleeve.Diameter / 2;
        const vec3d from = sleeve.Origin + (x * std::cos(angle) + y * std::sin(angle)) * radius;
        if (const auto hit = tree->first_hit({from, z})) distances.push_back(hit.t);
    }
    if (distances.empty()) return sleeve.Height;
    const double mean = std::accumulate(distances.begin(), distances.end(), 0.) / static_cast<double>(distances.size());
    // The greatest of the three wins: a height of 5, a first hit at 7 and a mean of 6.5 give 7.
    // The mean alone could end the column short of the surface on the axis.
    return std::max({sleeve.Height, distances.front(), mean});
}

Result<xPolyDataPtr> MakeSurgicalGuide(xPolyData* surface, const std::vector<GuideArea>& areas,
                                       const GuideRecipe& design, Job& job) {
    if (!surface || !surface->HasPointsPolys() || areas.empty())
        return Fail(Failure::Kind::BadInput, "Draw a region on the surface first.");
    struct Piece {
        GuideBody Body;
        xPolyDataPtr Shell;
        std::vector<Column> Columns;
    };
    std::vector<Piece> pieces;
    std::set<const GuideSupport*> held;
    for (const GuideArea& area : areas) {
        // A copy for each area, so that the margins made for one don't add to the next.
        GuideShape shape = design.Shape;
        shape.Inside = area.Inside;
        MakeRoom(shape.Margins, area.Outline->GetBounds(), surface, design.Supports);
        const std::vector<vtkPoints*> openings(area.Openings.begin(), area.Openings.end());
        auto body = MakeGuideBody(surface, area.Outline, openings, shape, job);
        if (!body) return tl::unexpected(body.error());
        Piece& piece = pieces.emplace_back(Piece{std::move(*body), MakePolyData(), {}});
        // The shell is taken before any carving. It serves to find the sleeves over this piece,
        // and later as the surface at which the columns end.
        xVolumeLibrary::MeshReconstruct(piece.Body.Volume, 0, piece.Shell.get(), xVolumeLibrary::Inside::Above);
        const auto shell = piece.Shell->polygon_tree();
        for (const GuideSupport& support : design.Supports) {
            const double length = SupportHeight(surface, support.Sleeve);
            // The ray may go 5 further than the column, as the length was measured on the surface
            // and in part as a mean. A sleeve can be over several pieces and then gets a column in
            // each.
            if (!IsOver(*shell, support.Sleeve, length + 5)) continue;
            piece.Columns.push_back({&support, length});
            held.insert(&support);
        }
    }
    // Looked at only after all areas, since a sleeve needs just one of them under it.
    std::vector<std::string> outside;
    for (const GuideSupport& support : design.Supports)
        if (!held.count(&support)) outside.push_back(support.Name);
    if (!outside.empty())
        return Fail(Failure::Kind::BadInput, "The region doesn't reach under the sleeves of: " + Join(outside) +
                                                 ". Draw it around them, or hide them in the plan.");

    std::vector<xPolyDataPtr> bodies;
    for (Piece& piece : pieces) {
        auto made = Carve(piece.Body, piece.Shell.get(), piece.Columns, design, false, job);
        if (!made) return made;
        if (design.EvenTriangles) {
            // Edges aim at one and a half voxels: a spacing of 0.2 gives 0.3.
            const double side = 1.5 * xVolumeLibrary::GetMinSpacing(piece.Body.Volume);
            if (const Status even = EvenOut(made->get(), static_cast<float>(side), job); !even)
                return tl::unexpected(even.error());
        }
        // An offset of 0.2 gives a gap of 0.05, one of 0.02 stays 0.02, and 0 becomes 0.01.
        const float gap = std::clamp(design.Shape.Offset, 0.01f, LeastGap);
        xPolyData* const below = design.Scan ? design.Scan : surface;
        if (const Status off = design.Shape.ProtectBottom ? KeepOff(made->get(), below, gap, job) : Status(); !off)
            return tl::unexpected(off.error());
        bodies.push_back(std::move(*made));
    }
    // Each piece has its columns already, so only finished bodies are united. The bores wait until
    // after this and go through the whole guide at once.
    if (bodies.size() > 1) {
        std::vector<xPolyData*> all;
        for (const xPolyDataPtr& body : bodies) all.push_back(body.get());
        auto united = UniteAll(all, job);
        if (!united) return united;
        bodies.front() = std::move(*united);
    }
    return Drill(std::move(bodies.front()), design.Supports, job);
}

Result<xPolyDataPtr> MakeProsthesisGuide(xPolyData* prosthesis, const GuideRecipe& design, Job& job) {
    if (!prosthesis || !prosthesis->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no prosthesis.");
    // The work goes on in a mesh of its own, because the steps below change it in place.
    xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::ExtractBiggestMesh(prosthesis, whole.get(), nullptr, false);
    if (!xMeshLibrary::IsMeshClosed(whole.get()))
        return Fail(Failure::Kind::BadInput, "The prosthesis isn't a closed body. Close its holes first.");
    FaceOutwards(*whole);
    // A fifth of the usual gap, 0.01, so that the prosthesis loses as little of its fit as
    // possible.
    if (const Status off = KeepOff(whole.get(), design.Scan, LeastGap / 5, job); !off)
        return Fail(off.error().kind, "The prosthesis doesn't lie on the scan: " + off.error().text);

    std::vector<std::string> outside;
    std::vector<Column> columns;
    const auto body = whole->polygon_tree();
    for (const GuideSupport& support : design.Supports) {
        const double length = ReachInto(*body, support.Sleeve);
        if (!IsOver(*body, support.Sleeve, length + 5)) outside.push_back(support.Name);
        columns.push_back({&support, length});
    }
    if (!outside.empty())
        return Fail(Failure::Kind::BadInput, "The prosthesis doesn't reach under the sleeves of: " + Join(outside) +
                                                 ". Hide them in the plan, or make a guide on the scan.");

    // Only the columns are made of voxels. They end in the prosthesis's middle, so that its underside fits as before.
    xPolyDataPtr holders = MakePolyData();
    // Without sleeves the holders stay an empty mesh, which still goes to the chain below.
    if (!columns.empty()) {
        GuideBody room{vtkSmartPointer<vtkImageData>::New(), nullptr};
        std::array<float, 6> margins{2, 2, 2, 2, 2, 2};
        double bounds[6];
        whole->GetBounds(bounds);
        MakeRoom(margins, bounds, whole.get(), design.Supports);
        const auto laid = xVolumeLibrary::MeshVolumeOffset(whole.get(), room.Volume, 1, true, margins.data(),
                                                           design.Shape.Samples, {}, job);
        if (!laid) return tl::unexpected(laid.error());
        xPolyDataPtr core = MakePolyData();
        // The volume holds distances that are negative inside, so this level gives a surface half
        // a millimetre within the prosthesis. A plate 0.8 thick is nowhere deeper than 0.4 and
        // leaves no core.
        xVolumeLibrary::MeshReconstruct(room.Volume, -CoreDepth, core.get(), xVolumeLibrary::Inside::Below);
        if (!core->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The prosthesis is too thin for a guide.");
        if (design.Scan) {
            vtkNew<vtkImageData> distances;
            // The copy gives the mask the same grid as the room, which it is later applied to.
            xVolumeLibrary::CopyVolume(room.Volume, distances, false);
            if (const auto away = xVolumeLibrary::MeshVolumeOffset(distances, nullptr, design.Scan, 1, true, {}, job);
                !away)
                return tl::unexpected(away.error());
            room.Mask = xVolumeLibrary::MakeVolumeMask(distances, LeastGap);
        }
        // Everything becomes outside, as the carver takes values above 0 for inside; only the
        // columns rise from it. The core had to be taken before, since this wipes the distances.
        xVolumeLibrary::MemSetImageData(room.Volume, -1);
        // Here all pieces are kept, because the columns of different sleeves may stand apart until
        // the prosthesis joins them.
        auto made = Carve(room, core.get(), columns, design, true, job);
        if (!made) return made;
        if (const Status off = KeepOff(made->get(), design.Scan, LeastGap, job); !off)
            return tl::unexpected(off.error());
        holders = std::move(*made);
    }
    SolidChain chain(std::move(whole), static_cast<int>(columns.size()) + 1, job);
    // These ways go through the prosthesis only. The holders join afterwards, as theirs were
    // cleared among the voxels.
    for (const Column& column : columns)
        chain.Subtract("The way to the sleeve of " + column.Support->Name,
                       MakeAccess(column.Support->Sleeve, design.AccessAngle).get());
    auto guide = chain.Unite("Sleeve Supports", holders.get()).Take();
    return guide ? Drill(std::move(*guide), design.Supports, job) : std::move(guide);
}

Result<xPolyDataPtr> FinishGuide(xPolyData* guide, const std::vector<GuideSupport>& supports,
                                 const std::vector<GuideText>& texts, const std::vector<xPolyData*>& cuts,
                                 xPolyData* scan, Job& job) {
    // The chain gets a copy, so that the caller's guide stays as it was.
    xPolyDataPtr body = MakePolyData();
    body->ShallowCopy(guide);
    const double share = ShareToKeep(guide);
    SolidChain chain(std::move(body), static_cast<int>(texts.size() + cuts.size()) + 1, job);
    for (const GuideText& text : texts) {
        const std::string step = "Text \"" + text.Name + '"';
        xPolyDataPtr letters = MakePolyData();
        letters->ShallowCopy(text.Letters);
        if (const Status sound = UniteOverlaps(letters.get(), job); !sound)
            return Fail(sound.error().kind, step + ": " + sound.error().text);
        if (text.Engraved) {
            chain.Subtract(step, letters.get());
            continue;
        }
        // Only raised letters are tested against the scan; engraved ones add nothing that could
        // touch it.
        if (scan && Meet(letters.get(), scan))
            return Fail(Failure::Kind::BadInput, step + ": it stands out on the side of the teeth.");
        // The guide has its bores already, so raised letters lose whatever would reach into them
        // before they are joined, or they would close the way of the drill again.
        SolidChain free(std::move(letters), static_cast<int>(supports.size()), Job::Silent());
        for (const GuideSupport& support : supports)
            for (xPolyData* const bore : support.Bores) free.Subtract(support.Name, bore);
        const auto rest = free.Take();
        if (!rest) return Fail(rest.error().kind, step + ": " + rest.error().text);
        chain.Unite(step, rest->get());
    }
    // The slots come after the texts, so that raised letters can't fill them.
    for (xPolyData* const cut : cuts) chain.Subtract("Sleeve Index", cut);
    return Checked(chain.DropSmall("Surgical Guide", share).Take(), supports);
}
