/*
 * Carries one window's plan between memory and its project files. A save settles the name and the
 * form, has m_content take a record and gives it to WritePlan; opening runs ReadPlan and has
 * m_content restore the result. Background saves take the record in the same way but write on
 * another thread. m_writing holds that job, and whatever touches the files next waits for it.
 * m_damaged carries what opening found to later saves, which then ask before they overwrite.
 */
#include "VexelView/project/TPlannerProject.h"

#include <QApplication>
#include <QDir>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/project/CustomViewFile.h"
#include "VexelView/project/PlanSums.h"
#include "VexelView/project/TProjectAutoSave.h"
#include "VexelView/views/CustomViews.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/files/TDirManip.h"
#include "foundation/log/tLog.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TProgressSplash.h"
#include "foundation/widgets/xError.h"

TPlannerProject::TPlannerProject(TMainForm& form) : m_form(form), m_content(form) {}

// The autosave goes first because its own destructor calls FinishWriting on this object. The
// second wait covers a background write without an autosave, whose task still uses `this`.
TPlannerProject::~TPlannerProject() {
    m_autosave.reset();
    FinishWriting();
}

IxCadProject* TPlannerProject::Cad() const {
    return dynamic_cast<IxCadProject*>(m_form.Cad.get());
}

// Changes in the window or in the design count alike, but an S_MODE other than 0 makes the answer
// false whatever has changed.
bool TPlannerProject::ShouldProjectBeSaved() const {
    return (m_form.IsModified() || (Cad() && Cad()->IsModified())) && ReadIntegerSetting("Custom", "S_MODE", 0) == 0;
}

// Saving.

/// A project that is kept as tagged text stays so, a new one becomes JSON.
static void ChooseForm(const QString& folder, const QString& name) {
    const QString summary = xProjectFileUtil::GetMobilePath(folder, name);
    // Tagged text is kept only if the summary exists without a .json beside it. With both, or with
    // neither, the result is JSON. The setting is static, so it holds for saves that follow,
    // whoever makes them.
    xVarororAzerudiDocument::SetSaveAsJson(QFile::exists(summary + ".json") || !QFile::exists(summary));
}

/// A new folder is as open as the one that it is in.
static void MakeFolder(const QString& folder) {
    // cleanPath drops the trailing slash. With it, QFileInfo::path() would give the folder itself
    // instead of its parent, and the permissions below would be compared with themselves.
    const QString path = QDir::cleanPath(folder);
    if (QFileInfo::exists(path) || !QDir().mkpath(path)) return;
    // The & can only take rights away: a folder made as 755 inside one with 750 ends up as 750.
    QFile::setPermissions(path, QFile::permissions(path) & QFile::permissions(QFileInfo(path).path()));
}

static QString ProposedName(const TMainForm& form) {
    if (!form.ProjectName().isEmpty()) return form.ProjectName();
    const QString patient = ReadableName(form.Volume()->PatientName);
    QString name = patient.isEmpty() ? "project1" : patient + "_project1";
    TDirManip::validateFileName(name);
    return name;
}

// False means that nothing new was saved: refused, cancelled or failed. SwitchProjectFile relies
// on this to keep the present plan in the window.
bool TPlannerProject::SaveProjectFile(const QString& name) {
    if (m_form.IsCDMode()) {
        xError::ShowError(TMainForm::tr("This patient can only be looked at here, so the project can't be saved."),
                          TMainForm::tr("Warning"), false, &m_form);
        return false;
    }
    if (const QString reason = m_form.GetPage().unsavable; !reason.isEmpty()) {
        xError::ShowError(reason, TMainForm::tr("Warning"), false, &m_form);
        return false;
    }
    const QString proposed = ProposedName(m_form), folder = m_form.ProjectFolder();
    // Has to come before the dialog, which sets the form itself; afterwards it would undo the
    // user's choice.
    ChooseForm(folder, name.isEmpty() ? proposed : name);
    // A name that was passed in leaves updatesOrder false, so only a save through the dialog can
    // reach the production order.
    SaveChoice chosen{xProjectFileUtil::GetProjectName(name)};
    if (name.isEmpty()) chosen = AskProjectName(proposed, OrderOf(), &m_form);
    TDirManip::validateFileName(chosen.name);
    // The order matters: the name is tested once it is validated, which also catches a cancelled
    // dialog, and nothing is written before MayReplace agrees.
    if (chosen.name.isEmpty() || !MayReplace(chosen.name, name.isEmpty()) || !Write(chosen.name)) return false;
    // Comes after Write, which has set the project name that is sent. A failed update is reported,
    // but the save still counts as done.
    if (chosen.updatesOrder) UpdateOrder();
    return true;
}

/// Without a connection it is saved as any other; the patient list sends it later.
OrderedProject TPlannerProject::OrderOf() const {
    const PlannerServices& services = m_form.Services;
    if (!services.Extra.cloudId || !ProductionOrders::installed().user()) return OrderedProject::No;
    if (services.SaveMode == EProjectSaveMode::DeepLink) return OrderedProject::Linked;
    return services.SaveMode == EProjectSaveMode::ZazadazOrder ? OrderedProject::Listed : OrderedProject::No;
}

// Needs a cloudId, which is dereferenced without a test; OrderOf answers No when there is none.
void TPlannerProject::UpdateOrder() {
    const Status sent = ProductionOrders::installed().update(*m_form.Services.Extra.cloudId, m_form.ProjectFolder(),
                                                             m_form.ProjectName());
    Succeeded(sent, TMainForm::tr("The project is saved, but the production order wasn't updated."), &m_form);
}

// `chosen` is true when the name comes from the dialog. Saving again under the project's own name
// needs no question, unless that project was opened with parts missing.
bool TPlannerProject::MayReplace(const QString& name, bool chosen) {
    constexpr int readOnly = 128;
    // The flag locks only the name that is open; the same plan may be saved under another one.
    if ((m_form.Services.Flags & readOnly) && name == m_form.ProjectName()) {
        xError::ShowError(TMainForm::tr("This project is read-only. Please save it under another name."),
                          TMainForm::tr("Project is read-only"), false, &m_form);
        return false;
    }
    const bool damaged = !m_damaged.isEmpty() && name == m_damaged;
    // A damaged project is asked about even if PrExists doesn't find it, since its main file may
    // be the part that is missing.
    if (!xProjectFileUtil::PrExists(m_form.ProjectFolder(), name) && !damaged) return true;
    if (!damaged && (!chosen || name == m_form.ProjectName())) return true;
    QString question = TMainForm::tr("Do you want to overwrite old Project file?");
    if (damaged)
        question =
            TMainForm::tr("Parts of this project could not be read. Saving under its name removes them for good.") +
            '\n' + question;
    // ShowError answers 0 when the user agrees.
    return xError::ShowError(question, TMainForm::tr("Overwrite"), true, &m_form) == 0;
}

bool TPlannerProject::Write(const QString& name) {
    // A background write may still be busy in the same folder, so it has to end before this one
    // takes the plan and writes.
    FinishWriting();
    if (BeforeSave) BeforeSave();
    const QString folder = m_form.ProjectFolder();
    CrashHandler::setCurrentProjectLocation(folder + name);
    TProgressSplash splash(TMainForm::tr("Saving objects"), &m_form);
    splash.setValue(0);
    Status saved;
    try {
        auto record = m_content.Take(name);
        if (record) {
            splash.setTitle(TMainForm::tr("Saving image data"));
            // Stops at 99, so that the bar is full only when WritePlan has returned; 0.5 shows as
            // 49.
            Job job([&splash](double done) { splash.setValue(int(done * 99)); });
            MakeFolder(folder);
            saved = WritePlan(folder, name, std::move(*record), m_voxels, false, job);
        } else {
            saved = tl::unexpected(record.error());
        }
    } catch (const std::exception& problem) {
        // Exceptions become a Status, so both kinds of failure reach the user through Report and
        // leave the marks for unsaved changes as they are.
        saved = Fail(Failure::Kind::Internal, problem.what());
    }
    splash.setValue(100);
    if (!saved) {
        Report(saved.error());
        return false;
    }
    // FinishWriting waits for the thread, but the result of that write is dispatched and may
    // arrive later. The new count keeps it from announcing an autosave that the next line
    // withdraws.
    ++m_saves;
    TProjectAutoSave::withdraw();
    m_damaged.clear();
    m_form.SetProject(folder, name);
    m_form.Item3DCollection->SetModified(false);
    m_form.Item2DCollection->SetModified(false);
    m_form.Volume()->SetModified(false);
    if (Cad()) Cad()->SetSaved();
    ShareCustomViews(folder);
    return true;
}

void TPlannerProject::ShareCustomViews(const QString& folder) {
    CustomViews& views = m_form.LayoutManager->Get3DWindow()->Widget3D()->GetCustomViews();
    // Without an opened project, or after a failed reading, the window doesn't know the views on
    // disk. They are read before the first writing; if that fails, the file is left alone and the
    // next save tries again.
    if (!m_viewsRead && !LoadCustomViews(folder, views)) return;  // the user's other projects may still need them
    m_viewsRead = true;
    if (const Status saved = SaveCustomViews(folder, views); !saved)
        m_form.ReportError(TMainForm::tr("Error saving custom orientation menu!"));
}

void TPlannerProject::Report(const Failure& failure) {
    tLog->writeStringToLog("Project was not saved: " + QString::fromStdString(failure.text));
    xError::ShowError(TMainForm::tr("Project was not saved!\nPlease check disk space, user rights or try using "
                                    "SHORTER project name and try again.") +
                          "\n\n" + QString::fromStdString(failure.text),
                      TMainForm::tr("Error"), false, &m_form);
}

// Only a last part that is a number from 1 up is counted on: "plan" gives "plan_1", "plan_1" gives
// "plan_2", but "plan_a" gives "plan_a_1" because toInt returns 0 for it.
QString TPlannerProject::CloneName(const QString& name) {
    QStringList parts = name.split('_');
    const int number = parts.size() > 1 ? parts.last().toInt() : 0;
    if (number < 1) return name + "_1";
    parts.last() = QString::number(number + 1);
    return parts.join('_');
}

bool TPlannerProject::CloneProjectFile() {
    // One that has no name yet gets its first.
    return SaveProjectFile(m_form.ProjectName().isEmpty() ? QString() : CloneName(m_form.ProjectName()));
}

// Opening.

bool TPlannerProject::LoadProjectFile(const QString& path, const QString& second) {
    // A background save may be replacing files in the folder that is about to be read.
    FinishWriting();
    const QString folder = QFileInfo(path).absolutePath() + '/', name = xProjectFileUtil::GetProjectName(path);
    QStringList problems;
    // Starts as true so that an exception from ReadPlan counts as damage, too.
    bool damaged = true;  // objects that only this version can't read are kept, files aren't
    SetGlobalCursor(Qt::BusyCursor);
    try {
        // The voxels are checked while the window takes up the plan.
        const std::span<const short> voxels = std::as_const(*m_form.Volume()).GetMainImageArray();
        // If something below throws, the destructor of this future waits for the thread, so the
        // summing doesn't go on after the function is left.
        auto shown = std::async(std::launch::async, [voxels] { return SumOfVoxels(voxels); });
        PlanDocuments plan = ReadPlan(folder, name);
        // Copied now because the plan is moved into Restore before the sum is needed.
        const std::string planned = plan.VoxelSum;
        damaged = !plan.Problems.isEmpty();
        const Status cad = Cad() ? Cad()->OpenFiles(folder, name) : Status();
        problems = m_content.Restore(std::move(plan), second);
        if (!cad) {
            damaged = true;
            problems << QString::fromStdString(cad.error().text);
        }
        CustomViews& views = m_form.LayoutManager->Get3DWindow()->Widget3D()->GetCustomViews();
        m_viewsRead = LoadCustomViews(folder, views).has_value();
        if (!m_viewsRead) problems << TMainForm::tr("Error loading custom orientation menu!");
        const std::string sum = shown.get();
        // A plan without a recorded sum is neither checked nor called damaged. m_voxels then stays
        // as it was.
        if (!planned.empty() && IsSumOfVoxels(planned, voxels, sum)) {
            // Keeps the sum that was just computed, not the recorded one, which may be of an older
            // kind that IsSumOfVoxels also accepts. Later saves compare with this to find out
            // whether the voxels are already on disk.
            m_voxels = VoxelFile::At(xProjectFileUtil::GetPrInfoPath(folder, name), sum);
        } else if (!planned.empty()) {
            damaged = true;
            problems << TMainForm::tr("The image data is not as it was saved. It may be damaged.");
        }
    } catch (const std::exception& problem) {
        problems << QString(problem.what());
    }
    // Outside the try block, so that the cursor comes back after an exception as well.
    QApplication::restoreOverrideCursor();
    // MayReplace asks before a save under this name, as it would remove what couldn't be read.
    m_damaged = damaged ? name : QString();
    m_form.SetProject(folder, name);
    m_form.Draw();
    if (problems.isEmpty()) return true;
    tLog->writeStringToLog("Project opened with problems: " + problems.join(' '));
    xError::ShowError(TMainForm::tr("The project was opened as far as possible.") + '\n' + problems.join('\n'),
                      TMainForm::tr("Warning"), false, &m_form, false, true);
    return true;
}

// The first jaw has no suffix of its own, so switching goes back and forth: "plan" with maxilla
// true becomes "plan(Mandible)", and that becomes "plan" again, whatever `maxilla` says.
QString TPlannerProject::OppositeName(const QString& name, bool maxilla) {
    for (const char* const jaw : {"(Maxilla)", "(Mandible)"}) {
        if (name.contains(jaw)) return QString(name).remove(jaw);
    }
    return name + (maxilla ? "(Mandible)" : "(Maxilla)");
}

bool TPlannerProject::SwitchProjectFile() {
    if (!m_form.GetCurrentCPR()) {
        m_form.ReportError(TMainForm::tr("Please define CPR curve first."));
        return true;
    }
    if (m_form.Cad && !m_form.Cad->MayLeave()) return true;
    const QString folder = m_form.ProjectFolder();
    const bool saved = !m_form.ProjectName().isEmpty() && xProjectFileUtil::PrExists(folder, m_form.ProjectName());
    // The plan needs a name and files before it is left, even if nothing has changed, because the
    // other jaw's name is derived from it below.
    if ((!saved || ShouldProjectBeSaved()) && !SaveProjectFile({})) return false;
    const QString other = OppositeName(m_form.ProjectName(), m_form.IsMaxillaOrientation());
    m_form.Tools.SetTool(TActiveTool::None);
    m_form.ClearUndoStack();  // its steps belong to the plan that goes
    if (xProjectFileUtil::PrExists(folder, other)) {
        // The items are emptied before loading, so that none of this jaw's stay beside those of
        // the other.
        m_form.Item3DCollection->DeleteAllItems();
        m_form.Item2DCollection->DeleteAllItems();
        if (!LoadProjectFile(xProjectFileUtil::GetPrPath(folder, other), {})) return false;
        m_form.OnChangeItemCount();
        return true;
    }
    // There is no project for the other jaw yet, so it starts from the objects in the window. The
    // cast to a reference throws if the collection is of another type.
    dynamic_cast<TItem3DCollection&>(*m_form.Item3DCollection).CreateOpossiteObjectSetup();
    m_form.Item2DCollection->DeleteAllItems();
    m_content.Forget();
    if (Cad()) {
        if (const Status emptied = Cad()->OpenFiles({}, {}); !emptied) Report(emptied.error());
    }
    m_damaged.clear();
    m_form.LayoutManager->SetLayoutType(_WIZARD_TRIM_LAYOUT);
    m_form.SetProject(folder, other);
    // The new jaw is only in memory so far; the mark makes it count as unsaved.
    m_form.Item3DCollection->SetModified(true);
    m_form.Draw();
    return true;
}

// In the background.

void TPlannerProject::StartAutosave() {
    if (m_form.IsCDMode()) return;
    if (m_autosave) return m_autosave->readIntervals();  // what is saved already stays
    FileSwitch::CleanUp(m_form.ProjectFolder().toStdString());
    m_autosave = std::make_unique<TProjectAutoSave>(*this);
}

void TPlannerProject::TriggerAutosave() {
    if (m_autosave) m_autosave->triggerAutoSave();
}

void TPlannerProject::FinishWriting() {
    // get() leaves the future invalid, so a second call returns at once.
    if (m_writing.valid()) m_writing.get();
}

void TPlannerProject::SaveAside(const QString& name, std::function<void()> done) {
    FinishWriting();
    const QString folder = m_form.ProjectFolder();
    ChooseForm(folder, name);
    // Remembers the number of user saves at the start. If it has grown by the end, `done` isn't
    // called, because the user's own save is newer.
    const auto finish = [this, saves = m_saves, done = std::move(done)](const Status& saved, const VoxelFile& voxels) {
        if (saved) {
            m_asideVoxels = voxels;
            if (saves == m_saves) done();
        } else if (!m_reported) {
            Report(saved.error());
        }
        // After failure, failure, success, failure, the user hears of the first and the last.
        m_reported = !saved;  // once is enough while it lasts
    };
    auto record = m_content.Take(name);
    if (!record) return finish(tl::unexpected(record.error()), {});
    // The project's own voxel file is preferred; otherwise the one from the last background save
    // may do.
    VoxelFile known = m_voxels.Holds(record->VoxelSum) ? m_voxels : m_asideVoxels;
    if (!known.Holds(record->VoxelSum)) {
        // The record only points at the window's voxels, which may change while the thread writes.
        // A copy is made just when no known file holds them, as it can be large; Owner keeps it
        // alive as long as the record.
        const auto copy = std::make_shared<std::vector<short>>(record->Voxels.begin(), record->Voxels.end());
        record->Voxels = *copy;
        record->Owner = copy;
    }
    // Folder, name and record are captured by value, so the thread doesn't read the window.
    m_writing =
        std::async(std::launch::async, [this, folder, name, record = std::move(*record), known, finish]() mutable {
            Status saved;
            try {
                MakeFolder(folder);
                saved = WritePlan(folder, name, std::move(record), known, true);
            } catch (const std::exception& problem) {
                saved = Fail(Failure::Kind::Internal, problem.what());
            }
            // The result is dispatched instead of handled here, because `finish` changes members
            // and may show a message.
            dispatch([finish, saved, known] { finish(saved, known); });
        });
}

void RegisterProject() {
    RegisterPlannerPart("project", 0, [](TMainForm& form) { form.Project = std::make_unique<TPlannerProject>(form); });
}
