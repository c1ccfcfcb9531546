#pragma once

class QWidget;

/// Lets the user describe a problem and sends the report with what they chose to include. Without a server it becomes
/// a file.
void ReportIssue(QWidget* parent);

/// After a crash, asks once whether a report of it is wanted. Call it when the first window stands.
void OfferCrashReport(QWidget* parent);

/// Lets the crash handler picture windows. Call it after its set-up.
void InstallCrashPictures();
