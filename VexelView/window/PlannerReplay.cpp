#include "VexelView/window/PlannerReplay.h"

#include <QDir>
#include <QSaveFile>

#include "VexelView/items/TNerve.h"
#include "VexelView/items/TPin.h"
#include "VexelView/window/TMainForm.h"

namespace {

const TPolyObjectVTK* BodyOf(const TObject3D& item) {
    if (const auto* const nerve = dynamic_cast<const TNerve*>(&item)) return nerve->GetPolyObject();
    if (const auto* const pin = dynamic_cast<const TPin*>(&item)) return pin->GetPolyObjectVTK();
    return nullptr;
}

/// The mesh where it stands.
QByteArray ToStl(const TPolyObjectVTK& body) {
    const auto points = body.Mesh().Points();
    const auto triangles = body.Mesh().Triangles();
    std::vector<ml::vec3f> placed;
    placed.reserve(points.size());
    for (const ml::vec3f& point : points) {
        const VolumePoint at = body.At({point.x, point.y, point.z});
        const double mm = 1 / body.UnitsPerMm();
        placed.push_back({float(at.v[0] * mm), float(at.v[1] * mm), float(at.v[2] * mm)});
    }
    return ItemMesh(placed, {triangles.begin(), triangles.end()}).ToStl();
}

bool Write(const QString& path, const QByteArray& bytes) {
    QSaveFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() && file.commit();
}

}  // namespace

QWidget* PlannerReplay::MainWindow() {
    return m_window.isVisible() ? &m_window : nullptr;
}

std::optional<int> PlannerReplay::SaveObjects(const QString& folder) {
    int saved = 0;
    for (const TObject3D* const item : m_window.Item3DCollection->AllItems()) {
        const TPolyObjectVTK* const body = item->IsDeleted() ? nullptr : BodyOf(*item);
        if (body && Write(QDir(folder).filePath(item->GetName() + ".stl"), ToStl(*body))) ++saved;
    }
    return saved;
}
