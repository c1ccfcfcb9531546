// Implants, pins and surfaces in the planning project.
#include <vtkUnsignedCharArray.h>

#include "VexelView/items/RecordStore.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TSurface.h"
#include "plan/Sources.h"

static void SetVector(xVarororAzerudiDocument& document, const QString& path, const double* v) {
    document.SetVector(path, v, 3);
}

// Only ORIGIN is required. Without NORMAL or VIEWUP the axis stays on z and up on x. TANGENT,
// which SaveBody writes too, isn't read, as it follows from the other two.
Status TItem3D::LoadPose(const xVarororAzerudiDocument& document, const QString& prefix, ItemPose& pose) const {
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

/// What the CAD module and registration keep with an item. It stays there, though nothing here reads it.
static constexpr const char* OthersKeys[] = {
    "STORED_NORMAL", "STORED_VIEWUP", "STORED_ORIGIN", "REGISTRATION_MATRIX", "REGISTRATION_MATRIX_INVERSE", "CAD_TYPE",
    "CAD_TOOTH_INFO_ORDER_NUMBER", "CAD_TOOTH_INFO_TYPE", "CAD_CORRESPONDENCE_ID", "CAD_RECONSTRUCTION_TYPE_ID",
    "CAD_SELECTED_TOOTH_INFO_ORDERS", "STL_FILE_CAM5_ATTACHMENT", "STL_FILE_CAM5_REGISTRATION_MATRIX", "trackingType",
    "FILE_ORIGIN", "MESH_COLOR", "TEXTURE_CONVERTED", "GUIDE_PLAN", "SOURCES", "DESIGNS", "MARKERS",
    // Of guides that are volumes.
    "volume_data", "volume_data_curve", "volume_data_scalars", "offset_protection_mask_data", "offset1", "offset2",
    "capvalue", "smoothing_distance", "smoothing_on", "inverted_volume", "volume_transform", "volume_transform_to_3D",
    "impression_shapes", "texts", "generateTexts", "sleeveIndexes"};

// Serves both ways: LoadBody copies from the item's prefix into a document of its own with no
// prefix, and SaveBody copies from there back under the prefix.
static void CopyOthers(xVarororAzerudiDocument& to, const QString& toPrefix, const xVarororAzerudiDocument& from,
                       const QString& fromPrefix) {
    for (const char* const key : OthersKeys) to.CopyBranch(toPrefix + key, from, fromPrefix + key);
    // A list of any length.
    const QString siblings = "SAME_MANUFACTURER_IMPLANTS_";
    to.CopyBranch(toPrefix + siblings + "COUNT", from, fromPrefix + siblings + "COUNT");
    // Counts up from 0 until an entry is missing, whatever COUNT says. With entries 0 and 1 it
    // copies both, finds no 2 and stops.
    for (QString next = siblings + '0'; from.TagExists(fromPrefix + next);) {
        to.CopyBranch(toPrefix + next, from, fromPrefix + next);
        next = siblings + QString::number(next.mid(siblings.size()).toInt() + 1);
    }
}

void TItem3D::SaveBody(xVarororAzerudiDocument& document, const QString& prefix) const {
    // The kept entries go first, so that what is written later under the same key wins, such as a
    // surface's MESH_COLOR or SOURCES. An item that was never loaded has none.
    if (m_others) CopyOthers(document, prefix, *m_others, {});
    document.SetData(prefix + "ITEM_ID", Id());
    // Without a body just the kept entries and the id are written.
    if (!Body) return;
    SetVector(document, prefix + "ORIGIN", Pose().Position.v);
    SetVector(document, prefix + "NORMAL", Pose().Axis.v);
    SetVector(document, prefix + "TANGENT", Pose().Third().v);
    SetVector(document, prefix + "VIEWUP", Pose().Up.v);
    document.SetData(prefix + "ROTATION", m_rotation);
    document.SetData(prefix + "TRANSPARENCY", m_transparency);
}

Status TItem3D::LoadBody(const xVarororAzerudiDocument& document, const QString& prefix) {
    document.GetData(prefix + "ITEM_ID", m_id);
    // Collected in a new document, so that loading an item again leaves nothing of the earlier
    // entries behind.
    const auto others = std::make_shared<xVarororAzerudiDocument>();
    CopyOthers(*others, {}, document, prefix);
    m_others = others;
    ItemPose pose;
    // A missing place ends the loading before InitVtkHandle is called. The id and the kept entries
    // are set by then.
    if (const Status placed = LoadPose(document, prefix, pose); !placed) return placed;
    document.GetData(prefix + "ROTATION", m_rotation);
    InitVtkHandle(pose.Position, pose.Axis, pose.Up);
    // A file without the entry gives an opaque item: 100 is opaque here, not clear.
    int transparency = 100;
    document.GetData(prefix + "TRANSPARENCY", transparency);
    SetTransparency(transparency);
    SetVisible(IsVisible());
    // Has to come last: an item just loaded counts as unchanged, whatever the setters above have
    // marked.
    SetModified(false);
    return {};
}

/// Files of the catalogue count from where a part is fixed, items turn about their middle.
static ItemMeshPtr AboutItsMiddle(const ItemMeshPtr& mesh, const double (&scale)[3] = {1, 1, 1}) {
    if (!mesh) return mesh;
    // The middle of the bounding box, not the centre of mass, so it doesn't depend on how densely
    // the points lie.
    const ml::vec3f middle = (mesh->Bounds().min + mesh->Bounds().max) / 2;
    std::vector<ml::vec3f> points(mesh->Points().begin(), mesh->Points().end());
    for (ml::vec3f& p : points) {
        // Shifting comes before scaling, so that the middle stays at zero. With z from 0 to 10 and
        // a scale of 2 the point at 10 goes to 5 and then to 10, and the body reaches from -10 to
        // 10.
        p = p - middle;
        p = {float(p.x * scale[0]), float(p.y * scale[1]), float(p.z * scale[2])};
    }
    // The mesh is shared and constant, so a new one is made. Points keep their order, which lets
    // the triangles be taken over as they are.
    return std::make_shared<const ItemMesh>(
        points, std::vector<ml::triangle_ids>(mesh->Triangles().begin(), mesh->Triangles().end()), mesh->Colors());
}

/// The body of an implant or of a surface, with what is known of it.
static Status LoadInfo(const xVarororAzerudiDocument& document, const QString& prefix, TImplantInfo& info) {
    if (const Status read = records::Load(document, prefix + "IMPLANT::", info); !read) return read;
    if (document.TagExists(prefix + "IMPLANT::TextureCount")) {  // stands beside files that are kept as they came
        double scale[3] = {1, 1, 1};
        // One SCALE counts for all three axes, and SCALE_X, SCALE_Y and SCALE_Z then replace it
        // singly. SCALE 2 with SCALE_Z 3 gives 2, 2, 3.
        if (document.GetData(prefix + "SCALE", scale[0]) == 0) scale[1] = scale[2] = scale[0];
        for (int i = 0; i < 3; ++i) {
            document.GetData(prefix + "SCALE_" + "XYZ"[i], scale[i]);
            // Asked this way round, the test also catches a scale that is not a number, since
            // comparisons with it are false. Such a scale, zero, or a negative one becomes 1.
            if (!(scale[i] > 0.001 && scale[i] < 1000)) scale[i] = 1;
        }
        info.mesh = AboutItsMiddle(info.mesh, scale);
    }
    return {};
}

/// The guide's measures, which follow from the sleeve here, for readers that want them.
static void SaveGuide(xVarororAzerudiDocument& document, const QString& prefix, const TSleeveInfo& sleeve, double mm) {
    document.SetData(prefix + "name", "");
    // Half the hexagon's width in volume units, written as a negative number whatever sign the
    // sleeve has: a width of 6 at 4 units per mm gives -12.
    document.SetData(prefix + "guide_radius_hexagon", -std::abs(double(sleeve.dHexagon)) / 2 * mm);
    document.SetData(prefix + "guide_lip_length", double(sleeve.lLip) * mm);
    document.SetData(prefix + "guide_cut_size", 0.);
    // The two rotations are the entries of the guide that LoadGuide reads back. They are angles
    // and so aren't scaled by `mm`.
    document.SetData(prefix + "guide_rotation_all", double(sleeve.rotationAll));
    document.SetData(prefix + "guide_rotation_cut", double(sleeve.rotationCut));
}

static void LoadGuide(const xVarororAzerudiDocument& document, const QString& prefix, TSleeveInfo& sleeve) {
    for (const auto& [key, angle] :
         {std::pair("guide_rotation_all", &sleeve.rotationAll), {"guide_rotation_cut", &sleeve.rotationCut}}) {
        // A missing entry leaves the sleeve's angle as it is. One that is not finite becomes 0, so
        // that it can't spread into later calculations.
        document.GetData(prefix + key, *angle);
        if (!std::isfinite(*angle)) *angle = 0;
    }
}

Status TPin::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TObject3D::SaveToXML(document, prefix); !base) return base;
    records::Save(document, prefix + "SLEEVE_INFO::", m_plan.Sleeve);
    document.SetData(prefix + "SLEEVE_INFO::SLEEVE_VISIBLE", int(m_plan.SleeveVisible));
    // Implants pass through here too, from TImplant::SaveToXML, but write their own record under
    // IMPLANT:: and need no pin's.
    if (GetType() == _PIN_OBJECT) {
        records::Save(document, prefix + "INFO::", m_plan.Pin);
        SaveGuide(document, prefix + "IMPLANT_GUIDE::", m_plan.Sleeve, UnitsPerMm());
    }
    // A record without a name would set the analog's sizes to nothing.
    if (!m_plan.Model.name.empty()) records::Save(document, prefix + "IMPLANT_MODEL::", m_plan.Model);
    SaveBody(document, prefix);
    return {};
}

// The pin's record is called PIN here and INFO in SaveToXML. LoadFromXML reads INFO, so this
// output can't take the place of a saved item; it has no pose either.
void TPin::SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    TObject3D::SaveInfoToXML(document, prefix);
    records::Save(document, prefix + "PIN::", m_plan.Pin);
    records::Save(document, prefix + "SLEEVE_INFO::", m_plan.Sleeve);
}

Status TPin::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status base = TObject3D::LoadFromXML(document, prefix); !base) return base;
    Status outcome;
    // The first failure stays in `outcome` and makes the later calls do nothing, so one check
    // after the last is enough. A record that isn't in the document is no failure and leaves the
    // plan's as it was.
    const auto load = [&](const char* name, auto& record) {
        if (!outcome || !document.TagExists(prefix + name)) return;
        outcome = records::Load(document, prefix + name + "::", record);
    };
    load("SLEEVE_INFO", m_plan.Sleeve);
    load("INFO", m_plan.Pin);
    load("IMPLANT_MODEL", m_plan.Model);
    if (!outcome) return outcome;
    // The guide's angles count only if the sleeve's record has none of its own. Otherwise the
    // derived values would replace the ones they came from.
    if (!document.TagExists(prefix + "SLEEVE_INFO::ROTATION_ALL"))
        LoadGuide(document, prefix + "IMPLANT_GUIDE::", m_plan.Sleeve);
    // A slash tells a path from a name in the library. Only the mesh of such a file is moved to
    // its middle, and this must be done before LoadBody sets the item up.
    const bool file = m_plan.Pin.stlFile.find('/') != std::string::npos;  // in place of the library's name
    if (file) m_plan.Pin.mesh = AboutItsMiddle(m_plan.Pin.mesh);
    // Without the entry the sleeve is hidden, whereas the parts of an implant are shown by
    // default.
    int sleeve = 0;
    document.GetData(prefix + "SLEEVE_INFO::SLEEVE_VISIBLE", sleeve);
    m_plan.SleeveVisible = sleeve != 0;
    return LoadBody(document, prefix);
}

// Implants.

/// The records of the parts, and of the colours in which they are shown.
static const std::tuple<TObjectType, const char*, const char*> PartNames[] = {
    {_ABUTMENT_OBJECT, "ABUTMENT", "ABUTMENT_CL"},
    {_SECONDARY_ABUTMENT_OBJECT, "SECONDARY_ABUTMENT", "SEC_ABUTMENT_CL"},
    {_SECONDARY_SCAN_ABUTMENT_OBJECT, "SECONDARY_SCAN_ABUTMENT", "SEC_SCAN_ABUTMENT_CL"},
    {_IMPLANT_ANALOG_OBJECT, "MODELANALOG", "MODEL_ANA_CL"},
    {_PRIMARY_SCAN_ABUTMENT_OBJECT, "SCAN_ABUTMENT", "SCAN_ABUTMENT_CL"},
};

/// For readers without the catalogue, which tells the colours here.
static void SaveColor(xVarororAzerudiDocument& document, const QString& prefix, const QColor& color) {
    // Four whole numbers from 0 to 255, as QColor gives them. Loading doesn't read them.
    document.SetData(prefix + "RED", color.red());
    document.SetData(prefix + "GREEN", color.green());
    document.SetData(prefix + "BLUE", color.blue());
    document.SetData(prefix + "ALPHA", color.alpha());
}

/// Once more under other names, by which other programs look for them.
static void SavePartFiles(xVarororAzerudiDocument& document, const QString& prefix, const TImplant& implant) {
    for (const auto& [type, name] : {std::pair(_SECONDARY_SCAN_ABUTMENT_OBJECT, "SecondaryScanAbutment"),
                                     {_IMPLANT_ANALOG_OBJECT, "ModelAnalog"},
                                     {_PRIMARY_SCAN_ABUTMENT_OBJECT, "ScanAbutment"},
                                     {_SECONDARY_ABUTMENT_OBJECT, "SecondaryAbutment"}}) {
        const TAbutmentInfo info = implant.GetPartInfo(type);
        // A part without a mesh gets none of these entries, not even a visibility of 0.
        if (!info.mesh) continue;
        document.SetData(prefix + name + "STLFileName", info.fileName.c_str());
        records::SaveMesh(document, prefix + name + "STLFile", info.mesh, info.fileName);
        document.SetData(prefix + name + "Visibility", 1);
    }
}

Status TImplant::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TPin::SaveToXML(document, prefix); !base) return base;
    document.SetData(prefix + "IMPLANT_TYPE", 0);
    document.SetData(prefix + "TOOTH_POSITION", m_implant.ToothPosition);
    // The same length twice, in volume units and in millimetres: 12 mm at 4 units per mm are 48
    // and 12. LoadFromXML takes the first and divides it again, so both must use the same
    // UnitsPerMm.
    document.SetData(prefix + "DRILL_LENGTH", m_implant.DrillLength * UnitsPerMm());
    document.SetData(prefix + "DRILL_LENGTH_MM", m_implant.DrillLength);
    document.SetData(prefix + "DIAMETER", m_implant.Info.diameter);
    document.SetData(prefix + "DIAMETER2", m_implant.ApexDiameter);
    document.SetData(prefix + "HEIGHT", m_implant.Info.length);
    document.SetData(prefix + "sleeveManuallyChanged", int(SleeveChange() != 0));
    // Named with its class to get past the override, which would write the implant's and
    // abutments' texts once more below IMPLANT::.
    TObject3D::SaveInfoToXML(document, prefix + "IMPLANT::");
    records::Save(document, prefix + "IMPLANT::", m_implant.Info);
    for (const auto& [type, name, color] : PartNames) {
        const auto part = m_implant.Parts.find(type);
        // A part that isn't planned leaves no record, and by that LoadFromXML knows that there is
        // none.
        if (part == m_implant.Parts.end()) continue;
        records::Save(document, prefix + name + "::", part->second.Info);
        document.SetData(prefix + name + "::VISIBLE", int(part->second.Visible));
        // The colour is known only from a body, so a part without one is saved without its colour.
        if (const TPolyObjectVTK* const body = GetPartPolyObject(type))
            SaveColor(document, prefix + color + "::", body->GetColor());
    }
    SavePartFiles(document, prefix, *this);
    return {};
}

void TImplant::SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    // Goes past TPin's version, which would add the record of a pin. The sleeve, which that one
    // also writes, is therefore saved below.
    TObject3D::SaveInfoToXML(document, prefix);
    records::SaveTexts(document, prefix + "IMPLANT::", m_implant.Info);
    document.SetData(prefix + "IMPLANT::DRILL_LENGTH", m_implant.DrillLength * UnitsPerMm());
    document.SetData(prefix + "IMPLANT::DRILL_LENGTH_MM", m_implant.DrillLength);
    records::SaveTexts(document, prefix + "ABUTMENT::", GetAbutmentInfo());
    const TAbutmentInfo secondary = GetPartInfo(_SECONDARY_ABUTMENT_OBJECT);
    if (!secondary.guid.empty()) records::SaveTexts(document, prefix + "SECONDARY_ABUTMENT::", secondary);
    records::Save(document, prefix + "SLEEVE_INFO::", m_plan.Sleeve);
}

Status TImplant::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    // These are read before the implant's record, so that they fill in where it lacks a value and
    // the record wins where it has one.
    document.GetData(prefix + "DIAMETER", m_implant.Info.diameter);
    document.GetData(prefix + "HEIGHT", m_implant.Info.length);
    document.GetData(prefix + "IMPLANT_CONNECTION_HEIGHT", m_implant.Info.connectorHeight);
    if (const Status read = LoadInfo(document, prefix, m_implant.Info); !read) return read;
    document.GetData(prefix + "TOOTH_POSITION", m_implant.ToothPosition);
    double drill = 0;
    document.GetData(prefix + "DRILL_LENGTH", drill);
    m_implant.DrillLength = drill / UnitsPerMm();
    document.GetData(prefix + "DIAMETER2", m_implant.ApexDiameter);
    // Loading into an item that had parts must not leave those behind that the document doesn't
    // name.
    m_implant.Parts.clear();
    for (const auto& [part, name, color] : PartNames) {
        if (!document.TagExists(prefix + name)) continue;
        Part read;
        if (const Status loaded = records::Load(document, prefix + name + "::", read.Info); !loaded) return loaded;
        int visible = 1;
        document.GetData(prefix + name + "::VISIBLE", visible);
        read.Visible = visible != 0;
        // An empty record is dropped, so that it doesn't count as a planned part when the implant
        // is saved again.
        if (!read.Info.IsEmpty()) m_implant.Parts[part] = read;
    }
    // Comes last, unlike in SaveToXML, because it ends in LoadBody, which sets the item up and
    // needs the implant and its parts by then.
    return TPin::LoadFromXML(document, prefix);
}

// Surfaces.

namespace {

/// Writes or reads the entries of a surface by one list.
struct SurfaceWriter {
    void operator()(const char* key, const QString& text) const { Document.SetData(Prefix + key, text); }
    void operator()(const char* key, int number) const {
        // A negative number means that nothing is set, and is not written.
        if (number >= 0) Document.SetData(Prefix + key, number);
    }
    xVarororAzerudiDocument& Document;
    const QString& Prefix;
};

struct SurfaceReader {
    // Takes texts and numbers alike. A key that is missing leaves the field's default.
    void operator()(const char* key, auto& value) const { Document.GetData(Prefix + key, value); }
    const xVarororAzerudiDocument& Document;
    const QString& Prefix;
};

// `at` is a SurfaceWriter or a SurfaceReader, so saving and loading can't drift apart in their
// keys. A new field needs one line here, and an overload in the writer if it is neither text nor
// int.
void Entries(const auto& at, auto& record) {
    at("MESH_COLOR", record.MeshColor);
    at("STL_FILE_CAM5_ATTACHMENT", record.Cam5File);
    at("MARKERS", record.Markers);
    at("DESIGNS", record.Designs);
    at("CAD_TYPE", record.CadType);
    at("CAD_CORRESPONDENCE_ID", record.CadDesign);
    at("CAD_RECONSTRUCTION_TYPE_ID", record.CadWorkflow);
    at("trackingType", record.Tracking);
}

}  // namespace

Status TSurface::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TObject3D::SaveToXML(document, prefix); !base) return base;
    // Must stay ahead of the entries below: it copies back what the file held under the same keys,
    // and they replace it.
    SaveBody(document, prefix);
    Entries(SurfaceWriter{document, prefix}, Record);
    const bool isGuide = plan::Sources::FromText(Record.Sources).all;
    // Exactly one of the two keys gets the text. The other is written empty on purpose, or the
    // copy that SaveBody brought back would survive a change from guide to other sources.
    document.SetData(prefix + "GUIDE_PLAN", isGuide ? Record.Sources : QString());  // which other versions know
    document.SetData(prefix + "SOURCES", isGuide ? QString() : Record.Sources);
    if (Record.FileOrigin) SetVector(document, prefix + "FILE_ORIGIN", Record.FileOrigin->v);
    // Others read a surface as an implant without sizes.
    document.SetData(prefix + "IMPLANT_TYPE", 1);
    for (const char* const key :
         {"DRILL_LENGTH", "DRILL_LENGTH_MM", "DIAMETER", "DIAMETER2", "HEIGHT", "sleeveManuallyChanged"})
        document.SetData(prefix + key, 0);
    TObject3D::SaveInfoToXML(document, prefix + "IMPLANT::");
    // A copy, as saving may not change the item. It takes the item's present name, which may
    // differ from the one in the file's record.
    TImplantInfo file = m_file;
    file.name = GetName().toStdString();
    records::Save(document, prefix + "IMPLANT::", file);
    return {};
}

Status TSurface::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status base = TObject3D::LoadFromXML(document, prefix); !base) return base;
    if (GetType() == _IMPLANT_OBJECT) SetType(_STL_OBJECT);  // as which some programs save them
    if (const Status read = LoadInfo(document, prefix, m_file); !read) return read;
    Entries(SurfaceReader{document, prefix}, Record);
    // GUIDE_PLAN goes first, and SOURCES is asked only if that is absent or empty, to match how
    // SaveToXML fills just one of them.
    document.GetData(prefix + "GUIDE_PLAN", Record.Sources);
    if (Record.Sources.isEmpty()) document.GetData(prefix + "SOURCES", Record.Sources);
    // Set only if the vector could be read, so that an absent origin stays apart from one at zero.
    if (MmPoint mm; document.GetVector(prefix + "FILE_ORIGIN", mm.v, 3) == 0) Record.FileOrigin = mm;
    return LoadBody(document, prefix);
}
