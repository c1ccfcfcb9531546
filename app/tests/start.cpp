/*
 * Tests the built program from outside, as a process of its own. What it does is judged by its
 * windows on the X display, its exit codes, its file header and the files it writes. The tests
 * need an X display, the readelf tool and QUVERO_PROGRAM as the path of the program.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include "testing/phantom/dicom.h"

// Xlib's macros collide with Qt's names, so it comes last.
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#undef None
#undef Bool

namespace {

/// The first visible window below `parent` that takes a polite request to close.
Window FindClosable(Display* display, Window parent) {
    Window root, up, *children = nullptr;
    unsigned count = 0;
    if (!XQueryTree(display, parent, &root, &up, &children, &count)) return 0;
    Window found = 0;
    for (unsigned i = 0; i < count && !found; ++i) {
        XWindowAttributes attributes;
        Atom* protocols = nullptr;
        int protocolCount = 0;
        // The width leaves out small helper windows. Having protocols at all is taken as a sign
        // that the window can be asked to close.
        if (XGetWindowAttributes(display, children[i], &attributes) && attributes.map_state == IsViewable &&
            attributes.width > 300 && XGetWMProtocols(display, children[i], &protocols, &protocolCount)) {
            found = children[i];
            XFree(protocols);
        }
        // A window manager may put a program's window into a frame, so the search goes down into
        // each child that does not match itself.
        if (!found) found = FindClosable(display, children[i]);
    }
    if (children) XFree(children);
    return found;
}

void AskToClose(Display* display, Window window) {
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
    // Format 32 means that the data is read as longs, whatever their size on this machine.
    event.xclient.format = 32;
    event.xclient.data.l[0] = static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
    XSendEvent(display, window, False, NoEventMask, &event);
    XFlush(display);
}

}  // namespace

TEST(Program, ShowsItsWindowFromAnEmptyHomeAndEndsWhenThatIsClosed) {
    Display* const display = XOpenDisplay(nullptr);
    ASSERT_TRUE(display);
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(QUVERO_PROGRAM, QStringList());
    ASSERT_TRUE(program.waitForStarted());

    QElapsedTimer clock;
    clock.start();
    Window window = 0;
    while (!(window = FindClosable(display, DefaultRootWindow(display))) && clock.elapsed() < 60'000) {
        // Serves as the pause between two looks, and notices at once when the program has ended
        // early.
        ASSERT_FALSE(program.waitForFinished(50)) << "ended before it showed a window";
    }
    ASSERT_TRUE(window) << "no window after a minute";

    // A second start leaves the first alone and ends.
    QProcess second;
    second.start(QUVERO_PROGRAM, QStringList());
    EXPECT_TRUE(second.waitForFinished(20'000));
    // Main returns -1 for a bare second start, and the system keeps its low eight bits: 255. A
    // failed handover would show a message box and run into the time limit above.
    EXPECT_EQ(second.exitCode(), 255);
    EXPECT_EQ(program.state(), QProcess::Running);

    AskToClose(display, window);
    EXPECT_TRUE(program.waitForFinished(20'000));
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), 0);
    // Does nothing after a normal end. When an expectation above has failed, it stops the program
    // that is left over.
    program.kill();
    XCloseDisplay(display);
}

/// An empty entry in the path of its libraries would be the folder in which somebody starts it.
TEST(Program, LoadsNoLibrariesFromTheCurrentFolder) {
    QProcess reader;
    reader.start("readelf", {"-d", QUVERO_PROGRAM});
    ASSERT_TRUE(reader.waitForFinished());
    const QString text = reader.readAllStandardOutput();
    // "runpath: [$ORIGIN/../lib:$ORIGIN]" gives two entries. An empty one, as between two colons,
    // does not start with $ORIGIN and fails; so does a program without a runpath.
    const QStringList folders = text.section("runpath: [", 1, 1).section(']', 0, 0).split(':');
    for (const QString& folder : folders) EXPECT_TRUE(folder.startsWith("$ORIGIN")) << folder.toStdString();
}

TEST(Program, WritesAPatientsDiscForAnotherProgram) {
    const QTemporaryDir place;
    phantom::Volume volume;
    volume.grid.size = {16, 16, 4};
    // One value for each of the 1024 voxels of the grid.
    volume.voxels.assign(16 * 16 * 4, 100);
    const QString images = place.filePath("images"), target = place.filePath("target");
    ASSERT_TRUE(phantom::WriteDicom(images.toStdString(), volume));
    ASSERT_TRUE(QDir(place.path()).mkdir("target"));
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(QUVERO_PROGRAM, {"--burntofolder=" + target, images});
    ASSERT_TRUE(program.waitForFinished(60'000));
    EXPECT_EQ(program.exitCode(), 0);
    // Hidden entries are listed too, so that something left over beside the disc would be counted.
    const QStringList discs = QDir(target).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    ASSERT_EQ(discs.size(), 1);
    EXPECT_TRUE(QFile::exists(target + '/' + discs[0] + "/xmlStudiesList.xml"));
}
