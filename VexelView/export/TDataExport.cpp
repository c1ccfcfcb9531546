/*
 * Hands a plan on as reports, mesh files, an implant text file, an image series or a case for a
 * navigation system. The constructor ties each button to an action, and onUpdate then enables,
 * greys or hides the buttons by what the plan and its volume hold. The mesh and text exports
 * settle their coordinates first, then ask for a path through AskForFile and write last, so
 * cancelling at the path leaves nothing on disk. Mesh, text and navigation exports share one
 * remembered folder.
 */
#include "VexelView/export/TDataExport.h"

#include <vtkMatrix4x4.h>
#include <vtkNew.h>

#include <QApplication>
#include <QBoxLayout>
#include <QBuffer>
#include <QFileDialog>
#include <QMenu>
#include <QTemporaryDir>
#include <QToolButton>

#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/export/ImplantCoordinates.h"
#include "VexelView/export/NavidentFile.h"
#include "VexelView/export/TExportSeries.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/ProductionOrder.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/cloud/DrillReports.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TSwitcher.h"

// Lets a frame ride in a QVariant: AskForScanFrame hangs one on each menu entry and takes it back
// from the entry chosen.
Q_DECLARE_METATYPE(ExportFrame)

TDataExport::TDataExport(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("DataExport");
    QVBoxLayout* const column = page::Column(this, tr("Reports / Export Data"));
    // Makes a button in the column and runs `act` on each click. `this` is the context of the
    // connection, so it ends together with the page.
    const auto button = [&](const char* name, const QString& text, auto act) {
        QToolButton* const made = page::Button(column, name, text);
        connect(made, &QToolButton::clicked, this, act);
        return made;
    };
    page::Text(column, "label_2", tr("Report"));
    btnImplantReport = button("btnImplantReport", tr("Implant report"), [this] {
        // The page for implant reports is reached by clicking its tab button, as the user would;
        // without such a tab, nothing happens.
        if (QAbstractButton* const report = m_form.MainTabWidget->getTabButton(TabWidgetTab::Reports)) report->click();
    });
    btnDrillReport = button("btnDrillReport", tr("Drill report"), [this] { SendDrillReport(); });
    customReportBtn = button("customReportBtn", tr("Custom reports"),
                             [this] { m_form.LayoutManager->SetLayoutType(_WIZARD_CUSTOM_REPORTS); });
    page::Text(column, "lblExport", tr("Export"));
    btnExportToSTL = button("btnExportToSTL", tr("Export Anatomy"), [this] { ExportMeshes(MeshSet::Anatomy); });
    btnExportGuide = button("btnExportGuide", tr("Export Guide and Model"), [this] { ExportMeshes(MeshSet::Guide); });
    btnExportGuideForMilling = button("btnExportGuideForMilling", tr("Export Guide for Milling"),
                                      [this] { ExportMeshes(MeshSet::Guide, true); });
    btnExportGuideForMilling->setToolTip(tr("Turns what is made for the upper jaw over, so that it lies on its back."));
    btnExportForCADCAM =
        button("btnExportForCADCAM", tr("Export for CAD/CAM"), [this] { ExportMeshes(MeshSet::CadCam); });
    btnExportForCADCAM->setToolTip(tr("The jaw, the scan abutments, and the axes of the abutments"));
    // Read once, while the page is built, so a changed setting shows only on a page made later. No
    // member keeps this button, and onUpdate leaves it alone.
    if (ReadIntegerSetting("MainSettings", "qvStyle", 0) != 0)
        button("btnExportMiniNavident", tr("Export to mininavident"), [this] { ExportMiniNavident(); });
    btnExportManufacturingTools =
        button("btnExportManufacturingTools", tr("Export All"), [this] { ExportMeshes(MeshSet::All); });
    column->addWidget(chkUseDicomReferenceSytem = Named(new TSwitcher, "chkUseDicomReferenceSytem"));
    chkUseDicomReferenceSytem->setText(tr("Use Dicom Reference System"));
    // Set before the signal is connected, so that showing the stored choice does not write it
    // back. Without an entry the switch starts on.
    chkUseDicomReferenceSytem->setChecked(ReadIntegerSetting({}, "use_dicom_reference_system", 1) != 0);
    connect(chkUseDicomReferenceSytem, &TSwitcher::toggled, this,
            [](bool on) { WriteIntegerSetting({}, "use_dicom_reference_system", on); });
    btnExportCoordinates = button("btnExportCoordinates", tr("Export to TXT File"), [this] { ExportImplantsToTXT(); });
    btnExportSeries = button("btnExportSeries", tr("Export Series"), [this] { TExportSeries(m_form).exec(); });
    column->addStretch();
}

// Runs on each showing of the page and must follow the plan, because the export methods lean on
// it: ExportMeshes takes the first guide for milling without looking whether there is one, and
// only the state set here keeps that button from being pressed on a plan without guides.
void TDataExport::onUpdate() {
    const TObject3DCollection& items = *m_form.Item3DCollection;
    // Only asks whether there would be files. Their Content functions are not called, so no mesh
    // is written out just to enable a button. The frame is left at its default, since only the
    // emptiness of the list counts here.
    const auto any = [&](MeshSet set) { return !PlanFiles(items, *m_form.Volume(), set).empty(); };
    btnExportToSTL->setEnabled(any(MeshSet::Anatomy));
    btnExportForCADCAM->setEnabled(any(MeshSet::CadCam));
    const bool anyGuide = !FindGuides(items).empty();
    btnExportGuide->setEnabled(anyGuide);
    btnExportGuideForMilling->setEnabled(anyGuide);
    // Asks for the parts one by one instead of for MeshSet::All, so surfaces, guides, implants or
    // pins each suffice to enable the button.
    btnExportManufacturingTools->setEnabled(any(MeshSet::Anatomy) || anyGuide || items.GetObject3D(_IMPLANT_OBJECT) ||
                                            items.GetObject3D(_PIN_OBJECT));
    // Null when the plan has no scan to take coordinates from. The switch is then greyed but keeps
    // its position, and the tooltip tells why.
    const TSurface* const scan = ExportFrame::Reference(m_form);
    chkUseDicomReferenceSytem->setEnabled(scan);
    chkUseDicomReferenceSytem->setToolTip(
        scan ? tr("Off: files fit the one that %1 came from, not the CT.").arg(scan->GetDisplayText())
             : tr("The plan has no scan in whose coordinates files could be written."));
    btnExportSeries->setEnabled(m_form.Volume()->HasImages());
    btnImplantReport->setEnabled(m_form.Volume()->HasImages());
    btnDrillReport->setVisible(DrillReports::installed().isOnline());
    customReportBtn->setEnabled(m_form.Volume()->HasImages());
    // Shown only when something has registered a way to make that page; otherwise the button would
    // lead to a layout without content.
    customReportBtn->setVisible(m_form.Pages->Get(_WIZARD_CUSTOM_REPORTS).make != nullptr);
    btnExportCoordinates->setEnabled(items.GetObject3D(_IMPLANT_OBJECT));
}

// Saves the plan as XML into a temporary folder and sends that file on. Saving and sending run as
// one job under one progress window, and the first of the two that fails gives the message.
void TDataExport::SendDrillReport() {
    xVarororAzerudiDocument report;
    m_form.Item3DCollection->SaveInfoToXML(report, "COLLECTION_3D::");
    const QString title = tr("Drill report"), patient = m_form.Volume()->PatientName;
    // Deletes the folder with the report when the method ends. It must therefore outlive
    // RunWithProgress, whose job still reads the file.
    const QTemporaryDir folder;
    const QString file = folder.filePath("drillreport.xml");
    const Status sent = RunWithProgress(title, [&](Job& job) {
        const Status saved = report.SaveCXml(file);
        // A failed save is returned as it is, so that a missing or partial file is never sent.
        return saved ? DrillReports::installed().send(file, patient, job) : saved;
    });
    if (Succeeded(sent, title, &m_form)) xError::ShowError(tr("The drill report was sent."), title, false, &m_form);
}

// Suggests the last folder and the patient's name, for example "Plan.stl" on the desktop when
// there is no name and no earlier export. The folder is stored as soon as a path is chosen,
// whether or not the export then succeeds.
QString TDataExport::AskForFile(const QString& caption, const QString& filter, const QString& suffix) {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    const QString name = m_form.DicomPatientName.isEmpty() ? tr("Plan") : ReadableName(m_form.DicomPatientName);
    // The dialog must not ask about overwriting, since callers do so themselves: a mesh export
    // uses the name only as a stem, and "Case.stl" itself need not be among the files it writes.
    const QString path = QFileDialog::getSaveFileName(&m_form, caption, folder + '/' + name + suffix, filter, nullptr,
                                                      QFileDialog::DontConfirmOverwrite);
    if (!path.isEmpty()) WriteStringSetting({}, "Export_STL_Folder", QFileInfo(path).absolutePath());
    return path;
}

/// What other programs order and show the plan by.
static void AddPlanRecords(TMainForm& form, std::vector<PlanFile>& files) {
    // The order is put together only when the file is written. It reads the window through a
    // reference, so the list must be used up while the window lives and its plan stands unchanged.
    files.push_back({"_object_list.erp", [&form] {
                         return ProductionOrder(*form.Item3DCollection, *form.Volume(), form.StudyUid,
                                                form.ProjectName());
                     }});
    // Taken at once and held by value, unlike the order above, so that the picture shows the
    // window as it was before any question about overwriting came up.
    const QImage picture = form.grab().toImage().scaledToHeight(720, Qt::SmoothTransformation);
    files.push_back({"_screenshot.png", [picture] {
                         QByteArray bytes;
                         QBuffer buffer(&bytes);
                         picture.save(&buffer, "png");
                         return bytes;
                     }});
}

// Passes through the questions in turn: the frame, the leave for the objects of the set, then the
// path. Any of them can end the export before a file is made. For milling in an upper jaw plan the
// chosen frame is then followed by a turn that is worked out from the first guide alone and
// applied to all files.
void TDataExport::ExportMeshes(MeshSet set, bool forMilling) {
    const TRawData& volume = *m_form.Volume();
    std::optional<ExportFrame> frame = ExportFrame::Chosen(m_form);
    if (!frame) return;
    const auto guides = FindGuides(*m_form.Item3DCollection);
    if (!sources::MayLeave(m_form, ObjectsIn(set, *m_form.Item3DCollection))) return;
    QString stem = AskForFile(tr("Export STL File"), "STL(*.stl)", ".stl");
    if (stem.isEmpty()) return;
    // The rest is a stem to which each file adds its suffix: "Case.stl" becomes "Case", and from
    // that "Case_Implants.stl". Without the chop the names would carry ".stl" in the middle.
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);

    // All of them turn about the same line, so that they still fit each other.
    if (forMilling && m_form.IsMaxillaOrientation())
        frame = frame->After(ExportFrame::TurnedOver(*guides.front()->GetPolyObjectVTK(), volume));

    // Override cursors are stacked, so each one set needs its own restore. The callback below
    // lifts the wait cursor while the question stands and puts it back, which keeps the count even
    // for the restore after WriteFiles.
    QApplication::setOverrideCursor(Qt::WaitCursor);
    auto files = PlanFiles(*m_form.Item3DCollection, volume, set, *frame);
    if (set == MeshSet::All) AddPlanRecords(m_form, files);
    const Result<int> written = WriteFiles(stem, files, [this] {
        QApplication::restoreOverrideCursor();
        const bool replace = m_form.Ask(tr("Warning"), tr("Overwrite existing files?"));
        QApplication::setOverrideCursor(Qt::WaitCursor);
        return replace;
    });
    QApplication::restoreOverrideCursor();
    if (!written) return m_form.ReportError(QString::fromStdString(written.error().text));
    m_form.ShowInfo(tr("%1 files written to %2").arg(*written).arg(QFileInfo(stem).absolutePath()));
}

/// Projects of other versions tell the frame of the scan that was matched last, and not where the scan lay in it.
static std::optional<ExportFrame> StoredFrame(const TMainForm& form) {
    // Builds a frame from the matrices in the layout. It carries the origin and the three unit
    // points of the file through the stored matching, and takes the differences as directions.
    const TLayoutManager& layout = *form.LayoutManager;
    const TRawData& volume = *form.Volume();
    vtkNew<vtkMatrix4x4> user, own, both;
    user->DeepCopy(layout.userMatrix.data());
    own->DeepCopy(layout.registrationMatrix.data());
    // Two identity matrices mean that no matching was stored. An empty result then makes the
    // caller report an error instead of writing coordinates of an unmatched scan.
    if (user->IsIdentity() && own->IsIdentity()) return {};
    // The product undoes the registration first and applies the user's matrix after it. Swapping
    // the two factors would give another place.
    own->Invert();
    vtkMatrix4x4::Multiply4x4(user, own, both);
    const auto at = [&](const ml::vec3d& mm) {
        // The fourth number is 1, so that the shift in the matrix acts on the point too.
        double point[4] = {0, 0, 0, 1};
        // From millimetres to the units of the matrices: with a shift of 10 and a spacing of 0.5,
        // the origin of the file lands at (0 - 10) / 0.5 = -20 on that axis. Convert3D_mm brings
        // the result back to millimetres.
        for (int a = 0; a < 3; ++a) point[a] = (mm[a] - layout.registrationTranslation[a]) / volume.GetDataSpacing();
        both->MultiplyPoint(point, point);
        return ml::vec3d(volume.Convert3D_mm({{point[0], point[1], point[2]}}).v);
    };
    const ml::vec3d middle = at({0, 0, 0});
    // Normalizing drops any scale in the matrices, so that lengths in the file stay millimetres.
    return ExportFrame::Standing(middle, {normalized(at({1, 0, 0}) - middle), normalized(at({0, 1, 0}) - middle),
                                          normalized(at({0, 0, 1}) - middle)});
}

// Offers the scans that still know the coordinates of their file; tracked objects are passed over.
// The frame stored in the layout counts only when no scan offers one.
std::optional<ExportFrame> TDataExport::AskForScanFrame() {
    QMenu scans;
    for (const TSurface* const scan : planmesh::All(m_form)) {
        const auto frame = scan->isTrackedObject() ? std::nullopt : ExportFrame::OfFile(*scan, *m_form.Volume());
        if (frame)
            scans.addAction(tr("In the coordinates of %1").arg(scan->GetDisplayText()))
                ->setData(QVariant::fromValue(*frame));
    }
    if (scans.isEmpty()) {
        if (const auto stored = StoredFrame(m_form)) return stored;
        m_form.ReportError(
            tr("Drilling machines read these places in the coordinates of a scan. Import a scan and match "
               "it to the CT first."));
        return {};
    }
    // A single scan is taken without a question. With more, the menu opens at the button, and
    // closing it gives null, which the caller takes as a change of mind.
    const QAction* const chosen =
        scans.actions().size() == 1 ? scans.actions().front() : scans.exec(btnExportCoordinates->mapToGlobal({0, 0}));
    return chosen ? std::optional(chosen->data().value<ExportFrame>()) : std::nullopt;
}

void TDataExport::ExportImplantsToTXT() {
    const auto scan = AskForScanFrame();
    if (!scan) return;
    QString path = AskForFile(tr("Export to TXT File"), "TXT(*.txt)", ".txt");
    if (path.isEmpty()) return;
    // Adds the ending only where there is none: "case" becomes "case.txt", while "case.dat" stays.
    // It has to come before the check for an existing file, which must look at the final name.
    if (QFileInfo(path).suffix().isEmpty()) path += ".txt";
    if (QFileInfo::exists(path) && !m_form.Ask(tr("Warning"), tr("Overwrite existing files?"))) return;
    // Found once, so that the file and the message below agree. Zero means undecided: the file is
    // written all the same, and the user is told that it names no jaw.
    const int jaw = FindPlannedJaw(*m_form.Item3DCollection);
    const Status written = ExportImplantCoordsToTXT(*m_form.Item3DCollection, *m_form.Volume(), *scan, jaw, path);
    if (!written) return m_form.ReportError(QString::fromStdString(written.error().text));
    if (jaw == 0)
        m_form.ShowInfo(
            tr("The file names no jaw: neither the panoramic curve nor the teeth of the implants tell it."));
}

// Checks the password before anything is asked, so that the user does not choose a bone and a path
// in vain.
void TDataExport::ExportMiniNavident() {
    const QString password = ReadStringSetting("Encryption", "MiniNavidentPassword", {});
    if (password.isEmpty())
        return m_form.ReportError(
            tr("The settings lack the password of this system (MiniNavidentPassword under [Encryption])."));
    QMenu bones;
    for (TSurface* const surface : planmesh::All(m_form))
        bones.addAction(tr("Use") + ' ' + surface->GetDisplayText() + "  " + tr("as Bone"))
            ->setData(QVariant::fromValue<QObject*>(surface));
    if (bones.isEmpty()) return m_form.ReportError(tr("Mininavident export requires Bone STL object."));
    const QAction* const chosen = bones.exec(QCursor::pos());
    // Null when the menu was closed without a choice, and checked below before the surface is
    // used.
    const auto* const bone = chosen ? qobject_cast<TSurface*>(chosen->data().value<QObject*>()) : nullptr;
    if (!bone || !sources::MayLeave(m_form, {bone})) return;
    QString path = AskForFile(tr("Export To mininavident File"), tr("encrypted file") + "(*.genxa)", ".genxa");
    if (path.isEmpty()) return;
    if (QFileInfo(path).suffix().isEmpty()) path += ".genxa";
    if (QFileInfo::exists(path) && !m_form.Ask(tr("Warning"), tr("Overwrite existing files?"))) return;
    const TRawData& volume = *m_form.Volume();
    // Starts with the grey values window of the volume. An axial view, if there is one, replaces
    // both numbers below, so that the case opens as the user sees the slices.
    NavidentCase plan{*m_form.Item3DCollection, volume, bone, m_form.ProjectName(), volume.WindowLevel,
                      volume.WindowWidth};
    if (const auto* const slice = m_form.LayoutManager->FindPresenterWindow(TImageType::Axial, true)) {
        const auto [width, level] = slice->GetWindowWL();
        plan.window = int(width);
        plan.level = int(level);
    }
    const QString title = tr("Export to mininavident");
    Succeeded(RunWithProgress(title, [&](Job& job) { return plan.Pack(path, password, job); }), title, &m_form);
}

void RegisterDataExport() {
    // The page is made later, from a reference to the window, so that window must outlive the
    // entry registered here.
    RegisterPlannerPart("export", 80, [](TMainForm& form) {
        form.MainTabWidget->addPage({.layout = _WIZARD_REPORTS_EXPORT,
                                     .tab = TabWidgetTab::DataExport,
                                     .title = TDataExport::tr("Export"),
                                     .icon = "ik_exportConstructionInfo",
                                     .make = [&form] { return new TDataExport(form); },
                                     .step = true,
                                     .needsImages = false,
                                     .view = _3D_CROSS_CPR});
    });
}
