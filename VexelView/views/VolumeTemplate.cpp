/*
 * Loads and saves the look of a 3-D volume as a document of tagged values, and holds the built-in
 * looks. Load and Save go through the same light table and the same PointKey, so what one writes
 * the other finds. CreateStandardFiles builds each built-in look with Standard and writes it with
 * Save, where no file exists yet.
 */
#include "VexelView/views/VolumeTemplate.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>
#include <QStringList>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/settings/xIni.h"

namespace {

// Ties a tag to a member of LightSettings. Exactly one of Value and Color is set; Load and Save
// test Value to tell which, so an entry with neither would go through a null member pointer.
struct LightKey {
    const char* Key;
    double LightSettings::*Value;
    QColor LightSettings::*Color;
};

// The tags are part of the file format, capitals included: under a changed name, values in
// existing files are no longer found. A new light setting needs just one more entry here to be
// both loaded and saved.
constexpr LightKey LightKeys[] = {{"light_distance", &LightSettings::LightDistance, nullptr},
                                  {"light_size", &LightSettings::LightSize, nullptr},
                                  {"light_intensity", &LightSettings::LightIntensity, nullptr},
                                  {"light_color", nullptr, &LightSettings::LightColor},
                                  {"background_intensity", &LightSettings::BackgroundIntensity, nullptr},
                                  {"background_color", nullptr, &LightSettings::BackgroundColor},
                                  {"background2_intensity", &LightSettings::Background2Intensity, nullptr},
                                  {"background2_color", nullptr, &LightSettings::Background2Color},
                                  {"aperture_size", &LightSettings::ApertureSize, nullptr},
                                  {"exposure_time", &LightSettings::ExposureTime, nullptr},
                                  {"glossiness", &LightSettings::Glossiness, nullptr},
                                  {"light_Theta", &LightSettings::LightTheta, nullptr},
                                  {"light_Phi", &LightSettings::LightPhi, nullptr},
                                  {"specular_strength", &LightSettings::SpecularStrength, nullptr}};

QString PointKey(int index) {
    return QStringLiteral("DATA::POINT_%1::").arg(index);
}

}  // namespace

Status VolumeTemplate::Load(const QString& path) {
    const auto document = xVarororAzerudiDocument::LoadAuto(path);
    // Checked before any member is touched, so a file that can't be read leaves the template as it
    // was. Single values that are missing later on are not reported as errors.
    if (!document) return tl::unexpected(document.error());
    int mip = 0, shading = 0, count = 0;
    document->GetData("DATA::MIP", mip);
    document->GetData("DATA::SHADING", shading);
    document->GetData("DATA::POINT_COUNT", count);
    // Kept as a number in the file; anything but 0 means on.
    MIP = mip != 0;
    Shading = static_cast<TShadingModeX>(shading);
    Opacity = 1;
    document->GetData("DATA::VOLUME_OPACITY", Opacity);
    for (const LightKey& light : LightKeys) {
        const QString key = QStringLiteral("CUDADATA::") + light.Key;
        light.Value ? document->GetData(key, Light.*light.Value) : document->GetData(key, Light.*light.Color);
    }
    Points.clear();
    TVolumeOptionsPoint point;
    for (int i = 0; i < count; ++i) {
        const QString key = PointKey(i);
        // The stored count is only an upper limit. If it says 6 but only points 0 to 3 have an
        // intensity or alpha tag, the loop ends at index 4 with four points.
        if (!document->TagExists(key + "intensity") && !document->TagExists(key + "alpha")) break;
        document->GetData(key + "intensity", point.Intensity);
        document->GetData(key + "alpha", point.Alpha);
        document->GetData(key + "red", point.Red);
        document->GetData(key + "green", point.Green);
        document->GetData(key + "blue", point.Blue);
        Points.push_back(point);
    }
    QByteArray picture;
    // A negative result means that no picture was read, and the present Thumbnail stays. The
    // format is named because Save writes BMP.
    if (document->GetData("THUMBNAIL::DATA", picture) >= 0) Thumbnail = QImage::fromData(picture, "BMP");
    return {};
}

Status VolumeTemplate::Save(const QString& path) const {
    xVarororAzerudiDocument document;
    // Without a thumbnail the tag is left out altogether, rather than written with no data.
    if (!Thumbnail.isNull()) {
        QByteArray picture;
        QBuffer buffer(&picture);
        buffer.open(QIODevice::WriteOnly);
        Thumbnail.save(&buffer, "BMP");
        document.SetData("THUMBNAIL::DATA", picture.constData(), picture.size(), nullptr, DataInliningMode::Default);
    }
    document.SetData("DATA::MIP", int(MIP));
    document.SetData("DATA::VOLUME_OPACITY", Opacity);
    document.SetData("DATA::SHADING", static_cast<int>(Shading));
    document.SetData("DATA::POINT_COUNT", int(Points.size()));
    // Points are numbered from 0 without gaps, which Load relies on, as it stops at the first
    // number that has no tags.
    for (int i = 0; i < int(Points.size()); ++i) {
        const QString key = PointKey(i);
        document.SetData(key + "intensity", Points[i].Intensity);
        document.SetData(key + "alpha", Points[i].Alpha);
        document.SetData(key + "red", Points[i].Red);
        document.SetData(key + "green", Points[i].Green);
        document.SetData(key + "blue", Points[i].Blue);
    }
    for (const LightKey& light : LightKeys) {
        const QString key = QStringLiteral("CUDADATA::") + light.Key;
        light.Value ? document.SetData(key, Light.*light.Value) : document.SetData(key, Light.*light.Color);
    }
    return document.SaveCXml(path);
}

// Each name does double duty: it selects the branch in Standard and becomes the file name in
// StandardPath. A name added here without a branch there would yield a file with a default look.
QStringList VolumeTemplate::StandardNames() {
    return {"X-Ray", "Bones", "Soft Tissues", "Teeth"};
}

// An unknown name is no error: it returns a template with its defaults. The points of each look
// run upwards in intensity from -1024 to 3071, and both ends are always given.
VolumeTemplate VolumeTemplate::Standard(const QString& name) {
    VolumeTemplate look;
    if (name == "X-Ray") {
        // Thin everywhere, so that depth adds up as on a film.
        look.Points = {{-1024, 0, 0, 0, 0},
                       {-100, 0, .35, .45, .55},
                       {400, .003, .55, .68, .80},
                       {1500, .016, .90, .95, 1},
                       {3071, .05, 1, 1, 1}};
    } else if (name == "Bones") {
        look.Opacity = .55;  // implants and nerves shine through
        look.Shading = TShadingModeX::Bright;
        look.Points = {{-1024, 0, 0, 0, 0},        {300, 0, .62, .42, .30},  {550, .25, .86, .73, .58},
                       {1200, .75, .96, .90, .78}, {2000, .95, 1, .98, .93}, {3071, 1, 1, 1, 1}};
    } else if (name == "Soft Tissues") {
        look.Shading = TShadingModeX::Bright;
        // Cushions and clothes are lighter than skin, which is dense enough to show its surface alone: what lies below
        // has no side that the light could fall on.
        look.Points = {{-1024, 0, 0, 0, 0},       {-260, 0, .80, .56, .46},  {-100, .80, .90, .69, .58},
                       {150, .90, .91, .68, .57}, {500, .95, .95, .87, .76}, {3071, 1, 1, 1, 1}};
    } else if (name == "Teeth") {
        // Dentine and dense bone share their values: the jaw stays as a shadow around the teeth.
        look.Shading = TShadingModeX::Shining;
        // The steep step sets the teeth apart: alpha is still .05 at 1650 but .55 at 2000. Raising
        // the values before it would make the jaw hide them.
        look.Points = {{-1024, 0, 0, 0, 0},        {700, 0, .70, .58, .46},    {1300, .012, .86, .74, .58},
                       {1650, .05, .93, .84, .69}, {2000, .55, .98, .94, .83}, {2500, .95, 1, 1, .97},
                       {3071, 1, 1, 1, 1}};
    }
    return look;
}

QString VolumeTemplate::StandardPath(const QString& name) {
    return LOCAL_SETTINGS_PATH + QStringLiteral("3D_Templates/CT/Dental/") + name + ".3dv";
}

Status VolumeTemplate::CreateStandardFiles() {
    for (const QString& name : StandardNames()) {
        const QString path = StandardPath(name);
        // A file that exists is kept, so a user's changes survive. For the same reason a change to
        // a built-in look does not reach a file written earlier.
        if (QFileInfo::exists(path)) continue;
        // Creates all missing parent folders, and also succeeds when the folder is already there.
        if (!QDir().mkpath(QFileInfo(path).path()))
            return Fail(Failure::Kind::Io, "Can not save template file:" + path.toStdString());
        // The first failure ends the run. Files saved before it remain, and the next call skips
        // them and goes on with the rest.
        if (const Status saved = Standard(name).Save(path); !saved) return saved;
    }
    return {};
}
