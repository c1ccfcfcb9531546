#include "VexelCAD/reconstructions/steps/Blockout.h"

#include <QObject>

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/guides/Blockout.h"

namespace {

void Visit(auto& params, auto&& visit) {
    visit("Offset", params.Offset);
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
}

}  // namespace

void TBlockoutParams::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement own = document.createElement(name);
    parent.appendChild(own);
    Visit(*this,
          [&](const char* key, const auto& value) { xSerializeLibrary::WriteArray(document, own, key, &value, 1); });
}

void TBlockoutParams::Read(const QDomElement& element) {
    Visit(*this, [&](const char* key, auto& value) {
        if (const QDomElement own = element.firstChildElement(key); !own.isNull())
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
                        .Repair = static_cast<int>(params.RepairMesh)};
    if (params.ApplyTool)
        shape.Tool = xMillingTool{.Diameter = params.ToolDiameter,
                                  .Roundness = params.FlatTool ? 1 - params.FlatPercentage / 100 : 1};
    shape.ToolSmoothness = params.ApplyTool ? static_cast<int>(params.FillIters) : 0;
    return BlockOutUndercuts(scan, off, shape, job).map([](xPolyDataPtr&& surface) {
        return MeshPtr(std::move(surface));
    });
}
