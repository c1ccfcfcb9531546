/*
 * Offers the settings of the current context as free functions. Calls look up the context anew, so
 * nothing is cached here, and without a context reads give their fallback and writes are refused.
 * The folder has to be set before InitSettingsEngine opens the file. Locking and the treatment of
 * a damaged file are left to Settings; this layer converts the values and turns failures to open
 * or save into warnings.
 */
#include "foundation/settings/xIni.h"

#include <QColor>
#include <QLocale>

#include "foundation/settings/Settings.h"

namespace {

// Null when there is no current context, which callers have to check.
Settings* Current() {
    Context* context = Context::Current();
    return context ? &context->settings() : nullptr;
}

QVariant Read(const QString& group, const QString& key, const QVariant& fallback) {
    const Settings* settings = Current();
    return settings ? settings->Value(group, key, fallback) : fallback;
}

bool Write(const QString& group, const QString& key, const QVariant& value) {
    Settings* settings = Current();
    return settings && settings->Write(group, key, value);
}

}  // namespace

// Null without a context, and also while the file is closed or damaged.
QSettings* qv::internals::OpenSettings() {
    const Settings* settings = Current();
    return settings ? settings->Raw() : nullptr;
}

QString qv::internals::SettingsFolder() {
    const Settings* settings = Current();
    return settings ? settings->Folder() : QString();
}

void SetLocalSettingsPath(QString folder) {
    // This doesn't reopen anything: a file that is already open stays in use until
    // CloseSettingsEngine.
    if (Settings* settings = Current()) settings->SetFolder(folder);
}

void InitSettingsEngine() {
    Settings* settings = Current();
    if (!settings) return;
    // The message is passed as an argument, not as the format, because the path in it may contain
    // percent signs. The program goes on with whatever could be read.
    if (const Status opened = settings->Open(); !opened) qWarning("%s", opened.error().text.c_str());
}

void CloseSettingsEngine() {
    if (Settings* settings = Current()) settings->Close();
}

void SyncSettings() {
    Settings* settings = Current();
    if (!settings) return;
    // No warning appears for closed or damaged settings, as Sync reports success for them.
    if (const Status saved = settings->Sync(); !saved) qWarning("%s", saved.error().text.c_str());
}

bool ExistsSetting(QString group, QString key) {
    const Settings* settings = Current();
    return settings && settings->Has(group, key);
}

bool ExistsSection(QString group) {
    const Settings* settings = Current();
    return settings && settings->HasSection(group);
}

// The fallback serves only for an absent key. A stored text that isn't a whole number gives 0.
int ReadIntegerSetting(QString group, QString key, int fallback) {
    return Read(group, key, fallback).toInt();
}

QString ReadStringSetting(QString group, QString key, QString fallback) {
    return Read(group, key, fallback).toString();
}

double ReadFloatSetting(QString group, QString key, double fallback) {
    // The fallback is turned into text with six significant digits, so 1234.5678 comes back as
    // 1234.57 when the key is absent.
    QString text = ReadStringSetting(group, key, QString::number(fallback, 'g', 6));
    bool ok = false;
    const double value = text.toDouble(&ok);
    if (ok) return value;
    // Files written under another locale hold its decimal separator.
    const QChar point = QLocale::system().decimalPoint();
    return text.replace('.', point).replace(',', point).toDouble();
}

// A colour is held under three keys, such as "back_red", "back_green" and "back_blue" for "back".
// Each falls back by itself, and the result is opaque whatever the fallback's alpha.
QColor ReadColorSetting(QString group, QString key, QColor fallback) {
    const int red = ReadIntegerSetting(group, key + "_red", fallback.red());
    const int green = ReadIntegerSetting(group, key + "_green", fallback.green());
    const int blue = ReadIntegerSetting(group, key + "_blue", fallback.blue());
    return QColor(red, green, blue);
}

QByteArray ReadByteArraySetting(QString group, QString key, QByteArray fallback) {
    return Read(group, key, fallback).toByteArray();
}

bool WriteIntegerSetting(QString group, QString key, int value) {
    return Write(group, key, value);
}
bool WriteStringSetting(QString group, QString key, QString value) {
    return Write(group, key, value);
}
bool WriteFloatSetting(QString group, QString key, double value) {
    return Write(group, key, value);
}
bool WriteByteArraySetting(QString group, QString key, QByteArray value) {
    return Write(group, key, value);
}

// Uses the same three keys as ReadColorSetting. Alpha isn't stored, and a refused write isn't
// reported.
void WriteColorSetting(QString group, QString key, QColor color) {
    WriteIntegerSetting(group, key + "_red", color.red());
    WriteIntegerSetting(group, key + "_green", color.green());
    WriteIntegerSetting(group, key + "_blue", color.blue());
}
