/*
 * Gives file dialogs recorded answers during a replay and passes the calls on to QFileDialog
 * otherwise. The get functions return an answer without showing anything, while AnswerShownDialog
 * fills in a dialog that its caller has already opened. All of them draw on one shared
 * ReplayDialogs, so the order of the calls decides who gets which answer. LoadReplayDialogs comes
 * first, then BeginReplay, and EndReplay after the last event.
 */
#include "foundation/recorder/QEventLoggerFileDialog.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QLineEdit>

#include "foundation/recorder/ReplayDialogs.h"

using namespace replay;

namespace {

ReplayDialogs& Dialogs() {
    // Built at first use and kept until the program ends, because the class has only static
    // functions and no object to hold it.
    static ReplayDialogs dialogs;
    return dialogs;
}

QString First(const QStringList& paths) {
    // An empty list gives an empty string, which callers already know from a cancelled dialog.
    return paths.value(0);
}

DialogMode ModeOf(const QFileDialog& dialog) {
    // The accept mode is tested first: a save dialog often has the file mode AnyFile and would
    // pass for OpenFile below.
    if (dialog.acceptMode() == QFileDialog::AcceptSave) return SaveFile;
    if (dialog.fileMode() == QFileDialog::ExistingFiles) return OpenFiles;
    return dialog.fileMode() == QFileDialog::ExistingFile || dialog.fileMode() == QFileDialog::AnyFile
               ? OpenFile
               : ExistingDirectory;
}

}  // namespace

QString QEventLoggerFileDialog::getOpenFileName(QWidget* parent, const QString& caption, const QString& dir,
                                                const QString& filter, QString* selectedFilter,
                                                QFileDialog::Options options) {
    if (Dialogs().IsActive()) return First(Dialogs().Answer(OpenFile, caption, selectedFilter));
    return QFileDialog::getOpenFileName(parent, caption, dir, filter, selectedFilter, options);
}

QStringList QEventLoggerFileDialog::getOpenFileNames(QWidget* parent, const QString& caption, const QString& dir,
                                                     const QString& filter, QString* selectedFilter,
                                                     QFileDialog::Options options) {
    if (auto answer = replayOpenFileNames(caption, selectedFilter)) return *answer;
    return QFileDialog::getOpenFileNames(parent, caption, dir, filter, selectedFilter, options);
}

QString QEventLoggerFileDialog::getSaveFileName(QWidget* parent, const QString& caption, const QString& dir,
                                                const QString& filter, QString* selectedFilter,
                                                QFileDialog::Options options) {
    if (Dialogs().IsActive()) return First(Dialogs().Answer(SaveFile, caption, selectedFilter));
    return QFileDialog::getSaveFileName(parent, caption, dir, filter, selectedFilter, options);
}

QString QEventLoggerFileDialog::getExistingDirectory(QWidget* parent, const QString& caption, const QString& dir,
                                                     QFileDialog::Options options) {
    if (Dialogs().IsActive()) return First(Dialogs().Answer(ExistingDirectory, caption, nullptr));
    return QFileDialog::getExistingDirectory(parent, caption, dir, options);
}

std::optional<QStringList> QEventLoggerFileDialog::replayOpenFileNames(const QString& caption,
                                                                       QString* selectedFilter) {
    // Nothing means that no answers are active and the caller should show its dialog. An empty
    // list is different: it is the answer itself, to be treated as a cancel.
    if (!Dialogs().IsActive()) return std::nullopt;
    return Dialogs().Answer(OpenFiles, caption, selectedFilter);
}

void QEventLoggerFileDialog::LoadReplayDialogs(const QString& recordingFile, const QJsonArray& answers) {
    Dialogs().Load(recordingFile);
    AddReplayDialogs(answers);
}

void QEventLoggerFileDialog::AddReplayDialogs(const QJsonArray& answers) {
    // Entries that aren't objects are passed over without an error. Called directly, this adds to
    // the answers that are there.
    for (const QJsonValue answer : answers)
        if (answer.isObject()) Dialogs().Add(answer.toObject());
}

void QEventLoggerFileDialog::AnswerShownDialog(QFileDialog& dialog) {
    if (!Dialogs().IsActive()) return;
    QString filter;
    QStringList paths = Dialogs().Answer(ModeOf(dialog), dialog.windowTitle(), &filter);
    auto* const field = dialog.findChild<QLineEdit*>("fileNameEdit");
    // The line edit belongs to Qt's own dialog; a native one has none. Rejecting closes the
    // dialog, so its caller doesn't wait for a user.
    if (paths.isEmpty() || !field) return dialog.reject();
    // The filter goes before the name, because in a save dialog Qt may change the suffix of a name
    // that is already in the field.
    if (!filter.isEmpty()) dialog.selectNameFilter(filter);
    // Otherwise accepting an existing file would open a question that no recorded event answers.
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    // Qt reads several names from one field if each is quoted, as in "a.stl" "b.stl"; a single
    // path goes in as it is.
    field->setText(paths.size() == 1 ? First(paths) : '"' + paths.join("\" \"") + '"');
    // accept is protected in QFileDialog, so it is called by name as a slot.
    QMetaObject::invokeMethod(&dialog, "accept");
}

void QEventLoggerFileDialog::BeginReplay() {
    Dialogs().Begin();
}

void QEventLoggerFileDialog::EndReplay() {
    Dialogs().End();
}

bool QEventLoggerFileDialog::HasReplayError() {
    return !Dialogs().error.isEmpty();
}

QString QEventLoggerFileDialog::TakeReplayError() {
    // Reading the error also clears it, so it is reported once and HasReplayError is false
    // afterwards.
    return std::exchange(Dialogs().error, {});
}

bool QEventLoggerFileDialog::ShouldSkipReplayEvent(const QString& topLevelClassName,
                                                   const QString& topLevelWindowTitle) {
    // Without active answers real dialogs appear, and their events must be replayed. The title
    // catches dialogs whose class gives no hint.
    return Dialogs().IsActive() &&
           (topLevelClassName.contains("QFileDialog") || topLevelClassName == "TImportFromFileWidget" ||
            Dialogs().Names(topLevelWindowTitle));
}
