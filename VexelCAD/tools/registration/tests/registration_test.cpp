/*
 * These tests drive the registration tools the way a user does, with simulated clicks, moves and
 * invoked buttons, on synthetic jaws and plates whose true place is known. A fixture builds the
 * objects in its constructor or in a helper, opens a tool on one of them and measures what remains
 * between its place and the truth. The clicks start from places in the document, which the view
 * showing them turns into pixels. Results are checked through the transforms and, in most flows,
 * undone step by step to see that the former state returns. A tool ends when its result is
 * accepted, so a reference to its widget holds only until then.
 */
#include <QLabel>
#include <QTest>

#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/gui/edit/tests/ScanToEdit.h"
#include "VexelCAD/io/meshes/pictures.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/tools/registration/PictureRefinement.h"
#include "VexelCAD/tools/registration/RegistrationTools.h"
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"
#include "VexelCAD/tools/registration/xMeshToImageRegistrationByPointsWidget.h"
#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"
#include "testing/phantom/head.h"

namespace {

/// Two scans of a jaw with the middle in common. The second one lies elsewhere.
struct TwoScans : ScanToEdit {
    // Both scans are cut from the same jaw in the same coordinates, Old up to x = 8 and Fresh from
    // x = -12, so they share the strip between. Fresh is moved by its transform alone and its
    // points stay as they were, which is what lets Error() know the right answer.
    TwoScans() {
        RegisterRegistrationTools();
        watch.stop();
        document.DeleteVisualObject(scan, false);
        scan = nullptr;
        old = Add("Old", -99, 8);
        fresh = Add("Fresh", -12, 99);
        vtkNew<vtkTransform> away;
        // vtkTransform puts later calls before earlier ones by default, so a point is turned by 35
        // degrees about z, then by 100 about x, and is moved last.
        away->Translate(20, -30, 55);
        away->RotateX(100);
        away->RotateZ(35);
        fresh->SetTransform(away);
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    // The same number gives the scan and the tooth positions of one patient, so a tip taken from
    // here lies on the jaw that Add() cut for that number.
    static phantom::Head Head(unsigned patient) {
        phantom::HeadOptions options;
        options.seed = patient;
        return phantom::Head(options);
    }
    // Makes an object of the part of a patient's jaw between two values of x. The returned pointer
    // doesn't own the object.
    xMeshLabel* Add(const char* name, float from, float to, unsigned patient = 1) {
        // Scanning is done once per patient and kept for later tests in the same run. The lookup
        // creates an empty mesh, and having no points is the sign that it must still be filled.
        static std::map<unsigned, phantom::Mesh> jaws;
        phantom::Mesh& jaw = jaws[patient];
        if (jaw.points.empty()) {
            phantom::ScanOptions options;
            options.triangles = 60'000;
            jaw = Head(patient).Scan(options);
        }
        vtkNew<vtkPoints> points;
        // All points go in, also those that no triangle of this part uses, so the corner numbers
        // of the jaw stay valid without renumbering.
        for (const auto& p : jaw.points) points->InsertNextPoint(p.data());
        std::vector<ml::triangle_ids> triangles;
        // The first corner alone decides. A triangle across the border is kept or dropped whole,
        // and the cut edge is jagged.
        for (const auto& [a, b, c] : jaw.triangles)
            if (jaw.points[a][0] > from && jaw.points[a][0] < to) triangles.push_back({a, b, c});
        const xPolyDataPtr mesh = MakePolyData();
        mesh->SetPoints(points);
        mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
        auto label = std::make_shared<xMeshLabel>(name, TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                                  mesh.get());
        document.AddVisualObject(label, false);
        return label.get();
    }
    // Opens a tool on the object and returns its widget. The cast to a reference throws if another
    // widget, of a different type, is active.
    template <class Tool>
    Tool& Start(xMeshLabel* object) {
        xDocument::GetInputMode()->SetTool(Tool::Kind, ToolFor(object));
        kit::Settle(300);
        return dynamic_cast<Tool&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    /// Presses a button of the tool; the dialog with the error is answered.
    void Invoke(xWidget& tool, const char* button, const char* answer = "btnOk") {
        // The error dialog is modal and runs while the invoked button is still at work, so it
        // can't be answered by the lines after the call. This timer looks for it from within the
        // event loop. When no such dialog comes up, as with the merge buttons, nothing is pressed.
        QTimer look;
        QObject::connect(&look, &QTimer::timeout, [&] {
            QWidget* const dialog = QApplication::activeModalWidget();
            if (!dialog || dialog->objectName() != "MeshRegistrationErrorWidget") return;
            kit::Settle(200);
            // A region where the other scan shows nothing has no figures.
            auto& view = *dialog->findChild<x3DViewWidget*>();
            auto& figures = *dialog->findChild<QLabel*>("lblMetrics");
            const QString all = figures.text();
            // Four clicks with Control enclose a rectangle in the right part of the view. In a
            // view of 1000 by 1000 pixels they fall on (660, 300), (900, 300), (900, 700) and
            // (660, 700). The figures must then be those of the region instead of the whole.
            for (const auto& [x, y] : {std::pair(0.66, 0.3), {0.9, 0.3}, {0.9, 0.7}, {0.66, 0.7}})
                QTest::mouseClick(&view, Qt::LeftButton, Qt::ControlModifier,
                                  {int(x * view.width()), int(y * view.height())});
            kit::Save(*dialog, "registration_error");
            EXPECT_NE(figures.text(), all);
            // A right click with Alt drops the region, and the figures of the whole must come back
            // to the letter.
            QTest::mouseClick(&view, Qt::RightButton, Qt::AltModifier, view.rect().center());
            EXPECT_EQ(figures.text(), all);
            dialog->findChild<QPushButton*>(answer)->click();
        });
        look.start(50);
        // The slot is found by its name, so "Fit" calls InvokeFit, and a misspelt button fails
        // here. The assertion leaves only this helper; the calling test goes on.
        QObject* const params = tool.GetParams().first().mParams;
        ASSERT_TRUE(QMetaObject::invokeMethod(params, (std::string("Invoke") + button).c_str()));
        kit::Settle(600);
    }
    /// Clicks the tip of a tooth.
    void Mark(xSTLRegistrationWidget& tool, const xMeshLabel& object, int fdi, unsigned patient = 1) {
        // The tip is known in the coordinates of the jaw. The object's own transform brings it
        // into the world, and the view in which this object is shown turns it into a pixel, so the
        // same code serves a scan and the tool's stand. The tooth must exist in the truth of this
        // patient, since the result of the search is used unchecked.
        const phantom::Head head = Head(patient);
        ml::vec3d at(std::ranges::find(head.Truth().teeth, fdi, &phantom::ToothTruth::fdi)->tip.data());
        object.GetTransform()->TransformPoint(at.data(), at.data());
        xViewWidget& view = *views->GetViewWidget(object.GetViewMode());
        const ml::vec3d pixel = view.WorldToDisplay(at);
        EXPECT_TRUE(tool.OnMouseLeftBeginDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &view));
        tool.OnMouseLeftEndDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &view);
    }
    /// How far the second scan lies from where it belongs.
    double Error() const {
        // The untouched points of the mesh say where they belong, so a perfect match makes the
        // transform the identity. Each hundredth point is measured and the worst counts. At the
        // start a point at the origin would be off by the length of (20, -30, 55), about 65.8. The
        // old scan must stay unmoved for this to hold.
        double worst = 0;
        for (std::size_t i = 0; i < fresh->GetMesh()->Points().size(); i += 100) {
            const ml::vec3d truth(fresh->GetMesh()->Points()[i]);
            ml::vec3d at;
            fresh->GetTransform()->TransformPoint(truth.data(), at.data());
            worst = std::max(worst, distance(at, truth));
        }
        return worst;
    }

    xMeshLabel *old, *fresh;
};

}  // namespace

/// As a jaw does into its denture.
TEST_F(TwoScans, FitIntoOneThatShowsTheJawFromWithin) {
    // Turning the triangles round leaves the shape alone but makes the surface face the other way.
    // It is done on a copy, which then replaces the mesh of the old scan.
    const xPolyDataPtr hollow = MakePolyData();
    hollow->DeepCopy(old->GetMesh());
    hollow->ReversePolys();
    old->UpdateMesh(hollow.get(), true);
    auto& tool = Start<xSTLRegistrationWidget>(fresh);
    // This has to be set before the fit starts, because the surfaces now face opposite ways where
    // they coincide.
    tool.SetCoping(true);
    Invoke(tool, "Assisted");
    EXPECT_LT(Error(), 0.02);
}

// Goes the whole way from two scans to one closed mesh: a match that is declined, one that is
// accepted, merging, smoothing, finishing, and then back by undo.
TEST_F(TwoScans, ComeTogetherWhenTheUserAgrees) {
    auto& tool = Start<xSTLRegistrationWidget>(fresh);
    kit::Save(window, "registration_beside");
    const double before = Error();
    // Declining leads back to the open tool. The comparison is exact because the transform mustn't
    // be touched at all, not even moved there and back.
    Invoke(tool, "Assisted", "btnEdit");
    EXPECT_EQ(Error(), before);
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), xSTLRegistrationWidget::Kind);
    Invoke(tool, "Assisted");
    EXPECT_LT(Error(), 0.02);
    // Accepting ends the tool, so `tool` mustn't be used below this point.
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), TTool::None);
    EXPECT_TRUE(old->GetRender() && fresh->GetRender());
    EXPECT_EQ(views->GetViewLayout(), TViewLayout(xViewLayouts::View3D)) << "the user's own arrangement";
    EXPECT_FALSE(views->GetViewWidget(TViewMode::Registration3D));

    auto& merge = Start<xMeshToMeshRegistrationMergeWidget>(fresh);
    kit::Save(window, "registration_overlap");
    Invoke(merge, "Merge");
    kit::Save(window, "registration_merged");
    // The two scans and the merged mesh.
    ASSERT_EQ(document.GetVisualObjects().size(), 3u);
    Invoke(merge, "Smooth");
    kit::Save(window, "registration_smoothed");
    Invoke(merge, "Finalize");
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), TTool::None);
    // The merged object was added last, so it stands at the end of the list.
    auto& merged = static_cast<xMeshLabel&>(*document.GetVisualObjects().back());
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(merged.GetMesh()));
    EXPECT_FALSE(old->GetVisibility() || fresh->GetVisibility());
    const ml::rtree::triangles tree(merged.GetMesh()->Points(), merged.GetMesh()->Triangles());
    // Collects how far the corners of both scans lie from the merged surface.
    std::vector<float> off;
    for (const xMeshLabel* const source : {old, fresh})
        for (const ml::triangle_ids& ids : source->GetMesh()->Triangles()) {
            // The samples are taken through triangles because Add() leaves points in the mesh that
            // belong to the other part of the jaw, and those would be far from the scan. Only
            // corners with a number divisible by 200 are measured; one that starts several
            // triangles counts several times.
            if (ids[0] % 200) continue;
            ml::vec3f at;
            // The tree holds the merged mesh in its own coordinates, so the corner goes from the
            // scan into the world and from there into the merged object.
            source->GetTransform()->TransformPoint(source->GetMesh()->Points()[ids[0]].data(), at.data());
            merged.GetInverseTransform()->TransformPoint(at.data(), at.data());
            off.push_back(std::sqrt(tree.closest(at, 100).distance2));
        }
    std::ranges::sort(off);
    // Nine tenths must lie closer than 0.05: with 1000 samples it is number 900 in rising order
    // that is compared. The farthest tenth isn't judged.
    EXPECT_LT(off[off.size() * 9 / 10], 0.05);
    xDocument::GetUndoManager()->Undo();  // the seam
    EXPECT_EQ(document.GetVisualObjects().size(), 3u);
    // This step takes the merged object away and shows the scans again; the next one takes back
    // the match itself.
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(document.GetVisualObjects().size(), 2u);
    EXPECT_TRUE(old->GetVisibility());
    xDocument::GetUndoManager()->Undo();
    // Exact again: undo must bring back the former matrix and not calculate its way to it.
    EXPECT_EQ(Error(), before);
}

// One pair of points fixes a position but no rotation, so the result can only be this close if the
// surfaces themselves settle the rest. The tooth lies in the strip that both scans share.
TEST_F(TwoScans, ComeTogetherByOnePointOnEach) {
    auto& tool = Start<xSTLRegistrationWidget>(fresh);
    Mark(tool, *old, 41);
    Mark(tool, tool.GetStand(), 41);
    kit::Save(window, "registration_points");
    Invoke(tool, "Fit");
    EXPECT_LT(Error(), 0.02);
}

TEST_F(TwoScans, OfTwoPatientsAreRefusedOrDoubted) {
    // The old scan is of patient 1. The first round therefore matches a jaw with itself and must
    // raise no doubt, while the other three bring in strangers.
    for (const unsigned patient : {1u, 2u, 3u, 4u}) {
        xMeshLabel* const other = Add("Other", -99, 99, patient);
        auto& tool = Start<xSTLRegistrationWidget>(other);
        tool.SetOther(*old);
        kit::Settle(200);
        static_cast<xSTLRegistrationParams&>(*tool.GetParams().first().mParams).SetBestFit(false);
        // Three teeth are marked on both. The stand shows the other patient's jaw, so its tips
        // have to come from that patient's head.
        for (const int fdi : {43, 41, 45}) {
            Mark(tool, *old, fdi);
            Mark(tool, tool.GetStand(), fdi, patient);
        }
        // Empty means that no dialog has come yet, false that the error was shown without a
        // warning, and true that there was a warning or a dialog of another kind. The timer below
        // is declared later and so is destroyed before this variable that it writes to.
        std::optional<bool> warned;
        QTimer look;
        look.callOnTimeout([&] {
            QWidget* const dialog = QApplication::activeModalWidget();
            // Progress dialogs pass by on their own and say nothing about the result. Leaving out
            // the first letter matches both spellings of it.
            if (!dialog || dialog->objectName().contains("rogress")) return;
            warned = dialog->objectName() != "MeshRegistrationErrorWidget" || dialog->findChild<QLabel*>("lblWarning");
            kit::Settle(200);
            if (patient < 3) kit::Save(*dialog, patient == 1 ? "registration_same" : "registration_stranger");
            // Rejecting leaves the old scan as the next round needs it.
            static_cast<QDialog*>(dialog)->reject();
        });
        look.start(50);
        ASSERT_TRUE(QMetaObject::invokeMethod(tool.GetParams().first().mParams, "InvokeFit"));
        // The answer may come after the button has returned, so it is awaited for up to 20
        // seconds.
        EXPECT_TRUE(QTest::qWaitFor([&] { return warned.has_value(); }, 20000));
        // An empty optional equals neither true nor false, so a dialog that never came fails here
        // for every patient.
        EXPECT_EQ(warned, patient != 1) << patient;
        kit::Settle(200);
        // The tool works on the object that is deleted next, so it has to end first.
        xDocument::GetInputMode()->ResetTools();
        document.DeleteVisualObject(other, false);
    }
}

TEST_F(TwoScans, ComeTogetherByPaintedAreas) {
    auto& tool = Start<xSTLRegistrationWidget>(fresh);
    auto& params = static_cast<xSTLRegistrationParams&>(*tool.GetParams().first().mParams);
    // Size and method are set before painting, since the strokes below depend on them.
    params.SetToolSize(15);
    params.SetMethodSelected(1);
    kit::Settle(300);
    const phantom::Head head;
    // The casts give both entries one type, without which the list can't be deduced.
    for (const xMeshLabel* const object :
         {static_cast<const xMeshLabel*>(old), static_cast<const xMeshLabel*>(&tool.GetStand())}) {
        xViewWidget& view = *views->GetViewWidget(object->GetViewMode());
        ml::vec3d pixel;
        // One stroke over three neighbouring teeth: it begins at 42, passes 41 and is released at
        // 31. `pixel` is declared outside the loop because the release needs the last place.
        for (const int fdi : {42, 41, 31}) {
            const auto& teeth = head.Truth().teeth;
            ml::vec3d at(std::ranges::find_if(teeth, [&](const auto& one) { return one.fdi == fdi; })->tip.data());
            object->GetTransform()->TransformPoint(at.data(), at.data());
            pixel = view.WorldToDisplay(at);
            const int x = int(pixel.x), y = int(pixel.y);
            if (fdi == 42)
                EXPECT_TRUE(tool.OnMouseLeftBeginDrag(x, y, TModifierKeys::None, &view));
            else
                tool.OnMouseMove(x, y, x, y, TModifierKeys::None, &view);
        }
        tool.OnMouseLeftEndDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &view);
    }
    kit::Save(window, "registration_areas");
    Invoke(tool, "Fit");
    EXPECT_LT(Error(), 0.02);
}

namespace {

/// A jaw, and a photograph of it that was taken from slightly below and from the side.
struct Photographed : ScanToEdit {
    // The photograph shows 5 pixels to a millimetre, but a pixel of the imported picture measures
    // 25.4 / 72, about 0.353 mm. It thus comes in about 1.76 times too large (5 * 0.353), and
    // matching has to find the scale as well as the place.
    static constexpr double PixelsPerMm = 5, PictureScale = 25.4 / 72;
    // Builds the jaw, paints its front teeth as white dots into a plain picture as seen along
    // `look`, and reads that picture back from a file as an imported object. The jaw gets no
    // transform, so its points are also their places in the world.
    Photographed() {
        RegisterRegistrationTools();
        document.DeleteVisualObject(scan, false);
        phantom::ScanOptions options;
        options.triangles = 60'000;
        const phantom::Mesh mesh = phantom::Head().Scan(options);
        vtkNew<vtkPoints> points;
        for (const auto& p : mesh.points) points->InsertNextPoint(p.data());
        std::vector<ml::triangle_ids> triangles;
        for (const auto& [a, b, c] : mesh.triangles) triangles.push_back({a, b, c});
        const xPolyDataPtr surface = MakePolyData();
        surface->SetPoints(points);
        surface->SetPolys(ml::vtk::memory::make_polys(triangles));
        Add(std::make_shared<xMeshLabel>("Jaw", TCADObjectType::Generic, 1, surface.get()));
        QImage photo(400, 300, QImage::Format_RGB32);
        photo.fill(QColor(200, 150, 130));
        for (const phantom::ToothTruth& tooth : phantom::Head().Truth().teeth) {
            // Keeps the six lower front teeth, 31 to 33 and 41 to 43: 42 ends in 2 and stays, 36
            // ends in 6 and goes.
            if (tooth.fdi < 30 || tooth.fdi % 10 > 3) continue;
            // Starts halfway between neck and tip, steps 3 mm outward and takes the nearest point
            // of the mesh. The mark then lies on the front of the surface itself, where a click
            // can hit it.
            const ml::vec3d front = (ml::vec3d(tooth.cervix.data()) + ml::vec3d(tooth.tip.data())) / 2. +
                                    ml::vec3d(tooth.outward.data()) * 3.;
            teeth.emplace_back(*std::ranges::min_element(
                surface->Points(), {}, [&](const ml::vec3f& p) { return distance2(p, ml::vec3f(front)); }));
            const ml::vec3d pixel = Pixel(teeth.back());
            // A dot of 3 by 3 pixels around the place. Rows of an image count downward while z
            // points up, hence the 299: a height of 150 fills rows 148 to 150.
            for (int i = 0; i < 9; ++i)
                photo.setPixelColor(int(pixel.x) - 1 + i % 3, 299 - int(pixel.z) - 1 + i / 3, Qt::white);
        }
        const QString file = home.filePath("photo.png");
        photo.save(file);
        xFileUtils::ImportedMesh read{
            *xFileUtils::ReadPictureFile(file, xFileUtils::PictureSide::Front), "Photo", {}, {}};
        picture = ImportedObject::Make(read, TCADObjectType::FrontPicture, file);
        picture->SetId(2);
        Add(picture);
        scan = nullptr;
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    void Add(const std::shared_ptr<xMeshLabel>& object) { document.AddVisualObject(object, false); }
    /// Of the photograph, in its own upright plane.
    ml::vec3d Pixel(const ml::vec3d& place) const {
        // A parallel projection: depth along `look` is lost, and the middle of the picture, (200,
        // 150), shows what lies 5 mm up. A place 10 mm to the right and 5 mm up falls on (250,
        // 150). The result lies in the plane of x and z, so y is zero.
        const ml::vec3d right = normalized(cross(look, ml::vec3d(0, 0, 1))), up = cross(right, look);
        return {200 + PixelsPerMm * dot(place, right), 0, 150 + PixelsPerMm * (dot(place, up) - 5)};
    }
    /// How many pixels the photograph lies beside what it shows, at most.
    double Error() const {
        // The dot is carried from the picture into the world and compared with its tooth. The
        // cross product with the unit vector `look` leaves only the distance across the line of
        // sight, so the depth of the picture doesn't matter. An offset of 0.2 mm counts as one
        // pixel.
        double worst = 0;
        for (const ml::vec3d& tooth : teeth) {
            ml::vec3d at = Pixel(tooth) * PictureScale;
            picture->GetTransform()->TransformPoint(at.data(), at.data());
            worst = std::max(worst, PixelsPerMm * length(cross(at - tooth, look)));
        }
        return worst;
    }

    // Must have length 1 for Pixel() and Error() to be right. Its initializer runs before the
    // constructor body, which already calls Pixel().
    const ml::vec3d look = ml::normalized(ml::vec3d(0.15, 1, 0.2));
    std::vector<ml::vec3d> teeth;
    std::shared_ptr<xMeshLabel> picture;
};

}  // namespace

TEST_F(Photographed, LiesWhereItWasTakenAfterPointsWereMarked) {
    xDocument::GetInputMode()->SetTool(xMeshToImageRegistrationByPointsWidget::Kind, ToolFor(picture.get()));
    kit::Settle(300);
    auto& tool = dynamic_cast<xMeshToImageRegistrationByPointsWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    for (const ml::vec3d& tooth : teeth) {
        // The same tooth is clicked twice, on the jaw in the main view and on its dot in the view
        // of the picture. The dot goes through the transform of the stand, which is what that view
        // shows.
        ml::vec3d mark = Pixel(tooth) * PictureScale;
        tool.GetStand().GetTransform()->TransformPoint(mark.data(), mark.data());
        for (const auto& [place, mode] : {std::pair(tooth, TViewMode::View3D), {mark, TViewMode::Registration3D}}) {
            xViewWidget& view = *views->GetViewWidget(mode);
            const ml::vec3d pixel = view.WorldToDisplay(place);
            EXPECT_TRUE(tool.OnMouseLeftBeginDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &view));
            tool.OnMouseLeftEndDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &view);
        }
    }
    kit::Save(window, "registration_picture_points");
    const double before = Error();
    const auto invoke = [&](const char* button) {
        EXPECT_TRUE(QMetaObject::invokeMethod(tool.GetParams().first().mParams, button));
        kit::Settle(300);
    };
    invoke("InvokeFit");
    ASSERT_TRUE(tool.GetRefinement());
    kit::Save(window, "registration_picture_refinement");
    // The refinement is only an offer; the picture in the document stays where it was until it is
    // applied.
    EXPECT_EQ(Error(), before);
    invoke("InvokeEdit");  // back to the points
    EXPECT_FALSE(tool.GetRefinement());
    invoke("InvokeFit");
    invoke("InvokeApply");
    EXPECT_LT(Error(), 1);
    EXPECT_TRUE(picture->GetMatched());
    EXPECT_EQ(xDocument::GetInputMode()->GetTool(), TTool::None);

    // The user moves the jaw a millimetre to the right of where the photograph shows it.
    xDocument::GetInputMode()->SetTool(xMeshToImageRegistrationByPointsWidget::Kind, ToolFor(picture.get()));
    kit::Settle(300);
    // The first widget ended with its result, so the new one has to be fetched.
    auto& again = dynamic_cast<xMeshToImageRegistrationByPointsWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    // Goes straight to the refinement, with no points marked this time.
    EXPECT_TRUE(QMetaObject::invokeMethod(again.GetParams().first().mParams, "InvokeAdjust"));
    kit::Settle(300);
    ASSERT_TRUE(again.GetRefinement());
    vtkNew<vtkTransform> aside;
    // One unit along the picture's right, hence a millimetre, or 5 pixels in Error().
    aside->Translate(normalized(cross(look, ml::vec3d(0, 0, 1))).data());
    again.GetRefinement()->GetSurface().AppendMatrix(aside->GetMatrix(), TMatrixAppendMode::After);
    EXPECT_TRUE(QMetaObject::invokeMethod(again.GetParams().first().mParams, "InvokeApply"));
    kit::Settle(300);
    // Error() compares with the original places of the teeth. An error of 5 pixels means that the
    // shift reached the picture in the document, though it was the surface that was pushed.
    EXPECT_NEAR(Error(), PixelsPerMm, 1);
    // Each applied result is one step: the first undo returns to the good match, the second to the
    // picture as imported.
    xDocument::GetUndoManager()->Undo();
    EXPECT_LT(Error(), 1);
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(Error(), before);
}

namespace {

/// Two objects seen from above, the first one lying flat and the second one tilted at the right.
struct Two : ScanToEdit {
    Two() {
        RegisterRegistrationTools();
        document.DeleteVisualObject(scan, false);
        scan = nullptr;
    }
    // Puts the same shape into the document twice, looks at it from above, which the clicks rely
    // on, and opens the tool on the second one.
    void Place(const std::vector<ml::vec3d>& corners, const std::vector<ml::triangle_ids>& triangles) {
        const auto put = [&](double x, double tilt) {
            vtkNew<vtkPoints> points;
            for (const ml::vec3d& p : corners) points->InsertNextPoint(p.data());
            const xPolyDataPtr mesh = MakePolyData();
            mesh->SetPoints(points);
            mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
            auto label = std::make_shared<xMeshLabel>("Plate", TCADObjectType::Generic,
                                                      document.GetFirstAvailableObjectId(), mesh.get());
            vtkNew<vtkTransform> place;
            // The tilt acts first and the shift after it, so the object turns about its own origin
            // and that origin ends at (x, 0, 0).
            place->Translate(x, 0, 0);
            place->RotateX(tilt);
            label->SetTransform(place);
            document.AddVisualObject(label, false);
            return label.get();
        };
        still = put(0, 0);
        moving = put(20, 30);
        View().SetViewOrientation(TViewOrientation::Top);
        xDocument::GetDocumentState()->SceneRepaint(true);
        kit::Settle(200);
        xDocument::GetInputMode()->SetTool(xMeshAlignmentWidget::Kind, ToolFor(moving));
        kit::Settle(200);
    }
    // Asked for anew on each use, because choosing another object to move replaces the widget.
    xMeshAlignmentWidget& Tool() const {
        return dynamic_cast<xMeshAlignmentWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    // The press alone carries out only what the move before it has offered, so both are needed.
    void Click(const ml::vec3d& place) {
        Hover(place);
        Press(place);
    }
    void Hover(const ml::vec3d& place) {
        const ml::vec3d at = At(place);
        Tool().OnMouseMove(int(at.x), int(at.y), 0, 0, TModifierKeys::None, &View());
    }
    void Press(const ml::vec3d& place) {
        const ml::vec3d at = At(place);
        EXPECT_TRUE(Tool().OnMouseLeftBeginDrag(int(at.x), int(at.y), TModifierKeys::None, &View()));
        Tool().OnMouseLeftEndDrag(int(at.x), int(at.y), TModifierKeys::None, &View());
    }
    // Where a place given in the moving object's own coordinates lies in the world now.
    ml::vec3d Moved(ml::vec3d own) const {
        moving->GetTransform()->TransformPoint(own.data(), own.data());
        return own;
    }

    xMeshLabel *still = nullptr, *moving = nullptr;
};

}  // namespace

TEST_F(Two, LieFlatWhereTheUserClicks) {
    Place({{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}}, {{0, 1, 2}, {0, 2, 3}});
    Tool().SetAlignmentMode(TAlignmentMode::FaceCenterAlignment);
    // On the plate tilted by 30 degrees, y = 1 lies at a height of tan 30, about 0.58. The first
    // click takes the middle of that face, the second one says where it goes.
    Click({22, 1, 0.6});
    Click({2, 1, 0});
    EXPECT_LT(length(Moved({})), 1e-4);
    EXPECT_NEAR(Moved({0, 0, 1}).z, -1, 1e-6) << "face to face";
    EXPECT_TRUE(still->GetVisibility() && moving->GetRender());
    xDocument::GetUndoManager()->Undo();
    EXPECT_NEAR(Moved({}).x, 20, 1e-6);
    Hover({2, 1, 0});
    // The mouse stays still; the key has to renew the offer by itself, and the press then takes
    // the turned one.
    Tool().OnKeyPress(Qt::Key_Control, false, TModifierKeys::Control, &View());
    Press({2, 1, 0});
    EXPECT_NEAR(Moved({0, 0, 1}).z, 1, 1e-6) << "turned over by the key alone";
    xDocument::GetUndoManager()->Undo();

    Tool().SetAlignmentMode(TAlignmentMode::NormalAlignment);
    Hover({23, 1, 0.6});
    kit::Save(window, "alignment_offer");
    // The arrow still stands in the middle of the plate. The click lies 3 to the side of it and
    // over 1 along the slope, about 3.2 away.
    const ml::vec3d before = Tool().GetArrow().Point;
    Click({23, 1, 0.6});
    EXPECT_GT(distance(Tool().GetArrow().Point, before), 1);
    xDocument::GetUndoManager()->Undo();
    EXPECT_LT(distance(Tool().GetArrow().Point, before), 1e-6);

    // The other one moves after a click with the right button, and one on it.
    const ml::vec3d at = At({1, 1, 0});
    // Pressed and released on the same pixel, as only this counts as a click and not as turning
    // the view.
    Tool().OnMouseRightBeginDrag(int(at.x), int(at.y), TModifierKeys::None, &View());
    EXPECT_TRUE(Tool().OnMouseRightEndDrag(int(at.x), int(at.y), TModifierKeys::None, &View()));
    Click({1, 1, 0});
    // The tool is replaced a little later, not during the click, so the new one needs time to
    // appear.
    kit::Settle(300);
    Tool().SetFreeTransformMode(TFreeTransformMode::ViewCenter);
    kit::Save(window, "alignment_handles");
    Tool().SetAlignmentMode(TAlignmentMode::FaceCenterAlignment);
    Click({1, 1, 0});
    Click({22, 1, 0.6});
    // The roles are exchanged: the plate that lay still now brings its middle to the tilted one at
    // x = 20.
    EXPECT_NEAR(still->GetTransform()->GetPosition()[0], 20, 1e-4);
}

/// A post goes onto another one, wherever its rim is clicked.
TEST_F(Two, MeetInTheirRoundEdges) {
    // A post of radius 5 and height 4 with 40 corners. Point 0 is the middle of the lid, and
    // corner i has number 1 + 2i below and 2 + 2i above.
    constexpr int corners = 40;
    std::vector<ml::vec3d> points{{0, 0, 4}};
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < corners; ++i)
        for (const double z : {0., 4.})
            points.emplace_back(5 * std::cos(2 * M_PI * i / corners), 5 * std::sin(2 * M_PI * i / corners), z);
    for (int i = 0; i < corners; ++i) {
        // Two triangles for the wall and one for the lid. For i = 0 they are (1, 3, 4), (1, 4, 2)
        // and (0, 2, 4). The remainder leads the last corner back to the first.
        const int a = 1 + 2 * i, b = 1 + 2 * ((i + 1) % corners);
        for (const auto& [p, q, r] : {std::array{a, b, b + 1}, {a, b + 1, a + 1}, {0, a + 1, b + 1}})
            triangles.push_back({p, q, r});
    }
    Place(points, triangles);
    Tool().SetAlignmentMode(TAlignmentMode::CircleAlignment);
    // The click falls 4.6 from the axis, beside the rim and not on it, and must still yield the
    // middle and the radius of the whole circle.
    Click(Moved({4.6, 0.2, 4}));
    const SurfacePlace arrow = Tool().GetArrow();
    EXPECT_LT(distance(arrow.Point, Moved({0, 0, 4})), 1e-3);
    EXPECT_NEAR(arrow.Radius, 5, 1e-3);
    const ml::vec3d at = At({0.3, 4.6, 4});
    Tool().OnMouseMove(int(at.x), int(at.y), 0, 0, TModifierKeys::None, &View());
    kit::Save(window, "alignment_circle");
    Click({0.3, 4.6, 4});
    EXPECT_LT(distance(Moved({0, 0, 4}), ml::vec3d(0, 0, 4)), 1e-3);
    // One above the lid in its own coordinates is one below the common plane at 4 after turning
    // over.
    EXPECT_NEAR(Moved({0, 0, 5}).z, 3, 1e-3) << "face to face";
}
