#pragma once

#include <QString>
#include <vector>

#include "foundation/Result.h"

class QWidget;
class Report;

/// Prints reports on DICOM printers through the program that the clinic has for that.
namespace dicomprint {

/// A printer as the clinic's configuration file describes it.
struct TDicomPrintModule {
    QString Name, FilmDestination, MediumType, FilmSize, MagnificationType, Polarity, BorderDensity, CropBehavior;
    QString LocalAET, PrinterAET, IpAddress, TcpPortNumber;
};

/// File and program are named in the settings.
bool IsConfigured();
std::vector<TDicomPrintModule> ReadDICOMPrintConfig(const QString& path);
/// What the printing program reads for one page.
Status CreateDICOMPrintXml(const QString& path, const QString& image, const TDicomPrintModule& printer, bool landscape,
                           int copies);
/// Asks for printer and copies, and prints.
void Show(const Report& report, QWidget* parent);

}  // namespace dicomprint
