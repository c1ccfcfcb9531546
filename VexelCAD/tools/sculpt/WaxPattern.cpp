/*
 * Computes a repeating relief from formulas and lays it on a flattened piece of surface. A place
 * on the surface becomes flat coordinates through FlatPatch, picture coordinates through
 * InPicture, a grey value through GreyAt, and at last a height in HeightAt. GetPicture takes its
 * dots from the same GreyAt, and GetPreview its texture coordinates from the same InPicture, so
 * that the preview shows what will be applied. Patterns are to be made by On, as whatever reads
 * the surface needs the patch that it sets.
 */
#include "VexelCAD/tools/sculpt/WaxPattern.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/mesh/MakeMesh.h"

using ml::vec3f;

namespace {

constexpr int Dots = 128;  // along each side of a picture

/// From 0 on top of a stipple to 1 beside it, for places from 0 to 1. Each row of stipples stands between those of the
/// one before.
float Stipples(float u, float v, int count) {
    const float row = std::floor(v * static_cast<float>(count));
    // Every other row is shifted by half a stipple. With an even count this goes on across the
    // edge of the picture; an odd one would put two rows of the same kind next to each other
    // there.
    const float x = u * static_cast<float>(count) + 0.5f * std::fmod(row, 2.f), y = v * static_cast<float>(count) - row;
    const float away = std::hypot(x - std::floor(x) - 0.5f, y - 0.5f);
    // Distances are in cells: up to 0.15 from the centre it is 0, from 0.4 on 1, and 0.275 gives
    // 0.5. As 0.4 is less than half a cell, neighbours don't run together.
    return std::clamp((away - 0.15f) / 0.25f, 0.f, 1.f);
}

/// Like the skin of an orange: waves of several directions.
float Peel(float u, float v) {
    constexpr float Turn = 2 * std::numbers::pi_v<float>;
    // The factors of u and v are whole numbers, so a step of 1 along either adds full turns and
    // the sides fit. The added 1 and 2 keep the waves from all crossing zero in the corner.
    const float sum =
        std::sin(Turn * (2 * u + v)) + std::sin(Turn * (u - 2 * v) + 1) + std::sin(Turn * (3 * v - u) + 2);
    // The sum lies within -3 and 3, which would give -0.25 to 1.25; the clamp flattens the
    // extremes.
    return std::clamp(0.5f + sum / 4, 0.f, 1.f);
}

unsigned char GreyAt(int relief, float u, float v) {
    // Keeps the part within one picture, below zero too: -0.25 becomes 0.75.
    u -= std::floor(u);
    v -= std::floor(v);
    // The numbers follow the order in GetNames; whatever is neither 0 nor 1 is taken as orange
    // peel.
    return static_cast<unsigned char>(255 * (relief == 0   ? Stipples(u, v, 2)
                                             : relief == 1 ? Stipples(u, v, 4)
                                                           : Peel(u, v)));
}

}  // namespace

const std::vector<QString>& WaxPattern::GetNames() {
    // Translated once, at the first call; a translator installed later has no effect on them.
    static const std::vector<QString> names{QObject::tr("Stipples"), QObject::tr("Fine Stipples"),
                                            QObject::tr("Orange Peel")};
    return names;
}

vtkSmartPointer<vtkImageData> WaxPattern::GetPicture(int relief) {
    auto picture = vtkSmartPointer<vtkImageData>::New();
    picture->SetDimensions(Dots, Dots, 1);
    picture->AllocateScalars(VTK_UNSIGNED_CHAR, 1);
    auto* dot = static_cast<unsigned char*>(picture->GetScalarPointer());
    // VTK stores x fastest, so one pointer can run through the dots. They are sampled at their
    // centres, from 0.5 / 128 to 127.5 / 128, so the seam isn't drawn twice.
    for (int y = 0; y < Dots; ++y)
        for (int x = 0; x < Dots; ++x)
            *dot++ = GreyAt(relief, (static_cast<float>(x) + 0.5f) / Dots, (static_cast<float>(y) + 0.5f) / Dots);
    return picture;
}

std::unique_ptr<WaxPattern> WaxPattern::On(xPolyDataPtr patch) {
    auto flat = FlatPatch::On(std::move(patch));
    if (!flat) return nullptr;
    auto pattern = std::make_unique<WaxPattern>();
    pattern->m_patch = std::move(flat);
    return pattern;
}

// The shift is kept in flat coordinates, before any turn, so that a push goes the way of the hand
// however the picture is turned.
void WaxPattern::Push(const Flat& way) {
    for (int k = 0; k < 2; ++k) m_shift[k] += way[k];
}

void WaxPattern::Reset() {
    turn = 0;
    m_shift = {};
}

WaxPattern::Flat WaxPattern::InPicture(const Flat& flat) const {
    const Flat middle = GetMiddle();
    // Turn and size work about the shifted middle. With size 2, a place 1 mm to the right of it
    // gives (0.5, 0), and after a quarter turn (0, -0.5). The size must not be 0.
    const float x = (flat[0] - middle[0] - m_shift[0]) / size, y = (flat[1] - middle[1] - m_shift[1]) / size;
    return {x * std::cos(turn) + y * std::sin(turn), y * std::cos(turn) - x * std::sin(turn)};
}

xPolyDataPtr WaxPattern::GetPreview() const {
    constexpr float Lift = 0.03f;
    xPolyData& surface = *m_patch->GetMesh();
    const std::vector<float>& toBorder = m_patch->GetToBorder();
    std::vector<vec3f> points(surface.Points().begin(), surface.Points().end());
    std::vector<ml::triangle_ids> triangles;
    std::vector<vec3f> normals(points.size());
    for (const auto& t : surface.Triangles()) {
        // Left at its length, which is twice the area, so that larger triangles count for more.
        // Triangles that are left out below still add to the normals.
        const vec3f normal = cross(points[t[1]] - points[t[0]], points[t[2]] - points[t[0]]);
        for (const auto id : t) normals[id] += normal;
        if (std::ranges::all_of(t, [&](auto id) { return toBorder[id] > protection; })) triangles.push_back(t);
    }
    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    // Points that no triangle uses any more are kept, so that an index means the same in points,
    // places and triangles.
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Without the lift the preview would coincide with the surface, and the two would compete
        // for the same pixels.
        points[i] += normalized(normals[i]) * Lift;
        places->InsertNextTuple(InPicture(m_patch->GetPlaces()[i]).data());
    }
    xPolyDataPtr preview = MakeMesh(points, triangles);
    preview->GetPointData()->SetTCoords(places);
    return preview;
}

bool WaxPattern::Covers(const vec3f& place) const {
    constexpr float Same = 1e-3f;
    // The limit is given as a square: 1e-3 mm becomes 1e-6.
    return bool(m_patch->GetMesh()->polygon_tree()->closest(place, Same * Same));
}

float WaxPattern::HeightAt(const vec3f& place, bool inverted) const {
    constexpr float Margin = 0.1f;
    const FlatPatch::Under under = m_patch->Find(place);
    // Comes before the inversion, so that the border stays flat either way.
    if (under.toBorder <= protection + Margin) return 0;
    const Flat at = InPicture(under.flat);
    const unsigned char grey = GreyAt(relief, at[0], at[1]);
    // Four levels: a grey of 50 rises fully, 100 by 0.2, 150 by 0.04 and 200 not at all.
    const float height = grey < 64 ? 1 : grey < 128 ? 0.2f : grey < 192 ? 0.04f : 0;
    return inverted ? 1 - height : height;
}
