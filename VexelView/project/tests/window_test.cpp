#include <QDir>
#include <QDirIterator>
#include <random>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/project/TProjectAutoSave.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

/// Draws a random plan into a window.
void Plan(TMainForm& form, unsigned seed) {
    std::mt19937 random(seed);
    const auto within = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    const auto place = [&] { return VolumePoint{{within(40, 150), within(40, 150), within(20, 120)}}; };
    auto& items = dynamic_cast<TItem3DCollection&>(*form.Item3DCollection);
    TCPRCurve* const curve = AddCprCurve(form, "Mandible_CPR");
    for (int i = 0; i < 7; ++i) curve->AppendPoint({{30.0 + 20 * i, 60 + 3.0 * (i - 3) * (i - 3) + within(0, 5), 50}});
    curve->EndDraw();
    for (int i = int(random() % 4); i >= 0; --i) {
        TImplantInfo info;
        info.name = info.guid = "Implant " + std::to_string(i);
        info.diameter = within(3, 6), info.length = within(6, 16);
        TImplant* const implant = items.AddImplant(info);
        VolumeVector axis{{within(-1, 1), within(-1, 1), 1}};
        planner::Normalize(axis);
        implant->CreateImplantAt3DPoint(place(), axis);
    }
    TPinInfo pin;
    pin.name = "Pin C", pin.diameter = 2, pin.length = 12;
    items.AddPin(pin)->InitVtkHandle(place(), {{0, 1, 0}}, {});
    TNerve* const nerve = items.AddNerve();
    nerve->SetPoints({place(), place(), place(), place()});
    nerve->EndDraw();
}

/// All files of a project by suffix, without what tells the time.
std::map<QString, QByteArray> Files(const QString& folder, const QString& name) {
    std::map<QString, QByteArray> files;
    QDirIterator each(folder, {"*"}, QDir::Files, QDirIterator::Subdirectories);
    while (each.hasNext()) {
        const QString path = QDir(folder).relativeFilePath(each.next());
        if (!path.startsWith(name + '.')) continue;
        QFile file(each.filePath());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        QByteArray& content = files[path.mid(name.size())];
        while (!file.atEnd()) {
            const QByteArray line = file.readLine();
            if (!line.contains("PROJECT_MODIFIED_") && !line.contains("CHECKSUM_PR\"")) content += line;
        }
    }
    return files;
}

}  // namespace

TEST(Project, OpensAsItWas) {
    const Program program;
    const QTemporaryDir folder;
    const QString path = folder.path() + '/';
    for (const unsigned seed : {1u, 2u}) {
        {
            OpenWindow window;
            window->Project = std::make_unique<TPlannerProject>(*window);
            window->SetProject(path, {});
            Plan(*window, seed);
            window->setImplantLayout();
            window->LayoutManager->SetDesktopView(_3D_CROSS_AXIAL);
            static_cast<TPresenterWindow2D*>(window->LayoutManager->Windows()[0])->SetWindowWL({3210, 987});
            EXPECT_TRUE(window->Project->ShouldProjectBeSaved());
            ASSERT_TRUE(window->SaveProjectFile("first"));
            EXPECT_FALSE(window->Project->ShouldProjectBeSaved());
            kit::Save(*window, "project-saved");
        }
        OpenWindow window;
        window->Project = std::make_unique<TPlannerProject>(*window);
        window->SetProject(path, {});
        ASSERT_TRUE(window->Project->LoadProjectFile(path + "first.pr", {}));
        kit::Settle();
        kit::Save(*window, "project-opened");
        EXPECT_EQ(window->GetDesktopView(), _3D_CROSS_AXIAL);
        EXPECT_EQ(window->LayoutManager->Windows()[0]->GetWindowWL().Width, 3210);
        EXPECT_FALSE(window->Project->ShouldProjectBeSaved());
        ASSERT_TRUE(window->SaveProjectFile("second"));
        const auto first = Files(path, "first"), second = Files(path, "second");
        EXPECT_GE(first.size(), 4u);
        ASSERT_EQ(first.size(), second.size());
        for (const auto& [name, content] : first) EXPECT_TRUE(second.at(name) == content) << name.toStdString();
    }
}
