#pragma once

#include <QList>
#include <QString>
#include <QStringList>

class QJsonObject;

/// The answers that a recording has for file dialogs.
namespace replay {

enum DialogMode : int { OpenFile = 0, OpenFiles = 1, SaveFile = 2, ExistingDirectory = 3 };
QString ToString(DialogMode mode);

struct ReplayDialog {
    DialogMode mode = OpenFile;
    bool anyMode = false;  ///< a hand-written answer suits every dialog
    QString caption;
    QString filter;
    QString selectedFilter;
    QStringList paths;
    QString outputName;
    bool canceled = false;
    bool output = false;
};

class ReplayDialogs {
public:
    void Load(const QString& recordingFile);
    void Add(const QJsonObject& answer);
    void Begin();
    void End();

    bool IsActive() const { return m_replaying && !m_answers.isEmpty(); }
    bool Names(const QString& windowTitle) const;

    /// The answer to the next dialog: paths, none after a cancel or an error.
    QStringList Answer(DialogMode mode, const QString& caption, QString* selectedFilter);

    QString error;  ///< the first one

private:
    const ReplayDialog* Consume(DialogMode mode, const QString& caption);
    QStringList Inputs(const ReplayDialog& answer);
    QString Output(const ReplayDialog& answer, int index, bool isDirectory) const;
    void Fail(const QString& text);

    QList<ReplayDialog> m_answers;
    QString m_recordingFile;
    int m_next = 0;
    bool m_replaying = false;
};

/// A path in the folder that doesn't exist yet, made from this name.
QString UniqueChildPath(const QString& folder, const QString& name);

}  // namespace replay
