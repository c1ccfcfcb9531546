#include <numeric>

#include "VexelView/report/TImplantReportAdvanced.h"

using namespace page;

namespace {

/// The usual classes, from soft to hard bone.
struct BoneClass {
    double From;
    const char* Name;
    QColor Color;
};
const BoneClass Classes[] = {{-1000, "D4", {0xf7, 0xe3, 0xdc}},
                             {350, "D3", {0xf8, 0xee, 0xcf}},
                             {850, "D2", {0xe6, 0xf0, 0xd2}},
                             {1250, "D1", {0xcf, 0xe6, 0xd6}}};
constexpr double Highest = 2250, Lowest = -250;

QString ClassOf(double value) {
    QString name;
    for (const BoneClass& bone : Classes)
        if (value >= bone.From) name = bone.Name;
    return name;
}

double Mean(const std::vector<double>& values, double from, double to) {
    const auto first = values.begin() + std::ptrdiff_t(values.size() * from),
               last = values.begin() + std::ptrdiff_t(values.size() * to);
    return first == last ? 0 : std::accumulate(first, last, 0.) / double(last - first);
}

}  // namespace

void TImplantReportAdvanced::DensityPart(ReportCanvas& canvas, const QRectF& place,
                                         const TImplantReportImplantData& implant) const {
    const auto& density = m_answers.densityInside ? implant.inside : implant.outside;
    if (density.Profile.empty()) return;
    canvas.Text({place.x(), place.y(), place.width(), 5},
                m_answers.densityInside ? tr("Bone density inside the implant volume (HU)")
                                        : tr("Bone density around the implant (HU)"),
                {9, true, Accent, Qt::AlignLeft | Qt::AlignVCenter});
    const QRectF graph(place.x() + 9, place.y() + 10, place.width() - 62, place.height() - 11);
    const auto x = [&](double value) {
        return graph.left() + (std::clamp(value, Lowest, Highest) - Lowest) / (Highest - Lowest) * graph.width();
    };
    for (int i = 0; i < 4; ++i) {
        const double from = x(Classes[i].From), to = i < 3 ? x(Classes[i + 1].From) : graph.right();
        canvas.Fill({from, graph.top(), to - from, graph.height()}, Classes[i].Color);
        canvas.Text({from, graph.bottom() - 4.5, to - from, 4}, Classes[i].Name, {7, true, Quiet, Qt::AlignCenter});
        if (i > 0)
            canvas.Text({from - 8, graph.top() - 4, 16, 4}, QString::number(Classes[i].From),
                        {7, false, Quiet, Qt::AlignCenter});
    }
    for (int mm = 0; mm <= int(implant.length + 0.1); mm += 2) {
        const double y = graph.top() + mm / implant.length * graph.height();
        canvas.Line({graph.left(), y}, {graph.right(), y}, QColor(0, 0, 0, 25), 0.1);
        canvas.Text({place.x(), y - 2, 8, 4}, QString::number(mm),
                    {6.5, false, Quiet, Qt::AlignRight | Qt::AlignVCenter});
    }
    QPainterPath curve;
    for (std::size_t i = 0; i < density.Profile.size(); ++i) {
        const QPointF at(x(density.Profile[i]), graph.top() + (i + 0.5) / density.Profile.size() * graph.height());
        i == 0 ? curve.moveTo(at) : curve.lineTo(at);
    }
    canvas.Line({x(density.Mean), graph.top()}, {x(density.Mean), graph.bottom()}, Accent, 0.2);
    canvas.Path(curve, Ink, 0.5);

    const std::pair<QString, double> parts[] = {{tr("Coronal third"), Mean(density.Profile, 0, 1 / 3.)},
                                                {tr("Middle third"), Mean(density.Profile, 1 / 3., 2 / 3.)},
                                                {tr("Apical third"), Mean(density.Profile, 2 / 3., 1)},
                                                {tr("Average"), density.Mean}};
    double y = graph.top();
    const double left = graph.right() + 4;
    for (const auto& [name, value] : parts) {
        canvas.Text({left, y, 23, 6}, name, {8.5, false, Quiet, Qt::AlignLeft | Qt::AlignVCenter});
        canvas.Text({left + 23, y, 14, 6}, QString::number(std::lround(value)),
                    {8.5, true, Ink, Qt::AlignRight | Qt::AlignVCenter});
        canvas.Text({left + 39, y, 10, 6}, ClassOf(value), {8.5, false, Ink, Qt::AlignLeft | Qt::AlignVCenter});
        canvas.Line({left, y + 6.2}, {left + 47, y + 6.2}, Edge, 0.15);
        y += 6.5;
    }
    canvas.Text({left, y, 23, 6}, tr("Std Dev"), {8.5, false, Quiet, Qt::AlignLeft | Qt::AlignVCenter});
    canvas.Text({left + 23, y, 14, 6}, QString::number(std::lround(density.Deviation)),
                {8.5, true, Ink, Qt::AlignRight | Qt::AlignVCenter});
}

void TImplantReportAdvanced::createImplantDetailsPages() {
    for (std::size_t i = 0; i < m_plan.implants.size(); ++i) {
        m_pages.push_back([this, i](ReportCanvas& canvas) {
            const TImplantReportImplantData& implant = m_plan.implants[i];
            addImplantTableHeader(canvas, Top);
            addImplantTableLine(canvas, Top + 7.5, int(i));

            const std::pair<QString, const ReportPicture&> pictures[] = {
                {tr("Cross section, 1 mm mesial"), implant.crossSections[0]},
                {tr("Cross section through the axis"), implant.crossSections[1]},
                {tr("Cross section, 1 mm distal"), implant.crossSections[2]},
                {tr("Tangent view"), implant.tangentView}};
            const double width = (Width - 12) / 4;
            QRectF place(Left, 53, width, 81);
            for (const auto& [caption, picture] : pictures) {
                canvas.Text({place.x(), 47, width, 5}, caption, {8.5, true, Ink, Qt::AlignCenter});
                canvas.Picture(place, picture);
                place.translate(width + 4, 0);
            }
            if (m_answers.showBoneDensity) DensityPart(canvas, {Left, 139, 134, 53}, implant);

            canvas.Text({Left + 140, 139, 48, 5}, tr("Across the axis"), {9, true, Accent, Qt::AlignCenter});
            canvas.Picture({Left + 140, 145, 48, 47}, implant.axialView);

            const QRectF notes(Left + 194, 139, Width - 194, 53);
            canvas.Fill(notes, Shade);
            canvas.Text(notes.adjusted(3, 2.5, -3, 0), tr("Distance to the nerve"), {8.5, false, Quiet});
            canvas.Text(
                notes.adjusted(3, 2.5, -3, 0),
                implant.nerveDistance ? tr("%1 mm").arg(*implant.nerveDistance, 0, 'f', 1) : QString(QChar(0x2013)),
                {10, true, Ink, Qt::AlignRight | Qt::AlignTop});
            canvas.Line({notes.left() + 3, notes.top() + 8.5}, {notes.right() - 3, notes.top() + 8.5}, Edge);
            canvas.Text(notes.adjusted(3, 10.5, -3, 0), tr("Notes: "), {8.5, false, Quiet});
            canvas.Text(notes.adjusted(3, 15.5, -3, -2), implant.note, {8.5, false, Ink});
        });
    }
}

void TImplantReportAdvanced::createPinDetailsPages() {
    constexpr std::size_t onPage = 3;
    for (std::size_t first = 0; first < m_plan.pins.size(); first += onPage) {
        m_pages.push_back([this, first](ReportCanvas& canvas) {
            canvas.Text({Left, Top, Width, 8}, tr("Fixation pins"), {13, true, Ink, Qt::AlignLeft | Qt::AlignVCenter});
            const double width = (Width - 12) / onPage;
            for (std::size_t i = first; i < std::min(first + onPage, m_plan.pins.size()); ++i) {
                const TImplantReportPinData& pin = m_plan.pins[i];
                const double x = Left + double(i - first) * (width + 6);
                canvas.Fill({x, 37, width, 7.5}, Accent);
                canvas.Text({x + 2, 37, width - 4, 7.5}, pin.number,
                            {9, true, Qt::white, Qt::AlignLeft | Qt::AlignVCenter});
                const std::pair<QString, QString> rows[] = {{tr("Manufacturer"), pin.manufacturer},
                                                            {tr("Model"), pin.model},
                                                            {tr("Size"), pin.size},
                                                            {tr("Sleeve"), pin.sleeve}};
                double y = 45.5;
                for (const auto& [label, value] : rows) {
                    canvas.Text({x + 2, y, 24, 5}, label, {8.5, false, Quiet, Qt::AlignLeft | Qt::AlignVCenter});
                    canvas.Text({x + 27, y, width - 29, 5}, value, {8.5, false, Ink, Qt::AlignLeft | Qt::AlignVCenter});
                    y += 5.5;
                }
                canvas.Picture({x, 69, width, 60}, pin.crossSection);
                canvas.Picture({x, 132, width, 60}, pin.axialView);
            }
        });
    }
}
