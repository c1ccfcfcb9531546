/*
 * Passes each call on to its counterpart in xIni.h, so both sets of names reach the same settings
 * under the same rules. The writers here return nothing: a caller that has to know whether a value
 * was stored must use the functions of xIni.h that tell it.
 */
#pragma once

#include <QColor>
#include <QString>

#include "foundation/settings/xIni.h"

/// The settings in the form that the CAD module calls them.
namespace xGUI {

inline bool ExistsGlobalSetting(const QString& group, const QString& key) {
    return ExistsSetting(group, key);
}

inline int ReadGlobalIntegerSetting(const QString& group, const QString& key, const int& fallback) {
    return ReadIntegerSetting(group, key, fallback);
}
inline void WriteGlobalIntegerSetting(const QString& group, const QString& key, const int& value) {
    WriteIntegerSetting(group, key, value);
}
// The value is read as a double and narrowed here; a fallback comes back with six significant
// digits, as ReadFloatSetting passes it through text.
inline float ReadGlobalFloatSetting(const QString& group, const QString& key, const float& fallback) {
    return static_cast<float>(ReadFloatSetting(group, key, fallback));
}
inline void WriteGlobalFloatSetting(const QString& group, const QString& key, const float& value) {
    WriteFloatSetting(group, key, value);
}
inline QString ReadGlobalStringSetting(const QString& group, const QString& key, const QString& fallback) {
    return ReadStringSetting(group, key, fallback);
}
inline void WriteGlobalStringSetting(const QString& group, const QString& key, const QString& value) {
    WriteStringSetting(group, key, value);
}
inline QColor ReadGlobalColorSetting(const QString& group, const QString& key, const QColor& fallback) {
    return ReadColorSetting(group, key, fallback);
}

/// The version title that the patient browser shows.
inline QString GetVersionInfoString() {
    // Empty when the title was never stored or the settings are closed.
    return ReadStringSetting("Custom", "VersionDetected", {});
}

}  // namespace xGUI
