/*
 * The tests drive the report editor from capturing a view's picture to the printed page, with
 * stored templates and the printer list beside it. Pictures are TListItem objects that go into a
 * report's image list, get a cell on a page and are then dragged, drawn on or printed. Lengths on
 * a page are tenths of a millimetre, while a picture has pixels and its own PixelSize in
 * millimetres, so many expected numbers come from converting one into the other. Where a dialog is
 * expected, its handler is set up before the call that opens it.
 */
#include <QAbstractButton>
#include <QDialog>
#include <QProcess>
#include <QToolButton>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/reporteditor/DicomPrint.h"
#include "VexelView/reporteditor/PictureAge.h"
#include "VexelView/reporteditor/ReportCapture.h"
#include "VexelView/reporteditor/ReportPrinting.h"
#include "VexelView/reporteditor/TCustomReportsWizard.h"
#include "VexelView/reporteditor/TTemplateEditor.h"
#include "VexelView/reporteditor/TemplateStore.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

// An evenly grey picture of 300 x 200 pixels at 0.2 mm, so 60 x 40 mm of the patient or 600 x 400
// units of a page. Focus is the middle of the picture, in pixels.
TListItem Plain(const char* type) {
    TListItem item;
    item.Picture = QImage(300, 200, QImage::Format_Grayscale8);
    item.Picture.fill(90);
    item.PixelSize = 0.2;
    item.ImageType = type;
    item.Focus = {150, 100};
    return item;
}

// Leads from page units to the canvas's pixels at its present scale. Rounding to whole pixels
// moves a place slightly, so positions reached by dragging are compared with a tolerance.
QPoint At(const PageCanvas& canvas, const QPointF& place) {
    return (place * canvas.Scale()).toPoint();
}

}  // namespace

TEST(ReportEditor, TakesPicturesWhereTheViewsAre) {
    const Program program;
    RegisterCustomReports();
    OpenWindow window;
    AddCurve(*window);
    const phantom::Truth truth = phantom::Head().Truth();
    const auto point = [&](const phantom::Point& mm) {
        return window->Volume()->Convertmm_3D({{mm[0], mm[1], mm[2]}});
    };
    // The point halfway along the list that describes the right canal's centre line, converted
    // from the phantom's millimetres to the volume's coordinates.
    const VolumePoint canal = point(truth.rightCanal.centre[truth.rightCanal.centre.size() / 2]);
    for (const TImageType type : {TImageType::Axial, TImageType::Sagittal}) {
        xViewWidgetBase* const view = window->LayoutManager->FindImageWidget(type);
        // A type without a widget in the present layout is passed over, so the loop checks just
        // those that exist.
        if (!view) continue;
        view->SetWidgetOrigin(canal);
        const auto taken = capture::View(*window, *view);
        ASSERT_TRUE(taken);
        EXPECT_DOUBLE_EQ(taken->PixelSize, window->Volume()->GetDataSpacing());
        // Every place of the volume is where its picture shows it.
        const double low = taken->WindowLevel - taken->WindowWidth / 2;
        // The sum of the differences between the grey that the picture shows and the one that the
        // volume's raw value should give under the captured window.
        double difference = 0;
        // The samples run aslant through the plane: 21 steps along the tangent, with half as much
        // along the view's up direction. A picture that was mirrored or had its axes swapped would
        // show other places there.
        for (int step = -40; step <= 40; step += 4) {
            const VolumePoint place = canal + view->GetWidgetTangent() * step + view->GetWidgetViewUp() * (step / 2);
            const QPointF pixel = taken->Plane.Convert3D_2D(place);
            const double value = window->Volume()->GetRawIntensityValue(place).value();
            // The window maps its low edge to 0 and its high edge to 255, and what lies beyond is
            // cut off. A value equal to WindowLevel gives 0.5 * 255 = 127.5.
            const double grey = std::clamp((value - low) / taken->WindowWidth * 255, 0., 255.);
            difference += std::abs(qGray(taken->Picture.pixel(int(pixel.x()), int(pixel.y()))) - grey);
        }
        // 21 is the number of samples, so the mean difference must stay below 6 of 255 grey
        // levels. Single pixels may differ more where the intensity changes quickly.
        EXPECT_LT(difference / 21, 6) << int(type);
    }
    const auto scout = capture::Scout(*window, TImageType::Coronal);
    EXPECT_EQ(scout.LeftLabel + scout.RightLabel + scout.TopLabel, "RLS");

    // The letters on paper tell which way of the patient leads there.
    const auto expectTrueSides = [](const TListItem& item, const char* picture) {
        // X leads to the right across the picture and Y downwards, so the left and top letters are
        // held against the negated vectors.
        const VolumeVector &x = item.Plane.X, &y = item.Plane.Y;
        for (const auto& [letter, way] :
             {std::pair(item.RightLabel, x), {item.LeftLabel, -x}, {item.BottomLabel, y}, {item.TopLabel, -y}}) {
            // The letters stand in pairs, one pair for each axis, with the negative direction
            // first. S has index 5: axis 5 / 2 = 2, and odd means positive. R has index 0: axis 0,
            // negative.
            const int which = QStringLiteral("RLAPIS").indexOf(letter);
            // This has to come before the index is used, as an empty letter would be found at 0
            // and pass for R. A failure leaves just the lambda, and the test goes on with the next
            // picture.
            ASSERT_EQ(letter.size(), 1) << picture;
            // The direction's component along the letter's axis must exceed 0.8, which allows a
            // tilt of up to about 37 degrees.
            EXPECT_GT((which % 2 ? 1 : -1) * views::Unit(way).v[which / 2], 0.8) << picture << letter.toStdString();
        }
    };
    // The loop below dereferences the axial, coronal and sagittal widgets without asking whether
    // they exist, so the layout has to hold all three.
    window->LayoutManager->SetDesktopView(_MPR_VIEW);
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal}) {
        xViewWidgetBase& view = *window->LayoutManager->FindImageWidget(type);
        expectTrueSides(capture::Scout(*window, type), "scout");
        expectTrueSides(capture::View(*window, view).value(), "view");
        for (const TListItem& slice : capture::Slices(*window, view, 40, 1, [] {})) expectTrueSides(slice, "slice");
    }
    expectTrueSides(capture::CurveSlice(*window, *FindCurrentCPR(*window->Item3DCollection)), "curve");

    // The cheek lies outside the arch.
    const TCPRCurve& curve = *FindCurrentCPR(*window->Item3DCollection);
    const auto sections = capture::Sections(*window, curve, 5, curve.GetCurveLength().mm - 5, 15, 40, [] {});
    ASSERT_GE(sections.size(), 5u);
    // The mean of the sections' origins. An arch is curved, so this point lies inside it, and the
    // way from there to a section leads outwards, to the cheek.
    VolumeVector middle{};
    for (const TListItem& section : sections)
        middle = middle + (section.Plane.Origin - VolumePoint{}) * (1. / sections.size());
    for (const TListItem& section : sections) {
        const VolumeVector out = section.Plane.Origin - VolumePoint{} - middle;
        // If the section's X points outwards, its right side is the cheek's and must carry the B,
        // otherwise its left side.
        const bool right = views::Dot(section.Plane.X, out) > 0;
        EXPECT_EQ((right ? section.RightLabel : section.LeftLabel).toStdString(), "B") << *section.DistanceFromStart;
    }

    // Beside the views the report takes what it is given, and the project keeps it.
    auto* const page = dynamic_cast<TCustomReportsWizard*>(window->MainTabWidget->getWizard(_WIZARD_CUSTOM_REPORTS));
    ASSERT_TRUE(page);
    page->ExportToXML(*window->LayoutManager->FindPresenterWindow(TImageType::View3D, true));
    xVarororAzerudiDocument project;
    page->SaveReport(project);
    // Loading an empty document clears the page. The save after it proves this by leaving no first
    // image, and so the same document can show later that loading the project brought the image
    // back.
    page->LoadReport({});
    xVarororAzerudiDocument empty;
    page->SaveReport(empty);
    EXPECT_FALSE(empty.TagExists("CUSTOM_REPORT::IMAGES::IMAGE_0"));
    page->LoadReport(project);
    page->SaveReport(empty);
    EXPECT_TRUE(empty.TagExists("CUSTOM_REPORT::IMAGES::IMAGE_0"));

    // A project can't name a file outside the templates' folder.
    project.SetData("CUSTOM_REPORT::TEMPLATE_NAME", "../options.ini");
    page->LoadReport(project);
    // A new document, because the planted name would still stand in the old one if saving wrote
    // nothing over it.
    xVarororAzerudiDocument again;
    page->SaveReport(again);
    QString name;
    again.GetData("CUSTOM_REPORT::TEMPLATE_NAME", name);
    EXPECT_EQ(name, "");
}

TEST(ReportEditor, PicturesFollowThePlanOrSayThatTheyDont) {
    const Program program;
    OpenWindow window;
    auto& plan = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    TImplantInfo info;
    info.name = "36", info.diameter = 4, info.length = 10;
    TImplant* const implant = plan.AddImplant(info);
    const std::array<double, 3> extent = window->Volume()->Get3DDims();
    const VolumePoint middle{{extent[0] / 2, extent[1] / 2, extent[2] / 2}};
    // The implant stands upright in the middle of the volume, so an axial slice through its origin
    // cuts it and has an outline to follow.
    implant->CreateImplantAt3DPoint(middle, {{0, 0, 1}});

    xViewWidgetBase* const axial = window->LayoutManager->FindImageWidget(TImageType::Axial);
    ASSERT_TRUE(axial);
    axial->SetWidgetOrigin(implant->GetOrigin());
    TImageList images;
    // The first picture was captured from a view and can have its outline drawn anew. The second
    // has no scale and can just be marked as outdated. Both references are used after further
    // images may have been added, so the list must not move its items.
    TListItem &slice = images.AddImage(*capture::View(*window, *axial)), &space = images.AddImage(Plain("3D"));
    space.PixelSize = 0;
    // Both pictures note the plan as it is now. Follow compares against this note, and as nothing
    // has changed yet it has to return false below.
    for (TListItem* const picture : {&slice, &space}) picture->Plan = pictureage::Describe(*window);
    // Reads the first line anew at every call, since following the plan may replace the objects.
    // Without any object it gives a null line of length 0, which the next check catches.
    const auto outline = [&] { return slice.Objects.empty() ? QLineF() : slice.Objects.front().Lines.value(0); };
    ASSERT_GT(outline().length(), 0);
    EXPECT_FALSE(pictureage::Follow(*window, images));

    const QLineF before = outline();
    implant->Move({{5, 0, 0}});
    EXPECT_TRUE(pictureage::Follow(*window, images));
    // The move is along one axis, so the outline's start shifts by |5| + |0| = 5.
    EXPECT_NEAR((outline().p1() - before.p1()).manhattanLength(), 5, 0.01);
    EXPECT_EQ(slice.Outdated, "");
    EXPECT_TRUE(space.Outdated.contains("36")) << space.Outdated.toStdString();
    // Moving the implant back makes the plan equal to the note again, and the mark has to vanish:
    // what counts is the state, not that something was edited.
    implant->Move({{-5, 0, 0}});
    EXPECT_TRUE(pictureage::Follow(*window, images));
    EXPECT_EQ(space.Outdated, "");

    // The implant's outline can be drawn anew, but the grey values belong to the volume as it was,
    // so now the slice is marked too.
    window->Volume()->FlipZ();
    EXPECT_TRUE(pictureage::Follow(*window, images));
    EXPECT_TRUE(slice.Outdated.contains("CT")) << "its place shows something else now";
}

TEST(ReportEditor, ArrangesPagesByMouse) {
    const Program program;
    TTemplateEditor editor(nullptr);
    kit::Show(editor, {1000, 700});
    Report& report = editor.Content();
    PageCanvas& canvas = editor.Canvas();
    canvas.Drop(At(canvas, {1000, 1000}), {&report.Images.AddImage(Plain("AXIAL"))});
    ASSERT_EQ(report.Cells().size(), 1u);
    // The cell is held by reference and shows each change that a drag makes, while the rectangle
    // below is a copy of where it began.
    const ImageCell& cell = *report.Cells()[0];
    const QRectF first = cell.Rect;
    EXPECT_EQ(first.size(), QSizeF(600, 400));  // the patient's own size

    // Dragging from the middle moves the cell. The place may differ by 30 units, or 3 mm, but the
    // size must stay exactly the same.
    kit::Drag(canvas, At(canvas, first.center()), At(canvas, first.center() + QPointF(200, 300)));
    EXPECT_NEAR(cell.Rect.left(), first.left() + 200, 30);
    EXPECT_EQ(cell.Rect.size(), first.size());
    // Dragging the corner resizes the cell: 600 + 200 = 800 wide.
    kit::Drag(canvas, At(canvas, cell.Rect.bottomRight()), At(canvas, cell.Rect.bottomRight() + QPointF(200, 100)));
    EXPECT_NEAR(cell.Rect.width(), 800, 30);
    // The right edge is pulled far beyond the paper and has to stop at 2100 units, the 210 mm of
    // an upright A4 page.
    kit::Drag(canvas, At(canvas, {cell.Rect.right(), cell.Rect.center().y()}), At(canvas, {9000, 1000}));
    EXPECT_EQ(cell.Rect.right(), 2100);  // the paper ends there

    // A distance of 40 mm is 40 mm.
    canvas.SetTool(_DISTANCE_OBJECT);
    const QPointF from = cell.Rect.center() - QPointF(200, 60);
    kit::Drag(canvas, At(canvas, from), At(canvas, from + QPointF(400, 0)));
    ASSERT_EQ(cell.Image->Objects.size(), 1u);
    // The line spans 400 page units, which is 40 mm or 200 pixels of 0.2 mm. The text's part
    // before the first space is the number.
    EXPECT_NEAR(cell.Image->Objects[0].GetText(0.2).section(' ', 0, 0).toDouble(), 40, 0.6);

    // One click begins an angle without completing it, and changing the tool drops it. The
    // distance begun after that is dropped by showing a page. The one finished distance remains.
    canvas.SetTool(_ANGLE_OBJECT);
    kit::Click(canvas, At(canvas, from));
    canvas.SetTool(_BASE_OBJECT);
    canvas.SetTool(_DISTANCE_OBJECT);
    kit::Click(canvas, At(canvas, from));
    canvas.ShowPage(0);
    EXPECT_EQ(cell.Image->Objects.size(), 1u);  // they were given up

    // Sections that have no room get a page.
    std::vector<TListItem*> stack;
    // The sections share one stack number, which makes them belong together. Their addresses are
    // collected while more are added, so here too the list must keep its items in place.
    const int number = report.Images.NewStack();
    for (int i = 0; i < 40; ++i) {
        TListItem section = Plain("CROSS_SECTION");
        section.Stack = number;
        stack.push_back(&report.Images.AddImage(std::move(section)));
    }
    // Dropping the stack opens this dialog from within the call and would wait for an answer, so
    // the click on OK has to be arranged first.
    kit::WhenOpen("showWarningDialog",
                  [](QDialog& dialog) { dialog.findChild<QAbstractButton*>("okButton")->click(); });
    // Forty pictures of 60 x 40 mm cover 96,000 square millimetres and an A4 page has 62,370, so
    // in their own size they can't fit on one.
    canvas.Drop(At(canvas, {500, 2000}), stack);
    EXPECT_GT(report.Pages.size(), 1u);
    for (const TListItem* const section : stack) EXPECT_TRUE(report.IsShown(*section));
    kit::Save(editor, "report-editor");
}

TEST(ReportEditor, PrintsInTrueSize) {
    const Program program;
    Report report;
    report.PageSize = {2970, 2100};
    TListItem item = Plain("AXIAL");  // two marks, 50 mm apart
    item.Picture.fill(0);
    // The marks are single bright columns on black, 270 - 20 = 250 pixels apart, and 250 * 0.2 mm
    // = 50 mm. The format has one byte for each pixel, so the index into a line is the column.
    for (int y = 0; y < 200; ++y) item.Picture.scanLine(y)[20] = item.Picture.scanLine(y)[270] = 255;
    report.PlaceImage(0, report.Images.AddImage(std::move(item)), {1500, 1000});
    const QString path = "screens/custom-report.pdf";
    ASSERT_TRUE(SaveReportPdf(report, path));
    EXPECT_FALSE(SaveReportPdf(report, "/nowhere/report.pdf"));
    // Renders the PDF at 300 dpi into one PNG without a page number in its name. The tool has to
    // be installed, otherwise the picture is missing and the check for a null image below fails.
    QProcess::execute("pdftoppm", {"-r", "300", "-png", "-singlefile", path, "screens/custom-report"});
    const auto files = PrintPagesToFiles(report, "screens/custom-report-page.png");
    ASSERT_TRUE(files);
    for (const QString& picture : {QString("screens/custom-report.png"), files->front()}) {
        const QImage page(picture);
        ASSERT_FALSE(page.isNull()) << picture.toStdString();
        // 297 mm / 25.4 * 300 is about 3508 pixels.
        EXPECT_NEAR(page.width(), 297 / 25.4 * 300, 3);
        // The picture was placed at (1500, 1000), so its middle is 150 mm from the left and 100 mm
        // from the top, here in pixels.
        const int middle = qRound(150 / 25.4 * 300), y = qRound(100 / 25.4 * 300);
        // The centre of a bright mark in millimetres, as the mean of x weighted by grey. This is
        // finer than a pixel, which the tolerance of 0.1 mm needs. If the row is black, 0 / 0
        // gives NaN and the comparison fails.
        const auto mark = [&](int from, int to) {
            double sum = 0, weight = 0;
            for (int x = from; x < to; ++x) {
                const int grey = qGray(page.pixel(x, y));
                sum += double(grey) * x, weight += grey;
            }
            return sum / weight / 300 * 25.4;
        };
        // The picture reaches 30 mm to either side of its middle. 29 mm takes in both marks, at
        // -26 and +24 mm, but keeps out the white paper, which would pull the weighted mean away.
        const int half = qRound(29 / 25.4 * 300);
        EXPECT_NEAR(mark(middle, middle + half) - mark(middle - half, middle), 50, 0.1) << picture.toStdString();
    }
}

TEST(ReportEditor, KeepsTemplates) {
    const Program program;
    const QStringList offered = templatestore::Names();
    ASSERT_EQ(offered.size(), 1);
    Report report;
    ASSERT_TRUE(templatestore::Load(report, offered[0]));
    EXPECT_FALSE(report.Cells().empty());
    // An empty name, a way out of the folder, a subfolder and a hidden file are refused. The list
    // of names further down would show any of them that had been stored.
    for (const char* const bad : {"", "../options.ini", "a/b", ".hidden"})
        EXPECT_FALSE(templatestore::Save(report, bad));
    ASSERT_TRUE(templatestore::Save(report, "Prothetik für Łódź"));
    ASSERT_TRUE(templatestore::Copy("Prothetik für Łódź", "Second"));
    // The template offered at the start is no longer listed once others have been saved.
    EXPECT_EQ(templatestore::Names(), QStringList({"Prothetik für Łódź", "Second"}));
    ASSERT_TRUE(templatestore::Delete("Second"));
    Report opened;
    ASSERT_TRUE(templatestore::Load(opened, "Prothetik für Łódź"));
    EXPECT_EQ(opened.Cells().size(), report.Cells().size());
    EXPECT_FALSE(templatestore::Load(opened, "Second"));
}

TEST(ReportEditor, GivesUpNoChangedTemplateUnasked) {
    const Program program;
    TTemplateEditor editor(nullptr);
    // Nothing has been changed yet, so no question is expected and no handler is set up. The item
    // added next makes the template a changed one.
    editor.newTemplateBtnPressed();
    editor.AddItem(PageItemType::Image);
    const auto close = [](QDialog& dialog) { dialog.reject(); };
    // The user's refusal is arranged anew for each of the two questions. After both, the cell must
    // still be there.
    kit::WhenOpen("TConfirmDialog", close);
    EXPECT_FALSE(editor.availTemplatesChanged(templatestore::Names()[0]));
    kit::WhenOpen("TConfirmDialog", close);
    editor.newTemplateBtnPressed();
    EXPECT_EQ(editor.Content().Cells().size(), 1u);
}

TEST(ReportEditor, KnowsTheClinicsPrinters) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("printers.ini"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // Three numbered printers: the first finds its address through the entity's number, the second
    // is marked as deleted, and the third names no entity.
    file.write(
        "[dicomPrinters]\ncount=3\n[dicomPrinter1]\nname=Lab\nfilmSize=8INX10IN\nidApplicationEntity=7\n"
        "[dicomPrinter2]\nname=Old\ndeleted=true\n[dicomPrinter3]\nname=Desk\n"
        "[applicationEntity7]\nTitle=LAB\nHostname=10.0.0.7\nPort=11112\n");
    // Closing writes out what is still buffered, before the file is read by its name.
    file.close();
    const auto printers = dicomprint::ReadDICOMPrintConfig(file.fileName());
    ASSERT_EQ(printers.size(), 2u);
    // Four fields are checked as one string: name, film size, and the title and port that come
    // from the entity's section.
    EXPECT_EQ(printers[0].Name + printers[0].FilmSize + printers[0].PrinterAET + printers[0].TcpPortNumber,
              "Lab8INX10INLAB11112");
    // Without an entity the port falls back to 104, the usual one for DICOM.
    EXPECT_EQ(printers[1].TcpPortNumber, "104");
    const QString job = folder.filePath("job.xml");
    ASSERT_TRUE(dicomprint::CreateDICOMPrintXml(job, "/a/<b>.png", printers[0], true, 2));
    QFile written(job);
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    const QByteArray text = written.readAll();
    // The file name's angle brackets must be escaped, or they would be read as a tag.
    EXPECT_TRUE(text.contains("<ImageFilename>/a/&lt;b&gt;.png</ImageFilename>"));
    EXPECT_TRUE(text.contains("<FilmOrientation>LANDSCAPE</FilmOrientation>"));
    EXPECT_FALSE(dicomprint::CreateDICOMPrintXml("/nowhere/job.xml", "a.png", printers[0], true, 1));
}
