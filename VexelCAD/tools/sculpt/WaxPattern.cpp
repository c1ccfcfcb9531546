#include "VexelCAD/tools/sculpt/WaxPattern.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/Parametrization.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MakeMesh.h"

using ml::vec3f;

namespace {

constexpr int Dots = 128;  // along each side of a picture

/// From 0 on top of a stipple to 1 beside it, for places from 0 to 1. Each row of stipples stands between those of the
/// one before.
float Stipples(float u, float v, int count) {
    const float row = std::floor(v * static_cast<float>(count));
    const float x = u * static_cast<float>(count) + 0.5f * std::fmod(row, 2.f), y = v * static_cast<float>(count) - row;
    const float away = std::hypot(x - std::floor(x) - 0.5f, y - 0.5f);
    return std::clamp((away - 0.15f) / 0.25f, 0.f, 1.f);
}

/// Like the skin of an orange: waves of several directions.
float Peel(float u, float v) {
    constexpr float Turn = 2 * std::numbers::pi_v<float>;
    const float sum =
        std::sin(Turn * (2 * u + v)) + std::sin(Turn * (u - 2 * v) + 1) + std::sin(Turn * (3 * v - u) + 2);
    return std::clamp(0.5f + sum / 4, 0.f, 1.f);
}

unsigned char GreyAt(int relief, float u, float v) {
    u -= std::floor(u);
    v -= std::floor(v);
    return static_cast<unsigned char>(255 * (relief == 0   ? Stipples(u, v, 2)
                                             : relief == 1 ? Stipples(u, v, 4)
                                                           : Peel(u, v)));
}

}  // namespace

const std::vector<QString>& WaxPattern::GetNames() {
    static const std::vector<QString> names{QObject::tr("Stipples"), QObject::tr("Fine Stipples"),
                                            QObject::tr("Orange Peel")};
    return names;
}

vtkSmartPointer<vtkImageData> WaxPattern::GetPicture(int relief) {
    auto picture = vtkSmartPointer<vtkImageData>::New();
    picture->SetDimensions(Dots, Dots, 1);
    picture->AllocateScalars(VTK_UNSIGNED_CHAR, 1);
    auto* dot = static_cast<unsigned char*>(picture->GetScalarPointer());
    for (int y = 0; y < Dots; ++y)
        for (int x = 0; x < Dots; ++x)
            *dot++ = GreyAt(relief, (static_cast<float>(x) + 0.5f) / Dots, (static_cast<float>(y) + 0.5f) / Dots);
    return picture;
}

std::unique_ptr<WaxPattern> WaxPattern::On(xPolyDataPtr patch) {
    constexpr float Enlarged = 20, Farthest = 1000;  // by the parametrisation; more than any patch
    std::vector<xPolyDataPtr> borders;
    xMeshLibrary::BoundaryEdges(patch.get(), borders);
    if (borders.size() != 1) return nullptr;
    const xPolyDataPtr flat = MakePolyData();
    if (!xLibiglLibrary::ARAPParametrization(patch.get(), flat.get())) return nullptr;
    std::vector<std::pair<int, int>> edges;
    std::set<long long> border;
    xMeshLibrary::BoundaryEdges(patch.get(), edges);
    for (const auto& [a, b] : edges) border.insert({a, b});
    auto pattern = std::make_unique<WaxPattern>();
    for (const vec3f& p : flat->Points()) {
        pattern->m_flat.push_back({p.x / Enlarged, p.y / Enlarged});
        for (int k = 0; k < 2; ++k)
            pattern->m_middle[k] += pattern->m_flat.back()[k] / static_cast<float>(flat->Points().size());
    }
    xMeshLibrary::ComputeDistanceFieldFromPoints(patch.get(), std::vector<long long>(border.begin(), border.end()),
                                                 pattern->m_toBorder, Farthest);
    pattern->m_patch = std::move(patch);
    return pattern;
}

WaxPattern::Under WaxPattern::Find(const vec3f& place) const {
    Under under{{}, -1};
    const auto hit = m_patch->polygon_tree()->closest(place);
    if (!hit) return under;
    const auto points = m_patch->Points();
    const auto& corners = m_patch->Triangles()[hit.id];
    float areas[3], all = 0;
    for (int k = 0; k < 3; ++k) {
        const vec3f &a = points[corners[(k + 1) % 3]], &b = points[corners[(k + 2) % 3]];
        all += areas[k] = length(cross(a - hit.point, b - hit.point));
    }
    if (!(all > 0)) return under;
    under.toBorder = 0;
    for (int k = 0; k < 3; ++k) {
        const float share = areas[k] / all;
        under.flat[0] += share * m_flat[corners[k]][0];
        under.flat[1] += share * m_flat[corners[k]][1];
        under.toBorder += share * m_toBorder[corners[k]];
    }
    return under;
}

WaxPattern::Flat WaxPattern::FlatAt(const vec3f& place) const {
    return Find(place).flat;
}

void WaxPattern::Push(const Flat& way) {
    for (int k = 0; k < 2; ++k) m_shift[k] += way[k];
}

void WaxPattern::Reset() {
    turn = 0;
    m_shift = {};
}

WaxPattern::Flat WaxPattern::InPicture(const Flat& flat) const {
    const float x = (flat[0] - m_middle[0] - m_shift[0]) / size, y = (flat[1] - m_middle[1] - m_shift[1]) / size;
    return {x * std::cos(turn) + y * std::sin(turn), y * std::cos(turn) - x * std::sin(turn)};
}

xPolyDataPtr WaxPattern::GetPreview() const {
    constexpr float Lift = 0.03f;
    std::vector<vec3f> points(m_patch->Points().begin(), m_patch->Points().end());
    std::vector<ml::triangle_ids> triangles;
    std::vector<vec3f> normals(points.size());
    for (const auto& t : m_patch->Triangles()) {
        const vec3f normal = cross(points[t[1]] - points[t[0]], points[t[2]] - points[t[0]]);
        for (const auto id : t) normals[id] += normal;
        if (std::ranges::all_of(t, [this](auto id) { return m_toBorder[id] > protection; })) triangles.push_back(t);
    }
    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    for (std::size_t i = 0; i < points.size(); ++i) {
        points[i] += normalized(normals[i]) * Lift;
        places->InsertNextTuple(InPicture(m_flat[i]).data());
    }
    xPolyDataPtr preview = MakeMesh(points, triangles);
    preview->GetPointData()->SetTCoords(places);
    return preview;
}

bool WaxPattern::Covers(const vec3f& place) const {
    constexpr float Same = 1e-3f;
    return bool(m_patch->polygon_tree()->closest(place, Same * Same));
}

float WaxPattern::HeightAt(const vec3f& place, bool inverted) const {
    constexpr float Margin = 0.1f;
    const Under under = Find(place);
    if (under.toBorder <= protection + Margin) return 0;
    const Flat at = InPicture(under.flat);
    const unsigned char grey = GreyAt(relief, at[0], at[1]);
    const float height = grey < 64 ? 1 : grey < 128 ? 0.2f : grey < 192 ? 0.04f : 0;
    return inverted ? 1 - height : height;
}
