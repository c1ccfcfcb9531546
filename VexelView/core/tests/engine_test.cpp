/*
 * Tests the slab renderer with its picking, the histogram, and the routing of VTK messages. The
 * volumes are small and computed from a formula, so that the expected pixels and counts follow
 * from it.
 */
#include <gmock/gmock.h>
#include <vtkOutputWindow.h>

#include <QStringList>

#include "VexelView/core/T3DEngine.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/core/VtkMessages.h"
#include "VexelView/core/tests/volumes.h"

TEST(Engine, ShowsOnlyWhatLiesInTheSlab) {
    // A bright rod in the right half, deep in the volume.
    const auto volume = MakeVolume(MakeSource({40, 40, 40}, {1, 1, 1}, [](int x, int y, int z) {
        return std::abs(x - 30) < 3 && std::abs(y - 20) < 3 && z > 25 ? 1000 : 0;
    }));
    T3DEngine engine(*volume);
    engine.SetOffRendererColor({0, 1000}, SlabProjection::Maximum);
    SlabCamera camera{{{19.5, 19.5, 100}}, {{19.5, 19.5, 30}}, {{0, 1, 0}}, 20, 3};
    const auto brightness = [&](int x, int y) {
        // The image has three bytes per pixel, row after row; the first one serves as brightness.
        const auto image = engine.GetOffRenderedImage(80, 80, camera);
        return image ? (*image)[3 * (x + 80 * y)] : -1;
    };
    // Pixel 61 lies 21 to the right of the middle. At two pixels per unit that is 10.5 units, and
    // 19.5 + 10.5 = 30 is the middle of the rod.
    EXPECT_GT(brightness(61, 41), 200);
    EXPECT_LT(brightness(20, 41), 50);
    const auto picked = engine.OffRendererPick(61, 41);
    ASSERT_TRUE(picked);
    EXPECT_EQ(volume->GetRawIntensityValue(*picked), 1000);
    // The lambda holds the camera by reference and sees the change. The rod starts at z = 26, so a
    // thin slab around 10 misses it.
    camera.FocalPoint.v[2] = 10;
    EXPECT_LT(brightness(61, 41), 50);
}

TEST(Engine, CountsValuesBetweenTheRangesEnds) {
    // Integer division makes eight bands, each 8 columns wide, with the values 0, 9, 18 and so on
    // up to 63.
    const auto volume = MakeVolume(MakeSource({64, 8, 1}, {1, 1, 1}, [](int x, int, int) { return x / 8 * 9; }));
    T3DEngine engine(*volume);
    const auto& bins = engine.GetHistogram();
    EXPECT_EQ(bins[9], 8);
    EXPECT_EQ(bins[0] + bins[63], 0) << "the lowest and the highest value don't count";
    EXPECT_EQ(engine.GetMaxHistogramValue(), 8);
}

TEST(VtkMessages, ReachTheUserUnlessHarmlessGuardedOrMuted) {
    QStringList logged, shown;
    bool muted = false;
    VtkMessages::Install({[&] { return muted; }, [&](const QString& text) { logged << text; },
                          [&](const QString&, const QString& text) { shown << text; }});
    const auto say = [](const char* text) { vtkOutputWindow::GetInstance()->DisplayText(text); };
    say("vtkOpenGLTexture: whatever");
    {
        const VtkGuard guard;
        EXPECT_FALSE(guard.Failed());
        say("Unable to allocate");
        EXPECT_EQ(guard.Text(), "Unable to allocate");
    }
    say("broken");
    muted = true;
    say("unheard");
    // The callbacks refer to local variables, so they must be gone before the test returns.
    VtkMessages::Install({});
    // The harmless, the guarded and the broken message were logged; the muted one wasn't.
    EXPECT_EQ(logged.size(), 3);
    EXPECT_EQ(shown, QStringList("broken"));
}
