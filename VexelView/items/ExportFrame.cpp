/*
 * Builds rigid moves from the patient's millimetres, as the images are shown, to the coordinates
 * of written files. A point goes through three rows first and then gets the shift. Chosen takes
 * the place from a reference scan's file or from the study, depending on a setting. Both ways
 * measure where a middle and three axes stand in the patient, and Standing turns that into the way
 * back.
 */
#include "VexelView/items/ExportFrame.h"

#include <QCoreApplication>
#include <vtkUnsignedCharArray.h>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/scene/PlannerHost.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

/// Where a body stands in the patient's millimetres: its middle, then its axes.
static std::array<vec3d, 4> Stand(const TPolyObjectVTK& body, const TRawData& volume) {
    // Steps of 1 along the body's axes are converted as points and the middle is taken off again,
    // so shifts cancel; normalizing drops the scale.
    const auto at = [&](const vec3d& own) { return vec3d(volume.Convert3D_mm(body.At(own)).v); };
    const vec3d middle = at({0, 0, 0});
    return {middle, normalized(at({1, 0, 0}) - middle), normalized(at({0, 1, 0}) - middle),
            normalized(at({0, 0, 1}) - middle)};
}

ExportFrame ExportFrame::OfStudy(const TRawData& volume) {
    const auto at = [&](const MmPoint& p) { return vec3d(StudyPlace::Of(volume).FromFiles(p).v); };
    const vec3d middle = at({});
    return Standing(middle, {normalized(at({{1, 0, 0}}) - middle), normalized(at({{0, 1, 0}}) - middle),
                             normalized(at({{0, 0, 1}}) - middle)});
}

const TSurface* ExportFrame::Reference(const PlannerHost& host) {
    for (const char* const name : {"Anatomy", "Waxup-Prosthesis", "Antagonist"}) {
        const auto* const scan = dynamic_cast<const TSurface*>(host.Items3D()->FindItem(name));
        if (scan && scan->Record.FileOrigin) return scan;
    }
    return nullptr;
}

std::optional<ExportFrame> ExportFrame::Chosen(PlannerHost& host) {
    const TRawData& volume = *host.Volume();
    const bool byFile = ReadIntegerSetting({}, "use_dicom_reference_system", 1) == 0;
    // This way returns before the question about mirrored images, since its files are to fit the
    // scan's file and not the CT.
    if (const TSurface* const scan = byFile ? Reference(host) : nullptr)
        return OfFile(*scan, volume).value_or(OfStudy(volume));
    const auto text = [](const char* source) { return QCoreApplication::translate("TDataExport", source); };
    if (!StudyPlace::Of(volume).IsKnown() &&
        !host.AskCautiously(text("Warning"),
                            text("The images were mirrored since the study was read, and no file can fit the CT on the "
                                 "disk. Write files that fit the images as they are shown?")))
        return {};
    return OfStudy(volume);
}

std::optional<ExportFrame> ExportFrame::OfFile(const TSurface& scan, const TRawData& volume) {
    const std::optional<MmPoint> place = scan.Record.FileOrigin;
    if (!place || !scan.GetPolyObjectVTK()) return {};
    const auto [middle, x, y, z] = Stand(*scan.GetPolyObjectVTK(), volume);
    ExportFrame frame = Standing(middle, {x, y, z});
    // Standing sends the scan's middle to 0, so adding the place sends it there instead.
    frame.m_shift += vec3d(place->v);
    return frame;
}

ExportFrame ExportFrame::Standing(const vec3d& middle, const std::array<vec3d, 3>& axes) {
    ExportFrame frame;
    // For axes of length 1 at right angles the transpose is the inverse, so they serve as rows.
    // With the middle at (10, 0, 0) and unturned axes the shift is (-10, 0, 0), and the middle
    // lands on 0.
    frame.m_rows = axes;
    frame.m_shift = -frame.Direction(middle);
    return frame;
}

ExportFrame ExportFrame::TurnedOver(const TPolyObjectVTK& body, const TRawData& volume) {
    const auto [middle, x, y, z] = Stand(body, volume);
    ExportFrame frame;
    for (int row = 0; row < 3; ++row) {
        // Twice the product of y with itself, less 1 on the diagonal, is a half turn about y. For
        // y = (0, 1, 0) the rows are (-1, 0, 0), (0, 1, 0) and (0, 0, -1).
        frame.m_rows[row] = y * (2 * y[row]);
        frame.m_rows[row][row] -= 1;
    }
    frame.m_shift = middle - frame.Direction(middle);
    return frame;
}

vec3d ExportFrame::Direction(const vec3d& inPatient) const {
    return {dot(m_rows[0], inPatient), dot(m_rows[1], inPatient), dot(m_rows[2], inPatient)};
}

ItemMesh ExportFrame::Place(const ItemMesh& inPatient) const {
    std::vector<ml::vec3f> points;
    points.reserve(inPatient.Points().size());
    for (const ml::vec3f& p : inPatient.Points()) points.emplace_back(Point(vec3d(p)));
    return {points, {inPatient.Triangles().begin(), inPatient.Triangles().end()}, inPatient.Colors()};
}

ExportFrame ExportFrame::After(const ExportFrame& first) const {
    ExportFrame both;
    for (int row = 0; row < 3; ++row)
        both.m_rows[row] =
            first.m_rows[0] * m_rows[row].x + first.m_rows[1] * m_rows[row].y + first.m_rows[2] * m_rows[row].z;
    // The first shift has to be turned by this frame too, so it goes through Point; a plain sum
    // would miss that.
    both.m_shift = Point(first.m_shift);
    return both;
}
