/*
 * Checks how icons are found, coloured and shown on buttons. Pictures are looked up by name or
 * path, and the colouring is tried on small pixmaps of one colour, where a single corner pixel
 * tells the result. The button tests then follow the colours through hover, checked state and a
 * change of theme, and end with clicks and the tooltip.
 */
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/tests/WidgetsTest.h"
#include "foundation/widgets/xColorScheme.h"

using IconsTest = WidgetsTest;

namespace {

// Counts the pixels that can be seen; those with an alpha of 20 or less don't count, so a nearly
// transparent picture passes for empty.
int Ink(const QPixmap& pixmap) {
    const QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) count += qAlpha(image.pixel(x, y)) > 20;
    return count;
}

QPixmap Filled(QColor colour, QSize size = {4, 4}) {
    QPixmap pixmap(size);
    pixmap.fill(colour);
    return pixmap;
}

QColor Corner(const QPixmap& pixmap) {
    return pixmap.toImage().pixelColor(0, 0);
}

}  // namespace

TEST_F(IconsTest, EveryLineOfTheTableDraws) {
    QFile table(QCoreApplication::applicationDirPath() + "/../Resources/icons.txt");
    ASSERT_TRUE(table.open(QIODevice::ReadOnly));
    int count = 0;
    while (!table.atEnd()) {
        // The name is what stands before the first space, so a comment line is skipped when its #
        // is followed by one.
        const QString name = QString::fromUtf8(table.readLine()).section(' ', 0, 0).trimmed();
        if (name.isEmpty() || name == "#") continue;
        ++count;
        EXPECT_TRUE(IconSize(name).isValid()) << qPrintable(name);
        EXPECT_GT(Ink(IconPixmap(name, {32, 32})), 12) << qPrintable(name);
    }
    // Keeps the test from passing on a table that is empty or mostly skipped, where the loop would
    // check next to nothing.
    EXPECT_GT(count, 400);
}

TEST_F(IconsTest, AnyPathFindsItsPicture) {
    // The folder, the endings _a, _b and _128 and the .png must make no difference to the picture
    // found.
    const QImage check = IconPixmap("TB_18", {32, 32}).toImage();
    for (const char* path :
         {"/opt/app/bin/../Resources/32x32/TB_18_a.png", ":/icons/TB_18_b.png", "TB_18_a", "TB_18_128.png"})
        EXPECT_EQ(IconPixmap(path, {32, 32}).toImage(), check) << path;
    // The size is read from the folder name in the path, which doesn't have to exist.
    EXPECT_EQ(IconSize("/../Resources/24x24/TB_18_a.png"), QSize(24, 24));
    EXPECT_FALSE(IconSize("/nowhere/unheard-of.png").isValid());
    // An unknown name still draws something visible, while IconSize and GetIcon report that there
    // is nothing.
    EXPECT_GT(Ink(IconPixmap("/nowhere/unheard-of.png", {32, 32})), 12);
    EXPECT_TRUE(GetIcon("unheard-of").isNull());

    // A file that exists comes before the built-in picture of the same name, so the red one is
    // expected.
    const QString own = home.filePath("TB_18_a.png");
    Filled(Qt::red).save(own);
    EXPECT_EQ(Corner(Icon(own).pixmap(4, 4)), QColor(Qt::red));
}

TEST_F(IconsTest, OnlyWhiteIsTinted) {
    // The tint replaces the colour and keeps the alpha of 40. The next check is one step off white
    // and has to stay as it is.
    EXPECT_EQ(Corner(colorify(Filled({255, 255, 255, 40}), Qt::green)), QColor(0, 255, 0, 40));
    EXPECT_EQ(Corner(colorify(Filled({255, 255, 254}), Qt::blue)), QColor(255, 255, 254));
    EXPECT_EQ(Corner(colorify(Filled(Qt::red), Qt::blue)), QColor(Qt::red));
    // With a third colour given, what isn't white takes that one: red becomes green.
    EXPECT_EQ(Corner(colorify(Filled(Qt::red), Qt::blue, Qt::green)), QColor(Qt::green));
    EXPECT_EQ(Corner(colorifyBack(Filled(Qt::transparent), {29, 58, 90})), QColor(29, 58, 90));
    QIcon faint(Filled({255, 255, 255, 128}));
    EnhanceAlphaChannel(faint, {4, 4});
    EXPECT_EQ(Corner(faint.pixmap(4, 4)), QColor(255, 255, 255, 255));
}

TEST_F(IconsTest, ButtonsShowTheirStates) {
    UseSettings("");
    setColorScheme();
    const QIcon icon = colorifyIcn(QIcon(Filled(Qt::white)), {4, 4}, {}, {}, {}, false, false, false, false, false);
    // Hovering changes the colour of an unchecked button; a checked one looks the same with and
    // without it.
    const std::tuple<QIcon::Mode, QIcon::State, QColor> looks[] = {{QIcon::Normal, QIcon::Off, {255, 255, 255}},
                                                                   {QIcon::Active, QIcon::Off, {0, 0, 0}},
                                                                   {QIcon::Normal, QIcon::On, {205, 229, 255}},
                                                                   {QIcon::Active, QIcon::On, {205, 229, 255}}};
    for (const auto& [mode, state, colour] : looks)
        EXPECT_EQ(Corner(icon.pixmap({4, 4}, mode, state)), colour) << mode << state;
}

TEST_F(IconsTest, ButtonsFollowTheTheme) {
    xThemeManager::Instance()->ApplyThemeId("dark");
    TButton button;
    // The folder "none" isn't made in this test, so no file can be loaded from this path and the
    // picture has to come from its name.
    button.createColorSchemeBesideIcons(home.filePath("none") + "/state1_icon_list.png", 32, 32);
    const auto middle = [&] { return button.icon().pixmap(32, 32).toImage().pixelColor(16, 16); };
    EXPECT_EQ(middle(), ReadIconMainColor(false));
    const QColor before = middle();
    xThemeManager::Instance()->ApplyThemeId("light");
    EXPECT_EQ(middle(), ReadIconMainColor(false));
    // Makes sure that the two themes differ; otherwise the checks above would also pass on a
    // button that ignores the change.
    EXPECT_NE(middle(), before);
}

TEST_F(IconsTest, PressesOfOtherButtonsAreDropped) {
    TButton button;
    button.resize(40, 40);
    button.alwaysEmitClicked(true);
    int pressed = 0;
    QObject::connect(&button, &TButton::clickedSignal, [&] { ++pressed; });
    kit::Click(button, {5, 5}, Qt::RightButton);
    EXPECT_EQ(pressed, 0);
    kit::Click(button, {5, 5});
    EXPECT_EQ(pressed, 1);
    button.setShortcutText("(S)");
    button.setHintText("Save");
    // The hint comes first and the shortcut after it, though they were set in the other order.
    EXPECT_EQ(button.toolTip(), "Save (S)");
}
