/*
 * Writes a window's text lines through an xLogger, framed by a first and a last line. The vector
 * methods build one text and pass it to writeStringToLog, which drops it when the log is off or
 * has no logger.
 */
#include "foundation/log/TSimpleLogger.h"

#include "foundation/log/openLogger.h"
#include "foundation/paths/folders.h"

TSimpleLogger::TSimpleLogger() = default;

TSimpleLogger::TSimpleLogger(const QString& fileName) : m_enabled(1) {
    m_logger =
        logging::OpenLogger({fileName.toStdString(), (getUserTempDir() + fileName).toStdString(), false, true, true});
    writeStringToLog("Log Started");
}

TSimpleLogger::~TSimpleLogger() {
    // Gives a disabled log its last line too.
    m_enabled = 1;
    writeStringToLog("Log Ended");
}

void TSimpleLogger::setEnabled(int enabled) {
    // Written first, as nothing gets through once the flag is 0.
    if (enabled == 0) writeStringToLog("TSimpleLogger Disabled. Please contact support for help.");
    m_enabled = enabled;
}

void TSimpleLogger::writeStringToLog(const QString& text) {
    if (m_enabled && m_logger) m_logger->info(text.toStdString());
}

void TSimpleLogger::writeVectorToLog(const QString& label, const double* values, int count) {
    QString line = label;
    for (int i = 0; i < count; ++i) line += QString::number(values[i], 'g', 6) + ' ';
    writeStringToLog(line);
}

void TSimpleLogger::writeVectorArrawToLog(const QString& label, const double (*points)[3], int count) {
    QString text = label + '\n';
    for (int i = 0; i < count; ++i) {
        // Point 0 at (1, 2.5, 0) becomes "[0]:1, 2.5, 0, ".
        text += '[' + QString::number(i) + "]:";
        for (const double value : points[i]) text += QString::number(value, 'g', 6) + ", ";
        text += '\n';
    }
    writeStringToLog(text);
}
