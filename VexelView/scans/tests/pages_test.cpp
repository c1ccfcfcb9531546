#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QTimer>
#include <QToolButton>
#include <numeric>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/ScanMatching.h"
#include "VexelView/scans/Scans.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "testing/phantom/mesh.h"

using ml::vec3d;

namespace {

const phantom::Head& Patient() {
    static const phantom::Head head;
    return head;
}

class ScanPages : public testing::Test {
protected:
    ScanPages() {
        static const Program program;
        RegisterScans();
        window.emplace(QSize(1366, 768), std::array{300, 300, 240}, 0.4);
    }
    TMainForm& Form() { return **window; }
    template <class T>
    T* Find(const char* name) {
        return Form().findChild<T*>(name);
    }
    void Press(const char* name) {
        auto* const button = Find<QAbstractButton>(name);
        ASSERT_TRUE(button && button->isEnabled()) << name;
        button->click();
        kit::Settle();
    }
    /// Clicks where a view shows a place of the volume.
    void Mark(xViewWidgetBase& view, const VolumePoint& place) {
        const DisplayPoint at = view.WorldToDisplay(place);
        kit::Click(view, {int(at.v[0]), view.height() - 1 - int(at.v[1])});
        kit::Settle();
    }

    std::optional<OpenWindow> window;
};

}  // namespace

TEST_F(ScanPages, MatchesAScanByPointsAndItsSurface) {
    // The scanner's frame: a quarter turn about the patient's long axis, and a shift.
    phantom::ScanOptions options;
    options.triangles = 80'000;
    const phantom::Mesh scan = Patient().Scan(options);
    const auto away = [](const vec3d& p) { return vec3d(-p.y + 15, p.x - 40, p.z + 90); };
    xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> points;
    for (const auto& p : scan.points) points->InsertNextPoint(away(vec3d(p.data())).data());
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [a, b, c] : scan.triangles) triangles.push_back({a, b, c});
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));

    ScanMatching::Scan what;
    what.Surface = planmesh::Centre(*mesh);
    what.Pose.Position = Form().Volume()->Convertmm_3D(what.Surface.Middle);
    what.Name = "Anatomy";
    Find<T3DObjectMatchingWizard>("T3DObjectMatchingWizard")->Match(what);
    kit::Settle();
    auto* const own = Find<TPresenterWindow3D>("registrationSTLWindow");
    ASSERT_TRUE(own);
    xViewWidgetBase& ct = *Form().LayoutManager->Get3DWindow()->Widget3D();
    EXPECT_FALSE(Find<QToolButton>("nextButton")->isEnabled());

    // Cheek sides of lower teeth, which both views show from the front.
    const double unit = Form().Volume()->GetDataSpacing();
    for (const int fdi : {43, 33, 31, 41}) {
        for (const auto& tooth : Patient().Truth().teeth) {
            if (tooth.fdi != fdi) continue;
            const vec3d place =
                vec3d(tooth.cervix.data()) * 0.4 + vec3d(tooth.tip.data()) * 0.6 + vec3d(tooth.outward.data()) * 3.;
            Mark(ct, Form().Volume()->Convertmm_3D({{place.x, place.y, place.z}}));
            const vec3d mm = (away(place) - vec3d(what.Surface.Middle.v)) / unit;
            own->Widget3D()->SetSagittalView(-1);
            Mark(*own->Widget3D(), {{mm.x, mm.y, mm.z}});
        }
    }
    kit::Save(Form(), "scan_marked");
    Press("btnFitPoints");
    kit::Save(Form(), "scan_points");
    Press("btnBestFit");
    kit::Save(Form(), "scan_matched");
    Press("nextButton");
    kit::Settle();
    EXPECT_EQ(Form().GetLayoutType(), _WIZARD_IMPORT_DATA);
    EXPECT_FALSE(Find<TPresenterWindow3D>("registrationSTLWindow"));
    kit::Save(Form(), "scan_imported");

    const std::vector<TImplant*> all = planmesh::All(Form());
    ASSERT_EQ(all.size(), 1u);
    const xPolyDataPtr placed = planmesh::InPatient(*all[0], *Form().Volume());
    double worst = 0;
    for (std::size_t i = 0; i < scan.points.size(); ++i)
        worst = std::max(worst, distance(vec3d(placed->Points()[i]), vec3d(scan.points[i].data())));
    EXPECT_LT(worst, 0.2);
}
