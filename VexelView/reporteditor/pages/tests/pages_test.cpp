/*
 * Checks reports from the outside: the size of a printed picture, a report saved and opened again,
 * the placing of pictures, and damaged documents. Slice and Section make pictures with known
 * measures, which Report places, paints or stores. Page coordinates are tenths of a millimetre
 * throughout. Prints are judged by their pixels, so the whole path from cell to paper is covered.
 */
#include <gtest/gtest.h>

#include <QPainter>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/pages/Report.h"

namespace {

/// A slice of 80 x 60 mm, black but for two white columns 50 mm apart.
TListItem Slice(const char* type = "AXIAL") {
    TListItem item;
    item.Picture = QImage(200, 150, QImage::Format_Grayscale8);
    item.Picture.fill(0);
    // The columns are 125 pixels apart, which at 0.4 mm makes the 50 mm. They lie on either side
    // of the focus at x = 100, so the middle of a cell separates them.
    for (int y = 0; y < 150; ++y) item.Picture.scanLine(y)[40] = item.Picture.scanLine(y)[165] = 255;
    item.PixelSize = 0.4;
    item.ImageType = type;
    item.Focus = {100, 75};
    item.Plane = {{{10, 20, 30}}, {-100, -75}, {{0, 1, 0}}, {{0, 0, -1}}, {{1, 0, 0}}};
    return item;
}

TListItem Section(int stack, double distance) {
    TListItem item = Slice("CROSS_SECTION");
    item.Stack = stack;
    item.DistanceFromStart = distance;
    return item;
}

}  // namespace

TEST(ReportPage, PrintsInTheSizeOfThePatient) {
    Report report;
    // The test weighs grey values, and texts over the picture would count as well.
    report.Look.ShowImageInfo = false;
    ImageCell& cell = report.PlaceImage(0, report.Images.AddImage(Slice()), {1050, 1000});
    const struct {
        double Zoom;
        double Mm;
    } cases[] = {{100, 50}, {50, 25}, {120, 60}};
    for (const auto& [zoom, mm] : cases) {
        cell.SetZoom(zoom);
        constexpr double dpi = 600;
        QImage paper(int(210 / 25.4 * dpi), int(150 / 25.4 * dpi), QImage::Format_RGB32);
        QPainter painter(&paper);
        // An inch has 254 tenths of a millimetre, so one page unit becomes about 2.36 pixels at
        // 600 dpi.
        painter.scale(dpi / 254, dpi / 254);
        report.Paint(painter, 0, PageContext::Use::Paper);
        painter.end();
        // Where the marks are on a line across the middle.
        const int y = int(cell.Rect.center().y() * dpi / 254);
        // Six units are left out at either edge, so that nothing drawn along the border of the
        // cell is weighed. Each half then holds one white column.
        const int from = int((cell.Rect.left() + 6) * dpi / 254), middle = int(cell.Rect.center().x() * dpi / 254);
        const int to = int((cell.Rect.right() - 6) * dpi / 254);
        // The mean of x weighted by grey finds the middle of a column to a fraction of a pixel.
        // Without any white it is 0 / 0, and the comparison below fails.
        const auto place = [&](int first, int last) {
            double sum = 0, weight = 0;
            for (int x = first; x < last; ++x) {
                const int grey = qGray(paper.pixel(x, y));
                sum += double(grey) * x, weight += grey;
            }
            return sum / weight;
        };
        // The tolerance of 0.05 mm is little more than one pixel, which is 0.042 mm at 600 dpi.
        EXPECT_NEAR((place(middle, to) - place(from, middle)) / dpi * 25.4, mm, 0.05) << zoom;
    }
}

TEST(ReportPage, IsTheSameWhenOpenedAgain) {
    Report report;
    report.Header.PatientName = "Größe Łukasz";
    report.Look.Background = Qt::black;
    report.PageSize = {2159, 2794};
    TListItem& slice = report.Images.AddImage(Slice());
    TPageItemObject distance;
    distance.Type = _DISTANCE_OBJECT;
    distance.Points = {{40, 20}, {165, 20}};
    distance.Info = {100, 30};
    slice.Objects.push_back(distance);
    EXPECT_EQ(distance.GetText(slice.PixelSize), "50.0 mm");
    report.AddItem(0, PageItemType::Header);
    // The header is shared by all pages, so a second one is refused.
    EXPECT_FALSE(report.AddItem(0, PageItemType::Header));
    ImageCell& cell = report.PlaceImage(0, slice, {700, 900});
    cell.SetZoom(150);
    // At 150 % a pixel takes 6 units, so the centre goes from (100, 75) to about (116.7, 66.7). A
    // reader that fell back to the focus would draw another picture.
    cell.Pan({-100, 50});
    static_cast<TCommentItem*>(report.AddItem(0, PageItemType::Comment))->Html = "<b>Check 36</b>";
    report.AddPage(0);
    auto* const grid = static_cast<TCrossSection*>(report.AddItem(1, PageItemType::CrossSection));
    std::vector<TListItem*> stack;
    const int number = report.Images.NewStack();
    for (int i = 0; i < 7; ++i) stack.push_back(&report.Images.AddImage(Section(number, i)));
    // The result is the number of sections left without a cell: the grid takes four of the seven.
    // With true, a further page takes the other three, which makes three pages.
    EXPECT_EQ(report.FillSections(1, *grid, stack, false), 3);
    EXPECT_EQ(report.FillSections(1, *grid, stack, true), 0);
    EXPECT_EQ(report.Pages.size(), 3u);
    // Leaves a gap among the sections, which has to survive storage too. Of the eight pictures
    // seven remain.
    report.RemoveImage(*stack[5]);

    xVarororAzerudiDocument document, layout;
    report.SaveToXML(document, true);
    Report opened;
    opened.LoadFromXML(document, true);
    xVarororAzerudiDocument again;
    opened.SaveToXML(again, true);
    const auto drawn = [](const Report& one, int page) {
        QImage paper(420, 560, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        painter.scale(0.193, 0.193);  // no edge falls between two pixels
        one.Paint(painter, page, PageContext::Use::Paper);
        return paper;
    };
    EXPECT_EQ(opened.Header.PatientName, "Größe Łukasz");
    EXPECT_EQ(opened.Images.Items().size(), 7u);
    ASSERT_EQ(opened.Pages.size(), 3u);
    for (int page = 0; page < 3; ++page) {
        const QImage before = drawn(report, page), after = drawn(opened, page);
        int changed = 0;
        for (int y = 0; y < before.height(); ++y)
            for (int x = 0; x < before.width(); ++x)
                changed += std::abs(qGray(before.pixel(x, y)) - qGray(after.pixel(x, y))) > 16;
        // Fewer than 100 of 235,200 pixels may differ by more than 16 grey levels; a lost or
        // shifted item would change far more.
        EXPECT_LT(changed, 100) << page;  // letters jump by parts of a pixel
    }
    const auto& object = opened.Images.Items()[0]->Objects.at(0);
    // The point went from pixels into the volume and back, so it is compared with a tolerance.
    EXPECT_NEAR(object.Points[1].x(), 165, 1e-6);

    // A template keeps the places, and neither pictures nor pages that only held more of them.
    report.SaveToXML(layout, false);
    EXPECT_FALSE(layout.TagExists("IMAGES"));
    Report made;
    made.LoadFromXML(layout, false);
    // The third page was made only for the overflow of the grid and is not part of the template.
    EXPECT_EQ(made.Pages.size(), 2u);
    EXPECT_EQ(made.PageSize, report.PageSize);
    for (const ImageCell* const each : made.Cells()) EXPECT_FALSE(each->Image);
}

TEST(ReportPage, TakesPicturesWhereTheyBelong) {
    Report report = StandardReport();
    TListItem& first = report.Images.AddImage(Slice());
    report.AutoPopulate();
    // The reference to the first picture stays good while the list grows, since each entry has its
    // own allocation.
    TListItem& second = report.Images.AddImage(Slice());
    const int number = report.Images.NewStack();
    for (int i = 0; i < 30; ++i) report.Images.AddImage(Section(number, i));
    report.AutoPopulate();
    EXPECT_TRUE(report.IsShown(first));
    // The first slice already holds the place for its kind, and filling again doesn't replace it.
    EXPECT_FALSE(report.IsShown(second));
    EXPECT_TRUE(report.IsShown(*report.Images.Items().back()));
    EXPECT_EQ(report.Pages.size(), 3u);  // 4, 20 and 6
    EXPECT_TRUE(report.Pages[1].AutoCreated);
    report.RemovePage(0);
    // The page that moves to the front loses its mark as an automatic one.
    EXPECT_FALSE(report.Pages[0].AutoCreated);
}

TEST(ReportPage, ShowsEachStackOnce) {
    Report report;
    for (int i = 0; i < 2; ++i) report.AddItem(0, PageItemType::CrossSection);
    // Sections 0 to 2 form stack 1 and sections 3 to 5 stack 2.
    for (int i = 0; i < 6; ++i) report.Images.AddImage(Section(1 + i / 3, i));
    // A stack must be found even when its first section isn't wanted.
    report.Images.Items().front()->Selected = false;
    report.AutoPopulate();
    const auto cells = report.Cells();
    ASSERT_TRUE(cells[0]->Image && cells[4]->Image);
    EXPECT_EQ(cells[0]->Image->Stack, 1);
    // A grid has four cells, so cell 4 is the first of the second grid.
    EXPECT_EQ(cells[4]->Image->Stack, 2);
}

TEST(ReportPage, PassesOverDamagedEntries) {
    Report report;
    report.PlaceImage(0, report.Images.AddImage(Slice()), {700, 900});
    report.PlaceImage(0, report.Images.AddImage(Slice()), {700, 1900});
    xVarororAzerudiDocument document;
    report.SaveToXML(document, true);
    // The first picture loses its data while the cell that names it stays.
    document.EraseTag("IMAGES::IMAGE_0::QIMAGE");
    document.SetData("PAGE_0::WIDTH_MM", -5.);
    // The save wrote only pictures 0 and 1. This third entry claims 10,000,000,000 pixels but
    // brings four bytes, and must be passed over before memory is asked for.
    const int huge[2] = {100000, 100000};
    document.SetVector("IMAGES::IMAGE_2::IMAGE_DIMENSION", huge, 2);
    document.SetData("IMAGES::IMAGE_2::RAW_DATA", "abcd", 4);
    // A reader that believed these counts would go round two billion times.
    for (const char* const count : {"IMAGES::IMAGE_COUNT", "OBJECTS::OBJECTS_COUNT", "PAGES", "PAGE_0::ITEM_COUNT"})
        document.SetData(count, 2'000'000'000);
    Report opened;
    opened.LoadFromXML(document, true);
    EXPECT_EQ(opened.Images.Items().size(), 1u);
    // One bad measure gives up the stored size as a whole, and the page gets 210 x 297 mm.
    EXPECT_EQ(opened.PageSize, QSizeF(2100, 2970));
    EXPECT_EQ(opened.Pages.size(), 1u);
    const auto cells = opened.Cells();
    ASSERT_EQ(cells.size(), 2u);
    // The cell keeps its place without a picture, and the second one still finds its own by name.
    EXPECT_FALSE(cells[0]->Image);
    EXPECT_TRUE(cells[1]->Image);
}
