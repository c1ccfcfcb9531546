/*
 * Gathers what a plan keeps from the open window into one PlanRecord, which the caller receives
 * whole or not at all. Take fills the documents for objects, main data and summary, then adds the
 * CAD files, the production order and the voxels with their sum. Templates and the list of designs
 * are the exception to its strictness: when they can't be read, the user is told and the rest goes
 * on. Entries of the opened plan that nothing here has written are carried over once the documents
 * are filled.
 */
#include "VexelView/project/PlanContent.h"

#include <vtkCamera.h>

#include <QBuffer>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <algorithm>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/ProductionOrder.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/project/PlanPicture.h"
#include "VexelView/project/PlanSums.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/build/BuildInfo.h"
#include "foundation/paths/edition.h"

Result<PlanRecord> PlanContent::Take(const QString& projectName) {
    PlanRecord record;
    const TRawData& volume = *m_form.Volume();
    const TLayoutManager& layout = *m_form.LayoutManager;
    if (const Status saved = m_form.Item3DCollection->SaveToXML(record.Objects, "COLLECTION_3D::"); !saved)
        return tl::unexpected(saved.error());
    if (const Status whole = m_form.Item3DCollection->ValidateXMLFile(record.Objects); !whole)
        return tl::unexpected(whole.error());
    if (const Status saved = m_form.Item2DCollection->SaveToXML(record.Main, "COLLECTION_2D::"); !saved)
        return tl::unexpected(saved.error());
    layout.SaveFilterToXML(record.Main, "FILTER_SETTINGS::");
    layout.SaveBookmarksToXML(record.Main, "BOOKMARKS::");
    layout.SaveUserMatrixToXML(record.Main, "USER_MATRIX::");
    const QString version = QString::fromStdString(BuildInfo::getFullVersion());
    volume.SaveToXML(record.Main, version, GetVersionInfoCompanyString());
    SaveState(record.Main);
    SaveTemplates(record.Main);
    // The pages must write before KeepUnknown runs: it takes an opened entry that is still absent
    // for an unknown one and would bring back its old content.
    if (m_form.Project)
        for (const IxPlannerProject::Kept& page : m_form.Project->KeptByPages) page.Save(record.Main);

    volume.SaveToXML(record.Summary, version, GetVersionInfoCompanyString());
    m_form.Item3DCollection->SaveInfoToXML(record.Summary, "COLLECTION_3D::");
    SaveSummary(record.Summary);
    std::vector<DesignRecord> designs;
    // Without a module, or with one that keeps no work in the plan, the cast gives null: the
    // record then has no CAD files and the order gets an empty list of designs.
    if (auto* const cad = dynamic_cast<IxCadProject*>(m_form.Cad.get())) {
        auto files = cad->TakeFiles();
        if (!files) return tl::unexpected(files.error());
        // The record shares the snapshot's temporary folder, which QTemporaryDir by default
        // deletes with its last owner; so the files last at least as long as the record.
        record.Cad = std::move(*files);
        // Unlike the files above, a list that can't be read doesn't stop the saving: the work
        // itself is already in the record, and just the order goes without it.
        if (auto known = cad->GetDesigns())
            designs = std::move(*known);
        else
            m_form.ReportError(TMainForm::tr("The production order names no designs, since they can't be read:") + ' ' +
                               QString::fromStdString(known.error().text));
    }
    record.Order = ProductionOrder(*m_form.Item3DCollection, volume, m_form.StudyUid, projectName, designs);
    KeepUnknown(record);
    record.Voxels = volume.GetMainImageArray();
    record.VoxelSum = SumOfVoxels(record.Voxels);
    return record;
}

void PlanContent::SaveState(xVarororAzerudiDocument& document) const {
    // Read once, so that all six fields belong to one moment. Asked separately around midnight,
    // the day could be the old one and the hour already 0.
    const QDateTime now = QDateTime::currentDateTime();
    document.SetData("PROJECT_MODIFIED_YEAR", now.date().year());
    document.SetData("PROJECT_MODIFIED_MONTH", now.date().month());
    document.SetData("PROJECT_MODIFIED_DAY", now.date().day());
    document.SetData("PROJECT_MODIFIED_HOUR", now.time().hour());
    document.SetData("PROJECT_MODIFIED_MINUTES", now.time().minute());
    document.SetData("PROJECT_MODIFIED_SECONDS", now.time().second());
    document.SetData("PROJECT_USE_US_TOOTH_MAP", int(UseUSToothMap(0) != 0));
    document.SetData("PROJECT_VERSION", m_version);
    const xVolumeVTK* const look = m_form.LayoutManager->GetPresenter3D();
    document.SetData("PROJECT_CROPPED", look && look->IsVolumeClipped() ? 1 : 0);
    // Without a 3D view the corners are left out and PROJECT_CROPPED is 0; KeepUnknown therefore
    // lists both corners as conditional.
    if (look) {
        VolumePoint low, high;
        look->GetClippingPoints(low, high);
        document.SetVector("CROPPED_POINT_MIN", low.v, 3);
        document.SetVector("CROPPED_POINT_MAX", high.v, 3);
    }
    const TObject3D* const curve = m_form.GetCurrentCPR();
    document.SetData("VIEW_STATE::LAYOUT_TYPE", m_form.GetLayoutType());
    document.SetData("VIEW_STATE::DESKTOP_TYPE", m_form.GetDesktopView());
    document.SetData("VIEW_STATE::CURVE", curve ? curve->GetName() : QString());
    vtkCamera& camera = *m_form.LayoutManager->Get3DWindow()->MainWidget()->GetCamera();
    document.SetVector("VIEW_STATE::CAMERA_POSITION", camera.GetPosition(), 3);
    document.SetVector("VIEW_STATE::CAMERA_TARGET", camera.GetFocalPoint(), 3);
    document.SetVector("VIEW_STATE::CAMERA_UP", camera.GetViewUp(), 3);
    document.SetData("VIEW_STATE::CAMERA_SCALE", camera.GetParallelScale());
}

/// Those of an opened project lie in the window's own folder, so that they replace nobody's.
QString PlanContent::TemplatePath(const QString& name) const {
    // Joined without a separator, so the folder's path has to end with one.
    const QString own = m_form.PrivateFolder() + "templates/" + name + ".3dv";
    return QFile::exists(own) ? own : VolumeTemplate::StandardPath(name);
}

void PlanContent::SaveTemplates(xVarororAzerudiDocument& document) const {
    for (const QString& name : VolumeTemplate::StandardNames()) {
        // A template that can't be taken is reported and skipped, together with its file name, so
        // the document names no template whose content is absent.
        if (!document.SetFileData(name, TemplatePath(name))) {
            m_form.ReportError(TMainForm::tr("Error writing template:") + TemplatePath(name));
            continue;
        }
        document.SetData(name + "::FileName", name + ".3dv");
    }
}

void PlanContent::SaveSummary(xVarororAzerudiDocument& document) const {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    const QImage image = PictureOfPlan(*m_form.LayoutManager);
    // The picture may be missing: if there is none, or it can't be encoded, the entry is left out
    // and the summary is still good. Scaling keeps the proportions, so 1920 x 1080 becomes 1280 x
    // 720.
    if (!image.isNull() && buffer.open(QIODevice::WriteOnly) &&
        image.scaledToHeight(720, Qt::SmoothTransformation).save(&buffer, "JPEG", 75))
        document.SetData("PROJECT_SCREENSHOT", bytes.constData(), bytes.size());
    const auto* const cad = dynamic_cast<const IxCadProject*>(m_form.Cad.get());
    const auto [type, step] = cad ? cad->GetOpenStep() : std::pair<QString, QString>();
    // The summary holds either the planner's tab or the CAD work with its step, not both; an empty
    // type means that no such work is open.
    if (type.isEmpty())
        return (void)document.SetData("PLANNER_PROJECT_STEP", m_form.MainTabWidget->getCurrentTabName());
    document.SetData("CAD_PROJECT_RECONSTRUCTION_TYPE", type);
    document.SetData("CAD_PROJECT_RECONSTRUCTION_STEP", step);
}

// Drops what was remembered of the opened plan, so that KeepUnknown has no tags left to carry into
// the next one, and lets the pages load an empty state.
void PlanContent::Forget() {
    m_opened = {}, m_version = 0;
    for (const IxPlannerProject::Kept& page : m_form.Project->KeptByPages) page.Load({});
}

void PlanContent::KeepUnknown(PlanRecord& record) const {
    // Entries that this version writes under conditions; all others that it knows are there already.
    static constexpr const char* conditional[] = {"TEETH_SETUP_IMAGE_ORIGIN", "VERSION_COMPANY", "CROPPED_POINT_MIN",
                                                  "CROPPED_POINT_MAX", "COMPRESSED_PROJECT"};
    // Copies an opened entry only if the new document lacks it and its absence isn't meant. A plan
    // that had CROPPED_POINT_MIN and is saved without a 3D view must not get its old corner back,
    // whereas a tag that is neither written nor listed is copied with its whole branch.
    const auto keep = [](const auto& tags, const auto& opened, auto& document) {
        for (const std::string& tag : tags) {
            if (!document.TagExists(tag) && std::ranges::find(conditional, tag) == std::end(conditional))
                document.CopyBranch(tag, opened, tag);
        }
    };
    // Each document is compared with its own opened counterpart; the summary is made anew and
    // carries nothing over.
    keep(m_opened.MainTags, m_opened.Main, record.Main);
    keep(m_opened.ObjectTags, m_opened.Objects, record.Objects);
}
