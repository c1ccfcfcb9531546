#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "testing/kit/screen.h"

/// The program's services with settings of their own: the shipped ones unless a test writes others.
class WidgetsTest : public testing::Test {
protected:
    WidgetsTest() {
        QFile shipped(QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini");
        shipped.open(QIODevice::ReadOnly);
        UseSettings(shipped.readAll());
        InstallLook(*qApp);
    }

    void UseSettings(const QByteArray& ini) {
        CloseSettingsEngine();
        // A folder for each: files of one size written in one moment look unchanged to the engine.
        const QString folder = home.filePath(QString::number(++folders)) + '/';
        QDir().mkpath(folder);
        QFile file(folder + "options.ini");
        file.open(QIODevice::WriteOnly | QIODevice::Truncate);
        file.write(ini);
        file.close();
        SetLocalSettingsPath(folder);
        InitSettingsEngine();
    }

    /// Runs `act` on the modal dialog once it is open.
    static void OnDialog(std::function<void(QWidget&)> act) {
        QTimer::singleShot(0, qApp, [act = std::move(act)] {
            QWidget* const dialog = QApplication::activeModalWidget();
            if (dialog)
                act(*dialog);
            else
                OnDialog(act);
        });
    }

    Context context;
    QTemporaryDir home;
    int folders = 0;
};
