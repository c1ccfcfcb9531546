#pragma once

#include <QByteArray>
#include <QString>

#include "foundation/Context.h"

class QColor;
class QSettings;

namespace qv::internals {
QSettings* OpenSettings();
QString SettingsFolder();
}  // namespace qv::internals

/// The open settings file, or null. For the GUI thread; the functions below serve every thread.
inline constexpr SharedPointerName<QSettings, &qv::internals::OpenSettings> settings_ini;
/// The folder of `options.ini`, with a separator at its end.
inline constexpr SharedTextName<&qv::internals::SettingsFolder> LOCAL_SETTINGS_PATH;

void SetLocalSettingsPath(QString folder);
void InitSettingsEngine();
void CloseSettingsEngine();
void SyncSettings();

bool ExistsSetting(QString group, QString key);
bool ExistsSection(QString group);

/// Reads give the default when the settings are closed or the key is absent.
int ReadIntegerSetting(QString group, QString key, int fallback);
QString ReadStringSetting(QString group, QString key, QString fallback);
double ReadFloatSetting(QString group, QString key, double fallback);
QColor ReadColorSetting(QString group, QString key, QColor fallback);
QByteArray ReadByteArraySetting(QString group, QString key, QByteArray fallback);

/// Writes are refused, with false, while there is no `options.ini`.
bool WriteIntegerSetting(QString group, QString key, int value);
bool WriteStringSetting(QString group, QString key, QString value);
bool WriteFloatSetting(QString group, QString key, double value);
bool WriteByteArraySetting(QString group, QString key, QByteArray value);
void WriteColorSetting(QString group, QString key, QColor color);
