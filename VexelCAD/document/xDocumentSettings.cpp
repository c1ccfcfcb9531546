/*
 * Reads and writes settings that are kept apart by the document's current mode. Context and key
 * are joined to a section, which is stored under the mode's name, so the same key can have another
 * value after a mode change. A read takes the stored value, then the document's defaults, then the
 * caller's fallback. The methods are const although they write, since they change the global
 * settings and not the document.
 */
#include "VexelCAD/document/xDocument.h"
#include "foundation/settings/xGUI.h"

QVariant xDocument::GetDefault(const QString& section, const QVariant& fallback) const {
    // The mode is part of the key here: in mode M, context A and key B are looked up as M_A_B,
    // while the global settings get M and A_B separately.
    return m_defaults.value(GetModeName(m_content.mode) + "_" + section, fallback);
}

// A value that is read for the first time is written too, so that it can be found and changed in the settings.

float xDocument::ReadContextFloatSetting(const QString& context, const QString& key, float fallback) const {
    const QString mode = GetModeName(m_content.mode), section = context + "_" + key;
    // Once a value is stored it wins, so changing a default or a fallback later has no effect on
    // it.
    if (!xGUI::ExistsGlobalSetting(mode, section))
        xGUI::WriteGlobalFloatSetting(mode, section, GetDefault(section, fallback).toFloat());
    return xGUI::ReadGlobalFloatSetting(mode, section, fallback);
}

int xDocument::ReadContextIntegerSetting(const QString& context, const QString& key, int fallback) const {
    const QString mode = GetModeName(m_content.mode), section = context + "_" + key;
    if (!xGUI::ExistsGlobalSetting(mode, section))
        xGUI::WriteGlobalIntegerSetting(mode, section, GetDefault(section, fallback).toInt());
    return xGUI::ReadGlobalIntegerSetting(mode, section, fallback);
}

QString xDocument::ReadContextStringSetting(const QString& context, const QString& key, const QString& fallback) const {
    const QString mode = GetModeName(m_content.mode), section = context + "_" + key;
    if (!xGUI::ExistsGlobalSetting(mode, section))
        xGUI::WriteGlobalStringSetting(mode, section, GetDefault(section, fallback).toString());
    return xGUI::ReadGlobalStringSetting(mode, section, fallback);
}

void xDocument::WriteContextFloatSetting(const QString& context, const QString& key, float value) const {
    xGUI::WriteGlobalFloatSetting(GetModeName(m_content.mode), context + "_" + key, value);
}

void xDocument::WriteContextIntegerSetting(const QString& context, const QString& key, int value) const {
    xGUI::WriteGlobalIntegerSetting(GetModeName(m_content.mode), context + "_" + key, value);
}

void xDocument::WriteContextStringSetting(const QString& context, const QString& key, const QString& value) const {
    xGUI::WriteGlobalStringSetting(GetModeName(m_content.mode), context + "_" + key, value);
}

float xDocument::ReadDefaultContextFloatSetting(const QString& context, const QString& key, float fallback) const {
    // Neither looks at the stored setting nor writes one, so it gives the default even after the
    // setting was changed.
    return GetDefault(context + "_" + key, fallback).toFloat();
}
