/*
 * Lists the analogs from the known libraries that fit an implant, and puts the chosen one into it.
 * Read gathers the fitting entries from all library folders, and the other methods address them by
 * the row number it produced, so it has to run first. CountAnalogs uses only that reading, while
 * ChooseAnalog also preselects the present analog and shows the catalogue in a dialog. The implant
 * itself changes only after a choice was confirmed.
 */
#include "VexelView/cad/libraries/AnalogCatalogue.h"

#include <QDir>
#include <QFileDialog>
#include <QPainter>

#include "VexelCAD/catalogues/xAnalogsDatabase.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelView/cad/libraries/AssetCatalogue.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

namespace {

class AnalogCatalogue : public Catalogue {
public:
    // The implant is kept by reference and has to outlive the catalogue. The tooth matters only
    // for the thumbnail, so counting can leave it at 0.
    explicit AnalogCatalogue(const xImplantLibraryEntry& implant, int tooth = 0) : m_implant(implant), m_tooth(tooth) {}

    Texts GetTexts() const override {
        return {.title = QObject::tr("Select Analog Library"),
                .columns = {QObject::tr("Analog system"), QObject::tr("Analog")},
                .empty = QObject::tr("No analog library has one for this implant."),
                .add = QObject::tr("Select Library Folder")};
    }
    Result<std::vector<QStringList>> Read(Job&) override {
        m_analogs.clear();
        std::vector<QStringList> entries;
        QStringList folders = xAnalogsDatabase::Folders();
        // The user's own folder joins the known ones. It may be one of them already, and its
        // analogs would then be listed twice without the removal of duplicates.
        if (const QString own = ReadStringSetting("AnalogLibrary", "Path", {}); !own.isEmpty()) folders << own;
        folders.removeDuplicates();
        const xAnalogsDatabase known(folders);
        for (const xAnalogLibrary& library : known.GetAnalogLibraries())
            for (const xAnalogLibraryEntry& analog : library.entries) {
                if (!analog.Find(m_implant)) continue;
                // Both lists grow together, so that row i of the table is m_analogs[i].
                m_analogs.push_back({library.supplier, analog});
                // Without subtype information the file name stands in, less its last suffix:
                // "analog_4.1.stl" is listed as "analog_4.1".
                entries.push_back({library.displayInformation, analog.subtypeInfo.isEmpty()
                                                                   ? QFileInfo(analog.analogFile).completeBaseName()
                                                                   : analog.subtypeInfo});
            }
        return entries;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        // The preview puts the analog into a copy, so browsing leaves the tooth's implant as it
        // is. If that fails, the error is passed on in place of the bodies.
        xImplantLibraryEntry with = m_implant;
        return Get(entry).PutInto(with).map([&] {
            std::vector<Body> bodies{{with.Mesh(ImplantPart::Analog), xColor(0.75f, 0.6f, 0.35f)}};
            if (const auto& retention = with.Mesh(ImplantPart::Retention))
                bodies.push_back({retention, xColor::Palette(TCADObjectType{89}), QObject::tr("Retention"), 0.3});
            return bodies;
        });
    }
    QString GetDetails(std::size_t entry) const override {
        return m_analogs[entry].supplier + '\n' + QDir::toNativeSeparators(QDir::cleanPath(Get(entry).folder));
    }
    /// The jaw's teeth, with the one that it is for.
    QImage GetThumbnail(std::size_t) override {
        TTeethView chart(teeth::IsUpper(m_tooth) ? JawboneType::Maxilla : JawboneType::Mandible);
        chart.setObjectInfo(ToothText(m_tooth), ItemStatus::UsedSelected, nullptr);
        chart.updateItems();
        // The chart is fitted into 220 by 120 with its proportions kept: a scene of 400 by 100
        // becomes 220 by 55.
        const QSizeF size = chart.sceneRect().size().scaled(220, 120, Qt::KeepAspectRatio);
        QImage picture(size.toSize(), QImage::Format_ARGB32_Premultiplied);
        // A new QImage has undefined contents, so it has to be cleared before painting.
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        chart.render(&painter);
        return picture;
    }
    std::vector<Action> GetActions() override { return {ManageDownloads()}; }
    std::optional<QStringList> Add(QWidget* parent) override {
        const QString folder = QFileDialog::getExistingDirectory(
            parent, GetTexts().add, ReadStringSetting("AnalogLibrary", "Path", QDir::homePath()));
        if (folder.isEmpty()) return {};
        // There is a single setting for this, so another folder replaces the one chosen before.
        // The next Read picks it up. Cancelling returns nothing, unlike the empty row returned
        // here.
        WriteStringSetting("AnalogLibrary", "Path", folder);
        return QStringList();
    }
    const xAnalogLibraryEntry& Get(std::size_t entry) const { return m_analogs[entry].analog; }

private:
    struct Analog {
        QString supplier;
        xAnalogLibraryEntry analog;
    };
    const xImplantLibraryEntry& m_implant;
    const int m_tooth;
    std::vector<Analog> m_analogs;
};

}  // namespace

std::size_t CountAnalogs(const xImplantLibraryEntry& implant) {
    // A reading that fails counts as no analogs.
    const auto entries = AnalogCatalogue(implant).Read(Job::Silent());
    return entries ? entries->size() : 0;
}

bool ChooseAnalog(xImplantLibraryEntry& implant, int tooth, QWidget* parent) {
    AnalogCatalogue analogs(implant, tooth);
    QStringList present;
    const auto entries = analogs.Read(Job::Silent());
    // The present analog is recognised by its full file path. Its row texts are what the dialog
    // gets for preselection; they stay empty when no entry matches.
    for (std::size_t i = 0; entries && i < entries->size(); ++i)
        if (QDir(analogs.Get(i).folder).filePath(analogs.Get(i).analogFile) == implant.Filename(ImplantPart::Analog))
            present = (*entries)[i];
    QString hint = QObject::tr("Implant Analog") + ' ' + ToothText(tooth);
    if (entries && entries->size() > 1)
        hint += ": " + QObject::tr("Multiple model analogs are available for the selected one.");
    const auto chosen = TCatalogueWidget(analogs, parent).Choose(present, hint);
    // The analog is put into the implant only after a choice, and a failure to do so also gives
    // false.
    return chosen && Succeeded(analogs.Get(*chosen).PutInto(implant), QObject::tr("Implant Analog"), parent);
}
