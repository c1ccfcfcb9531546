/*
 * Turns the arguments of a start into one task and carries it out in the browser. The constructor
 * makes all decisions: it either picks a kind, which Open then handles, or leaves the kind at None
 * and fills the public members for the caller to act on. StoreSettings passes the folders on
 * through the settings and belongs before Open. Open burns a disc, hands a folder to the scanner
 * import or builds a LoadRequest.
 */
#include "app/CommandLine.h"

#include <QCommandLineParser>
#include <QDir>

#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"
#include "platform/deepLinks.h"

namespace {

// Holds a folder only while Open loads a conversion. StoreSettings empties it as well, which
// covers a start that ended in the middle of one.
constexpr char conversionKey[] = "EXOCAD_TESSALY_CONVERTOR_FOLDER";

// No path or an unreadable file gives an empty list, not an error. Text mode turns the line ends
// of Windows into plain ones, so no carriage return sticks to a name.
QStringList LinesOf(const QString& path) {
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly | QIODevice::Text)) return {};
    return QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
}

}  // namespace

// The arguments have to begin with the program's name, which the parser skips.
CommandLine::CommandLine(const QStringList& arguments) {
    QCommandLineParser parser;
    // Lets -burn be read like --burn; otherwise it would be taken for the four options b, u, r and
    // n. It must be set before parsing.
    parser.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    parser.addPositionalArgument("source", "project, file list or folder");
    parser.addPositionalArgument("dest", "export/save folder");
    parser.addOptions({
        {"import", "Imports data"},
        {"burn", "Burns cd."},
        {"burntofolder", "Burns cd to folder. Program will ask for path unless it is provided.", "cd_target_folder"},
        {"norvikd", "Folder to scans", "norvikfolder"},
        {"velmora", "Folder to scans", "velmorafolder"},
        {"medit", "Folder to scans", "meditfolder"},
        {"exocad-tessaly-convertor", "Open tessaly conversion in the provided folder as a standalone mode", "folder"},
        {"lang", "Defines language.", "blang"},
        {"doublescan", "Specifies that the dicom is a doublescan."},
        {"dicomfiles", "Specifies the list of original dicom files for the project.", "df"},
        {"input_path", "Specifies the folder that will be used for inputs, STL import,...", "bimport"},
        {"output_path", "Specifies the folder for output,...", "boutput"},
        {"dicomCFG", "Specifies the path to dicom print config file for Pradell.", "dicomCFG"},
        {"dicomAPP", "Specifies the path to dicom print EXE for Pradell.", "dicomAPP"},
        {"port", "Port to listen", "serverport"},
        {"automation-screen", "Target screen name for automation mode", "screen"},
    });
    // process() would end the program at an unknown option, while parse() just returns false.
    parser.parse(arguments);  // unknown options belong to other programs that start this one

    const QStringList sources = parser.positionalArguments();
    m_source = sources.value(0).trimmed();
    // A second argument that isn't an existing folder is ignored, and results then go beside the
    // source.
    if (sources.size() > 1 && QFileInfo(sources[1]).isDir()) m_output = sources[1].trimmed();
    m_inputFolder = parser.value("input_path");
    // An output_path that is given wins over the second argument, even when it is empty.
    m_outputFolder = parser.isSet("output_path") ? parser.value("output_path") : m_output;
    m_printSettings = parser.value("dicomCFG");
    m_printProgram = parser.value("dicomAPP");

    m_isDoubleScan = parser.isSet("doublescan");
    m_fileList = parser.value("dicomfiles");
    language = parser.value("lang");
    // Several scanners can be given at once. Quotes that came along with a path are dropped:
    // '/scans/a' becomes /scans/a.
    for (const char* scanner : {"norvikd", "velmora", "medit"})
        if (parser.isSet(scanner)) scans.append({scanner, parser.value(scanner).remove('\'')});

    // Returns before a kind is chosen, so a project or mesh among the sources is imported and not
    // opened.
    if (parser.isSet("import")) {
        imports = sources;
        return;
    }
    // Has to come before the source is looked at as a path.
    if (platform::IsDeepLink(m_source)) {
        link = m_source;
        return;
    }
    const QFileInfo source(m_source);
    const QString suffix = source.suffix().toLower();
    // The first match wins: options come before the suffix, and a suffix before a folder. The
    // suffix is in lower case, so case.PR is a project too. A patients' disc is also a folder, so
    // it is tested first; otherwise it would be loaded as loose files.
    if (parser.isSet("exocad-tessaly-convertor")) {
        // Must be worked out before the next line puts the conversion folder in m_source, or the
        // source would never seem empty.
        m_isAlone = m_source.isEmpty() && scans.isEmpty() && !parser.isSet("burn") && !parser.isSet("burntofolder");
        m_source = parser.value("exocad-tessaly-convertor").trimmed();
        m_kind = Kind::Decoding;
    } else if (parser.isSet("burntofolder")) {
        m_discFolder = parser.value("burntofolder");
        m_kind = Kind::BurnToFolder;
    } else if (parser.isSet("burn"))
        m_kind = Kind::Burn;
    else if (suffix == "pr")
        m_kind = Kind::Project;
    else if (QStringList{"stl", "obj", "off", "ply", "x3d"}.contains(suffix))
        m_kind = Kind::Mesh;
    else if (!m_source.isEmpty() && DatabaseFolder::IsOne(m_source))
        disc = source.absoluteFilePath();
    else if (!m_source.isEmpty() && source.isDir())
        m_kind = Kind::Folder;
}

// Options that weren't given are empty strings, and these are written too; that is what clears old
// values.
void CommandLine::StoreSettings() const {
    WriteStringSetting("Custom", "CP_IMPORT_FOLDER", m_inputFolder);
    WriteStringSetting("Custom", conversionKey, {});
    WriteStringSetting("Custom", "CP_OUTPUT_FOLDER", m_outputFolder);
    WriteStringSetting("Custom", "dicomCFGOption", m_printSettings);
    WriteStringSetting("Custom", "dicomAPPOption", m_printProgram);
}

/// The source is a folder, or a file that lists images.
QStringList CommandLine::Images() const {
    return QFileInfo(m_source).isDir() ? QStringList(m_source) : LinesOf(m_source);
}

// Returns 0 once the task was handed to the browser. The burning kinds and the scanner import
// return early; the others fill a request for LoadFiles.
std::optional<int> CommandLine::Open(VexelOpen& browser) const {
    if (m_kind == Kind::Burn) return browser.burnCDFromFile(Images()), 0;
    if (m_kind == Kind::BurnToFolder) return browser.createCDFolderFromFile(Images(), m_discFolder), 0;
    // Some clinics keep what other programs hand over.
    const auto keeps = [](const char* key) { return ReadIntegerSetting("MainSettings", key, 0) == 1; };
    // With either setting at 1 a plain folder goes through the scanner import under the name
    // velmora and isn't loaded as a list of files.
    if (m_kind == Kind::Folder && (keeps("VelmoraStyle") || keeps("CP_IMPORT_FILES")))
        return browser.importScannerFolder("velmora", m_source), 0;
    const QFileInfo source(m_source);
    LoadRequest request;
    request.isCommandLine = true;
    request.isDoubleScan = m_isDoubleScan;
    request.mode = EProjectSaveMode::CommandLine;
    // Without an output folder this is the folder that holds the source: /a/case.stl gives /a/,
    // and the folder /a/scans gives /a/ as well. A conversion replaces it below.
    request.projectFolder = (m_output.isEmpty() ? source.absolutePath() : QDir(m_output).absolutePath()) + '/';
    switch (m_kind) {
        default:
            // The burning kinds have returned above, so just None gets here.
            return {};
        case Kind::Project:
            request.projectFile = source.absolutePath() + '/' + xProjectFileUtil::GetProjectName(m_source);
            request.files = LinesOf(m_fileList);
            break;
        case Kind::Decoding:
            // A folder that doesn't exist counts as nothing opened and gives no exit code, while a
            // conversion mixed with other tasks gives 1.
            if (!source.isDir()) {
                xError::ShowError(QObject::tr("Tessaly conversion folder does not exist."), QObject::tr("Error"));
                return {};
            }
            if (!m_isAlone) {
                xError::ShowError(QObject::tr("--exocad-tessaly-convertor must be used on its own."),
                                  QObject::tr("Error"));
                return 1;
            }
            request.kind = LoadRequest::Kind::DecodingProject;
            request.projectFolder = source.absoluteFilePath() + '/';
            // That is where the scans are chosen, and where the results go.
            WriteStringSetting("ImportFromFile", "Path", source.absoluteFilePath());
            WriteStringSetting("Custom", conversionKey, source.absoluteFilePath());
            break;
        case Kind::Mesh:
            request.kind = LoadRequest::Kind::CadFile;
            request.cadProjectFile = source.absoluteFilePath();
            break;
        case Kind::Folder:
            // Takes the files directly in the folder; those in subfolders are left out.
            for (const QFileInfo& file : QDir(m_source).entryInfoList(QDir::Files))
                request.files << file.absoluteFilePath();
            break;
    }
    browser.LoadFiles(request);
    // Cleared after every kind of load, so the folder doesn't outlast this one.
    WriteStringSetting("Custom", conversionKey, {});
    return 0;
}
