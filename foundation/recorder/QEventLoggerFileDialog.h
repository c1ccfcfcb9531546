#pragma once

#include <QFileDialog>
#include <QStringList>
#include <optional>

class QJsonArray;

/// Qt's file dialogs for everything that has to work in replays: a replay that brings answers shows no
/// dialog and gives the next one of them. Inputs come from the recording, outputs go to a new folder
/// beside it. Without an answer that fits, the caller gets an empty result, as after a cancel, and the
/// replay fails. For the GUI thread.
class QEventLoggerFileDialog {
public:
    static QString getOpenFileName(QWidget* parent = nullptr, const QString& caption = {}, const QString& dir = {},
                                   const QString& filter = {}, QString* selectedFilter = nullptr,
                                   QFileDialog::Options options = {});
    static QStringList getOpenFileNames(QWidget* parent = nullptr, const QString& caption = {}, const QString& dir = {},
                                        const QString& filter = {}, QString* selectedFilter = nullptr,
                                        QFileDialog::Options options = {});
    static QString getSaveFileName(QWidget* parent = nullptr, const QString& caption = {}, const QString& dir = {},
                                   const QString& filter = {}, QString* selectedFilter = nullptr,
                                   QFileDialog::Options options = {});
    static QString getExistingDirectory(QWidget* parent = nullptr, const QString& caption = {}, const QString& dir = {},
                                        QFileDialog::Options options = QFileDialog::ShowDirsOnly);

    /// For windows that embed a file dialog: the answer to use instead of showing it, or nothing.
    static std::optional<QStringList> replayOpenFileNames(const QString& caption, QString* selectedFilter);

    // For the replay.
    /// Replaces the answers. Paths in them are relative to the recording's folder.
    static void LoadReplayDialogs(const QString& recordingFile, const QJsonArray& answers);
    static void AddReplayDialogs(const QJsonArray& answers);
    static void BeginReplay();
    static void EndReplay();
    static bool HasReplayError();
    static QString TakeReplayError();
    /// Answers a dialog that its caller shows by itself. Without answers it stays open.
    static void AnswerShownDialog(QFileDialog& dialog);
    /// The event went to a file dialog, which isn't shown now.
    static bool ShouldSkipReplayEvent(const QString& topLevelClassName, const QString& topLevelWindowTitle);
};
