// Where the layout file puts the elements of the report's pages.
#include "VexelView/report/TImplantReportAdvanced.h"
#include "foundation/xml/CXml.h"

using STLLibrary::CXml;

// Loaded at the first call and kept until the program ends, so changes to the file show only after
// a restart. Initialising a local static is thread-safe.
static const CXml& Layout() {
    static const CXml layout = [] {
        CXml file;
        file.Load((QCoreApplication::applicationDirPath() + "/../Resources/implant-report.xml").toUtf8().constData());
        return file;
    }();
    return layout;
}

/// The file calls the left edge TOP, the upper one LEFT, the right one WIDTH and the lower one HEIGHT.
static QRectF Rect(const std::string& path) {
    double left = 0, top = 0, right = 0, bottom = 0;
    Layout().GetData((path + "::RECT::TOP").c_str(), left);
    Layout().GetData((path + "::RECT::LEFT").c_str(), top);
    Layout().GetData((path + "::RECT::WIDTH").c_str(), right);
    Layout().GetData((path + "::RECT::HEIGHT").c_str(), bottom);
    // The file holds fractions of the page, the result is in percent: edges 0.1, 0.2, 0.4 and 0.5
    // become x 10, y 20, width 30 and height 30.
    return {left * 100, top * 100, (right - left) * 100, (bottom - top) * 100};
}

// LOGO and HEADER lie outside the pages, so their page number is ignored.
QRectF findItemInXML(int page, const QString& name) {
    if (name == "LOGO" || name == "HEADER") return Rect(name.toStdString());
    const std::string prefix = "PAGE_" + std::to_string(page) + "::ITEM_";
    int count = 0;
    Layout().GetData((prefix + "COUNT").c_str(), count);
    // Runs backwards, so the last of several items with the same content wins. At most 1000 are
    // searched, whatever COUNT says.
    for (int i = std::min(count, 1000) - 1; i >= 0; --i) {
        const std::string slot = prefix + std::to_string(i);
        QString content;
        if (Layout().GetData(QString::fromStdString(slot + "::CONTENT_TYPE"), content) == 0 && content == name)
            return Rect(slot);
    }
    // An unknown name gives an empty rectangle, and so a size of 0 by 0 in getDimensionsInPixels.
    return {};
}

TImplantReportAdvanced::Dimensions TImplantReportAdvanced::getDimensionsInPixels() {
    const QSizeF page = TImplantReportPage::Size();
    // Percent of the page to its units: 19.3 of a page 2000 wide is 386.
    const auto size = [&](double width, double height) {
        return QSizeF(width * page.width() / 100, height * page.height() / 100);
    };
    const auto slot = [&](int number, const char* name) {
        const QRectF place = findItemInXML(number, name);
        return size(place.width(), place.height());
    };
    return {slot(1, "AXIAL"),          size(19.3, 37),   size(29, 25.5), slot(3, "3D"),
            slot(3, "SCREEN_CAPTURE"), slot(0, "SCOUT"), slot(2, "CPR")};
}
