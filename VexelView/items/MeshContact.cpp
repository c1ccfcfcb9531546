#include "VexelView/items/MeshContact.h"

#include <array>
#include <cmath>

#include "VexelCAD/library/ml/triangle_distance.h"

using ml::vec3d;
using ml::vec3f;

MeshPlacement MeshPlacement::Inverse() const {
    MeshPlacement back{{X.x, Y.x, Z.x}, {X.y, Y.y, Z.y}, {X.z, Y.z, Z.z}, {}};
    back.Shift = -back(Shift);
    return back;
}

namespace {

using Triangle = std::array<vec3d, 3>;

/// A part of a search tree: a node, or a leaf's run of items.
struct Part {
    vec3d Centre, Half;  // of its box, upright in the frame of the first mesh
    vec3d Own;           // half the box as it is in its own frame
    int First, Count;    // Count -1: a node
};

Part Box(const ml::box3f& box, int first, int count) {
    const vec3d half = vec3d(box.max - box.min) * 0.5;
    return {vec3d(box.center()), half, half, first, count};
}

/// Walks two trees at once and narrows down what is nearest.
class Walk {
public:
    Walk(const ItemMesh& a, const ItemMesh& b, const MeshPlacement& place, double limit)
        : m_a(a), m_b(b), m_place(place), m_treeA(a.Tree().tree()), m_treeB(b.Tree().tree()), m_best2(limit * limit) {
        const auto positive = [](const vec3d& v) { return vec3d(std::abs(v.x), std::abs(v.y), std::abs(v.z)); };
        m_back = place.Inverse();
        m_back.Shift = {};
        m_x = positive(place.X), m_y = positive(place.Y), m_z = positive(place.Z);
    }

    /// The squared distance, or the limit's square.
    double Run() {
        const Part a = Box(m_treeA.bounds(), 0, -1), b = Placed(Box(m_treeB.bounds(), 0, -1));
        if (Distance2(a, b) <= m_best2) Visit(a, b);
        return m_best2;
    }

private:
    /// A box of `b` in the frame of `a`, grown to stand upright there.
    Part Placed(Part part) const {
        part.Centre = m_place(part.Centre);
        part.Half = {dot(m_x, part.Half), dot(m_y, part.Half), dot(m_z, part.Half)};
        return part;
    }

    double Distance2(const Part& a, const Part& b) const {
        double sum = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const double gap = std::abs(a.Centre[axis] - b.Centre[axis]) - a.Half[axis] - b.Half[axis];
            if (gap > 0) sum += gap * gap;
        }
        if (sum > m_best2) return sum;
        // Slanting boxes are closer than they look upright: measure along the line of the centres too.
        const vec3d way = b.Centre - a.Centre, turned = m_back(way);
        const auto reach = [](const vec3d& w, const vec3d& half) {
            return std::abs(w.x) * half.x + std::abs(w.y) * half.y + std::abs(w.z) * half.z;
        };
        const double gap = length2(way) - reach(way, a.Half) - reach(turned, b.Own);
        return gap > 0 ? std::max(sum, gap * gap / length2(way)) : sum;
    }

    static int Children(const ml::bvh& tree, int node, std::array<Part, 4>& parts) {
        const ml::bvh::node& n = tree.nodes()[node];
        int count = 0;
        for (int k = 0; k < 4; ++k) {
            if (n.count[k] != 0) parts[count++] = Box(n.box(k), n.first[k], n.count[k]);
        }
        return count;
    }

    void Visit(const Part& a, const Part& b) {
        if (a.Count > 0 && b.Count > 0) {
            Compare(a, b);
            return;
        }
        // Open the larger of the two, and look at its nearest part first.
        const bool openA = b.Count > 0 || (a.Count < 0 && length2(a.Half) >= length2(b.Half));
        std::array<Part, 4> parts;
        const int count = openA ? Children(m_treeA, a.First, parts) : Children(m_treeB, b.First, parts);
        std::array<std::pair<double, int>, 4> order;
        for (int i = 0; i < count; ++i) {
            if (!openA) parts[i] = Placed(parts[i]);
            const Part &ours = openA ? parts[i] : a, &theirs = openA ? b : parts[i];
            double gap2 = Distance2(ours, theirs);
            // Among boxes that overlap those that lie deepest in each other touch soonest.
            if (gap2 == 0) gap2 = -1 / (1e-9 + length2(ours.Centre - theirs.Centre));
            std::pair<double, int> entry{gap2, i};
            int at = i;
            for (; at > 0 && order[at - 1].first > entry.first; --at) order[at] = order[at - 1];
            order[at] = entry;
        }
        for (int i = 0; i < count; ++i) {
            if (order[i].first > m_best2 || m_best2 == 0) return;
            const Part& part = parts[order[i].second];
            openA ? Visit(part, b) : Visit(a, part);
            if (m_touched) return;
        }
    }

    Triangle Corners(const ItemMesh& mesh, const ml::bvh& tree, int item) const {
        const auto& [p, q, r] = mesh.Triangles()[tree.items()[item]];
        const auto points = mesh.Points();
        return {vec3d(points[p]), vec3d(points[q]), vec3d(points[r])};
    }

    void Compare(const Part& a, const Part& b) {
        for (int j = 0; j < b.Count; ++j) {
            Triangle t = Corners(m_b, m_treeB, b.First + j);
            for (vec3d& corner : t) corner = m_place(corner);
            for (int i = 0; i < a.Count; ++i) {
                const Triangle s = Corners(m_a, m_treeA, a.First + i);
                if (Beyond(s, t)) continue;
                m_best2 = std::min(m_best2, ml::geom::triangle_distance2(s, t));
                if (m_best2 == 0) {
                    m_touched = true;
                    return;
                }
            }
        }
    }

    /// Cheap proof that two triangles are farther apart than what was found: the gap along the line of their centres.
    bool Beyond(const Triangle& s, const Triangle& t) const {
        const vec3d way = (t[0] + t[1] + t[2]) - (s[0] + s[1] + s[2]);
        const double gap = std::min({dot(way, t[0]), dot(way, t[1]), dot(way, t[2])}) -
                           std::max({dot(way, s[0]), dot(way, s[1]), dot(way, s[2])});
        return gap > 0 && gap * gap > m_best2 * length2(way);
    }

    const ItemMesh &m_a, &m_b;
    const MeshPlacement& m_place;
    const ml::bvh &m_treeA, &m_treeB;
    vec3d m_x, m_y, m_z;
    MeshPlacement m_back;  // turns directions into the frame of `b`
    double m_best2;
    bool m_touched = false;
};

bool IsInside(const ItemMesh& mesh, const vec3d& point) {
    const ml::box3f& box = mesh.Bounds();
    for (int axis = 0; axis < 3; ++axis) {
        if (point[axis] < box.min[axis] || point[axis] > box.max[axis]) return false;
    }
    // An odd direction rarely meets an edge, where crossings count twice.
    return mesh.Tree().hits({point, {0.4821, 0.3117, 0.8186}}).size() % 2 == 1;
}

}  // namespace

static bool OneHoldsTheOther(const ItemMesh& a, const ItemMesh& b, const MeshPlacement& place) {
    return IsInside(a, place(vec3d(b.Points()[0]))) || IsInside(b, place.Inverse()(vec3d(a.Points()[0])));
}

double MeshDistance(const ItemMesh& a, const ItemMesh& b, const MeshPlacement& place, double limit) {
    const double distance2 = Walk(a, b, place, limit).Run();
    return distance2 > 0 && OneHoldsTheOther(a, b, place) ? 0 : std::sqrt(distance2);
}

bool MeshesTouch(const ItemMesh& a, const ItemMesh& b, const MeshPlacement& place) {
    constexpr double Contact = 1e-6;  // a micrometre's thousandth
    return MeshDistance(a, b, place, Contact) < Contact;
}
