#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "stllib/manager/STLLibraryManager.h"

/// A library of its own with the program's look and settings.
class ChooserTest : public testing::Test {
protected:
    ChooserTest() {
        const QString settings = home.filePath("settings/");
        QDir().mkpath(settings);
        QFile::copy(QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini",
                    settings + "options.ini");
        SetLocalSettingsPath(settings);
        InitSettingsEngine();
        InstallLook(*qApp);
    }
    ~ChooserTest() override { CloseSettingsEngine(); }

    const QString kGeneric = QDir("Resources/stllib/generic").absolutePath();
    Context context;
    QTemporaryDir home;
};
