/*
 * Works the margin line tool as a user would, with mouse events and panel buttons in a real
 * window, and compares the lines with the margins known from the made-up jaw. The fixture sets up
 * document, view, scan and tool; its helpers turn places on the stump into pixels and measure how
 * far a line is off. Most checks then go through the undo history, which must hold one step for
 * each edit. The reading of implant files is tested without the window.
 */
#include <gtest/gtest.h>

#include <vtkSphereSource.h>

#include <QApplication>
#include <QLabel>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/tools/margins/MarkerFiles.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/Context.h"
#include "foundation/widgets/Look.h"
#include "testing/kit/screen.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// The tool on a lower jaw with two stumps, seen from above.
struct MarginLines : testing::Test {
    // The order counts: the tool's kind is registered before it is set, the scan is in the
    // document before the tool gets it, and the panel comes last because it is built from the
    // parameters of the running tool.
    MarginLines() {
        RegisterMarginTools();
        auto* const row = new QHBoxLayout(&window);
        row->setContentsMargins(0, 0, 0, 0);
        // The document takes the layout over; `views` just keeps a pointer to it for the tests.
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        row->addWidget(views->GetWidget(), 1);
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        const xPolyDataPtr mesh = ToMesh(head.Scan());
        const auto label = std::make_shared<xMeshLabel>("Scan", TCADObjectType::Model,
                                                        document.GetFirstAvailableObjectId(), mesh.get());
        label->SetColor(xColor(0.93f, 0.83f, 0.62f), false);
        document.AddVisualObject(label, false);
        kit::Show(window, {1000, 700});
        LookAt(head.Truth().margins[0].line);
        xDocument::GetInputMode()->SetTool(xMarginLinesWidget::Kind, ToolFor(label.get()));
        // Two teeth without lines. The tests rely on 35 being the chosen one from here on, and on
        // its place at index 0.
        Tool().SetLines({{.tooth = 35}, {.tooth = 37}});
        auto* const panel = new TActiveToolWidget(Tool().GetParams()[0].mParams, &window);
        panel->setFixedWidth(280);
        row->addWidget(panel);
        kit::Settle();
    }
    ~MarginLines() override {
        // The tool goes first, while the document with its scan is still there.
        xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
        document.Destroy();
    }

    xMarginLinesWidget& Tool() const {
        // The cast to a reference throws when another tool is active, so a test can't go on with
        // the wrong one.
        return dynamic_cast<xMarginLinesWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    xViewWidget& View() const { return *views->GetViewWidget(TViewMode::View3D); }
    void LookAt(const phantom::Line& line) const {
        // Aims at the mean of the line's points, straight down from 100 above. The parallel scale
        // is half the visible height, so 18 mm fit from top to bottom.
        vec3d centre;
        for (const auto& p : line) centre += vec3d(p.data()) / static_cast<double>(line.size());
        View().GetCamera()->SetFocalPoint(centre.x, centre.y, centre.z);
        View().GetCamera()->SetPosition(centre.x, centre.y, centre.z + 100);
        View().GetCamera()->SetViewUp(0, 1, 0);
        View().GetCamera()->SetParallelScale(9);
        xDocument::GetDocumentState()->SceneRepaint(false);
        kit::Settle();
    }
    /// On the first stump's margin, `beside` mm to the side.
    vec3d At(int degrees, double beside = 0) const {
        return vec3d(head.Truth().margins[0].line[degrees].data()) + vec3d(beside, 0, 0);
    }
    // Sends what a mouse would: a move without a button first, so that the tool learns what is
    // under it, then press, move and release. Places are cut to whole pixels, and what is off the
    // screen can't be hit, so LookAt must have shown the place before.
    void Drag(const vec3d& from, const vec3d& to, TModifierKeys keys = TModifierKeys::None) const {
        const vec3d a = View().WorldToDisplay(from), b = View().WorldToDisplay(to);
        const int x = static_cast<int>(a.x), y = static_cast<int>(a.y);
        Tool().OnMouseMove(x, y, x, y, keys, &View());
        Tool().OnMouseLeftBeginDrag(x, y, keys, &View());
        // Equal ends make a click: no move comes between press and release.
        if (!(from == to)) Tool().OnMouseMove(static_cast<int>(b.x), static_cast<int>(b.y), x, y, keys, &View());
        Tool().OnMouseLeftEndDrag(static_cast<int>(b.x), static_cast<int>(b.y), keys, &View());
        QApplication::processEvents();
    }
    void Click(const vec3d& at, TModifierKeys keys = TModifierKeys::None) const { Drag(at, at, keys); }
    /// The farthest that the line of the chosen tooth is from the first stump's margin.
    float Error() const {
        // Takes the nearest true point for each point of the line and keeps the largest of these
        // distances. An undefined line counts as 100, so that it can't pass for a good one.
        float worst = Tool().GetLine().IsDefined() ? 0 : 100;
        for (const vec3f& p : Tool().GetLine().points) {
            float nearest = 100;
            for (const auto& q : head.Truth().margins[0].line)
                nearest = std::min(nearest, distance(p, vec3f(q.data())));
            worst = std::max(worst, nearest);
        }
        return worst;
    }

    // Members are destroyed in reverse, so the context outlives the window and the document. The
    // margins of `head` follow the numbers given: index 0 is tooth 35, index 1 is 37.
    Context context;
    const phantom::Head head = MakePrepared({35, 37});
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
};

}  // namespace

TEST_F(MarginLines, FindTheirWayAndEachEditIsOneStep) {
    xUndoManager& history = *xDocument::GetUndoManager();
    kit::Save(window, "margin-empty");
    // The clicks are 0.2 mm off the edge, more than the 0.08 allowed below, so the line must have
    // found the edge by itself.
    for (const int degrees : {10, 130, 250}) Click(At(degrees, 0.2));
    EXPECT_EQ(Tool().GetLine().seeds.size(), 3u);
    EXPECT_LT(Error(), 0.08f);  // the truth has a point each 0.06 mm
    kit::Save(window, "margin-found");

    const xMarginLine found = Tool().GetLine();
    // 70 degrees lies between the seeds at 10 and 130, so the new seed must come in at index 1;
    // appended, it would be at 3.
    Click(At(70));  // between the first two
    ASSERT_EQ(Tool().GetLine().seeds.size(), 4u);
    EXPECT_LT(distance(Tool().GetLine().seeds[1], vec3f(At(70))), 0.2f);
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Tool().GetLine(), found);

    // The mean of four opposite points is about the middle of the stump, far from any edge to snap
    // to.
    Drag(vec3d(found.seeds[0]), (At(0) + At(90) + At(180) + At(270)) / 4);
    EXPECT_GT(Error(), 0.3f) << "a point far from the edge takes the line along";
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Tool().GetLine(), found);

    // Undone between the press and the release.
    const vec3d last = View().WorldToDisplay(vec3d(found.seeds[2]));
    const int x = static_cast<int>(last.x), y = static_cast<int>(last.y);
    // The press alone mustn't make a step: the undo after it takes back the third click and leaves
    // two seeds. The release then finds its seed gone and must do nothing, or the redo would no
    // longer lead back to the line.
    EXPECT_TRUE(Tool().OnMouseLeftBeginDrag(x, y, TModifierKeys::Control, &View()));
    EXPECT_TRUE(history.Undo());
    EXPECT_FALSE(Tool().OnMouseLeftEndDrag(x, y, TModifierKeys::Control, &View()));
    EXPECT_EQ(Tool().GetLine().seeds.size(), 2u);
    EXPECT_TRUE(history.Redo());
    EXPECT_EQ(Tool().GetLine(), found);

    // With Control a click removes the seed, and two seeds still hold the line on the edge.
    Click(vec3d(found.seeds[2]), TModifierKeys::Control);
    EXPECT_EQ(Tool().GetLine().seeds.size(), 2u);
    EXPECT_LT(Error(), 0.08f);
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Tool().GetLine(), found);
    // A second undo reaches the third click, which shows that the removal was a single step.
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Tool().GetLine().seeds.size(), 2u);
}

TEST_F(MarginLines, CanBeUndoneAfterTheToolBeganAnew) {
    // Counts its undoing in a variable of the test, so the test can see whether a step was lost or
    // ran twice.
    struct Step : xWidgetUndo {
        explicit Step(int& undone) : undone(undone) {}
        void OnUndo() override { ++undone; }
        int& undone;
    };
    int undone = 0;
    xUndo owner;
    xUndoManager& history = *xDocument::GetUndoManager();
    for (int i = 0; i < 2; ++i) history.PushPop(&owner, std::make_unique<Step>(undone), "Edit", TUndoEvent::None);
    const auto& scan = xDocument::GetInstance()->GetVisualObjects().front();
    // Sets the same kind of tool on the same scan again, while two steps of the old one are in the
    // history.
    xDocument::GetInputMode()->SetTool(xMarginLinesWidget::Kind, ToolFor(scan.get()), TToolLayer::Default, true,
                                       nullptr, true);
    while (history.Undo()) {
    }
    EXPECT_EQ(undone, 2);
    // The steps refer to `undone` and `owner`, which end with this test, so they mustn't stay in
    // the history.
    history.Reset();
}

TEST_F(MarginLines, ArePulledAndKeptByTheirOwner) {
    std::vector<std::pair<int, QString>> kept;
    // Plays an owner that keeps the lines itself. It answers each edit by setting all lines anew
    // from within the call, so the tool has its lines replaced while it finishes the edit.
    Tool().Keep = [&](const xMarginLine& line, const QString& step) {
        kept.emplace_back(line.tooth, step);
        Tool().SetLines({line, {.tooth = 37}});
        Tool().SetTooth(35);
    };
    for (const int degrees : {10, 130, 250}) Click(At(degrees));
    const auto& panel = *Tool().GetParams()[0].mParams;
    // The buttons are called by the names of their slots; a misspelt one does nothing but make the
    // next check fail.
    const auto press = [&](const char* button) {
        QMetaObject::invokeMethod(const_cast<QObject*>(&panel), button);
        kit::Settle();
    };
    // Taken after the clicks and compared at the end: while an owner keeps the lines, the tool
    // mustn't add steps of its own.
    const auto steps = xDocument::GetUndoManager()->GetCurrentUndoStack();
    press("InvokeRidgesConcave");
    EXPECT_GT(Error(), 0.5f) << "the groove inside of the edge";
    EXPECT_LT(Error(), 1.5f);
    kit::Save(window, "margin-groove");
    press("InvokeRidgesConvex");
    EXPECT_LT(Error(), 0.08f);
    press("InvokeEditMarginLine");
    const xMarginLine found = Tool().GetLine();
    const vec3d middle = (At(0) + At(90) + At(180) + At(270)) / 4;
    // Pulls the line itself a fifth of the way to the middle. In this mode the seeds stay as they
    // were and just the points move, which the next checks tell apart.
    Drag(At(70), At(70) + (middle - At(70)) * 0.2);
    EXPECT_EQ(Tool().GetLine().seeds, found.seeds);
    EXPECT_GT(Error(), 0.3f);
    EXPECT_LT(Error(), 1.5f);
    const std::vector<vec3f> once = Tool().GetLine().points;
    Drag(At(180), At(180) + (middle - At(180)) * 0.1);
    EXPECT_NE(Tool().GetLine().points, once) << "the second pull after the owner's answer";
    press("InvokeSectionEdit");
    Click(At(270));
    // The panel has several labels; the section's picture is known by its height of 172 pixels and
    // by being visible. Another height in the panel needs the same change here.
    QLabel* picture = nullptr;
    for (QLabel* const label : window.findChildren<QLabel*>())
        if (label->isVisible() && label->height() == 172) picture = label;
    ASSERT_TRUE(picture);
    kit::Save(window, "margin-pulled");
    // The line has been pulled since, so the point to grab is looked up as the one nearest to 270
    // degrees instead of being taken from the true margin.
    std::vector<vec3f> uncut = Tool().GetLine().points;
    const vec3f held =
        *std::ranges::min_element(uncut, {}, [&](const vec3f& p) { return distance(vec3d(p), At(270)); });
    Drag(vec3d(held), vec3d(held) + (middle - vec3d(held)) * 0.15);
    kit::Save(window, "margin-section-space");
    EXPECT_NE(Tool().GetLine().points, uncut) << "dragged in space";
    EXPECT_EQ(kept.back().second, "Selection Curve");
    // The two drags of the section are checked and taken out at once, so that the count further
    // down doesn't include them.
    kept.pop_back();
    uncut = Tool().GetLine().points;
    kit::Drag(*picture, picture->rect().center(), picture->rect().center() + QPoint(30, 10));
    kit::Settle();
    kit::Save(window, "margin-section");
    EXPECT_NE(Tool().GetLine().points, uncut) << "dragged in the section";
    EXPECT_EQ(kept.back().second, "Selection Curve");
    kept.pop_back();
    // The second press leaves the section mode before the line is deleted.
    press("InvokeSectionEdit");
    press("InvokeDelete");
    EXPECT_FALSE(Tool().GetLine().IsDefined());
    Tool().SetLines({found, {.tooth = 37}});
    EXPECT_EQ(Tool().GetLine(), found);
    Tool().SetTooth(37);
    EXPECT_TRUE(Tool().GetLine().seeds.empty());
    int chosen = 0;
    Tool().ToothChosen = [&](int tooth) { chosen = tooth; };
    Click(At(180));  // on the other line, which chooses it
    EXPECT_EQ(chosen, 35);
    EXPECT_EQ(Tool().GetLine(), found);
    // Three clicks, two searches for ridges, two pulls and the deletion. The first pull is
    // therefore at index 5.
    ASSERT_EQ(kept.size(), 8u);
    EXPECT_EQ(kept[5], std::pair(35, QString("Correct Margin Line")));
    EXPECT_EQ(xDocument::GetUndoManager()->GetCurrentUndoStack(), steps) << "two histories of one edit";

    // One seed and no points: a line that was begun but not closed, about which the panel must say
    // so.
    xMarginLine open{.tooth = 37};
    open.seeds = {vec3f(At(0))};
    Tool().SetLines({found, open});
    Tool().SetTooth(37);
    // The hint is expected as the last entry of the panel; the cast throws if something else
    // stands there.
    const QString hint = dynamic_cast<const xLabelParam&>(*Tool().GetPanel().last().mParams).Param.Text;
    EXPECT_TRUE(hint.contains("isn't closed")) << hint.toStdString();
}

TEST_F(MarginLines, LieOnTheScanWhereItIsNow) {
    xVisualObject& scan = *document.GetVisualObjects().front();
    vtkNew<vtkMatrix4x4> up;
    // Row 2, column 3 holds the move along z, so the scan is lifted by 3 while its mesh keeps its
    // points.
    up->SetElement(2, 3, 3);
    scan.SetMatrix(up);
    kit::Settle();
    for (const int degrees : {10, 130, 250}) Click(At(degrees) + vec3d(0, 0, 3));
    ASSERT_TRUE(Tool().GetLine().IsDefined());
    // The line must lie on the lifted margin. Points in the mesh's own coordinates would be about
    // 3 off and fail.
    for (const vec3f& p : Tool().GetLine().points) {
        float nearest = 100;
        for (const auto& q : head.Truth().margins[0].line)
            nearest = std::min(nearest, distance(p, vec3f(q.data()) + vec3f(0, 0, 3)));
        ASSERT_LT(nearest, 0.08f);
    }
}

TEST(StoredMarkers, LieWhereTheirFilesTell) {
    // A quarter turn about z with a move. Since it isn't symmetric, reading rows as columns gives
    // another pose and is noticed.
    const teeth::ToothPose place{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {10, -20, 5}};
    // The names count upwards either way; by columns just the values are swapped. The element at i
    // = 12 then takes rows[3], the 10 of the origin, so the origin stands in the last four.
    const auto matrix = [&](const QString& name, bool columns) {
        const auto rows = place.Matrix();
        QString text = "<" + name + ">";
        for (int i = 0; i < 16; ++i)
            text += QString("<_%1%2>%3</_%1%2>").arg(i / 4).arg(i % 4).arg(rows[columns ? i % 4 * 4 + i / 4 : i]);
        return text + "</" + name + ">";
    };
    const QString tooth = "<R><Tooth><Number>36</Number><FilenameImplantGeometry>base.stl</FilenameImplantGeometry>";
    struct File {
        QString name, text;
        bool isRead;
    };
    // Three sound files and three damaged ones: no matrix at all, a value that is no number, and
    // axes of length 2, made by turning each 1 into 2. The last file has no tooth number inside
    // and gives 36 by its name.
    for (const File& file : std::vector<File>{
             {"a.constructioninfo", tooth + matrix("MatrixImplantGeometry", true) + "</Tooth></R>", true},
             {"a.scaninfo", tooth + matrix("MatrixImplantGeometry", true) + "</Tooth></R>", true},
             {"a.scaninfo", tooth + "</Tooth></R>", false},
             {"a.scaninfo", tooth + matrix("MatrixImplantGeometry", true).replace(">10<", ">?<") + "</Tooth></R>",
              false},
             {"a.scaninfo", tooth + matrix("MatrixImplantGeometry", true).replace(">1<", ">2<") + "</Tooth></R>",
              false},
             {"jaw_36.implantposition",
              "<ImplantPosition><Library>L</Library>" + matrix("TransformationMatrix", false) + "</ImplantPosition>",
              true}}) {
        SCOPED_TRACE(file.text.toStdString());
        // A new folder for each case, as a file left from the one before could be read in its
        // place.
        QTemporaryDir folder;
        QFile stored(folder.filePath(file.name));
        ASSERT_TRUE(stored.open(QIODevice::WriteOnly));
        stored.write(file.text.toUtf8());
        stored.close();
        const auto markers = ReadMarkerFiles(folder.path());
        ASSERT_EQ(markers.has_value(), file.isRead);
        if (!markers) continue;
        EXPECT_EQ(markers->front().tooth, 36);
        EXPECT_EQ(markers->front().place, place);
    }
}

TEST_F(MarginLines, ArentDrawnOverToTheNextStump) {
    for (const int degrees : {10, 130, 250}) Click(At(degrees, 0.2));
    const xMarginLine found = Tool().GetLine();
    int chosen = 0;
    Tool().ToothChosen = [&](int tooth) { chosen = tooth; };
    // The second stump must be in view before it can be clicked.
    LookAt(head.Truth().margins[1].line);
    // One click on the other margin must leave the finished line alone, choose tooth 37 and become
    // the first seed there.
    Click(vec3d(head.Truth().margins[1].line[10].data()));
    EXPECT_EQ(Tool().GetLines()[0], found);
    EXPECT_EQ(Tool().GetLine().tooth, 37);
    EXPECT_EQ(Tool().GetLine().seeds.size(), 1u);
    EXPECT_EQ(chosen, 37);
    Tool().ToothChosen = {};
}

TEST_F(MarginLines, AreTakenFromACrownThatStandsOnTheScan) {
    // A tooth between the stumps that isn't of the type Crown. It mustn't disturb the lines, which
    // are expected from the two balls alone.
    const auto implant = std::make_shared<xMeshLabel>(
        "Implant", TCADObjectType::Generic, document.GetFirstAvailableObjectId(), ToMesh(head.Tooth(36)).get());
    document.AddVisualObject(implant, false);
    std::vector<vec3d> middles;
    for (const auto& margin : head.Truth().margins) {
        vec3d& middle = middles.emplace_back();
        for (const auto& p : margin.line) middle += vec3d(p.data()) / static_cast<double>(margin.line.size());
    }
    for (const vec3d& middle : {middles[1], middles[0]}) {  // in the document they stand in any order
        vtkNew<vtkSphereSource> ball;
        // A ball around a point 3 above the margin's middle stands in for a crown: its radius of 6
        // makes it cut through the scan around the stump.
        ball->SetCenter(middle.x, middle.y, middle.z + 3);
        ball->SetRadius(6);
        // Steps of 6 degrees leave the flat faces up to about 0.01 inside the true ball, well
        // within the 0.05 allowed below.
        ball->SetThetaResolution(60);
        ball->SetPhiResolution(60);
        ball->Update();
        const xPolyDataPtr crown = MakePolyData();
        crown->DeepCopy(ball->GetOutput());
        const auto label = std::make_shared<xMeshLabel>("Crown", TCADObjectType::Crown,
                                                        document.GetFirstAvailableObjectId(), crown.get());
        document.AddVisualObject(label, false);
    }
    QMetaObject::invokeMethod(const_cast<QObject*>(&*Tool().GetParams()[0].mParams), "InvokeNextIntersection");
    kit::Settle();
    for (std::size_t i = 0; i < 2; ++i) {
        // The ball of tooth 37 was added first, yet index 0 must have the line around the ball of
        // 35. Each point is tested by its distance from that ball's centre.
        const xMarginLine& line = Tool().GetLines()[i];
        ASSERT_TRUE(line.IsDefined()) << line.tooth;
        for (const vec3f& p : line.points) ASSERT_NEAR(distance(vec3d(p), middles[i] + vec3d(0, 0, 3)), 6, 0.05);
    }
    EXPECT_EQ(Tool().GetLine().tooth, 35) << "the chosen tooth stays";
    // One undo for each line, although a single press made both.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_FALSE(Tool().GetLines()[0].IsDefined() || Tool().GetLines()[1].IsDefined());
}

TEST_F(MarginLines, AreImportedFromBesideTheScan) {
    // A line for tooth 37 as another design might know it. The same points are offered for 36 as
    // well, a tooth that the tool doesn't have.
    xMarginLine known{.tooth = 37};
    for (const auto& p : head.Truth().margins[1].line) known.points.emplace_back(p.data());
    Tool().FindOthers = [&] { return std::vector{known, xMarginLine{.tooth = 36, .points = known.points}}; };
    QMetaObject::invokeMethod(const_cast<QObject*>(&*Tool().GetParams()[0].mParams), "InvokeImport");
    kit::Settle();
    EXPECT_EQ(Tool().GetLine().tooth, 35) << "the chosen tooth stays";
    EXPECT_EQ(Tool().GetLines()[1], known) << "from another design";
    // From here on the lines must come from the folder.
    Tool().FindOthers = {};

    QTemporaryDir folder;
    const auto write = [&](const QString& name, const QByteArray& text) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
    };
    // The same margin in three notations: lines with Windows ends, one flat list of numbers, and
    // XML vectors.
    QByteArray lines, numbers, vectors;
    for (const auto& p : head.Truth().margins[0].line) {
        const QByteArray x = QByteArray::number(p[0]), y = QByteArray::number(p[1]), z = QByteArray::number(p[2]);
        lines += x + " " + y + " " + z + "\r\n";
        numbers += (numbers.isEmpty() ? "" : ",") + x + "," + y + "," + z;
        vectors += "<Vec3><x>" + x + "</x><y>" + y + "</y><z>" + z + "</z></Vec3>";
    }
    // The number 20 stands for tooth 35, as 55 - 20. The path in the order leads out of the
    // folder, but just its file name counts, so the file beside it is read.
    const QByteArray order = "<R><ExportedObjects><Object ObjectType='Line' SubType='Margin' AdaId='20' ";
    // Each kind has its own oddity: a tooth without a margin, the suffix in capitals, or a first
    // line with a single number, which must not be taken for a point.
    const std::vector<std::pair<QString, QByteArray>> kinds{
        {"lower.qvmargin", "[{\"toothNumber\":35,\"margin\":[" + numbers + "]},{\"toothNumber\":36}]"},
        {"jaw.scaninfo", "<Scan><ScanTooth><Number>35</Number><Margin>" + vectors + "</Margin></ScanTooth></Scan>"},
        {"itero_export_1_v2.xml", order + "FileName='../35.txt'/></ExportedObjects></R>"},
        {"Lower_35.XYZ", "360\n" + lines}};
    // Needed by the order, but no margin file by its own suffix, so the import still fails.
    write("35.txt", lines);
    EXPECT_FALSE(Tool().Import(folder.path())) << "no margin lines yet";
    for (const auto& [name, text] : kinds) {
        SCOPED_TRACE(name.toStdString());
        write(name, text);
        const Status done = Tool().Import(folder.path());
        ASSERT_TRUE(done) << done.error().text;
        EXPECT_LT(Error(), 0.05f);
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_FALSE(Tool().GetLine().IsDefined());
        // Removed before the next kind is written, because the reader stops at the first kind that
        // gives lines and would never reach the later ones.
        QFile::remove(folder.filePath(name));
    }
    // The scan was turned since it was read from its file.
    vtkNew<vtkTransform> away;
    away->Translate(30, -20, 5);
    away->RotateWXYZ(50, 1, 2, 3);
    // Writes a point as it was before the scan was moved. Four decimals round by at most 0.00005,
    // far below the 0.02 that the comparison of the meshes allows.
    const auto text = [&](const vec3f& p, const char* end) {
        vec3d q(p);
        away->TransformPoint(q.data(), q.data());
        return QByteArray::number(q.x, 'f', 4) + " " + QByteArray::number(q.y, 'f', 4) + " " +
               QByteArray::number(q.z, 'f', 4) + end;
    };
    // Made the same way as the scan in the document, so its points have the same order; they are
    // paired by index when the move is sought.
    const xPolyDataPtr scan = ToMesh(head.Scan());
    QByteArray moved, file;
    for (const auto& p : head.Truth().margins[0].line) moved += text(vec3f(p.data()), "\n");
    for (const vec3f& p : scan->Points()) file += "v " + text(p, "\n");
    for (const auto& t : scan->Triangles())
        file += "f " + QByteArray::number(t[0] + 1) + " " + QByteArray::number(t[1] + 1) + " " +
                QByteArray::number(t[2] + 1) + "\n";
    write("35.xyz", moved);
    EXPECT_FALSE(Tool().Import(folder.path())) << "where the scan was";
    // With the mesh beside it the move can be found, and the same points that were refused before
    // now land on the margin.
    write("lower.obj", file);
    const Status followed = Tool().Import(folder.path());
    ASSERT_TRUE(followed) << followed.error().text;
    EXPECT_LT(Error(), 0.05f);
    EXPECT_TRUE(Tool().GetLine().imported);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    QFile::remove(folder.filePath("35.xyz"));

    // Sound points with a damaged one at the end: the whole line must go, not just that point.
    write("jaw.scaninfo", "<Scan><ScanTooth><Number>35</Number><Margin>" + vectors +
                              "<Vec3><x>1</x><y>?</y><z>1</z></Vec3></Margin></ScanTooth></Scan>");
    EXPECT_FALSE(Tool().Import(folder.path())) << "a damaged point";
    EXPECT_FALSE(Tool().GetLine().IsDefined());
    // The damaged file is still there but yields nothing, so this one is read. Three finite points
    // for tooth 35 are enough for the reader; the refusal must come from their distance to the
    // scan.
    write("35.xyz", "0 0 0\n1 0 0\n0 1 0\n");
    EXPECT_FALSE(Tool().Import(folder.path())) << "far from the scan";
    EXPECT_FALSE(Tool().GetLine().IsDefined());
}
