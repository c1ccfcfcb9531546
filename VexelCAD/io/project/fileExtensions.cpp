/*
 * Builds the names of a project's two files from folder, name and extension. The extension is a
 * stem with "pr" for the description or "bd" for the blocks; the stem comes from the mode unless
 * SetExtension gave one. The shorter overloads fill in the object's own folder, name and mode and
 * end in the longest one, so that a name is put together in one place.
 */
#include "VexelCAD/io/project/xLoadSaveProject.h"

namespace {

/// What the extensions of both files begin with.
QString StemOf(TMode mode) {
    // Modes with equal stems share their files: 8 and 10, 21 and 27, 26 and 31.
    static const std::map<int, const char*> stems{
        {1, "sg"},     {3, "qv"},   {4, "bs"},    {5, "ts"},    {7, "m"},      {8, "cs"},    {10, "cs"},
        {12, "s"},     {14, "a"},   {15, "mm"},   {16, "ipsc"}, {17, "sc"},    {18, "ipss"}, {19, "ss"},
        {20, "gp"},    {21, "co"},  {23, "ipsd"}, {24, "ipts"}, {25, "p"},     {26, "iptd"}, {27, "co"},
        {28, "ipdts"}, {29, "bga"}, {30, "bgi"},  {31, "iptd"}, {32, "iptiqv"}};
    const auto found = stems.find(static_cast<int>(mode));
    // A mode without a stem still gets names of its own: 2 gives .mode2pr and .mode2bd.
    return found != stems.end() ? found->second : QString("mode%1").arg(static_cast<int>(mode));
}

}  // namespace

QString xLoadSaveProject::GetModeProjectExtension(TMode mode) {
    return "." + StemOf(mode) + "pr";
}
QString xLoadSaveProject::GetModeBinaryExtension(TMode mode) {
    return "." + StemOf(mode) + "bd";
}

QString xLoadSaveProject::GetProjectExtension(TMode mode) const {
    return m_stem && !m_stem->isEmpty() ? "." + *m_stem + "pr" : GetModeProjectExtension(mode);
}
QString xLoadSaveProject::GetBinaryExtension(TMode mode) const {
    return m_stem && !m_stem->isEmpty() ? "." + *m_stem + "bd" : GetModeBinaryExtension(mode);
}

QString xLoadSaveProject::GetProjectFileName(const QString& folder, const QString& name, const TMode& mode) const {
    return folder + "/" + name + GetProjectExtension(mode);
}
QString xLoadSaveProject::GetProjectFileName(const QString& name, const TMode& mode) const {
    return GetProjectFileName(m_folder, name, mode);
}
QString xLoadSaveProject::GetProjectFileName() const {
    return GetProjectFileName(m_name, m_mode);
}
QString xLoadSaveProject::GetBinaryFileName(const QString& folder, const QString& name, const TMode& mode) const {
    return folder + "/" + name + GetBinaryExtension(mode);
}
QString xLoadSaveProject::GetBinaryFileName(const QString& name, const TMode& mode) const {
    return GetBinaryFileName(m_folder, name, mode);
}
QString xLoadSaveProject::GetBinaryFileName() const {
    return GetBinaryFileName(m_name, m_mode);
}
