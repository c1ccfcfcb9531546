/*
 * Converts the decoded jaws of a workflow, previews them and writes them in a chosen export
 * format. Run first checks whether an export is possible. Convert fills m_jaws when the dialog
 * opens and after each change of the offset, and Export writes those same jaws, so the files match
 * the preview. The format and the offset are remembered in the settings for the next time.
 */
#include "VexelView/cad/scanbodies/TTessalyDecodingPreviewWidget.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QDir>
#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

static const QString settings = "TessalyDecodingExport";

std::optional<bool> TTessalyDecodingPreviewWidget::Run(const xReconstruction& workflow, bool repeats, QWidget* parent) {
    if (const Status can = CanExportTessalyDecoding(workflow); !can) {
        xError::ShowError(tr(can.error().text.c_str()), tr("Error"), false, parent);
        return {};
    }
    TTessalyDecodingPreviewWidget preview(workflow, repeats, parent);
    // The dialog still exists here, so m_repeat can be read after exec. Export sets it just before
    // it accepts.
    return preview.exec() == QDialog::Accepted ? std::optional(preview.m_repeat) : std::nullopt;
}

TTessalyDecodingPreviewWidget::TTessalyDecodingPreviewWidget(const xReconstruction& workflow, bool repeats,
                                                             QWidget* parent)
    : QDialog(parent),
      m_workflow(workflow),
      m_type(Named(new QComboBox, "cmbExportType")),
      m_offset(Named(new QDoubleSpinBox, "spnToleranceOffset")),
      m_preview(new CataloguePreview(this, {.tilt = 40})),
      m_export(Named(new QPushButton(repeats ? tr("Export && Exit") : tr("Export")), "btnExport")),
      m_exportRepeat(Named(new QPushButton(tr("Export && Repeat")), "btnExportRepeat")) {
    setObjectName("TessalyDecodingPreviewWidget");
    setWindowTitle(tr("Tessaly%1 Conversion Preview").arg(QChar(0xae)));
    // The order matters: Export casts the index of the chosen item to TTessalyDecodingExportType,
    // and the same index is stored in the settings.
    m_type->addItems({"3Shape", "Exocad", "DWOS"});
    // A stored index outside the list is brought back into it: 7 becomes 2, and -1 becomes 0.
    m_type->setCurrentIndex(std::clamp(ReadIntegerSetting(settings, "ExportType", 0), 0, 2));
    m_offset->setRange(0, 1);
    m_offset->setSingleStep(0.01);
    m_offset->setSuffix(" mm");
    m_offset->setValue(ReadFloatSetting(settings, "ToleranceOffset", 0.2f));
    // Without this, typing 0.35 would already start a conversion at 0.3.
    m_offset->setKeyboardTracking(false);

    auto* const column = new QVBoxLayout(this);
    auto* const form = new QFormLayout;
    form->addRow(tr("Export Format"), m_type);
    form->addRow(tr("Tessaly%1 Gingival Profile Offset").arg(QChar(0xae)), m_offset);
    column->addLayout(form);
    column->addWidget(m_preview, 1);
    auto* const buttons = new QHBoxLayout;
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "btnCancel");
    buttons->addStretch();
    buttons->addWidget(m_exportRepeat);
    buttons->addWidget(m_export);
    buttons->addWidget(cancel);
    column->addLayout(buttons);
    resize(800, 640);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    m_exportRepeat->setVisible(repeats);
    connect(
        m_export, &QPushButton::clicked, this, [this] { Export(false); }, Qt::QueuedConnection);
    connect(
        m_exportRepeat, &QPushButton::clicked, this, [this] { Export(true); }, Qt::QueuedConnection);
    // Connected after the stored value was set, so that doesn't start a conversion; the call below
    // does the first one. Queued, a conversion begins only after the spin box has finished
    // handling its own event.
    connect(
        m_offset, qOverload<double>(&QDoubleSpinBox::valueChanged), this, [this] { Convert(); }, Qt::QueuedConnection);
    Convert();
}

void TTessalyDecodingPreviewWidget::Convert() {
    // The offset is read when the lambda is made, so the job itself doesn't touch the widget.
    auto converted = RunWithProgress(tr("Preparing Export"), [&, offset = m_offset->value()](Job& job) {
        return ConvertDecoding(m_workflow.Take(), offset, job);
    });
    // Cleared before the result is looked at: after a failure or a cancel the preview is empty and
    // both export buttons are disabled, so jaws of an earlier offset can't be written.
    m_jaws.clear();
    if (Succeeded(converted, windowTitle(), this)) m_jaws = std::move(*converted);
    std::vector<Catalogue::Body> bodies;
    for (const ConvertedJaw& jaw : m_jaws) {
        bodies.push_back({jaw.model, xColor::Palette(TCADObjectType::Model), tr("Model")});
        bodies.push_back({jaw.bodies, xColor::Palette(TCADObjectType{14}), tr("Marker")});
    }
    m_preview->Show(bodies);
    for (QPushButton* const button : {m_export, m_exportRepeat}) button->setEnabled(!m_jaws.empty());
}

void TTessalyDecodingPreviewWidget::Export(bool repeat) {
    // Another program started this one for its folder.
    QString folder = ReadStringSetting("Custom", "EXOCAD_TESSALY_CONVERTOR_FOLDER", {});
    // With a folder given from outside, the user isn't asked for one and the remembered path stays
    // unchanged.
    const bool isConvertor = !folder.isEmpty();
    const QString place = QDir::toNativeSeparators(folder);
    // mkpath creates missing parent folders too, and also succeeds when the folder is already
    // there.
    if (isConvertor && !QDir().mkpath(folder))
        return void(xError::ShowError(tr("Unable to access tessaly conversion export folder:\n%1").arg(place),
                                      tr("Error"), false, this));
    if (!isConvertor) {
        folder = QFileDialog::getExistingDirectory(
            this, tr("Select Export Folder"),
            ReadStringSetting(settings, "Path", QCoreApplication::applicationDirPath()));
        if (folder.isEmpty()) return;
        WriteStringSetting(settings, "Path", folder);
    }
    // Stored before anything is written, so the choice is kept even if the user then refuses to
    // replace files or the export fails.
    WriteIntegerSetting(settings, "ExportType", m_type->currentIndex());
    WriteFloatSetting(settings, "ToleranceOffset", static_cast<float>(m_offset->value()));
    const auto type = static_cast<TTessalyDecodingExportType>(m_type->currentIndex());
    std::vector<ScanSource> sources;
    for (const ConvertedJaw& jaw : m_jaws) {
        // Name, file suffix and placement come from the scan in the workflow, as the converted jaw
        // is passed on without them. sources gets its entries in the order of m_jaws; the loops
        // below rely on equal indices.
        const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, jaw.jaw);
        if (!scan) return;
        sources.push_back({scan->GetName(), QFileInfo(scan->GetImportPath()).suffix().toLower(),
                           teeth::ToothPose::FromMatrix(scan->GetTransform()->GetMatrix()->GetData())});
    }
    // Two jaws whose scans share a name would be told apart by nothing in it. Each name gets its
    // jaw appended, so two scans called "Scan" end up with different names.
    if (sources.size() == 2 && sources[0].name == sources[1].name)
        for (std::size_t i = 0; i < 2; ++i) sources[i].name += ' ' + xDocument::GetBoneType(m_jaws[i].jaw);
    std::vector<QStringList> files;
    QStringList all;
    // The names are kept for each jaw for the writing, and gathered in one list so that the user
    // is asked about replacing only once, before the first file is written.
    for (std::size_t i = 0; i < m_jaws.size(); ++i)
        all << files.emplace_back(FilesOf(m_jaws[i], sources[i], type, folder));
    if (!ExportObjects::MayReplace(all, this)) return;
    const Status done = RunWithProgress(windowTitle(), [&](Job& job) -> Status {
        for (std::size_t i = 0; i < m_jaws.size(); ++i) {
            // A cancel is noticed before each jaw, and the first failure ends the loop, so the
            // jaws after it aren't written.
            if (job.IsCancelled()) return Cancelled();
            if (Status one = WriteConverted(m_jaws[i], sources[i], files[i]); !one) return one;
        }
        return {};
    });
    // The user didn't choose this folder, so the message names it. A cancel isn't reported as a
    // failed export here but goes on to the check below.
    if (!done && isConvertor && done.error().kind != Failure::Kind::Cancelled)
        return void(xError::ShowError(tr("Failed to export tessaly conversion files to:\n%1").arg(place) + "\n\n" +
                                          QString::fromStdString(done.error().text),
                                      tr("Error"), false, this));
    if (!Succeeded(done, windowTitle(), this)) return;
    // Reached only when all jaws were written. After a failure the dialog stays open, and the user
    // can try again with other settings.
    m_repeat = repeat;
    accept();
}
