/*
 * Shows the templates for the 3-D look as a list of files and applies, saves and deletes them. A
 * click on a row loads its file into the presenter that Look returns; changes in the options
 * toolbox come back through volumeOptionsChanged and are written to the file used last. Which file
 * that is isn't kept here but in the presenter, as GetLastTemplateName, and an empty name means
 * that changes are saved nowhere. loadData rebuilds the list from the folder after each successful
 * change to the files, so list items must not be held across it.
 */
#include "VexelView/volume/TSettings3D.h"

#include <QDir>
#include <QListWidget>
#include <QPainter>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelView/pages/PageForm.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/volume/TVolumeOptionsToolbox.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/files/TDirManip.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xError.h"

/// The picture it was saved with, or else its colours.
static QPixmap Picture(const VolumeTemplate& look) {
    QPixmap picture(adjustSz({96, 48}));
    picture.fill(Qt::black);
    QPainter painter(&picture);
    const QRect area = picture.rect();
    if (!look.Thumbnail.isNull()) {
        // Scaled until it covers the area, then cut from the middle: a 200 x 200 picture for a 96
        // x 48 area becomes 96 x 96, and rows 24 to 71 are drawn.
        const QImage scaled =
            look.Thumbnail.scaled(area.size(), Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
        painter.drawImage(area, scaled,
                          QRect((scaled.width() - area.width()) / 2, (scaled.height() - area.height()) / 2,
                                area.width(), area.height()));
        return picture;
    }
    QLinearGradient colors(area.topLeft(), area.topRight());
    // The number of gaps between points, so five points sit at 0, 0.25, 0.5, 0.75 and 1, evenly
    // and not by their values. At least 1, to avoid dividing by zero with a single point; the size
    // is made a double first because an unsigned 0 - 1 would wrap.
    const double count = std::max<double>(1, double(look.Points.size()) - 1);
    for (std::size_t i = 0; i < look.Points.size(); ++i) {
        const TVolumeOptionsPoint& point = look.Points[i];
        colors.setColorAt(double(i) / count, QColor::fromRgbF(point.Red, point.Green, point.Blue));
    }
    painter.fillRect(area, colors);
    return picture;
}

TSettings3D::TSettings3D(TMainForm& form, QWidget* parent)
    : TBaseWizard(parent),
      m_form(form),
      m_place(new QVBoxLayout),
      listwidget_templates(Named(new QListWidget, "listwidget_templates")) {
    setObjectName("Settings3D");
    QVBoxLayout* const column = page::Column(this, tr("3D Settings"));
    auto* const header = new QHBoxLayout;
    column->addLayout(header);
    page::Text(header, "label_2", tr("Volume Options"));
    button_advanced = page::IconButton(header, "button_advanced", "TB_29", tr("Colours, shading and MIP"), true);
    // Stays empty until the first onShow puts the toolbox in, which keeps it above the templates.
    column->addLayout(m_place);
    page::Section(column, "label_6", tr("Templates"));
    listwidget_templates->setFocusPolicy(Qt::NoFocus);
    listwidget_templates->setIconSize(adjustSz({96, 48}));
    listwidget_templates->setSpacing(2);
    listwidget_templates->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);  // the page scrolls
    column->addWidget(listwidget_templates);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    connect(page::Button(row, "button_delete", tr("Delete Template")), &QToolButton::clicked, this,
            &TSettings3D::deleteCurrentTemplate);
    connect(page::Button(row, "button_addtemplate", tr("Save Template")), &QToolButton::clicked, this,
            &TSettings3D::addNewTemplate);
    column->addStretch();
    // A click, not a change of the current row: loadData sets the current row too, and that must
    // not load the file again.
    connect(listwidget_templates, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* item) { templateSelectionChanged(*item); });
}

xVolumeVTK* TSettings3D::Look() const {
    return m_form.LayoutManager->GetPresenter3D();
}

// The volume is switched on first because segmentation hides it once a surface is made.
void TSettings3D::Render() {
    Look()->SetVolumeVisibility(true);
    m_form.LayoutManager->Get3DWindow()->Widget3D()->Render3DHigh();
}

void TSettings3D::onShow() {
    loadData();
    // On later visits the toolbox only rereads the look, which other pages may have changed.
    // Building it again would also connect the saving twice.
    if (m_options) return m_options->ReadVolumeSettingsFromPresenter();
    m_place->addWidget(m_options = new TVolumeOptionsToolbox(m_form));
    connect(button_advanced, &QToolButton::toggled, m_options, &TVolumeOptionsToolbox::toggleAdvanced);
    connect(m_options, &TVolumeOptionsToolbox::volumeOptionsChanged, this, [this] {
        // Empty when no template is in use, as after its deletion.
        const QString path = Look()->GetLastTemplateName();
        // The standard ones stay what their names say.
        if (path.isEmpty() || VolumeTemplate::StandardNames().contains(QFileInfo(path).completeBaseName())) return;
        if (const Status saved = Look()->SaveVolumeSettingsToFile(path); !saved)
            m_form.ReportError(QString::fromStdString(saved.error().text));
    });
}

void TSettings3D::loadData() {
    // Keys are base names of files. The map is filled on the first call and keeps the language of
    // that moment; a name that isn't in it is shown as it is.
    static const QMap<QString, QString> known{{"Airways", tr("Airways")}, {"Bones", tr("Bones")},
                                              {"Default", tr("Default")}, {"Soft Tissues", tr("Soft Tissues")},
                                              {"Teeth", tr("Teeth")},     {"X-Ray", tr("X-Ray")}};
    listwidget_templates->clear();
    const QDir folder = QFileInfo(VolumeTemplate::StandardPath("Bones")).dir();
    const QString used = QFileInfo(Look()->GetLastTemplateName()).completeBaseName();
    for (const QFileInfo& file : folder.entryInfoList({"*.3dv"}, QDir::Files, QDir::Name | QDir::IgnoreCase)) {
        VolumeTemplate look;
        // A file that can't be read as a template gets no row.
        if (!look.Load(file.filePath())) continue;
        const QString name = file.completeBaseName();
        auto* const item = new QListWidgetItem(QIcon(Picture(look)), known.value(name, name), listwidget_templates);
        // The text of the row may be translated, so loading and deleting go by the path.
        item->setData(Qt::UserRole, file.filePath());
        if (name == used) listwidget_templates->setCurrentItem(item);
    }
    const int rows = listwidget_templates->count();
    // All rows are taken to be as high as the first: six rows with a hint of 52 give 6 * 56 + 8 =
    // 344. In an empty list the hint is -1, but times zero rows it leaves 8.
    listwidget_templates->setFixedHeight(rows * (listwidget_templates->sizeHintForRow(0) + 4) + 8);
}

void TSettings3D::templateSelectionChanged(const QListWidgetItem& item) {
    if (const Status loaded = Look()->LoadVolumeSettingsFromFile(item.data(Qt::UserRole).toString()); !loaded)
        return m_form.ReportError(QString::fromStdString(loaded.error().text));
    Render();
}

void TSettings3D::deleteCurrentTemplate() {
    const QListWidgetItem* const item = listwidget_templates->currentItem();
    if (!item) {
        xError::ShowError(tr("Please select a template to delete"), tr("Warning"), false, &m_form);
        return;
    }
    // Zero is the answer that goes ahead; anything else leaves the file alone.
    if (xError::ShowError(tr("Do you want to delete this template?"), tr("Delete"), true, &m_form) != 0) return;
    const QString path = item->data(Qt::UserRole).toString(), name = QFileInfo(path).completeBaseName();
    if (!QFile::remove(path)) {
        xError::ShowError(tr("There was an error while deleting the template"), tr("Error"), false, &m_form);
        return;
    }
    // A standard template can't be got rid of: its file is removed, written anew with the original
    // values and loaded at once, so the view matches it.
    if (VolumeTemplate::StandardNames().contains(name)) {
        Status restored = VolumeTemplate::CreateStandardFiles();
        if (restored) restored = Look()->SetVolumeTemplate(name);
        if (!restored) return m_form.ReportError(QString::fromStdString(restored.error().text));
        Render();
        m_form.ShowInfo(tr("This standard template was restored to original values."));
    } else if (Look()->GetLastTemplateName() == path) {
        // Otherwise the next change in the toolbox would save to this path and bring the deleted
        // file back.
        Look()->ClearLastTemplateName();
    }
    loadData();
}

void TSettings3D::addNewTemplate() {
    QString name;
    if (!GetInputText(tr("Template name"), tr("Please enter a template name"), name, {}, &m_form)) return;
    name = name.trimmed();
    TDirManip::validateFileName(name);
    // Checked after trimming and validation, so a name of nothing but blanks ends here without a
    // message.
    if (name.isEmpty()) return;
    const QString path = VolumeTemplate::StandardPath(name);
    if (QFileInfo::exists(path) &&
        xError::ShowError(tr("Do you want to overwrite the existing template?"), tr("Overwrite"), true, &m_form) != 0)
        return;
    if (const Status saved = Look()->SaveVolumeSettingsToFile(path); !saved)
        return m_form.ReportError(QString::fromStdString(saved.error().text));
    // What is changed from now on belongs to it.
    if (const Status taken = Look()->LoadVolumeSettingsFromFile(path); !taken)
        return m_form.ReportError(QString::fromStdString(taken.error().text));
    // Comes after the load, so that the new template is the one in use and its row gets selected.
    loadData();
    m_form.ShowInfo(tr("The template has been saved succesfully"));
}
