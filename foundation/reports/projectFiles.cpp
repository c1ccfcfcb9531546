/*
 * Builds the list of paths a project may occupy by adding suffixes to its location. The plan
 * suffixes apply to each state but NoProject, and the CAD table adds a project and data pair for
 * the state it names. Nothing is looked up on disk, so a caller must expect paths without a file.
 */
#include "foundation/reports/projectFiles.h"

#include <QFileInfo>

namespace {

constexpr const char* kPlanSuffixes[] = {".pr",
                                         ".prinfo",
                                         ".stlinfo",
                                         ".mobile",
                                         ".erp",
                                         ".iptspr",
                                         ".iptsbd",
                                         ".pr.json",
                                         ".prinfo.json",
                                         ".stlinfo.json",
                                         ".mobile.json",
                                         ".pr.json.data",
                                         ".prinfo.json.data",
                                         ".stlinfo.json.data",
                                         ".mobile.json.data"};

struct CadSuffixes {
    int state;
    const char* project;
    const char* data;
};
// The states are matched by number, so a change to the values of ViewerCADState needs one here
// too. A state without a row, such as 6, gets the plan files alone.
constexpr CadSuffixes kCadSuffixes[] = {{3, ".qvpr", ".qvpd"},      {4, ".bspr", ".bspd"},   {5, ".tspr", ".tspd"},
                                        {7, ".mpr", ".mpd"},        {10, ".cspr", ".cspd"},  {12, ".spr", ".spd"},
                                        {23, ".ipsdpr", ".ipsdpd"}, {25, ".ppr", ".ppd"},    {26, ".iptdpr", ".iptdpd"},
                                        {27, ".bgipr", ".bgipd"},   {28, ".bgapr", ".bgapd"}};

}  // namespace

QStringList getProjectFileList(const QString& location, ViewerCADState state) {
    QStringList files;
    if (state == NoProject || location.isEmpty()) return files;
    // The suffix goes behind the whole location: "/p/case" gives "/p/case.pr". A relative location
    // is resolved against the current directory.
    const auto add = [&](const char* suffix) { files << QFileInfo(location + suffix).absoluteFilePath(); };
    for (const char* suffix : kPlanSuffixes) add(suffix);
    for (const CadSuffixes& cad : kCadSuffixes) {
        if (cad.state != state) continue;
        add(cad.project);
        add(cad.data);
    }
    return files;
}
