/*
 * Looks for faults in finished dental bodies and collects them as findings with a tooth, a text
 * and a place. For one body it checks the surface, the walls, the contact with the other jaw and
 * the neighbours, and the way off the teeth. For a list it also compares pairs of bodies that
 * could meet. The contact checks share FindDeepest, which keeps the deepest point for each tooth.
 * Cancelling skips later checks, and what was found so far is returned.
 */
#include "VexelCAD/tools/review/FinishedBody.h"

#include <vtkMatrix4x4.h>

#include <QObject>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/ToothText.h"

using ml::vec3d;
using ml::vec3f;
using Tooth = FinishedBody::Tooth;
using xMeshLibrary::xMeshContacts;

namespace {

/// Teeth give way by less than that. All in mm.
constexpr float StrongContact = 0.1f;
constexpr float Reach = 1;

QString Millimetres(float value) {
    return QObject::tr("%1 mm").arg(value, 0, 'f', 2);
}

const Tooth& Nearest(const FinishedBody& body, const vec3f& place) {
    // The list of teeth must not be empty, as the result of the search is dereferenced. FindFaults
    // and MayMeet see to that.
    return *std::ranges::min_element(body.teeth, {},
                                     [&](const Tooth& tooth) { return ml::length2(tooth.middle - place); });
}

/// From where on neighbours are touched, and not the gum.
float AboveGum(const Tooth& tooth, xPolyData& body) {
    constexpr float AboveMargin = 1, AbovePontic = 2;
    // Heights are measured along the tooth's own up direction. With an inside, the limit lies 1
    // above the highest point of its rim: rim heights of 4.2 and 4.8 give 5.8. An inside without a
    // rim leaves the limit near -1e9, so nothing is filtered out.
    float top = -1e9f, bottom = 1e9f;
    if (tooth.inside) {
        std::vector<std::pair<int, int>> rim;
        xMeshLibrary::BoundaryEdges(tooth.inside.get(), rim);
        const auto points = tooth.inside->Points();
        for (const auto& [a, b] : rim) top = std::max(top, dot(points[a], tooth.up));
        return top + AboveMargin;
    }
    constexpr float Around = 3;
    for (const vec3f& p : body.Points()) {
        // Taking away the part along up leaves the distance from the tooth's axis, so the lowest
        // body point is sought in a cylinder of radius 3. If no point lies in it, the limit stays
        // near 1e9 and no contact of this tooth counts.
        const vec3f way = p - tooth.middle;
        if (ml::length(way - tooth.up * dot(way, tooth.up)) < Around) bottom = std::min(bottom, dot(p, tooth.up));
    }
    return bottom + AbovePontic;
}

void FindWalls(const FinishedBody& body, std::vector<Finding>& found) {
    for (const Tooth& tooth : body.teeth) {
        if (!tooth.inside && !tooth.layer) continue;
        // A layer function of the tooth takes precedence over measuring between the outside and
        // the inside.
        const crowns::ThinWall wall =
            tooth.layer ? tooth.layer()
                        : crowns::FindThinnestWall(body.body.get(), tooth.inside.get(), body.seat, tooth.thickness);
        // This value means that no wall was met at all. It is reported as a fault, as it says
        // nothing about the thickness.
        if (wall.thickness == ml::rtree::Anywhere) {
            found.push_back({tooth.number, true, QObject::tr("its walls can't be measured"), tooth.middle});
            continue;
        }
        constexpr float Rounding = 0.02f;
        // A shortfall of up to 2 % is let pass: where 0.5 is needed, 0.495 is accepted and 0.48 is
        // thin. The finding is added in both cases, and its flag tells them apart.
        const bool thin = wall.thickness < tooth.thickness * (1 - Rounding);
        const QString what = tooth.layer ? QObject::tr("thinnest layer %1") : QObject::tr("thinnest wall %1");
        QString text = what.arg(Millimetres(wall.thickness));
        if (thin) text += ", " + QObject::tr("needs %1").arg(Millimetres(tooth.thickness));
        found.push_back({tooth.number, thin, text, wall.place});
    }
}

/// As the gum does, which crowns on implants press aside far above their edges. Teeth touch at steep walls.
bool IsFlat(xPolyData& scan, int triangle, const vec3f& up) {
    constexpr float Steep = 0.5f;
    const auto t = scan.Triangles()[triangle];
    const auto points = scan.Points();
    // The normal's share along up is 1 for a level triangle and 0 for an upright wall; above 0.5
    // it leans less than 60 degrees from up. Faces that look down give negative values and don't
    // count as flat.
    return dot(normalized(cross(points[t[1]] - points[t[0]], points[t[2]] - points[t[0]])), up) > Steep;
}

struct Contact {
    float depth = 0;  ///< below 0
    vec3f place;
};

/// The deepest place of each tooth that is too deep.
std::map<int, Contact> FindDeepest(const FinishedBody& body, xPolyData* other, bool neighbours) {
    std::map<int, Contact> deepest;
    if (!other || !other->HasPointsPolys()) return deepest;
    std::map<int, float> above;
    // For the other jaw, or another body, the limit is so low that no point falls under it.
    for (const Tooth& tooth : body.teeth) above[tooth.number] = neighbours ? AboveGum(tooth, *body.body) : -1e9f;
    const vtkNew<vtkMatrix4x4> here;
    // There is one signed distance for each point of the body, negative inside the other surface.
    // The matrix is left as identity because both meshes share one frame.
    const std::vector<float> distances = xMeshContacts(other).Measure(body.body.get(), here, Reach, true);
    const auto points = body.body->Points();
    const auto surface = other->polygon_tree();
    constexpr double Deepest = 8;
    for (std::size_t i = 0; i < distances.size(); ++i) {
        // A distance of -0.05 is ignored, -0.3 goes on to the filters below. They run from the
        // cheap height test to the searches in the tree.
        if (distances[i] > -StrongContact) continue;
        const Tooth& tooth = Nearest(body, points[i]);
        if (dot(points[i], tooth.up) < above[tooth.number]) continue;
        if (neighbours && IsFlat(*other, surface->closest(points[i]).id, tooth.up)) continue;
        // Beyond the end of a scan of the other jaw nothing is in the way.
        if (!neighbours && !surface->first_hit({vec3d(points[i]), -vec3d(tooth.up)}, 0, Deepest)) continue;
        // The first access creates an entry of depth 0, which a negative distance always beats, so
        // an entry never lacks its place.
        Contact& contact = deepest[tooth.number];
        if (distances[i] < contact.depth) contact = {distances[i], points[i]};
    }
    return deepest;
}

void FindContacts(const FinishedBody& body, xPolyData* other, bool neighbours, const QString& text,
                  std::vector<Finding>& found) {
    for (const auto& [tooth, contact] : FindDeepest(body, other, neighbours))
        found.push_back({tooth, true, text.arg(Millimetres(-contact.depth)), contact.place});
}

/// What is made for one tooth belongs into each other.
bool MayMeet(const FinishedBody& a, const FinishedBody& b) {
    for (const Tooth& own : a.teeth)
        if (std::ranges::count(b.teeth, own.number, &Tooth::number)) return false;
    // The later steps need triangles for the tree and at least one tooth for Nearest, so this is
    // asked before the bounds are compared. The boxes then spare distant pairs the full
    // measurement.
    const auto isThere = [](const FinishedBody& one) {
        return one.body && one.body->HasPointsPolys() && !one.teeth.empty();
    };
    return isThere(a) && isThere(b) && a.body->polygon_tree()->bounds().overlaps(b.body->polygon_tree()->bounds());
}

void FindMeeting(const FinishedBody& a, const FinishedBody& b, std::vector<Finding>& found) {
    // The points of the first body are measured against the surface of the second. The finding
    // belongs to the first one's tooth and names the nearest tooth of the second.
    for (const auto& [tooth, contact] : FindDeepest(a, b.body.get(), false))
        found.push_back({tooth, true,
                         QObject::tr("reaches %1 into tooth %2")
                             .arg(Millimetres(-contact.depth))
                             .arg(ToothText(Nearest(b, contact.place).number)),
                         contact.place});
}

/// Lifts the body off its teeth, and looks where it sticks.
void FindUndercuts(const FinishedBody& body, std::vector<Finding>& found, Job& job) {
    vec3f way;
    // A body comes off in one piece, so its teeth share the average of their directions.
    // Directions that cancel out give no way to test, and normalizing such a sum would be
    // meaningless.
    for (const Tooth& tooth : body.teeth) way += tooth.up;
    if (ml::length(way) < 1e-3f) return;
    way = normalized(way);
    for (const Tooth& tooth : body.teeth) {
        if (!tooth.inside || !tooth.prepared || job.IsCancelled()) continue;
        const crowns::Obstacle held = crowns::FindObstacle(tooth.inside.get(), tooth.prepared.get(), way, job);
        if (held.depth > crowns::TightSeat)
            found.push_back({tooth.number, true,
                             (body.teeth.size() > 1 ? QObject::tr("holds the bridge back by %1")
                                                    : QObject::tr("comes off only by force: %1"))
                                 .arg(Millimetres(held.depth)),
                             held.place});
    }
}

void FindSurfaceFaults(const FinishedBody& body, std::vector<Finding>& found, Job& job) {
    const int tooth = body.teeth.front().number;
    const vec3f place(ml::vec3d(body.body->GetPointsCenter()));
    const auto add = [&](const QString& text) { found.push_back({tooth, true, text, place}); };
    std::vector<std::pair<int, int>> rim;
    xMeshLibrary::BoundaryEdges(body.body.get(), rim);
    // At most one of these is reported, and the costly search for self-intersections runs only if
    // the surface is closed and has no more regions than expected. The faults concern the whole
    // body, so they go to its first tooth and its centre.
    if (!rim.empty())
        add(QObject::tr("its surface isn't closed"));
    else if (body.body->GetNumberOfRegions() > body.pieces)
        add(QObject::tr("it is in several pieces"));
    else if (xMeshLibrary::IsSelfIntersecting(body.body.get(), job))
        add(QObject::tr("its surface passes through itself"));
}

}  // namespace

std::vector<Finding> FindFaults(const FinishedBody& body, Job& job) {
    std::vector<Finding> found;
    // The checks below rely on a mesh with triangles and on at least one tooth; without them the
    // result is empty.
    if (!body.body || !body.body->HasPointsPolys() || body.teeth.empty()) return found;
    FindSurfaceFaults(body, found, job);
    if (!job.IsCancelled()) FindWalls(body, found);
    if (!job.IsCancelled())
        FindContacts(body, body.antagonist.get(), false, QObject::tr("reaches %1 into the other jaw"), found);
    if (!job.IsCancelled())
        FindContacts(body, body.jaw.get(), true, QObject::tr("reaches %1 into its neighbours"), found);
    FindUndercuts(body, found, job);
    return found;
}

std::vector<Finding> FindFaults(const std::vector<FinishedBody>& bodies, Job& job) {
    std::vector<Finding> found;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        for (Finding& one : FindFaults(bodies[i], job)) found.push_back(std::move(one));
        // Starting after i visits each pair once and never compares a body with itself.
        for (std::size_t k = i + 1; k < bodies.size() && !job.IsCancelled(); ++k)
            if (MayMeet(bodies[i], bodies[k])) FindMeeting(bodies[i], bodies[k], found);
    }
    return found;
}
