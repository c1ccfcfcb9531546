#pragma once

#include <QObject>
#include <memory>

#include "VexelOpen/study/LoadRequest.h"
#include "foundation/Result.h"

class TDatabase;

/// Brings studies and projects into the planner. The program has one; it opens one thing at a time.
class TLoader : public QObject {
    Q_OBJECT

public:
    /// What browser and planner share; each may be missing.
    struct Services {
        ssc::Client* client = nullptr;
        STLLibraryManager* library = nullptr;
        ProjectController* projects = nullptr;
    };
    /// The lists must outlive the loader.
    TLoader(PlannerSource planner, TDatabase& database, Services services);
    ~TLoader() override;

    LoadQuestions questions;

    /// Reads on a worker while events go on, then hides `browser` and returns when the planner has closed.
    /// Fails with the sentence to show, or as cancelled.
    Status LoadFiles(const LoadRequest& request, QWidget* browser);
    /// Lets the user look through the planner's asset library and import into it.
    Status showLibrary();
    bool isBusy() const;
    /// File that the last conversion wrote.
    QString convertedProjectFile() const;

public slots:
    void abortLoading();

signals:
    void updateProgress(const QString& text, double percent);
    /// The planner has closed and may have written projects.
    void updateProjectsTable();
    /// The planner has saved a picture: id of the study, its file.
    void imageSaved(const QString& study, const QString& file);

private:
    struct Data;
    std::unique_ptr<Data> m;
};
