/*
 * Measures for each point of a scan how far it lies from another surface and shows this as colours
 * in a 3D view. The constructor measures once and keeps the distances as the mesh's scalars.
 * Scaling from the legend afterwards just changes the colour table, the legend and the picture.
 * The destructor takes the actor and the legend out of the view again.
 */
#include "VexelView/scans/ErrorColors.h"

#include <vtkActor.h>
#include <vtkColorTransferFunction.h>
#include <vtkFloatArray.h>
#include <vtkMatrix4x4.h>
#include <vtkPointData.h>
#include <vtkPolyDataMapper.h>

#include <QCoreApplication>
#include <cmath>
#include <numeric>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/matching/ScanDistance.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/views/colors/xScalarBar.h"
#include "VexelView/items/TPolyObjectVTK.h"
#include "VexelView/views/xViewWidget3D.h"

static QString Text(const char* text) {
    return QCoreApplication::translate("ErrorColors", text);
}

namespace {

// Distances are searched no farther than this, and the legend can't be scaled beyond it.
constexpr float Widest = 5;  ///< mm, of the colours

QString Figures(const std::vector<float>& distances) {
    // Without values the mean would divide by zero and there would be no least or greatest one to
    // read.
    if (distances.empty()) return Text("The scans show nothing in common");
    const auto [least, most] = std::minmax_element(distances.begin(), distances.end());
    return Text("Error: average %1, min %2, max %3 mm")
        .arg(std::accumulate(distances.begin(), distances.end(), 0.) / double(distances.size()), 0, 'f', 2)
        .arg(*least, 0, 'f', 2)
        .arg(*most, 0, 'f', 2);
}

}  // namespace

ErrorColors::ErrorColors(xViewWidget3D& view, const TPolyObjectVTK& scan, const scanfit::Matrix& place,
                         const ItemMesh& other, std::function<void()> closed)
    : m_view(view), m_legend(new xScalarBar(&view)) {
    vtkNew<vtkPolyData> shape;
    // The copy shares the points and triangles but has its own set of point data, so the scalars
    // set below don't appear on the scan.
    shape->ShallowCopy(scan.GetPolyData());
    vtkNew<vtkFloatArray> distances;
    // The array gets its full size first, so that the parallel steps each write just their own
    // index.
    distances->SetNumberOfValues(shape->GetNumberOfPoints());
    const ml::matching::ScanDistance distance({other.Points(), other.Triangles()}, Widest);
    ml::alg::parallel_for(
        shape->GetNumberOfPoints(),
        [&](long i) {
            double p[3];
            shape->GetPoints()->GetPoint(i, p);
            const auto mm = distance.To(ml::registration::MovePoint(place, ml::vec3f(p)));
            // A point without a distance gets NaN, which is drawn in the grey set below and is
            // kept out of the figures.
            distances->SetValue(i, mm.value_or(std::numeric_limits<float>::quiet_NaN()));
        },
        256);
    shape->GetPointData()->SetScalars(distances);
    std::vector<float> shown;
    for (vtkIdType i = 0; i < distances->GetNumberOfValues(); ++i)
        if (!std::isnan(distances->GetValue(i))) shown.push_back(distances->GetValue(i));
    m_title = Figures(shown);
    m_colors->SetNanColor(0.76, 0.77, 0.78);

    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(shape);
    mapper->SetLookupTable(m_colors);
    // The range follows the colour table, so a new scale takes effect without touching the mapper.
    mapper->UseLookupTableScalarRangeOn();
    // Interpolates the distance across a triangle and then looks up the colour. Blending the
    // corners' colours could show some that aren't in the table.
    mapper->InterpolateScalarsBeforeMappingOn();
    m_actor->SetMapper(mapper);
    vtkNew<vtkMatrix4x4> matrix;
    scan.Pose().GetMatrix(scan.UnitsPerMm(), matrix->GetData());
    m_actor->SetUserMatrix(matrix);
    view.AddActor(m_actor, 0);
    QObject::connect(m_legend, &xScalarBar::Scaled, &view, [this](double factor) { Scale(m_scale * factor); });
    // The callback may destroy this object, and the legend with it. Queued, it runs after the
    // legend's signal has returned.
    QObject::connect(m_legend, &xScalarBar::Closed, &view, std::move(closed), Qt::QueuedConnection);
    Scale(m_scale);
}

ErrorColors::~ErrorColors() {
    m_view.RemoveActor(m_actor);
    delete m_legend;
}

void ErrorColors::Scale(double mm) {
    // The limited value is stored, so the next factor starts from it: 1 mm times 8 becomes 5, and
    // half of that is 2.5.
    m_scale = std::clamp<double>(mm, 0.1, Widest);
    const xScalarBar::Table table = xScalarBar::GetTable(0, float(m_scale));
    // Going from 5 mm to 1 mm would otherwise leave the old points above 1 in the table.
    m_colors->RemoveAllPoints();
    for (const auto& [value, color] : table) {
        const QColor shown = color.GetQColor();
        m_colors->AddRGBPoint(value, shown.redF(), shown.greenF(), shown.blueF());
    }
    m_legend->Show(m_title, table, xScalarBar::HighEnd);
    m_view.SetIsSceneChanged(true);
    m_view.Render(1);
}
