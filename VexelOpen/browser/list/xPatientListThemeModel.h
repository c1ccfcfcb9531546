#pragma once

#include <QQmlPropertyMap>

/// The active theme's colours for QML, which recolours itself when one changes.
class xPatientListThemeModel : public QQmlPropertyMap {
public:
    explicit xPatientListThemeModel(QObject* parent = nullptr);

private:
    void UpdateFromScheme();
};
