/*
 * Prints the pages of a report by running an external program once for each page. Show reads the
 * printers from the configuration file, lets the user choose one and hands the choice to Print.
 * Print writes the pages as images into a temporary folder, describes each in an XML job file and
 * has Run start the program and wait for it. The first failure ends the chain and travels back as
 * a Status to Show.
 */
#include "VexelView/reporteditor/DicomPrint.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QEventLoop>
#include <QFileInfo>
#include <QFormLayout>
#include <QProcess>
#include <QSaveFile>
#include <QSettings>
#include <QTemporaryDir>
#include <QXmlStreamWriter>

#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/ReportPrinting.h"
#include "VexelView/reporteditor/pages/Report.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xBackgroundOverlay.h"

namespace dicomprint {

static QString tr(const char* text) {
    return QCoreApplication::translate("dicomPrintForm", text);
}

// Tells only that both settings are filled in. Whether the program can be run and the file lists a
// printer is checked in Show.
bool IsConfigured() {
    return !ReadStringSetting("Custom", "dicomCFGOption", "").isEmpty() &&
           !ReadStringSetting("Custom", "dicomAPPOption", "").isEmpty();
}

std::vector<TDicomPrintModule> ReadDICOMPrintConfig(const QString& path) {
    const QSettings file(path, QSettings::IniFormat);
    std::vector<TDicomPrintModule> printers;
    // A missing file or count gives no printers, and the cap keeps a wrong count from running the
    // loop for ages. The sections are numbered from 1: "dicomPrinter1/".
    const int count = std::min(1000, file.value("dicomPrinters/count", 0).toInt());
    for (int i = 1; i <= count; ++i) {
        const QString key = QStringLiteral("dicomPrinter%1/").arg(i);
        // Deleted printers keep their number in the file, so an index in the result isn't a
        // section number.
        if (file.value(key + "deleted").toString() == "true") continue;
        // The fallback stands in for a missing key only; a key with an empty value stays empty.
        const auto text = [&](const QString& name, const char* fallback) {
            return file.value(name, fallback).toString();
        };
        // The network address has a section of its own that printers refer to: an id of 3 leads to
        // "applicationEntity3/Title".
        const QString entity = "applicationEntity" + text(key + "idApplicationEntity", "") + '/';
        // The order must be that of the members in TDicomPrintModule. All are strings, so the
        // compiler wouldn't notice two that changed places.
        printers.push_back({text(key + "name", ""), text(key + "filmDestination", "PROCESSOR"),
                            text(key + "mediumType", "PAPER"), text(key + "filmSize", "A4"),
                            text(key + "magnificationType", "NONE"), text(key + "polarity", "NORMAL"),
                            text(key + "borderDensity", "WHITE"), text(key + "RequestedDecimateCropBehavior", "CROP"),
                            text("commonSettings/AEtitleSCU", "QUVERO"), text(entity + "Title", "PRINTER_AET"),
                            text(entity + "Hostname", "127.0.0.1"), text(entity + "Port", "104")});
    }
    return printers;
}

Status CreateDICOMPrintXml(const QString& path, const QString& image, const TDicomPrintModule& printer, bool landscape,
                           int copies) {
    // The file appears under its name only with commit(), which also reports errors from writing,
    // so the program doesn't find half a job.
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return Fail(Failure::Kind::Io, (tr("Can not open export file ") + path).toStdString());
    QXmlStreamWriter xml(&file);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement("config");
    for (const auto& [name, text] : std::initializer_list<std::pair<const char*, QString>>{
             {"ImageFilename", image},
             {"TcpPortNumber", printer.TcpPortNumber},
             {"IpAddress", printer.IpAddress},
             {"LocalAET", printer.LocalAET},
             {"PrinterAET", printer.PrinterAET},
             {"NumberOfCopies", QString::number(copies)},
             {"MediumType", printer.MediumType},
             {"FilmDestination", printer.FilmDestination},
             {"FilmSizeID", printer.FilmSize},
             {"MagnificationType", printer.MagnificationType},
             {"RequestedDecimateCropBehavior", printer.CropBehavior},
             {"FilmOrientation", landscape ? "LANDSCAPE" : "PORTRAIT"},
             {"BorderDensity", printer.BorderDensity},
             {"Polarity", printer.Polarity},
             {"ImageSizePercent", "100"}})
        xml.writeTextElement(name, text);
    xml.writeEndElement();
    xml.writeEndDocument();
    if (!file.commit()) return Fail(Failure::Kind::Io, (tr("Can not open export file ") + path).toStdString());
    return {};
}

static Status Run(const QString& program, const QString& job) {
    QProcess process;
    QEventLoop loop;
    QObject::connect(&process, qOverload<int, QProcess::ExitStatus>(&QProcess::finished), &loop, &QEventLoop::quit);
    // A program that can't be started never emits finished, so the loop has to end on errors too.
    QObject::connect(&process, &QProcess::errorOccurred, &loop, &QEventLoop::quit);
    process.setWorkingDirectory(QCoreApplication::applicationDirPath());
    process.start(program, {"-PRINT:" + job});
    // If start() has failed at once, quit() came before exec() and was lost, and the loop would
    // wait forever. Without user input the windows still repaint, but nobody can click in them
    // meanwhile.
    if (process.state() != QProcess::NotRunning) loop.exec(QEventLoop::ExcludeUserInputEvents);
    // UnknownError is what QProcess reports as long as nothing has gone wrong. A crash changes it,
    // and a program that fails in an orderly way shows it in its exit code.
    if (process.error() == QProcess::UnknownError && process.exitCode() == 0) return {};
    return Fail(Failure::Kind::Io, tr("The page was not printed.").toStdString());
}

/// The pages hold the patient's name, so none stays behind.
static Status Print(const Report& report, const TDicomPrintModule& printer, int copies) {
    // The folder is deleted with its contents on every return, so the program must be done with
    // the files when it exits.
    const QTemporaryDir folder;
    const auto pages = PrintPagesToFiles(report, folder.filePath("report.png"));
    if (!pages) return tl::unexpected(pages.error());
    const QString program = ReadStringSetting("Custom", "dicomAPPOption", ""), job = folder.filePath("dicomprint.xml");
    const bool landscape = report.PageSize.width() > report.PageSize.height();
    // Each page overwrites the same job file, which works because Run waits for the program. Pages
    // before a failure are already sent.
    for (const QString& page : *pages) {
        if (const Status written = CreateDICOMPrintXml(job, page, printer, landscape, copies); !written) return written;
        if (const Status printed = Run(program, job); !printed) return printed;
    }
    return {};
}

void Show(const Report& report, QWidget* parent) {
    const std::vector<TDicomPrintModule> printers =
        ReadDICOMPrintConfig(ReadStringSetting("Custom", "dicomCFGOption", ""));
    if (printers.empty() || !QFileInfo(ReadStringSetting("Custom", "dicomAPPOption", "")).isExecutable()) {
        xError::ShowError(tr("No DICOM printer is set up."), tr("DICOM Print"), false, parent);
        return;
    }
    const auto dimming = xBackgroundOverlay::ShowScoped(parent, 0.5);
    QDialog dialog(parent);
    QVBoxLayout* const column = dialogform::Column(dialog, "dicomPrintForm", tr("DICOM Print"), {420, 190});
    auto* const form = new QFormLayout;
    column->addLayout(form, 1);
    auto* const printer = Named(new QComboBox, "printerName");
    // One entry for each printer in the same order, since the index of the chosen row picks the
    // printer below.
    for (const TDicomPrintModule& one : printers) printer->addItem(one.Name + " [" + one.FilmSize + ']');
    form->addRow(tr("Printer"), printer);
    auto* const copies = Named(new WholeNumberBox, "numberOfCopies");
    copies->setRange(1, 99);
    form->addRow(tr("Number of copies"), copies);
    dialogform::AddAnswers(dialog, column);
    if (dialog.exec() != QDialog::Accepted) return;
    QApplication::setOverrideCursor(Qt::BusyCursor);
    const Status printed = Print(report, printers[std::size_t(printer->currentIndex())], copies->value());
    QApplication::restoreOverrideCursor();
    Succeeded(printed, tr("DICOM Print"), parent);
}

}  // namespace dicomprint
