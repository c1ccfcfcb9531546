#include "testing/phantom/anatomy.h"

namespace phantom {
namespace {

// Middle of the crowns along the left side; the right one mirrors it.
const std::vector<std::array<double, 2>> kUpperArch = {{0, 0},     {8.2, 1.4}, {14, 5.4}, {17.2, 11}, {19.4, 18},
                                                       {21.6, 25}, {23.6, 34}, {25, 44},  {26, 56}};
const std::vector<std::array<double, 2>> kLowerArch = {{0, 3.2},     {5.4, 3.8}, {10.2, 6.6}, {13.6, 11.4}, {16.2, 18},
                                                       {18.4, 24.5}, {21, 35},   {23, 45},    {24.5, 56}};
const std::vector<std::array<double, 2>> kBase = {{0, 1},     {10, 3.2},  {18, 10},   {23, 21},  {27.5, 34},
                                                  {32.5, 48}, {38.5, 63}, {44.5, 78}, {49.5, 93}};

// Degrees: the crown outward, and to the midline; from the first incisor to the last molar.
constexpr double kUpperTorque[8] = {14, 11, 4, 0, 0, 4, 6, 8}, kUpperTip[8] = {4, 7, 8, 4, 3, 2, -3, -6};
constexpr double kLowerTorque[8] = {9, 8, 2, -5, -8, -12, -15, -17}, kLowerTip[8] = {1, 2, 4, 4, 5, 7, 9, 11};
constexpr double kContact = .62;     // height of the contacts, as a fraction of the crown
constexpr double kLowerPlane = 1.6;  // lower biting plane over the upper one, when the teeth meet

double Tan(double degrees) {
    return std::tan(degrees * M_PI / 180);
}

}  // namespace

double Random(unsigned seed, int n) {
    std::uint32_t h = seed * 0x9E3779B9u + static_cast<std::uint32_t>(n) * 0x85EBCA6Bu + 0x1234567u;
    h = (h ^ (h >> 15)) * 0x2C1B3C6Du;
    h = (h ^ (h >> 12)) * 0x297A2D39u;
    return ((h ^ (h >> 15)) >> 8) / 16777216.0;
}

Anatomy::Anatomy(const HeadOptions& options)
    : m_options(options), m_upper{Curve(kUpperArch), {}}, m_lower{Curve(kLowerArch), {}}, m_base(kBase) {
    PlaceTeeth();
    ShapeRidges();
    PlaceCanals();
    PlaceImplants();
    Measure();
}

void Anatomy::PlaceTeeth() {
    auto has = [](const std::vector<int>& list, int fdi) {
        return std::find(list.begin(), list.end(), fdi) != list.end();
    };
    auto stands = [&](int fdi) { return fdi % 10 < 9 && !m_options.edentulous && !has(m_options.missing, fdi); };

    for (int quadrant : {1, 2, 3, 4}) {
        const bool upper = quadrant <= 2, left = quadrant == 2 || quadrant == 3;
        const Curve& curve = Of(upper ? Jaw::Upper : Jaw::Lower).curve;
        const double up = upper ? -1 : 1, side = left ? 1 : -1;
        double along = 0;
        for (int n = 1; n <= 8; ++n) {
            const int fdi = quadrant * 10 + n;
            const double scale = .98 + .04 * Random(m_options.seed, n + (upper ? 0 : 8));
            const double width = ToothKind::Of(fdi).width * scale, height = ToothKind::Of(fdi).height * scale;
            const Curve::Spot spot = curve.On(along + width / 2);
            along += width;

            const double wobble = 3 * (Random(m_options.seed, fdi) - .5);
            const Vec back{side * spot.tx, spot.ty, 0}, out{side * spot.ty, -spot.tx, 0};
            ToothShape::Place place;
            place.axis = Unit(Vec{0, 0, up} + out * Tan((upper ? kUpperTorque : kLowerTorque)[n - 1] + wobble) -
                              back * Tan((upper ? kUpperTip : kLowerTip)[n - 1]));
            place.distal = Unit(back - place.axis * Dot(back, place.axis));
            place.outward = Cross(place.axis, place.distal);
            if (Dot(place.outward, out) < 0) place.outward = place.outward * -1;
            const double plane = upper ? (n == 2 ? .5 : 0) : kLowerPlane - m_options.opening;
            place.origin =
                Vec{side * spot.x, spot.y, plane - up * height * (1 - kContact)} - place.axis * (height * kContact);
            m_places.emplace_back(fdi, place, scale);

            if (!stands(fdi)) continue;
            ToothShape& tooth = m_teeth.emplace_back(fdi, place, scale);
            const int before = n == 1 ? fdi + (quadrant % 2 ? 10 : -10) : fdi - 1;
            tooth.SetNeighbours(stands(before) && !has(m_options.stumps, before),
                                n < 8 && stands(fdi + 1) && !has(m_options.stumps, fdi + 1));
            if (has(m_options.stumps, fdi)) {
                tooth.SetNeighbours(false, false);
                tooth.Prepare();
            }
        }
    }
}

void Anatomy::ShapeRidges() {
    for (Jaw jaw : {Jaw::Upper, Jaw::Lower}) {
        Arch& arch = jaw == Jaw::Upper ? m_upper : m_lower;
        const double up = jaw == Jaw::Upper ? -1 : 1;
        for (int side : {0, 1}) {
            for (int s = 0; s < kRidge; ++s) {
                Ridge& ridge = arch.sides[side][s];
                double total = 0;
                for (const ToothShape& tooth : m_places) {
                    const Vec o = tooth.Where().origin, a = tooth.Where().axis;
                    if (tooth.IsUpper() != (jaw == Jaw::Upper)) continue;
                    const Curve::Place at = arch.curve.At(o.x, o.y);
                    // Distance along the whole arch, so that both sides meet smoothly in front.
                    const double apart = (o.x > 0 ? at.along : -at.along) - (side ? s : -s);
                    const double weight = std::exp(-Square(apart / 4.5)) + 1e-9 / (1 + apart * apart);
                    const Vec root = o - a * 10;
                    const bool there = Find(tooth.Fdi());
                    const double loss = there ? 1.6 : m_options.edentulous ? 4.5 : 2.4;
                    ridge.crest += weight * (o.z - up * loss);
                    ridge.half += weight * (tooth.NeckDepth() / 2 + (there ? 1.3 : m_options.edentulous ? -.6 : .3));
                    ridge.out += weight * at.out;
                    ridge.lean += weight * (arch.curve.At(root.x, root.y).out - at.out) / std::abs(root.z - o.z);
                    total += weight;
                }
                for (double Ridge::*m : {&Ridge::crest, &Ridge::half, &Ridge::out, &Ridge::lean}) ridge.*m /= total;
            }
        }
    }
}

const ToothShape* Anatomy::Find(int fdi) const {
    for (const ToothShape& tooth : m_teeth)
        if (tooth.Fdi() == fdi) return &tooth;
    return nullptr;
}

Anatomy::Teeth Anatomy::Near(Vec p, double reach) const {
    Teeth near;
    for (const ToothShape& tooth : m_teeth)
        if (tooth.Far(p) < reach) near.push_back(&tooth);
    return near;
}

double Anatomy::Alveolus(Jaw jaw, Vec p) const {
    const Arch& arch = Of(jaw);
    const Curve::Place at = arch.curve.At(p.x, p.y);
    // Both sides blend over the midline.
    const double s = std::clamp(at.along, 0.0, kRidge - 1.001);
    const int i = static_cast<int>(s);
    const auto& side = arch.sides[p.x > 0];
    auto mix = [&](double Ridge::*m) { return Mix(side[i].*m, side[i + 1].*m, s - i); };
    const double below = (mix(&Ridge::crest) - p.z) * (jaw == Jaw::Upper ? -1 : 1);
    const double deep = std::max(below, 0.0);
    const double out = at.out - mix(&Ridge::out) - mix(&Ridge::lean) * deep;
    const double half = mix(&Ridge::half) + .05 * std::min(deep, 18.0);
    const double end = jaw == Jaw::Upper ? 58 : 60, depth = jaw == Jaw::Upper ? 17 : 20;
    return SmoothMax(SmoothMax(std::abs(out) - half, -below, 3.5), SmoothMax(at.along - end, below - depth, 4), 5);
}

Anatomy::Depth Anatomy::BelowCrest(Jaw jaw, Vec p) const {
    const Arch& arch = Of(jaw);
    const Curve::Place at = arch.curve.At(p.x, p.y);
    const double s = std::clamp(at.along, 0.0, kRidge - 1.001);
    const int i = static_cast<int>(s);
    const auto& side = arch.sides[p.x > 0];
    const double crest = Mix(side[i].crest, side[i + 1].crest, s - i);
    return {(crest - p.z) * (jaw == Jaw::Upper ? -1 : 1), at.along, at.out};
}

double Anatomy::Gum(Jaw jaw, Vec p, const Teeth& near) const {
    double d = Alveolus(jaw, p) - 1.7;
    if (jaw == Jaw::Upper) d = SmoothMin(d, Palate(p) - 2, 6);
    for (const ToothShape* tooth : near)
        if (tooth->IsUpper() == (jaw == Jaw::Upper)) d = SmoothMin(d, tooth->Cuff(p), .9);
    return d;
}

}  // namespace phantom
