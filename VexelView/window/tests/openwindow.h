/*
 * Gives the window tests their surroundings: services on a temporary user folder, a phantom volume
 * and a main window that shows it. A test declares Program first and OpenWindow second, so that
 * the window is destroyed while the services still exist. AddCurve then works on an open window,
 * as it needs the loaded volume.
 */
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QPointer>
#include <QTemporaryDir>
#include <memory>

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/Context.h"
#include "foundation/paths/Paths.h"
#include "foundation/settings/adjustment.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "testing/kit/screen.h"
#include "testing/phantom/head.h"

/// The program's services with an empty user folder, as `main` sets them up.
class Program {
public:
    // The order matters: the paths must point to the temporary folder before the settings engine
    // starts, and the adjustment is read from those settings before the look is installed. A
    // QApplication must already exist, since qApp is dereferenced.
    Program() {
        QFile::copy(QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini",
                    m_home.filePath("options.ini"));
        m_context.paths().setHome(m_home.path() + '/');
        SetLocalSettingsPath(m_home.path() + '/');
        InitSettingsEngine();
        setAdjustment(ReadIntegerSetting("MainSettings", "AdjustForResolution", 1));
        InstallLook(*qApp);
    }

private:
    // Declared before the context, so the folder is removed only after the context is gone.
    QTemporaryDir m_home;
    Context m_context;
};

/// A volume of the phantom as the browser hands it over, without a copy.
inline VolumeSource SourceOf(phantom::Volume volume) {
    auto voxels = std::make_shared<std::vector<std::int16_t>>(std::move(volume.voxels));
    VolumeSource source;
    // Shares ownership with the vector but points to its data, so the voxels live as long as any
    // copy of this pointer.
    source.Voxels = std::shared_ptr<short[]>(voxels, voxels->data());
    source.Count = voxels->size();
    source.Dims = volume.grid.size;
    source.Spacing = volume.grid.spacing;
    source.Arrange = false;
    for (int axis = 0; axis < 3; ++axis) {
        // One block per axis: all x first, then all y, then all z, taken from the first voxel of
        // each slice.
        for (int slice = 0; slice < source.Dims[2]; ++slice)
            source.Positions.push_back(volume.grid.At(0, 0, slice)[axis]);
    }
    return source;
}

/// The real window on the phantom. It goes with this object.
class OpenWindow {
public:
    explicit OpenWindow(QSize size = {1366, 768}, std::array<int, 3> voxels = {200, 200, 160}, double spacing = 0.6)
        : form(new TMainForm) {
        EXPECT_TRUE(form->LoadRawData(SourceOf(phantom::Head().Volume(voxels, spacing))));
        form->parseAllDicomData("PATIENT_NAME=Sample Patient\nPATIENT_ID=QV-0001", false);
        // Clears the stored geometry before the first showing, so an earlier window in the same
        // folder cannot decide the size.
        WriteByteArraySetting("MainForm", "Geometry", {});
        form->ShowForTheFirstTime();
        form->setWindowState(Qt::WindowNoState);
        kit::Show(*form, size);
    }
    ~OpenWindow() { delete form; }
    TMainForm* operator->() const { return form; }
    TMainForm& operator*() const { return *form; }

private:
    // Becomes null if a test closes the window and it deletes itself; the destructor then deletes
    // nothing.
    QPointer<TMainForm> form;
};

/// A curve along the phantom's lower arch, as the user would draw it.
inline void AddCurve(TMainForm& form) {
    TCPRCurve* const curve = AddCprCurve(form, "Mandible_CPR");
    const auto arch = phantom::Head().Truth().lowerArch;
    // Takes about twelve points: 120 give a step of 10 and 12 points, 130 give 13. The arch needs
    // at least 12 points, as fewer make the step zero.
    for (std::size_t i = 0; i < arch.size(); i += arch.size() / 12)
        curve->AppendPoint(form.Volume()->Convertmm_3D({{arch[i][0], arch[i][1], arch[i][2]}}));
    FinishCPRCurve(form);
}
