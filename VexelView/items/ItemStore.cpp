// Pins and implants in the planning project.
#include "VexelView/items/RecordStore.h"
#include "VexelView/items/TImplant.h"

static void SetVector(xVarororAzerudiDocument& document, const QString& path, const double* v) {
    document.SetVector(path, v, 3);
}

void TPin::SavePose(xVarororAzerudiDocument& document, const QString& prefix) const {
    SetVector(document, prefix + "ORIGIN", Pose().Position.v);
    SetVector(document, prefix + "NORMAL", Pose().Axis.v);
    SetVector(document, prefix + "TANGENT", Pose().Third().v);
    SetVector(document, prefix + "VIEWUP", Pose().Up.v);
    document.SetData(prefix + "ROTATION", GetRotation());
    document.SetData(prefix + "TRANSPARENCY", GetTransparency());
}

Status TPin::LoadPose(const xVarororAzerudiDocument& document, const QString& prefix, ItemPose& pose) const {
    VolumePoint origin;
    VolumeVector axis{{0, 0, 1}}, up{{1, 0, 0}};
    if (document.GetVector(prefix + "ORIGIN", origin.v, 3) != 0) {
        return Fail(Failure::Kind::BadFile, "Invalid object data in project file:" + prefix.toStdString());
    }
    document.GetVector(prefix + "NORMAL", axis.v, 3);
    document.GetVector(prefix + "VIEWUP", up.v, 3);
    pose = ItemPose::From(origin, axis, up);
    return {};
}

Status TPin::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TObject3D::SaveToXML(document, prefix); !base) return base;
    records::Save(document, prefix + "SLEEVE_INFO::", m_plan.Sleeve);
    document.SetData(prefix + "SLEEVE_INFO::SLEEVE_VISIBLE", int(m_plan.SleeveVisible));
    records::Save(document, prefix + "INFO::", m_plan.Pin);
    records::Save(document, prefix + "IMPLANT_MODEL::", m_plan.Model);
    if (Body) SavePose(document, prefix);
    return {};
}

void TPin::SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    TObject3D::SaveInfoToXML(document, prefix);
    records::Save(document, prefix + "PIN::", m_plan.Pin);
    records::Save(document, prefix + "SLEEVE_INFO::", m_plan.Sleeve);
}

Status TPin::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status base = TObject3D::LoadFromXML(document, prefix); !base) return base;
    Status outcome;
    const auto load = [&](const char* name, auto& record) {
        if (!outcome || !document.TagExists(prefix + name)) return;
        outcome = records::Load(document, prefix + name + "::", record);
    };
    load("SLEEVE_INFO", m_plan.Sleeve);
    load("INFO", m_plan.Pin);
    load("IMPLANT_MODEL", m_plan.Model);
    if (!outcome) return outcome;
    int sleeve = 0, transparency = 100;
    document.GetData(prefix + "SLEEVE_INFO::SLEEVE_VISIBLE", sleeve);
    document.GetData(prefix + "TRANSPARENCY", transparency);
    m_plan.SleeveVisible = sleeve != 0;
    ItemPose pose;
    if (const Status placed = LoadPose(document, prefix, pose); !placed) return placed;
    double rotation = 0;
    document.GetData(prefix + "ROTATION", rotation);
    SetRotationValue(rotation);
    InitVtkHandle(pose.Position, pose.Axis, pose.Up);
    SetTransparency(transparency);
    SetVisible(IsVisible());
    SetModified(false);
    return {};
}

// Implants.

static const std::pair<TObjectType, const char*> PartNames[] = {
    {_ABUTMENT_OBJECT, "ABUTMENT"},
    {_SECONDARY_ABUTMENT_OBJECT, "SECONDARY_ABUTMENT"},
    {_SECONDARY_SCAN_ABUTMENT_OBJECT, "SECONDARY_SCAN_ABUTMENT"},
    {_IMPLANT_ANALOG_OBJECT, "MODELANALOG"},
    {_PRIMARY_SCAN_ABUTMENT_OBJECT, "SCAN_ABUTMENT"},
};

Status TImplant::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TPin::SaveToXML(document, prefix); !base) return base;
    document.SetData(prefix + "IMPLANT_TYPE", int(m_implantType));
    document.SetData(prefix + "TOOTH_POSITION", m_implant.ToothPosition);
    document.SetData(prefix + "DRILL_LENGTH", m_implant.DrillLength * UnitsPerMm());
    document.SetData(prefix + "DRILL_LENGTH_MM", m_implant.DrillLength);
    document.SetData(prefix + "DIAMETER", m_implant.Info.diameter);
    document.SetData(prefix + "DIAMETER2", m_implant.ApexDiameter);
    document.SetData(prefix + "HEIGHT", m_implant.Info.length);
    TObject3D::SaveInfoToXML(document, prefix + "IMPLANT::");
    records::Save(document, prefix + "IMPLANT::", m_implant.Info);
    for (const auto& [type, name] : PartNames) {
        const auto part = m_implant.Parts.find(type);
        if (part == m_implant.Parts.end()) continue;
        records::Save(document, prefix + name + "::", part->second.Info);
        document.SetData(prefix + name + "::VISIBLE", int(part->second.Visible));
    }
    return {};
}

void TImplant::SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    TObject3D::SaveInfoToXML(document, prefix);
    records::Save(document, prefix + "IMPLANT::", m_implant.Info);
    records::Save(document, prefix + "SLEEVE_INFO::", m_plan.Sleeve);
}

Status TImplant::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    int type = int(m_implantType);
    document.GetData(prefix + "IMPLANT_TYPE", type);
    m_implantType = TImplantType(type);
    if (const Status read = records::Load(document, prefix + "IMPLANT::", m_implant.Info); !read) return read;
    document.GetData(prefix + "TOOTH_POSITION", m_implant.ToothPosition);
    double drill = 0;
    document.GetData(prefix + "DRILL_LENGTH", drill);
    m_implant.DrillLength = drill / UnitsPerMm();
    document.GetData(prefix + "DIAMETER2", m_implant.ApexDiameter);
    m_implant.Parts.clear();
    for (const auto& [part, name] : PartNames) {
        if (!document.TagExists(prefix + name)) continue;
        Part read;
        if (const Status loaded = records::Load(document, prefix + name + "::", read.Info); !loaded) return loaded;
        int visible = 1;
        document.GetData(prefix + name + "::VISIBLE", visible);
        read.Visible = visible != 0;
        if (!read.Info.IsEmpty()) m_implant.Parts[part] = read;
    }
    return TPin::LoadFromXML(document, prefix);
}
