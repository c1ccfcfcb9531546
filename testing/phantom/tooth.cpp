#include "testing/phantom/tooth.h"

namespace phantom {
namespace {

/// Catmull-Rom through the outline's values; t from 0 to 1.
double Along(const ToothKind::Outline& o, double t) {
    const double u = std::clamp(t, 0.0, 1.0) * 5;
    const int i = std::min(static_cast<int>(u), 4);
    const double f = u - i, b = o[i], c = o[i + 1];
    const double a = i > 0 ? o[i - 1] : 2 * b - c, d = i < 4 ? o[i + 2] : 2 * c - b;
    return Spline(a, b, c, d, f);
}

/// First-order distance to a section between an oval and a square.
double Oval(double x, double y, double halfX, double halfY, double square) {
    const double u = x / halfX, v = y / halfY, uu = u * u, vv = v * v;
    const double round = std::sqrt(uu + vv);
    if (round < 1e-6) return -std::min(halfX, halfY);
    const double hard = std::sqrt(std::sqrt(uu * uu + vv * vv)), cube = hard * hard * hard;
    const double k = Mix(round, hard, square);
    const double gx = Mix(u / round, u * uu / cube, square) / halfX;
    const double gy = Mix(v / round, v * vv / cube, square) / halfY;
    return (k - 1) / std::sqrt(gx * gx + gy * gy);
}

}  // namespace

ToothShape::ToothShape(int fdi, const Place& place, double scale)
    : m_fdi(fdi), m_kind(&ToothKind::Of(fdi)), m_place(place) {
    m_width = m_kind->width / 2 * scale;
    m_depth = m_kind->depth / 2 * scale;
    m_height = m_kind->height * scale;
    m_root = m_kind->root * scale;
    m_neckWidth = m_kind->neckWidth / 2 * scale;
    m_neckDepth = m_kind->neckDepth / 2 * scale;
    m_trunk = m_kind->roots.empty() ? m_root : m_kind->roots.size() == 2 && fdi % 10 == 4 ? m_root * .45 : 4.2;
    m_radius = std::max(m_width, m_depth) * 1.25;
    m_low = ToWorld({0, 0, -m_root + m_radius * .7});
    m_high = ToWorld({0, 0, m_height - m_radius * .7});
}

ToothShape::Section ToothShape::CrownAt(double t) const {
    const double mesial = Along(m_kind->mesial, t) * m_width, distal = Along(m_kind->distal, t) * m_width;
    const double outer = Along(m_kind->outer, t) * m_depth, inner = Along(m_kind->inner, t) * m_depth;
    return {(distal - mesial) / 2, (outer - inner) / 2, (distal + mesial) / 2, (outer + inner) / 2};
}

ToothShape::Section ToothShape::TrunkAt(double t) const {
    const Section neck = CrownAt(0);
    if (!m_kind->roots.empty()) return {neck.x, neck.y, neck.halfX * (1 - .06 * t), neck.halfY * (1 - .04 * t)};
    const double taper = 1 - .18 * t - .40 * t * t;
    return {neck.x + .9 * t * t * t, neck.y, neck.halfX * taper, neck.halfY * taper};
}

ToothShape::Section ToothShape::RootAt(const ToothKind::Root& root, double t) const {
    const double bow = t * (1.7 - .7 * t), taper = 1 - .2 * t - .42 * t * t;
    return {Mix(root.x, root.toX, bow) * m_neckWidth, Mix(root.y, root.toY, bow) * m_neckDepth, root.width * taper,
            root.depth * taper};
}

/// The crown's sides and the undivided root.
double ToothShape::Body(Vec q, double shrink) const {
    if (q.z >= 0) {
        const Section s = CrownAt(q.z / m_height);
        const double x = q.x - s.x + m_kind->skew * q.y * Step(0, m_height * .3, q.z);
        return Oval(x, q.y - s.y, s.halfX * shrink, s.halfY * shrink, m_kind->square * Step(-2, m_height * .5, q.z));
    }
    const double cap = 1.4, end = m_trunk - cap;
    const Section s = TrunkAt(std::min(-q.z / end, 1.0));
    const double x = q.x - s.x, y = q.y - s.y;
    if (-q.z > end) return Ellipsoid({x, y, q.z + end}, {s.halfX * shrink, s.halfY * shrink, cap});
    return Oval(x, y, s.halfX * shrink, s.halfY * shrink, m_kind->square * Step(-2, m_height * .5, q.z));
}

double ToothShape::Root(const ToothKind::Root& root, Vec q, double shrink) const {
    const double cap = 1.1, end = m_root * root.length - cap;
    const Section s = RootAt(root, std::clamp(-q.z / end, 0.0, 1.0));
    const double x = q.x - s.x, y = q.y - s.y;
    if (-q.z > end) return Ellipsoid({x, y, q.z + end}, {s.halfX * shrink, s.halfY * shrink, cap});
    return std::max(Oval(x, y, s.halfX * shrink, s.halfY * shrink, 0), q.z - 1);
}

/// Height of the biting surface. `fissure` becomes 1 in the valleys between cusps.
double ToothShape::Top(double x, double y, double* fissure) const {
    if (m_kind->cusps.empty()) {
        const double u = x / m_width;
        return m_height - .35 * u * u - .06 * (1 - std::cos(u * 9.4));
    }
    double first = -1e3, second = -1e3, top = -1e3, depth = 1;
    const double soft = .45;
    for (const ToothKind::Cusp& c : m_kind->cusps) {
        const double dx = x - c.x * m_width, dy = y - c.y * m_depth;
        const double h = m_height - c.drop - c.along * (std::sqrt(dx * dx + soft * soft) - soft) -
                         c.across * (std::sqrt(dy * dy + soft * soft) - soft);
        if (h > second) depth = c.along > 1 ? .35 : std::max(depth, .35);  // shallow at the marginal ridges
        top = top < -100 ? h : SmoothMax(top, h, .3);
        second = std::max(second, std::min(first, h));
        first = std::max(first, h);
    }
    *fissure = depth * std::exp(-Square((first - second) / .22));
    return top - .28 * *fissure;
}

double ToothShape::Surface(Vec q) const {
    double natural = Natural(q);
    if (m_parted && q.z > 0) {
        constexpr double Gap = .5;
        const double beside = Gap - m_parted->Natural(m_parted->ToLocal(ToWorld(q)));
        natural = SmoothMax(natural, beside, 1);
    }
    if (m_cavity != Cavity::None && q.z > 0) return std::max(natural, -Hollowed(q));
    if (!m_prepared || q.z < 0) return natural;
    // A shoulder of 1 mm, walls that lean in by 6 degrees, and a flattened top.
    const double margin = MarginHeight(q.x), over = q.z - margin;
    double fissure = 0;
    const double wall = Body({q.x, q.y, std::min(q.z, m_height * .45)}, 1) + 1.0 + .1 * std::max(over, 0.0);
    const double top = q.z - Mix(m_height - 1.2, Top(q.x, q.y, &fissure), .5) + 1.4;
    return std::max(natural, SmoothMin(over, SmoothMax(wall, top, 1.0), .6));
}

double ToothShape::Hollowed(Vec q) const {
    const auto [x, y] = CavityAt(std::max(q.z, CavityFloor()));
    const double middle = SmoothMax(Oval(q.x, q.y, x, y, 0), CavityFloor() - q.z, .5);
    const auto lean = [&](double floor) { return .105 * std::max(q.z - floor, 0.0); };
    if (m_cavity == Cavity::Box) {
        const double floor = m_height * .3;
        const double box = SmoothMax(std::abs(q.y) - m_depth * .36 - lean(floor), floor - q.z, .5);
        return SmoothMin(middle, SmoothMax(box, m_width * .5 - q.x - lean(floor), .5), .3);
    }
    if (m_cavity == Cavity::Onlay) {
        const double floor = m_height * .48;
        return SmoothMin(middle, SmoothMax(m_depth * .1 - q.y - lean(floor), floor - q.z, .5), .3);
    }
    return middle;
}

double ToothShape::Natural(Vec q) const {
    double d = Body(q, 1);
    if (q.z < 1)
        for (const ToothKind::Root& root : m_kind->roots) d = SmoothMin(d, Root(root, q, 1), 1.0);
    if (q.z < 0) return d;

    const double t = q.z / m_height;
    double fissure = 0;
    const double over = (q.z - Top(q.x, q.y, &fissure)) * .85;
    if (IsFront()) {
        // The hollow of the inner side, between the marginal ridges.
        const double u = q.x / (m_width * .62), v = (t - .62) / .26;
        d += m_kind->hollow * std::exp(-u * u * u * u - v * v) * Step(.5, -1, q.y - CrownAt(t).y);
    } else {
        d += .25 * fissure * Step(.35, .8, t);
    }
    return SmoothMax(d, over, IsFront() ? .5 : 1.1);
}

double ToothShape::CervicalLine(double x) const {
    return m_kind->scallop * (std::min(Square(x / m_width), 1.2) - .35);
}

/// Where the cavity meets the natural surface: seen from the axis outwards and down, the last place that is hollow.
/// Where it runs steeply there are more places between.
Line ToothShape::OpenMargin() const {
    const auto onBoth = [&](Vec p) {
        const double e = 1e-4;
        for (int step = 0; step < 30; ++step)
            for (const bool natural : {true, false}) {
                const auto d = [&](Vec q) { return natural ? Natural(q) : Hollowed(q); };
                const double here = d(p);
                const Vec g{d(p + Vec{e, 0, 0}) - here, d(p + Vec{0, e, 0}) - here, d(p + Vec{0, 0, e}) - here};
                p = p - g * (here * e / std::max(Dot(g, g), 1e-12));
            }
        return p;
    };
    std::vector<Vec> places;
    const Vec middle{0, 0, m_height * .3};
    for (int n = 0; n < 360; ++n) {
        const double c = std::cos(n * M_PI / 180), s = std::sin(n * M_PI / 180);
        Vec last{};
        for (double rise = 89; rise > -10; rise -= .5) {
            const double out = std::cos(rise * M_PI / 180), up = std::sin(rise * M_PI / 180);
            double inside = 0, outside = m_radius * 3;
            for (int step = 0; step < 30; ++step) {
                const double r = (inside + outside) / 2;
                (Natural(middle + Vec{c * out, s * out, up} * r) < 0 ? inside : outside) = r;
            }
            const Vec p = middle + Vec{c * out, s * out, up} * inside;
            if (Hollowed(p) < 0) last = p;
        }
        places.push_back(onBoth(last));
    }
    constexpr double Near = .15;
    for (int round = 0; round < 8; ++round) {
        std::vector<Vec> finer;
        for (std::size_t i = 0; i < places.size(); ++i) {
            const Vec &a = places[i], &b = places[(i + 1) % places.size()];
            finer.push_back(a);
            if (Length(b - a) > Near) finer.push_back(onBoth((a + b) * .5));
        }
        if (finer.size() == places.size()) break;
        places = std::move(finer);
    }
    Line line;
    for (const Vec& p : places) line.push_back(ToWorld(p));
    return line;
}

Line ToothShape::MarginLine() const {
    if (m_cavity == Cavity::Box || m_cavity == Cavity::Onlay) return OpenMargin();
    Line line;
    for (int n = 0; n < 360; ++n) {
        const double c = std::cos(n * M_PI / 180), s = std::sin(n * M_PI / 180);
        if (m_cavity != Cavity::None) {
            double low = CavityFloor(), high = m_height + 2;
            const auto wall = [&](double z) { return Vec{CavityAt(z)[0] * c, CavityAt(z)[1] * s, z}; };
            for (int step = 0; step < 40; ++step) {
                const double z = (low + high) / 2;
                (Natural(wall(z)) < 0 ? low : high) = z;
            }
            line.push_back(ToWorld(wall(low)));
            continue;
        }
        double inside = 0, outside = m_radius * 2;
        for (int step = 0; step < 40; ++step) {
            const double r = (inside + outside) / 2;
            (Natural({r * c, r * s, MarginHeight(r * c)}) < 0 ? inside : outside) = r;
        }
        line.push_back(ToWorld({inside * c, inside * s, MarginHeight(inside * c)}));
    }
    return line;
}

double ToothShape::Cuff(Vec world) const {
    const Vec q = ToLocal(world);
    const Section s = CrownAt(std::clamp(q.z / m_height, 0.0, .6));
    const double u = std::abs(q.x - s.x) / s.halfX, v = std::abs(q.y - s.y) / s.halfY;
    // The papilla rises between the teeth and stays behind their faces.
    const double papilla = m_papilla[q.x > 0] ? Step(.4, 1, u) * Step(1.25, .5, v) : 0;
    const double rim = CervicalLine(q.x * (1 - .4 * Step(.5, 1, v))) + .9 + m_height * .34 * papilla;
    const double thick = Mix(.3, 1.5, Step(0, 2.6, rim - q.z)) + .8 * papilla;
    return SmoothMax(Body({q.x, q.y, std::clamp(q.z, -2.0, m_height * .6)}, 1) - thick, q.z - rim, .5);
}

double ToothShape::Pulp(Vec q) const {
    const double roof = m_height * (IsFront() ? .42 : .22);
    const double wide = IsFront() ? .3 : .42;
    double d = 1e3;
    if (m_kind->roots.empty() || q.z > -m_trunk)
        d = Body(q, m_kind->roots.empty() ? Mix(.14, wide, Step(-m_root, 1, q.z)) : wide);
    // Horns reach up under the cusps.
    const double horn = m_kind->roots.empty() ? 0 : .9 * (std::abs(q.x / m_width) + std::abs(q.y / m_depth)) - .5;
    d = SmoothMax(d, q.z - roof - horn, .8);
    if (!m_kind->roots.empty()) d = SmoothMax(d, -q.z - m_trunk * .6, .8);
    for (const ToothKind::Root& root : m_kind->roots) d = SmoothMin(d, Root(root, q, .2), .5);
    return d;
}

ToothShape::Layers ToothShape::At(Vec world) const {
    const Vec q = ToLocal(world);
    Layers layers;
    layers.tooth = Surface(q);
    layers.height = q.z - CervicalLine(q.x);
    const double t = std::clamp(layers.height / m_height, 0.0, 1.0);
    layers.dentine = layers.tooth + (IsFront() ? 1.0 : 1.7) * std::sqrt(t) * (1.2 - .2 * t);
    if (layers.tooth < -.4) layers.pulp = Pulp(q);
    return layers;
}

Vec ToothShape::Extreme(Vec direction, Vec p) const {
    double reach = 3;
    for (int n = 0; n < 36; ++n, reach *= .88) {
        const double e = 1e-4, d = Surface(p);
        const Vec g{Surface(p + Vec{e, 0, 0}) - d, Surface(p + Vec{0, e, 0}) - d, Surface(p + Vec{0, 0, e}) - d};
        const Vec normal = Unit(g);
        p = p - g * (d * e / std::max(Dot(g, g), 1e-12));
        if (n < 35) p = p + (direction - normal * Dot(direction, normal)) * reach;
    }
    return p;
}

double ToothShape::FromMidline() const {
    const double side = m_place.origin.x > 0 ? 1 : -1;
    const Vec to{-side * m_place.distal.x, -side * m_place.outward.x, -side * m_place.axis.x};
    return side * ToWorld(Extreme(to, {-m_width, 0, m_height * .7})).x;
}

Vec ToothShape::Tip() const {
    Vec best = Extreme({0, 0, 1}, {0, 0, m_height});
    for (const ToothKind::Cusp& cusp : m_kind->cusps) {
        if (cusp.drop > 1) continue;
        const Vec tip = Extreme({0, 0, 1}, {cusp.x * m_width, cusp.y * m_depth, m_height - cusp.drop});
        if (tip.z > best.z) best = tip;
    }
    return best;
}

Vec Project(const ToothShape& tooth, Vec p) {
    for (int n = 0; n < 6; ++n) {
        const double e = 1e-4, d = tooth.Distance(p);
        if (std::abs(d) < 1e-4) break;
        const Vec g{tooth.Distance(p + Vec{e, 0, 0}) - d, tooth.Distance(p + Vec{0, e, 0}) - d,
                    tooth.Distance(p + Vec{0, 0, e}) - d};
        p = p - g * (d * e / std::max(Dot(g, g), 1e-12));
    }
    return p;
}

double Apart(const ToothShape& a, const ToothShape& b) {
    // Two points slide over the surfaces towards each other, in ever smaller steps.
    auto slide = [](const ToothShape& tooth, Vec p, Vec to, double reach) {
        const double e = 1e-3, d = tooth.Distance(p);
        const Vec normal = Unit({tooth.Distance(p + Vec{e, 0, 0}) - d, tooth.Distance(p + Vec{0, e, 0}) - d,
                                 tooth.Distance(p + Vec{0, 0, e}) - d});
        const Vec way = Unit(to - p);
        return Project(tooth, p + (way - normal * Dot(way, normal)) * reach);
    };
    const Vec middle = (a.ToWorld({0, 0, a.Height() * .6}) + b.ToWorld({0, 0, b.Height() * .6})) * .5;
    Vec p = Project(a, middle), q = Project(b, middle);
    double reach = 2, least = Length(p - q);
    for (int n = 0; n < 40; ++n, reach *= .88) {
        p = slide(a, p, q, reach);
        q = slide(b, q, p, reach);
        least = std::min(least, Length(p - q));
    }
    return least;
}

std::vector<Vec> ToothShape::Apices() const {
    if (m_kind->roots.empty()) {
        const Section s = TrunkAt(1);
        return {{s.x, s.y, -m_root}};
    }
    std::vector<Vec> ends;
    for (const ToothKind::Root& root : m_kind->roots) {
        const Section s = RootAt(root, 1);
        ends.push_back({s.x, s.y, -m_root * root.length});
    }
    return ends;
}

}  // namespace phantom
