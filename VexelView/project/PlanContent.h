#pragma once

#include <QStringList>

#include "VexelView/project/PlanFiles.h"

class TMainForm;

/// What a planning window holds, in the project's documents and back.
class PlanContent {
public:
    explicit PlanContent(TMainForm& form) : m_form(form) {}

    /// Fails when an object of the plan can't be written.
    Result<PlanRecord> Take(const QString& projectName);
    /// Adds a plan to a window that was just opened. Returns what couldn't be restored, in sentences for the user.
    QStringList Restore(PlanDocuments plan, const QString& second);
    /// What comes next is a new plan.
    void Forget();

private:
    void SaveState(xVarororAzerudiDocument& document) const;
    void SaveTemplates(xVarororAzerudiDocument& document) const;
    void SaveSummary(xVarororAzerudiDocument& document) const;
    void KeepUnknown(PlanRecord& record) const;
    void RestoreTexts(const xVarororAzerudiDocument& document);
    void RestoreTemplates(const xVarororAzerudiDocument& document);
    void RestoreLayout(const xVarororAzerudiDocument& document);
    void RestoreCamera(const xVarororAzerudiDocument& document);
    void RestoreCrop(const xVarororAzerudiDocument& document);
    QString TemplatePath(const QString& name) const;

    TMainForm& m_form;
    int m_version = 0;
    PlanDocuments m_opened;  // for what this version doesn't know
};
