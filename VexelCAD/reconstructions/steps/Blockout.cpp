#include "VexelCAD/reconstructions/steps/Blockout.h"

#include <QObject>
#include <optional>

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

void Visit(auto& params, auto&& visit) {
    visit("Offset", params.Offset);
    visit("CustomOffset", params.CustomOffset);
    visit("CustomOffsetArea", params.CustomOffsetArea);
    visit("BlockoutAngle", params.BlockoutAngle);
    visit("AllowUndercuts", params.AllowUndercuts);
    visit("Retention", params.Retention);
    visit("Smooth", params.Smooth);
    visit("RepairMesh", params.RepairMesh);
    visit("UndercutDir", params.UndercutDir);
    visit("ApplyTool", params.ApplyTool);
    visit("FlatTool", params.FlatTool);
    visit("ToolDiameter", params.ToolDiameter);
    visit("FlatPercentage", params.FlatPercentage);
    visit("FillIters", params.FillIters);
    visit("MinimalThickness", params.MinimalThickness);
    visit("BlockoutProtectionMode", params.BlockoutProtectionMode);
    visit("Made", params.Made);
}

/// A surface, and what lies beneath it.
class Ground {
public:
    explicit Ground(xPolyData* mesh) : m_mesh(mesh), m_tree(mesh->polygon_tree()) {}
    /// The nearest place on it for what is beneath.
    std::optional<ml::vec3f> Above(const ml::vec3f& p) const {
        constexpr float Deepest = 5, Least = 0.01f;
        const auto near = m_tree->closest(p, Deepest * Deepest);
        if (!near || near.distance2 < Least * Least) return {};
        const auto& [a, b, c] = m_mesh->Triangles()[near.id];
        const auto points = m_mesh->Points();
        const bool beneath = dot(p - near.point, cross(points[b] - points[a], points[c] - points[a])) < 0;
        return beneath ? std::optional(near.point) : std::nullopt;
    }

private:
    xPolyData* m_mesh;
    std::shared_ptr<const ml::rtree::triangles> m_tree;
};

}  // namespace

void TBlockoutParams::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement own = document.createElement(name);
    parent.appendChild(own);
    Visit(*this, [&](const char* key, const auto& value) {
        if constexpr (requires { value.size(); })
            xSerializeLibrary::WriteArray(document, own, key, value.data(), static_cast<int>(value.size()));
        else
            xSerializeLibrary::WriteArray(document, own, key, &value, 1);
    });
}

void TBlockoutParams::Read(const QDomElement& element) {
    Visit(*this, [&](const char* key, auto& value) {
        const QDomElement own = element.firstChildElement(key);
        if (own.isNull()) return;
        if constexpr (requires { value.size(); })
            xSerializeLibrary::ReadArray(own, value);
        else
            xSerializeLibrary::ReadArray(own, &value);
    });
}

Result<MeshPtr> MakeBlockout(xPolyData* scan, const ml::vec3d& up, const TBlockoutParams& params, Job& job) {
    if (!scan) return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
    constexpr double Least = 0.3;  // of the cosine
    constexpr float All = 1000;
    const ml::vec3d off = ml::length(params.UndercutDir) > 0 ? ml::normalized(params.UndercutDir) : up;
    if (ml::dot(off, up) < Least)
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Nothing comes off the jaw that way. Turn the view until you look onto the teeth.")
                        .toStdString());
    BlockoutShape shape{.Offset = params.Offset,
                        .Retention = params.AllowUndercuts ? All : params.Retention,
                        .Angle = params.BlockoutAngle * M_PI / 180,
                        .SmoothDiameter = params.Smooth,
                        .Repair = static_cast<int>(params.RepairMesh),
                        .CustomOffset = params.CustomOffset,
                        .CustomArea = params.CustomOffsetArea};
    if (params.ApplyTool)
        shape.Tool = xMillingTool{.Diameter = params.ToolDiameter,
                                  .Roundness = params.FlatTool ? 1 - params.FlatPercentage / 100 : 1};
    shape.ToolSmoothness = params.ApplyTool ? static_cast<int>(params.FillIters) : 0;
    return BlockOutUndercuts(scan, off, shape, job).map([](xPolyDataPtr&& surface) {
        return MeshPtr(std::move(surface));
    });
}

Result<MeshPtr> ProtectBlockout(xPolyData* surface, xPolyData* scan, const ml::vec3d& up, const TBlockoutParams& params,
                                Job& job) {
    if (params.BlockoutProtectionMode == TBlockoutParams::Nothing || surface->GetHash(0) == params.Made)
        return MeshPtr();
    const auto made = MakeBlockout(scan, up, params, job);
    if (!made) return tl::unexpected(made.error());
    const Ground whole(made->get()), jaw(scan);
    const Ground& least = params.BlockoutProtectionMode == TBlockoutParams::Jaw ? jaw : whole;
    xPolyDataPtr kept = MakePolyData();
    kept->DeepCopy(surface);
    const auto points = kept->Points();
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        if (!whole.Above(points[i])) return;  // nothing was taken away here
        if (const auto place = least.Above(points[i])) points[i] = *place;
    });
    kept->PointsModified();
    kept->ComputeNormals(false);
    return MeshPtr(std::move(kept));
}
