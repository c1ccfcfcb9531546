/*
 * Keeps the look of reports, the visible header fields and single texts in an ini file in the
 * user's temporary folder. Load and Save walk the same tables, so each value returns to the member
 * it came from. Get and Set use the same file, so their keys must differ from those in the tables.
 */
#include "VexelView/reporteditor/ReportDefaults.h"

#include <QSettings>

#include "VexelView/reporteditor/pages/Report.h"
#include "foundation/paths/folders.h"

namespace reportdefaults {

static QString File() {
    // The folder's path has to end with a separator.
    return getUserTempDir() + "reports.ini";
}

// A new row in one of these tables is enough for both loading and saving. Changing a key loses the
// value stored under the old one.
static constexpr std::pair<const char*, QColor PageLook::*> Colours[] = {
    {"BackColor", &PageLook::Background},  {"BorderColor", &PageLook::Border},
    {"FontColor", &PageLook::Font},        {"CrossLabelColor", &PageLook::Scout},
    {"Object2DColor", &PageLook::Color2D}, {"Object3DColor", &PageLook::Color3D}};
static constexpr std::pair<const char*, int PageLook::*> Numbers[] = {
    {"FontSize", &PageLook::FontSize}, {"GridSize", &PageLook::GridSize}, {"ScoutDensity", &PageLook::ScoutDensity}};
static constexpr std::pair<const char*, bool PageLook::*> Switches[] = {{"ShowImageInfo", &PageLook::ShowImageInfo},
                                                                        {"Show2D", &PageLook::ShowObjects},
                                                                        {"Show3D", &PageLook::Show3DObjects}};

void Load(Report& report) {
    const QSettings file(File(), QSettings::IniFormat);
    for (const auto& [key, colour] : Colours)
        if (const QString name = file.value(key).toString(); QColor::isValidColor(name))
            report.Look.*colour = QColor(name);
    // A missing or unreadable number reads as 0 and leaves the report's value, as does anything
    // outside 1 to 99.
    for (const auto& [key, number] : Numbers)
        if (const int value = file.value(key).toInt(); value > 0 && value < 100) report.Look.*number = value;
    // A switch that was never saved counts as on.
    for (const auto& [key, on] : Switches) report.Look.*on = file.value(key, 1).toInt() == 1;
    // Visible runs parallel to Fields; fields without a key are not stored and keep their state.
    for (std::size_t i = 0; i < HeaderData::Fields.size(); ++i)
        if (const char* const key = HeaderData::Fields[i].Shown)
            report.Header.Visible[i] = file.value(key, 1).toInt() == 1;
}

void Save(const Report& report) {
    QSettings file(File(), QSettings::IniFormat);
    for (const auto& [key, colour] : Colours) file.setValue(key, (report.Look.*colour).name());
    for (const auto& [key, number] : Numbers) file.setValue(key, report.Look.*number);
    // Written as 0 or 1, because a stored "true" would read back as 0 in Load.
    for (const auto& [key, on] : Switches) file.setValue(key, int(report.Look.*on));
    for (std::size_t i = 0; i < HeaderData::Fields.size(); ++i)
        if (const char* const key = HeaderData::Fields[i].Shown) file.setValue(key, int(report.Header.Visible[i]));
}

QString Get(const QString& key) {
    return QSettings(File(), QSettings::IniFormat).value(key).toString();
}
void Set(const QString& key, const QString& value) {
    // The temporary object writes the file when it is destroyed, at the end of this statement.
    QSettings(File(), QSettings::IniFormat).setValue(key, value);
}

}  // namespace reportdefaults
